/*
 * Runs a conversion from one kernel document to another through the framework's converter, with
 * exporter and importer made by registered factories. The fixture must be alive first, since it
 * fills the translator registry that is emptied again when the test ends. A test then wraps its
 * entities with documentOf(), hands the document and its wishes to convert(), and reads the result
 * with entitiesOf(). Options belong to the single call of convert(), so nothing is carried to the
 * next one here.
 */
#pragma once

#include <initializer_list>
#include <utility>

#include "body_import/VORNTolmBRepImporter.h"
#include "body_export/VORNTolmBRepExporter.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/converter.h"
#include "tests/support/default_options.h"

// Whole conversions as hosts run them: the framework drives what the library's factories make.
class ConversionsTest : public DefaultOptionsTest {
protected:
    // Clearing first means that only these two translators are registered, whatever was there
    // before.
    ConversionsTest() {
        VORNTranslators::Clear();
        VORNTranslator tolm = vornTolmTranslator(), elsewhere;
        elsewhere.name = "Elsewhere"; // of kernel documents too, but a stranger's: its bodies are built anew
        tolm.exporters["BRep"] = elsewhere.exporters["BRep"] =
            vornFactory<VORNExportRepresentation>(&VORNCreateTolmBRepExporter);
        tolm.importers["BRep"] = vornFactory<VORNImportRepresentation>(&VORNCreateTolmBRepImporter);
        VORNTranslators::Register(tolm);
        VORNTranslators::Register(elsewhere);
    }
    ~ConversionsTest() override { VORNTranslators::Clear(); }
};

using Document = VORNHandleOf<VORNTolmDocument>;

inline Document documentOf(ENTITY_LIST const& entities, VORNUnit unit, char const* translator = "Elsewhere") {
    Document const document(new VORNTolmDocument(entities));
    document->SetTranslatorName(translator);
    document->SetUnit(unit);
    return document;
}

struct Wish { // an option of the user, or an internal one
    char const* name;
    VORNValue   value;
    bool        isInternal = false;
};

// Wishes are sorted by isInternal: user options go to the context, the others into a separate set
// that must be appended before Convert() runs. A failed conversion is reported, but the target is
// still returned.
inline Document convert(Document const& source, VORNUnit unit, std::initializer_list<Wish> wishes) {
    Document const target(new VORNTolmDocument);
    target->SetUnit(unit);
    VORNConverter context;
    QEBIOptions internal;
    for (Wish const& wish : wishes)
        if (wish.isInternal)
            internal.Add(wish.name, wish.value);
        else
            context.UserOptions().AddOption(wish.name, wish.value);
    QEBIConverter converter(&context);
    converter.AppendOptions(internal);
    EXPECT_EQ(converter.Convert(QEBIDocument(VORNDocumentHandle(source)), QEBIDocument(VORNDocumentHandle(target))),
              VORN_S_OK);
    return target;
}

inline ENTITY_LIST entitiesOf(Document const& document) {
    ENTITY_LIST* list = nullptr;
    document->GetNativeEntityList(list);
    return *list;
}
