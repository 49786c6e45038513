#pragma once

#include "platform/framework/base/reference.h"
#include "platform/kernel/geometry/interval.h"

#include "foundation/export.h"
#include "foundation/hash_map.h"

class CURVE;
class EDGE;
class surface;

// Lends an edge a curve that lies on its face's surface, so that lines on that surface meet it.
//
// The object itself is nothing: constructing it makes sure that the map holds a worker for the edge. As long as a worker
// lives, its edge has the other curve; when it goes, the edge has its own curve and range again, unless it got them back
// already. So an edge is fitted once for all questions that share a map, and emptying the map gives every edge its own back.
class VORN_TOLM_EXPORT Ko_ReplaceBySurfInt {
public:
    class Ko_ReplaceBySurfIntWorker : public VORNReferenceCount {
    public:
        Ko_ReplaceBySurfIntWorker(EDGE* edge, surface const& faceSurface);
        ~Ko_ReplaceBySurfIntWorker() override;
        Ko_ReplaceBySurfIntWorker& operator=(Ko_ReplaceBySurfIntWorker&&) = delete;    // neither copied nor moved

        bool   needsSurfInt(EDGE* edge) const;                 // it has a curve, and that is bound to no surface
        CURVE* makeSurfInt(EDGE* edge, surface const& faceSurface) const;  // new; null: it has no trace there

    private:
        EDGE*       edge_;
        CURVE*      lent_ = nullptr;                           // null: the edge kept its own
        CURVE*      own_  = nullptr;
        QEBinterval ownRange_;
    };
    using Ko_ReplaceBySurfIntWorkerHandle = VORNHandleOf<Ko_ReplaceBySurfIntWorker>;
    using EdgeMap = VORNHashMap<EDGE*, Ko_ReplaceBySurfIntWorkerHandle>;

    Ko_ReplaceBySurfInt(EDGE* edge, surface const& faceSurface, EdgeMap& edgeMap);
};
