/*
 * Builds one warning sentence for something left out of an assembly and fires it once per
 * definition and text.
 */
#include "assembly/missing_parts.h"

#include "foundation/kernel_check.h"
#include "platform/framework/assembly/assembly_exporter.h"
#include "platform/framework/base/events.h"

void MissingParts::Tell(VORNAssemblyExporter& source, Kind kind, VORNIdentifier const& id, std::string const& why) {
    static constexpr char const* nouns[] = {"component", "part", "sub-assembly"};
    VORNString name;
    std::string unheard; // who can't even tell the name has been heard already
    // The name is optional: if none comes back, the sentence reads "The part was left out: ...".
    ko_contain([&] { kind == Component ? source.GetComponentName(id, name) : source.GetDefinitionName(id, name); },
               &unheard);
    std::string const named = name.isEmpty() ? "" : '"' + std::string(VORNStringAsciiCharUtil(name)) + "\" ";
    std::string const text = std::string("The ") + nouns[kind] + ' ' + named + "was left out: " + why;
    // Components share the null key, so their text alone tells them apart; two parts with equal
    // text are both told.
    if (!told_.emplace(kind == Component ? nullptr : id.GetNativeEntity(), text).second) return;
    ko_contain([&] { VORNWarningEvent::Fire("%s", text.c_str()); });
}
