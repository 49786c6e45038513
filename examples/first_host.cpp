// The smallest host: it reads a kernel model, and has the library build the bodies anew for another one.
//
//     first_host LIBRARY MODEL RESULT
//
// The model plays a foreign format. Your own takes its place: a document of yours, and an exporter that derives from
// VORNBRepExporter and answers what your reader found.
#include <iostream>
#include <stdexcept>

#include "examples/host.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/brep_importer.h"
#include "platform/framework/documents/converter.h"

namespace {

constexpr char const* myFormat = "My format";

// Who answers for the source's bodies, and who builds the kernel's.
void registerTranslators(void* library) {
    VORNTranslator source{.name = myFormat}, target = vornTolmTranslator();
    source.exporters[VornBRep.GetName()] =
        factoryIn<VORNExportRepresentation, VORNBRepExporter>(library, "VORNCreateTolmBRepExporter");
    target.importers[VornBRep.GetName()] =
        factoryIn<VORNImportRepresentation, VORNBRepImporter>(library, "VORNCreateTolmBRepImporter");
    VORNTranslators::Register(source);
    VORNTranslators::Register(target);
}

void convert(char const* model, char const* result) {
    Document const source = readModel(model), target(new VORNTolmDocument); // in the file's unit: yours calls SetUnit
    source->SetTranslatorName(myFormat);

    VORNConverter context;
    context.UserOptions().AddOption(VORNOptionName::Healing, true);
    QEBIResult const converted = QEBIConverter(&context).Convert(QEBIDocument(VORNDocumentHandle(source)),
                                                                 QEBIDocument(VORNDocumentHandle(target)));
    if (!converted.IsSuccess()) throw std::runtime_error("the conversion failed");
    save(*target, result);
}

} // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 4) {
        std::cerr << "Usage: first_host LIBRARY MODEL RESULT\n";
        return 2;
    }
    return runProgram("first_host", [&] {
        registerTranslators(load(arguments[1]));
        convert(arguments[2], arguments[3]);
        return 0;
    });
}
