#pragma once

#include <cstdarg>
#include <string>
#include <string_view>

#include "platform/framework/base/result.h"

#pragma GCC visibility push(default)

// Text as the framework's interfaces pass it: wide characters inside, UTF-8 towards 8-bit callers. Bytes that are not
// UTF-8 come out again as they went in.
class VORNString {
public:
    VORNString() = default;
    VORNString(char const* text);                        // UTF-8; null gives the empty text
    VORNString(wchar_t const* text);
    int length() const;                                  // characters
    bool isEmpty() const;
    bool equals(VORNString const& other) const;          // whole text, case counts
    int compareTo(VORNString const& other) const;        // below 0, 0, above 0, by character code
    VORNString& append(VORNString const& other);
    VORNString& append(wchar_t character);
    int getConvertToMBCSSize(int encoding = 0) const;    // bytes needed, with the terminating zero; always UTF-8
    // Writes as many whole characters as fit, and a zero. VORN_E_INVALID_ARGUMENT when that is not the whole text.
    QEBIResult convertToMBCS(char* buffer, int size, int encoding = 0) const;
    wchar_t const* wide() const;                         // valid until the string changes
private:
    std::wstring text_;
};

class VORNStringAsciiCharUtil {                          // the 8-bit form, alive as long as this object
public:
    explicit VORNStringAsciiCharUtil(VORNString const& text, bool = false);
    operator char const*() const;                        // never null; "" for the empty text
private:
    std::string chars_;
};

class VORNStringUnicodeWCharUtil {                       // the wide form, likewise
public:
    explicit VORNStringUnicodeWCharUtil(VORNString const& text);
    operator wchar_t const*() const;
private:
    std::wstring chars_;
};

VORNString VORNStringFromUnicodeWChars(wchar_t const* characters);

class Gk_String {                                        // a plain byte string: names of observers and point sets
public:
    Gk_String(char const* text = "");
    char const* GetText() const;
    friend bool operator==(Gk_String const& a, Gk_String const& b) { return a.text_ == b.text_; }
private:
    std::string text_;
};

struct VORNCompareUtil {
    static bool isEqual(char const* a, char const* b);   // translator names; two nulls are equal, one null is not
};

class VORNStreamFormatter {                              // where Dump and dump write
public:
    VORNStreamFormatter& append(std::string_view text);
    std::string const& text() const;
private:
    std::string text_;
};

std::string vornFormat(char const* format, std::va_list arguments);   // printf into a string of any length

#pragma GCC visibility pop
