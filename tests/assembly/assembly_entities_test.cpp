/*
 * Tests the assembly, part and formation entities: saving and restoring, refusal of a wrongly
 * typed reference, transforms, and lifetime. Most tests start from makeAssembly, whose nested
 * placements are plain shifts along x, and read them back with shift. The last one counts living
 * kernel objects to show that a document takes its whole assembly tree with it.
 */
#include <gtest/gtest.h>

#include "model/ko_assembly.h"
#include "model/ko_formation.h"
#include "model/ko_part.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/runtime/undo.h"
#include "tests/support/sample_bodies.h"

namespace {

QEBtransf moved(double x) { return translate_transf({x, 0, 0}); }

EE_LIST* listOf(std::initializer_list<ENTITY*> entities) {
    auto* const list = new EE_LIST(1);
    for (ENTITY* const entity : entities) list->add(entity);
    return list;
}

// One part, and one formation that places an assembly without lists.
KO_ASSEMBLY* makeAssembly() {
    // The shifts 1 to 4 all differ, so a transform restored in the wrong role shows up as a wrong
    // number.
    auto* const below = new KO_ASSEMBLY(nullptr, nullptr, moved(1));
    return new KO_ASSEMBLY(listOf({new KO_PART(make_cube(), moved(2))}), listOf({new KO_FORMATION(below, moved(3))}),
                           moved(4));
}

// Where the origin lands gives the shift along x; the transform must not be null.
double shift(TRANSFORM const* transform) { return (QEBposition(0, 0, 0) * transform->value()).x; }

// Takes the first entry without checking the count or the type, so the caller must know what the
// list holds.
template <class Entity>
Entity* only(EE_LIST* list) {
    return static_cast<Entity*>(list->entities()[0]);
}

TEST(AssemblyEntitiesTest, ComeBackFromAModelFileInTheSameRoles) {
    ENTITY_LIST restored;
    ASSERT_TRUE(restore_model_text(model_text(list_of({makeAssembly()})), restored).ok());
    ASSERT_TRUE(is_KO_ASSEMBLY(restored[0]));
    auto* const assembly = static_cast<KO_ASSEMBLY*>(restored[0]);
    EXPECT_EQ(shift(assembly->transformation), 4);
    auto* const part = only<KO_PART>(assembly->partList);
    EXPECT_EQ(part->body->identity(), BODY_TYPE);
    EXPECT_EQ(shift(part->transform), 2);
    auto* const formation = only<KO_FORMATION>(assembly->formationList);
    EXPECT_EQ(shift(formation->transformation), 3);
    EXPECT_EQ(shift(formation->assembly->transformation), 1);
    EXPECT_EQ(formation->assembly->partList, nullptr);
}

TEST(AssemblyEntitiesTest, AFileThatNamesTheWrongKindIsRefused) {
    auto* const part = new KO_PART(make_cube(), moved(2));
    // The part now refers to its own transform where a body belongs, and the text is written with
    // that reference.
    part->body = reinterpret_cast<BODY*>(part->transform); // as a damaged file would have it
    std::string const text = model_text(list_of({part}));
    // The text is already made, so the false pointer can go before anything treats the transform
    // as a body.
    part->body = nullptr;
    ENTITY_LIST restored;
    outcome const result = restore_model_text(text, restored);
    EXPECT_FALSE(result.ok());
    // Must stop the test here, as the next line reads through the pointer.
    ASSERT_TRUE(result.info());
    EXPECT_NE(result.info()->text, "");
}

TEST(AssemblyEntitiesTest, ATransformMovesThePlacementOnceAndNothingBelow) {
    KO_ASSEMBLY* const assembly = makeAssembly();
    ENTITY_LIST done;
    EXPECT_EQ(assembly->apply_transform(moved(10), done, 0, 0), 1);
    // The same list of finished entities is passed again, so this call still returns 1 but moves
    // nothing: the placement ends at 4 + 10 = 14, not 24.
    EXPECT_EQ(assembly->apply_transform(moved(10), done, 0, 0), 1);
    EXPECT_EQ(shift(assembly->transformation), 14);
    EXPECT_EQ(shift(only<KO_PART>(assembly->partList)->transform), 2);

    // A part without a transform gets one from the first move. It needs a fresh list, which stands
    // for a separate pass.
    KO_PART unplaced;
    ENTITY_LIST nextPass;
    unplaced.apply_transform(moved(5), nextPass, 0, 0);
    EXPECT_EQ(shift(unplaced.transform), 5);
}

TEST(AssemblyEntitiesTest, AreNotLostByThemselves) {
    KO_ASSEMBLY* const assembly = makeAssembly();
    // Calling lose() on the assembly itself leaves it alive with its placement intact.
    assembly->lose();
    EXPECT_FALSE(assembly->dead());
    EXPECT_EQ(shift(assembly->transformation), 4);
}

// As one of a file, which lists nothing but the assembly.
TEST(AssemblyEntitiesTest, GoWithTheirDocument) {
    // This body is listed in another document and only borrowed by a part below, so it must
    // outlive the assembly.
    BODY* const others = make_cube();
    VORNHandleOf<VORNTolmDocument> const elsewhere(new VORNTolmDocument);
    ENTITY_LIST list = list_of({others});
    elsewhere->AppendNativeEntityList(&list);
    // Counted after the borrowed body and its document exist, so that only what the block creates
    // can change the number.
    long const before = undoable::living();
    {
        auto* const below = new KO_ASSEMBLY(listOf({new KO_PART(make_cube(), moved(2)), new KO_PART(others, moved(0))}),
                                            nullptr, moved(1));
        VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
        // Only the top assembly is listed; the lower one, its parts and the new cube are reached
        // through the formation.
        list = list_of({new KO_ASSEMBLY(nullptr, listOf({new KO_FORMATION(below, moved(3))}), moved(4))});
        document->AppendNativeEntityList(&list);
    }
    EXPECT_EQ(undoable::living(), before);
    EXPECT_FALSE(others->dead());
}

} // namespace
