#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

#include "body_import/trims/ko_jordoncntl.h"

class FACE;
class LOOP;

// A contour: the trims of one source loop, and the kernel loop made of them.
//
// The loop has an edge for each trim that has any length, and shares no vertex with other loops.
class VORN_TOLM_EXPORT Ko_ContourCntl {
public:
    explicit Ko_ContourCntl(Ko_TrimImportContext* context);    // not owned

    bool  seed(VORNIdentifier const& loop, VORNBRepExporter* source);          // false: no trim could be made
    LOOP* makeLoop(FACE* face, VORNBRepExporter* source) const;        // knows the face, but is not in its list; or null
    LOOP* postProcess(LOOP* loop) const;                       // fits the geometry to the edges; null: loop deleted
    bool  isVertexLoop() const;                                // all trims are poles
    bool  makeOriented();                                      // always true

private:
    Ko_TrimImportContext*                 _context;
    bool                                  _isOuter = true;     // also when the source doesn't tell
    bool                                  _isGuess = false;    // one of two trims was turned round, maybe the wrong one
    VORNDynamicArray<Ko_JordonCntlHandle> _trims;              // in loop order
};
