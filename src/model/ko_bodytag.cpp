/*
 * Answers what a body consists of and what kind it is, and measures, copies and deletes it. Counts
 * and indexed access go through `count` and `pick`, which read the body's cache record if there is
 * one and otherwise build the full list and take the answer from that. The methods that return
 * lists don't look for a record themselves. Since the object is the kernel entity itself, it has
 * no state of its own, and deleting it must also release the record kept under its address.
 */
#include "model/ko_bodytag.h"

#include "foundation/array_algorithms.h"
#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "model/VORNKOBodyCache.h"
#include "model/ko_doctag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_lumptag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// While a body is being exported, its record in the topology caches counts and indexes. Otherwise the body is listed.
template <class View>
int count(Ko_BodyTag const* body, int (VORNKOBodyCache::*recorded)() const,
          VORNDynamicArray<View*> (Ko_BodyTag::*listed)() const) {
    auto const record = Ko_DocumentTag::bodyCacheMap.find(body);
    return record ? ((*record).*recorded)() : (body->*listed)().count();
}

// An index must mean the same element on both routes, so the record and the list have to agree in
// order.
template <class View>
View* pick(Ko_BodyTag const* body, int i, View* (VORNKOBodyCache::*recorded)(int) const,
           VORNDynamicArray<View*> (Ko_BodyTag::*listed)() const) {
    auto const record = Ko_DocumentTag::bodyCacheMap.find(body);
    return record ? ((*record).*recorded)(i) : elementAt((body->*listed)(), i);
}

// Accepts a null lump, so callers can pass the first lump of an empty body unchecked. Only the
// first shell is looked at.
FACE* firstFace(LUMP const* lump) {
    SHELL const* const shell = lump ? lump->shell() : nullptr;
    return shell ? shell->face() : nullptr;
}

} // namespace

int Ko_BodyTag::getNumberOfLumps() const {
    return count(this, &VORNKOBodyCache::getNumberOfLumps, &Ko_BodyTag::getLumps);
}

Ko_LumpTag* Ko_BodyTag::getLumpAt(int i) const {
    return pick(this, i, &VORNKOBodyCache::getLumpAt, &Ko_BodyTag::getLumps);
}

VORNDynamicArray<Ko_LumpTag*> Ko_BodyTag::getLumps() const {
    // The face pointer serves as the test. A lump that holds nothing but wires is left out here,
    // though isWireBody does see it.
    return listOf<Ko_LumpTag>(linked(getDef()->lump()),
                              [](Ko_LumpTag const* lump) { return firstFace(lump->getDef()); });
}

int Ko_BodyTag::getNumberOfFaces() const {
    return count(this, &VORNKOBodyCache::getNumberOfFaces, &Ko_BodyTag::getFaces);
}

Ko_FaceTag* Ko_BodyTag::getFaceAt(int i) const {
    return pick(this, i, &VORNKOBodyCache::getFaceAt, &Ko_BodyTag::getFaces);
}

VORNDynamicArray<Ko_FaceTag*> Ko_BodyTag::getFaces() const {
    return listOf<Ko_FaceTag>(found(api_get_faces, getDef()));
}

int Ko_BodyTag::getNumberOfTrimFaces() const { return 0; }
Ko_FaceTag* Ko_BodyTag::getTrimFaceAt(int) const { return nullptr; }

int Ko_BodyTag::getNumberOfEdges() const {
    return count(this, &VORNKOBodyCache::getNumberOfEdges, &Ko_BodyTag::getEdges);
}

Ko_EdgeTag* Ko_BodyTag::getEdgeAt(int i) const {
    return pick(this, i, &VORNKOBodyCache::getEdgeAt, &Ko_BodyTag::getEdges);
}

// VORNKOBodyEdges sorts the body's edges into three results at once, of which this keeps one.
// getWireEdges and getDotVertices each build it anew, so code that needs several of them does
// better to build it once.
VORNDynamicArray<Ko_EdgeTag*> Ko_BodyTag::getEdges() const { return VORNKOBodyEdges(this).ofFaces; }
VORNDynamicArray<Ko_VertexTag*> Ko_BodyTag::getVertices() const { return endsOf(getEdges()); }

int Ko_BodyTag::getNumberOfWireEdges() const {
    return count(this, &VORNKOBodyCache::getNumberOfWireEdges, &Ko_BodyTag::getWireEdges);
}

Ko_EdgeTag* Ko_BodyTag::getWireEdgeAt(int i) const {
    return pick(this, i, &VORNKOBodyCache::getWireEdgeAt, &Ko_BodyTag::getWireEdges);
}

VORNDynamicArray<Ko_EdgeTag*> Ko_BodyTag::getWireEdges() const { return VORNKOBodyEdges(this).ofWires; }
VORNDynamicArray<Ko_VertexTag*> Ko_BodyTag::getWireVertices() const { return endsOf(getWireEdges()); }

int Ko_BodyTag::getNumberOfDotVertices() const {
    return count(this, &VORNKOBodyCache::getNumberOfDotVertices, &Ko_BodyTag::getDotVertices);
}

Ko_VertexTag* Ko_BodyTag::getDotVertexAt(int i) const {
    return pick(this, i, &VORNKOBodyCache::getDotVertexAt, &Ko_BodyTag::getDotVertices);
}

VORNDynamicArray<Ko_VertexTag*> Ko_BodyTag::getDotVertices() const { return VORNKOBodyEdges(this).dotVertices; }
// Later lumps don't count. With a wire in the first lump and faces in the second, this is false
// although getNumberOfLumps gives 1.
bool Ko_BodyTag::isSolidBody() const { return firstFace(getDef()->lump()); }

bool Ko_BodyTag::isClosedSolid() const {
    auto const record = Ko_DocumentTag::bodyCacheMap.find(this);
    return record ? record->isClosedSolid() : is_closed_solid_body(getDef());
}

bool Ko_BodyTag::isTrimBody() const {
    FACE const* const face = firstFace(getDef()->lump());
    return face && !face->next();
}

bool Ko_BodyTag::isWireBody() const {
    // The body's own wires come first, then those of every shell in every lump, unlike the face
    // tests, which stop at the first shell.
    if (getDef()->wire()) return true;
    for (LUMP const* const lump : linked(getDef()->lump()))
        for (SHELL const* const shell : linked(lump->shell()))
            if (shell->wire()) return true;
    return false;
}

// The wire test goes first because it can stop at the first wire, while getDotVertices sorts all
// the edges of the body.
bool Ko_BodyTag::isVertexBody() const { return isWireBody() && getDotVertices().count() > 0; }

QEBIResult Ko_BodyTag::GetBoundingBox(VORNBox3D& box) const {
    QEBposition low, high;
    // Set before the kernel is asked, while both corners still have their initial values, so that
    // the early return below leaves a defined box.
    box.Set(Ko_Pt3(low), Ko_Pt3(high), Gk_Def::FuzzKnot);
    ENTITY_LIST bodies;
    // getEntity, not getDef: the entry may be a loose vertex that a document lists as a body. The
    // same holds in release.
    bodies.add(getEntity());
    if (!api_get_entity_box(bodies, nullptr, low, high).ok()) return VORN_E_FAIL;
    return box.Set(Ko_Pt3(low), Ko_Pt3(high), Gk_Def::FuzzKnot);
}

Ko_BodyTag* Ko_BodyTag::Copy() const {
    BODY* copy = nullptr;
    all_or_nothing([&] { ko_check_outcome(api_copy_body(getDef(), copy), "ko_bodytag", 273); });
    // `copy` is null until the kernel sets it, and of() only casts, so a null comes out as a null.
    return of(copy);
}

void Ko_BodyTag::release() {
    // Has to come before the deletion: the record is found by this address, and would otherwise
    // outlive the body it describes.
    Ko_DocumentTag::ReleaseCache(this);
    ko_check_outcome(api_del_entity(getEntity()), "ko_bodytag", 262);
}
