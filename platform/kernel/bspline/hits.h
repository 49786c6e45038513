#pragma once

#include <utility>
#include <vector>

namespace detail {

// The records of an intersection as values; the chain itself is given back.
template <class Record>
std::vector<Record> take_hits(Record* first)
{
    std::vector<Record> hits;
    while (first) {
        hits.push_back(*first);
        delete std::exchange(first, first->next);
    }
    return hits;
}

}
