#include "cleanup/loops/lent_curves.h"

#include <memory>

#include "geometry_import/curves/ko_trimgeometry.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"

Ko_ReplaceBySurfInt::Ko_ReplaceBySurfInt(EDGE* edge, surface const& faceSurface, EdgeMap& edgeMap) {
    if (edge && !edgeMap.Find(edge)) edgeMap.Add(edge, new Ko_ReplaceBySurfIntWorker(edge, faceSurface));
}

Ko_ReplaceBySurfInt::Ko_ReplaceBySurfIntWorker::Ko_ReplaceBySurfIntWorker(EDGE* edge, surface const& faceSurface)
    : edge_(edge) {
    CURVE* const lent = needsSurfInt(edge) ? makeSurfInt(edge, faceSurface) : nullptr;
    if (!lent) return;
    own_ = edge->geometry();
    ownRange_ = edge->param_range();
    all_or_nothing([&] {
        own_->add();
        edge->set_geometry(lent);
        edge->set_param_range(ownRange_);
    });
    lent_ = lent;
}

// Where a failed block gave the edge its own curve back, nothing is left to do, and no memory needed for it.
Ko_ReplaceBySurfInt::Ko_ReplaceBySurfIntWorker::~Ko_ReplaceBySurfIntWorker() {
    if (!lent_ || edge_->geometry() != lent_) return;
    bool const isBack = absorb_all([&] {
        all_or_nothing([&] {
            edge_->set_geometry(own_);
            if (!(edge_->param_range() == ownRange_)) edge_->set_param_range(ownRange_); // else its vertices tell it
            own_->remove();
        });
    });
    if (isBack) delete lent_; // else it would keep its memory until the history is pruned
}

bool Ko_ReplaceBySurfInt::Ko_ReplaceBySurfIntWorker::needsSurfInt(EDGE* edge) const {
    curve const* const shape = edge && edge->geometry() ? edge->geometry()->equation() : nullptr;
    if (!shape) return false;
    return !is_intcurve(shape) || static_cast<intcurve const&>(*shape).def().type() == exact_int_cur::id();
}

// Through the points of the surface under the edge: a copy of the edge's own curve would pass lines on the surface by.
CURVE* Ko_ReplaceBySurfInt::Ko_ReplaceBySurfIntWorker::makeSurfInt(EDGE* edge, surface const& faceSurface) const {
    QEBinterval const range = detail::curve_range(edge);
    double fit = 0.0, inParameters = 0.0;
    QEBpar_vec home;
    std::unique_ptr<bs2_curve_def> trace(
        fit_pcurve_bs2(*edge->geometry()->equation(), range, faceSurface, QEBresfit, fit, inParameters, home));
    if (!trace) return nullptr;
    bs2_curve_par_trans(trace.get(), QEBpar_transf(home));
    std::unique_ptr<intcurve> const made = curveInSpace(pcurve(trace.release(), fit, faceSurface), range);
    return made ? make_curve(*made) : nullptr;
}
