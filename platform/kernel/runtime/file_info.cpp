/*
 * Keeps the current model file record and copies it to and from callers under one mutex. Reading
 * goes through detail::current_file_info, whose empty result api_get_file_info turns into a
 * failure; api_set_file_info writes only the fields its mask selects. The units are atomic
 * besides, since they are also read and set without that mutex.
 */
#include "platform/kernel/runtime/file_info.h"

#include <atomic>
#include <mutex>

#include "platform/kernel/runtime/blocks.h"

namespace {
constinit FileInfo own_record;
constinit std::mutex record_mutex; // of the current record as a whole
} // namespace
constinit FileInfo* save_info = &own_record;

// m_units is mutable so that atomic_ref gets a non-const double even in this const method.
double FileInfo::units() const { return std::atomic_ref(m_units).load(std::memory_order_relaxed); }
void FileInfo::set_units(double units) { std::atomic_ref(m_units).store(units, std::memory_order_relaxed); }
std::string const& FileInfo::product_id() const { return m_product_id; }
void FileInfo::set_product_id(char const* text) { m_product_id = text ? text : ""; }
int FileInfo::version() const { return m_version; }
void FileInfo::set_version(int version) { m_version = version; }

std::optional<FileInfo> detail::current_file_info() {
    std::lock_guard const lock(record_mutex);
    if (!save_info) return std::nullopt;
    // Filled through the accessors, because copying the whole FileInfo would read the units
    // without the atomic.
    std::optional<FileInfo> copy(std::in_place);
    copy->set_units(save_info->units()); // documents set them without the lock
    copy->set_product_id(save_info->product_id().c_str());
    copy->set_version(save_info->version());
    return copy;
}

outcome api_get_file_info(FileInfo& info) {
    return api_call("api_get_file_info", [&] {
        std::optional<FileInfo> const current = detail::current_file_info();
        if (!current) sys_error(qebtolm_api_errmod.message_code(0));
        info = *current;
    });
}

outcome api_set_file_info(int mask, FileInfo const& info) {
    return api_call("api_set_file_info", [&] {
        std::lock_guard const lock(record_mutex);
        if (!save_info) save_info = &own_record;
        // The bits combine: mask 5 writes product text and version and leaves the units alone.
        if (mask & 1) save_info->set_product_id(info.product_id().c_str());
        if (mask & 2) save_info->set_units(info.units());
        if (mask & 4) save_info->set_version(info.version());
    });
}
