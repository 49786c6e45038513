/*
 * Holds a path unchanged, and answers an error code instead of an empty path when a file has none.
 */
#include "platform/framework/base/files.h"

VORNFilePath::VORNFilePath(VORNString const& path) : path_(path) {}

VORNString const& VORNFilePath::GetName() const { return path_; }

VORNFile::VORNFile(VORNFilePath const& path) : path_(path) {}

QEBIResult VORNFile::GetFilePath(VORNFilePath& path) const {
    if (path_.GetName().isEmpty()) return VORN_E_FILE_NOT_FOUND;
    path = path_;
    return VORN_S_OK;
}
