/*
 * Constructs the definitions that rest on other geometry: spun, swept and offset surfaces. Each
 * takes its profile or reference either already wrapped or as a base object, and the second form
 * wraps the base and delegates to the first. The wrapper is held by a handle, which also decides
 * whether the definition counts as defined.
 */
#include "platform/framework/geometry/surface_definitions.h"

#include "platform/framework/geometry/curves.h"
#include "platform/framework/geometry/surfaces.h"

Gk_SpunSurface3Def::Gk_SpunSurface3Def(VORNCurve3DHandle const& profile, VORNPoint3D const& axisPoint,
                                       VORNPoint3D const& axisDirection, VORNPoint3D const& third,
                                       Gk_Domain const& domain)
    : profile_(profile), axisPoint_(axisPoint), axisDirection_(axisDirection), third_(third), domain_(domain) {}

Gk_SpunSurface3Def::Gk_SpunSurface3Def(VORNBaseCurve3DHandle const& profile, VORNPoint3D const& axisPoint,
                                       VORNPoint3D const& axisDirection, VORNPoint3D const& third,
                                       Gk_Domain const& domain)
    : Gk_SpunSurface3Def(VORNCurve3D::Create(profile), axisPoint, axisDirection, third, domain) {}

Gk_SweptSurface3Def::Gk_SweptSurface3Def(VORNCurve3DHandle const& profile, VORNPoint3D const& vector)
    : profile_(profile), vector_(vector) {}

Gk_SweptSurface3Def::Gk_SweptSurface3Def(VORNBaseCurve3DHandle const& profile, VORNPoint3D const& vector)
    : Gk_SweptSurface3Def(VORNCurve3D::Create(profile), vector) {}

Gk_OffsetSurface3Def::Gk_OffsetSurface3Def(Gk_Surface3Handle const& reference, double distance)
    : reference_(reference), distance_(distance) {}

// With the sense true, the distance counts along the base's own normal. An empty base makes Create
// return an empty handle, so the definition is then undefined whatever its distance.
Gk_OffsetSurface3Def::Gk_OffsetSurface3Def(Gk_BaseSurface3Handle const& reference, double distance)
    : Gk_OffsetSurface3Def(Gk_Surface3::Create(reference, true, Gk_BiLinMap()), distance) {}
