/*
 * Checks how aliases from a source object reach the entities that remember it. The fixture ties a
 * cube and one of its faces to a recording source; the tests attach aliases to the whole body or
 * to a single entity, then compare the names found and what the source was asked.
 */
#include <gtest/gtest.h>

#include "assembly/aliases.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/attributes/alias_source.h"
#include "tests/support/sample_bodies.h"

namespace {

struct AliasesTest : testing::Test {
    void rememberSource(ENTITY* entity) { new VORN_SOURCE_OBJECT_ATTRIB(entity, Ko_AttribName::SourceEntity, &source); }

    AliasSource source; // knows "first", "", "second" for whatever remembers it
    BODY* const body = make_cube();
    FACE* const face = first_face(body);
    VORNIdentifier component{body, "", nullptr, "Component", {}}, publisher{face, "", nullptr, "Part", {}};
};

TEST_F(AliasesTest, AreAskedForWhateverRemembersItsSource) {
    ENTITY_LIST vertices, edges;
    api_get_vertices(body, vertices);
    api_get_edges(body, edges);
    for (ENTITY* const each : {static_cast<ENTITY*>(body), static_cast<ENTITY*>(face), edges[0], vertices[0]})
        rememberSource(each);
    AttachAliases(&source, component, publisher, body);
    // The source's empty alias is dropped, so two of its three names arrive.
    for (ENTITY* const each : {static_cast<ENTITY*>(body), static_cast<ENTITY*>(face), edges[0], vertices[0]})
        EXPECT_EQ(aliasesOf(each), (Names{"first", "second"}));
    // This vertex was never given a source, so it stays without aliases though its body was
    // handled.
    EXPECT_TRUE(aliasesOf(vertices[1]).empty());
    EXPECT_EQ(source.askedFor, (Names{"", "", "", "body"})) << "the body last";
    EXPECT_EQ(source.askedAs, std::pair(publisher.GetNativeEntity(), component.GetNativeEntity()));
    EXPECT_EQ(source.lent, 0);
}

TEST_F(AliasesTest, OfOneEntityLeaveItsPartsAlone) {
    rememberSource(body);
    rememberSource(face);
    AttachAliasesToEntity(&source, component, publisher, body);
    EXPECT_EQ(aliasesOf(body), (Names{"first", "second"}));
    EXPECT_TRUE(aliasesOf(face).empty());
    // A null source or a null entity must be harmless: the face does remember a source, yet gets
    // nothing.
    AttachAliasesToEntity(nullptr, component, publisher, face);
    AttachAliases(nullptr, component, publisher, face);
    AttachAliases(&source, component, publisher, nullptr);
    EXPECT_TRUE(aliasesOf(face).empty());
}

} // namespace
