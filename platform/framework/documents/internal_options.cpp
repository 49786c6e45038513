#include "platform/framework/documents/internal_options.h"

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "platform/framework/documents/representation.h"

namespace framework_detail {
namespace {

struct Displaced {
    option_scope const* scope;
    std::wstring place;
    VORNValue before;
    std::function<void(VORNValue const&)> put;
};

// What all scopes displaced, oldest first.
std::vector<Displaced> displaced;

// The scope leaves one place. A later scope's value stays there, and gives way to what this one found.
void give_back(std::vector<Displaced>::iterator left) {
    auto const later =
        std::find_if(left + 1, displaced.end(), [&](auto const& other) { return other.place == left->place; });
    if (later != displaced.end())
        later->before = left->before;
    else
        left->put(left->before);
}

} // namespace

VORNValue exchange_option(VORNString const& path, VORNValue const& value) {
    VORNValue before;
    if (VORNOption const* option = VORNInternalOptionManager::GetOption(path)) option->GetValue(before);
    if (value.GetType() == VORNValue::NoValue)
        VORNInternalOptionManager::RemoveOption(path);
    else
        VORNInternalOptionManager::SetOption(path, value);
    return before;
}

option_scope::~option_scope() {
    for (std::size_t i = displaced.size(); i-- > 0;) {
        if (displaced[i].scope != this) continue;
        auto const left = displaced.begin() + static_cast<std::ptrdiff_t>(i);
        give_back(left);
        displaced.erase(left);
    }
}

void option_scope::set(VORNRepresentation& representation, VORNString const& name, VORNValue const& value) {
    VORNDocumentHandle const document(representation.GetDocument());
    if (document.IsValid() && VORNRepresentation::optionSink) {
        auto const put = [document, name](VORNValue const& given) {
            return VORNRepresentation::optionSink(document, name, given);
        };
        displaced.push_back({this, name.wide(), put(value), put});
    }
    if (char const* translator = VORNDocumentUtils::GetXType(document)) {
        VORNString const path = VORNInternalOptionManager::MakePath(translator, name);
        displaced.push_back({this, path.wide(), exchange_option(path, value),
                             [path](VORNValue const& given) { exchange_option(path, given); }});
    }
    representation.SetOption(name, value);
}

} // namespace framework_detail
