#include "platform/kernel/entities/entity_list.h"

#include <algorithm>

// Below this length a search through the entries beats the hash table.
static constexpr int indexed_from = 16;

ENTITY_LIST::ENTITY_LIST(ENTITY_LIST const& others)
    : kernel_object(others), m_entries(others.m_entries), m_positions(others.m_positions), m_gaps(others.m_gaps),
      m_repeated(others.m_repeated) {}

ENTITY_LIST& ENTITY_LIST::operator=(ENTITY_LIST const& others) {
    m_entries = others.m_entries;
    m_positions = others.m_positions;
    m_gaps = others.m_gaps;
    m_repeated = others.m_repeated;
    m_cursor = -1;
    return *this;
}

int ENTITY_LIST::add(ENTITY* entity, int check) {
    int const position = count();
    if (entity && position >= indexed_from) {
        auto const [known, is_new] = m_positions.try_emplace(entity, position);
        if (!is_new && check) return known->second;
    } else if (check) {
        if (!entity) return -1;
        if (int const known = lookup(entity); known >= 0) return known;
    }
    m_entries.push_back(entity);
    if (!entity) ++m_gaps;
    if (!check) m_repeated = true;
    if (position + 1 == indexed_from) index();
    return position;
}

void ENTITY_LIST::add(ENTITY_LIST const& others, int check) {
    int const end = others.count(); // the list may be added to itself
    for (int i = 0; i < end; ++i) add(others.m_entries[i], check);
}

void ENTITY_LIST::index() {
    for (int i = 0; i < count(); ++i)
        if (m_entries[i]) m_positions.try_emplace(m_entries[i], i);
}

int ENTITY_LIST::remove(ENTITY const* entity) {
    int const position = lookup(entity);
    if (position < 0) return -1;
    m_entries[position] = LIST_ENTRY_DELETED;
    ++m_gaps;
    m_positions.erase(entity);
    if (m_repeated && count() >= indexed_from) {
        auto const again = std::find(m_entries.begin() + position, m_entries.end(), entity);
        if (again != m_entries.end()) m_positions.emplace(entity, static_cast<int>(again - m_entries.begin()));
    }
    while (!m_entries.empty() && !m_entries.back()) {
        m_entries.pop_back();
        --m_gaps;
    }
    m_cursor = std::min(m_cursor, count() - 1); // what is added now must still be met
    if (count() < indexed_from) m_positions.clear();
    return position;
}

void ENTITY_LIST::put_back(int position, ENTITY* entity) {
    if (position < count() && m_entries[position]) {
        add(entity);
        return;
    }
    int const before = count();
    if (position >= before) {
        m_entries.resize(position + 1);
        m_gaps += position + 1 - before;
    }
    m_entries[position] = entity;
    --m_gaps;
    if (count() < indexed_from) return;
    if (before < indexed_from) {
        index();
        return;
    }
    auto const [known, is_new] = m_positions.try_emplace(entity, position);
    if (!is_new) known->second = std::min(known->second, position);
}

void ENTITY_LIST::clear() { *this = ENTITY_LIST(); }

int ENTITY_LIST::lookup(ENTITY const* entity) const {
    if (!entity) return -1;
    if (count() >= indexed_from) {
        auto const found = m_positions.find(entity);
        return found == m_positions.end() ? -1 : found->second;
    }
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
