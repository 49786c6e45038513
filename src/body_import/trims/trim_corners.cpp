/*
 * Finds the breaks in a trim's curve and cuts the trim there into a run of shorter ones. The
 * finders gather candidates from the 3-D curve or the parameter curve and pass them through
 * insideOf, which leaves them in the rising order that cutAt needs. At each break cutAt gives the
 * front part to a new trim and keeps the rest in the one it was given, which so ends up last. One
 * of the two curves is cut; the other is discarded first, once there is a break at all.
 */
#include "body_import/trims/trim_corners.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/ko_trimgeometry.h"
#include "model/ko_curvetag.h"
#include "model/ko_pcurvetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

constexpr char const* reportedFile = "ko_trimfacecntl"; // in failed assertions

template <class Vector>
bool turnsSharply(Vector const& before, Vector const& after, double cosTol) {
    // Compares cosines without dividing: with cosTol 0.866, directions 45 degrees apart give 0.707
    // and turn sharply, while 20 degrees apart give 0.94 and don't. A slope of length 0 leads to 0
    // > 0, which is no corner.
    return cosTol * before.len() * after.len() > dot(before, after);
}

bool hasCorner(curve const& shape, double t, double cosTol) {
    QEBvector before, after, *slopeBefore[] = {&before}, *slopeAfter[] = {&after};
    shape.evaluate(t, NULL_REF, slopeBefore, 1, 1);
    shape.evaluate(t, NULL_REF, slopeAfter, 1, 0);
    return turnsSharply(before, after, cosTol);
}

// Those strictly inside the domain, each once and rising. A periodic curve tells its breaks for one turn, and the
// domain may lie in another or across the seam.
VORNDynamicArray<double> insideOf(Gk_Domain const& domain, double period, std::vector<double> breaks) {
    for (double& t : breaks) t = detail::home_copy(t, Ko_Domain(domain), period);
    // Sorted after the shift, which can change the order: in a domain from 8 to 12 with period 10,
    // breaks 1 and 9 become 11 and 9. The test for duplicates below looks at the last one found
    // and relies on this.
    std::sort(breaks.begin(), breaks.end());
    VORNDynamicArray<double> found;
    for (double const t : breaks) {
        bool const isInside = !domain.isFinite() || (domain.low() + QEBresnor <= t && t <= domain.high() - QEBresnor);
        bool const isNew = found.count() == 0 || !Gk_Func::equal(t, found[found.count() - 1], Gk_Def::FuzzPos);
        if (isInside && isNew) found.add(t);
    }
    return found;
}

// The slopes of a 2-D B-spline on both sides of a knot.
std::pair<QEBpar_vec, QEBpar_vec> slopesAt(double knot, bs2_curve_def const& shape) {
    QEBpar_pos at;
    QEBpar_vec before, after;
    bs2_curve_evaluate(knot, &shape, at, &before, 1, -1);
    bs2_curve_evaluate(knot, &shape, at, &after, 1, 1);
    return {before, after};
}

// The inner knots for which isBreak(multiplicity, degree, slopes) holds.
template <class IsBreak>
std::vector<double> knotsWhere(bs2_curve_def& shape, IsBreak const& isBreak) {
    std::vector<double> found;
    Gk_Partition const knots = ko_bs2_curve_knots(&shape);
    for (int i = 1; i + 1 < knots.count(); ++i)
        if (isBreak(knots[i].multiplicity, knots.degree(), slopesAt(knots[i].value, shape)))
            found.push_back(knots[i].value);
    return found;
}

// Cuts the trim at one break after the other. cutOff(t, piece) gives the piece what lies before t; false: there was
// nothing.
template <class CutOff>
VORNDynamicArray<Ko_JordonCntlHandle> cutAt(VORNDynamicArray<double> const& breaks, Ko_JordonCntlHandle const& trim,
                                            CutOff const& cutOff) {
    VORNDynamicArray<Ko_JordonCntlHandle> pieces;
    for (double const t : breaks) {
        // Read anew in each round, since the trim shrinks: 0 to 10 with breaks 3 and 7 gives
        // pieces 0 to 3 and 3 to 7, and the trim itself keeps 7 to 10.
        Gk_Domain const whole = trim->getDomain();
        // This happens when a whole turn was opened at its first break.
        if (t == whole.low()) continue;
        Ko_JordonCntlHandle const piece(new Ko_JordonCntl(trim->getContext()));
        // Set before the piece gets a curve, so that the curve is discarded with it if a later
        // step fails.
        piece->setOwner(trim->isOwner());
        if (!cutOff(t, *piece)) {
            // The trim's domain is untouched here, so this stretch goes to the next piece or stays
            // with the trim.
            ko_report_assertion(reportedFile, __LINE__);
            continue;
        }
        piece->setDomain(Gk_Domain(whole.low(), t, Gk_Def::FuzzKnot));
        trim->setDomain(Gk_Domain(t, whole.high(), Gk_Def::FuzzKnot));
        pieces.add(piece);
    }
    pieces.add(trim);
    return pieces;
}

} // namespace

Ko_JordonDiscontinuity::Ko_JordonDiscontinuity(Ko_JordonCntlHandle trim, double cosTol)
    : _cosTol(cosTol), _trim(std::move(trim)) {
    if (!_trim.IsValid()) ko_report_assertion(reportedFile, __LINE__);
}

VORNDynamicArray<Ko_JordonCntlHandle> Ko_JordonDiscontinuity::splitNonG1() const {
    return _trim->getContext()->_preferPCurves ? splitNonG1PCrv() : splitNonG1Crv();
}

VORNDynamicArray<Ko_JordonCntlHandle> Ko_JordonDiscontinuity::splitNonG1Crv() const {
    VORNDynamicArray<double> const breaks = crvDiscontinuities();
    if (breaks.count() == 0) return {1, _trim};
    _trim->discardPcur();

    // An arc of a periodic curve is cut out of it first. A whole turn is opened where it starts. That moves on to the
    // first break, unless it is a corner itself or a neighbour waits there.
    curve& shape = *_trim->cur()->getDef()->change_equation();
    Gk_Domain const domain = _trim->getDomain();
    // The same question comes twice, because a curve that is still periodic after limiting is
    // taken as a whole turn.
    if (shape.periodic()) shape.limit(Ko_Domain(domain));
    if (shape.periodic()) {
        bool const isFree = _trim->isAlone() && !hasCorner(shape, domain.low(), _cosTol);
        double const start = isFree ? breaks[0] : domain.low();
        std::unique_ptr<curve> const turnBefore(shape.split(start));
        // A domain of 0 to 6 with its first break at 2 becomes 2 to 8 on a free trim; that break
        // is now the low end, and cutAt passes over it.
        _trim->setDomain(Gk_Domain(start, start + domain.length(), Gk_Def::FuzzKnot));
    }
    return cutAt(breaks, _trim, [&](double t, Ko_JordonCntl& piece) {
        std::unique_ptr<curve> const before(shape.split(t));
        if (before) piece.setCur(Ko_CurveTag::of(make_curve(*before)));
        return before != nullptr;
    });
}

VORNDynamicArray<Ko_JordonCntlHandle> Ko_JordonDiscontinuity::splitNonG1PCrv() const {
    VORNDynamicArray<double> const breaks = pcrvDiscontinuities();
    if (breaks.count() == 0) return {1, _trim};
    // This comes before the option is asked, so a trim that has breaks but stays whole depends on
    // rebuildCurve for a new 3-D curve.
    _trim->discardCur();
    if (!optionValue(Ko_OptionDoc::SplitAtG1Disc)) return {1, _trim};

    PCURVE& entity = *_trim->pcur()->getDef();
    pcurve shape = entity.equation();
    if (bs2_curve_periodic(shape.cur())) {
        if (_trim->getDomain().isFinite()) shape.trim(Ko_Domain(_trim->getDomain()));
        shape.unshare();
        bs2_curve_set_open(shape.cur());
    }
    return cutAt(breaks, _trim, [&](double t, Ko_JordonCntl& piece) {
        std::unique_ptr<pcurve> const before(shape.split(t));
        if (!before || !before->cur()) return false;
        piece.setPcur(Ko_PCurveTag::of(new PCURVE(*before)));
        // shape is a copy of the equation, so the rest that split leaves in it has to go back into
        // the trim's entity after each cut.
        entity.set_def(shape);
        return true;
    });
}

VORNDynamicArray<double> Ko_JordonDiscontinuity::crvDiscontinuities() const {
    curve const* const shape = _trim->cur() ? _trim->cur()->getDef()->equation() : nullptr;
    if (!shape) return {};
    int count = 0;
    double const* const corners = shape->discontinuities(count, 1);
    std::vector<double> candidates(corners, corners + count);
    std::erase_if(candidates, [&](double t) { return !hasCorner(*shape, t, _cosTol); });
    return insideOf(_trim->getDomain(), shape->param_period(), std::move(candidates));
}

// Of the B-spline as the trim sees it: so no break has to be turned round for a reversed parameter curve.
VORNDynamicArray<double> Ko_JordonDiscontinuity::pcrvDiscontinuities() const {
    if (!_trim->pcur()) return {};
    pcurve const trace = _trim->pcur()->getDef()->equation();
    std::unique_ptr<bs2_curve_def> const shape = planeSplineOf(trace);
    if (!shape) return {};
    if (bs2_curve_degree(shape.get()) == 1) return pcrvDiscontinuitiesOld();

    std::vector<double> breaks = knotsWhere(*shape, [](int multiplicity, int degree, auto const& slopes) {
        // The angle isn't asked here: a knot counts if its multiplicity exceeds the degree or the
        // slopes differ in length, even on a straight run. Corners come from the list below, and
        // insideOf keeps a break that both find just once.
        return multiplicity > degree || !Gk_Func::equal(slopes.first.len(), slopes.second.len(), Gk_Def::FuzzPos);
    });
    std::unique_ptr<bs3_curve_def> const inSpace(bs3_curve_from_bs2(shape.get()));
    std::vector<double> const corners = bs3_curve_discontinuities(inSpace.get(), 1);
    breaks.insert(breaks.end(), corners.begin(), corners.end());
    return insideOf(_trim->getDomain(), trace.param_period(), std::move(breaks));
}

VORNDynamicArray<double> Ko_JordonDiscontinuity::pcrvDiscontinuitiesOld() const {
    if (!_trim->pcur()) return {};
    pcurve const trace = _trim->pcur()->getDef()->equation();
    std::unique_ptr<bs2_curve_def> const shape = planeSplineOf(trace);
    if (!shape) return {};
    std::vector<double> breaks = knotsWhere(*shape, [this](int multiplicity, int degree, auto const& slopes) {
        // For degree 3 a knot of multiplicity 3 counts even if the slopes agree. For degree 1 the
        // angle alone decides, so the vertices of a polygon that hardly turns there are passed
        // over.
        return (degree > 1 && multiplicity == degree) || turnsSharply(slopes.first, slopes.second, _cosTol);
    });
    return insideOf(_trim->getDomain(), trace.param_period(), std::move(breaks));
}
