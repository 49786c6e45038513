#pragma once

#include <cstddef>
#include <utility>
#include <vector>

// Questions that are answered by yes or no. Known is of which the answers are the same, and of which opposite: these form a group.
class Ko_Questions {
public:
    std::size_t add() {
        leader_.push_back(leader_.size());
        differs_.push_back(false);
        return leader_.size() - 1;
    }
    std::size_t count() const { return leader_.size(); }

    struct Place {
        std::size_t group; // its first question
        bool differs;      // from the answer to that
    };
    Place find(std::size_t question) {
        bool differs = false;
        while (leader_[question] != question) {
            std::size_t const next = leader_[question];
            differs_[question] = differs_[question] != differs_[next];
            leader_[question] = leader_[next];
            differs = differs != differs_[question];
            question = leader_[question];
        }
        return {question, differs};
    }

    // False: the opposite is known already, and stays.
    bool tie(std::size_t a, std::size_t b, bool differ) {
        Place first = find(a), second = find(b);
        if (first.group == second.group) return (first.differs != second.differs) == differ;
        if (first.group > second.group) std::swap(first, second);
        leader_[second.group] = first.group;
        differs_[second.group] = (first.differs != second.differs) != differ;
        return true;
    }

private:
    std::vector<std::size_t> leader_;
    std::vector<bool> differs_;
};
