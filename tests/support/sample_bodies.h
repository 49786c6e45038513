#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// Small sound models, a line each, for the tests of every area. Nobody need free them: what a test made goes when it ends.

// Each index list is a face seen from outside, counter-clockwise. Equal index pairs share an edge, so two boxes that
// touch are one table. A block lists its bottom first, its top second.
BODY* make_polyhedron(std::vector<QEBposition> const& points, std::vector<std::vector<int>> const& faces);
BODY* make_block   (QEBposition const& low, QEBposition const& high);
BODY* make_cube    ();                                               // the block from the origin to (1, 1, 1)
BODY* make_drilled_block(QEBposition const& low, QEBposition const& high, double radius);    // a round hole from top to bottom
BODY* make_touching_blocks();                                        // two unit cubes that share one edge
BODY* make_grid    (int faces);                                      // a corrugated sheet of so many square faces, in linear time

// One seam and two discs; a top radius of 0 gives a cone with its apex as a vertex, equal radii give a cylinder.
BODY* make_frustum (QEBposition const& base, QEBvector const& axis, double base_radius, double top_radius);
BODY* make_sphere  (QEBposition const& centre, double radius);      // one seam from pole to pole
BODY* make_torus   (QEBposition const& centre, QEBunit_vector const& axis, double major, double minor);  // two seams, one vertex

BODY* make_sheet   (surface const&, QEBpar_box const&);              // one double-sided face
BODY* make_patch   ();                                               // a wavy B-spline, 10 x 10
BODY* make_ring    ();                                               // a closed solid of one B-spline, periodic both ways
BODY* make_swept   ();                                               // these three keep their construction
BODY* make_spun    ();
BODY* make_offset  ();

BODY* make_wire    (std::vector<QEBposition> const& points, std::vector<std::pair<int, int>> const& lines);
BODY* make_point   (QEBposition const& point);                       // a wire of one edge without a curve
BODY* make_tolerant_block();                                         // one edge and its ends lie 0.0002 off their faces

struct sample_body { char const* name; BODY* (*make)(); };
std::vector<sample_body> const& sample_bodies();                     // one of each kind, for tests that hold for all

// For models that a test puts together or takes apart.
VERTEX*     vertex_at   (QEBposition const& point);
EDGE*       line_between(VERTEX* from, VERTEX* to);
FACE*       first_face  (BODY* body);                                // the bottom of a block
FACE*       loose_face  ();                                          // of no body
ENTITY_LIST list_of     (std::initializer_list<ENTITY*> entities);
std::vector<ENTITY*> entries_of(ENTITY_LIST const& list);            // gaps left out
std::string text_of     (ENTITY* entity);                            // its model file, to compare before and after

// What a model may carry beside its shape; what is not given is left out.
struct decoration {
    int                      layer = -1;
    char const*              selection_set = nullptr;
    char const*              name = nullptr;
    std::optional<rgb_color> colour{};
};
std::vector<QEBGROUP*> decorate(std::vector<ENTITY*> const& entities, decoration const&);    // the groups made: layer, selection set
ENTITY_LIST decorated_samples();                                     // the sample bodies, each with its name, a colour and a layer

#pragma GCC visibility pop
