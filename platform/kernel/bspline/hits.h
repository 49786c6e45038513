#pragma once

#include <memory>
#include <utility>
#include <vector>

namespace detail {

// The records of an intersection as values; the chain itself is given back, also where there is no room for them.
template <class Record>
std::vector<Record> take_hits(Record* first)
{
    auto const give_back = [](Record* record) { while (record) delete std::exchange(record, record->next); };
    std::unique_ptr<Record, decltype(give_back)> const chain(first, give_back);
    std::vector<Record> hits;
    for (Record const* at = first; at; at = at->next) hits.push_back(*at);
    return hits;
}

}
