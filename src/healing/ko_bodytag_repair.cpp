#include "model/ko_bodytag.h"

// There are no repair steps: the body stays as it was imported.
void Ko_BodyTag::doStandardRepair() {}
