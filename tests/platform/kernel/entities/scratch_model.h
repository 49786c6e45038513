#pragma once

#include <sstream>
#include <string>

#include <gtest/gtest.h>

#include "platform/kernel/runtime/blocks.h"

// A test that makes entities: they all go when it ends.
class scratch_model : public testing::Test {};

// Work whose block fails when all of it is done.
template <class Work>
void in_failed_block(Work work)
{
    api_block([&](api_block_state& block) {
        work();
        block.result = outcome(1);
    });
}

// Empty when two model texts are the same: their full texts would fill screens.
inline std::string first_difference(std::string const& a, std::string const& b)
{
    std::istringstream a_lines(a), b_lines(b);
    for (std::string a_line, b_line; a != b;) {
        bool const a_goes_on = static_cast<bool>(std::getline(a_lines, a_line));
        bool const b_goes_on = static_cast<bool>(std::getline(b_lines, b_line));
        if (a_line != b_line || a_goes_on != b_goes_on) return a_line + "\n" + b_line;
    }
    return "";
}
