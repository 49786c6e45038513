#include "model/nonrational_curves.h"

#include <array>
#include <memory>

#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/interpolator.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Fits a B-spline without weights to a curve.
class Ko_InterpNonRational : public curve_interp {
public:
    Ko_InterpNonRational(curve const& source, QEBinterval const& range, double tol)
        : curve_interp(0, nullptr, nullptr, tol), source_(source) {
        int const samples = static_cast<int>(parameters_.size());
        for (int i = 0; i < samples; ++i) {
            parameters_[i] = range.interpolate(i / (samples - 1.0));
            // The range may end at a corner: what the curve does beyond it does not count.
            int const side = i == 0 ? 0 : 1;
            QEBvector* slope[] = {&slopes_[i]};
            source.evaluate(parameters_[i], positions_[i], slope, 1, side);
        }
        count = samples;
        params = parameters_.data();
        points = positions_.data();
        derivs = slopes_.data();
        breaks = detail::breaks_of(source, range.low(), range.high());
    }

    // The source's own point at that parameter, not the nearest one: parameter curves are read at equal parameters.
    void true_point(double, point_data& record) const override {
        QEBvector slope;
        source_.eval(record.param, record.data.pos, slope);
        record.data.dir = normalise(slope);
        record.data.size = 1.0;
    }

private:
    curve const& source_;
    std::array<double, 10> parameters_;
    std::array<QEBposition, 10> positions_;
    std::array<QEBvector, 10> slopes_;
};

bool isRational(bs3_curve_def const& spline) {
    bs_curve_data const* const data = spline.get_cur();
    for (int i = 0; data && i < data->count(); ++i)
        if (!Gk_Func::equal(data->weight(i), 1.0, Gk_Def::FuzzReal)) return true;
    return false;
}

// An exact spline is cut as it is. So is one that is looser than asked for: a new fit could not bring it closer to the
// curve that it stands for.
bool keepsItsSpline(intcurve const& shape, double tol) {
    bool const exact = Gk_Func::equal(shape.fitol(), 0.0, Gk_Def::FuzzReal);
    bool const close = Gk_Func::lesseq(shape.fitol(), tol, Gk_Def::FuzzReal);
    return (exact || !close) && shape.cur() && !isRational(*shape.cur());
}

} // namespace

bs3_curve_def* ko_make_curve_nonrational(curve const& crv, QEBinterval const& range, double tol) {
    double const low = range.low(), high = range.high();
    if (is_straight(&crv)) return bs3_curve_make_str(static_cast<straight const&>(crv), low, high, tol);
    if (is_intcurve(&crv) && keepsItsSpline(static_cast<intcurve const&>(crv), tol))
        return bs3_curve_make_cur(crv, low, high, QEBresabs);

    std::unique_ptr<bs3_curve_def> fitted; // an interruption leaves the trap as an exception
    error_trap([&] {
        Ko_InterpNonRational interpolator(crv, range, tol);
        interpolator.fit();
        fitted.reset(interpolator.obj_bs());
    });
    return fitted.release();
}
