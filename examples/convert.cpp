// Converts a kernel model as any host converts between formats. It knows the library by its file and its factories.
//
//     convert LIBRARY MODEL RESULT
//     convert LIBRARY RESULT             a sample model with a body of each kind
//
// The model plays a foreign format: its bodies leave through the library's exporter, and its importer builds them anew.
// The result is a model file, too. It appears whole or not at all, and never in place of another file.
//
// Exit codes: 0 all bodies arrived, 3 the result is written but a body is lost, faulty or lacks parts, 2 a wrong call,
// 1 no result, 128 and more: cancelled.
#include <chrono>
#include <filesystem>
#include <functional>
#include <iomanip>
#include <iostream>
#include <sstream>
#include <stdexcept>
#include <string>
#include <utility>

#include "examples/conversion_listener.h"
#include "examples/conversion_report.h"
#include "examples/host.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/base/units.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/brep_importer.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/document_features.h"
#include "platform/kernel/runtime/scope.h"
#include "tests/support/sample_bodies.h"

namespace {

// The library

// Bodies between documents of one translator would merely be copied.
constexpr char const* sourceName = "Model file";

// What the converter had made. The importer has the summary; it must go first, for both put kernel options back.
struct Sides {
    VORNHandleOf<VORNExportRepresentation> exporter;
    VORNHandleOf<VORNImportRepresentation> importer, featureImporter;
};

template <class Base>
auto kept(std::function<Base*(VORNDocument*)> const& create, VORNHandleOf<Base>& made) {
    return [create, &made](VORNDocument* document) -> Base* { return made = VORNHandleOf<Base>(create(document)); };
}

void registerTranslators(char const* libraryFile, Sides& made) {
    void* const library = load(libraryFile);
    VORNTranslator source{.name = sourceName}, target = vornTolmTranslator();
    using Out = VORNExportRepresentation;
    using In = VORNImportRepresentation;
    source.exporters[VornBRep.GetName()] =
        kept(factoryIn<Out, VORNBRepExporter>(library, "VORNCreateTolmBRepExporter"), made.exporter);
    target.importers[VornBRep.GetName()] =
        kept(factoryIn<In, VORNBRepImporter>(library, "VORNCreateTolmBRepImporter"), made.importer);
    source.exporters[VornDocumentFeature.GetName()] = factoryIn<Out, void>(library, "VORNCreateTolmDocFeatureExporter");
    target.importers[VornDocumentFeature.GetName()] = kept(
        factoryIn<In, VORNDocumentFeatureImporter>(library, "VORNCreateTolmDocFeatureImporter"), made.featureImporter);
    VORNTranslators::Register(source);
    VORNTranslators::Register(target);
}

// The documents

Document sampleModel() {
    Document const document(new VORNTolmDocument);
    ENTITY_LIST entities = decorated_samples();
    document->AppendNativeEntityList(&entities); // deletes them when it goes
    document->SetUnit(VORNUnitMillimetre);
    return document;
}

class Stopwatch {
public:
    double lap() { // seconds since the last one
        auto const now = std::chrono::steady_clock::now();
        return std::chrono::duration<double>(now - std::exchange(start_, now)).count();
    }

private:
    std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

ENTITY_LIST const& entitiesOf(VORNTolmDocument& document) {
    ENTITY_LIST* entities = nullptr;
    document.GetNativeEntityList(entities);
    return *entities;
}

// The conversion; answers what there is to tell, up to the time that it took, and whether every body arrived.
std::pair<std::string, bool> convert(char const* libraryFile, char const* modelFile, fs::path const& result) {
    expectRoomFor(result);
    Stopwatch watch;
    Document const source = modelFile ? readModel(modelFile) : sampleModel();
    source->SetTranslatorName(sourceName);
    Document const target(new VORNTolmDocument);
    Sides made;
    registerTranslators(libraryFile, made);
    scope_exit const forgetTranslators(VORNTranslators::Clear);
    double const reading = watch.lap();

    std::ostringstream text;
    VORNUnit unit = VORNUnitNone;
    source->GetUnit(unit);
    ConversionReport report(text, unit, entitiesOf(*source));
    ConversionListener const listener;
    VORNConverter context;
    using Wish = VORNOptionName;
    context.UserOptions().AddOption("Healing", true);
    for (char const* const wish : {Wish::TranslateAttributes, Wish::TranslateLayersAndFilters,
                                   Wish::TranslateSelectionSets, Wish::TranslateFreePoints})
        context.UserOptions().AddOption(wish, true);
    QEBIResult const converted = QEBIConverter(&context).Convert(QEBIDocument(VORNDocumentHandle(source)),
                                                                 QEBIDocument(VORNDocumentHandle(target)));
    if (!converted.IsSuccess()) throw std::runtime_error("the conversion failed");
    if (converted == VORN_S_NO_ENTITIES) throw std::runtime_error("the model holds no body that can be converted");
    double const converting = watch.lap();

    ENTITY_LIST const& entities = entitiesOf(*target);
    report.bodies(entities);
    report.summary({made.importer, made.featureImporter});
    bool const isWhole = report.changes(*source, entities);
    report.remarks(listener);
    double const checking = watch.lap();
    save(*target, result);
    double const writing = watch.lap();
    report.line("written") << result.string() << '\n';
    if (!isWhole) report.next(result.string());
    report.line("time") << std::fixed << std::setprecision(2) << "reading " << reading << " s, converting "
                        << converting << ", checking " << checking << ", writing " << writing;
    return {text.str(), isWhole};
}

} // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 3 && argumentCount != 4) {
        std::cerr << "Usage: convert LIBRARY [MODEL] RESULT\n";
        return 2;
    }
    return runProgram("convert", [&] {
        Stopwatch whole;
        auto const [report, isWhole] =
            convert(arguments[1], argumentCount == 4 ? arguments[2] : nullptr, arguments[argumentCount - 1]);
        forgetTheDead(); // another one could follow
        std::cout << report << ", in all " << std::fixed << std::setprecision(2) << whole.lap() << '\n';
        return isWhole ? 0 : 3;
    });
}
