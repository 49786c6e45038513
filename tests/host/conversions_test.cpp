// Whole conversions as hosts run them: the framework drives what the library's factories make.
#include <gtest/gtest.h>

#include <algorithm>

#include "body_import/VORNTolmBRepImporter.h"
#include "model/VORNTolmBRepExporter.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/converter.h"
#include "platform/kernel/entities/collection.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/same_bodies.h"

namespace {

using Name = VORNOptionName;

class ConversionsTest : public DefaultOptionsTest {
protected:
    ConversionsTest() {
        VORNTranslators::Clear();
        VORNTranslator tolm = vornTolmTranslator(), elsewhere;
        elsewhere.name = "Elsewhere"; // of kernel documents too, but a stranger's: its bodies are built anew
        elsewhere.exporters["BRep"] = vornFactory<VORNExportRepresentation>(&VORNCreateTolmBRepExporter);
        tolm.importers["BRep"] = vornFactory<VORNImportRepresentation>(&VORNCreateTolmBRepImporter);
        VORNTranslators::Register(tolm);
        VORNTranslators::Register(elsewhere);
    }
    ~ConversionsTest() override { VORNTranslators::Clear(); }
};

using Document = VORNHandleOf<VORNTolmDocument>;

Document documentOf(ENTITY_LIST const& entities, VORNUnit unit) {
    Document const document(new VORNTolmDocument(entities));
    document->SetTranslatorName("Elsewhere");
    document->SetUnit(unit);
    return document;
}

Document convert(Document const& source, VORNUnit unit) {
    Document const target(new VORNTolmDocument);
    target->SetUnit(unit);
    VORNConverter context;
    context.UserOptions().AddOption(Name::TranslateAttributes, true);
    context.UserOptions().AddOption(Name::TranslateLayersAndFilters, true);
    EXPECT_EQ(QEBIConverter(&context).Convert(QEBIDocument(VORNDocumentHandle(source)),
                                              QEBIDocument(VORNDocumentHandle(target))),
              VORN_S_OK);
    return target;
}

ENTITY_LIST entitiesOf(Document const& document) {
    ENTITY_LIST* list = nullptr;
    document->GetNativeEntityList(list);
    return *list;
}

std::vector<BODY*> bodiesOf(ENTITY_LIST const& entities) {
    std::vector<BODY*> bodies;
    for (ENTITY* const entity : entities)
        if (is_BODY(entity)) bodies.push_back(static_cast<BODY*>(entity));
    return bodies;
}

// Name, colour and layer, as a line.
std::string describe(BODY* body, ENTITY_LIST const& entities) {
    VORNString name;
    rgb_color colour;
    std::ostringstream text;
    Ko_AttribTransfer::getLabel(body, name);
    Ko_AttribTransfer::getColor(body, colour);
    text << VORNStringAsciiCharUtil(name) << ", colour " << colour.red() << ' ' << colour.green() << ' '
         << colour.blue() << ", layer";
    for (ENTITY* const entity : entities)
        if (int id = -1; is_QEBGROUP(entity) && Ko_AttribTransfer::isLayer(entity) &&
                         static_cast<QEBGROUP*>(entity)->members().lookup(body) >= 0 &&
                         Ko_AttribTransfer::getID(entity, id))
            text << ' ' << id;
    return text.str();
}

void expectSameModel(ENTITY_LIST const& was, ENTITY_LIST const& is, double scale) {
    std::vector<BODY*> const before = bodiesOf(was), now = bodiesOf(is);
    ASSERT_EQ(now.size(), before.size());
    for (std::size_t i = 0; i < now.size(); ++i) {
        SCOPED_TRACE(describe(before[i], was));
        EXPECT_EQ(describe(now[i], is), describe(before[i], was));
        expectSameBody(before[i], now[i], scale);
    }
}

TEST_F(ConversionsTest, EveryKindOfBodyComesBackWithItsLooks) {
    ENTITY_LIST const samples = decorated_samples();
    for (auto const& [from, to, scale] : {std::tuple(VORNUnitMillimetre, VORNUnitMillimetre, 1.0),
                                          {VORNUnitInch, VORNUnitMillimetre, 25.4},
                                          {VORNUnitMillimetre, VORNUnitMetre, 0.001}}) {
        SCOPED_TRACE(scale);
        Document const once = convert(documentOf(samples, from), to);
        expectSameModel(samples, entitiesOf(once), scale);
        Document const twice = convert(documentOf(entitiesOf(once), to), to); // changes nothing more
        expectSameModel(entitiesOf(once), entitiesOf(twice), 1.0);
    }
}

} // namespace
