// Surfaces that a target format takes badly or not at all

#include "body_export/preparation/VORNPreprocessTolmutils.h"
#include "body_export/preparation/ko_surfaceexchange.h"
#include "foundation/conversions.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "model/ko_surfacetag.h"
#include "model/spline_knots.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/modelling/geometry_exchange.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"

int VORNPreprocessTolmUtils::GetUniqueKnotsU(bs3_surf_def* const& shape) {
    return knotsOf(shape->get_sur()->u).count();
}
int VORNPreprocessTolmUtils::GetUniqueKnotsV(bs3_surf_def* const& shape) {
    return knotsOf(shape->get_sur()->v).count();
}

// A spline whose parameter range is shorter than 0.001 but holds more than 25 knots is stretched,
// in the crowded direction alone. The other direction keeps its parameters.
void VORNPreprocessTolmUtils::ReparametrizeBadFaces(Ko_BodyTag* body) {
    // A range of length zero is not crowded. With a length of 0.0005, 26 knots are enough and 25
    // are not.
    auto const isCrowded = [](QEBinterval const& range, int knots) {
        return range.length() > 0.0 && range.length() < 0.001 && knots > 25;
    };
    ko_change_faces(body->getDef(), [&](FACE* face) {
        if (!is_spline_face(face)) return;
        spline shape(static_cast<spline const&>(*detail::surface_of(face)));
        bs3_surf_def* const net = shape.sur();
        if (!net || !net->get_sur()) return;
        int const inU = GetUniqueKnotsU(net), inV = GetUniqueKnotsV(net);
        bool const inUTight = isCrowded(shape.param_range_u(), inU), inVTight = isCrowded(shape.param_range_v(), inV);
        if (!inUTight && !inVTight) return;
        // With 30 knots the range becomes 0 to 29, so the spans between them are 1 long on
        // average.
        if (inUTight) shape.reparam_u(0.0, inU - 1.0);
        if (inVTight) shape.reparam_v(0.0, inV - 1.0);
        // The old pcurves were drawn in the former range, so the stretched surface goes in as an
        // exchange and not by set_geometry.
        detail::exchange_surface(face, shape);
        ko_settle_edges(face);
    });
}

namespace {

// A spline's approximation has its parameters. A blend's pcurves don't fit even that.
bool keepsPcurves(surface const& shape) {
    if (!is_spline(&shape)) return false;
    auto const& own = static_cast<spline const&>(shape);
    // An undefined spline has no definition whose type could be asked, so that test comes first.
    return own.undefined() || own.def().type() != rb_blend_spl_sur::id();
}

} // namespace

void VORNPreprocessTolmUtils::SplineConvertVantriUnsupportedSurfaces(Ko_BodyTag* body) {
    if (!body) return;
    // Used twice: to pick the faces, and afterwards to count those still unsupported, because
    // ko_change_faces passes over a failure in silence.
    auto const isUnsupported = [](FACE* face) {
        return Ko_SurfaceTag::of(face->geometry())->typeId() == Gk_SurfaceType3::Other;
    };
    ko_change_faces(body->getDef(), [&](FACE* face) {
        if (!isUnsupported(face)) return;
        Ko_SurfaceTag* const view = Ko_SurfaceTag::of(face->geometry());
        surface const& old = *detail::surface_of(face);
        // ko_spline_like takes the net over and raises if there is none, which leaves this face
        // with its old surface.
        spline const now = ko_spline_like(old, view->bspline_bs3(Ko_FaceTag::of(face)->getSpan()));
        // The old surface is asked about its pcurves before either branch replaces it, and must
        // not be read afterwards.
        keepsPcurves(old) ? face->set_geometry(make_surface(now)) : detail::exchange_surface(face, now);
        ko_settle_edges(face);
    });
    ko_warn_of_kept(body->getDef(), isUnsupported);
}
