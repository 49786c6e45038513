// A document takes in a body, with the attributes of old model files.

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "foundation/options.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/solid.h"

bool Ko_DocumentTag::appendSolid(Ko_BodyTag* body, bool alsoNative) {
    // No body counts as done: nothing is added and the caller sees success.
    if (!body) return true;
    if (optionValue(Ko_OptionDoc::TransferOldIgesHuskAsAttribs))
        VORNTolmBRepAttribTransfer::transferOldIgesHuskAttributesRecursively(body->getDef());
    solids_.add(body);
    // solids_ has the body in either case; the connector's document takes its entity only when
    // asked to and when there is such a document.
    if (alsoNative && document_) {
        ENTITY_LIST added;
        added.add(body->getEntity());
        document_->TakeIn(added);
    }
    return true;
}
