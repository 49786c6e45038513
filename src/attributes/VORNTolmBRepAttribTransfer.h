#pragma once

#include "foundation/export.h"
#include "foundation/hash_list.h"

class ATTRIB;
class BODY;
class ENTITY;
class VORNAttributeExporter;
class VORNIdentifier;
class VORNString;

// What the import notes on the bodies and faces that it makes, how later steps read it back, and the way out of the old
// IGES attributes.
class VORN_TOLM_EXPORT VORNTolmBRepAttribTransfer {
public:
    VORNTolmBRepAttribTransfer() = delete;

    // Bodies made from a surface, curve or point that belongs to no body of the source. A null body is not marked.
    static void SetFreeSurface(BODY* body);
    static void SetFreeCurve(BODY* body);
    static void SetFreePoint(BODY* body);
    static bool IsFreeSurface(BODY* body);
    static bool IsFreeCurve(BODY* body);
    static bool IsFreePoint(BODY* body);

    // The VDA-FS point set, without and with directions, that a point came from. An empty text is not stored. Always true.
    static bool SetPSETIndentifier(ENTITY* entity, VORNString& id);
    static bool SetMDIIndentifier(ENTITY* entity, VORNString& id);

    // Planes without bounds.
    static bool GetPlaneUnboundedness(ENTITY* entity);         // of a face, or of the only face of a body
    static bool SetPlaneUnboundedness(ENTITY* entity);         // false: the kernel refused
    static bool transferPlaneUnboundedness(ENTITY* created, VORNIdentifier const& source, VORNAttributeExporter* exporter);
                                                               // false: an argument is missing

    // The analytic surface of a face that now carries a B-spline.
    static bool setAnalyticSurface(ENTITY* entity, ENTITY* surface);        // the entity keeps a use of it; null allowed
    static bool getAnalyticSurface(ENTITY* entity, ENTITY*& surface);       // true: kept, though null after a restore

    // Turns the old IGES attributes of a body, its faces, edges and vertices into named attributes and colours, and
    // removes them. False for null alone.
    static bool transferOldIgesHuskAttributesRecursively(BODY* body);

    // The same for one entity, without removing: what was converted, or had nothing to convert, is added to `collected`.
    static bool transferOldIgesHuskAttributes(ENTITY* entity, VORNHashList<ATTRIB*>& collected);
    static bool transferOldIgesHuskID(ENTITY* entity, VORNHashList<ATTRIB*>& collected);
    static bool transferOldIgesHuskLayers(ENTITY* entity, VORNHashList<ATTRIB*>& collected);
    static bool transferOldIgesHuskLabels(ENTITY* entity, VORNHashList<ATTRIB*>& collected);       // always false
    static bool transferOldIgesHuskColors(ENTITY* entity, VORNHashList<ATTRIB*>& collected);
    static bool transferOldIgesHuskLineFonts(ENTITY* entity, VORNHashList<ATTRIB*>& collected);
    static bool transferOldIgesHuskLineWeights(ENTITY* entity, VORNHashList<ATTRIB*>& collected);
};
