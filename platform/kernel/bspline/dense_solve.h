/*
 * Solves a small square linear system by Gaussian elimination with partial pivoting, in fixed-size
 * arrays; the caller's rows are overwritten, and x is written only on success.
 */
#pragma once

#include <array>
#include <cmath>
#include <cstddef>
#include <utility>

#pragma GCC visibility push(default)

namespace detail {
// Solves `rows` in place, each row with its right side behind it. False when the rows depend on each other.
template<std::size_t N>
bool solve(std::array<std::array<double, N + 1>, N>& rows, std::array<double, N>& x)
{
    // Taken over the coefficients without the right side, so the pivot test scales with the matrix
    // alone.
    double largest = 0.0;
    for (auto const& row : rows)
        for (std::size_t i = 0; i < N; ++i) largest = std::fmax(largest, std::abs(row[i]));
    for (std::size_t column = 0; column < N; ++column) {
        std::size_t pivot = column;
        for (std::size_t row = column + 1; row < N; ++row)
            if (std::abs(rows[row][column]) > std::abs(rows[pivot][column])) pivot = row;
        std::swap(rows[column], rows[pivot]);
        // Negated so that a NaN pivot fails as well, and so does an all-zero matrix, where 0 > 0
        // is false.
        if (!(std::abs(rows[column][column]) > 1e-14 * largest)) return false;
        for (std::size_t row = column + 1; row < N; ++row) {
            double const factor = rows[row][column] / rows[column][column];
            for (std::size_t i = column; i <= N; ++i) rows[row][i] -= factor * rows[column][i];
        }
    }
    // From the last row up, since each unknown needs those behind it.
    for (std::size_t row = N; row-- > 0;) {
        x[row] = rows[row][N];
        for (std::size_t i = row + 1; i < N; ++i) x[row] -= rows[row][i] * x[i];
        x[row] /= rows[row][row];
    }
    return true;
}
}

#pragma GCC visibility pop
