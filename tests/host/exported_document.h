#pragma once

#include <gtest/gtest.h>

#include "body_export/VORNTolmBRepExporter.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/entity_list.h"

// A host's document of kernel entities, and the exporter that the library made for it, ready to be asked.
class ExportedDocument {
public:
    explicit ExportedDocument(ENTITY_LIST const& entities) : document_(new VORNTolmDocument(entities)) {
        VORNBRepExporter* made = nullptr;
        EXPECT_EQ(VORNCreateTolmBRepExporter(document_, &made), VORN_S_OK);
        exporter_ = dynamic_cast<VORNDefaultBRepExporter*>(made);
        EXPECT_EQ(exporter_->ProcessUserOptions(), VORN_S_OK);
        EXPECT_TRUE(exporter_->DoPreProcess().IsSuccess());
    }

    VORNDefaultBRepExporter* operator->() const { return exporter_; }
    VORNDefaultBRepExporter& operator*() const { return *exporter_; }

    VORNIdentifier body(int i = 0) const { // prepared
        VORNIdentifier body;
        exporter_->GetBodyAt(i, body);
        exporter_->PreProcessBody(body);
        return body;
    }

private:
    VORNDocumentHandle document_;
    VORNHandleOf<VORNDefaultBRepExporter> exporter_; // reads the document until it goes
};
