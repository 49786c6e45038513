#pragma once

#include <optional>
#include <string>

#include "platform/kernel/runtime/errors.h"

#pragma GCC visibility push(default)

// What a model file says about its origin. Saving a model writes the current record, restoring one reads into it. Threads
// that restore at the same time share that record: restore_model also hands out what its own file says.
class FileInfo {
public:
    double units() const;                          // millimetres per model unit; negative: unknown. Documents of several
                                                   // threads read and set them at once
    void   set_units(double units);
    std::string const& product_id() const;
    void   set_product_id(char const* text);
    int    version() const;                        // release that wrote the model
    void   set_version(int version);
private:
    mutable double m_units = -1.0;
    int         m_version = 1600;
    std::string m_product_id;
};

extern FileInfo* save_info;                        // the current one; may be null
outcome api_get_file_info(FileInfo& info);         // fails when there is none
outcome api_set_file_info(int mask, FileInfo const& info);     // 1 product text, 2 units, 4 release

namespace detail {
std::optional<FileInfo> current_file_info();       // a copy that no other thread changes meanwhile; none when there is none
}

#pragma GCC visibility pop
