#include "platform/framework/documents/attribute_exporter.h"

bool VORNAttributeExporter::IsCorvaneExporter() { return false; }
QEBIResult VORNAttributeExporter::GetColor(VORNIdentifier const&, double*) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetLayer(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetName(VORNIdentifier const&, VORNString&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetThickness(VORNIdentifier const&, double&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetPick(VORNIdentifier const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetShow(VORNIdentifier const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetSuppressed(VORNIdentifier const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetId(VORNIdentifier const&, VORNString&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetId(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetCurrentState(VORNIdentifier const&, bool&) const { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetLineStyle(VORNIdentifier const&, VORN_Attribute_Line_Font&,
                                               VORN_Attribute_Line_Cap&, VORN_Attribute_Line_Cap&,
                                               VORN_Attribute_Line_Join&, VORN_Attribute_Line_Cap&,
                                               VORN_Attribute_Line_Cap&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNAttributeExporter::GetLineWeight(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetFillPattern(VORNIdentifier const&, VORN_Attribute_Fill_Pattern&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNAttributeExporter::GetPenPattern(VORNIdentifier const&, VORN_Attribute_Pen_Pattern&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNAttributeExporter::GetOverlapControl(VORNIdentifier const&, VORN_Attribute_Overlap_Control&) {
    return VORN_E_DEFAULT;
}
QEBIResult VORNAttributeExporter::GetMaterialProperties(VORNIdentifier const&, VORNString&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetPlaneUnboundedness(VORNIdentifier const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetAlias(VORNIdentifier const&, VORNIdentifier&, VORNIdentifier&, int&,
                                           VORNString*&) {
    return VORN_E_DEFAULT;
}

QEBIResult VORNAttributeExporter::ReleaseAlias(int& count, VORNString*& names) {
    delete[] names;
    names = nullptr;
    count = 0;
    return VORN_S_OK;
}

QEBIResult VORNAttributeExporter::GetNativePointer(VORNIdentifier const&, void*&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetBlink(VORNIdentifier const&, char&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetLayerColor(VORNIdentifier const&, double*) const { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetSetColor(VORNIdentifier const&, double*) const { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetPlimsaId(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetPlimsaFaceId(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetStepProductId(VORNIdentifier const&, VORNString&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetOrvexLornMockupSolid(VORNIdentifier const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetVdaPSETIdentifier(VORNIdentifier const&, VORNString&) const {
    return VORN_E_DEFAULT;
}
QEBIResult VORNAttributeExporter::GetVdaMDIIdentifier(VORNIdentifier const&, VORNString&) const {
    return VORN_E_DEFAULT;
}
QEBIResult VORNAttributeExporter::GetPID(VORNIdentifier const&, unsigned long&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetPName(VORNIdentifier const&, VORNString&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetAlias2(VORNIdentifier const&, VORNString&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetSurfaceUnboundedness(VORNIdentifier const&, bool&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetLayerName(VORNIdentifier const&, VORNString&) const { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetLayerState(VORNIdentifier const&, bool&) const { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetLayerColor(int, double*) const { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetLayerName(int, VORNString&) const { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetLayerState(int, bool&) const { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetLineType(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }
QEBIResult VORNAttributeExporter::GetID(VORNIdentifier const&, int&) { return VORN_E_DEFAULT; }

bool VORNUMBAttributeExporter::IsCorvaneExporter() { return true; }
