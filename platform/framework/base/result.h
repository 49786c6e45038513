#pragma once

#pragma GCC visibility push(default)

enum VORNResultCode : long {
    VORN_S_OK                       = 0,
    VORN_S_PARTIAL                  = 1,           // some entities not translated
    VORN_S_NO_ENTITIES              = 2,           // nothing to translate
    VORN_S_NO_TRANSLATABLE_GEOMETRY = 3,
    VORN_E_FAIL                     = 0x1000001,
    VORN_E_ERROR                    = 0x1000002,   // not found, not supported
    VORN_E_DEFAULT                  = 0x1000004,   // an interface's default body: not implemented
    VORN_E_NOT_IMPLEMENTED          = 0x1000005,
    VORN_E_UNEXPECTED               = 0x1000007,   // system exception
    VORN_E_INVALID_COMPONENT        = 0x1000009,
    VORN_E_INVALID_OBJECT           = 0x100000a,
    VORN_E_INVALID_ARGUMENT         = 0x100000b,   // also: invalid identifier
    VORN_E_FILE_NOT_FOUND           = 0x100000d,
    VORN_E_NO_FILE_OPENED           = 0x100000e,
    VORN_E_NO_FILE_SAVED            = 0x100000f,
    VORN_E_FILE_ENCRYPTED           = 0x1000010,
    VORN_E_BOX_TOO_BIG              = 0x1000011,
    VORN_E_BOX_TOO_SMALL            = 0x1000012,
    VORN_E_INVALID_WRITE_UNIT       = 0x1000013,
    VORN_E_UNSUPPORTED_VERSION      = 0x1000014,
    VORN_E_SOLID_AS_SHEETS          = 0x1010002,
    VORN_E_ABORT                    = 0x2000003,
    VORN_E_NOTHING_DONE             = 0x3000006    // a layer operation found nothing to do
};

// What came of an operation: one of the codes above. Those below 0x1000000 are successes, some with a remark.
class QEBIResult {
public:
    constexpr QEBIResult(long code = VORN_S_OK) : code_(code) {}
    constexpr long GetCode() const { return code_; }
    constexpr bool IsSuccess() const { return code_ >= 0 && code_ < 0x1000000; }
    QEBIResult& operator&=(QEBIResult const& next);                // the first failure stays
    friend constexpr bool operator==(QEBIResult a, QEBIResult b) { return a.code_ == b.code_; }
private:
    long code_;
};

#pragma GCC visibility pop
