#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace detail {
struct settled { double sum, error; };

// Adds a measure of pieces to what is known exactly. Each is known as well as its halves confirm it, and the worst known is
// halved until the sum is as near as wanted: relative to itself, or within `least`. So a corner somewhere inside costs a few
// halvings there and nothing elsewhere. `measure(piece)` gives a number, `halve(piece)` two pieces.
template<class Piece, class Measure, class Halve>
settled settle(std::vector<Piece> const& pieces, double known, double accuracy, double least, Measure const& measure,
               Halve const& halve)
{
    struct entry {
        std::array<Piece, 2>  halves;
        std::array<double, 2> parts;
        double                error;
        double sum() const { return parts[0] + parts[1]; }
        bool   operator<(entry const& other) const { return error < other.error; }
    };
    double sum = known, error = 0.0, size = std::abs(known);
    auto const look = [&](Piece const& piece, double whole) {
        std::array<Piece, 2> const  halves = halve(piece);
        std::array<double, 2> const parts{measure(halves[0]), measure(halves[1])};
        entry const seen{halves, parts, std::abs(whole - parts[0] - parts[1])};
        sum += seen.sum();
        error += seen.error;
        size += std::abs(parts[0]) + std::abs(parts[1]);
        return seen;
    };
    std::vector<entry> entries;
    for (Piece const& piece : pieces) entries.push_back(look(piece, measure(piece)));
    std::make_heap(entries.begin(), entries.end());

    // Nothing can be told more exactly than its largest numbers are rounded.
    auto const enough = [&] { return error <= std::max({accuracy * std::abs(sum), least, 1e-14 * size}); };
    for (std::size_t left = 200 + pieces.size(); left > 0 && !entries.empty() && !enough(); --left) {
        std::pop_heap(entries.begin(), entries.end());
        entry const worst = entries.back();
        entries.pop_back();
        sum -= worst.sum();
        error -= worst.error;
        for (int i = 0; i < 2; ++i) {
            entries.push_back(look(worst.halves[i], worst.parts[i]));
            std::push_heap(entries.begin(), entries.end());
        }
    }
    settled result{known, 0.0};                        // added anew: the running sums have collected rounding
    for (entry const& each : entries) {
        result.sum += each.sum();
        result.error += each.error;
    }
    return result;
}
}
