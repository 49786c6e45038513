// The registry of translators.

#include "platform/framework/documents/converter.h"

#include <algorithm>
#include <list>
#include <utility>

namespace {

std::list<VORNTranslator> translators; // addresses stay while others come and go

template <class Fits>
VORNTranslator* find(Fits fits) {
    auto const found = std::ranges::find_if(translators, fits);
    return found == translators.end() ? nullptr : &*found;
}

} // namespace

// A name already known is overwritten in place: the entry keeps its position and address, so
// pointers handed out earlier now show the new translator.
void VORNTranslators::Register(VORNTranslator translator) {
    VORNTranslator* const known = find([&](auto const& other) { return other.name == translator.name; });
    if (known)
        *known = std::move(translator);
    else
        translators.push_back(std::move(translator));
}

VORNTranslator const* VORNTranslators::Find(char const* name) {
    return name ? find([&](auto const& translator) { return translator.name == name; }) : nullptr;
}

// When several translators share a document type, the one registered first wins. An empty type
// finds nothing, even if a translator's own type is empty.
VORNTranslator const* VORNTranslators::FindByDocumentType(VORNString const& type) {
    if (type.isEmpty()) return nullptr;
    return find([&](auto const& translator) { return VORNString(translator.documentType.c_str()).equals(type); });
}

// Pointers obtained from either finder dangle after this.
void VORNTranslators::Clear() { translators.clear(); }
