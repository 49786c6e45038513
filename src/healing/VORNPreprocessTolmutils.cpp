#include "healing/VORNPreprocessTolmutils.h"

#include "model/ko_doctag.h"

// Every target format takes the bodies as they are.
void VORNPreprocessTolmUtils::preProcessBodies(Ko_DocumentTag* document) {
    if (document) document->MarkPreprocessDone();
}

void VORNPreprocessTolmUtils::PreProcessBody(Ko_BodyTag*) {}
