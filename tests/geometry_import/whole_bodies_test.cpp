// Geometry that comes in piece by piece fits together again: a body loses all of its own and gets it back from the
// exporter, surface by surface and edge by edge, as body import does it.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "foundation/conversions.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "platform/framework/base/options.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/body_export/exported.h"
#include "tests/geometry_import/imported.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/near_points.h"
#include "tests/support/regrowth.h"

namespace {

// A face whose sense is reversed looks against the normal of its surface, so the sign has to be
// taken from the face.
VORNPoint3D outwards(COEDGE const* coedge, VORNPoint3D const& at) {
    FACE const* const face = coedge->loop()->face();
    VORNPoint3D const normal = Ko_Vec3(face->geometry()->equation()->unit_normal(QEBposition(Ko_Pt3(at))));
    return face->sense() ? -normal : normal;
}

// Beside the coedge, the new face looks the way the old one did. The parameter curve runs as the edge.
void expectFaceBack(COEDGE const* from, COEDGE const* to, VORNMorph3D const& morph) {
    // The middle is found on the old edge and carried over by the morph, as the new edge may have
    // no curve yet. The old normal is carried as a vector and may come out with the morph's scale
    // in its length, hence Normalize.
    VORNPoint3D const middle = Ko_Pt3(from->edge()->middle_position());
    expectNear(outwards(to, moved(middle, morph)), moved(outwards(from, middle), morph, true).Normalize(), 2e-2,
               "normal");
    surface const& ground = *to->loop()->face()->geometry()->equation();
    if (!to->geometry()) return;
    pcurve const trace = to->geometry()->equation();
    for (double const share : {0.0, 0.3, 0.7, 1.0}) {
        double const t = from->param_range().interpolate(share);
        // A coedge that runs against its edge has the negated range: what it calls t is -t on the
        // edge. On the new side only the share counts, so the two ranges may differ.
        QEBposition const onEdge = from->edge()->position_at(from->sense() ? -t : t);
        QEBposition const onFace = ground.eval_position(trace.eval_position(trace.param_range().interpolate(share)));
        expectNear(Ko_Pt3(onFace), moved(Ko_Pt3(onEdge), morph),
                   (QEBresfit + from->edge()->tolerance()) * morph.scaleFactor(), "parameter curve");
    }
}

class WholeBodiesTest : public DefaultOptionsTest {
protected:
    // Copy and body have the same topology, which is what lets forEachPair match them. Places go
    // into the vertices first, then surfaces onto the faces, then curves onto the edges: the edge
    // importer is expected to leave parameter curves, and these need the surfaces.
    void regrow(BODY* body, VORNMorph3D const& morph) {
        Exported const source({body});
        BODY* copy = nullptr;
        api_copy_body(body, copy);
        strip(copy);
        forEachPair<VERTEX>(api_get_vertices, body, copy, [&](VERTEX* from, VERTEX* to) {
            to->geometry()->set_coords(Ko_Pt3(moved(Ko_Pt3(from->geometry()->coords()), morph)));
        });
        forEachPair<FACE>(api_get_faces, body, copy, [&](FACE* from, FACE* to) {
            EXPECT_TRUE(Ko_FaceTag::of(to)->attachSurface(idOf(from), source.exporter, morph));
        });
        auto const expectFacesBack = [&] {
            forEachPair<COEDGE>(api_get_coedges, body, copy, [&](COEDGE* from, COEDGE* to) {
                if (from->loop() && from->edge()->geometry()) expectFaceBack(from, to, morph);
            });
        };
        expectFacesBack(); // with the source's own parameter curves
        forEachPair<EDGE>(api_get_edges, body, copy, [&](EDGE* from, EDGE* to) {
            // An edge without a curve has nothing to regrow.
            if (!from->geometry()) return;
            VORNTolmCurveImporter(source.exporter, idOf(from), Ko_EdgeTag::of(to), morph, false).CreateCurve();
            // A failure here leaves the lambda only, so the other edges are still looked at.
            ASSERT_TRUE(to->geometry());
            // Each coedge in the ring round the edge needs a parameter curve, unless it has no
            // loop or its surface isn't parametric.
            for (COEDGE const* const coedge : detail::ring(to))
                EXPECT_TRUE(coedge->geometry() || !coedge->loop() || !detail::surface_of(coedge)->parametric());
            double const tolerance = (QEBresfit + from->tolerance()) * morph.scaleFactor();
            QEBinterval const before = from->param_range(), after = to->param_range();
            for (double const share : {0.0, 0.3, 0.8, 1.0})
                expectNear(Ko_Pt3(to->position_at(after.interpolate(share))),
                           moved(Ko_Pt3(from->position_at(before.interpolate(share))), morph), tolerance, "edge");
        });
        // The same look again, now that the edge importer has had its turn at the parameter
        // curves.
        expectFacesBack();
        // The source's loops run the other way round a mirrored face.
        if (QEBtransf(Ko_Morph(morph)).mirrors())
            forEachPair<LOOP>(api_get_loops, body, copy, [](LOOP*, LOOP* to) { reverse_loop(to); });
        // The yardstick is the original and not a body without faults: a variant that has some of
        // its own must come back with the same ones.
        EXPECT_EQ(faultsOf(copy), faultsOf(body));
        api_del_entity(copy);
    }
    void regrowAll(VORNMorph3D const& morph = {}) {
        for (sample_body const& sample : sample_bodies()) {
            // Its tolerances would have to shrink along, which geometry alone can't do.
            if (sample.make == make_tolerant_block && morph.scaleFactor() != 1.0) continue;
            for (BodyVariant const& variant : bodyVariants) {
                SCOPED_TRACE(testing::Message() << sample.name << ", " << variant.name);
                // The sample is made anew for each variant, so what one variant does to its body
                // doesn't reach the next.
                regrow(variant.apply(sample.make()), morph);
            }
        }
    }
};

TEST_F(WholeBodiesTest, GetTheirGeometryBack) { regrowAll(); }
TEST_F(WholeBodiesTest, GetTheirGeometryBackTurnedAndShrunk) { regrowAll(slantingMorph(0.04)); }

TEST_F(WholeBodiesTest, GetTheirGeometryBackMirrored) {
    Ko_OptionDoc::AcceptPCurvesForAnalytics->SetValue(true);
    regrowAll(slantingMorph(2, true));
}

TEST_F(WholeBodiesTest, OfSplinesGetTheirGeometryBack) {
    Ko_OptionDoc::CreateIntCurve->SetValue(true);
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        convert_to_spline(body);
        regrow(body, slantingMorph());
    }
}

TEST_F(WholeBodiesTest, GetTheirGeometryBackByEveryRoad) {
    struct {
        char const* name;
        VORNOption* option;
    } const roads[] = {{"intersection curves", Ko_OptionDoc::CreateIntCurve},
                       {"periodic curves", Ko_OptionDoc::MakeBs3CrvPeriodic},
                       {"parameter curves everywhere", Ko_OptionDoc::AcceptPCurvesForAnalytics},
                       {"new parameter curves on scars", Ko_OptionDoc::OverridePCurvesOnScarEdges},
                       {"exact curves", Ko_OptionDoc::CreateExactCurve}};
    for (auto const& [name, option] : roads) {
        SCOPED_TRACE(name);
        // Nothing in the loop sets an option back, so the roads add up: the first runs with
        // intersection curves alone and the last with all five options on. A failure under a later
        // name may need the earlier options too.
        option->SetValue(true);
        regrowAll();
    }
}

} // namespace
