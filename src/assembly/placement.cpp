/*
 * Turns a component's matrix, shift and scale into a kernel transformation, and applies such a
 * transformation to an entity or its copy. ko_placement gives up on what can't be inverted and
 * moves a uniform scale out of the matrix. ko_place then decides whether a body's geometry takes
 * the transformation on or the body keeps it.
 */
#include "assembly/placement.h"

#include <cmath>

#include "model/walks.h"
#include "platform/framework/assembly/assembly_exporter.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Relative to the size of the rows: a projection whose numbers were rounded has a tiny determinant, not none.
bool keepsShapes(QEBtransf const& transf) {
    return std::isfinite(transf.translation().len()) && std::isfinite(transf.scaling()) &&
           error_trap([&] { transf.inverse(); }).ok();
}

// Gaps grow with a body, but what counts as one point doesn't.
void tolerateGaps(BODY* body) {
    ENTITY_LIST bad, replacements;
    ENTITY* worst = nullptr;
    double error = 0.0;
    check_outcome(api_check_edge_errors(found(api_get_edges, body), bad, worst, error, QEBresabs, 0, replacements));
    check_outcome(
        api_check_vertex_errors(found(api_get_vertices, body), bad, worst, error, QEBresabs, 0, replacements));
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

    // A determinant of 8 means that lengths double: the matrix is divided by 2 and scale
    // multiplied by 2.
    double const volume = std::fabs(matrix.determinant());
    if (std::fabs(volume - 1.0) >= 1e-14) { // else it is rounding: who only turns is no larger by that
        // The root takes the sign of scale, so scale comes out positive: -1 with a determinant of
        // 8 gives -2, and scale becomes 2.
        double const inside = std::copysign(std::cbrt(volume), scale);
        matrix *= 1.0 / inside;
        scale *= inside;
    }
    // Both tests look at the matrix after the division, which may have flipped the sign of its
    // determinant.
    return QEBtransf(matrix, shift, scale, !matrix.is_identity(), matrix.determinant() < 0.0, false);
}

ENTITY* ko_place(ENTITY* entity, QEBtransf const& where, bool copy, bool movesOn) {
    ENTITY* placed = entity;
    if (copy) check_outcome(api_copy_entity(entity, placed));
    check_outcome(api_apply_transf(placed, where));
    if (movesOn || !is_BODY(placed)) return placed;
    auto* const body = static_cast<BODY*>(placed);
    QEBtransf const whole = get_owner_transf(body);
    if (!whole.is_similarity()) return placed;
    api_flatten_body(body);
    // Only growth widens gaps, so a body that kept its size or shrank needs no check.
    if (whole.factor() > 1.0 + QEBresnor) tolerateGaps(body);
    return placed;
}
