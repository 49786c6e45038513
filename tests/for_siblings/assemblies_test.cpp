/*
 * Builds assemblies from arrays of transforms and bodies and checks what is placed, in which
 * order, and what is found below an assembly. Each transform belongs to the array of bodies at the
 * same index, and each body in that array becomes a part with that transform. Assemblies below are
 * passed in the same way, with one transform for each, so they have to exist before the one above
 * them. Transforms are made by moved and read back by shift as plain distances along x.
 */
#include <gtest/gtest.h>

#include "for_siblings/ko_parttag.h"
#include "foundation/conversions.h"
#include "model/ko_assembly.h"
#include "model/ko_assemblytag.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_formation.h"
#include "model/ko_part.h"
#include "tests/support/sample_bodies.h"

namespace {

VORNMorph3D moved(double x) { return Ko_Morph(translate_transf({x, 0, 0})); }
// Sends the origin through the transform and reads its x, so moved(2) gives 2.
double shift(VORNMorph3D const& morph) { return (QEBposition(0, 0, 0) * QEBtransf(Ko_Morph(morph))).x; }

template <class T>
VORNDynamicArray<T> arrayOf(std::initializer_list<T> values) {
    VORNDynamicArray<T> array;
    for (T const& value : values) array.add(value);
    return array;
}

Ko_BodyTag* cube() { return Ko_BodyTag::of(make_cube()); }

using Bodies = VORNDynamicArray<Ko_BodyTag*>;

TEST(AssembliesTest, EachBodyOfADefinitionBecomesAPartOfItsOwn) {
    Ko_DocumentTag document(nullptr);
    // The cast is needed because arrayOf takes its type from the values, and a bare nullptr has a
    // type of its own.
    Bodies const bodies = arrayOf({cube(), static_cast<Ko_BodyTag*>(nullptr), cube(), cube()});
    Ko_AssemblyTag* const assembly = document.createAssembly(moved(1), arrayOf({moved(2), moved(3)}),
                                                             arrayOf({bodies, arrayOf({bodies[0]})}), {}, {});
    ASSERT_NE(assembly, nullptr);
    EXPECT_EQ(shift(assembly->getMorph()), 1);
    // Three bodies of the first array and one of the second make four; the null takes no place. So
    // placement 1 is bodies[2], and placement 3 is bodies[0] once more, now at 3.
    ASSERT_EQ(assembly->getNumberOfPlacements(), 4);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(shift(Ko_PartTag::of(assembly->getPlacement(i))->getMorph()), 2);
    // Equal in value, but each part has a transform of its own, so changing one leaves the others
    // where they are.
    EXPECT_NE(assembly->getPlacement(0)->transform, assembly->getPlacement(1)->transform);
    EXPECT_EQ(Ko_PartTag::of(assembly->getPlacement(1))->getSolid(), bodies[2]);
    EXPECT_EQ(shift(Ko_PartTag::of(assembly->getPlacement(3))->getMorph()), 3);
    EXPECT_EQ(assembly->getPlacement(4), nullptr);
    EXPECT_EQ(assembly->getPlacement(-1), nullptr);
    EXPECT_EQ(assembly->getSubReference(0), nullptr);

    KO_PART* const last = assembly->getPlacement(3);
    // Placements are counted from the list as it is now: with the first gone, the last moves from
    // index 3 to 2.
    assembly->getDef()->partList->entities().remove(assembly->getPlacement(0));
    EXPECT_EQ(assembly->getNumberOfPlacements(), 3);
    EXPECT_EQ(assembly->getPlacement(2), last);
}

TEST(AssembliesTest, WhatHasNoTransformOrIsNoBodyIsNotPlaced) {
    Ko_DocumentTag document(nullptr);
    Bodies const solids = arrayOf({Ko_BodyTag::ofEntity(vertex_at({0, 0, 0})), cube()});
    // The bodies have no transform at their index, so nothing is placed, and without any placement
    // there is no assembly.
    EXPECT_EQ(document.createAssembly(moved(0), {}, arrayOf({solids}), {}, {}), nullptr);
    Ko_AssemblyTag* const assembly = document.createAssembly(moved(0), arrayOf({moved(0)}), arrayOf({solids}), {}, {});
    ASSERT_EQ(assembly->getNumberOfPlacements(), 1);
    EXPECT_EQ(Ko_PartTag::of(assembly->getPlacement(0))->getSolid(), solids[1]);
}

TEST(AssembliesTest, WhatLiesBelowIsFoundOnceAndInOrder) {
    Ko_DocumentTag document(nullptr);
    Bodies const b = arrayOf({cube(), cube(), cube()});
    auto const make = [&](Ko_BodyTag* body, VORNDynamicArray<Ko_AssemblyTag*> const& below) {
        VORNDynamicArray<VORNMorph3D> const places(below.count(), moved(0));
        return document.createAssembly(moved(0), arrayOf({moved(0)}), arrayOf({arrayOf({body})}), places, below);
    };
    Ko_AssemblyTag* const a3 = make(b[2], {});
    Ko_AssemblyTag* const a2 = make(b[1], arrayOf({a3}));
    // a3 can be reached directly and through a2, and a2 is named twice. Still each is found once,
    // in the order of first meeting, and a1 is not among its own components.
    Ko_AssemblyTag* const a1 = make(b[0], arrayOf({a2, a3, a2}));

    VORNDynamicArray<Ko_AssemblyTag*> components;
    a1->fetchReferredCmpnts(components);
    ASSERT_EQ(components.count(), 2);
    EXPECT_EQ(components[0], a2);
    EXPECT_EQ(components[1], a3);
    Bodies bodies;
    a1->fetchReferredBodies(bodies);
    ASSERT_EQ(bodies.count(), 3);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(bodies[i], b[i]);

    b[1]->release();
    // The order of the given assemblies decides: a3 brings b[2] first, then a1 adds b[0]. b[1] is
    // released and left out, b[2] is not repeated, and the null is skipped.
    bodies = Ko_AssemblyTag::bodiesOf(arrayOf({a3, static_cast<Ko_AssemblyTag*>(nullptr), a1}));
    ASSERT_EQ(bodies.count(), 2);
    EXPECT_EQ(bodies[0], b[2]);
    EXPECT_EQ(bodies[1], b[0]);
}

} // namespace
