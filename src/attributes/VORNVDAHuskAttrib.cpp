#include "attributes/VORNVDAHuskAttrib.h"

#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/printing.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(ATTRIB_PRAV_VDA, ATTRIB, "attrib_prav_vda");
REGISTER_ENTITY_CLASS(ATTRIB_VDA, ATTRIB_PRAV_VDA, "attrib_vda");

ATTRIB_VDA::ATTRIB_VDA(ENTITY* owner, char const* path, int serial)
    : persisted_attrib(owner), path_(path ? std::optional<std::string>(path) : std::nullopt), serial_(serial) {}

void ATTRIB_VDA::debug_ent(std::FILE* file) const {
    persisted_attrib::debug_ent(file);
    if (!file) return;
    tolm_fprintf(file, "\tPath            : %s\n", path_ ? path_->c_str() : "(null) ");
    tolm_fprintf(file, "\tSerial #        : %d\n", serial_);
}

void ATTRIB_VDA::write_own() const {
    write_int(serial_);
    if (path_) write_value(*path_);
}

void ATTRIB_VDA::read_own() {
    serial_ = read_int();
    path_.reset();
    if (!record_ended()) read_value(path_.emplace());
}

void ATTRIB_VDA::copy_own(ATTRIB_VDA const& from) {
    path_ = from.path_;
    serial_ = from.serial_;
}
