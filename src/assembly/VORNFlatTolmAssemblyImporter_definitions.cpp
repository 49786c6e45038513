// Definitions of parts and sub-assemblies: found or translated once, then placed for each component.

#include "assembly/VORNFlatTolmAssemblyImporter.h"

#include <stack>
#include <utility>

#include "foundation/import_stages.h"
#include "foundation/kernel_check.h"
#include "foundation/product_data.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

QEBIResult VORNFlatTolmAssemblyImporter::FindTargetDefinitionDoc(VORNIdentifier const& definition,
                                                                 VORNDocumentHandle& document) {
    auto const known = _definitions.find(definition.GetNativeEntity());
    // Two kinds of definition are known and yet not found: a part translated ahead that
    // ImportPartDefinition has still to settle, and a sub-assembly still being filled, which is
    // tried but has no document yet.
    if (known == _definitions.end() || !known->second.isTried || !known->second.document.IsValid()) return VORN_E_FAIL;
    document = known->second.document;
    return VORN_S_OK;
}

void VORNFlatTolmAssemblyImporter::Settle(Definition& definition, QEBIResult result, VORNDocumentHandle document) {
    definition.isTried = true;
    definition.result = result;
    definition.document = document;
    // The document's groups are offered to the shared ones before anything is placed from it.
    if (auto* const made = dynamic_cast<VORNTolmDocument*>(document.operator->())) _sharedGroups.TakeFrom(*made);
}

QEBIResult VORNFlatTolmAssemblyImporter::ImportComponentDefinition(VORNIdentifier const& definition,
                                                                   VORNDocumentHandle& document) {
    Definition& known = DefinitionOf(definition);
    // A later request, also for a definition that failed, gets the stored document and result
    // without another translation.
    if (!known.isTried) known.isSubAssembly ? ImportInsideOut(known) : ImportPartDefinition(known);
    document = known.document;
    return known.result;
}

namespace {

// Nothing but groups, which all parts share, is nothing.
bool holdsSomething(VORNDocumentHandle const& document) {
    ENTITY_LIST* entities = nullptr;
    return document.IsValid() && document->GetNativeData(entities, "").IsSuccess() && entities->iteration_count() > 0;
}

} // namespace

void VORNFlatTolmAssemblyImporter::ImportPartDefinition(Definition& part) {
    VORNDocumentHandle made = part.document;
    QEBIResult result = part.result;
    // A part that was translated ahead brings its document and result along and has just to be
    // settled.
    if (!part.isTranslated) {
        result = ImportPart(part.id, made);
        ko_contain(
            [&] { VORNStartTranslateEntityEvent::Fire("AssemblyRootPart", "Assembly", _partTranslationCount++); });
    }
    Settle(part, result, made);
    bool const isThere = holdsSomething(made);
    // What the repair leaves nothing of, perhaps on another thread, was read well.
    if (!isThere && result == VORN_S_OK) part.result = VORN_E_FAIL;
    // An empty document with VORN_S_OK has just become VORN_E_FAIL, so its reason stays for
    // PlaceComponent to tell. Entities, or another success, clear it.
    if (isThere || part.result.IsSuccess()) part.lack.clear();
}

// Each sub-assembly finds all inside it done, in the order of its components: the first layer of a number stands for
// all others. They may be nested deeper than calls could go. One that contains itself ends where it comes round.
void VORNFlatTolmAssemblyImporter::ImportInsideOut(Definition& subAssembly) {
    struct Begun {
        // DefinitionOf may add definitions while this reference is held; an unordered_map keeps
        // references valid when it grows.
        Definition& definition;
        std::string lack; // of the finished one
        std::size_t next = 0;
    };
    std::stack<Begun> path;
    auto const enter = [&](Definition& definition) {
        // Marked on entry and not at the end, so a definition met again inside itself is not
        // entered a second time and the walk ends.
        definition.isTried = true;
        // While the definition is open it carries this reason, which PlaceComponent tells for a
        // component that comes round to it. The real reason waits in Begun.
        path.push({definition, std::exchange(definition.lack, "it can't be a part of itself")});
    };
    enter(subAssembly);
    while (!path.empty()) {
        auto& [definition, lack, next] = path.top();
        if (next < definition.components.size()) {
            VORNIdentifier const& id = definition.components[next++].definition;
            if (!id.IsValid()) continue;
            Definition& inside = DefinitionOf(id);
            // An entered sub-assembly becomes the top of the path and is finished before this one
            // goes on. If A holds B, B and part p, then B is filled, the second B is passed over,
            // p is translated and A is filled last.
            if (!inside.isTried) inside.isSubAssembly ? enter(inside) : ImportPartDefinition(inside);
            Gk_ErrMgr::checkAbort();
            continue;
        }
        VORNDocumentHandle made;
        // Everything inside has been tried by now, so placing the components finds stored results
        // and doesn't descend again.
        QEBIResult const result = ImportSubAssembly(definition.id, made);
        Settle(definition, result, made);
        // The real reason returns after ImportSubAssembly, because components that come round are
        // placed during that call.
        definition.lack = std::move(lack);
        path.pop();
    }
}

QEBIResult VORNFlatTolmAssemblyImporter::ImportSubAssembly(VORNIdentifier const& subAssembly,
                                                           VORNDocumentHandle& document) {
    if (!_pAssemblyExporter) return VORN_E_FAIL;
    Definition const& definition = DefinitionOf(subAssembly);
    // Without components there is nothing to place, and the outcome of reading them is the answer.
    if (definition.components.empty()) return definition.read;
    QEBIResult result = VORN_S_NO_ENTITIES;
    {
        kept_value const keep(_moveOn);
        _moveOn = !VORNTolmProductDataCallback_fct; // a host that looks at each level finds finished bodies
        for (Component const& component : definition.components) {
            // A component that fails doesn't end the loop; its result is merged with those of the
            // others.
            result = bothResults(result, PlaceComponent(component, document));
            Gk_ErrMgr::checkAbort();
        }
    }
    // Taken after the loop, since the first component with something to place makes the document.
    auto* target = static_cast<VORNTolmDocument*>(document.operator->());
    QEBIResult const ofFeatures = ko_answer([&] { return ImportFeaturesOf(subAssembly, target); });
    // A plain VORN_S_OK is kept out, so features that went well leave the components' result as it
    // is.
    if (!(ofFeatures == VORN_S_OK)) result = bothResults(result, ofFeatures);
    if (target) ko_contain([&] { TellHostOf(subAssembly, *target); });
    return result;
}

void VORNFlatTolmAssemblyImporter::TellHostOf(VORNIdentifier const& subAssembly, VORNTolmDocument& document) {
    if (!VORNTolmProductDataCallback_fct) return;
    VORNString name, none;
    ENTITY_LIST* entities = nullptr;
    if (!_pAssemblyExporter->GetDefinitionName(subAssembly, name).IsSuccess()) return;
    if (!document.GetNativeEntityList(entities).IsSuccess()) return;
    entities->init();
    VORNTolmProductDataCallbackWrapper(entities, name, none, none, true);
}

// Whatever goes wrong costs this component alone: then nothing of it stays.
QEBIResult VORNFlatTolmAssemblyImporter::PlaceComponent(Component const& component, VORNDocumentHandle& into) {
    if (!component.definition.IsValid()) {
        _missingParts.Tell(*_pAssemblyExporter, MissingParts::Component, component.id, component.lack);
        return VORN_E_INVALID_COMPONENT;
    }
    VORNDocumentHandle document;
    if (!FindTargetDefinitionDoc(component.definition, document).IsSuccess())
        ImportComponentDefinition(component.definition, document);
    bool copy = true;
    // Starts as true because a copy leaves the definition's entities in place for other
    // components.
    ShouldCopyDefinition(component.definition, copy);
    Definition const& definition = DefinitionOf(component.definition);
    // Told before the return below, because a definition can lack something whether or not it has
    // a document.
    if (!definition.lack.empty())
        _missingParts.Tell(*_pAssemblyExporter,
                           definition.isSubAssembly ? MissingParts::SubAssembly : MissingParts::Part, definition.id,
                           definition.lack);
    if (!document.IsValid()) return definition.result;

    // Made when there is something to place, so a sub-assembly whose definitions all came to
    // nothing keeps an empty handle.
    if (!into.IsValid()) into = VORNDocumentHandle(new VORNTolmDocument);
    QEBIResult result = VORN_E_FAIL;
    ENTITY_LIST placed;
    std::string lack = "it could not be placed";
    auto const place = [&] {
        VORNIdentifier id = component.id;
        result =
            GetComponentEntities(document, id, _pAssemblyExporter, copy, _unitMorph, placed, definition.isSubAssembly);
        // Comes last, so a failure thrown while placing leaves the document's list without a part
        // of this component.
        static_cast<VORNTolmDocument*>(into.operator->())->AppendNativeEntityList(&placed);
    };
    if (!ko_attempt(place, &lack)) {
        _missingParts.Tell(*_pAssemblyExporter, MissingParts::Component, component.id, lack);
        return VORN_E_FAIL;
    }
    if (!result.IsSuccess()) return result;
    // The definition's result is merged in, so a complete placement doesn't hide that the
    // definition itself arrived in part. If nothing was placed, the definition's result alone is
    // the answer.
    return placed.iteration_count() > 0 ? bothResults(result, definition.result) : definition.result;
}
