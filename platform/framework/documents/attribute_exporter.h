#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/base/text.h"
#include "platform/framework/documents/identifier.h"

#pragma GCC visibility push(default)
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"   // names tell what a default doesn't read

enum VORN_Attribute_Line_Font : int {};      enum VORN_Attribute_Line_Cap : int {};        // codes pass through;
enum VORN_Attribute_Line_Join : int {};      enum VORN_Attribute_Fill_Pattern : int {};    // 0 is none
enum VORN_Attribute_Pen_Pattern : int {};    enum VORN_Attribute_Overlap_Control : int {};

// Names, colours, layers and whatever else the entities of a source carry beside their shape, by identifier.
//
// A source overrides what it has. Every other query answers VORN_E_DEFAULT and writes nothing. Not reference-counted,
// and never owned by whoever asked for it.
//
// Layers go by their numbers. Those of one number are one, also if several parts of an assembly have them: number them once
// for all. What a layer is called and its colour are asked of a VORNUMBAttributeExporter alone, by the forms of GetLayerName
// and GetLayerColor that take an entity on it.
class VORNAttributeExporter {
public:
    virtual ~VORNAttributeExporter() = default;
    virtual bool       IsCorvaneExporter() { return false; }
    virtual QEBIResult GetColor(VORNIdentifier const& id, double* rgba) { return VORN_E_DEFAULT; }    // 0 to 1; the fourth isn't kept
    virtual QEBIResult GetLayer(VORNIdentifier const& id, int& number) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetName(VORNIdentifier const& id, VORNString& name) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetThickness(VORNIdentifier const& id, double& thickness) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetPick(VORNIdentifier const& id, bool& pickable) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetShow(VORNIdentifier const& id, bool& visible) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetSuppressed(VORNIdentifier const& id, bool& suppressed) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetId(VORNIdentifier const& id, VORNString& value) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetId(VORNIdentifier const& id, int& value) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetCurrentState(VORNIdentifier const& id, bool& current) const { return VORN_E_DEFAULT; }
    virtual QEBIResult GetLineStyle(VORNIdentifier const& id, VORN_Attribute_Line_Font& font,
                                    VORN_Attribute_Line_Cap& cap1, VORN_Attribute_Line_Cap& cap2,
                                    VORN_Attribute_Line_Join& join,
                                    VORN_Attribute_Line_Cap& cap3, VORN_Attribute_Line_Cap& cap4) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetLineWeight(VORNIdentifier const& id, int& weight) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetFillPattern(VORNIdentifier const& id, VORN_Attribute_Fill_Pattern& pattern) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetPenPattern(VORNIdentifier const& id, VORN_Attribute_Pen_Pattern& pattern) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetOverlapControl(VORNIdentifier const& id, VORN_Attribute_Overlap_Control& control) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetMaterialProperties(VORNIdentifier const& id, VORNString& text) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetPlaneUnboundedness(VORNIdentifier const& id, bool& unbounded) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetAlias(VORNIdentifier const& id, VORNIdentifier& publisher, VORNIdentifier& context,
                                int& count, VORNString*& names) { return VORN_E_DEFAULT; }
    virtual QEBIResult ReleaseAlias(int& count, VORNString*& names);
    virtual QEBIResult GetNativePointer(VORNIdentifier const& id, void*& sourceObject) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetBlink(VORNIdentifier const& id, char& blink) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetLayerColor(VORNIdentifier const& id, double* rgba) const { return VORN_E_DEFAULT; }
    virtual QEBIResult GetSetColor(VORNIdentifier const& id, double* rgba) const { return VORN_E_DEFAULT; }
    virtual QEBIResult GetPlimsaId(VORNIdentifier const& id, int& value) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetPlimsaFaceId(VORNIdentifier const& id, int& value) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetStepProductId(VORNIdentifier const& id, VORNString& value) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetOrvexLornMockupSolid(VORNIdentifier const& id, bool& value) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetVdaPSETIdentifier(VORNIdentifier const& id, VORNString& value) const { return VORN_E_DEFAULT; }
    virtual QEBIResult GetVdaMDIIdentifier(VORNIdentifier const& id, VORNString& value) const { return VORN_E_DEFAULT; }
    virtual QEBIResult GetPID(VORNIdentifier const& id, unsigned long& value) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetPName(VORNIdentifier const& id, VORNString& value) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetAlias2(VORNIdentifier const& id, VORNString& alias) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetSurfaceUnboundedness(VORNIdentifier const& id, bool& unbounded) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetLayerName(VORNIdentifier const& id, VORNString& name) const { return VORN_E_DEFAULT; }
    virtual QEBIResult GetLayerState(VORNIdentifier const& id, bool& current) const { return VORN_E_DEFAULT; }
    virtual QEBIResult GetLayerColor(int layer, double* rgba) const { return VORN_E_DEFAULT; }
    virtual QEBIResult GetLayerName(int layer, VORNString& name) const { return VORN_E_DEFAULT; }
    virtual QEBIResult GetLayerState(int layer, bool& current) const { return VORN_E_DEFAULT; }
    virtual QEBIResult GetLineType(VORNIdentifier const& id, int& type) { return VORN_E_DEFAULT; }
    virtual QEBIResult GetID(VORNIdentifier const& id, int& value) { return VORN_E_DEFAULT; }
};

class VORNUMBAttributeExporter : public VORNAttributeExporter {      // derive from it to name layers, too
public:
    bool IsCorvaneExporter() override { return true; }
};

#pragma GCC diagnostic pop
#pragma GCC visibility pop
