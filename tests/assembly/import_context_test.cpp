/*
 * Builds an import context from pairs of documents with and without units and checks the length
 * factor it derives and the two document pointers it keeps.
 */
#include <gtest/gtest.h>

#include <optional>

#include "platform/framework/documents/import_machine.h"

namespace {

struct Document : VORNDocument {
    explicit Document(std::optional<VORNUnit> unit) {
        if (unit) SetUnit(*unit);
    }
};

TEST(ImportContextTest, CarriesLengthsFromTheSourceIntoTheTarget) {
    struct {
        std::optional<VORNUnit> source, target;
        double factor;
    } const cases[] = {
        {VORNUnitInch, VORNUnitMillimetre, 25.4}, {VORNUnitMillimetre, VORNUnitInch, 1 / 25.4},
        {VORNUnitMetre, VORNUnitMetre, 1},        {std::nullopt, VORNUnitMillimetre, 1},
        {VORNUnitInch, std::nullopt, 1},
    };
    for (auto const& each : cases) {
        // The factor turns source lengths into target lengths, so 1 inch becomes 25.4 in a
        // millimetre target; if either side has no unit, lengths pass unchanged.
        VORNDocumentHandle const source(new Document(each.source)), target(new Document(each.target));
        Gk_ImportContext const context(target, source);
        EXPECT_DOUBLE_EQ(context.unitMorph.scaleFactor(), each.factor);
        EXPECT_EQ(context.targetDoc, &*target);
        EXPECT_EQ(context.sourceDoc, &*source);
        // A document that is missing altogether counts like one without a unit.
        EXPECT_EQ(Gk_ImportContext(target, nullptr).unitMorph.scaleFactor(), 1);
        EXPECT_EQ(Gk_ImportContext(nullptr, source).unitMorph.scaleFactor(), 1);
    }
}

} // namespace
