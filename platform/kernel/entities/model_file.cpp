#include "platform/kernel/entities/model_file.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <vector>

#include "platform/kernel/entities/class_search.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/foreign_part.h"
#include "platform/kernel/entities/record_streams.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/scope.h"

// A model file is text:
//
//     tmx 1
//     product "Kernel"
//     units 1.0
//     release 1600
//     entities 2
//     @body:1 #2 #- #-
//     ...
//     end 118
//
// The header ends with "entities", which says how many of the records are those that the caller listed; they come
// first. "end" repeats the number of records. Several models may follow one another.

static constexpr int format_version = 1;

using detail::raise_bad_record;
using detail::record_reader;
using detail::record_writer;

// Saving.

template <class Write>
static void write_line(std::string& text, char const* word, Write write) {
    text += word;
    text += ' ';
    record_writer const line(text);
    write();
    text += '\n';
}

std::string model_text(ENTITY_LIST const& entities) {
    ENTITY_LIST list;
    for (ENTITY* entity : entities)
        if (!entity->dead()) list.add(entity);
    int const listed = list.count();
    add_owned_members(list); // nobody else would bring them

    std::string text;
    write_line(text, "tmx", [] { write_int(format_version); });
    if (auto const origin = detail::current_file_info()) {
        write_line(text, "product", [&] { write_literal(origin->product_id().c_str()); });
        write_line(text, "units", [&] { write_real(origin->units()); });
        write_line(text, "release", [&] { write_int(origin->version()); });
    }
    write_line(text, "entities", [&] { write_int(listed); });
    for (int i = 0; i < list.count(); ++i) { // the list grows as references are written
        record_writer const record(text);
        list[i]->save(list);
        text += '\n';
    }
    write_line(text, "end", [&] { write_int(list.count()); });
    return text;
}

outcome api_save_entity_list(std::FILE* file, int, ENTITY_LIST const& entities, TolmOptions const*) {
    return api_call("api_save_entity_list", [&] {
        if (!file) raise_bad_record("no file to save to");
        std::string const text = model_text(entities);
        if (std::fwrite(text.data(), 1, text.size(), file) != text.size() || std::fflush(file) != 0)
            raise_bad_record("the model could not be written");
    });
}

void save_entity_on_file(std::FILE* file, ENTITY* entity, int text) {
    ENTITY_LIST list;
    list.add(entity);
    api_save_entity_list(file, text, list);
}

std::string record_text(ENTITY const* entity) {
    std::string text;
    record_writer const record(text, detail::reference_style::entity_number);
    ENTITY_LIST named;
    entity->save(named);
    return text;
}

// Restoring.

namespace {

// An entity as its record has it, with references still stored as positions.
struct restored {
    ENTITY* entity;
    detail::foreign_part* rest; // null: every class of the record is known here

    void fix(ENTITY** array) const {
        entity->fix_pointers(array, scan_restore);
        if (!rest) return;
        rest->fix_pointers(array, scan_restore);
        rest->move(entity);
    }
};

// "@attrib_vda:3", the next one to be read being of this level.
std::string_view class_name(std::string_view item, std::size_t level) {
    auto const colon = item.rfind(':');
    if (colon == std::string_view::npos || item.substr(colon + 1) != std::to_string(level))
        raise_bad_record("class \"" + std::string(item.substr(0, 40)) + "\" is not of level " + std::to_string(level));
    return item.substr(1, colon - 1);
}

restored read_record(std::string_view line, int line_number) {
    record_reader reader(line, line_number);
    std::vector<std::string_view> classes; // most derived first
    while (reader.kind() == '@') classes.push_back(reader.item());
    for (std::size_t i = 0; i < classes.size(); ++i) class_name(classes[i], classes.size() - i);

    class_search search;
    std::size_t unknown = classes.size();
    while (unknown > 0 && search.descend(class_name(classes[unknown - 1], classes.size() - unknown + 1))) --unknown;

    // Geometry raises without saying where.
    restored found{nullptr, nullptr};
    outcome result;
    detail::trap(result, [&] { found.entity = search.restore(); });
    if (!result.ok()) {
        bool const placed = result.info() && result.info()->text.starts_with("line ");
        if (placed || line_number == 0) check_outcome(result);
        auto const what = result.info() ? result.info()->text : std::string("bad data");
        sys_error(result.error_number(),
                  std::make_shared<error_info const>(error_info{"line " + std::to_string(line_number) + ": " + what}));
    }
    if (unknown > 0) {
        found.rest = new detail::foreign_part;
        for (std::size_t i = 0; i < unknown; ++i) found.rest->add_identifier(classes[i]);
        found.rest->read_items();
    }
    return found;
}

class line_reader {
public:
    explicit line_reader(std::string_view text) : m_text(text) {}
    int number() const { return m_number; }
    std::string_view next() {
        ++m_number;
        if (m_text.empty()) raise("the file ends too early");
        auto line = m_text.substr(0, m_text.find('\n'));
        m_text.remove_prefix(std::min(line.size() + 1, m_text.size()));
        if (line.ends_with('\r')) line.remove_suffix(1); // texts hold none: it came with the line's end
        return line;
    }
    [[noreturn]] void raise(std::string const& what) const {
        raise_bad_record("line " + std::to_string(m_number) + ": " + what);
    }

private:
    std::string_view m_text;
    int m_number = 0;
};

// A word of the header or the end, and the reader of what follows it.
std::string_view first_word(std::string_view line) { return line.substr(0, line.find(' ')); }

int int_behind_word(std::string_view line, int line_number) {
    record_reader const value(line.substr(first_word(line).size()), line_number);
    int const number = read_int();
    if (!record_ended()) raise_bad_record("something follows the number");
    return number;
}

struct file_header {
    FileInfo info;
    int mask = 0; // of api_set_file_info: what the file says
    int listed = 0;
};

file_header read_header(line_reader& lines) {
    auto line = lines.next();
    if (first_word(line) != "tmx") lines.raise("this is no model file");
    if (int const version = int_behind_word(line, lines.number()); version < 1 || version > format_version)
        lines.raise("format version " + std::to_string(version) + " is not known here");

    file_header header;
    for (;;) {
        line = lines.next();
        auto const word = first_word(line);
        if (word == "entities") {
            header.listed = int_behind_word(line, lines.number());
            return header;
        }
        record_reader const value(line.substr(word.size()), lines.number());
        if (word == "product") {
            header.info.set_product_id(read_text().c_str());
            header.mask |= 1;
        } else if (word == "units") {
            header.info.set_units(read_real());
            header.mask |= 2;
        } else if (word == "release") {
            header.info.set_version(read_int());
            header.mask |= 4;
        }
    }
}

// What callers rely on in every model. They walk owners and chains to their end: a circle would hold them for ever, and
// attributes on attributes without measure would be lost with more calls than the stack holds. And a coedge is nothing
// but the use of an edge.
class link_check {
public:
    link_check(std::vector<ENTITY*> const& entities, int first_line) : m_first_line(first_line) {
        for (ENTITY* entity : entities) m_entities.add(entity);
    }

    void run() {
        follow([](ENTITY const* entity) { return entity->owner(); }, "owners");
        follow(next_in_chain, "a chain");
        for (int i = 0; i < m_entities.count(); ++i)
            if (is_COEDGE(m_entities[i]) && !static_cast<COEDGE*>(m_entities[i])->edge())
                raise_at(i, "a coedge without an edge");
    }

private:
    static constexpr int deepest_attribute = 100;

    static ENTITY* next_in_chain(ENTITY const* entity) {
        int const type = entity->identity(1);
        if (type == FACE_TYPE) return static_cast<FACE const*>(entity)->next();
        if (type == LOOP_TYPE) return static_cast<LOOP const*>(entity)->next();
        if (type == SHELL_TYPE) return static_cast<SHELL const*>(entity)->next();
        if (type == LUMP_TYPE) return static_cast<LUMP const*>(entity)->next();
        if (type == WIRE_TYPE) return static_cast<WIRE const*>(entity)->next();
        return nullptr;
    }

    // Every entity leads to one other at most. Each start walks until it meets what an earlier one proved sound.
    template <class Step>
    void follow(Step step, char const* what) {
        constexpr int unseen = -2, on_the_way = -1; // else: how many attributes stand on one another up to here
        std::vector<int> depth(m_entities.count(), unseen), way;
        for (int start = 0; start < m_entities.count(); ++start) {
            way.clear();
            int at = start;
            int known = 0;
            for (;;) {
                if (depth[at] == on_the_way) raise_at(at, std::string(what) + " in a circle");
                if (depth[at] != unseen) {
                    known = depth[at];
                    break;
                }
                depth[at] = on_the_way;
                way.push_back(at);
                at = m_entities.lookup(step(m_entities[at]));
                if (at < 0) break;
            }
            for (auto place = way.rbegin(); place != way.rend(); ++place) {
                known = is_ATTRIB(m_entities[*place]) ? known + 1 : 0;
                if (known > deepest_attribute) raise_at(*place, "attributes of attributes, too deep");
                depth[*place] = known;
            }
        }
    }

    [[noreturn]] void raise_at(int position, std::string const& what) const {
        raise_bad_record("line " + std::to_string(m_first_line + position) + ": " + what);
    }

    ENTITY_LIST m_entities;
    int m_first_line;
};

// Runs inside an api_call, which deletes what a damaged file leaves behind.
FileInfo read_model(std::string_view text, ENTITY_LIST& entities) {
    line_reader lines(text);
    file_header const header = read_header(lines);
    int const first_line = lines.number() + 1;

    std::vector<restored> records;
    std::vector<ENTITY*> array;
    auto line = lines.next();
    for (; first_word(line) != "end"; line = lines.next()) {
        records.push_back(read_record(line, lines.number()));
        array.push_back(records.back().entity);
    }
    int const count = static_cast<int>(records.size());
    if (int const told = int_behind_word(line, lines.number()); told != count)
        lines.raise("the end counts " + std::to_string(told) + " records, the file holds " + std::to_string(count));
    if (header.listed < 0 || header.listed > count) lines.raise("more entities than records");

    detail::reference_pass pass(array.data(), array.size());
    for (std::size_t i = 0; i < records.size(); ++i) {
        pass.at_line(first_line + static_cast<int>(i));
        records[i].fix(array.data());
    }
    pass.at_line(0);
    link_check(array, first_line).run();

    detail::join_collections(array);
    check_outcome(api_set_file_info(header.mask, header.info));
    for (int i = 0; i < header.listed; ++i) entities.add(array[i]);
    for (int i = header.listed; i < count; ++i) // nobody would find geometry that nothing uses
        if (array[i]->is_use_counted() && array[i]->use_count() == 0 && !array[i]->dead()) array[i]->lose();
    return header.info;
}

} // namespace

outcome restore_model_text(std::string_view text, ENTITY_LIST& entities) {
    return api_call("restore_model", [&] { read_model(text, entities); });
}

// Reads up to the end of this model: another one may follow. Of what begins like no model only the beginning is read,
// for it may have neither lines nor an end.
static std::string next_model(std::FILE* file) {
    std::string text(4, '\0');
    text.resize(std::fread(text.data(), 1, text.size(), file));
    char* line = nullptr;
    std::size_t room = 0;
    scope_exit const give_back([&] { std::free(line); });
    for (ssize_t length; text.starts_with("tmx ") && (length = getline(&line, &room, file)) >= 0;) {
        text.append(line, length);
        if (first_word(std::string_view(line, length)) == "end") break;
    }
    if (std::ferror(file)) raise_bad_record("the file could not be read");
    return text;
}

outcome restore_model(std::FILE* file, ENTITY_LIST& entities, FileInfo* origin) {
    return api_call("restore_model", [&] {
        if (!file) raise_bad_record("no file to restore from");
        FileInfo const own = read_model(next_model(file), entities);
        if (origin) *origin = own;
    });
}

ENTITY* restore_record(std::string_view line) {
    ENTITY* entity = nullptr;
    check_outcome(api_call("restore_record", [&] {
        restored const record = read_record(line, 0);
        detail::reference_pass const no_entities(nullptr, 0);
        record.fix(nullptr);
        entity = record.entity;
    }));
    return entity;
}
