/*
 * Checks how a component's name is joined to the name a body already has, and how cut tools are
 * marked. Each row of the table runs twice, once with a narrow and once with a wide attribute for
 * the body's own name, and nameOf reads the result back in the same way for both.
 */
#include <gtest/gtest.h>

#include "attributes/VORNFlatTolmAssemblyAttribTransfer.h"
#include "model/named_attributes.h"
#include "platform/framework/base/text.h"
#include "platform/kernel/entities/named_attrib.h"
#include "tests/support/sample_bodies.h"

namespace {

using Transfer = VORNFlatTolmAssemblyAttribTransfer;

VORNString nameOf(ENTITY* entity) {
    // Stays "none" if the lookup finds nothing, so a missing name cannot pass for an empty one.
    VORNString name("none");
    ko_named_value(entity, Ko_AttribName::Name, name);
    return name;
}

TEST(AssemblyAttributesTest, TheComponentsNameComesFirst) {
    // The flag picks the separator: Inst1 and Bolt become Inst1|Bolt with it and Inst1;Bolt
    // without. A name that is already a chain is kept whole, so Top goes in front of Inst1|Bolt.
    // With no name of its own the body gets the component's name without a separator.
    struct {
        wchar_t const *own, *component;
        bool bar;
        wchar_t const* together;
    } const cases[] = {
        {nullptr, L"Inst1", true, L"Inst1"},
        {nullptr, L"Inst1", false, L"Inst1"},
        {L"Bolt", L"Inst1", true, L"Inst1|Bolt"},
        {L"Bolt", L"Inst1", false, L"Inst1;Bolt"},
        {L"Inst1|Bolt", L"Top", true, L"Top|Inst1|Bolt"},
        {L"Bolt", L"", true, L"Bolt"},
        {L"Bolt", L"Stück", true, L"Stück|Bolt"},
        {nullptr, L"Stück", true, L"Stück"},
    };
    for (auto const& each : cases)
        for (bool const isWide : {false, true}) {
            BODY* const body = make_cube();
            if (each.own && isWide) new ATTRIB_GEN_WSTRING(body, Ko_AttribName::Name, each.own);
            if (each.own && !isWide)
                new ATTRIB_GEN_STRING(body, Ko_AttribName::Name, VORNStringAsciiCharUtil(VORNString(each.own)));
            Transfer::SetInstanceName(body, each.component, each.bar);
            EXPECT_STREQ(nameOf(body).wide(), each.together);
            ATTRIB_GEN_NAME* const name = find_named_attribute(body, Ko_AttribName::Name);
            // There must be one Name attribute afterwards, not the old one with a new one beside
            // it.
            EXPECT_EQ(find_next_named_attribute(name), nullptr);
            // A body that had a name must keep the type of its attribute, narrow or wide. Where it
            // had none, either type passes.
            bool const keepsWidth = (name->identity() == ATTRIB_GEN_WSTRING_TYPE) == isWide;
            EXPECT_TRUE(keepsWidth || !each.own) << "whoever wrote it reads it again";
        }
    // Nothing to compare here: a null body only has to be survived.
    Transfer::SetInstanceName(nullptr, "Inst1", true);
}

TEST(AssemblyAttributesTest, CutToolsAreMarked) {
    BODY *const tool = make_cube(), *const other = make_cube();
    EXPECT_TRUE(Transfer::SetAssemblyCutToolAttrib(tool));
    EXPECT_TRUE(Transfer::IsAssemblyCutTool(tool));
    EXPECT_FALSE(Transfer::IsAssemblyCutTool(other));
    EXPECT_FALSE(Transfer::IsAssemblyCutTool(nullptr));
    EXPECT_FALSE(Transfer::SetAssemblyCutToolAttrib(nullptr));
}

} // namespace
