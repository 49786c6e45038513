/*
 * Builds small assemblies with a listed exporter and reads them back step by step: roots, their
 * definitions, then children, parts, names, transforms and features. A component is one placement,
 * and GetComponentDefinition leads from it to the part or sub-assembly that is placed, which
 * several components may share. Other tests fill the documents of parts, read a transform and
 * create conversion contexts for definitions. The fixture registers the "PART" translator that
 * creating documents depends on, and clears the global registry before and after.
 */
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "platform/framework/assembly/assembly_exporter.h"
#include "platform/framework/assembly/assembly_importer.h"

namespace {

// The characters are copied into the result before the temporary converter that supplies them is
// destroyed.
std::string text(VORNString const& string) { return static_cast<char const*>(VORNStringAsciiCharUtil(string)); }

struct Assembly : testing::Test {
    Assembly() {
        VORNTranslators::Clear();
        VORNTranslators::Register(
            {.name = "Part", .documentType = "PART", .newDocument = [](VORNConverter*) { return new VORNDocument; }});
        // A part's document is expected to report this unit by the time its fill function runs.
        document->SetUnit(VORNUnitInch);
    }
    ~Assembly() override { VORNTranslators::Clear(); }

    VORNDocumentHandle const document{new VORNDocument};
    VORNHandleOf<VORNListedAssemblyExporter> const assembly{new VORNListedAssemblyExporter(document)};
};

// A car: two axles, each the same sub-assembly of two wheels and a bar.
TEST_F(Assembly, IsWalkedFromItsRoots) {
    // Nine numbers of the linear part, here the identity, come before the three of the
    // translation, so index 9 holds the shift of -5.
    double const left[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, -5, 0, 0};
    auto const wheel = assembly->AddPart("wheel", "PART", {}), bar = assembly->AddPart("bar", "PART", {});
    auto const axle = assembly->AddSubAssembly("axle");
    auto const leftWheel = assembly->AddComponent(axle, wheel, "left", left, 2.0);
    assembly->AddComponent(axle, wheel, "right", nullptr);
    assembly->AddComponent(axle, bar, "bar", nullptr);
    // An empty parent identifier makes the component a root, so the one axle definition is placed
    // twice at the top.
    for (char const* name : {"front", "rear"}) assembly->AddComponent({}, axle, name, nullptr);
    assembly->AddFeature(axle, "PART", {}, {leftWheel});

    int roots = 0, children = 0, parts = 0;
    bool isAssembly = false;
    VORNIdentifier rear, definition, component, part;
    VORNString name;
    EXPECT_EQ(assembly->GetNumberOfRootComponents(roots), VORN_S_OK);
    EXPECT_EQ(roots, 2);
    ASSERT_EQ(assembly->GetRootComponentAt(1, rear), VORN_S_OK);
    // Two roots have the indices 0 and 1. The failing call must leave rear as it was, because the
    // next lines go on with it.
    EXPECT_EQ(assembly->GetRootComponentAt(2, rear), VORN_E_INVALID_ARGUMENT);
    assembly->GetComponentName(rear, name);
    EXPECT_EQ(text(name), "rear");
    assembly->GetComponentDefinition(rear, definition);
    EXPECT_EQ(definition, axle);
    assembly->IsAssemblyDefinition(definition, isAssembly);
    EXPECT_TRUE(isAssembly);
    assembly->GetNumberOfChildComponents(definition, children);
    assembly->GetNumberOfParts(definition, parts);
    EXPECT_EQ(children, 3);
    EXPECT_EQ(parts, 2); // a part is translated once however often it is placed
    assembly->GetChildComponentAt(definition, 0, component);
    assembly->GetComponentDefinition(component, part);
    assembly->GetPartName(part, name);
    EXPECT_EQ(text(name), "wheel");

    double placement[12] = {}, scale = 0.0;
    assembly->GetComponentTransform(component, placement, scale);
    EXPECT_EQ(placement[9], -5.0);
    EXPECT_EQ(scale, 2.0);

    VORNAssemblyFeatureExporter* features = nullptr;
    VORNIdentifier feature, affected;
    int count = 0;
    assembly->GetFeatureExporter(features);
    ASSERT_EQ(features->GetNumberOfFeatures(axle, count), VORN_S_OK);
    EXPECT_EQ(count, 1);
    features->GetFeatureAt(axle, 0, feature);
    features->GetAffectedComponentAt(feature, 0, affected);
    // A feature affects a placement, not a part: component is child 0 of the axle, the left wheel.
    EXPECT_EQ(affected, component);

    assembly->AddComponent(axle, axle, "itself", nullptr); // broken files hold such
    // The axle is now its own child. A walk that did not notice definitions it had already met
    // would never end here; the parts are still wheel and bar.
    EXPECT_EQ(assembly->GetNumberOfParts(axle, parts), VORN_S_OK);
    EXPECT_EQ(parts, 2);
}

TEST_F(Assembly, FillsTheDocumentsOfItsParts) {
    VORNUnit unit{};
    // The function reads the unit from the document it is handed, so the check for inches below
    // proves that the unit was set before the call.
    auto const part = assembly->AddPart("part", "PART", [&](VORNDocument& made) { return made.GetUnit(unit); });
    auto const broken =
        assembly->AddPart("broken", "PART", [](VORNDocument&) { return QEBIResult(VORN_E_NO_FILE_OPENED); });
    auto const foreign = assembly->AddPart("foreign", "UNKNOWN", {});
    VORNConverter context;
    VORNDocumentHandle made;
    ASSERT_EQ(assembly->CreateDefinitionEmptyDocument(part, &context, made), VORN_S_OK);
    EXPECT_EQ(made->GetTranslationContext(), &context);
    EXPECT_EQ(assembly->FillDefinitionDocument(part, made), VORN_S_OK);
    EXPECT_EQ(unit, VORNUnitInch);
    // The error of the part's own fill function comes back unchanged.
    EXPECT_EQ(assembly->FillDefinitionDocument(broken, made), VORN_E_NO_FILE_OPENED);
    EXPECT_EQ(assembly->ReleaseDefinitionDocument(made), VORN_S_OK);
    // No translator is registered for "UNKNOWN", so creation fails and leaves the handle empty.
    // Releasing an empty handle succeeds, which spares callers a check.
    EXPECT_FALSE(assembly->CreateDefinitionEmptyDocument(foreign, &context, made).IsSuccess());
    EXPECT_FALSE(made.IsValid());
    EXPECT_EQ(assembly->ReleaseDefinitionDocument(made), VORN_S_OK);
}

// An all-zero matrix would shrink a body to a point, so it is read as the identity. The diagonal
// then sums to 1 + 1 + 1 = 3; with the scale of 3 multiplied in it would be 9.
TEST_F(Assembly, TransformThatNobodyFilledKeepsBodiesWhole) {
    double const nothing[12] = {};
    double read[12] = {}, scale = 0.0;
    VORNAssemblyComponentTransform const transform(nothing, 3.0);
    transform.Get(read);
    transform.GetScale(scale);
    EXPECT_EQ(read[0] + read[4] + read[8], 3.0);
    EXPECT_EQ(scale, 3.0);
}

// The inner context takes over the user options and the document factory and points back to the
// importer, but the multi-thread flag of the outer one does not carry over.
TEST_F(Assembly, DefinitionsAreTranslatedInContextsOfTheirOwn) {
    VORNDocumentHandle const target(new VORNDocument);
    VORNConverter outer, *inner = nullptr;
    outer.Begin(document, target);
    outer.UserOptions().AddOption("Healing", true);
    outer.SetMultiThreadFlag(true);
    VORNDocumentFactoryHandle const factory(new VORNDocumentFactory); // the host's own
    outer.SetDocumentFactory(factory);
    VORNDefaultAssemblyImporter importer(target);
    ASSERT_EQ(importer.CreateDefinitionContext(&inner), VORN_S_OK);
    EXPECT_TRUE(VORNOptionUtils::GetBoolValue(inner->UserOptions().GetOption("Healing")));
    EXPECT_EQ(inner->GetAssemblyContext(), &importer);
    EXPECT_EQ(&*inner->GetDocumentFactory(), &*factory);
    EXPECT_FALSE(inner->IsConverterUsingMultiThread());

    VORNUnit unit{};
    QEBIDocument part(VORNDocumentHandle(new VORNDocument));
    // As long as the target has no unit the part gets none either, rather than a default; once the
    // target is in metres, the part follows.
    importer.UpdateUnitOf(&part);
    EXPECT_FALSE(part.GetDocument()->GetUnit(unit).IsSuccess());
    target->SetUnit(VORNUnitMetre);
    importer.UpdateUnitOf(&part);
    part.GetDocument()->GetUnit(unit);
    EXPECT_EQ(unit, VORNUnitMetre);

    // Releasing sets the caller's pointer to null, and a second release with null succeeds.
    EXPECT_EQ(importer.ReleaseDefinitionContext(inner), VORN_S_OK);
    EXPECT_EQ(inner, nullptr);
    EXPECT_EQ(importer.ReleaseDefinitionContext(inner), VORN_S_OK);
}

} // namespace
