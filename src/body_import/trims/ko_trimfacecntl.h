#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"
#include "foundation/hash_map.h"

#include "body_import/trims/trim.h"

class CURVE;
class FACE;

// Builds one face from boundary curves that need not fit together.
//
// Each source loop becomes a contour, each coedge of it a trim. With repairs, trims are split at their corners before edges are
// made of them. Only a surface that closes all round may be a face without loops.
class VORN_TOLM_EXPORT Ko_TrimFaceCntl {
public:
    explicit Ko_TrimFaceCntl(Gk_ImportContext* context, bool repairs = true);  // not null; not owned
    ~Ko_TrimFaceCntl();                                        // empties the map below; the face stays
    Ko_TrimFaceCntl(Ko_TrimFaceCntl const&) = delete;
    Ko_TrimFaceCntl& operator=(Ko_TrimFaceCntl const&) = delete;

    bool seed(VORNIdentifier const& face, VORNBRepExporter* source);           // false: no face could be made
    Ko_TrimImportContext addSurface(FACE* face, VORNIdentifier const& id, VORNBRepExporter* source);
    VORNDynamicArray<FACE*> const& getFaces() const { return _faces; }         // one or none, in no shell yet

    // The source edge of each 3-D curve of the face being built, from which its edges get their attributes. Each thread has
    // one map, on which only one face is built at a time.
    static thread_local VORNHashMap<CURVE*, VORNIdentifier> _tolmCurveSourceEdgeMap;

private:
    VORNDynamicArray<FACE*> _faces;
    Gk_ImportContext*       _context;
    bool                    _repairs;
};
