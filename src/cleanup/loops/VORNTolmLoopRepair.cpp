#include "cleanup/loops/VORNTolmLoopRepair.h"

#include <algorithm>
#include <unordered_map>

#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_splitoffface.h"
#include "model/ko_bodytag.h"
#include "model/ko_vertextag.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/nesting.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

constexpr loop_type periphery = 1, hole = 2; // the higher types go round a closed surface

void requireSound(FACE* face) {
    int counts[5];
    check_outcome(api_check_face_loops(face, counts));
}

// False: the work failed, and nothing of it stays.
template <class Work>
bool succeeds(Work const& work) {
    return error_trap([&] { all_or_nothing(work); }).ok();
}

} // namespace

VORNTolmLoop::VORNTolmLoop(LOOP* loop) : loop(loop), type(get_loop_type(loop)) {}

VORNTolmFaceLoopRepair::VORNTolmFaceLoopRepair(FACE* face, bool multiFaceBody)
    : face_(face), multiFaceBody_(multiFaceBody) {
    for (LOOP* const loop : detail::chain(face->loop())) loops_.add(VORNTolmLoop(loop));
}

bool VORNTolmFaceLoopRepair::FixLoops() {
    if (succeeds([&] { requireSound(face_); }) || setCorrectOrientationForSeparationLoop()) return true;
    if (loops_.count() == 0) return false;
    std::vector<Layout> found;
    error_trap([&] { found = layouts(); });
    return std::any_of(found.begin(), found.end(), [&](Layout const& layout) {
        return layout.regions.size() == 1 ? setCorrectOrientationForAll(layout) : splitFaceForPeripheryLoops(layout);
    });
}

int VORNTolmFaceLoopRepair::fitWithout(Flags const& reversed) const {
    int fit = 0;
    for (int i = 0; i < loops_.count(); ++i) fit += reversed[i] ? -ko_fit(loops_[i].loop) : ko_fit(loops_[i].loop);
    return fit;
}

void VORNTolmFaceLoopRepair::reverse(Flags const& wrong) {
    bool const turnsFace = fitWithout(wrong) < 0;
    for (int i = 0; i < loops_.count(); ++i)
        if (wrong[i] != turnsFace) reverse_loop(loops_[i].loop);
    if (turnsFace) face_->set_sense(!face_->sense());
}

bool VORNTolmFaceLoopRepair::setCorrectOrientationForSeparationLoop() {
    std::vector<int> rings;
    Flags wrongHoles(loops_.count());
    for (int i = 0; i < loops_.count(); ++i) {
        if (loops_[i].type > hole) rings.push_back(i);
        wrongHoles[i] = loops_[i].type == periphery;
    }
    if (rings.empty() || rings.size() > 2) return false;

    // Each ring as it is or reversed. On a surface that closes across them, too, several of these are sound, and the
    // neighbours know which one was meant.
    std::vector<Flags> ways;
    for (unsigned way = 0; way < 1u << rings.size(); ++way) {
        ways.push_back(wrongHoles);
        for (std::size_t i = 0; i < rings.size(); ++i) ways.back()[rings[i]] = way >> i & 1;
    }
    std::stable_sort(ways.begin(), ways.end(),
                     [&](Flags const& a, Flags const& b) { return fitWithout(a) > fitWithout(b); });
    return std::any_of(ways.begin(), ways.end(), [&](Flags const& wrong) {
        return succeeds([&] {
            reverse(wrong);
            requireSound(face_);
        });
    });
}

std::vector<VORNTolmFaceLoopRepair::Layout> VORNTolmFaceLoopRepair::layouts() const {
    std::vector<ps_polygon> polygons;
    polygons.reserve(loops_.count());
    for (VORNTolmLoop const& each : loops_) polygons.emplace_back(each.loop);
    detail::nesting const nesting = detail::nesting_of(polygons);

    // Each loop inside an odd number of others is a hole in the one next to it. Where the surface closes all round, the
    // opposite makes sense as well: then the outermost loops are holes in the rest of it.
    auto const layoutWhere = [&](int holeDepth) {
        Layout layout;
        std::unordered_map<std::size_t, std::size_t> regionOf; // by the loop round it; none is round the rest
        for (int i = 0; i < loops_.count(); ++i) {
            bool const isHole = nesting.depth[i] % 2 == holeDepth;
            layout.isWrong.push_back(loops_[i].type == (isHole ? periphery : hole));
            auto const [region, isNew] = regionOf.emplace(isHole ? nesting.parent[i] : i, layout.regions.size());
            if (isNew) layout.regions.emplace_back();
            layout.regions[region->second].push_back(loops_[i].loop);
        }
        return layout;
    };
    std::vector<Layout> found{layoutWhere(1)};
    if (!detail::is_whole(*detail::surface_of(face_))) return found;
    found.push_back(layoutWhere(0));

    // The neighbours know which one was meant. Without any, a periphery round all others is one, however many loops run
    // the wrong way; else most of them are right.
    auto const faultsOf = [](Layout const& layout) {
        return std::pair(std::ranges::count(layout.isWrong, true), layout.regions.size());
    };
    int const fit = fitWithout(found[0].isWrong);
    bool const isRest = std::ranges::count(nesting.depth, 0) > 1 && faultsOf(found[1]) < faultsOf(found[0]);
    if (fit < 0 || (fit == 0 && isRest)) std::swap(found[0], found[1]);
    return found;
}

bool VORNTolmFaceLoopRepair::setCorrectOrientationForAll(Layout const& layout) {
    return succeeds([&] {
        reverse(layout.isWrong);
        set_periphery_first_loop(face_);
        requireSound(face_);
    });
}

bool VORNTolmFaceLoopRepair::splitFaceForPeripheryLoops(Layout const& layout) {
    VORNDynamicArray<FACE*> made;
    bool const isSplit = succeeds([&] {
        reverse(layout.isWrong);
        detail::set_parts(face_, layout.regions.front());
        for (std::size_t i = 1; i < layout.regions.size(); ++i) {
            made.add(ko_split_off_face(face_, multiFaceBody_));
            detail::set_parts(made[made.count() - 1], layout.regions[i]);
        }
        detail::touch(face_);
        requireSound(face_);
        for (FACE* const face : made) requireSound(face);
    });
    if (isSplit) newFaces_ = made;
    return isSplit;
}

bool VORNTolmBodyLoopRepair::FixLoops() {
    ENTITY_LIST faces;
    api_get_faces(body_, faces);
    if (faces.count() == 1) {
        fixOnlyFace(static_cast<FACE*>(faces[0]));
        return true;
    }
    bool isSplit = false;
    for (ENTITY* const face : faces) {
        VORNTolmFaceLoopRepair repair(static_cast<FACE*>(face), true);
        repair.FixLoops();
        isSplit |= repair.GetNewFaces().count() > 0;
    }
    succeeds([&] { ko_make_faces_agree(faces); });
    if (isSplit) minimizeReferals(Ko_BodyTag::of(body_));
    return true;
}

// A part that found no body would be lost, so the face is split only if all of them do. Where loops touch, each body
// needs vertices of its own.
void VORNTolmBodyLoopRepair::fixOnlyFace(FACE* face) {
    VORNDynamicArray<Ko_BodyTag*> made;
    bool const isDone = succeeds([&] {
        VORNTolmFaceLoopRepair repair(face, false);
        repair.FixLoops();
        for (FACE* const part : repair.GetNewFaces()) {
            BODY* body = nullptr;
            check_outcome(api_unhook_face(part, body));
            body->set_transform(detail::copied_transform(body_));
            split_attrib(body_, body);
            made.add(Ko_BodyTag::of(body));
        }
    });
    if (isDone) newBodies_ = made;
}

void minimizeReferals(Ko_BodyTag* body) {
    for (Ko_VertexTag* const vertex : body->getVertices()) vertex->minimizeReferals();
}

void loop_reverse(LOOP* loop) { reverse_loop(loop); }
