/*
 * Builds assemblies of parts and formations and checks which entities die when Ko_AssemDeleteMgr
 * deletes the root. Making a manager deletes nothing; the work happens in loseAssem, which follows
 * formations to further assemblies and parts to their bodies.
 */
#include <gtest/gtest.h>

#include "for_siblings/ko_assemdeletemgr.h"
#include "model/ko_assembly.h"
#include "model/ko_formation.h"
#include "model/ko_part.h"
#include "tests/support/sample_bodies.h"

namespace {

QEBtransf moved(double x) { return translate_transf({x, 0, 0}); }

EE_LIST* listOf(std::initializer_list<ENTITY*> entities) {
    auto* const list = new EE_LIST(1);
    for (ENTITY* const entity : entities) list->add(entity);
    return list;
}

TEST(AssemblyDeletionTest, TakesAllThatTheAssemblyReaches) {
    BODY* const body = make_cube();
    // The body hangs on several parts, and this assembly is reached through two formations, so the
    // walk meets both more than once.
    auto* const below = new KO_ASSEMBLY(listOf({new KO_PART(body, moved(0))}), new EE_LIST(1), moved(1));
    auto* const formation = new KO_FORMATION(below, moved(2));
    auto* const part = new KO_PART(body, moved(3));
    BODY* const stranger = make_cube(); // in no list of an assembly that a sound file holds
    auto* const root = new KO_ASSEMBLY(listOf({part, stranger, new KO_PART(body, moved(4))}),
                                       listOf({formation, new KO_FORMATION(below, moved(5)), part}), moved(6));
    // From here the walk comes back to the root and would never end if it didn't remember where it
    // has been.
    below->formationList->add(new KO_FORMATION(root, moved(7))); // a circle

    { Ko_AssemDeleteMgr const unused(root); }
    EXPECT_FALSE(root->dead());
    EXPECT_TRUE(Ko_AssemDeleteMgr(root).loseAssem());
    for (ENTITY* const gone : std::initializer_list<ENTITY*>{body, below, formation, part, root})
        EXPECT_TRUE(gone->dead());
    EXPECT_FALSE(stranger->dead());

    EXPECT_TRUE(Ko_AssemDeleteMgr(below).loseAssem()); // dead, and so empty
    EXPECT_FALSE(Ko_AssemDeleteMgr(nullptr).loseAssem());
}

TEST(AssemblyDeletionTest, ReachesAnyDepth) {
    auto* const deepest = new KO_ASSEMBLY(nullptr, nullptr, moved(0));
    KO_ASSEMBLY* root = deepest;
    // Each assembly holds the one before it, 30000 levels deep, where a recursive walk could
    // exhaust the stack.
    for (int i = 0; i < 30000; ++i)
        root = new KO_ASSEMBLY(nullptr, listOf({new KO_FORMATION(root, moved(0))}), moved(0));
    Ko_AssemDeleteMgr(root).loseAssem();
    EXPECT_TRUE(deepest->dead());
}

} // namespace
