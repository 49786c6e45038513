/*
 * Passes what a source entity carries beside its geometry on to the entity made from it. The
 * constructor turns the options into flags and bit masks, against which the attribute and name
 * transfers check each call. The point set methods ask no option; they depend on the kind of
 * exporter alone. The two static methods use none of this state and deal with the framework's
 * events and observers.
 */
#include "body_import/ko_entitytransfer.h"

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "foundation/options.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/documents/links.h"

Ko_EntityTransfer::Ko_EntityTransfer(VORNAttributeExporter* attributes)
    : attributes_(attributes), attributesWanted_(optionValue(Ko_OptionDoc::TransferAttribute)),
      layersWanted_(optionValue(Ko_OptionDoc::TransferLayer)),
      pidKinds_(optionValue(Ko_OptionDoc::TransferAttributePID, 0)),
      pnameKinds_(optionValue(Ko_OptionDoc::TransferAttributePName, 0)) {}

void Ko_EntityTransfer::transferAttributes(ENTITY* created, VORNIdentifier const& source, bool withLayers) const {
    // Layers go over only if the caller and the layer option both want them, and never while
    // attributes as a whole are switched off.
    if (attributesWanted_)
        Ko_AttribTransfer::transferAttributes(created, source, attributes_, withLayers && layersWanted_);
}

void Ko_EntityTransfer::transferNames(ENTITY* created, VORNIdentifier const& source, Kind kind) const {
    // The kind is one bit of the mask: with a mask of 5, vertices (1) and faces (4) get their PID,
    // while edges (2) don't, as 5 & 2 is 0.
    if (pidKinds_ & kind) Ko_AttribTransfer::transferPIDAttribute(created, source, attributes_);
    if (pnameKinds_ & kind) Ko_AttribTransfer::transferPNameAttribute(created, source, attributes_);
}

// Only the framework family's own sources know of point sets.

bool Ko_EntityTransfer::isOfPointSet(VORNIdentifier const& source) const {
    // Only filled because the call needs somewhere to write; the status is the answer.
    VORNString name;
    return attributes_ && attributes_->IsCorvaneExporter() &&
           attributes_->GetVdaPSETIdentifier(source, name).IsSuccess();
}

void Ko_EntityTransfer::transferPointSet(ENTITY* created, VORNIdentifier const& source) const {
    if (!attributes_ || !attributes_->IsCorvaneExporter()) return;
    VORNString set, directed;
    // The two identifiers are asked for independently, so a point may get either, both or none.
    if (attributes_->GetVdaPSETIdentifier(source, set).IsSuccess())
        VORNTolmBRepAttribTransfer::SetPSETIndentifier(created, set);
    if (attributes_->GetVdaMDIIdentifier(source, directed).IsSuccess())
        VORNTolmBRepAttribTransfer::SetMDIIndentifier(created, directed);
}

void Ko_EntityTransfer::report(VORNIdentifier const& source, ENTITY* created, char const* typeTag) {
    // The status is fixed as success, so this is for entities that were really made.
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, source, VORNIdentifier(created, typeTag, nullptr, "ENTITY", {}));
}

Gk_ObsWraper Ko_EntityTransfer::fetchObserver(Gk_ImportContext* context, char const* kind) {
    if (!context) return {};
    // The observer depends on the pair of document types as well as on the kind, with the target's
    // type before the source's.
    return Gk_ImportMachine::fetchCallbackForEntity(kind, VORNDocumentUtils::GetXType(context->targetDoc),
                                                    VORNDocumentUtils::GetXType(context->sourceDoc), false);
}
