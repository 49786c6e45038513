/*
 * Finds out which way faces ought to look, and turns those that look the wrong way. For single
 * faces it compares the senses of the two coedges at a shared edge, which ko_other_side pairs up.
 * For a whole lump it sorts the faces into connected pieces, shoots rays to learn which piece lies
 * in which and which way each looks, and reverses the wrong ones. A piece keeps what its rays
 * told, so all questions have to be asked before a face is turned.
 */
#include "cleanup/loops/ko_neighbours.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "cleanup/loops/ko_settlesenses.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/containment.h"
#include "platform/kernel/modelling/disjoint_sets.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/modelling/volumes.h"
#include "platform/kernel/runtime/blocks.h"

// The partners must point at each other, so an edge with three coedges gives null, as does one
// whose coedge is its own partner. The loop is checked here because callers use it at once.
COEDGE* ko_other_side(COEDGE const* coedge) {
    COEDGE* const other = coedge->partner();
    return other && other != coedge && other->partner() == coedge && other->loop() ? other : nullptr;
}

int ko_fit(LOOP const* loop) {
    int fit = 0;
    // Edges where the face meets itself, such as seams, say nothing of its neighbours and are left
    // out. Three edges that run against the neighbours and one that runs with them make 2.
    for (COEDGE const* const coedge : detail::on_ring(loop))
        if (COEDGE const* const other = ko_other_side(coedge); other && other->loop()->face() != loop->face())
            fit += other->sense() == coedge->sense() ? -1 : 1;
    return fit;
}

int ko_goes_on(COEDGE const* coedge) {
    COEDGE const* const other = ko_other_side(coedge);
    FACE const *const face = coedge->loop()->face(), *const beside = other ? other->loop()->face() : face;
    // Without a neighbour, beside is the face itself, so this one test covers both that and a
    // seam.
    if (beside == face || !detail::surface_of(face) || !detail::surface_of(beside) || !detail::shape_of(coedge->edge()))
        return 0;
    QEBposition const middle = coedge->edge()->middle_position();
    double const turn =
        dot(detail::surface_of(face)->unit_normal(middle), detail::surface_of(beside)->unit_normal(middle));
    // The surfaces count as smooth here within about 8 degrees.
    if (std::abs(turn) <= 0.99) return 0;
    // These are normals of the surfaces, not of the faces. If they are opposite and the senses
    // differ, both turns cancel out and the answer is 1; if they are opposite and the senses are
    // equal, it is -1.
    return (turn < 0.0) == (face->sense() != beside->sense()) ? 1 : -1;
}

bool ko_is_folded(FACE const* face) {
    return std::ranges::any_of(detail::chain(face->loop()), [](LOOP const* loop) {
        return std::ranges::any_of(detail::ring(loop), [](COEDGE const* side) { return ko_goes_on(side) < 0; });
    });
}

bool ko_turn_by_neighbours(FACE* face) {
    std::vector<LOOP*> const loops = detail::chain(face->loop());
    // A loop with as many edges for its sense as against it counts as 0, too. True only says that
    // some neighbour had an opinion, not that the face was turned.
    if (std::ranges::all_of(loops, [](LOOP const* loop) { return ko_fit(loop) == 0; })) return false;
    ENTITY_LIST alone;
    alone.add(face);
    all_or_nothing([&] { ko_settle_senses(alone); });
    return true;
}

int ko_side_of_seam(ps_polygon const& polygon) {
    QEBpar_vec const periods = polygon.periods();
    // Only a loop whose box spans a full period has a seam to lie beside. With a period of 6.28,
    // one that reaches from 0 to 3 gives 0, whatever the sign of its area.
    bool const isRound = detail::covers_turn(polygon.box().u_range(), periods.du) ||
                         detail::covers_turn(polygon.box().v_range(), periods.dv);
    double const area = isRound ? polygon.signed_area() : 0.0; // none has one that goes round
    return area < 0.0 ? -1 : area > 0.0;
}

bool ko_is_bound(FACE* face) {
    if (!detail::loop_check(face).is_sound) return false;
    surface const* const ground = detail::surface_of(face);
    // Elsewhere sound loops are enough, since a seam matters only on a surface that closes all
    // round.
    if (!ground || !detail::is_whole(*ground)) return true;
    return std::ranges::none_of(detail::chain(face->loop()),
                                [](LOOP* loop) { return ko_side_of_seam(ps_polygon(loop)) < 0; });
}

bool ko_are_settled(ENTITY_LIST const& faces) {
    for (ENTITY* const entity : faces) {
        auto* const face = static_cast<FACE*>(entity);
        // A loop without neighbours has 0 and passes. The list may hold nothing but faces, as the
        // cast above doesn't check.
        auto const fits = [](LOOP const* loop) { return ko_fit(loop) >= 0; };
        if (!ko_is_bound(face) || !std::ranges::all_of(detail::chain(face->loop()), fits)) return false;
    }
    return true;
}

namespace {

// A skin, or part of one.
class Piece {
public:
    Piece(std::vector<FACE*> own, bool closes) : faces(std::move(own)), isClosed(closes) {
        for (FACE* const face : faces) box |= get_face_box(face);
    }

    std::vector<FACE*> faces;
    bool isClosed; // and its faces agree
    QEBbox box;

    bool looksInwards() { return farAway() == point_inside; }

    bool isRound(Piece const& other) {
        // The box and one point of the other piece rule out most pairs before any ray is shot.
        if (&other == this || !isClosed || !(box >> other.place_)) return false;
        // farAway has to come first, since it makes inside_. The other piece is enclosed if its
        // side differs from that of a far point, so this works for a piece that is inside out as
        // well.
        point_containment const outside = farAway(), side = inside_->side_of(other.faces);
        return side != point_boundary && side != outside;
    }

private:
    // A ray from either side tells, unless one slips through between two rounded faces. To measure what they enclose
    // takes far longer.
    point_containment farAway() {
        if (inside_) return farAway_;
        inside_.emplace(faces);
        // The added vector keeps both points off even a flat box. A box from 0 to 10 each way
        // gives points near -11 and 21.
        QEBvector const beyond = box.high() - box.low() + QEBvector(1, 1.1, 1.2);
        point_containment opposite = point_inside; // a ray that fails tells nothing either
        farAway_ = point_outside;
        error_trap([&] {
            opposite = inside_->side_of(box.low() - beyond);
            farAway_ = inside_->side_of(box.high() + beyond);
        });
        // The two start out different, so if the first ray fails, the volume decides. A negative
        // one means that the faces look inwards, and a far point then counts as inside.
        if (farAway_ != opposite) farAway_ = detail::enclosed_volume(faces, 0.01) < 0.0 ? point_inside : point_outside;
        return farAway_;
    }

    // Has to be declared after faces, from which it is made.
    QEBposition place_ = detail::place_on(faces);
    std::optional<detail::enclosure> inside_; // made when somebody first asks
    point_containment farAway_ = point_unknown;
};

std::vector<Piece> piecesOf(LUMP* lump) {
    std::vector<FACE*> faces;
    for (SHELL* const shell : detail::chain(lump->shell()))
        for (FACE* const face : detail::chain(shell->face())) faces.push_back(face);
    std::unordered_map<FACE const*, std::size_t> place;
    for (std::size_t i = 0; i < faces.size(); ++i) place.emplace(faces[i], i);
    detail::disjoint_sets joined(faces.size());
    std::vector<bool> isOpen(faces.size());
    for (std::size_t i = 0; i < faces.size(); ++i) {
        isOpen[i] = !detail::surface_of(faces[i]);
        for (LOOP const* const loop : detail::chain(faces[i]->loop()))
            for (COEDGE const* const coedge : detail::ring(loop)) {
                // An edge that is a mere point, like the tip of a cone, has no neighbour and must
                // not make the piece count as open.
                if (!coedge->edge() || detail::is_point(coedge->edge())) continue;
                COEDGE const* const other = ko_other_side(coedge);
                auto const beside = other ? place.find(other->loop()->face()) : place.end();
                // Only edges with just two coedges join faces. Two cubes that touch along an edge
                // have four there: they stay two pieces, and both stay closed.
                if (beside != place.end()) joined.join(i, beside->second);
                // Where two pieces touch, four meet; a wall inside one makes three.
                bool const closes =
                    other ? other->sense() != coedge->sense() : detail::ring(coedge->edge()).size() % 2 == 0;
                if (!closes || !detail::shape_of(coedge->edge())) isOpen[i] = true;
            }
    }
    std::vector<Piece> pieces;
    for (auto const& set : joined.sets()) {
        std::vector<FACE*> own;
        for (std::size_t const i : set) own.push_back(faces[i]);
        pieces.emplace_back(std::move(own), std::ranges::none_of(set, [&](std::size_t i) { return isOpen[i]; }));
    }
    return pieces;
}

bool isCavity(Piece const& piece, std::vector<Piece>& all) {
    // An odd number of pieces round it makes a cavity. In a hollow ball with a smaller ball
    // inside, the outer skin has 0, the hollow 1 and the small ball 2. The piece must be an
    // element of the list and not a copy, or it would be compared with itself.
    return std::ranges::count_if(all, [&](Piece& other) { return other.isRound(piece); }) % 2 == 1;
}

void turnOutwards(std::vector<Piece>& pieces, std::function<bool(FACE*)> const& mayTurn) {
    std::vector<Piece*> wrong;
    for (Piece& piece : pieces) {
        if (!piece.isClosed || !std::ranges::all_of(piece.faces, mayTurn)) continue;
        bool isWrong = false; // where no ray tells, it stays
        error_trap([&] { isWrong = piece.looksInwards() != isCavity(piece, pieces); });
        if (isWrong) wrong.push_back(&piece);
    }
    // Turned only when all are judged, as each answer depends on the other pieces, too.
    for (Piece const* const piece : wrong)
        for (FACE* const face : piece->faces) api_reverse_face(face);
}

} // namespace

bool ko_is_cavity(SHELL const* shell) {
    LUMP* const lump = shell->lump();
    if (!lump || !lump->shell()->next()) return false;
    std::vector<Piece> pieces = piecesOf(lump);
    // The first piece with a face in this shell speaks for all of it.
    auto const isOwn = [&](Piece const& piece) { return piece.faces.front()->shell() == shell; };
    return isCavity(*std::ranges::find_if(pieces, isOwn), pieces);
}

void ko_turn_outwards(LUMP* lump, std::function<bool(FACE*)> const& mayTurn) {
    std::vector<Piece> pieces = piecesOf(lump);
    turnOutwards(pieces, mayTurn);
}

void ko_turn_cavities(LUMP* lump) {
    if (!lump->shell() || !lump->shell()->next()) return;
    std::vector<Piece> pieces = piecesOf(lump);
    auto const isOutermost = [&](Piece const& piece) {
        return piece.isClosed && std::ranges::none_of(pieces, [&](Piece& other) { return other.isRound(piece); });
    };
    auto const outer = std::ranges::find_if(pieces, isOutermost);
    // The outermost piece is right already and stays, and what its rays told is used again for the
    // others.
    if (outer != pieces.end() && !outer->looksInwards()) turnOutwards(pieces, [](FACE*) { return true; });
}
