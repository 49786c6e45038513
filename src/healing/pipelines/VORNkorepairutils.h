#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class BODY;
class ENTITY_LIST;
class FACE;
class Ko_BodyTag;
class Ko_CocoonTag;
class VORNTolmDocument;
class surface;

// Heals the bodies of an import.
//
// postProcessHeal is the way in. It takes the container through the pipeline of the format that its bodies come from,
// named by the first HealBodyPostProcess option that is on. Afterwards the container lists the healed bodies: others
// than before, more, or none. Kernel errors that no step keeps, and the user's cancellation, pass to the caller.
class VORN_TOLM_EXPORT VORNKoRepairUtils {
public:
    VORNKoRepairUtils() = delete;

    static void postProcessHeal(Ko_CocoonTag* container);
    static void postProcessHeal(Ko_BodyTag* body);             // the standard repair, whatever the options say

    // The pipelines, in the order in which their options are asked. Where there is a form for one body, it is what the
    // pipeline does with each.
    static void postProcessRepairProe(Ko_CocoonTag* container);
    static void postProcessRepairProe(Ko_BodyTag* body);
    static void postProcessRepairLorn(Ko_CocoonTag* container);
    static void postProcessRepairLorn(Ko_BodyTag* body, VORNDynamicArray<Ko_BodyTag*>& splitOff);
    static void postProcessRepairPell(Ko_CocoonTag* container);
    static void postProcessRepairPell(Ko_BodyTag* body);
    static void postProcessRepairUg(Ko_CocoonTag* container);
    static void postProcessRepairVda(Ko_CocoonTag* container);
    static void postProcessRepairPs(Ko_CocoonTag* container);
    static void postProcessRepairPs(Ko_BodyTag* body);
    static void PostProcessRepairStep(Ko_CocoonTag* container);
    static void postProcessRepairIges(Ko_CocoonTag* container);
    static void postProcessRepairIdeas(Ko_CocoonTag* container);
    static void postProcessRepairInventor(Ko_CocoonTag* container);
    static void postProcessRepairJT(Ko_CocoonTag* container);
    static void postProcessRepairJT(Ko_BodyTag* body);

    // Shells or lumps of one body that touch: a vertex of one lies on a vertex of another, yet they are two vertices.
    enum Component { Shells = 0, Lumps = 1 };
    static bool HasOTVAcrossComponents(BODY* body, int component);
    static void fixOTVRelatedToShell(Ko_CocoonTag* container);                     // the new bodies join the container
    static void ko_separate_shells(ENTITY_LIST& bodies, ENTITY_LIST& newBodies);   // all but the first shell of the first lump
    static void SeparateLumpsIfOTV(ENTITY_LIST& bodies);       // the new bodies join the list; a kernel group holds all pieces
    static bool SeparateShellsAndLumps(Ko_BodyTag*& body);     // sorts them inside the body. False: null, or the kernel failed

    // Bodies.
    static bool isEmpty(BODY* body);                           // null, or its first shell has neither faces nor wires
    static bool isOpenBody(BODY* body);                        // one of its shells is not closed
    static bool isWireSmall(Ko_BodyTag* body);                 // a single edge, no longer than the framework's tolerance
    static void splitWireBody(Ko_BodyTag* body, bool mergeVertices);   // its wire edges, at the corners of their curves
    static void mergeC1Edges(Ko_CocoonTag* container);         // edges that continue each other smoothly
    static void makeDoubleSided(BODY* body);                   // all its faces
    static void cleanup(BODY* body);                           // forgets its boxes

    // Faces and surfaces.
    static void TrimBodyFaces(Ko_BodyTag*& body);              // cuts surfaces down to their faces, unless UseSurfaceLimits is on
    static void makeDoubleSided(FACE* face);

    // For sibling libraries: no pipeline takes these.
    static void makeTolerant(BODY* body);                      // edges and vertices that need it
    static void subsetSurfacesIfSingular(Ko_BodyTag* body);    // cuts singular splines down to their faces
    static bool needsTrimming(FACE* face);                     // it lies on a spline
    static bool isSurfValid(surface const& shape);             // false also when the check breaks off

    // After the healing.
    static void groupPSET(ENTITY_LIST& entities);              // point bodies of one set give way to a kernel group of vertices
    static void MakeVORNTolmProductDataCallback(VORNTolmDocument* document, bool flag);    // tells a host that listens
};
