#pragma once

#include <optional>
#include <vector>

#include "platform/kernel/geometry/position.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

#include "body_import/trims/loop_direction.h"
#include "body_import/trims/trim.h"

class FACE;
class LOOP;

// A contour: the trims of one source loop, and the kernel loop made of them.
//
// The loop has an edge for each trim that has any length, and shares no vertex with other loops. Trims that the source gives
// backwards are turned round.
class VORN_TOLM_EXPORT Ko_ContourCntl {
public:
    explicit Ko_ContourCntl(Ko_TrimImportContext* context);    // not owned

    bool  seed(VORNIdentifier const& loop, VORNBRepExporter* source);          // false: no trim could be made
    LOOP* makeLoop(FACE* face, VORNBRepExporter* source) const;        // knows the face, but is not in its list; or null
    LOOP* postProcess(LOOP* loop) const;                       // lays its curves on the face; null: loop deleted
    bool  isVertexLoop() const;                                // all trims are poles
    bool  makeOriented();                                      // always true

    bool  isOuter() const { return _isOuter; }                 // also when the source doesn't tell
    bool  isTraced() const { return _isTraced; }               // the source tells its sides in the surface's parameters, too

    // A smooth piece of a trim on its way to becoming an edge, as the loop runs.
    struct Side {
        Ko_JordonCntlHandle trim;
        bool                isBackward = false;                // the loop runs against the trim
        QEBposition           start() const;
        QEBposition           end() const;
        double                missedBy(QEBposition const& place) const;        // its curve, as far as that goes on
        VORNIdentifier const& endVertex() const;               // as the source names it
    };

    // Edges that came without any curve.
    struct Gap {
        std::size_t              behind;                       // the trim, and later the side, that follows them
        std::vector<QEBposition> starts;                       // of each, where the source tells it
    };

private:
    void  turnTrims(VORNDynamicArray<Ko_JordonCntlHandle> const& trims, std::vector<Gap> const& gaps);   // to sides
    void  closeGaps(std::vector<Gap> gaps);                     // and those at which the source tells no edge at all
    void  closeGap(Gap const& gap);
    bool  lacksSideBefore(std::size_t i, double length) const;  // of all sides
    void  readPoint(VORNIdentifier const& loop, VORNBRepExporter& source);
    LOOP* makeLoopOfEdges(FACE* face) const;                   // null: all sides are points

    Ko_TrimImportContext*      _context;
    std::vector<Side>          _sides;                         // in the loop's order
    std::optional<QEBposition> _point;                         // of a loop without sides
    bool                       _isOuter   = true;
    bool                       _isTraced  = false;
};
