// Stands in until the sources are there.
#include "body_import/VORNTolmBRepImporter.h"
using Importer = VORNTolmBRepImporter;
// This and the four imports below ignore their arguments and return 0. Nothing is written to the
// context, so a caller can't tell from the result that no geometry was made.
QEBIResult Importer::ImportTrim(VORNBRepExporter*, VORNIdentifier const&, Gk_ImportContext*, bool) { return 0; }
QEBIResult Importer::ImportSolidTopolAsTrim(VORNBRepExporter*, VORNIdentifier const&, Gk_ImportContext*, bool) {
    return 0;
}
QEBIResult Importer::ImportFreeSurfaces(VORNBRepExporter*, Gk_ImportContext*) { return 0; }
QEBIResult Importer::ImportFreeCurves(VORNBRepExporter*, Gk_ImportContext*) { return 0; }
QEBIResult Importer::ImportFreePoints(VORNBRepExporter*, Gk_ImportContext*) { return 0; }
