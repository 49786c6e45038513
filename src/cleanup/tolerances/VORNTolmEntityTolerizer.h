#pragma once

#include <functional>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/optional_ref.h"

#include "foundation/export.h"

class COEDGE;
class EDGE;
class ENTITY;
class ENTITY_LIST;
class Ko_BodyTag;
class TEDGE;
class VOID_LIST;
class curve;

// Makes the edges and vertices of an imported body tolerant where they miss their geometry.
//
// Build one on the stack for one repair of one body. The framework is told which edges and vertices gave way to
// tolerant ones. The kernel's options are afterwards what they were before.
//
//     VORNTolmEntityTolerizer tolerizer(body);
//     is_wire_body(body->getDef()) ? tolerizer.TolerizeWires() : tolerizer.TolerizeBody();
class VORN_TOLM_EXPORT VORNTolmEntityTolerizer {
public:
    explicit VORNTolmEntityTolerizer(Ko_BodyTag* body) : body_(body) {}
    ENTITY* GetDef() const;

    void TolerizeBody();
    void TolerizeMendedBody();                                 // the same, once its curves and traces are right
    void TolerizeWires();                                      // vertices of wires; faces are left alone
    bool FixWireEdgeSense();                                   // turns wire edges whose curve runs from end to start. True

    // For any entity. The two lists go together, entry by entry: what was replaced, and by what. `repair` 0: only that.
    // A failure leaves entity and lists as they were.
    static void    TolerizeEntity(ENTITY* entity);
    static outcome api_tolerize_entity(ENTITY* entity, int repair, ENTITY_LIST& replaced, ENTITY_LIST& replacements);
    static ENTITY* RemapEntities(ENTITY* entity, ENTITY_LIST const& replaced, ENTITY_LIST const& replacements);

    // Tolerant edges that disagree with their coedges, the kernel's TTI errors: its own fix, else new pcurves,
    // else a split. The list, when given, receives the pieces.
    static void RepairTEdge(ENTITY_LIST& entities);
    static bool FixTtiError(ENTITY* entity, optional_ref<ENTITY_LIST> pieces);     // true: no error, or none left
    static bool CheckAndFixTtiError(TEDGE* edge);
    static int  RegeneratePcurveBasedOnProjectability(TEDGE* edge);                // 1: the coedges are sound now

    // Renews pcurves that run against their edge, or beside it. First the edges themselves are put right, as ko_fit_edges says,
    // and those without a curve get one: coedges turn, vertices move, curves are replaced.
    static void FixPcurveDirectionErrors(ENTITY* entity);
    static bool HasPCurveDirectionErrors(COEDGE* coedge, bool onSplinesOnly, bool ownCurvesOnly);  // of others: false
    static bool HasStrayPcurve(COEDGE* coedge);                // beside its edge, farther than its fit allows
    static void RenewStrayPcurves(EDGE* edge);                 // on all its sides
    static void RegeneratePcurve(COEDGE* coedge, bool makeCurvePlain);             // for sibling libraries
    static bool IsEdgeCurveNotProjectable(COEDGE* coedge, bool = false);           // its projection onto the face leaves the edge
    static bool check_curve_self_intersection(curve const& shape);
    static void show_direction_error(COEDGE* coedge);          // does nothing: a place for a breakpoint

    // The kernel options that this work needs. The first two push them and add them to the list, the last pops them.
    static void CustomizedTolerizeAPI(VOID_LIST& pushed);
    static void SetTTIOptions(VOID_LIST& pushed);
    static void PopOptions(VOID_LIST const& pushed);

private:
    static void withTTIOptions(std::function<void()> const& work);

    Ko_BodyTag* body_;                                         // not owned
};
