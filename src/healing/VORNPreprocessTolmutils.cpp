#include "healing/VORNPreprocessTolmutils.h"

#include "model/ko_doctag.h"

// Target formats place no bodies: geometry goes out where it stands in the document, not in a frame of the body's own.
void VORNPreprocessTolmUtils::preProcessBodies(Ko_DocumentTag* document) {
    if (!document) return;
    document->fixEntityTransform();
    document->MarkPreprocessDone();
}

void VORNPreprocessTolmUtils::PreProcessBody(Ko_BodyTag*) {}
