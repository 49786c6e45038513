/*
 * Checks the exporter interface that takes plain pointers to model entities as its tags. Each test
 * puts a body into an Exported, which supplies the exporter and its document, and compares the
 * answers with what the built shape must give. Two tests also set a converter as the document's
 * translation context. That context takes part in deciding which body the exporter hands out and
 * whether PostprocessBody kills it, so it has to be in place before those calls.
 */
#include <gtest/gtest.h>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/geometry/curves.h"
#include "platform/framework/geometry/surfaces.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/body_export/exported.h"

// Goes down to a vertex by the last index where there are several, 5 of 6 faces and 3 of 4
// coedges, then climbs back to the same face. An index equal to the count gives null.
TEST(ExporterTagsTest, ABodyIsWalkedByTagsAlone) {
    BODY* const body = make_cube();
    Exported const source({body});
    VORNDefaultBRepExporter& exporter = *source.exporter;
    ASSERT_EQ(exporter.GetNumberOfBodies(), 1);
    EXPECT_EQ(exporter.GetBodyAt(0), body);
    EXPECT_EQ(exporter.GetBodyAt(1), nullptr);
    EXPECT_EQ(exporter.GetNumberOfEdgesFromBody(body), 12);
    EXPECT_TRUE(exporter.IsTopologyBody(body));
    EXPECT_FALSE(exporter.IsWireBody(body));

    void* const lump = exporter.GetLumpFromBodyAt(body, 0);
    void* const shell = exporter.GetShellFromLumpAt(lump, 0);
    EXPECT_TRUE(exporter.IsLumpSolid(lump));
    ASSERT_EQ(exporter.GetNumberOfFacesFromShell(shell), 6);
    void* const face = exporter.GetFaceFromShellAt(shell, 5);
    void* const loop = exporter.GetLoopFromFaceAt(face, 0);
    ASSERT_EQ(exporter.GetNumberOfCoedgesFromLoop(loop), 4);
    void* const coedge = exporter.GetCoedgeFromLoopAt(loop, 3);
    void* const edge = exporter.GetEdgeFromCoedge(coedge);
    void* const vertex = exporter.GetEdgeStartVertex(edge);
    EXPECT_EQ(exporter.GetFaceFromLoop(exporter.GetLoopFromCoedge(coedge)), face);
    EXPECT_EQ(exporter.GetNumberOfEdgesFromVertex(vertex), 3);
    EXPECT_EQ(exporter.GetEdgeFromVertexAt(vertex, 3), nullptr);
    // The cube reaches no further than 1, so a 7 left standing would show that GetPoint reported
    // success without writing.
    double xyz[3] = {7, 7, 7};
    EXPECT_EQ(exporter.GetPoint(vertex, xyz), VORN_S_OK);
    EXPECT_LE(xyz[0], 1);
    EXPECT_TRUE(exporter.GetWrappedSurface(face).IsValid());
    EXPECT_TRUE(exporter.GetWrappedCurve(edge).IsValid());
}

// The two body hooks must simply return on null, while the queries have fixed answers. A null loop
// counts as degenerate and a null face as having the sense of its surface; the other flags asked
// here are false.
TEST(ExporterTagsTest, NullTagsHaveTheirAnswers) {
    Exported const source({make_cube()});
    VORNTolmBRepExporter& exporter = *source.exporter;
    exporter.PreprocessBody(nullptr);
    exporter.PostprocessBody(nullptr);
    EXPECT_TRUE(exporter.IsLoopDegenerate(nullptr));
    EXPECT_TRUE(exporter.HasSurfaceSameSense(nullptr));
    EXPECT_FALSE(exporter.IsLoopOuter(nullptr));
    EXPECT_FALSE(exporter.GetCoedgeEdgeSense(nullptr));
    EXPECT_FALSE(exporter.IsSheetBody(nullptr));
    EXPECT_EQ(exporter.GetNumberOfFacesFromBody(nullptr), 0);
    EXPECT_EQ(exporter.GetTrimFaceFromBodyAt(nullptr, 0), nullptr);
    EXPECT_EQ(exporter.GetEdgeFromVertexAt(nullptr, 0), nullptr);
    EXPECT_EQ(exporter.GetTrimCurvePreference(nullptr), VORNCurvePreferenceNone);
    EXPECT_FALSE(exporter.GetWrappedSurface(nullptr).IsValid());
    EXPECT_FALSE(exporter.GetWrappedPCurve(nullptr).IsValid());
    // One buffer goes through three failing calls, so its first number also shows that a failure
    // leaves it alone.
    double untouched[3] = {7, 7, 7};
    EXPECT_EQ(exporter.GetPoint(nullptr, untouched), VORN_E_FAIL);
    EXPECT_EQ(exporter.GetEdgeDomain(nullptr, untouched), VORN_E_FAIL);
    EXPECT_EQ(exporter.GetFaceSpan(nullptr, untouched, untouched), VORN_E_FAIL);
    EXPECT_EQ(untouched[0], 7);
}

TEST(ExporterTagsTest, AFaceOnAnUnboundedPlaneIsASheet) {
    BODY* const body =
        make_sheet(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), QEBpar_box(QEBinterval(0, 1), QEBinterval(0, 1)));
    Exported const source({body});
    VORNTolmBRepExporter& exporter = *source.exporter;
    EXPECT_TRUE(exporter.IsTopologyBody(body));
    EXPECT_EQ(exporter.GetNumberOfTrimFacesFromBody(body), 0);
    // The mark comes after the first questions, so the same exporter must notice it and not repeat
    // an earlier answer: the face turns from topology into a trim face.
    VORNTolmBRepAttribTransfer::SetPlaneUnboundedness(first_face(body));
    EXPECT_FALSE(exporter.IsTopologyBody(body));
    EXPECT_EQ(exporter.GetNumberOfTrimFacesFromBody(body), 1);
    EXPECT_EQ(exporter.GetTrimFaceFromBodyAt(body, 0), first_face(body));
}

// The exporter knows it to its end, and the host may empty its own history at any time.
TEST(ExporterTagsTest, ATranslatedCopyIsNothingToTheHostsHistory) {
    BODY* const body = make_cube();
    // With a transform on the body and a translation context on the document, GetBodyAt hands out
    // a copy. The untransformed cubes of the next test come back as themselves.
    api_apply_transf(body, translate_transf({5, 6, 7}));
    // Taken before the copy exists, since the death of the copy must not raise this number.
    std::size_t const dead = get_default_stream(true)->dead_entities();
    {
        Exported const source({body});
        VORNConverter converter;
        VORNRepTypes types;
        types.add(VornBRep);
        converter.SetRepresentations(types);
        source.document->SetTranslationContext(&converter);
        auto* const copy = static_cast<BODY*>(source.exporter->GetBodyAt(0));
        ASSERT_NE(copy, body);
        source.exporter->PostprocessBody(copy);
        EXPECT_TRUE(copy->dead());
        EXPECT_EQ(get_default_stream(true)->dead_entities(), dead);
        // The exporter is still alive here and is destroyed at the closing brace, so its own
        // cleanup has to cope with an emptied host history.
        get_default_stream(true)->prune();
    }
    EXPECT_FALSE(body->dead());
}

TEST(ExporterTagsTest, ATranslatedBodyMakesRoomUnlessSomebodyNeedsIt) {
    struct {
        char const* name;
        bool hasContext, isOptionOff;
        // VornBRep here means no second kind, because the loop adds that one in each row anyway.
        VORNRepType second;
        bool isDeleted;
    } const cases[] = {{"bodies alone", true, false, VornBRep, true},
                       {"option off", true, true, VornBRep, false},
                       {"product information too", true, false, VornPMI, false},
                       {"an assembly too", true, false, VornAssembly, true},
                       {"no conversion", false, false, VornBRep, false}};
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        BODY* const body = make_cube();
        QEBGROUP* const set = decorate({first_face(body)}, {.selection_set = "bottom"}).front();
        set->set_collection_empty_behavior(1); // others who empty it take it along
        Exported const source({body});
        VORNConverter converter;
        VORNRepTypes types;
        types.add(VornBRep);
        types.add(each.second);
        converter.SetRepresentations(types);
        if (each.hasContext) source.document->SetTranslationContext(&converter);
        // An empty value does not switch the option off: the first row sets one and its body is
        // still deleted.
        source.exporter->SetOption("OptimizeMemoryUsage", each.isOptionOff ? VORNValue(false) : VORNValue());

        source.exporter->PreprocessBody(body);
        source.exporter->PostprocessBody(body);
        // The second call meets a body that may already be dead and must change nothing more.
        source.exporter->PostprocessBody(body);
        EXPECT_EQ(body->dead(), each.isDeleted);
        EXPECT_FALSE(set->dead());
        // Releasing the body takes its face out of the set, so the count drops from 1 to 0 while
        // the set itself lives on.
        EXPECT_EQ(set->members().iteration_count(), each.isDeleted ? 0 : 1);
        EXPECT_EQ(source.document->GetLoadStatus(), each.isDeleted);
        EXPECT_EQ(source.exporter->GetBodyAt(0), each.isDeleted ? nullptr : body);
        // With its only body gone the exporter has nothing left to prepare, which is a success
        // code of its own and not a failure.
        EXPECT_EQ(source.exporter->DoPreProcess(), each.isDeleted ? VORN_S_NO_ENTITIES : VORN_S_OK);
    }
}
