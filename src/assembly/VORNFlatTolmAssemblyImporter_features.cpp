// Cut features of an assembly, and the parts that they cut.

#include "assembly/VORNFlatTolmAssemblyImporter.h"

#include "assembly/placement.h"
#include "attributes/VORNFlatTolmAssemblyAttribTransfer.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "model/groups.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

// The tools of a cut feature are in its collection from the start, and so go wherever it goes. The bodies that it cuts
// join at the end, when they are where they stay.

QEBIResult VORNFlatTolmAssemblyImporter::ImportFeaturesOf(VORNIdentifier const& subAssembly,
                                                          VORNTolmDocument*& document) {
    // With the option off nothing is asked of the source, and the answer is success. With it on, a
    // sub-assembly without a feature exporter is no failure either.
    if (!optionValue(Ko_OptionDoc::_translateAssemblyFeatures)) return VORN_S_OK;
    if (!subAssembly.IsValid() || !_pAssemblyExporter) return VORN_E_INVALID_ARGUMENT;
    // Cleared first, so that the feature exporter of an earlier sub-assembly isn't taken up again
    // when the source hands out none.
    _pFeatureExporter = nullptr;
    _pAssemblyExporter->GetFeatureExporter(_pFeatureExporter);
    if (!_pFeatureExporter || !document) return VORN_S_OK; // without a document there is nothing to cut

    // Only a valid feature whose ImportCutFeature succeeds counts as made. With 5 features of
    // which 3 succeed, the warning tells of 2, and the answer is VORN_S_PARTIAL rather than a
    // failure.
    int count = 0, made = 0;
    _pFeatureExporter->GetNumberOfFeatures(subAssembly, count);
    ko_contain_each(count, [&](int i) {
        VORNIdentifier feature;
        _pFeatureExporter->GetFeatureAt(subAssembly, i, feature);
        if (feature.IsValid()) made += ImportCutFeature(feature, document).IsSuccess();
    });
    if (made >= count) return VORN_S_OK;
    VORNString name;
    _pAssemblyExporter->GetDefinitionName(subAssembly, name);
    VORNWarningEvent::Fire("%d cut features of the sub-assembly \"%s\" were left out", count - made,
                           static_cast<char const*>(VORNStringAsciiCharUtil(name)));
    return VORN_S_PARTIAL;
}

// The bodies to cut are found first, then the tools are converted, then both are tied together in
// a collection. The last step runs even when the conversion failed, with whatever tools came of
// it, but the failure still decides the result.
QEBIResult VORNFlatTolmAssemblyImporter::ImportCutFeature(VORNIdentifier const& feature, VORNTolmDocument* document) {
    ENTITY_LIST tools, affected, *listed = nullptr;
    GetAffectedParts(feature, affected);
    // Only bodies that this document lists stay with the feature. When the document gives no list,
    // none is taken out.
    document->GetNativeEntityList(listed);
    for (ENTITY* const body : affected) // the component may stand elsewhere, too
        if (listed && listed->lookup(body) < 0) affected.remove(body);

    // ImportFeature has taken the tools from the document that owned them. Until the collection is
    // made nobody else would delete them, so this does it on the way out, also after an exception.
    bool isMade = false;
    scope_exit const dropTools([&] {
        if (!isMade) absorb_all([&] { DeleteEntityListProperly(tools); });
    });
    QEBIResult const result = ImportFeature(feature, tools);
    QEBIResult const ofCollection = PopulateCutFeature(tools, affected, document);
    isMade = ofCollection.IsSuccess();
    return result.IsSuccess() ? ofCollection : result;
}

// Converts the feature's own document into a temporary target and hands out what that made. From
// then on the caller owns the entities in tools and has to list them in a document or delete them.
QEBIResult VORNFlatTolmAssemblyImporter::ImportFeature(VORNIdentifier const& feature, ENTITY_LIST& tools) {
    if (!feature.IsValid() || !_pFeatureExporter) return VORN_E_INVALID_ARGUMENT;
    VORNConverter* context = nullptr;
    VORNDocumentHandle source;
    CreateDefinitionContext(&context);
    // Declared before the converter and the target, so it runs when both are gone. The source goes
    // before the context that it was made with.
    scope_exit const release([&] {
        ReleaseSource(source);
        ReleaseDefinitionContext(context);
    });
    QEBIResult result = _pAssemblyExporter->CreateDefinitionEmptyDocument(feature, context, source);
    if (!result.IsSuccess() || !source.IsValid()) return result &= VORN_E_ERROR;
    // A failed fill doesn't stop the conversion, as part of the feature may have been read. The
    // failure joins the result further down.
    QEBIResult const filled = _pFeatureExporter->FillFeatureDocument(feature, source);

    VORNRepTypes kinds;
    result = GetPartRepresentations(*source, kinds);
    context->SetRepresentations(kinds);
    QEBIOptions options;
    options.Add("CheckAndFixReverseBody", true);
    options.Add("HealAssemBodiesAfterCompleteTranslation", false); // the target lists no tools: nobody would find them
    QEBIConverter converter(context);
    converter.AppendOptions(options);
    QEBITolmDocument target;
    UpdateUnitOf(&target);
    result &= converter.Convert(QEBIDocument(source), target);
    result &= filled;

    auto& translated = static_cast<VORNTolmDocument&>(*target.GetDocument());
    _sharedGroups.TakeFrom(translated);
    ENTITY_LIST* made = nullptr;
    if (translated.GetNativeData(made, "").IsSuccess() && made) tools = *made;
    // The target dies at the end of this method. If it still owned its entities, the pointers in
    // tools would be left dangling.
    translated.SetOwnsNativeData(false);
    return result;
}

// Finds the bodies through _componentEntities, by the native entity of each component. One that
// isn't in that map is skipped and the answer is still VORN_S_OK, so the components have to be in
// it before their features are imported.
QEBIResult VORNFlatTolmAssemblyImporter::GetAffectedParts(VORNIdentifier const& feature, ENTITY_LIST& parts) {
    if (!feature.IsValid() || !_pFeatureExporter) return VORN_E_INVALID_ARGUMENT;
    int count = 0;
    _pFeatureExporter->GetNumberOfAffectedComponents(feature, count);
    ko_contain_each(count, [&](int i) {
        VORNIdentifier component;
        _pFeatureExporter->GetAffectedComponentAt(feature, i, component);
        auto const bodies = _componentEntities.find(component.GetNativeEntity());
        if (bodies != _componentEntities.end()) parts.add(bodies->second);
    });
    return VORN_S_OK;
}

namespace {

// It belongs to the document that lists it.
QEBCOLLECTION* newCutFeature(ENTITY_LIST& tools) {
    auto* const feature = new QEBCOLLECTION;
    Ko_AttribTransfer::setGroupType(feature, Ko_AttribTransfer::CutFeatureGroup);
    check_outcome(api_add_to_collection(tools, feature));
    return feature;
}

} // namespace

QEBIResult VORNFlatTolmAssemblyImporter::PopulateCutFeature(ENTITY_LIST& tools, ENTITY_LIST& affected,
                                                            VORNTolmDocument*& document) {
    // Tools without bodies to cut, or bodies without tools, still make a feature. Only one with
    // neither fails.
    if (tools.iteration_count() == 0 && affected.iteration_count() == 0) return VORN_E_FAIL;
    // TransformCutFeature tells tools from cut bodies by this mark. Without it, it would look a
    // tool up among the copies instead of placing it.
    for (ENTITY* const tool : tools)
        if (is_BODY(tool)) VORNFlatTolmAssemblyAttribTransfer::SetAssemblyCutToolAttrib(tool);
    if (!document) return VORN_S_OK;
    ENTITY_LIST made;
    all_or_nothing([&] { made.add(newCutFeature(tools)); });
    // Kept under the number of the collection until FixAllFeatures adds the bodies to it.
    _cutBodies[made[0]->number()] = affected;
    return document->AppendNativeEntityList(&made);
}

// Without copy, the given collection stays the placed one. With copy, a new one is made: if tool T
// cuts body B, and copies maps B to B2, the new collection holds a copy of T and has B2 recorded
// for it, while the old one keeps T and B.
QEBIResult VORNFlatTolmAssemblyImporter::TransformCutFeature(QEBCOLLECTION* collection,
                                                             VORNHashMap<ENTITY*, ENTITY*> const& copies,
                                                             QEBtransf const& transform, bool const& copy,
                                                             VORNString const& name, QEBCOLLECTION*& placed) {
    if (!collection) return VORN_E_FAIL;
    placed = collection;
    ENTITY_LIST members = collection->members(), tools, cutBodies;
    // The recorded bodies aren't members yet, so members() alone would miss them.
    if (auto const known = _cutBodies.find(collection->number()); known != _cutBodies.end()) members.add(known->second);

    // Groups come through here as well as tool bodies, but only for bodies is the instance name
    // set.
    auto const placeTool = [&](ENTITY* tool) {
        ENTITY* const standIn = ko_place(tool, transform, copy, _moveOn);
        if (copy) HandleSelectionSetOfCopiedBodyWCS(standIn);
        if (is_BODY(tool)) VORNFlatTolmAssemblyAttribTransfer::SetInstanceName(standIn, name, true);
        tools.add(standIn);
    };
    outcome const result = api_block([&] {
        all_or_nothing([&] {
            for (ENTITY* const member : members) {
                ENTITY* standIn = member;
                if (is_QEBGROUP(member) || VORNFlatTolmAssemblyAttribTransfer::IsAssemblyCutTool(member))
                    placeTool(member);
                else if (is_BODY(member)) {
                    copies.Get(member, standIn);
                    cutBodies.add(standIn); // null: it could not be placed
                }
            }
            if (copy && members.iteration_count() > 0) placed = newCutFeature(tools);
        });
    });
    // placed has pointed to the given collection since the start. It is emptied here, or the
    // caller could take a failed placement for a finished one.
    if (!result.ok()) {
        placed = nullptr;
        return VORN_E_FAIL;
    }
    // A collection that was placed as itself keeps its entry. A new one needs its own, or
    // FixAllFeatures would find no bodies for it.
    if (placed != collection) _cutBodies[placed->number()] = cutBodies;
    return VORN_S_OK;
}

// Walks the target's list and looks each entity up by its number, so the collections must have
// reached that document before. One that it doesn't list gets no bodies.
QEBIResult VORNFlatTolmAssemblyImporter::FixAllFeatures() {
    ENTITY_LIST* listed = nullptr;
    if (!_pTargetDocument || !_pTargetDocument->GetNativeEntityList(listed).IsSuccess()) return VORN_S_OK;
    bool areWhole = true;
    // Entries are made under the numbers of collections, which the cast relies on. A failed
    // addition is remembered, but the other features still get their bodies.
    for (ENTITY* const entity : *listed)
        if (auto const known = _cutBodies.find(entity->number()); known != _cutBodies.end())
            areWhole &= api_add_to_collection(known->second, static_cast<QEBCOLLECTION*>(entity)).ok();
    if (areWhole) return VORN_S_OK;
    VORNWarningEvent::Fire("Not all bodies could join the cut features that cut them");
    return VORN_S_PARTIAL;
}
