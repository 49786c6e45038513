// When a vertex becomes tolerant, and how far its tolerance reaches.

#include <algorithm>

#include "model/ko_facetag.h"
#include "model/ko_vertextag.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Both identifiers are of the B-rep vertex type; only the class name tells the plain vertex from
// the tolerant one.
void report(VERTEX* replaced, ENTITY* replacement) {
    auto const identify = [](ENTITY* entity, char const* className) {
        return VORNIdentifier(entity, VORNBRepExporter::VORNBRepTypeVertex, nullptr, className, {});
    };
    VORNEndTranslateEntityEvent::Fire(VORN_S_OK, identify(replaced, "VERTEX"), identify(replacement, "TVERTEX"));
}

} // namespace

bool Ko_VertexTag::setTolerance(bool newer) { return newer ? setTolerance_New() : setTolerance_Old(); }

// True means that the vertex is tolerant on return, whether it was so before or has just been
// replaced. The kernel's check picks the replacement; if it yields none, the distance to the faces
// decides.
bool Ko_VertexTag::setTolerance_New() {
    VERTEX* const vertex = getDef();
    if (is_TVERTEX(vertex)) return true;
    ENTITY_LIST asked, bad, replacements;
    asked.add(vertex);
    ENTITY* worst = nullptr;
    double error = 0.0;
    // The result of the block is not read here: the list of replacements alone decides what
    // follows.
    api_block([&] { check_outcome(api_check_vertex_errors(asked, bad, worst, error, QEBresabs, 0, replacements)); });
    if (replacements.count() == 0) return setTolerance_Old(); // it meets its edges; its faces are another matter
    report(vertex, replacements[0]);
    return true;
}

bool Ko_VertexTag::setTolerance_Old() {
    VERTEX* const vertex = getDef();
    if (is_TVERTEX(vertex)) return true;
    VORNPoint3D const point = getPoint();
    VORNDynamicArray<Ko_FaceTag*> const faces = getFaces();
    // One face farther off than QEBresabs is enough. A distance of exactly QEBresabs still passes,
    // and a vertex without faces stays plain.
    if (std::none_of(faces.begin(), faces.end(),
                     [&](Ko_FaceTag const* face) { return face->getDistance(point) > QEBresabs; }))
        return false;
    TVERTEX* replacement = nullptr;
    // A failed replacement returns before the report, so no event announces it.
    if (!api_block([&] { check_outcome(api_replace_vertex_with_tvertex(vertex, replacement)); }).ok()) return false;
    report(vertex, replacement);
    return true;
}
