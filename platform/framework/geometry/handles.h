/*
 * Names the geometry classes without defining them and gives each a handle alias, so that headers
 * can pass handles around and even refer to each other's classes. Code that creates an object or
 * calls through a handle needs the full class.
 */
#pragma once

#include "platform/framework/base/reference.h"
#include "platform/framework/base/points.h"

#pragma GCC visibility push(default)

class VORNBaseCurve3D;  class VORNBaseCurve2D;  class Gk_BaseSurface3;
class VORNCurve3D;      class VORNCurve2D;      class Gk_Surface3;
class Gk_SurfApproxInfo;

using VORNBaseCurve3DHandle   = VORNHandleOf<VORNBaseCurve3D>;
using VORNBaseCurve2DHandle   = VORNHandleOf<VORNBaseCurve2D>;
using Gk_BaseSurface3Handle   = VORNHandleOf<Gk_BaseSurface3>;
using VORNCurve3DHandle       = VORNHandleOf<VORNCurve3D>;
using VORNCurve2DHandle       = VORNHandleOf<VORNCurve2D>;
using Gk_Surface3Handle       = VORNHandleOf<Gk_Surface3>;
using VORNPoint3DHandle       = VORNHandleOf<VORNPoint3D>;
using Gk_SurfApproxInfoHandle = VORNHandleOf<Gk_SurfApproxInfo>;

#pragma GCC visibility pop
