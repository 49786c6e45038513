// Bodies and what they consist of, by identifier.

#include "body_export/VORNTolmBRepExporter.h"

#include <functional>
#include <type_traits>
#include <typeinfo>
#include <utility>

#include "foundation/array_algorithms.h"
#include "model/ko_bodyprocessor.h"
#include "model/ko_bodytag.h"
#include "model/ko_coedgetag.h"
#include "model/ko_doctag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "model/ko_lumptag.h"
#include "model/ko_shelltag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using Exporter = VORNBRepExporter;

// How to know the entities that a view stands for, and what their identifiers say.
struct Kind {
    // The kernel's own test for this kind. An entity of a derived class depends on it, because the
    // exact comparison in isA() fails for that one.
    int (*holds)(ENTITY const*);
    // Compared with the tag of an incoming identifier to find the short way in query(), and
    // written into outgoing ones by name().
    char const* typeTag;
    char const* className;
};
// Chosen by the type of the pointer alone; the argument is not read, so a null of the right type
// will do. A new view needs an overload here before query() or name() can take it.
constexpr Kind kindOf(Ko_BodyTag const*) { return {is_BODY, Exporter::VORNBRepTypeBody, "Ko_BodyTag"}; }
constexpr Kind kindOf(Ko_LumpTag const*) { return {is_LUMP, Exporter::VORNBRepTypeLump, "Ko_LumpTag"}; }
constexpr Kind kindOf(Ko_ShellTag const*) { return {is_SHELL, Exporter::VORNBRepTypeShell, "Ko_ShellTag"}; }
constexpr Kind kindOf(Ko_FaceTag const*) { return {is_FACE, Exporter::VORNBRepTypeFace, "Ko_FaceTag"}; }
constexpr Kind kindOf(Ko_LoopTag const*) { return {is_LOOP, Exporter::VORNBRepTypeLoop, "Ko_LoopTag"}; }
constexpr Kind kindOf(Ko_CoedgeTag const*) { return {is_COEDGE, Exporter::VORNBRepTypeCoedge, "Ko_CoedgeTag"}; }
constexpr Kind kindOf(Ko_EdgeTag const*) { return {is_EDGE, Exporter::VORNBRepTypeEdge, "Ko_EdgeTag"}; }
constexpr Kind kindOf(Ko_VertexTag const*) { return {is_VERTEX, Exporter::VORNBRepTypeVertex, "Ko_VertexTag"}; }
constexpr Kind kindOf(WIRE const*) { return {is_WIRE, Exporter::VORNBRepTypeWire, "WIRE"}; }

// Wires have no view: they are asked and named themselves.
template <class View>
View* as(ENTITY* entity) {
    if constexpr (std::is_same_v<View, WIRE>)
        return static_cast<WIRE*>(entity);
    else
        return viewOf<View>(entity);
}
template <class View>
auto* entityBehind(View const* view) {
    // The return type matters as much as the value: isA() learns the kernel class of a view from
    // it.
    return view->getDef();
}
WIRE* entityBehind(WIRE* wire) { return wire; }

// Most entities are of just the class that a view stands for. To see that costs far less than to ask the kernel.
template <class View>
bool isA(ENTITY const* entity) {
    using Kernel = std::remove_pointer_t<decltype(entityBehind(std::declval<View*>()))>;
    constexpr View const* none = nullptr;
    // Null is sorted out first, since typeid of a dereferenced null pointer throws. An entity of a
    // derived class fails the comparison and is left to the kernel's test.
    return entity && (typeid(*entity) == typeid(Kernel) || kindOf(none).holds(entity));
}

} // namespace

ENTITY* VORNTolmBRepExporter::entityOf(Id const& id) const {
    // An identifier without a maker is accepted; one from another representation gives null, even
    // if its entity would be of the right kind, and query() turns that into a failure.
    VORNRepresentation const* const maker = id.GetRepresentation();
    return !maker || maker == this ? VORNTolmEntityUtils::GetEntity(id) : nullptr;
}

template <class View, class Answer>
QEBIResult VORNTolmBRepExporter::query(Id const& id, Answer const& answer) const {
    // Three outcomes: an invalid identifier is an invalid argument; a wrong kind of entity or a
    // false from answer is a failure; the rest is success. answer runs only with an entity of the
    // kind that View stands for.
    if (!id.IsValid()) return VORN_E_INVALID_ARGUMENT;
    constexpr View const* none = nullptr;
    // A miss only means the longer way. A volume holds a LUMP but carries the volume tag, so
    // asking it as a Ko_LumpTag goes through entityOf(), and isA() still accepts it.
    bool const isNamedHere =
        id.GetRepresentation() == this && id.GetTypeTag() == kindOf(none).typeTag; // the usual case
    ENTITY* const entity = isNamedHere ? VORNTolmEntityUtils::GetEntity(id.GetNativeEntity()) : entityOf(id);
    return isA<View>(entity) && answer(*as<View>(entity)) ? VORN_S_OK : VORN_E_FAIL;
}

template <auto Question, class Value>
QEBIResult VORNTolmBRepExporter::getValue(Id const& id, Value& value) const {
    using View = std::remove_pointer_t<decltype(viewAsked(Question))>;
    // value is written only once the entity is known to be of the right kind; on failure the
    // caller's value stays.
    return query<View>(id, [&](View& view) {
        value = std::invoke(Question, view);
        return true;
    });
}

template <auto Question>
QEBIResult VORNTolmBRepExporter::getDomain(Id const& id, double* lowHigh) const {
    // A local domain, so that lowHigh is left alone when the question fails.
    Gk_Domain domain;
    QEBIResult const result = getValue<Question>(id, domain);
    if (result.IsSuccess()) {
        lowHigh[0] = domain.low();
        lowHigh[1] = domain.high();
    }
    return result;
}

// Hosts walk with the same few identifiers again and again. One that was made here has its other values already, and
// counting the owners of the shared stream anew would cost more than all the rest of a question.
inline bool VORNTolmBRepExporter::name(ENTITY* entity, char const* typeTag, char const* className, Id& id) {
    // Null leaves id as it was and gives false, which the lambdas that return it pass on as a
    // failure.
    if (!entity) return false;
    // An identifier is reused only if it was made here and holds the present stream; one that
    // holds another stream is rebuilt with this one. What differs from entity to entity is set
    // below in either case.
    if (id.GetRepresentation() != this || !(id.GetCastHandle() == stream_))
        id = Id(nullptr, nullptr, this, nullptr, stream_);
    id.SetNativeEntity(VORNTolmEntityUtils::GetIdentifier(entity));
    id.SetTypeTag(typeTag);
    id.SetClassName(className);
    return true;
}

template <class View>
bool VORNTolmBRepExporter::name(View* view, Id& id) {
    return view && name(entityBehind(view), kindOf(view).typeTag, kindOf(view).className, id);
}

template <auto Question, class... Index>
QEBIResult VORNTolmBRepExporter::getEntity(Id const& id, Id& found, Index... index) {
    using View = std::remove_pointer_t<decltype(viewAsked(Question))>;
    // A null answer, such as the partner of a coedge that has none, makes the query fail.
    return query<View>(id, [&](View& view) { return name(std::invoke(Question, view, index...), found); });
}

// Bodies

// Whoever counts them goes through them, maybe while others export the same document.
QEBIResult VORNTolmBRepExporter::GetNumberOfBodies(int& n) {
    // The turn is taken before the count is read, and its outcome does not change the result: the
    // count goes out as success.
    absorb_all([this] { changeOwn([this] { document_->TakeTurn(); }); });
    n = document_->GetNumberOfSolids();
    return VORN_S_OK;
}

QEBIResult VORNTolmBRepExporter::GetBodyAt(int i, Id& body) {
    // Has to come before name(), which compares the identifier with stream_ and may write stream_
    // into it.
    followStream();
    // With no body at i the identifier stays as it was, and the result is still success.
    name(document_->GetSolidAt(i), body);
    return VORN_S_OK;
}

// No geometry is offered outside bodies: these six fail and leave their arguments unwritten.
QEBIResult VORNTolmBRepExporter::GetNumberOfFreeSurfaces(int&) { return VORN_E_FAIL; }
QEBIResult VORNTolmBRepExporter::GetFreeSurfaceAt(int, Id&) { return VORN_E_FAIL; }
QEBIResult VORNTolmBRepExporter::GetNumberOfFreeCurves(int&) { return VORN_E_FAIL; }
QEBIResult VORNTolmBRepExporter::GetFreeCurveAt(int, Id&) { return VORN_E_FAIL; }
QEBIResult VORNTolmBRepExporter::GetNumberOfFreePoints(int&) { return VORN_E_FAIL; }
QEBIResult VORNTolmBRepExporter::GetFreePointAt(int, Id&) { return VORN_E_FAIL; }

template <class Part>
QEBIResult VORNTolmBRepExporter::getCount(Id const& body, PartsOfBody<Part> parts, int& n) const {
    return query<Ko_BodyTag>(body, [&](Ko_BodyTag const& view) {
        // parts is a pointer to member that picks one array of the contents, so one template
        // serves lumps, sheets, wires and points.
        n = ((*body_.contentsOf(view)).*parts).count();
        return true;
    });
}

// named turns an element of the array into something name() takes: Ko_LumpTag::of gives the view
// of a lump, std::identity passes on elements that already fit. An index for which elementAt()
// gives null fails.
template <class Part, class Named>
QEBIResult VORNTolmBRepExporter::getPart(Id const& body, PartsOfBody<Part> parts, int i, Id& part, Named const& named) {
    return query<Ko_BodyTag>(body, [&](Ko_BodyTag const& view) {
        Part* const found = elementAt((*body_.contentsOf(view)).*parts, i);
        return found && name(named(found), part);
    });
}

using Contents = VORNKOBodyContents;

QEBIResult VORNTolmBRepExporter::GetNumberOfLumpsFromBody(Id const& body, int& n) {
    return getCount(body, &Contents::solids, n);
}

QEBIResult VORNTolmBRepExporter::GetLumpFromBodyAt(Id const& body, int i, Id& lump) {
    return getPart(body, &Contents::solids, i, lump, &Ko_LumpTag::of);
}

// Counts only the sheets of the body. The shells of a lump are reached through its volume.
QEBIResult VORNTolmBRepExporter::GetNumberOfShellsFromBody(Id const& body, int& n) {
    return getCount(body, &Contents::sheets, n);
}

QEBIResult VORNTolmBRepExporter::GetShellFromBodyAt(Id const& body, int i, Id& shell) {
    return getPart(body, &Contents::sheets, i, shell, std::identity());
}

QEBIResult VORNTolmBRepExporter::GetNumberOfWiresFromBody(Id const& body, int& n) {
    return getCount(body, &Contents::wires, n);
}

QEBIResult VORNTolmBRepExporter::GetWireFromBodyAt(Id const& body, int i, Id& wire) {
    return getPart(body, &Contents::wires, i, wire, std::identity());
}

// An acorn comes from the points of the contents, but the acorn questions below ask it as a WIRE.
QEBIResult VORNTolmBRepExporter::GetNumberOfAcornsFromBody(Id const& body, int& n) {
    return getCount(body, &Contents::points, n);
}

QEBIResult VORNTolmBRepExporter::GetAcornFromBodyAt(Id const& body, int i, Id& acorn) {
    return getPart(body, &Contents::points, i, acorn, std::identity());
}

// n is zero whatever the body holds, and only the validity of the identifier is looked at. Faces
// are reached through lump, volume and shell, or through a sheet.
QEBIResult VORNTolmBRepExporter::GetNumberOfFacesFromBody(Id const& body, int& n) {
    n = 0;
    return body.IsValid() ? VORN_S_OK : VORN_E_INVALID_ARGUMENT;
}

QEBIResult VORNTolmBRepExporter::GetFaceFromBodyAt(Id const&, int, Id&) { return VORN_E_FAIL; }

// Lumps and shells

QEBIResult VORNTolmBRepExporter::GetNumberOfVolumesFromLump(Id const& lump, int& n) {
    return query<Ko_LumpTag>(lump, [&](Ko_LumpTag const&) {
        n = 1;
        return true;
    });
}

// The index is not used, since a lump has one volume: itself. The identifier holds the same LUMP
// under another type tag, which is why the volume questions below can ask it as a Ko_LumpTag.
QEBIResult VORNTolmBRepExporter::GetVolumeFromLumpAt(Id const& lump, int, Id& volume) {
    return query<Ko_LumpTag>(lump, [&](Ko_LumpTag const& view) {
        return name(view.getDef(), VORNBRepTypeVolume, kindOf(&view).className, volume);
    });
}

QEBIResult VORNTolmBRepExporter::GetNumberOfShellsFromVolume(Id const& volume, int& n) {
    return getValue<&Ko_LumpTag::getNumberOfShells>(volume, n);
}

QEBIResult VORNTolmBRepExporter::GetShellFromVolumeAt(Id const& volume, int i, Id& shell) {
    return query<Ko_LumpTag>(volume, [&](Ko_LumpTag const& view) { return name(body_.shellOf(view, i), shell); });
}

QEBIResult VORNTolmBRepExporter::GetNumberOfFacesFromShell(Id const& shell, int& n) {
    return query<Ko_ShellTag>(shell, [&](Ko_ShellTag const& view) {
        n = body_.answer(&view, [](auto const& faces) { return faces.getNumberOfFaces(); });
        return true;
    });
}

QEBIResult VORNTolmBRepExporter::GetFaceFromShellAt(Id const& shell, int i, Id& face) {
    return query<Ko_ShellTag>(shell, [&](Ko_ShellTag const& view) {
        // Success tells only that the identifier stood for a shell; if faceOf() gives null, face
        // stays as it was.
        name(body_.faceOf(view, i), face);
        return true;
    });
}

QEBIResult VORNTolmBRepExporter::IsShellOpen(Id const& shell, bool& open) {
    return query<Ko_ShellTag>(shell, [&](Ko_ShellTag const& view) {
        bool const isOpen = !view.getDef()->is_closed();
        // open is never set to false, so the result has to be read along with it.
        if (isOpen) open = true;
        return isOpen; // a closed one is a failure, as hosts know it
    });
}

// Wires and point bodies

QEBIResult VORNTolmBRepExporter::GetNumberOfEdgesFromWire(Id const& wire, int& n) {
    return query<WIRE>(wire, [&](WIRE& entity) {
        // An empty wire is a failure and leaves n alone, whereas a vertex without edges gives a
        // count of zero and success.
        int const count = body_.edgesOf(&entity, true).count();
        if (count > 0) n = count;
        return count > 0;
    });
}

// The edge gets the wire type tag with the class name EDGE. Asked as an edge later, it misses the
// short way in query() and is accepted for its entity. i must be below the count from
// GetNumberOfEdgesFromWire.
QEBIResult VORNTolmBRepExporter::GetEdgeFromWireAt(Id const& wire, int& i, Id& edge) {
    return query<WIRE>(
        wire, [&](WIRE& entity) { return name(body_.edgesOf(&entity, false)[i], VORNBRepTypeWire, "EDGE", edge); });
}

QEBIResult VORNTolmBRepExporter::GetNumberOfVerticesFromAcorn(Id const& acorn, int& n) {
    return query<WIRE>(acorn, [&](WIRE& entity) {
        // The vertices are collected from the wire at this call and again at each lookup by index,
        // so i refers to the order in which api_get_vertices lists them.
        int const count = found(api_get_vertices, &entity).count();
        if (count > 0) n = count;
        return count > 0;
    });
}

QEBIResult VORNTolmBRepExporter::GetVertexFromAcornAt(Id const& acorn, int& i, Id& vertex) {
    return query<WIRE>(acorn, [&](WIRE& entity) {
        return name(found(api_get_vertices, &entity)[i], VORNBRepTypeWire, "VERTEX", vertex);
    });
}

bool VORNTolmBRepExporter::IsWireAcorn(WIRE* wire) { return Ko_BodyProcessor::IsAcornBody(wire); }

// Faces and loops

QEBIResult VORNTolmBRepExporter::GetFaceShellOrientation(Id const&, bool& same) {
    same = true;
    return VORN_S_OK;
}

QEBIResult VORNTolmBRepExporter::GetFaceSurfaceOrientation(Id const& face, bool& same) {
    // same is written only if the identifier stands for a face, so callers have to set it
    // beforehand.
    getValue<&Ko_FaceTag::isForward>(face, same);
    return VORN_E_FAIL; // callers know to read the flag all the same
}

QEBIResult VORNTolmBRepExporter::GetFaceSpan(Id const& face, double* u, double* v) {
    return query<Ko_FaceTag>(face, [&](Ko_FaceTag const& view) {
        view.getSpan().GetDoubles(u, v);
        return true;
    });
}

QEBIResult VORNTolmBRepExporter::GetNumberOfLoopsFromFace(Id const& face, int& n) {
    return getValue<&Ko_FaceTag::getNumberOfLoops>(face, n);
}

QEBIResult VORNTolmBRepExporter::GetLoopFromFaceAt(Id const& face, int& i, Id& loop) {
    return query<Ko_FaceTag>(face, [&](Ko_FaceTag const& view) { return name(body_.loopOf(view, i), loop); });
}

QEBIResult VORNTolmBRepExporter::GetEdgeGeometryPreferenceFromFace(Id const&, VORNEdgeGeometryPreference& preference) {
    preference = CurvesFirst;
    return VORN_S_OK;
}

QEBIResult VORNTolmBRepExporter::GetNumberOfCoedgesFromLoop(Id const& loop, int& n) {
    return getValue<&Ko_LoopTag::getNumberOfCoedges>(loop, n);
}

QEBIResult VORNTolmBRepExporter::GetCoedgeFromLoopAt(Id const& loop, int& i, Id& coedge) {
    return query<Ko_LoopTag>(loop, [&](Ko_LoopTag const& view) { return name(body_.coedgeOf(view, i), coedge); });
}

// An invalid identifier is an error here, whereas the question by view calls a null loop
// degenerate.
QEBIResult VORNTolmBRepExporter::IsLoopDegenerate(Id const& loop, bool& degenerate) {
    return getValue<&Ko_LoopTag::isDegenerate>(loop, degenerate);
}

QEBIResult VORNTolmBRepExporter::IsLoopOuter(Id const& loop, bool& outer) {
    return getValue<&Ko_LoopTag::isOuterLoop>(loop, outer);
}

QEBIResult VORNTolmBRepExporter::GetFaceFromLoop(Id const& loop, Id& face) {
    return getEntity<&Ko_LoopTag::getFace>(loop, face);
}

QEBIResult VORNTolmBRepExporter::GetVertexFromDegenerateLoop(Id const& loop, Id& vertex) {
    return getEntity<&Ko_LoopTag::getVertex>(loop, vertex);
}

// Coedges, edges and vertices

QEBIResult VORNTolmBRepExporter::GetCoedgeEdgeOrientation(Id const& coedge, bool& same) {
    return getValue<&Ko_CoedgeTag::isForward>(coedge, same);
}

QEBIResult VORNTolmBRepExporter::GetEdgeFromCoedge(Id const& coedge, Id& edge) {
    return getEntity<&Ko_CoedgeTag::getEdge>(coedge, edge);
}

QEBIResult VORNTolmBRepExporter::GetLoopFromCoedge(Id const& coedge, Id& loop) {
    return getEntity<&Ko_CoedgeTag::getLoop>(coedge, loop);
}

// A constant answer: the pcurve is reported as running with its coedge, and the identifier is not
// looked at.
QEBIResult VORNTolmBRepExporter::GetCoedgePCurveOrientation(Id const&, bool& same) {
    same = true;
    return VORN_S_OK;
}

QEBIResult VORNTolmBRepExporter::GetCoedgeDomain(Id const& coedge, double* lowHigh) {
    return getDomain<&Ko_CoedgeTag::getDomain>(coedge, lowHigh);
}

// For a coedge without a partner this fails, and partner keeps its old value.
QEBIResult VORNTolmBRepExporter::GetCoedgePartner(Id const& coedge, Id& partner) {
    return getEntity<&Ko_CoedgeTag::getPartner>(coedge, partner);
}

QEBIResult VORNTolmBRepExporter::GetNumberOfCoedgesFromEdge(Id const& edge, int& n) {
    return getValue<&Ko_EdgeTag::getNumberOfCoedges>(edge, n);
}

QEBIResult VORNTolmBRepExporter::GetCoedgeFromEdgeAt(Id const& edge, int& i, Id& coedge) {
    return query<Ko_EdgeTag>(edge, [&](Ko_EdgeTag const& view) { return name(body_.coedgeOf(view, i), coedge); });
}

QEBIResult VORNTolmBRepExporter::GetEdgeStartVertex(Id const& edge, Id& vertex) {
    return getEntity<&Ko_EdgeTag::getStartVertex>(edge, vertex);
}

QEBIResult VORNTolmBRepExporter::GetEdgeEndVertex(Id const& edge, Id& vertex) {
    return getEntity<&Ko_EdgeTag::getEndVertex>(edge, vertex);
}

QEBIResult VORNTolmBRepExporter::GetEdgeDomain(Id const& edge, double* lowHigh) {
    return getDomain<&Ko_EdgeTag::getDomain>(edge, lowHigh);
}

QEBIResult VORNTolmBRepExporter::GetEdgeCurveOrientation(Id const& edge, bool& same) {
    return getValue<&Ko_EdgeTag::isForward>(edge, same);
}

QEBIResult VORNTolmBRepExporter::GetNumberOfEdgesFromVertex(Id const& vertex, int& n) {
    return query<Ko_VertexTag>(vertex, [&](Ko_VertexTag const& view) {
        // Passes true, while the lookup by index below passes false, as in the questions by view.
        n = body_.edgesAt(view, true).count();
        return true;
    });
}

QEBIResult VORNTolmBRepExporter::GetEdgeFromVertexAt(Id const& vertex, int& i, Id& edge) {
    return query<Ko_VertexTag>(
        vertex, [&](Ko_VertexTag const& view) { return name(elementAt(body_.edgesAt(view, false), i), edge); });
}
