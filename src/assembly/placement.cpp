#include "assembly/placement.h"

#include <cmath>

#include "platform/framework/assembly/assembly_exporter.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Relative to the size of the rows: a projection whose numbers were rounded has a tiny determinant, not none.
bool keepsShapes(QEBtransf const& transf) {
    return std::isfinite(transf.translation().len()) && std::isfinite(transf.scaling()) &&
           error_trap([&] { transf.inverse(); }).ok();
}

} // namespace

std::optional<QEBtransf> ko_placement(VORNAssemblyComponentTransform const& component, double unitFactor) {
    double m[12] = {}, scale = 0.0;
    component.Get(m);
    component.GetScale(scale);
    QEBmatrix matrix(m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8]);
    QEBvector const shift = QEBvector(m[9], m[10], m[11]) * unitFactor;
    QEBtransf const told(matrix, shift, scale, 0, 0, 0);
    if (!keepsShapes(told)) return std::nullopt;
    matrix = detail::without_rounding(told).affine();

    double const volume = std::fabs(matrix.determinant());
    if (std::fabs(volume - 1.0) >= 1e-14) { // else it is rounding: the matrix stays as it was given
        double const inside = std::copysign(std::cbrt(volume), scale);
        matrix *= 1.0 / inside;
        scale *= inside;
    }
    return QEBtransf(matrix, shift, scale, !matrix.is_identity(), matrix.determinant() < 0.0, false);
}

ENTITY* ko_place(ENTITY* entity, QEBtransf const& where, bool copy, bool movesOn) {
    ENTITY* placed = entity;
    if (copy) check_outcome(api_copy_entity(entity, placed));
    check_outcome(api_apply_transf(placed, where));
    if (!movesOn && is_BODY(placed) && get_owner_transf(placed).is_similarity())
        api_flatten_body(static_cast<BODY*>(placed));
    return placed;
}
