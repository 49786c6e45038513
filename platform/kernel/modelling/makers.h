#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

outcome api_make_edge_from_curve(curve const*, EDGE*& out, TolmOptions const* = nullptr);
outcome api_make_ewire (int n, EDGE* edges[], BODY*& out, TolmOptions const* = nullptr);
outcome api_make_ewires(int n, EDGE* edges[], int& count, BODY**& bodies, TolmOptions const* = nullptr);
outcome api_mk_by_faces(BODY* add_to, int n, FACE* faces[], BODY*& out, TolmOptions const* = nullptr);
outcome api_face_plane (QEBposition const& centre, double width, double height, QEBunit_vector const* normal, FACE*& out, TolmOptions const* = nullptr);
FACE*   make_face_spline(surface const&, optional_ref<curve const> = NULL_REF, optional_ref<curve const> = NULL_REF,
                         optional_ref<curve const> = NULL_REF, optional_ref<curve const> = NULL_REF,
                         optional_ref<QEBpar_box const> = NULL_REF);

#pragma GCC visibility pop
