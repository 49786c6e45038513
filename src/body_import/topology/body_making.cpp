#include "body_import/topology/body_making.h"

#include <vector>

#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "model/ko_vertextag.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/separation.h"
#include "platform/kernel/runtime/blocks.h"

Ko_BodyCntl::Ko_BodyCntl() : cocoon_(new Ko_CocoonTag) {}
Ko_BodyCntl::Ko_BodyCntl(Ko_CocoonTagHandle& cocoon) : cocoon_(cocoon) {}

namespace {

// The faces on the other sides of a face's edges, in the order of its boundary.
std::vector<FACE*> neighboursOf(FACE const* face) {
    std::vector<FACE*> neighbours;
    for (LOOP const* const loop : detail::chain(face->loop()))
        for (COEDGE* const coedge : detail::ring(loop))
            for (COEDGE* partner = coedge->partner(); partner && partner != coedge; partner = partner->partner())
                if (partner->loop() && partner->loop()->face()) neighbours.push_back(partner->loop()->face());
    return neighbours;
}

// The seed and all that hangs together with it, each face followed by what is first reached through it.
std::vector<FACE*> connectedFaces(FACE* seed, SHELL* shell) {
    struct Step {
        std::vector<FACE*> neighbours;
        std::size_t next = 0;
    };
    std::vector<FACE*> faces{seed};
    std::vector<Step> way{{neighboursOf(seed)}}; // a shell may have more faces than the stack has room for calls
    seed->set_shell(shell);
    while (!way.empty()) {
        Step& at = way.back();
        if (at.next == at.neighbours.size()) {
            way.pop_back();
            continue;
        }
        FACE* const face = at.neighbours[at.next++];
        if (face->shell()) continue;
        face->set_shell(shell);
        faces.push_back(face);
        way.push_back({neighboursOf(face)});
    }
    return faces;
}

// Null: none of the faces is free.
BODY* makeBody(VORNDynamicArray<Ko_FaceTag*> const& faces) {
    std::vector<SHELL*> shells;
    for (Ko_FaceTag* const view : faces) {
        if (!view || view->getDef()->shell()) continue;
        SHELL* const shell = new SHELL;
        detail::set_parts(shell, connectedFaces(view->getDef(), shell));
        shells.push_back(shell);
    }
    if (shells.empty()) return nullptr;

    BODY* const body = new BODY;
    LUMP* const lump = new LUMP;
    detail::set_parts(lump, shells);
    detail::set_parts(body, {lump});
    return body;
}

} // namespace

void Ko_BodyCntl::createFromFaceData(VORNDynamicArray<Ko_FaceTag*> const& faces, bool separate) {
    BODY* body = nullptr;
    all_or_nothing([&] { // a shell without a body, or a body that nobody lists, would keep its faces for ever
        body = makeBody(faces);
        if (body) cocoon_->setBodyVector(VORNDynamicArray<Ko_BodyTag*>(1, Ko_BodyTag::of(body)));
    });
    if (!body || !separate) return;
    api_block(
        [&] {
            separate_body_shells(body);
            separate_body_lumps(body);
        },
        block_kind::logged);
}

void Ko_BodyCntl::minimizeVertexReferals(Ko_VertexTag* vertex) {
    if (vertex) vertex->minimizeReferals();
}
