#pragma once

#include <gtest/gtest.h>

#include "platform/connector/option_doc.h"

// For tests that change the connector's options: each finds them as they are at load and leaves them so.
class DefaultOptionsTest : public testing::Test {
protected:
    DefaultOptionsTest() { Ko_OptionDoc::Reset(); }
    ~DefaultOptionsTest() override { Ko_OptionDoc::Reset(); }
};
