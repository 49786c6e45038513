/*
 * Keeps distinct pointers in insertion order in a vector; both adding and looking up compare
 * addresses from the front.
 */
#include "platform/kernel/runtime/void_list.h"

#include <algorithm>

int VOID_LIST::add(void* item) {
    int const known = lookup(item);
    if (known >= 0) return known;
    m_items.push_back(item);
    return count() - 1;
}

int VOID_LIST::lookup(void const* item) const {
    auto const found = std::find(begin(), end(), item);
    return found == end() ? -1 : static_cast<int>(found - begin());
}

int VOID_LIST::count() const { return static_cast<int>(m_items.size()); }
// A position outside the list, such as the -1 of a failed lookup, gives null instead of reading
// past the vector.
void* VOID_LIST::operator[](int position) const {
    return position >= 0 && position < count() ? m_items[position] : nullptr;
}
std::vector<void*>::const_iterator VOID_LIST::begin() const { return m_items.begin(); }
std::vector<void*>::const_iterator VOID_LIST::end() const { return m_items.end(); }
