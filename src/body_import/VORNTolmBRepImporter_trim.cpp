#include "body_import/VORNTolmBRepImporter.h"

#include "body_import/ko_entitytransfer.h"
#include "model/ko_bodytag.h"
#include "platform/connector/attrib_transfer.h"

using Id = VORNIdentifier;

Gk_ObsWraper VORNTolmTrimFaceCallback(Gk_ImportContext* context) {
    return Ko_EntityTransfer::fetchObserver(context, "Face");
}
Gk_ObsWraper VORNTolmTrimBodyCallback(Gk_ImportContext* context) {
    return Ko_EntityTransfer::fetchObserver(context, "TrimBody");
}

void TagBody(Id const& source, VORNAttributeExporter* attributes, BODY* body) {
    if (!body || !source.IsValid() || !attributes) return;
    void* object = nullptr;
    if (!attributes->GetNativePointer(source, object).IsSuccess() || !object) return;
    new VORN_SOURCE_OBJECT_ATTRIB(body, "entity source", object); // the body's
}

void TagBodies(Id const& source, VORNAttributeExporter* attributes, VORNDynamicArray<Ko_BodyTag*>& bodies) {
    for (Ko_BodyTag* const body : bodies)
        if (body) TagBody(source, attributes, body->getDef());
}
