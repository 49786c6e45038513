// What the pipelines ask of a body as a whole, and how they take it apart.

#include <algorithm>
#include <vector>

#include "healing/pipelines/VORNkorepairutils.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "healing/pipelines/ko_repairwalk.h"
#include "model/ko_bodytag.h"
#include "model/named_attributes.h"
#include "model/walks.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/box_tree.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/separation.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

bool VORNKoRepairUtils::isEmpty(BODY* body) {
    LUMP const* const lump = body ? body->lump() : nullptr;
    SHELL const* const shell = lump ? lump->shell() : nullptr;
    return !shell || (!shell->face() && !shell->wire());
}

// A wire beside a solid doesn't open it.
bool VORNKoRepairUtils::isOpenBody(BODY* body) {
    if (!body) return false;
    bool const isWire = is_wire_body(body);
    for (LUMP const* const lump : linked(body->lump()))
        for (SHELL const* const shell : linked(lump->shell()))
            if (!shell->is_closed() && (isWire || shell->face() || !shell->wire())) return true;
    return false;
}

void VORNKoRepairUtils::makeDoubleSided(FACE* face) {
    if (!face) return;
    face->set_sides(1);
    face->set_cont(0);
}

void VORNKoRepairUtils::makeDoubleSided(BODY* body) {
    api_block([&] {
        for (FACE* const face : found<FACE>(body)) makeDoubleSided(face);
    });
}

// Parts that touch

namespace {

// The vertices of a body's shells or lumps, and which part each belongs to.
class PartVertices {
public:
    explicit PartVertices(ENTITY_LIST const& parts) {
        for (ENTITY* const part : parts)
            for (VERTEX* const vertex : found<VERTEX>(part)) add(vertex, part);
    }

    // Whether vertices of two parts lie within each other's reach. One vertex that both parts use is no such case.
    bool doTouch() const {
        std::vector<QEBbox> boxes;
        for (Place const& place : places_) boxes.push_back(enlarge_box(QEBbox(place.point), place.reach));
        detail::box_tree const near(std::move(boxes));
        return std::ranges::any_of(places_, [&](Place const& place) {
            bool touches = false;
            near.visit([&](QEBbox const& box) { return box >> place.point; },
                       [&](std::size_t other) { touches |= meets(place, places_[other]); });
            return touches;
        });
    }

private:
    struct Place {
        QEBposition point;
        double reach;
        ENTITY* part; // null: more than one
    };

    void add(VERTEX* vertex, ENTITY* part) {
        if (!vertex->geometry()) return;
        int const place = vertices_.add(vertex);
        if (place < static_cast<int>(places_.size()))
            places_[place].part = nullptr;
        else
            places_.push_back({vertex->geometry()->coords(), std::max(QEBresabs, vertex->tolerance()), part});
    }

    // Strictly within the other's reach, rounding aside. Its own reach counts when it is the other's turn.
    static bool meets(Place const& one, Place const& other) {
        return &one != &other && (one.part != other.part || !one.part) &&
               one.point.distance_to_point(other.point) < other.reach - QEBresmch;
    }

    ENTITY_LIST vertices_;
    std::vector<Place> places_; // of each of them
};

} // namespace

bool VORNKoRepairUtils::HasOTVAcrossComponents(BODY* body, int component) {
    ENTITY_LIST parts;
    if (component == Shells) api_get_shells(body, parts);
    if (component == Lumps) api_get_lumps(body, parts);
    return parts.count() > 1 && PartVertices(parts).doTouch();
}

namespace {

BODY* bodyOf(std::vector<SHELL*> const& shells, BODY* source) {
    BODY* const body = new BODY(new LUMP); // the model's
    detail::set_parts(body->lump(), shells);
    body->set_transform(detail::copied_transform(source));
    copy_attrib(source, body); // it joins the source's groups thereby
    return body;
}

} // namespace

// A void stays with the shell round it, also where the two touch.
void VORNKoRepairUtils::ko_separate_shells(ENTITY_LIST& bodies, ENTITY_LIST& newBodies) {
    for (ENTITY* const entity : bodies) {
        if (!is_BODY(entity)) continue;
        auto* const body = static_cast<BODY*>(entity);
        if (!HasOTVAcrossComponents(body, Shells)) continue;
        SHELL* const first = body->lump()->shell();
        auto const solids = detail::solids_among(detail::chain(first));
        if (solids.size() < 2) continue;
        for (std::vector<SHELL*> const& shells : solids)
            if (std::ranges::find(shells, first) != shells.end())
                detail::set_parts(body->lump(), shells);
            else
                newBodies.add(bodyOf(shells, body));
    }
}

namespace {

// Holds the pieces of one body together, for those who look for the whole. Null: the kernel failed.
QEBGROUP* makeGroupOfPieces() {
    QEBGROUP* group = nullptr;
    outcome const made = api_block([&] {
        all_or_nothing([&] {
            group = new QEBGROUP; // the model's
            group->set_collection_empty_behavior(1);
            new ATTRIB_GEN_INTEGER(group, Ko_AttribName::SeparatedBodies, 1, 2, 1, 1, 2);
        });
    });
    return made.ok() ? group : nullptr;
}

} // namespace

void VORNKoRepairUtils::SeparateLumpsIfOTV(ENTITY_LIST& bodies) {
    int const given = bodies.count(); // the pieces are added behind these
    for (int i = 0; i < given; ++i) {
        if (!is_BODY(bodies[i])) continue;
        auto* const body = static_cast<BODY*>(bodies[i]);
        if (!HasOTVAcrossComponents(body, Lumps)) continue;
        VORNDynamicArray<Ko_BodyTag*> const pieces = ko_separate_lumps(body);
        if (pieces.count() < 2) continue;

        QEBGROUP* const group = makeGroupOfPieces();
        for (Ko_BodyTag* const piece : pieces) {
            Gk_ErrMgr::checkAbort();
            bodies.add(piece->getDef()); // the first one stands there already
            if (group) api_ct_add_to_group(piece->getDef(), group);
        }
    }
}

bool VORNKoRepairUtils::SeparateShellsAndLumps(Ko_BodyTag*& body) {
    if (!body) return false;
    if (body->isWireBody()) return true;
    outcome const separated = api_block([&] {
        all_or_nothing([&] {
            separate_body_shells(body->getDef());
            separate_body_lumps(body->getDef());
        });
    });
    return separated.ok();
}

void VORNKoRepairUtils::fixOTVRelatedToShell(Ko_CocoonTag* container) {
    Ko_RepairWalk::forEachBody(container, [](Ko_RepairWalk& visit) {
        ENTITY_LIST bodies, newBodies;
        if (visit.body()) bodies.add(visit.body()->getEntity());
        ko_separate_shells(bodies, newBodies);
        visit.join(listOf<Ko_BodyTag>(newBodies));
    });
}
