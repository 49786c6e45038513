/*
 * Builds faces from a source's topology and gathers them into sheet bodies held by a cocoon.
 * CreateFace makes the surface first, then LoopMaker walks the source's loops, makes fresh
 * vertices and edges and hangs traces and curves on them; CreateSheets leaves that work to
 * Ko_TrimFaceCntl. Both routes end in keep, which lists the faces in _faces. MakeSheets turns that
 * list into bodies, so it has to come after the last face is created. The destructor deletes
 * listed faces that no body took, so a returned pointer outlives the creator only if its face is
 * in a body.
 */
#include "body_import/sewing/ko_stitchcntl.h"

#include <vector>

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "body_import/trims/ko_trimfacecntl.h"
#include "foundation/conversions.h"
#include "foundation/hash_map.h"
#include "foundation/options.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/settle_edge.h"
#include "geometry_import/source_numbers.h"
#include "model/ko_bodytag.h"
#include "model/ko_coedgetag.h"
#include "model/ko_edgetag.h"
#include "model/ko_entitytag.h"
#include "model/ko_facetag.h"
#include "model/ko_vertextag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/runtime/blocks.h"

using Id = VORNIdentifier;

Ko_BaseStitchCreator::Ko_BaseStitchCreator(Ko_CocoonTagHandle cocoon, Gk_ImportContext* context,
                                           VORNTolmBRepImporter* importer)
    : _cocoon(cocoon), _context(context), _importer(importer) {}

Ko_BaseStitchCreator::~Ko_BaseStitchCreator() {
    absorb_others<>([&] {
        // Dead faces are already gone and a face in a body belongs to that body, so neither is
        // touched here.
        for (FACE* const face : _faces)
            if (!face->dead() && !bodyFromEntity(face)) api_del_entity(face);
    });
}

namespace {

constexpr int cornerOfTrim = 5; // the kind by which a source is told of the vertices of trims

// Gives a face that has its surface the loops of its source. Every edge runs along its only coedge.
class LoopMaker {
public:
    // Source and geometry are held by reference and must outlive the maker, while the morph is
    // copied. uses_ and told_ are filled and never cleared, so one maker serves one face.
    LoopMaker(VORNBRepExporter& source, VORNGeometryExporter& geometry, VORNMorph3D const& morph)
        : source_(source), geometry_(geometry), morph_(morph) {}

    void giveLoops(FACE* face, Id const& id, Gk_BiLinMap const& map) {
        std::vector<LOOP*> loops;
        forEachPart(source_, SourceParts::loopsOfFace, id, [&](Id const& loop) {
            if (LOOP* const made = makeLoop(loop)) loops.push_back(made);
        });
        detail::set_parts(face, loops);
        // The traces of the whole face come before the first curve, so told_ already holds the
        // stretch of every coedge that has a finite one when giveCurve and settleEdge read it.
        for (Use const& use : uses_) giveTrace(use, map);
        for (Use const& use : uses_) giveCurve(use);
        settleFaces({face}, told_);
        turnLoopsInMirror(face, morph_);
    }

private:
    struct Use {
        Id source;
        COEDGE* coedge;
    };

    LOOP* makeLoop(Id const& loop) {
        std::vector<Id> coedges;
        forEachPart(source_, SourceParts::coedgesOfLoop, loop, [&](Id const& coedge) {
            // A coedge without an edge is dropped here and its neighbours close the gap, because
            // each edge below ends where the next kept coedge starts.
            if (edgeOf(coedge).IsValid()) coedges.push_back(coedge);
        });
        corners_.Clear();
        if (coedges.empty()) return makePointLoop(loop);

        std::vector<VERTEX*> starts;
        for (Id const& coedge : coedges) starts.push_back(cornerAt(startOf(coedge)));
        std::vector<detail::loop_side> sides;
        // With starts A, B and C the edges are A-B, B-C and C-A: the remainder wraps the last one
        // round. A lone coedge gets the same vertex at both ends, which makes a closed edge. The
        // curves stay null until giveCurve.
        for (std::size_t i = 0; i < coedges.size(); ++i)
            sides.push_back({new EDGE(starts[i], starts[(i + 1) % starts.size()], nullptr, 0), 0});
        LOOP* const made = detail::make_loop(sides);
        for (std::size_t i = 0; i < coedges.size(); ++i) uses_.push_back({coedges[i], sides[i].edge->coedge()});
        return made;
    }

    // Null for a loop of nothing.
    LOOP* makePointLoop(Id const& loop) {
        bool isPoint = false;
        Id vertex;
        // isPoint starts false and the vertex invalid, so a source that answers neither ends in a
        // null loop.
        source_.IsLoopDegenerate(loop, isPoint);
        if (isPoint) source_.GetVertexFromDegenerateLoop(loop, vertex);
        VERTEX* const at = cornerAt(vertex);
        return at ? new LOOP(makePointCoedge(at)) : nullptr;
    }

    Id edgeOf(Id const& coedge) {
        Id edge;
        source_.GetEdgeFromCoedge(coedge, edge);
        return edge;
    }

    Id startOf(Id const& coedge) {
        bool withEdge = true;
        Id const edge = edgeOf(coedge);
        Id vertex;
        source_.GetCoedgeEdgeOrientation(coedge, withEdge);
        // For an edge from A to B whose coedge runs against it, the start is B.
        withEdge ? source_.GetEdgeStartVertex(edge, vertex) : source_.GetEdgeEndVertex(edge, vertex);
        return vertex;
    }

    // A loop that comes back to a vertex finds it again: else a closed edge in a longer loop would stand open. Null
    // when the source names none: the curves will tell where it is.
    VERTEX* cornerAt(Id const& vertex) {
        if (!vertex.IsValid()) return nullptr;
        if (VERTEX** const known = corners_.Find(vertex)) return *known;
        VERTEX* const made = new VERTEX(new APOINT(placeOfVertex(source_, geometry_, vertex, morph_)));
        source_.ReleaseGeometryOfTopology(vertex, cornerOfTrim);
        corners_.Add(vertex, made);
        return made;
    }

    void giveTrace(Use const& use, Gk_BiLinMap const& map) {
        Ko_CoedgeTag::of(use.coedge)->attachPCurve(use.source, &source_, map);
        double ends[2];
        readCoedgeDomain(source_, use.source, ends);
        // Ends of 2 and 5 are stored as the interval from 2 to 5. One infinite end is enough to
        // leave the coedge out of told_, and giveCurve then falls back on a zero domain.
        if (isFinite(ends[0]) && isFinite(ends[1])) told_[use.coedge] = QEBinterval(ends[0], ends[1]);
        source_.ReleaseGeometryOfTopology(use.source, SourceTopology::Coedge);
    }

    void giveCurve(Use const& use) {
        Id const edge = edgeOf(use.source);
        Id curve, partner;
        source_.GetEdgeCurve(edge, curve);
        if (curve.IsValid()) {
            bool withEdge = true, edgeWithCurve = true;
            source_.GetCoedgeEdgeOrientation(use.source, withEdge);
            source_.GetEdgeCurveOrientation(edge, edgeWithCurve);
            auto const known = told_.find(use.coedge);
            QEBinterval const domain =
                known != told_.end() ? known->second : QEBinterval(0.0, 0.0); // the vertices tell
            // Two reversals cancel: a coedge against its edge, on an edge against its curve, runs
            // with the curve, since false == false gives true.
            VORNTolmCurveImporter importer(&geometry_, curve, Ko_EdgeTag::of(use.coedge->edge()),
                                           withEdge == edgeWithCurve, Ko_Domain(domain), morph_, true);
            importer.MakeCurve();
            settleEdge(use.coedge->edge(), importer.domainOnCurve(), told_);
        }
        source_.GetCoedgePartner(use.source, partner);
        if (!partner.IsValid()) source_.ReleaseGeometryOfTopology(edge, SourceTopology::Edge); // nobody else needs it
    }

    VORNBRepExporter& source_;
    VORNGeometryExporter& geometry_;
    VORNMorph3D morph_;
    VORNHashMap<Id, VERTEX*> corners_; // of one loop: no two share any
    std::vector<Use> uses_;
    ToldStretches told_;
};

} // namespace

FACE* Ko_BaseStitchCreator::CreateFace(Id const& id, VORNBRepExporter* source) {
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!geometry || !_context) return nullptr;
    FACE* made = nullptr;
    // When the user cancels or the kernel fails, the half-made face is in nobody's hands.
    all_or_nothing([&] {
        FACE* const face = new FACE;
        makeTwoSided(face);
        Gk_SurfApproxInfoHandle approximation;
        Gk_BiLinMap map;
        // The surface comes first because this call fills the map that the traces are attached
        // with. If it fails, the bare face is lost and made stays null.
        if (!Ko_FaceTag::of(face)->addSurface(id, source, _context->unitMorph, &approximation, &map)) {
            face->lose();
            return;
        }
        LoopMaker(*source, *geometry, _context->unitMorph).giveLoops(face, id, map);
        // The count is the source's own, so loops that were dropped on the way are still in it.
        // made is set last, so a break before this leaves it null.
        made = keepBounded(face, countParts(*source, SourceParts::loopsOfFace, id));
    });
    return keep(made);
}

FACE* Ko_BaseStitchCreator::keep(FACE* made) {
    if (made) _faces.add(made);
    return made;
}

VORNDynamicArray<FACE*> Ko_BaseStitchCreator::CreateSheets(Id const& face, VORNBRepExporter* source) {
    Ko_TrimFaceCntl control(_context);
    if (!control.seed(face, source)) return {};
    for (FACE* const made : control.getFaces()) keep(made);
    return control.getFaces();
}

namespace {

// One body with a lump for each face.
BODY* makeJointBody(VORNDynamicArray<FACE*> const& faces) {
    // Three faces give three lumps with a shell each: the faces share a body but are not
    // connected.
    std::vector<LUMP*> lumps;
    for (FACE* const face : faces) {
        SHELL* const shell = new SHELL;
        detail::attach_face(shell, face);
        lumps.push_back(new LUMP(shell));
    }
    BODY* const body = new BODY;
    detail::set_parts(body, lumps);
    return body;
}

} // namespace

void Ko_BaseStitchCreator::MakeSheets() {
    _cocoon->setBodyVector({});
    // With no faces the second branch runs over nothing, so a joint body is never made empty.
    if (optionValue(Ko_OptionDoc::AllSheetsInSingleBody) && _faces.count() > 0) {
        all_or_nothing([&] { _cocoon->insertSolids(Ko_BodyTag::of(makeJointBody(_faces))); });
    } else {
        for (FACE* face : _faces) {
            BODY* sheet = nullptr;
            api_mk_by_faces(nullptr, 1, &face, sheet);
            _cocoon->insertSolids(Ko_BodyTag::of(sheet));
        }
    }
    for (Ko_BodyTag* const sheet : _cocoon->getSolids()) {
        if (!sheet) continue;
        for (Ko_VertexTag* const vertex : sheet->getVertices()) vertex->minimizeReferals();
    }
}
