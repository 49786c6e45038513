// A document heals the bodies that its own assemblies place, and the assemblies keep up.
#include <gtest/gtest.h>

#include "foundation/conversions.h"
#include "model/ko_assembly.h"
#include "model/ko_assemblytag.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_part.h"
#include "platform/connector/option_doc.h"
#include "tests/healing/joined_parts.h"
#include "tests/support/default_options.h"
#include "tests/support/structure.h"

namespace {

class PlacedBodiesTest : public DefaultOptionsTest {};

// One assembly places a row of three unit blocks, a body whose face has lost its surface, and a
// block of volume 27, and the test reads its part list again once the document has been processed.
// Two things must hold: a piece cut from a body inherits the placement of the whole, and a body
// that processing drops leaves the list.
TEST_F(PlacedBodiesTest, PiecesArePlacedWithTheirWholesAndLostBodiesNoMore) {
    // JT splits the row: the first piece stays in the old slot with volume 1 and the other two
    // come at the end, while the faceless body remains with volume 0. Ug keeps the row whole at 3
    // and drops the faceless body.
    struct {
        VORNOption* pipeline;
        std::vector<double> volumes; // of what is placed afterwards
    } const cases[] = {{Ko_OptionDoc::HealBodyPostProcessJT, {1, 0, 27, 1, 1}},
                       {Ko_OptionDoc::HealBodyPostProcessUg, {3, 27}}};
    for (auto const& [pipeline, volumes] : cases)
        for (bool const areMoved : {true, false}) {
            // Without the reset, the pipeline switched on in an earlier round would still be on in
            // this one.
            Ko_OptionDoc::Reset();
            pipeline->SetValue(true);
            BODY* const faceless = make_patch();
            first_face(faceless)->set_geometry(nullptr);
            VORNDynamicArray<Ko_BodyTag*> bodies;
            for (BODY* const body :
                 {row_of_blocks(3, 1, VORNKoRepairUtils::Shells), faceless, make_block({0, 0, 0}, {3, 3, 3})})
                bodies.add(Ko_BodyTag::of(body));
            VORNMorph3D const aside = Ko_Morph(translate_transf({5, 0, 0}));
            Ko_DocumentTag document(nullptr);
            Ko_AssemblyTag* const assembly = document.createAssembly(aside, {1, aside}, {1, bodies}, {}, {});
            document.AddAssembly(assembly);
            auto* const empty = new KO_PART; // a file can list anything
            assembly->getDef()->partList->add(empty);
            // A part with no transform must also pass; below it counts as a shift of 0 instead of
            // 5.
            for (KO_PART* const part : assembly->getDef()->parts())
                if (!areMoved) part->transform = nullptr;
            document.PostProcess();

            std::vector<KO_PART*> parts = assembly->getDef()->parts();
            // The added part was given no body, and the checks below dereference the body of every
            // part left.
            std::erase(parts, empty);
            ASSERT_EQ(parts.size(), volumes.size());
            for (std::size_t i = 0; i < parts.size(); ++i) {
                ASSERT_FALSE(parts[i]->body->dead());
                EXPECT_NEAR(volumeOf(parts[i]->body), volumes[i], 1e-9);
                EXPECT_EQ(parts[i]->transform ? parts[i]->transform->value().translation().x : 0, areMoved ? 5 : 0);
            }
        }
}

} // namespace
