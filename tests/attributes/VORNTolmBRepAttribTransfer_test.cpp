/*
 * Checks the marks that the transfer class puts on bodies and faces: free geometry, identifiers of
 * point sets and unbounded planes. Each is set and asked for again through the static functions,
 * also with null pointers and failing kernel calls. The last test takes the mark for planes from
 * an attribute exporter instead of setting it directly.
 */
#include <gtest/gtest.h>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "foundation/text.h"
#include "model/named_attributes.h"
#include "platform/framework/documents/attribute_exporter.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"

namespace {

using Transfer = VORNTolmBRepAttribTransfer;

TEST(MarksTest, OfFreeGeometryAreToldApart) {
    // Both tables have the same order, so a body marked through one entry must answer yes to that
    // entry alone.
    void (*const set[])(BODY*) = {Transfer::SetFreeSurface, Transfer::SetFreeCurve, Transfer::SetFreePoint};
    bool (*const is[])(BODY*) = {Transfer::IsFreeSurface, Transfer::IsFreeCurve, Transfer::IsFreePoint};
    for (int marked = 0; marked < 3; ++marked) {
        auto* const body = new BODY;
        set[marked](body);
        set[marked](nullptr);
        for (int asked = 0; asked < 3; ++asked) EXPECT_EQ(is[asked](body), asked == marked);
        EXPECT_FALSE(is[marked](nullptr));
    }
}

TEST(MarksTest, OfPointSetsAreTheirTexts) {
    BODY* const body = make_point({0, 0, 0});
    VORNString none, id("PS 12"), found;
    // An empty text counts as done but leaves no attribute behind.
    EXPECT_TRUE(Transfer::SetPSETIndentifier(body, none));
    EXPECT_EQ(find_attrib(body), nullptr);
    EXPECT_TRUE(Transfer::SetPSETIndentifier(body, id));
    EXPECT_TRUE(Transfer::SetMDIIndentifier(body, id));
    for (char const* name : {"PSET", "MDI"}) {
        // Reset each time, so that a value found under the first name can't pass for the second.
        found = none;
        EXPECT_TRUE(ko_named_value(body, name, found));
        EXPECT_EQ(found, id);
    }
    kernel_test_plan plan;
    // True comes back even if the attribute can't be made or there is no body, so the answer
    // doesn't tell whether a mark was set.
    plan.fail("ATTRIB::ATTRIB", 1, 1, failure::raised);
    EXPECT_TRUE(Transfer::SetPSETIndentifier(body, id));
    EXPECT_TRUE(Transfer::SetPSETIndentifier(nullptr, id));
}

TEST(MarksTest, AnUnboundedPlaneIsAskedForByFaceOrBody) {
    BODY *const sheet = make_grid(1), *const several = make_grid(4);
    EXPECT_FALSE(Transfer::GetPlaneUnboundedness(sheet));
    // In both bodies only the first face is marked. The body answers for its face only if it has
    // no other, which is why the grid of several faces says no.
    for (BODY* body : {sheet, several}) EXPECT_TRUE(Transfer::SetPlaneUnboundedness(first_face(body)));
    EXPECT_TRUE(Transfer::GetPlaneUnboundedness(first_face(sheet)));
    EXPECT_TRUE(Transfer::GetPlaneUnboundedness(sheet));
    EXPECT_FALSE(Transfer::GetPlaneUnboundedness(several));
    EXPECT_FALSE(Transfer::GetPlaneUnboundedness(new BODY));
    EXPECT_FALSE(Transfer::GetPlaneUnboundedness(nullptr));

    // Borrows the other body's lump for a moment, to show that faces are counted over all lumps.
    // The link is cut again below.
    sheet->lump()->set_next(several->lump()); // one face in the first lump, more in the second
    EXPECT_FALSE(Transfer::GetPlaneUnboundedness(sheet));

    sheet->lump()->set_next(nullptr);
    EXPECT_TRUE(Transfer::GetPlaneUnboundedness(sheet));
    // The mark counts by its value and not by its presence: with 2 the face no longer passes as
    // unbounded.
    static_cast<ATTRIB_GEN_INTEGER*>(find_attrib(first_face(sheet)))->set_value(2);
    EXPECT_FALSE(Transfer::GetPlaneUnboundedness(sheet));
}

TEST(MarksTest, AnUnboundedPlaneComesFromItsSource) {
    // Answers with fixed values, so a test can choose both the reply and whether the query
    // succeeds.
    struct Source : VORNAttributeExporter {
        QEBIResult result = VORN_S_OK;
        bool unbounded = true;
        QEBIResult GetPlaneUnboundedness(VORNIdentifier const&, bool& answer) override {
            answer = unbounded;
            return result;
        }
    } yes, no, failing;
    no.unbounded = false;
    failing.result = VORN_E_FAIL;

    FACE* const face = first_face(make_grid(1));
    VORNIdentifier id;
    // The identifier is still empty here, which is refused just like a missing face or a missing
    // exporter.
    EXPECT_FALSE(Transfer::transferPlaneUnboundedness(face, id, &yes));
    id.SetNativeEntity(face);
    EXPECT_FALSE(Transfer::transferPlaneUnboundedness(nullptr, id, &yes));
    EXPECT_FALSE(Transfer::transferPlaneUnboundedness(face, id, nullptr));
    // True means only that the source was asked. If it says no or fails, the face stays unmarked,
    // as the next check shows.
    for (Source* source : {&no, &failing}) EXPECT_TRUE(Transfer::transferPlaneUnboundedness(face, id, source));
    EXPECT_FALSE(Transfer::GetPlaneUnboundedness(face));
    EXPECT_TRUE(Transfer::transferPlaneUnboundedness(face, id, &yes));
    EXPECT_TRUE(Transfer::GetPlaneUnboundedness(face));
}

} // namespace
