#pragma once

#include "platform/framework/documents/attribute_exporter.h"

#include "foundation/hash_map.h"

class ENTITY;
class Ko_DocumentTag;
class QEBGROUP;

// Tells the framework what the attributes of a kernel entity, of its owners and of its layer say. It changes nothing and
// remembers nothing.
//
// An answer comes with 0. The codes for "there is none" and for an identifier that names no entity differ from query to
// query, and callers rely on them. They stand beside each as none / no entity: F for VORN_E_FAIL, E for VORN_E_ERROR,
// A for VORN_E_INVALID_ARGUMENT. Without an answer the output stays as it was, unless a value is given.
class VORNTolmAttributeExporter : public VORNUMBAttributeExporter {
public:
    using Id = VORNIdentifier;

    explicit VORNTolmAttributeExporter(Ko_DocumentTag* document);              // not owned; null: see SetLayerMap
    ~VORNTolmAttributeExporter() override;

    // How it looks. A colour may be the nearest owner's, though not for edges and vertices outside wires.
    QEBIResult GetColor(Id const& id, double* rgba) override;                  // E / A; the fourth is always 0
    QEBIResult GetThickness(Id const& id, double& thickness) override;         // E with -1 / E
    QEBIResult GetPick(Id const& id, bool& pickable) override;                 // E with false / E
    QEBIResult GetShow(Id const& id, bool& visible) override;                  // 0 with true / E
    QEBIResult GetLineType(Id const& id, int& type) override;                  // E / E
    QEBIResult GetLineFont(Id const& id, int& font);                           // E / E
    QEBIResult GetLineStyle(Id const& id, VORN_Attribute_Line_Font& font,      // E / E, both with font 0; no caps, no join
                            VORN_Attribute_Line_Cap& cap1, VORN_Attribute_Line_Cap& cap2, VORN_Attribute_Line_Join& join,
                            VORN_Attribute_Line_Cap& cap3, VORN_Attribute_Line_Cap& cap4) override;

    // Names and numbers.
    QEBIResult GetName(Id const& id, VORNString& name) override;               // E / A
    QEBIResult GetAlias2(Id const& id, VORNString& alias) override;            // F / A
    QEBIResult GetAlias(Id const& id, Id& publisher, Id& context, int& count, VORNString*& names) override;    // F / A
    QEBIResult GetId(Id const& id, VORNString& value) override;                // F / F
    QEBIResult GetID(Id const& id, int& value) override;                       // F / F
    using VORNUMBAttributeExporter::GetId;

    // Geometry without bounds.
    QEBIResult GetSurfaceUnboundedness(Id const& id, bool& unbounded) override;     // E with false / E
    QEBIResult GetPlaneUnboundedness(Id const& id, bool& unbounded) override;       // 0 with false / F; F: no face or body

    // Never answered: always E.
    QEBIResult GetLineWeight(Id const& id, int& weight) override;
    QEBIResult GetFillPattern(Id const& id, VORN_Attribute_Fill_Pattern& pattern) override;
    QEBIResult GetPenPattern(Id const& id, VORN_Attribute_Pen_Pattern& pattern) override;
    QEBIResult GetOverlapControl(Id const& id, VORN_Attribute_Overlap_Control& control) override;

    // The layer that an entity is on; with the option SearchLayersThruMultipleLevels its nearest owner's will do.
    virtual QEBIResult GetLayer(Id const& id, QEBGROUP*& group) const;         // F / F
    QEBIResult GetLayer(Id const& id, int& number) override;                   // F with 0 / A; its own number comes first
    QEBIResult GetLayerName(Id const& id, VORNString& name) const override;    // F / F; its own layer name comes first
    QEBIResult GetLayerColor(Id const& id, double* rgba) const override;       // F / F
    QEBIResult GetLayerState(Id const& id, bool& current) const override;      // F / F

    // A layer by its number: one of the document's, or without a document one of the map's.
    bool       GetLayer(int number, QEBGROUP*& group) const;                   // false: none
    QEBIResult GetLayerName(int number, VORNString& name) const override;      // F
    QEBIResult GetLayerColor(int number, double* rgba) const override;         // F
    QEBIResult GetLayerState(int number, bool& current) const override;        // F
    void       SetLayerMap(VORNHashMap<int, QEBGROUP*>& map);                  // layers by number; copied

private:
    // Owners and layer groups are asked about in the same way as the framework asks, by identifier.
    static ENTITY* entityOf(Id const& id);                                     // null: it names none that lives
    static Id      idOf(ENTITY* entity);
    VORNTolmAttributeExporter& self() const { return const_cast<VORNTolmAttributeExporter&>(*this); }  // no query changes it

    VORNHashMap<int, QEBGROUP*> layers_;
    Ko_DocumentTag*             document_;
};
