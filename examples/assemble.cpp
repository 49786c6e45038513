// Brings an assembly into a kernel model, as a host does whose format has such.
//
//     assemble LIBRARY RESULT
//
// The sample is a rack of three shelves: one as it is, one mirrored, one half the size. On each stands a body of each
// kind, and beside them lies a ball from a foreign format. Every part is translated once; then copies of it stand
// wherever the assembly wants them, and no tree is left. Their names, colours and layers come along.
//
// Exit codes are those of convert.
#include <iostream>
#include <sstream>
#include <string>
#include <utility>

#include "examples/ball_reader.h"
#include "examples/conversion_listener.h"
#include "examples/conversion_report.h"
#include "examples/host.h"
#include "platform/framework/assembly/assembly_exporter.h"
#include "platform/framework/assembly/assembly_importer.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/brep_importer.h"
#include "tests/support/sample_bodies.h"

namespace {

constexpr char const *partFormat = "Part file", *ballFormat = "Ball file";

// Parts may come from several formats. Those of the first are kernel bodies, which the library's exporter shows to the
// importer. The other one has a reader of its own, and bodies that need what is repaired after STEP.
void registerTranslators(char const* libraryFile) {
    void* const library = load(libraryFile);
    VORNTranslator source{.name = partFormat, .documentType = partFormat}, target = vornTolmTranslator();
    source.newDocument = [](VORNConverter*) { return new VORNTolmDocument; };
    VORNTranslator balls{.name = ballFormat, .documentType = ballFormat};
    balls.newDocument = [](VORNConverter*) { return new VORNDocument; };
    balls.importerSettings.AddOption("HealBodyPostProcess|Step", true);
    using Out = VORNExportRepresentation;
    using In = VORNImportRepresentation;
    source.exporters[VornBRep.GetName()] = factoryIn<Out, VORNBRepExporter>(library, "VORNCreateTolmBRepExporter");
    target.importers[VornBRep.GetName()] = factoryIn<In, VORNBRepImporter>(library, "VORNCreateTolmBRepImporter");
    target.importers[VornAssembly.GetName()] =
        factoryIn<In, VORNAssemblyImporter>(library, "VORNCreateTolmAssemblyImporter");
    for (VORNTranslator const& translator : {source, balls, target}) VORNTranslators::Register(translator);
}

// What a part's document needs: the unit of its lengths, and who reads it. The translator's name it has by now.
QEBIResult readBall(VORNDocument& part) {
    part.SetUnit(VORNUnitInch);
    part.SetExportRep(new BallReader(&part, 0.5)); // the document's
    return VORN_S_OK;
}

// A format's reader derives from VORNAssemblyExporter, or fills in this list.
VORNDocumentHandle sampleAssembly() {
    VORNDocumentHandle const document(new VORNDocument);
    document->SetUnit(VORNUnitMillimetre);
    auto* const assembly = new VORNListedAssemblyExporter(document);
    document->SetExportRep(assembly); // owns it

    double const beside[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, -40, 0, 0};
    assembly->AddComponent({}, assembly->AddPart("ball", ballFormat, readBall), "toy", beside);
    VORNIdentifier const shelf = assembly->AddSubAssembly("shelf");
    double place[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};
    int number = 0;
    for (sample_body const& sample : sample_bodies()) {
        auto const read = [&sample, layer = ++number](VORNDocument& part) {
            BODY* const body = sample.make();
            ENTITY_LIST entities = list_of({body});
            decoration const looks{.layer = layer, .name = sample.name, .colour = rgb_color(layer % 6 + 1)};
            for (QEBGROUP* const group : decorate({body}, looks)) entities.add(group);
            return static_cast<VORNTolmDocument&>(part).AppendNativeEntityList(&entities);
        };
        assembly->AddComponent(shelf, assembly->AddPart(sample.name, partFormat, read), std::to_string(number).c_str(),
                               place);
        place[9] += 25;
    }
    double const bottom[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0}, middle[12] = {1, 0, 0, 0, -1, 0, 0, 0, 1, 0, 0, 40};
    double const top[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 80};
    assembly->AddComponent({}, shelf, "bottom", bottom);
    assembly->AddComponent({}, shelf, "middle", middle);
    assembly->AddComponent({}, shelf, "top", top, 0.5);
    return document;
}

// Answers what there is to tell, and whether all of it arrived sound.
std::pair<std::string, bool> assemble(char const* libraryFile, fs::path const& result) {
    expectRoomFor(result);
    registerTranslators(libraryFile);
    scope_exit const forgetTranslators(VORNTranslators::Clear);
    VORNHandleOf<VORNTolmDocument> const target(new VORNTolmDocument);
    ConversionListener const listener;
    VORNConverter context;
    using Wish = VORNOptionName; // without these nothing but shapes comes
    for (char const* const wish : {Wish::Healing, Wish::TranslateAttributes, Wish::TranslateLayersAndFilters})
        context.UserOptions().AddOption(wish, true);
    QEBIResult const converted =
        QEBIConverter(&context).Convert(QEBIDocument(sampleAssembly()), QEBIDocument(VORNDocumentHandle(target)));
    if (!converted.IsSuccess()) throw std::runtime_error("the conversion failed");

    ENTITY_LIST* entities = nullptr;
    target->GetNativeEntityList(entities);
    std::ostringstream text;
    ConversionReport report(text, VORNUnitMillimetre);
    report.bodies(*entities);
    // The parts' documents are gone, so nothing can be compared: what the library left out, its warnings tell.
    bool const isWhole = report.soundness() && converted != VORN_S_PARTIAL && listener.warnings().empty();
    if (converted == VORN_S_PARTIAL) report.line("lost") << "a part of the assembly\n";
    report.remarks(listener);
    save(*target, result);
    report.line("written") << result.string() << '\n';
    if (!isWhole) report.next(result.string());
    return {text.str(), isWhole};
}

} // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 3) {
        std::cerr << "Usage: assemble LIBRARY RESULT\n";
        return 2;
    }
    return runProgram("assemble", [&] {
        auto const [report, isWhole] = assemble(arguments[1], arguments[2]);
        forgetTheDead(); // another one could follow
        std::cout << report;
        return isWhole ? 0 : 3;
    });
}
