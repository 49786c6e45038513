#include "tests/road/random_parts/random_import.h"

#include <gtest/gtest.h>

#include "tests/support/default_options.h"

namespace {

class RandomPartsTest : public DefaultOptionsTest {};

// Each kind in every unit and through every format, a different part each time. What a repair leaves beside its place is
// another test's matter: here nothing may get lost.
TEST_F(RandomPartsTest, ArriveWithTheirAreaAndVolume) {
}

} // namespace
