#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "attributes/VORNTolmAliasAttributeImporter.h"
#include "attributes/named_attributes.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/base/options.h"
#include "tests/support/sample_bodies.h"

namespace {

using Names = std::vector<std::string>;

// Knows its objects by their addresses, and lends out what they are called.
class AliasSource : public VORNAttributeExporter {
public:
    QEBIResult GetNativePointer(VORNIdentifier const& id, void*& object) override {
        object = id.GetNativeEntity();
        return VORN_S_OK;
    }
    QEBIResult GetAlias(VORNIdentifier const& id, VORNIdentifier& publisher, VORNIdentifier& context, int& count,
                        VORNString*& names) override {
        askedFor.push_back(id.GetClassName());
        askedAs = {publisher.GetNativeEntity(), context.GetNativeEntity()};
        if (id.GetNativeEntity() != this) return VORN_E_FAIL;
        count = static_cast<int>(aliases.size());
        names = aliases.data();
        ++lent;
        return VORN_S_OK;
    }
    QEBIResult ReleaseAlias(int&, VORNString*&) override {
        --lent;
        return VORN_S_OK;
    }

    std::vector<VORNString> aliases{"first", "", "second"};
    Names askedFor;
    std::pair<void*, void*> askedAs;
    int lent = 0;
};

Names aliasesOf(ENTITY* entity) {
    Names names;
    for (auto* found = find_named_attribute(entity, Ko_AttribName::Alias); found;
         found = find_next_named_attribute(found)) {
        VORNString name;
        ko_attribute_text(found, name);
        names.emplace_back(VORNStringAsciiCharUtil(name));
    }
    return names;
}

VORNIdentifier idOf(void* object) { return {object, "", nullptr, "", {}}; }

class AliasImporterTest : public testing::Test {
protected:
    ~AliasImporterTest() override { VORNInternalOptionManager::RemoveOption(option); }
    void enable(bool on) { VORNInternalOptionManager::SetOption(option, on); }

    static constexpr char const* option = VORNOptionName::XTolm_UseAttributeImporter;
    AliasSource source;
    BODY* body = make_cube();
    VORNIdentifier created = idOf(body);
};

TEST_F(AliasImporterTest, GivesAnEntityTheSourcesOtherNamesForIt) {
    enable(true);
    VORNTolmAliasAttributeImporter importer;
    EXPECT_TRUE(importer.IsEnabled());
    EXPECT_EQ(importer.SetAttributeExporter(&source), VORN_S_OK);
    EXPECT_EQ(importer.TransferAlias(idOf(&source), created), VORN_S_OK);
    EXPECT_EQ(aliasesOf(body), (Names{"first", "second"}));

    VORNIdentifier face = idOf(first_face(body));
    importer.SetPublisher(created);
    importer.SetContext(face);
    EXPECT_EQ(importer.TransferAlias(idOf(&source), face), VORN_S_OK);
    EXPECT_EQ(source.askedFor, (Names{"body", ""}));
    EXPECT_EQ(source.askedAs, std::pair(created.GetNativeEntity(), face.GetNativeEntity()));
    EXPECT_EQ(source.lent, 0);
}

TEST_F(AliasImporterTest, SaysWhenTheSourceCannotBeFound) {
    enable(true);
    VORNTolmAliasAttributeImporter importer;
    EXPECT_EQ(importer.SetAttributeExporter(nullptr), VORN_E_FAIL);
    EXPECT_EQ(importer.TransferAlias(idOf(&source), created), VORN_E_FAIL);
    importer.SetAttributeExporter(&source);
    EXPECT_EQ(importer.TransferAlias({}, created), VORN_E_FAIL);
    VORNIdentifier nothing;
    EXPECT_EQ(importer.TransferAlias(idOf(&source), nothing), VORN_E_FAIL);
    EXPECT_TRUE(source.askedFor.empty());

    EXPECT_EQ(importer.TransferAlias(idOf(body), created), VORN_S_OK); // tagged, though it has no other names
    EXPECT_TRUE(aliasesOf(body).empty());
    EXPECT_EQ(source.lent, 0);
}

TEST_F(AliasImporterTest, WithoutTheOptionCopiesOnlyWhatATagLeadsTo) {
    VORNTolmAliasAttributeImporter importer;
    importer.SetAttributeExporter(&source);
    EXPECT_FALSE(importer.IsEnabled());
    EXPECT_EQ(importer.TransferAlias(idOf(&source), created), VORN_S_OK);
    EXPECT_EQ(importer.TransferAlias(body), VORN_S_OK);
    EXPECT_TRUE(source.askedFor.empty());

    EXPECT_EQ(importer.SetSourceAttribute(idOf(&source), body), VORN_S_OK);
    importer.TransferAlias(body);
    EXPECT_EQ(aliasesOf(body), (Names{"first", "second"}));
    enable(true);
    importer.CheckEnabled();
    EXPECT_TRUE(importer.IsEnabled());
    EXPECT_FALSE(VORNTolmAliasAttributeImporter(importer).IsEnabled());
    VORNInternalOptionManager::RemoveOption(option);
    importer.CheckEnabled();
    EXPECT_TRUE(importer.IsEnabled()); // nothing says otherwise
}

} // namespace
