#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "platform/kernel/entities/entity.h"

#pragma GCC visibility push(default)

// Behind record.h: the record that a thread has open, and the pass that turns stored references into entities.
namespace detail {

// What references are written as.
enum class reference_style {
    save_position,                                          // the place in the save list, which grows
    entity_number                                           // ENTITY::number(), for records that stand alone
};

// Open for writing while it lives; items go to the end of the text.
class record_writer {
public:
    explicit record_writer(std::string& text, reference_style style = reference_style::save_position);
    ~record_writer();
    record_writer(record_writer const&) = delete;
    record_writer& operator=(record_writer const&) = delete;

    static record_writer& current();                        // raises when no record is open

    std::string&    begin_item();                           // the text, after a blank if one is due
    reference_style style() const { return m_style; }

private:
    std::string&    m_text;
    reference_style m_style;
    bool            m_first = true;
    record_writer*  m_outer;
};

// Open for reading while it lives. The line outlives it.
class record_reader {
public:
    record_reader(std::string_view line, int line_number);
    ~record_reader();
    record_reader(record_reader const&) = delete;
    record_reader& operator=(record_reader const&) = delete;

    static record_reader& current();

    bool             ended() const { return m_rest.empty(); }
    std::size_t      most_items_left() const { return (m_rest.size() + 1) / 2; }
    char             kind() const { return m_rest.empty() ? '\0' : m_rest.front(); }    // '@', '"', '#', else a number
    std::string_view item();                                // the next one as it stands; raises at the end

private:
    void skip_blanks();

    std::string_view m_rest;
    int              m_outer_line;
    record_reader*   m_outer;
};

// The array that fix_pointers is given, as long as the pass over it lasts: read_array checks references against it. In a pass
// over no array every reference becomes null.
class reference_pass {
public:
    reference_pass(ENTITY** array, std::size_t count);
    ~reference_pass();
    reference_pass(reference_pass const&) = delete;
    reference_pass& operator=(reference_pass const&) = delete;

    void at_line(int line);                                 // errors name it

    static reference_pass const* over(ENTITY** array);      // null: the caller minds the bounds
    std::size_t count() const { return m_count; }

private:
    ENTITY**        m_array;
    std::size_t     m_count;
    int             m_outer_line;
    reference_pass* m_outer;
};

void        check_item(std::string_view item);              // raises unless it is a number or a text
std::string unquoted(std::string_view item);                // a text item without its quotes and escapes
}

#pragma GCC visibility pop
