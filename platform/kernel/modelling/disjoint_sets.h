#pragma once

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <vector>

namespace detail {

// The numbers 0 to n - 1, each a set of its own until some are joined.
class disjoint_sets {
public:
    explicit disjoint_sets(std::size_t n) : m_leader(n) { std::iota(m_leader.begin(), m_leader.end(), std::size_t{0}); }

    void join(std::size_t a, std::size_t b)
    {
        a = leader(a);
        b = leader(b);
        m_leader[std::max(a, b)] = std::min(a, b);
    }
    std::vector<std::vector<std::size_t>> sets()                     // ascending, each and among themselves
    {
        std::vector<std::vector<std::size_t>> found;
        std::vector<std::size_t> place(m_leader.size());
        for (std::size_t i = 0; i < m_leader.size(); ++i) {
            if (leader(i) == i) {
                place[i] = found.size();
                found.emplace_back();
            }
            found[place[leader(i)]].push_back(i);
        }
        return found;
    }

private:
    std::size_t leader(std::size_t i)                                // always the smallest of its set
    {
        while (m_leader[i] != i) i = m_leader[i] = m_leader[m_leader[i]];
        return i;
    }
    std::vector<std::size_t> m_leader;
};

}
