#pragma once

#include <cstdio>
#include <optional>
#include <string>

#include "foundation/export.h"
#include "attributes/persisted_attrib.h"

// VDA data as older models keep it on their entities. Here so that such models load and save without loss; nothing in
// the library makes or reads one.
EXPORTED_ENTITY_CLASS(ATTRIB_PRAV_VDA);
class VORN_TOLM_EXPORT ATTRIB_PRAV_VDA : public entity_class<ATTRIB_PRAV_VDA, ATTRIB> {
public:
    using entity_class::entity_class;                          // (ENTITY* owner); null: unowned
};

EXPORTED_ENTITY_CLASS(ATTRIB_VDA);
class VORN_TOLM_EXPORT ATTRIB_VDA : public persisted_attrib<ATTRIB_VDA, ATTRIB_PRAV_VDA> {
public:
    explicit ATTRIB_VDA(ENTITY* owner = nullptr, char const* path = nullptr, int serial = 0);     // the path is copied
    char const* path() const { return path_ ? path_->c_str() : nullptr; }           // null: none
    int         serial() const { return serial_; }

    void debug_ent(std::FILE* file) const override;
    void write_own() const;                                    // the path only when there is one
    void read_own();
    void copy_own(ATTRIB_VDA const& from);

private:
    std::optional<std::string> path_;
    int                        serial_;
};
