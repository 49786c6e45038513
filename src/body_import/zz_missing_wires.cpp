// Stands in until the sources are there.
#include "body_import/VORNTolmBRepImporter.h"
QEBIResult VORNTolmBRepImporter::ImportWire(VORNBRepExporter*, VORNIdentifier const&, Gk_ImportContext*) { return 0; }
