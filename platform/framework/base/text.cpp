/*
 * Holds text as wide characters, one element per code point, and converts it from and to UTF-8.
 * Input passes through readCharacter and output through writeCharacter; the two mirror each other,
 * so that bytes which are not valid UTF-8 survive the round trip. The size query and the char
 * utility convert the whole text with toBytes, while convertToMBCS goes character by character so
 * that it can stop at a full buffer. The code relies on a wchar_t that can hold values up to
 * 0x10FFFF.
 */
#include "platform/framework/base/text.h"

#include <cstdio>
#include <cstring>

namespace {

// A byte that is no part of valid UTF-8 is kept as this code plus the byte, and so finds its way back.
constexpr wchar_t strayByte = 0xDC00;
constexpr wchar_t replacement = 0xFFFD;

// Bytes below 0x80 are valid by themselves, so stray codes span just 0xDC80 to 0xDCFF.
bool isStrayByte(wchar_t code) { return code >= strayByte + 0x80 && code <= strayByte + 0xFF; }
bool isSurrogate(wchar_t code) { return code >= 0xD800 && code <= 0xDFFF; }

// Reads one character and moves `text` behind it.
wchar_t readCharacter(char const*& text) {
    // The cast keeps bytes from 0x80 up from turning negative where char is signed. The pointer
    // has now passed this one byte, so each failure below consumes only it and the next call tries
    // the following byte afresh.
    auto const first = static_cast<unsigned char>(*text++);
    if (first < 0x80) return first;

    int const following = first >= 0xF0 && first <= 0xF4   ? 3
                          : first >= 0xE0 && first <= 0xEF ? 2
                          : first >= 0xC2 && first <= 0xDF ? 1
                                                           : 0;
    if (following == 0) return strayByte + first;
    // The mask keeps the lead byte's payload: 0x1F, 0x0F or 0x07 for one, two or three following
    // bytes. C3 A9 gives 3, then (3 << 6) | 0x29 = 0xE9.
    wchar_t code = first & (0x3F >> following);
    for (int i = 0; i < following; ++i) {
        auto const next = static_cast<unsigned char>(text[i]);
        if ((next & 0xC0) != 0x80) return strayByte + first; // the terminating zero ends here too
        code = (code << 6) | (next & 0x3F);
    }
    // Only the shortest form counts: two spellings of one character would defeat comparisons.
    constexpr wchar_t smallest[] = {0, 0x80, 0x800, 0x10000};
    // Surrogates must be refused, or ED B2 80 would decode to 0xDC80 and be written back as the
    // single byte 80.
    if (code < smallest[following] || code > 0x10FFFF || isSurrogate(code)) return strayByte + first;
    text += following;
    return code;
}

void writeCharacter(std::string& bytes, wchar_t code) {
    auto const put = [&bytes](wchar_t byte) { bytes.push_back(static_cast<char>(byte)); };
    // Has to come before the surrogate test, since the stray codes lie inside the surrogate range
    // and would be replaced.
    if (isStrayByte(code)) return put(code - strayByte);
    if (isSurrogate(code) || code < 0 || code > 0x10FFFF) code = replacement;
    if (code < 0x80) return put(code);

    int const following = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
    constexpr wchar_t lead[] = {0, 0xC0, 0xE0, 0xF0};
    // The top bits go into the lead byte and six bits into each later one: 0x20AC becomes E2 82
    // AC.
    put(lead[following] | (code >> (6 * following)));
    for (int i = following - 1; i >= 0; --i) put(0x80 | ((code >> (6 * i)) & 0x3F));
}

std::string toBytes(wchar_t const* text) {
    std::string bytes;
    while (*text) writeCharacter(bytes, *text++);
    return bytes;
}

} // namespace

VORNString::VORNString(char const* text) {
    while (text && *text) text_.push_back(readCharacter(text));
}

VORNString::VORNString(wchar_t const* text) : text_(text ? text : L"") {}

int VORNString::length() const { return static_cast<int>(text_.size()); }

bool VORNString::isEmpty() const { return text_.empty(); }

bool VORNString::equals(VORNString const& other) const { return text_ == other.text_; }

int VORNString::compareTo(VORNString const& other) const { return text_.compare(other.text_); }

VORNString& VORNString::append(VORNString const& other) {
    text_ += other.text_;
    return *this;
}

VORNString& VORNString::append(wchar_t character) {
    text_ += character;
    return *this;
}

// Counts bytes with the terminating zero, so a lone 0xE9 needs 3. The argument is ignored.
int VORNString::getConvertToMBCSSize(int) const { return static_cast<int>(toBytes(wide()).size()) + 1; }

QEBIResult VORNString::convertToMBCS(char* buffer, int size, int) const {
    if (!buffer || size <= 0) return VORN_E_INVALID_ARGUMENT;
    int used = 0;
    std::string bytes;
    for (wchar_t const character : text_) {
        bytes.clear();
        writeCharacter(bytes, character);
        int const length = static_cast<int>(bytes.size());
        // Equality stops too, as one byte is kept for the zero. Characters are copied whole or not
        // at all: "a" and 0xE9 into 3 bytes leaves just "a".
        if (used + length >= size) break;
        std::memcpy(buffer + used, bytes.data(), bytes.size());
        used += length;
    }
    buffer[used] = '\0';
    // A text cut short is reported as an error, yet the buffer then holds a terminated beginning
    // of it.
    return used + 1 == getConvertToMBCSSize() ? VORN_S_OK : VORN_E_INVALID_ARGUMENT;
}

wchar_t const* VORNString::wide() const { return text_.c_str(); }

VORNStringAsciiCharUtil::VORNStringAsciiCharUtil(VORNString const& text, bool) : chars_(toBytes(text.wide())) {}

// The pointer belongs to this object and must not be used after it is gone.
VORNStringAsciiCharUtil::operator char const*() const { return chars_.c_str(); }

VORNStringUnicodeWCharUtil::VORNStringUnicodeWCharUtil(VORNString const& text) : chars_(text.wide()) {}

VORNStringUnicodeWCharUtil::operator wchar_t const*() const { return chars_.c_str(); }

VORNString VORNStringFromUnicodeWChars(wchar_t const* characters) { return VORNString(characters); }

Gk_String::Gk_String(char const* text) : text_(text ? text : "") {}

char const* Gk_String::GetText() const { return text_.c_str(); }

// Two nulls are equal; a null and an empty string are not.
bool VORNCompareUtil::isEqual(char const* a, char const* b) { return a == b || (a && b && std::strcmp(a, b) == 0); }

VORNStreamFormatter& VORNStreamFormatter::append(std::string_view text) {
    text_ += text;
    return *this;
}

std::string const& VORNStreamFormatter::text() const { return text_; }

std::string vornFormat(char const* format, std::va_list arguments) {
    std::va_list again;
    // The measuring pass uses up the list, so the writing pass needs a copy taken beforehand.
    va_copy(again, arguments);
    int const length = std::vsnprintf(nullptr, 0, format, arguments);
    // A negative length reports a formatting error and yields an empty string.
    std::string text(length > 0 ? length : 0, '\0');
    // The extra byte is the string's own terminator, which vsnprintf overwrites with the same
    // zero.
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    return text;
}
