// What the source holds, before anything is translated: its components, and how often each definition is placed.

#include "assembly/VORNFlatTolmAssemblyImporter.h"

#include <stack>

#include "foundation/kernel_check.h"
#include "platform/framework/base/events.h"

QEBIResult VORNFlatTolmAssemblyImporter::CollectAssemblyInformation() {
    if (!_pAssemblyExporter) return VORN_E_INVALID_ARGUMENT;
    _definitions.clear(); // an earlier import has taken their entities
    _uniquePartDefinitions.clear();
    _missingParts = {};
    std::string lack;
    QEBIResult const result = ReadComponents(nullptr, _rootComponents, lack);
    if (!lack.empty()) ko_contain([&] { VORNWarningEvent::Fire("The assembly could not be read: %s", lack.c_str()); });
    CountPlacements(_rootComponents);
    return result;
}

// Each component is asked for once, so the import places exactly what was counted. One that the source can't tell stays
// in the row: it is missing.
QEBIResult VORNFlatTolmAssemblyImporter::ReadComponents(VORNIdentifier const* subAssembly,
                                                        std::vector<Component>& components, std::string& lack) {
    VORNAssemblyExporter& source = *_pAssemblyExporter;
    int count = 0;
    components.clear();
    lack = "the source can't tell its components";
    QEBIResult const result = ko_answer(
        [&] {
            return subAssembly ? source.GetNumberOfChildComponents(*subAssembly, count)
                               : source.GetNumberOfRootComponents(count);
        },
        &lack);
    if (!result.IsSuccess()) return result;
    lack.clear();
    ko_contain_each(count, [&](int i) {
        Component& component = components.emplace_back();
        component.lack = "it has no definition";
        auto const read = [&] {
            VORNIdentifier id, definition;
            QEBIResult const told =
                subAssembly ? source.GetChildComponentAt(*subAssembly, i, id) : source.GetRootComponentAt(i, id);
            if (!told.IsSuccess() || !id.IsValid()) return;
            component.id = id;
            if (source.GetComponentDefinition(id, definition).IsSuccess()) component.definition = definition;
        };
        ko_contain(read, &component.lack);
    });
    return components.empty() ? QEBIResult(VORN_S_NO_ENTITIES) : result;
}

// Depth first. A definition is entered when it is met first: its own components are placed once, however often it is.
void VORNFlatTolmAssemblyImporter::CountPlacements(std::vector<Component> const& components) {
    struct Begun {
        std::vector<Component> const& components;
        std::size_t next = 0;
    };
    std::stack<Begun> path({{components}});
    while (!path.empty()) {
        auto& [row, next] = path.top();
        if (next == row.size()) {
            path.pop();
            continue;
        }
        VORNIdentifier const& id = row[next++].definition;
        bool known = false;
        if (!UpdateDefinitionRefCountMap(id, known).IsSuccess() || known) continue;
        Definition const& definition = DefinitionOf(id);
        if (definition.isSubAssembly)
            path.push({definition.components});
        else
            _uniquePartDefinitions.push_back(id);
    }
}

// What the source doesn't call a sub-assembly is a part, also when it fails to say.
VORNFlatTolmAssemblyImporter::Definition& VORNFlatTolmAssemblyImporter::DefinitionOf(VORNIdentifier const& id) {
    Definition& definition = _definitions[id.GetNativeEntity()];
    if (definition.id.IsValid() || !_pAssemblyExporter) return definition;
    definition.id = id;
    ko_contain([&] { _pAssemblyExporter->IsAssemblyDefinition(id, definition.isSubAssembly); });
    if (definition.isSubAssembly) definition.read = ReadComponents(&id, definition.components, definition.lack);
    return definition;
}

QEBIResult VORNFlatTolmAssemblyImporter::UpdateDefinitionRefCountMap(VORNIdentifier const& definition, bool& known) {
    if (!definition.IsValid()) return VORN_E_INVALID_ARGUMENT;
    known = DefinitionOf(definition).placements++ > 0;
    return VORN_S_OK;
}

QEBIResult VORNFlatTolmAssemblyImporter::ShouldCopyDefinition(VORNIdentifier const& definition, bool& copy) {
    if (!definition.IsValid()) return VORN_E_INVALID_ARGUMENT;
    Definition& known = DefinitionOf(definition);
    copy = ++known.placed != known.placements;
    return VORN_S_OK;
}
