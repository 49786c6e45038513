// Real parts go through a whole conversion and arrive with the area and the volume that plain formulas give.
#include <gtest/gtest.h>

#include "platform/kernel/modelling/conversion.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

// Each part is exported, read back in another unit and compared with its own formulas. The export
// serves as the foreign source here.
class RealPartsTest : public DefaultOptionsTest {
protected:
    // `size`: of the part's millimetre in the source.
    void comesIn(real_part const& part, BODY* body, VORNUnit unit, double size) {
        Exported const source({body});
        source.document->SetTranslatorName("Elsewhere"); // else the bodies would be copied
        source.document->SetUnit(VORNUnitMillimetre);
        Imported const target(*source.exporter, {}, unit);
        ASSERT_EQ(target.bodies().size(), 1u);
        // From the part's own millimetres to the target's unit. A part blown up 100 times and read
        // in metres has a scale of 0.1, so its area falls to a hundredth and its volume to a
        // thousandth.
        double const scale = size * (unit == VORNUnitMetre ? 1e-3 : unit == VORNUnitInch ? 1 / 25.4 : 1);
        BODY* const arrived = target.bodies()[0];
        double const area = part.area * scale * scale;
        EXPECT_NEAR(areaOf(arrived), area, 1e-5 * area);
        double const volume = part.volume * scale * scale * scale;
        EXPECT_NEAR(volumeOf(arrived), volume, 1e-5 * volume);
        EXPECT_EQ(flawsOf(arrived), "");
    }
};

// Converts the body in place and hands it back, so that it fits into an expression.
BODY* asSplines(BODY* body) {
    convert_to_spline(body);
    return body;
}

TEST_F(RealPartsTest, ArriveWithTheirAreaAndVolume) {
    struct Placement {
        char const* name;
        QEBtransf by;
        // Must agree with the scale in `by`, as the expected area and volume follow from this
        // number. A mirror keeps 1.
        double size;
    };
    QEBtransf turned = rotation_transf(0.7, {1, 0, 0}, QEBunit_vector(1, 2, 2));
    Placement const placements[] = {{"as made", QEBtransf(), 1},
                                    {"moved and turned", turned *= translate_transf({300, -200, 100}), 1},
                                    {"mirrored", scale_transf(1, -1, 1), 1},
                                    {"a millimetre large", scale_transf(0.01, 0.01, 0.01), 0.01},
                                    {"ten metres large", scale_transf(100, 100, 100), 100}};
    VORNUnit const units[] = {VORNUnitMillimetre, VORNUnitMetre, VORNUnitInch};
    for (Placement const& placement : placements)
        for (VORNUnit const unit : units)
            for (bool const splines : {false, true})
                for (real_part const& part : real_parts()) {
                    SCOPED_TRACE(testing::Message() << part.name << (splines ? " of splines, " : ", ") << placement.name
                                                    << ", unit " << unit);
                    // Every round makes its own part, because the conversion to splines changes
                    // the body it is given.
                    BODY* const body = moved(part.make(), placement.by);
                    comesIn(part, splines ? asSplines(body) : body, unit, placement.size);
                }
}

} // namespace
