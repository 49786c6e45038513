/*
 * Supplies the fake exporter and the helpers for alias tests. AliasSource takes an identifier's
 * native pointer as the object itself and has names only for its own address. It logs each alias
 * query and balances lists lent against lists released, while aliasesOf reads back what an import
 * left on an entity.
 */
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "model/named_attributes.h"
#include "platform/framework/documents/attribute_exporter.h"
#include "platform/kernel/entities/named_attrib.h"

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
        // Logged before the identifier is checked, so refused queries show up as well.
        askedFor.push_back(id.GetClassName());
        askedAs = {publisher.GetNativeEntity(), context.GetNativeEntity()};
        if (id.GetNativeEntity() != this) return VORN_E_FAIL;
        count = static_cast<int>(aliases.size());
        // The list stays in the member vector; ReleaseAlias frees nothing and only counts it back
        // in.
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

inline Names aliasesOf(ENTITY* entity) {
    Names names;
    // Collects the attributes in the order of the search; an entity without one gives an empty
    // vector.
    for (auto* found = find_named_attribute(entity, Ko_AttribName::Alias); found;
         found = find_next_named_attribute(found)) {
        VORNString name;
        ko_attribute_text(found, name);
        names.emplace_back(VORNStringAsciiCharUtil(name));
    }
    return names;
}

inline VORNIdentifier idOf(void* object) { return {object, "", nullptr, "", {}}; }
