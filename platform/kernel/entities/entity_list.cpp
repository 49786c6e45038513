#include "platform/kernel/entities/entity_list.h"

#include <algorithm>
#include <bit>
#include <cstdint>

// Below this length a search through the entries beats the hash table.
static constexpr int indexed_from = 16;

// Slots without a position.
static constexpr int free_slot = -1, left_slot = -2;

ENTITY_LIST::ENTITY_LIST(ENTITY_LIST const& others) : kernel_object(others) { *this = others; }

ENTITY_LIST& ENTITY_LIST::operator=(ENTITY_LIST const& others) {
    m_entries = others.m_entries;
    m_slots = others.m_slots;
    m_slots_taken = others.m_slots_taken;
    m_gaps = others.m_gaps;
    m_repeated = others.m_repeated;
    m_cursor = -1;
    return *this;
}

// What was made together lies together in memory and is asked for together. So neighbours in memory are neighbours
// here, and in large models each line of slots that the cache fetches serves several look-ups. Where entities meet, the
// higher bits of their addresses part them again.
std::size_t ENTITY_LIST::slot_of(ENTITY const* entity) const {
    std::size_t const mask = m_slots.size() - 1;
    std::size_t rest = reinterpret_cast<std::uintptr_t>(entity) / 64;
    std::size_t slot = rest & mask;
    while (m_slots[slot] != free_slot && (m_slots[slot] == left_slot || m_entries[m_slots[slot]] != entity)) {
        rest /= 32;
        slot = (5 * slot + rest + 1) & mask;
    }
    return slot;
}

void ENTITY_LIST::enter(ENTITY const* entity, int position) {
    int& known = m_slots[slot_of(entity)];
    if (known == free_slot) {
        known = position;
        ++m_slots_taken;
    } else
        known = std::min(known, position);
}

void ENTITY_LIST::make_slots() {
    if (m_slots.size() >= 2 * (m_slots_taken + std::size_t{1})) return;
    m_slots.assign(std::bit_ceil(4 * (m_entries.size() + 1)), free_slot);
    m_slots_taken = 0;
    for (int i = 0; i < count(); ++i)
        if (m_entries[i]) enter(m_entries[i], i);
}

int ENTITY_LIST::add(ENTITY* entity, int check) {
    if (check && !entity) return -1;
    if (check && m_slots.empty())
        if (int const known = lookup(entity); known >= 0) return known;
    int const position = count();
    if (position + 1 >= indexed_from) make_slots();
    int* const slot = entity && !m_slots.empty() ? &m_slots[slot_of(entity)] : nullptr;
    if (!check)
        m_repeated = true;
    else if (slot && *slot >= 0)
        return *slot;
    if (position == 0) m_entries.reserve(8); // most lists stay that short
    m_entries.push_back(entity);
    if (!entity) ++m_gaps;
    if (slot && *slot == free_slot) {
        *slot = position;
        ++m_slots_taken;
    }
    return position;
}

void ENTITY_LIST::add(ENTITY_LIST const& others, int check) {
    int const end = others.count(); // the list may be added to itself
    for (int i = 0; i < end; ++i) add(others.m_entries[i], check);
}

int ENTITY_LIST::remove(ENTITY const* entity) {
    int const position = lookup(entity);
    if (position < 0) return -1;
    if (!m_slots.empty()) m_slots[slot_of(entity)] = left_slot;
    m_entries[position] = LIST_ENTRY_DELETED;
    ++m_gaps;
    if (m_repeated && !m_slots.empty()) {
        auto const again = std::find(m_entries.begin() + position, m_entries.end(), entity);
        if (again != m_entries.end()) enter(entity, static_cast<int>(again - m_entries.begin()));
    }
    while (!m_entries.empty() && !m_entries.back()) {
        m_entries.pop_back();
        --m_gaps;
    }
    m_cursor = std::min(m_cursor, count() - 1); // what is added now must still be met
    if (count() < indexed_from) m_slots.clear();
    return position;
}

void ENTITY_LIST::put_back(int position, ENTITY* entity) {
    if (position < count() && m_entries[position]) {
        add(entity);
        return;
    }
    if (lookup(entity) >= 0) m_repeated = true;
    if (position >= count()) {
        m_gaps += position + 1 - count();
        m_entries.resize(position + 1);
    }
    m_entries[position] = entity;
    --m_gaps;
    if (count() < indexed_from && m_slots.empty()) return;
    make_slots();
    enter(entity, position);
}

void ENTITY_LIST::clear() { *this = ENTITY_LIST(); }

int ENTITY_LIST::lookup(ENTITY const* entity) const {
    if (!entity) return -1;
    if (!m_slots.empty()) return std::max(m_slots[slot_of(entity)], -1);
    auto const found = std::find(m_entries.begin(), m_entries.end(), entity);
    return found == m_entries.end() ? -1 : static_cast<int>(found - m_entries.begin());
}

int ENTITY_LIST::count() const { return static_cast<int>(m_entries.size()); }

int ENTITY_LIST::iteration_count() const { return count() - m_gaps; }

ENTITY* ENTITY_LIST::operator[](int position) const {
    return position >= 0 && position < count() ? m_entries[position] : nullptr;
}

void ENTITY_LIST::init() const { m_cursor = -1; }

ENTITY* ENTITY_LIST::first() const {
    init();
    return next();
}

ENTITY* ENTITY_LIST::next() const {
    while (m_cursor + 1 < count())
        if (ENTITY* entity = m_entries[++m_cursor]) return entity;
    return nullptr;
}

ENTITY* ENTITY_LIST::walk::operator*() const { return m_given; }

// When the body removed the last entry and added another one, that one stands in its place and has not been seen.
ENTITY_LIST::walk& ENTITY_LIST::walk::operator++() {
    ENTITY const* const now = (*m_list)[m_position];
    if (!now || now == m_given) ++m_position;
    return *this;
}

// Gaps are skipped here and not in ++: a loop's body may have removed the next entry, or added one behind the last.
bool ENTITY_LIST::walk::operator==(std::default_sentinel_t) const {
    while (m_position < m_list->count() && !m_list->m_entries[m_position]) ++m_position;
    m_given = (*m_list)[m_position];
    return !m_given;
}

ENTITY_LIST::walk ENTITY_LIST::begin() const {
    walk start;
    start.m_list = this;
    return start;
}

std::default_sentinel_t ENTITY_LIST::end() const { return {}; }
