#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/base/text.h"

#pragma GCC visibility push(default)

class VORNFilePath {
public:
    VORNFilePath() = default;                                 // empty
    explicit VORNFilePath(VORNString const& path);
    VORNString const& GetName() const;                        // the path as it was given, nothing cut off
private:
    VORNString path_;
};

class VORNFile {                                              // what a document answers as its file handle
public:
    VORNFile() = default;
    explicit VORNFile(VORNFilePath const& path);
    QEBIResult GetFilePath(VORNFilePath& path) const;         // VORN_E_FILE_NOT_FOUND, and path untouched, when there is none
private:
    VORNFilePath path_;
};

class VORNOutputStream {                                      // callers pass none
public:
    virtual ~VORNOutputStream() = default;
    virtual void Write(char const* text) = 0;
};

#pragma GCC visibility pop
