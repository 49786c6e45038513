/*
 * Formats text for standard output, a given file or a capture string, and hands out the small
 * numbers under which entities are printed. One mutex covers both the capture pointer and what
 * tolm_printf writes, so a capture cannot change halfway through a text. The numbering has a lock
 * of its own in debug_lookup, and DEBUG_LIST::lookup relies on it.
 */
#include "platform/kernel/runtime/printing.h"

#include <cstdarg>
#include <mutex>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

namespace {
std::mutex print_mutex;
std::string* capture = nullptr;
} // namespace

void detail::capture_printing(std::string* text) {
    std::lock_guard const lock(print_mutex);
    capture = text;
}

void tolm_printf(char const* format, ...) {
    std::lock_guard const lock(print_mutex);
    std::va_list values;
    va_start(values, format);
    if (!capture) {
        std::vprintf(format, values);
    } else {
        std::va_list again;
        // The arguments are read twice, to measure and to write, and a va_list is used up by one
        // reading.
        va_copy(again, values);
        int const length = std::vsnprintf(nullptr, 0, format, again);
        va_end(again);
        if (length > 0) {
            std::size_t const old = capture->size();
            // One more than the text, for the null that vsnprintf writes; pop_back takes it off
            // again. With "ab" captured and "cde" coming, 2 grows to 6 and ends at 5.
            capture->resize(old + length + 1);
            std::vsnprintf(capture->data() + old, length + 1, format, values);
            capture->pop_back();
        }
    }
    va_end(values);
}

void tolm_fprintf(std::FILE* file, char const* format, ...) {
    if (!file) return;
    std::va_list values;
    va_start(values, format);
    std::vfprintf(file, format, values);
    va_end(values);
}

DEBUG_LIST::DEBUG_LIST(char const*) {} // the debug map keeps the classes apart by their keys

int DEBUG_LIST::lookup(void const* entity, int add) {
    auto const found = m_numbers.find(entity);
    if (found != m_numbers.end()) return found->second;
    if (!add) return -1;
    // The size before insertion is the next free number; nothing is ever erased, so numbers stay
    // unique.
    int const number = static_cast<int>(m_numbers.size());
    m_numbers.emplace(entity, number);
    return number;
}

// Never destroyed, nor are its lists: entities may be printed from any destructor.
debug_map& dmap = *new debug_map;

int debug_lookup(void const* class_key, char const* class_name, void const* entity, int add) {
    static std::mutex map_mutex;
    std::lock_guard const lock(map_mutex);
    for (int i = 0; i < dmap.keys.count(); ++i) {
        if (static_cast<VOID_LIST const*>(dmap.keys[i])->lookup(class_key) < 0) continue;
        if (!dmap.lists[i]) break;
        return static_cast<DEBUG_LIST*>(dmap.lists[i])->lookup(entity, add);
    }
    if (!add) return -1;
    auto* const list = new DEBUG_LIST(class_name);
    auto* const keys = new VOID_LIST;
    int const position = dmap.lists.add(list);
    // Both lists must grow in step, as a class is found in keys and its numbers at the same
    // position in lists.
    if (dmap.keys.add(keys) != position) sys_error(qebtolm_lists_errmod.message_code(0));
    keys->add(const_cast<void*>(class_key));
    return list->lookup(entity, add);
}
