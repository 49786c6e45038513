/*
 * Turns values into the blank-separated items of a record and back. A record_writer or
 * record_reader makes itself the thread's open record while it lives, and the free functions find
 * it through current(). References are written as numbers, read back as disguised positions, and
 * become entities only later, when read_array looks them up in the array of a reference_pass.
 * Writers, readers and passes each remember the one they displaced and put it back when destroyed,
 * so they may nest but must end in reverse order. Every error goes through raise_bad_record.
 */
#include "platform/kernel/entities/record.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <utility>

#include "platform/kernel/entities/record_streams.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

// Heads of three stacks linked through m_outer, one set for each thread, so records open on
// different threads do not meet.
static thread_local detail::record_writer* open_writer = nullptr;
static thread_local detail::record_reader* open_reader = nullptr;
static thread_local detail::reference_pass* open_pass = nullptr;
// Set by record_reader and by reference_pass::at_line; both put the former number back when they
// end.
static thread_local int line_at_work = 0; // 0: none that an error could name

void detail::raise_bad_record(std::string const& what) {
    auto const place = line_at_work > 0 ? "line " + std::to_string(line_at_work) + ": " : std::string();
    sys_error(qebtolm_api_errmod.message_code(0), std::make_shared<error_info const>(error_info{place + what}));
}

// Streams.

detail::record_writer::record_writer(std::string& text, reference_style style)
    : m_text(text), m_style(style), m_outer(std::exchange(open_writer, this)) {}

// Also runs when an exception leaves the scope, so a failed write does not leave a dangling
// open_writer.
detail::record_writer::~record_writer() { open_writer = m_outer; }

detail::record_writer& detail::record_writer::current() {
    if (!open_writer) raise_bad_record("nothing is being saved");
    return *open_writer;
}

std::string& detail::record_writer::begin_item() {
    // The first item of each writer gets no blank, even if the text already holds something;
    // whoever puts several records into one text must separate them.
    if (!std::exchange(m_first, false)) m_text += ' ';
    return m_text;
}

detail::record_reader::record_reader(std::string_view line, int line_number)
    : m_rest(line), m_outer_line(std::exchange(line_at_work, line_number)), m_outer(std::exchange(open_reader, this)) {
    // Blanks are skipped here and after each item, so m_rest is empty or starts with an item.
    // ended() and kind() rely on that, and blanks at the end of a line do not count as an item.
    skip_blanks();
}

detail::record_reader::~record_reader() {
    open_reader = m_outer;
    line_at_work = m_outer_line;
}

detail::record_reader& detail::record_reader::current() {
    if (!open_reader) raise_bad_record("nothing is being restored");
    return *open_reader;
}

void detail::record_reader::skip_blanks() {
    // With only blanks left the search gives npos, and removing more than the size is undefined;
    // min turns this into removing all.
    m_rest.remove_prefix(std::min(m_rest.find_first_not_of(' '), m_rest.size()));
}

// The result is a view into the line, quotes included. With "a b" 7 left, the closing quote is at
// 4, end becomes 5, the text is returned with its quotes, and 7 remains. The next quote is sure to
// be the closing one because write_text writes a quote inside a text as \x22.
std::string_view detail::record_reader::item() {
    if (ended()) raise_bad_record("the record ends too early");
    std::size_t end = m_rest.find(' ');
    if (kind() == '"') { // a text may hold blanks, but no quote
        end = m_rest.find('"', 1);
        if (end == std::string_view::npos) raise_bad_record("a text without its closing quote");
        if (++end < m_rest.size() && m_rest[end] != ' ') raise_bad_record("something follows a text without a blank");
    }
    auto const found = m_rest.substr(0, end);
    m_rest.remove_prefix(found.size());
    skip_blanks();
    return found;
}

// Keeps the line number but does not change it; only at_line does, and the destructor restores it.
detail::reference_pass::reference_pass(ENTITY** array, std::size_t count)
    : m_array(array), m_count(count), m_outer_line(line_at_work), m_outer(std::exchange(open_pass, this)) {}

detail::reference_pass::~reference_pass() {
    open_pass = m_outer;
    line_at_work = m_outer_line;
}

void detail::reference_pass::at_line(int line) { line_at_work = line; }

detail::reference_pass const* detail::reference_pass::over(ENTITY** array) {
    // Goes from the innermost pass outwards, so an array is still found while a pass over another
    // one is nested inside.
    for (auto const* pass = open_pass; pass; pass = pass->m_outer)
        if (pass->m_array == array) return pass;
    return nullptr;
}

// Writing.

template <class Number>
static void append_number(std::string& text, Number number) {
    // Enough for every int and for the shortest form of a double, which takes at most 24
    // characters. to_chars does not look at the locale, so the decimal sign is a point everywhere.
    char digits[32];
    auto const end = std::to_chars(digits, digits + sizeof digits, number).ptr;
    text.append(digits, end);
}

void write_id_level(char const* identifier, int level) {
    // The identifier goes in as it stands; a blank in it would make two items of one when read.
    auto& text = detail::record_writer::current().begin_item();
    text += '@';
    text += identifier;
    text += ':';
    append_number(text, level);
}

void write_int(int value) { append_number(detail::record_writer::current().begin_item(), value); }

void write_real(double value) {
    auto& text = detail::record_writer::current().begin_item();
    // Sign and payload of a NaN are lost; all of them become the same item.
    if (std::isnan(value)) {
        text += "nan";
        return;
    }
    // Taken after begin_item has added its blank, so the test below sees this number alone. 3.0
    // comes out as "3" and gets ".0"; "1e+20" and "inf" hold other characters and stay.
    auto const start = text.size();
    append_number(text, value);
    // A real is told from an int by its looks.
    if (text.find_first_not_of("-0123456789", start) == std::string::npos) text += ".0";
}

void write_literal(char const* text, int) { detail::write_text(text ? text : ""); }

void detail::write_text(std::string_view value) {
    auto& text = record_writer::current().begin_item();
    text += '"';
    for (char const letter : value) {
        // Where char is signed, bytes from 0x80 up would be negative, count as control characters
        // and give negative indexes into digits. As unsigned they pass unchanged, which keeps
        // UTF-8 readable.
        auto const code = static_cast<unsigned char>(letter);
        if (code >= ' ' && code != 0x7f && letter != '"' && letter != '\\')
            text += letter;
        else {
            // A line feed becomes \x0A, so a text cannot break its record into two lines.
            constexpr char digits[] = "0123456789ABCDEF";
            text += "\\x";
            text += digits[code / 16];
            text += digits[code % 16];
        }
    }
    text += '"';
}

void detail::write_wide_text(std::wstring const& value) {
    std::string bytes;
    for (wchar_t const letter : value) {
        auto code = static_cast<std::uint32_t>(letter);
        if (code > 0x10ffff || (code >= 0xd800 && code < 0xe000))
            code = 0xfffd; // no character: UTF-8 has no form for it
        // Appends the six bits above `shift` as a continuation byte. U+20AC takes three bytes:
        // 0xe0 | 2 gives E2, then shift 6 gives 82 and shift 0 gives AC.
        auto const trailing = [&](int shift) { bytes += static_cast<char>(0x80 | ((code >> shift) & 0x3f)); };
        if (code < 0x80)
            bytes += static_cast<char>(code);
        else if (code < 0x800)
            bytes += static_cast<char>(0xc0 | (code >> 6)), trailing(0);
        else if (code < 0x10000)
            bytes += static_cast<char>(0xe0 | (code >> 12)), trailing(6), trailing(0);
        else
            bytes += static_cast<char>(0xf0 | (code >> 18)), trailing(12), trailing(6), trailing(0);
    }
    write_text(bytes);
}

void write_ptr(ENTITY* entity, ENTITY_LIST& save_list) {
    auto& writer = detail::record_writer::current();
    auto& text = writer.begin_item();
    text += '#';
    // A dead entity is written as null, so that it does not get onto the save list.
    if (!entity || entity->dead())
        text += '-';
    else if (writer.style() == detail::reference_style::entity_number)
        append_number(text, entity->number());
    else
        append_number(text, save_list.add(entity));
}

// Opens a writer of its own over a local text, so it can be called while another record is being
// written; that one is open again on return. The writer has the default style, and `write` reaches
// it through current().
std::string detail::text_of_items(void (*write)(void const* value), void const* value) {
    std::string text;
    record_writer const writer(text);
    write(value);
    return text;
}

// Reading.

template <class Number>
static Number number_in(std::string_view item, char const* what) {
    Number number{};
    auto const [end, error] = std::from_chars(item.data(), item.data() + item.size(), number);
    // The whole item must be used up: "7.5" stops at the point and is no int, and "12a" is no
    // number at all. Numbers out of range raise too.
    if (error != std::errc() || end != item.data() + item.size())
        detail::raise_bad_record("\"" + std::string(item.substr(0, 40)) + "\" stands where " + what + " is due");
    return number;
}

int read_int() { return number_in<int>(detail::record_reader::current().item(), "an int"); }

double read_real() { return number_in<double>(detail::record_reader::current().item(), "a real"); }

std::string detail::unquoted(std::string_view item) {
    if (item.size() < 2 || item.front() != '"')
        raise_bad_record("\"" + std::string(item.substr(0, 40)) + "\" stands where a text is due");
    // Drops the last character without looking at it; item() has made sure that it is the closing
    // quote.
    item = item.substr(1, item.size() - 2);
    std::string text;
    text.reserve(item.size());
    for (std::size_t i = 0; i < item.size(); ++i) {
        if (item[i] != '\\') {
            text += item[i];
            continue;
        }
        unsigned code = 0;
        auto const* const digits = item.data() + i + 2;
        // The length is tested first, so an escape cut off at the end is not read past the text.
        // In \x41 both digits must be used, giving the byte 0x41; i then moves on by 3 and the
        // loop adds the fourth.
        if (i + 3 >= item.size() || item[i + 1] != 'x' ||
            std::from_chars(digits, digits + 2, code, 16).ptr != digits + 2)
            raise_bad_record("a backslash in a text is not followed by x and two digits");
        text += static_cast<char>(code);
        i += 3;
    }
    return text;
}

void detail::check_item(std::string_view item) {
    // The item must not be empty, which holds for whatever item() returns. The unquoted text is
    // thrown away; only its errors matter. References and class identifiers fail as numbers.
    if (item.front() == '"')
        unquoted(item);
    else
        number_in<double>(item, "a number or a text");
}

std::string read_text() {
    auto& reader = detail::record_reader::current();
    return reader.ended() ? std::string() : detail::unquoted(reader.item());
}

void read_string(char* buffer, std::size_t size) {
    // Read before the size is tested, so the item is consumed even if the buffer has no room.
    auto const text = read_text();
    if (size == 0) return;
    auto const length = std::min(text.size(), size - 1);
    std::memcpy(buffer, text.data(), length);
    buffer[length] = '\0';
}

std::wstring detail::read_wide_text() {
    auto const bytes = read_text();
    std::wstring text;
    for (std::size_t i = 0; i < bytes.size();) {
        auto const lead = static_cast<unsigned char>(bytes[i++]);
        // Number of continuation bytes that the first byte announces; -1 marks a byte that cannot
        // start a character.
        int const trailing = lead < 0x80   ? 0
                             : lead < 0xc0 ? -1
                             : lead < 0xe0 ? 1
                             : lead < 0xf0 ? 2
                             : lead < 0xf8 ? 3
                                           : -1;
        // The mask keeps the payload of the first byte: 0x1f, 0x0f or 0x07 for one, two or three
        // more bytes. E2 82 AC starts with 2, goes on to 0x82 and ends at 0x20AC.
        std::uint32_t code = trailing <= 0 ? lead : lead & (0x3f >> trailing);
        int found = 0;
        // A byte that does not continue the character is left for the next round: C3 41 gives
        // U+FFFD and then the letter A.
        while (found < trailing && i < bytes.size() && (bytes[i] & 0xc0) == 0x80) {
            code = code << 6 | (bytes[i++] & 0x3f);
            ++found;
        }
        if (found != trailing || code > 0x10ffff) code = 0xfffd; // bytes from elsewhere: one mark for each broken run
        text += static_cast<wchar_t>(code);
    }
    return text;
}

void* read_ptr() {
    auto const item = detail::record_reader::current().item();
    if (item == "#-") return nullptr;
    // For an item without '#', -1 leads to the same error as a negative number after it.
    int const position = item.front() == '#' ? number_in<int>(item.substr(1), "a reference") : -1;
    if (position < 0)
        detail::raise_bad_record("\"" + std::string(item.substr(0, 40)) + "\" stands where a reference is due");
    // "#3" becomes the pointer value 4, since record 0 must not look like null. It must not be
    // dereferenced before read_array has replaced it.
    return detail::disguised(position);
}

bool record_ended() { return detail::record_reader::current().ended(); }

int detail::read_count() {
    int const count = read_int();
    // Guards the resize in read_value against a damaged count. An item takes at least one
    // character and a blank before the next, so "1 2 3" with its 5 characters holds at most 3
    // items, and a count of 4 raises before memory is asked for.
    if (count < 0 || static_cast<std::size_t>(count) > record_reader::current().most_items_left())
        raise_bad_record("a count of " + std::to_string(count) + ", which the record cannot hold");
    return count;
}

ENTITY* read_array(ENTITY** array, void const* stored) {
    if (!stored) return nullptr;
    auto const position = detail::position_in(stored);
    // Null if no pass covers this array; the index below is then used unchecked.
    auto const* const pass = detail::reference_pass::over(array);
    if (pass && !array) return nullptr;
    // As an unsigned number a negative position is huge, so one comparison covers both ends. With
    // 3 records, position 3 is the first to raise.
    if (pass && static_cast<std::uint64_t>(position) >= pass->count())
        detail::raise_bad_record("a reference to record " + std::to_string(position) + " of " +
                                 std::to_string(pass->count()));
    return array[position];
}

// Geometry's plain values.

// What places a shape. A vector may stand for anything.
static double read_measure() {
    double const value = read_real();
    if (!detail::is_measure(value)) detail::raise_bad_record("no shape is as large as that");
    return value;
}

void write_fields(QEBvector const& vector) { write_real(vector.x), write_real(vector.y), write_real(vector.z); }
// Uses read_real, not read_measure, so a vector is not held to the limit on size. The comma
// operator keeps x, y, z in order.
void read_fields(QEBvector& vector) { vector.x = read_real(), vector.y = read_real(), vector.z = read_real(); }

void write_fields(QEBposition const& point) { write_real(point.x), write_real(point.y), write_real(point.z); }
void read_fields(QEBposition& point) { point.x = read_measure(), point.y = read_measure(), point.z = read_measure(); }

void write_fields(QEBpar_pos const& point) { write_real(point.u), write_real(point.v); }
void read_fields(QEBpar_pos& point) { point.u = read_measure(), point.v = read_measure(); }

void write_fields(QEBpar_vec const& vector) { write_real(vector.du), write_real(vector.dv); }
void read_fields(QEBpar_vec& vector) { vector.du = read_measure(), vector.dv = read_measure(); }

void write_fields(QEBinterval const& interval) {
    write_int(interval.type());
    write_real(interval.low());
    write_real(interval.high());
}

void read_fields(QEBinterval& interval) {
    int const type = read_int();
    // Takes each int from unset to boundless as a type, so a new type must lie between these two
    // or the test must change.
    if (type < QEBinterval::unset || type > QEBinterval::boundless)
        detail::raise_bad_record("an interval of no known type");
    // Read in a statement of its own, since the order in which arguments are evaluated is not
    // fixed; only one read may remain in the call below.
    double const low = read_measure();
    interval = QEBinterval(low, read_measure(), type);
}

void write_fields(QEBtransf const& transform) {
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) write_real(transform.affine()[row][column]);
    write_fields(transform.translation());
    write_real(transform.scaling());
    write_int(transform.rotate());
    write_int(transform.reflect());
    write_int(transform.shear());
}

void read_fields(QEBtransf& transform) {
    QEBmatrix affine;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) affine[row][column] = read_measure();
    // Reading the translation as a position sends it through read_measure, which the reader for
    // vectors would not do. The subtraction below makes a vector of it again.
    QEBposition translation;
    read_fields(translation);
    double const scale = read_measure();
    // Declarators are evaluated from left to right, so rotate is read before reflect; shear is
    // then the only read left among the arguments. The sixteen items must keep the order of
    // write_fields.
    int const rotate = read_int(), reflect = read_int();
    transform = QEBtransf(affine, translation - QEBposition(), scale, rotate, reflect, read_int());
}
