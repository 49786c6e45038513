// Stands in until the sources are there.
#include "body_import/VORNTolmEdgePair.h"
void rebuildIntersectionCurve(EDGE*) {}
