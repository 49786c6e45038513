// Bodies whose faces come as surfaces with trimming curves.

#include "body_import/VORNTolmBRepImporter.h"

#include <utility>
#include <vector>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "attributes/VORNTolmLayerImporter.h"
#include "body_import/ko_entitytransfer.h"
#include "body_import/sheet_making.h"
#include "body_import/source_walk.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "model/ko_bodytag.h"
#include "model/ko_entitytag.h"
#include "model/named_attributes.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

using Id = VORNIdentifier;
using Source = VORNBRepExporter;

namespace {

// Brings the faces of one source body in as sheets, each face by itself.
//
// A solid's faces count their progress one by one.
class TrimmedFaces {
public:
    // makeSheets has to run before finish, which works with the faces noted on the way. The body's
    // id is kept by reference and has to outlive this object.
    TrimmedFaces(VORNTolmBRepImporter& importer, VORNBRepExporter& source, Id const& body, Gk_ImportContext* context,
                 bool ofSolid)
        : importer_(importer), source_(source), body_(body), context_(context), ofSolid_(ofSolid),
          attributes_(attributesOf(source)), transfer_(attributes_) {}

    void makeSheets(Ko_CocoonTagHandle const& sheets) {
        Ko_BaseStitchCreator creator(sheets, context_, &importer_);
        outcome const result = api_block([&] {
            importFaces(creator);
            // Comes after all faces are in, within the same block, so one failure in either step
            // leads to a single warning for the whole body.
            creator.MakeSheets();
        });
        if (!result.ok()) VORNWarningEvent::Fire("1 sheet body failed to create");
    }

    // What the source says of the faces' layers and of the body as a whole. Null stands for a face without a sheet.
    void finish(VORNDynamicArray<Ko_BodyTag*> sheets) {
        Gk_ObsWraper observer = VORNTolmTrimBodyCallback(context_);
        placeFacesOnLayers();
        if (!ofSolid_) nameShells(sheets);
        VORNIdentifiers created;
        for (Ko_BodyTag* const sheet : sheets) {
            if (!sheet) continue;
            BODY* const made = sheet->getDef();
            // What the source says of the one body goes to every sheet made from it. With three
            // sheets each gets the attributes and layers, and the end event is fired once with all
            // three.
            observer.setEntityCallback(body_.GetNativeEntity(), made);
            transfer_.transferAttributes(made, body_);
            importer_.TransferLayers(made, body_, attributes_);
            created.add({made, "TolmBRepSheet", &importer_, "TolmSheet", {}});
        }
        VORNEndTranslateEntityEvent::Fire(VORN_S_OK, body_, created);
        TagBodies(body_, attributes_, sheets);
    }

private:
    // The faces are listed before any is imported, because the progress stage needs their number
    // at its start. This also keeps the walk apart from the release of geometry in the loop.
    std::vector<Id> sourceFaces() {
        std::vector<Id> faces;
        auto const collect = [&](Id const& face) { faces.push_back(face); };
        ofSolid_ ? forEachSolidFace(source_, body_, Walk::first, collect)
                 : forEachSheetFace(source_, body_, Walk::first, collect);
        return faces;
    }

    void importFaces(Ko_BaseStitchCreator& creator) {
        faceObserver_ = VORNTolmTrimFaceCallback(context_);
        std::vector<Id> const faces = sourceFaces();
        int const count = static_cast<int>(faces.size());
        Ko_StageScope const stage("TrimFace", count, 1.0, true);
        // The surface phase counts only for solids imported without repair. The event further down
        // depends on ofSolid_ alone: three faces of a solid report 1, 2, 3, those of a sheet body
        // 1, 1, 1.
        bool const repairs = optionValue(Ko_OptionDoc::RepairTrim), countsSurfaces = ofSolid_ && !repairs;
        if (countsSurfaces) Ko_OptionDoc::ImportSurfacePhase.setMax(count);
        int done = 0;
        for (Id const& face : faces) {
            repairs ? importRepaired(creator, face) : importPlain(creator, face);
            // Each face's geometry is released as soon as the face has been imported, so that it
            // need not be held for the whole body.
            source_.ReleaseGeometryOfTopology(face, SourceTopology::Face);
            ++done;
            ko_contain([&] {
                if (countsSurfaces) Ko_OptionDoc::ImportSurfacePhase.setDone(done);
                VORNStartTranslateEntityEvent::Fire("TrimFace", "BRep", ofSolid_ ? done : 1);
            });
        }
        // Edges and vertices can be shared between faces, so their geometry goes only after the
        // last face is in.
        releaseGeometry();
    }

    void importPlain(Ko_BaseStitchCreator& creator, Id const& id) {
        // A face without loops has nothing to trim it and is made from its surface alone.
        bool const hasLoops = countParts(source_, SourceParts::loopsOfFace, id) > 0;
        FACE* const face =
            hasLoops ? creator.CreateFace(id, &source_) : creator.CreateFaceFromFreeFaceSurface(id, &source_);
        if (!face) return;
        VORNEndTranslateEntityEvent::Fire(VORN_S_OK, id, identify(face));
        describe(face, id);
    }

    // One source face may become several here. They share one end event, and each is noted in
    // repaired_ with its source for the layers later. An invalid id is neither noted nor listed in
    // the event, but its faces are still described.
    void importRepaired(Ko_BaseStitchCreator& creator, Id const& id) {
        VORNDynamicArray<FACE*> const faces = creator.CreateSheets(id, &source_);
        if (faces.count() == 0) return;
        VORNIdentifiers created;
        for (FACE* const face : faces) {
            if (id.IsValid()) {
                repaired_.emplace_back(face, id);
                created.add(identify(face));
            }
            describe(face, id);
        }
        VORNEndTranslateEntityEvent::Fire(VORN_S_OK, id, created);
    }

    Id identify(FACE* face) { return {face, "TolmBRepFace", &importer_, "TolmFace", {}}; }

    // The attributes are asked of the source face as a face, whatever it came as.
    void describe(FACE* face, Id id) {
        faceObserver_.setEntityCallback(id.GetNativeEntity(), face);
        VORNTolmBRepAttribTransfer::transferPlaneUnboundedness(face, id, attributes_);
        Ko_AttribTransfer::transferSurfUnboundedness(face, id, attributes_);
        // The tag is changed on a copy, as id is passed by value. It is set after the two calls
        // for unboundedness, which get the id as it came.
        id.SetTypeTag(Source::VORNBRepTypeFace);
        transfer_.transferAttributes(face, id);
        transfer_.transferNames(face, id, Ko_EntityTransfer::Faces);
    }

    void releaseGeometry() {
        if (!ofSolid_) return VORNBRepExporterUtils::ReleaseGeometryOf2DShells(&source_, body_, 1);
        auto const release = [&](Id const& topology, SourceTopology::Kind kind) {
            if (topology.IsValid()) source_.ReleaseGeometryOfTopology(topology, kind);
        };
        forEachSolidFace(source_, body_, Walk::again, [&](Id const& face) {
            forEachCoedge(source_, face, [&](Id const& coedge) {
                // Declared anew for each coedge, so that an id the source fails to fill is not
                // left over from the one before. A coedge without a valid edge ends after its own
                // release.
                Id edge, start, end;
                release(coedge, SourceTopology::Coedge);
                source_.GetEdgeFromCoedge(coedge, edge);
                if (!edge.IsValid()) return;
                release(edge, SourceTopology::Edge);
                source_.GetEdgeStartVertex(edge, start);
                source_.GetEdgeEndVertex(edge, end);
                release(start, SourceTopology::Vertex);
                release(end, SourceTopology::Vertex);
            });
        });
    }

    void placeFacesOnLayers() {
        // The body's layer is read once and passed along with each face.
        int const bodyLayer = layerOf(body_, attributes_);
        // Only importRepaired fills this list, so after a plain import there is nothing to do.
        // Faces that died when the sheets were made, or that belong to no body, are passed over.
        for (auto const& [face, id] : repaired_)
            if (Ko_BodyTag* const sheet = face->dead() ? nullptr : bodyFromEntity(face))
                importer_.TransferLayers(face, id, attributes_, sheet, bodyLayer);
    }

    // All sheets that came from the only shell bear its name.
    void nameShells(VORNDynamicArray<Ko_BodyTag*> const& sheets) {
        if (!attributes_ || !optionValue(Ko_OptionDoc::TransferAttribute)) return;
        // With two or more shells nothing here tells which sheet came from which, so no name is
        // given.
        if (countParts(source_, SourceParts::shellsOfBody, body_) != 1) return;
        Id shell;
        VORNString name;
        source_.GetShellFromBodyAt(body_, 0, shell);
        if (!attributes_->GetName(shell, name).IsSuccess() || name.isEmpty()) return;
        for (Ko_BodyTag* const sheet : sheets) {
            if (!sheet) continue;
            for (LUMP* const lump : detail::chain(sheet->getDef()->lump()))
                Ko_AttribTransfer::setLabel(lump->shell(), name);
        }
    }

    VORNTolmBRepImporter& importer_;
    VORNBRepExporter& source_;
    Id const& body_;
    Gk_ImportContext* context_;
    bool ofSolid_;
    // Has to stand before transfer_, which is built from it: members are initialised in the order
    // of their declaration.
    VORNAttributeExporter* attributes_;
    Ko_EntityTransfer transfer_;
    Gk_ObsWraper faceObserver_;
    std::vector<std::pair<FACE*, Id>> repaired_; // with their source faces
};

} // namespace

QEBIResult VORNTolmBRepImporter::ImportTrim(VORNBRepExporter* source, Id const& body, Gk_ImportContext* context, bool) {
    return importTrimmed(source, body, context, false);
}

// Brings the faces of a solid in as sheets. It differs from ImportTrim only in the flag, which
// decides how faces are found, progress is counted, geometry is released and whether shells are
// named. The last parameter is not used.
QEBIResult VORNTolmBRepImporter::ImportSolidTopolAsTrim(VORNBRepExporter* source, Id const& body,
                                                        Gk_ImportContext* context, bool) {
    return importTrimmed(source, body, context, true);
}

QEBIResult VORNTolmBRepImporter::importTrimmed(VORNBRepExporter* source, Id const& body, Gk_ImportContext* context,
                                               bool ofSolid) {
    // A null source returns before begun_ is raised and so doesn't count as a body begun.
    if (!source) return VORN_E_FAIL;
    ++begun_;
    Ko_CocoonTagHandle const sheets(new Ko_CocoonTag);
    // Sheets are sound as soon as they are made: to be delivered when a later step fails, or deleted with the import.
    scope_exit const gather([&] {
        // This runs in a destructor, possibly while another exception is under way, and one that
        // got out from here would end the program.
        absorb_all([&] {
            for (Ko_BodyTag* const sheet : sheets->getSolids())
                if (sheet) cocoon_->insertSolids(sheet);
        });
    });
    // The sheets are collected in a cocoon of their own and join cocoon_ only when the method is
    // left. A failure in makeSheets gives a warning there and doesn't keep finish from running on
    // the sheets that exist.
    TrimmedFaces faces(*this, *source, body, context, ofSolid);
    faces.makeSheets(sheets);
    faces.finish(sheets->extractSolids());
    return VORN_S_OK;
}

// Observers and notes on the source

Gk_ObsWraper VORNTolmTrimFaceCallback(Gk_ImportContext* context) {
    return Ko_EntityTransfer::fetchObserver(context, "Face");
}
Gk_ObsWraper VORNTolmTrimBodyCallback(Gk_ImportContext* context) {
    return Ko_EntityTransfer::fetchObserver(context, "TrimBody");
}

// The body gets the attribute only if the source names a native object for it; a failed call or a
// null object leaves the body as it is.
void TagBody(Id const& source, VORNAttributeExporter* attributes, BODY* body) {
    if (!body || !source.IsValid() || !attributes) return;
    void* object = nullptr;
    if (!attributes->GetNativePointer(source, object).IsSuccess() || !object) return;
    new VORN_SOURCE_OBJECT_ATTRIB(body, Ko_AttribName::SourceEntity, object); // the body's
}

// All sheets of one source body get the same native object, so each of them leads back to it. Null
// entries are skipped.
void TagBodies(Id const& source, VORNAttributeExporter* attributes, VORNDynamicArray<Ko_BodyTag*>& bodies) {
    for (Ko_BodyTag* const body : bodies)
        if (body) TagBody(source, attributes, body->getDef());
}
