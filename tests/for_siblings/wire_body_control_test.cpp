/*
 * Checks that Ko_WireBodyCntl hands a wire on along linked coedges and shares its cocoon by
 * reference count. The wire is given to the middle coedge, so the links have to be followed both
 * ways.
 */
#include <gtest/gtest.h>

#include "for_siblings/ko_wirebodycntl.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/entities/edge.h"
#include "tests/support/sample_bodies.h"

namespace {

TEST(WireBodyControlTest, AWireGetsTheLinkedCoedgesThatHaveNone) {
    Ko_WireBodyCntl control(nullptr, nullptr);
    auto* const wire = new WIRE;
    for (bool const isRing : {false, true})
        for (WIRE* const before : {static_cast<WIRE*>(nullptr), new WIRE}) {
            COEDGE* const coedges[] = {new COEDGE, new COEDGE, new COEDGE};
            // Two links make an open chain, the third closes the ring.
            for (int i = 0; i < (isRing ? 3 : 2); ++i) {
                coedges[i]->set_next(coedges[(i + 1) % 3]);
                coedges[(i + 1) % 3]->set_previous(coedges[i]);
            }
            coedges[0]->set_wire(before);
            control.connectWire(wire, coedges[1]);
            // A wire that was there already stays.
            EXPECT_EQ(coedges[0]->wire(), before ? before : wire);
            EXPECT_EQ(coedges[1]->wire(), wire);
            EXPECT_EQ(coedges[2]->wire(), wire);
        }
    control.connectWire(wire, nullptr);
    EXPECT_EQ(control.getBody(), nullptr);
}

TEST(WireBodyControlTest, HoldsTheCocoonAndGivesItsFirstBody) {
    Ko_BodyTag* const first = Ko_BodyTag::of(make_cube());
    Ko_CocoonTagHandle cocoon;
    {
        Ko_WireBodyCntl const control(new Ko_CocoonTag, nullptr);
        EXPECT_EQ(control.getBody(), nullptr);
        cocoon = control.getCocoon();
        cocoon->appendSolids({1, first});
        cocoon->insertSolids(Ko_BodyTag::of(make_cube()));
        EXPECT_EQ(control.getBody(), first);
    }
    // The control has let go of its reference, so the handle holds the last one.
    EXPECT_EQ(cocoon->GetReferenceCount(), 1);
    EXPECT_EQ(cocoon->extractSolids().count(), 2);
}

} // namespace
