#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/geometry/position.h"

class COEDGE;
class curve;
class surface;

// A side of a loop came with neither curve nor trace. Its neighbours show where it was: it is the line between them. Where that
// leaves the surface, as round a tube, it is the line between their traces.
struct MissingSide {
    std::unique_ptr<curve> shape;                              // along the loop; null: it is a point, or nobody can tell
    std::optional<pcurve>  trace;
    QEBinterval            range;
    bool                   isPoint = false;
};
using TraceEnds = std::optional<std::array<QEBpar_pos, 2>>;    // none: nothing tells them
MissingSide missingSide(surface const& ground, QEBposition const& from, QEBposition const& to,
                        std::function<TraceEnds()> const& endsOfTrace);        // asked where the line leaves the surface
void warnOfMissingSide();

// The way of the other sides through the parameters, from its end round to its start. That leads over seams.
class WayRound {
public:
    WayRound(surface const& ground, QEBpar_pos const& start);
    void       go(QEBpar_pos const& place);                    // on along a side; any copy will do, if it is near
    void       jump(QEBpar_pos const& place);                  // this copy, where nothing shows the way
    QEBpar_pos last() const { return last_; }
    std::array<QEBpar_pos, 2> ends() const;                    // of the missing side

private:
    QEBpar_vec periods_;
    QEBpar_pos first_, last_;
    QEBpar_vec leaves_, arrives_;                              // a little way at both ends
    bool       hasLeft_ = false;
};

// Edges of a face without curve and trace, which no other face shares; and their curves, once all others have theirs.
std::vector<COEDGE*> missingSides(std::vector<COEDGE*> const& coedgesOfFace);
void                 addSides(std::vector<COEDGE*> const& missing);
