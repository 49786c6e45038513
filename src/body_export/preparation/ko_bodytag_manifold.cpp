// Bodies in which faces meet as in no solid: told, and taken apart.

#include "model/ko_bodytag.h"

#include <memory>

#include "cleanup/scribe_edges.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "model/groups.h"
#include "model/ko_facetag.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/separation.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using EntityLists = std::unique_ptr<ENTITY_LIST[]>;

// The list is null when the classification failed, and that counts as having no entities.
bool hasEntities(EntityLists const& lists) { return lists && lists[0].count() > 0; }

// One body a lump, but wires stay together. The body is left empty.
VORNDynamicArray<Ko_BodyTag*> takeApart(BODY* body) {
    check_outcome(api_flatten_body(body));
    BODY* parts[4] = {};
    unstitch_nm_options options;
    options.set_unstitch_nm_option(unstitch_all);
    check_outcome(api_unstitch_nonmani(body, parts[0], parts[1], parts[2], parts[3], &options));
    VORNDynamicArray<Ko_BodyTag*> pieces;
    // The first three parts are separated into lumps, and each lump becomes a piece. The fourth is
    // added whole, so its wires share one piece.
    for (BODY* const part : {parts[0], parts[1], parts[2]})
        if (part)
            for (Ko_BodyTag* const piece : ko_separate_lumps(part)) pieces.add(piece);
    if (parts[3]) pieces.add(Ko_BodyTag::of(parts[3]));
    return pieces;
}

// Runs in a block of its own whose outcome is dropped: a body that can't be cleaned is kept as it
// is and doesn't undo the work around it.
void clean(Ko_BodyTag* body) {
    api_block([&] { api_clean_body(body->getDef()); });
}

} // namespace

void Ko_BodyTag::removeScribes(bool wholeBody) { Ko_ScribeRem(this).removeScribes(wholeBody); }

int Ko_BodyTag::isNonManifold() const {
    ENTITY_LIST *made[4] = {}, unread[2]; // none are made when it fails: then the body stays in one piece
    EntityLists lists[4];
    error_trap([&] { api_manifold_class(getDef(), made[0], made[1], unread[0], unread[1], made[2], made[3]); },
               trap_end::raise_again,
               [&] {
                   // The arrays pass to owners here, so each return below frees them.
                   for (int i = 0; i < 4; ++i) lists[i].reset(made[i]);
               });
    bool const hasBadVertices = hasEntities(lists[3]);
    // Entries in the third list mean bad edges, entries in the fourth bad vertices. With both
    // filled the answer is NonManifoldBoth, with only the third NonManifoldEdges.
    if (hasEntities(lists[2])) return hasBadVertices ? NonManifoldBoth : NonManifoldEdges;
    return hasBadVertices ? NonManifoldVertices : Manifold;
}

// Only a closed shell separates an inside from an outside, which a single-sided face needs. Faces
// of open shells stay as they are, as do those whose cont() isn't zero.
void Ko_BodyTag::makeSingleSided() {
    for (LUMP* const lump : detail::chain(getDef()->lump()))
        for (SHELL* const shell : detail::chain(lump->shell())) {
            if (!shell->is_closed()) continue;
            for (FACE* const face : detail::chain(shell->face()))
                if (!face->cont()) Ko_FaceTag::of(face)->makeSingleSided();
        }
}

// On success the caller gets new bodies and this one is untouched, since a copy was taken apart.
// On failure the only element is this body itself, so a caller must compare before it disposes of
// anything.
VORNDynamicArray<Ko_BodyTag*> Ko_BodyTag::unstitchNonManifold() {
    VORNDynamicArray<Ko_BodyTag*> pieces;
    outcome const unstitched = api_block(
        [&] {
            all_or_nothing([&] {
                BODY* const copy = copyInItsGroups(getDef());
                pieces = takeApart(copy);
                copy->lose();
                for (Ko_BodyTag* const piece : pieces) {
                    // A piece that is still non-manifold keeps its faces double-sided, but is
                    // cleaned like the others.
                    if (piece->isNonManifold() == Manifold) piece->makeSingleSided();
                    clean(piece);
                }
            });
        },
        block_kind::logged);
    if (unstitched.ok()) return pieces;
    clean(this);
    // After a failure the array filled above may name bodies that were rolled back, so a new one
    // is returned.
    return VORNDynamicArray<Ko_BodyTag*>(1, this);
}
