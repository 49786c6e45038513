/*
 * Builds faces through Ko_TrimFaceCntl and gathers them into sheet bodies held by a cocoon.
 * CreateFace takes the controller's first face and then lets the source forget the geometry of its
 * trims; CreateSheets takes over as many faces as the controller made and releases nothing itself.
 * Both list their faces in _faces through keep, and MakeSheets makes the bodies from that list, so
 * it runs after the last face. What no body took is deleted with the creator.
 */
#include "body_import/sheet_making.h"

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
    // An exception leaving a destructor would end the program, so the deletions run inside
    // absorb_all. Dead faces and those that a body owns are passed over.
    absorb_all([&] {
        for (FACE* const face : _faces)
            if (!face->dead() && !bodyFromEntity(face)) api_del_entity(face);
    });
}

namespace {

constexpr int cornerOfTrim = 5; // the kind by which a source is told of the vertices of trims

// The face has all that it needs. An edge that another face shares has to stay.
void releaseTrims(VORNBRepExporter& source, Id const& face) {
    forEachCoedge(source, face, [&](Id const& coedge) {
        Id edge, start, end, partner;
        source.GetEdgeFromCoedge(coedge, edge);
        if (edge.IsValid()) source.GetEdgeStartVertex(edge, start);
        if (edge.IsValid()) source.GetEdgeEndVertex(edge, end);
        // In a triangle each corner is the end of one coedge and the start of the next, so the
        // source is told of it twice.
        for (Id const& vertex : {start, end})
            if (vertex.IsValid()) source.ReleaseGeometryOfTopology(vertex, cornerOfTrim);
        source.ReleaseGeometryOfTopology(coedge, SourceTopology::Coedge);
        source.GetCoedgePartner(coedge, partner);
        if (edge.IsValid() && !partner.IsValid()) source.ReleaseGeometryOfTopology(edge, SourceTopology::Edge);
    });
}

} // namespace

FACE* Ko_BaseStitchCreator::CreateFace(Id const& id, VORNBRepExporter* source) {
    if (!source || !geometryOf(*source) || !_context) return nullptr;
    Ko_TrimFaceCntl control(_context, false);
    // A true answer has to mean at least one face, for element 0 is read without asking for the
    // count.
    if (!control.seed(id, source)) return nullptr;
    // Once listed in _faces, the face is left to the destructor even if releasing the trims breaks
    // off.
    FACE* const made = keep(control.getFaces()[0]); // before the source can throw
    releaseTrims(*source, id);
    return made;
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
    std::vector<LUMP*> lumps;
    for (FACE* const face : faces) {
        SHELL* const shell = new SHELL;
        // Each face gets a shell and a lump to itself, so two faces give two lumps with no link
        // between them.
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
    if (optionValue(Ko_OptionDoc::AllSheetsInSingleBody) && _faces.count() > 0) {
        all_or_nothing([&] { _cocoon->insertSolids(Ko_BodyTag::of(makeJointBody(_faces))); });
    } else {
        for (FACE* face : _faces) {
            BODY* sheet = nullptr;
            api_mk_by_faces(nullptr, 1, &face, sheet);
            // A failed face is reported and its null body still goes on to the cocoon, so the loop
            // below has to skip null entries.
            if (!sheet) VORNWarningEvent::Fire("1 sheet body failed to create");
            _cocoon->insertSolids(Ko_BodyTag::of(sheet));
        }
    }
    for (Ko_BodyTag* const sheet : _cocoon->getSolids()) {
        if (!sheet) continue;
        for (Ko_VertexTag* const vertex : sheet->getVertices()) vertex->minimizeReferals();
    }
}
