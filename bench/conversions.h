/*
 * Converts one kernel document into another by giving the source a different translator name, so
 * that the conversion passes through the library's own exporters and importers. The translators
 * must be registered before anything is converted. A model is then wrapped as a source, converted
 * into a new document, and the entities there can be counted to check that all arrived.
 */
#pragma once

#include "attributes/VORNTolmDocFeatureExporter.h"
#include "attributes/VORNTolmDocFeatureImporter.h"
#include "body_export/VORNTolmBRepExporter.h"
#include "body_import/VORNTolmBRepImporter.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/documents/converter.h"

// Whole conversions from "Elsewhere" into the kernel, with all that the library exports and imports.

inline void registerTranslators() {
    // The target keeps whatever else its translator holds; the source starts with nothing but its
    // name, which must match the one set in sourceOf.
    VORNTranslator target = vornTolmTranslator(), source{.name = "Elsewhere"};
    source.exporters["BRep"] = vornFactory<VORNExportRepresentation>(&VORNCreateTolmBRepExporter);
    source.exporters["DocumentFeature"] = vornFactory<VORNExportRepresentation>(&VORNCreateTolmDocFeatureExporter);
    target.importers["BRep"] = vornFactory<VORNImportRepresentation>(&VORNCreateTolmBRepImporter);
    target.importers["DocumentFeature"] = vornFactory<VORNImportRepresentation>(&VORNCreateTolmDocFeatureImporter);
    VORNTranslators::Register(source);
    VORNTranslators::Register(target);
}

inline VORNHandleOf<VORNTolmDocument> sourceOf(ENTITY_LIST const& model) {
    VORNHandleOf<VORNTolmDocument> const source(new VORNTolmDocument(model));
    source->SetTranslatorName("Elsewhere"); // else the bodies would be copied
    return source;
}

// What arrived.
inline VORNHandleOf<VORNTolmDocument> converted(VORNHandleOf<VORNTolmDocument> const& source, bool heals = false) {
    VORNHandleOf<VORNTolmDocument> const target(new VORNTolmDocument);
    VORNConverter context;
    if (heals) context.UserOptions().AddOption("Healing", true);
    QEBIConverter(&context).Convert(QEBIDocument(VORNDocumentHandle(source)), QEBIDocument(VORNDocumentHandle(target)));
    return target;
}

// Counts groups and collections along with bodies: the features benchmark expects four for each
// body.
inline int entitiesIn(VORNHandleOf<VORNTolmDocument> const& document) {
    ENTITY_LIST* list = nullptr;
    document->GetNativeEntityList(list);
    return list->count();
}
