/*
 * Builds a document and an importer, runs the import and the post-processing, and keeps everything
 * a test may want to examine. All the work happens in the constructor: user options first, then
 * what the exporter requires, then DoImport and DoPostProcess. The accessors afterwards read
 * whatever the document holds by then.
 */
#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <utility>
#include <vector>

#include "platform/connector/tolm_document.h"
#include "platform/framework/base/option_scope.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/brep_importer.h"
#include "platform/kernel/entities/solid.h"

#include "body_import/VORNTolmBRepImporter.h"

// A kernel document and all that came into it, by the calls that a host's framework makes. The options hold for this import
// alone.
//
//     Imported const target(source, {{"Healing", false}});
//     target.bodies()[0]
struct Imported {
    using Options = std::initializer_list<std::pair<char const*, VORNValue>>;

    explicit Imported(VORNBRepExporter& source, Options options = {}, VORNUnit unit = VORNUnitMillimetre,
                      ENTITY_LIST const& present = {})
        : document(new VORNTolmDocument(present)) {
        // Lives until the constructor ends, so the options set below are in force during both
        // DoImport and DoPostProcess.
        framework_detail::option_scope const own(framework_detail::new_option_set());
        document->SetUnit(unit);
        VORNBRepImporter* made = nullptr;
        EXPECT_EQ(VORNCreateTolmBRepImporter(document, &made), VORN_S_OK);
        importer = VORNHandleOf<VORNTolmBRepImporter>(static_cast<VORNTolmBRepImporter*>(made));
        for (auto const& [name, value] : options) importer->SetUserOption(name, value);
        importer->ProcessUserOptions();
        VORNOptions required;
        source.GetRequiredOptions(required);
        importer->SetRequiredOptions(required);
        importer->SetExporterOptions(&source);
        result = importer->DoImport(&source);
        // Runs whatever DoImport returned. Neither result is checked here; a test that cares
        // compares them itself.
        finished = importer->DoPostProcess();
    }

    ENTITY_LIST entities() const {
        ENTITY_LIST* list = nullptr;
        document->GetNativeEntityList(list);
        return *list;
    }
    // Keeps the document's order but leaves out layers and other entities that aren't a BODY.
    std::vector<BODY*> bodies() const {
        std::vector<BODY*> found;
        for (ENTITY* const entity : entities())
            if (is_BODY(entity)) found.push_back(static_cast<BODY*>(entity));
        return found;
    }

    VORNHandleOf<VORNTolmDocument>     document;
    VORNHandleOf<VORNTolmBRepImporter> importer;
    QEBIResult                         result, finished;
};
