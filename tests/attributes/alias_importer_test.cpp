/*
 * Drives VORNTolmAliasAttributeImporter against a fake exporter that lends out a fixed list of
 * names, then reads the outcome back from the Alias attributes of a cube. The fixture supplies the
 * source, the cube and its identifier, while each test sets the option, or leaves it unset, before
 * it makes an importer. Because the fake logs what it is asked and counts the lists still out, the
 * tests also check which calls reach it and that each loan is returned.
 */
#include <gtest/gtest.h>

#include "attributes/VORNTolmAliasAttributeImporter.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/base/options.h"
#include "tests/attributes/alias_source.h"
#include "tests/support/sample_bodies.h"

namespace {

class AliasImporterTest : public testing::Test {
protected:
    // The option lives in a static manager, so a value left behind would decide whether the
    // importer of a later test starts enabled.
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
    // Only the latest query is kept here, so this pair shows that the publisher and context set
    // just before went along with it.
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
    // None of the three failures above got as far as asking for names.
    EXPECT_TRUE(source.askedFor.empty());

    EXPECT_EQ(importer.TransferAlias(idOf(body), created), VORN_S_OK); // tagged, though it has no other names
    EXPECT_TRUE(aliasesOf(body).empty());
    // AliasSource lends only for its own address, so a ReleaseAlias after this transfer would
    // leave -1.
    EXPECT_EQ(source.lent, 0);
}

TEST_F(AliasImporterTest, WithoutTheOptionCopiesOnlyWhatATagLeadsTo) {
    VORNTolmAliasAttributeImporter importer;
    importer.SetAttributeExporter(&source);
    EXPECT_FALSE(importer.IsEnabled());
    EXPECT_EQ(importer.TransferAlias(idOf(&source), created), VORN_S_OK);
    // Both calls succeed without a query: the importer is disabled and the body has no source tag
    // yet.
    EXPECT_EQ(importer.TransferAlias(body), VORN_S_OK);
    EXPECT_TRUE(source.askedFor.empty());

    // The tag is what the one-argument TransferAlias follows back to the source, even while the
    // option is off.
    EXPECT_EQ(importer.SetSourceAttribute(idOf(&source), body), VORN_S_OK);
    importer.TransferAlias(body);
    EXPECT_EQ(aliasesOf(body), (Names{"first", "second"}));
    enable(true);
    importer.CheckEnabled();
    EXPECT_TRUE(importer.IsEnabled());
    // A copy starts out disabled although its original is enabled and the option is still on.
    EXPECT_FALSE(VORNTolmAliasAttributeImporter(importer).IsEnabled());
    VORNInternalOptionManager::RemoveOption(option);
    importer.CheckEnabled();
    EXPECT_TRUE(importer.IsEnabled()); // nothing says otherwise
}

} // namespace
