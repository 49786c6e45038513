// Surfaces, curves and points that belong to no body.

#include "body_import/VORNTolmBRepImporter.h"

#include <utility>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "body_import/entity_making.h"
#include "body_import/ko_entitytransfer.h"
#include "body_import/sheet_making.h"
#include "body_import/source_walk.h"
#include "foundation/import_stages.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/source_numbers.h"
#include "model/ko_bodytag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/runtime/blocks.h"

using Id = VORNIdentifier;

// Lets one loop serve surfaces, curves and points: it holds the texts for messages and the member
// pointers that count the items, fetch the i-th and import one. ImportFreeSurfaces,
// ImportFreeCurves and ImportFreePoints each fill one in and pass it to importFree, which works
// through the items.
struct VORNTolmBRepImporter::FreeKind {
    char const *name, *noun;
    QEBIResult (VORNBRepExporter::*count)(int& count);
    QEBIResult (VORNBRepExporter::*at)(int i, Id& item);
    QEBIResult (VORNTolmBRepImporter::*import)(VORNGeometryExporter*, Id const&, Gk_ImportContext*);
};

// count and geometry start at 0 and null, so a source that reports nothing leads to an empty loop.
// If there are items but geometryOf gives null, the import of each valid item returns VORN_E_FAIL.
QEBIResult VORNTolmBRepImporter::importFree(VORNBRepExporter* source, Gk_ImportContext* context, FreeKind const& kind) {
    int count = 0;
    VORNGeometryExporter* geometry = nullptr;
    ko_contain([&] {
        (source->*kind.count)(count);
        if (count > 0) geometry = geometryOf(*source);
    });
    return importEach(count, kind.name, "BRep", [&](int i) -> QEBIResult {
        Id item;
        // Counted before the fetch, so an item that turns out invalid or breaks off has been
        // counted as begun as well.
        ++begun_;
        (source->*kind.at)(i, item);
        // The result alone can't tell whether a body was made, since the import methods return
        // VORN_S_OK also when no shape came out. So the count is compared: 4 before and 5 after
        // means a new body, 4 and 4 leads to the warning. An invalid item is not imported at all
        // and ends in the same warning.
        int const before = cocoon_->getSolids().count();
        QEBIResult const result = item.IsValid() ? (this->*kind.import)(geometry, item, context) : VORN_S_OK;
        if (cocoon_->getSolids().count() == before)
            VORNWarningEvent::Fire("A free %s could not be made and is left out", kind.noun);
        return result;
    });
}

QEBIResult VORNTolmBRepImporter::ImportFreeSurfaces(VORNBRepExporter* source, Gk_ImportContext* context) {
    using Source = VORNBRepExporter;
    // The braces fill FreeKind in the order of its fields. The first two are both plain strings,
    // name for the loop and noun for the warning, so the compiler would not notice if they were
    // exchanged.
    return importFree(source, context,
                      {"FreeSurface", "surface", &Source::GetNumberOfFreeSurfaces, &Source::GetFreeSurfaceAt,
                       &VORNTolmBRepImporter::ImportFreeSurface});
}
QEBIResult VORNTolmBRepImporter::ImportFreeCurves(VORNBRepExporter* source, Gk_ImportContext* context) {
    using Source = VORNBRepExporter;
    return importFree(source, context,
                      {"FreeCurve", "curve", &Source::GetNumberOfFreeCurves, &Source::GetFreeCurveAt,
                       &VORNTolmBRepImporter::ImportFreeCurve});
}
QEBIResult VORNTolmBRepImporter::ImportFreePoints(VORNBRepExporter* source, Gk_ImportContext* context) {
    using Source = VORNBRepExporter;
    return importFree(source, context,
                      {"FreePoint", "point", &Source::GetNumberOfFreePoints, &Source::GetFreePointAt,
                       &VORNTolmBRepImporter::ImportFreePoint});
}

// Each body joins the others as soon as it is made, so that it is not lost when a later step fails.

QEBIResult VORNTolmBRepImporter::ImportFreeSurface(VORNGeometryExporter* geometry, Id const& item,
                                                   Gk_ImportContext* context) {
    if (!geometry) return VORN_E_FAIL;
    VORNAttributeExporter* const attributes = attributesOf(*geometry);
    Ko_EntityTransfer const transfer(attributes);
    // The creator is given a new cocoon of its own instead of cocoon_; the body around its face is
    // put into cocoon_ explicitly below.
    Ko_BaseStitchCreator creator(Ko_CocoonTagHandle(new Ko_CocoonTag), context, this);
    // The outcome of the block is not read. A surface that yields no body is noticed by
    // importFree, which sees that cocoon_ has not grown.
    api_block([&] {
        FACE* const face = creator.CreateFaceFromFreeSurface(geometry, item);
        BODY* const body = face ? makeSheetBody(face) : nullptr;
        if (body) {
            cocoon_->insertSolids(Ko_BodyTag::of(body));
            // A plane gets both marks of unboundedness, a spline surface only the second, any
            // other surface neither. For those others the source attributes go to the body alone,
            // while the name goes to the face in every case.
            bool const isPlane = is_PLANE(face->geometry());
            if (isPlane) VORNTolmBRepAttribTransfer::SetPlaneUnboundedness(face);
            if (isPlane || is_SPLINE(face->geometry())) { // hosts know the others by their body's attributes alone
                Ko_AttribTransfer::setSurfUnBoundness(face);
                transfer.transferAttributes(face, item);
            }
            transfer.transferNames(face, item, Ko_EntityTransfer::Faces);
        }
        // Stands before the early return, so that listeners hear of the surface even if no body
        // came of it.
        VORNStartTranslateEntityEvent::Fire("FreeSurface", "BRep", 1);
        if (!body) return;
        // The mark by which kindOf later counts this body under free surfaces instead of sheets.
        VORNTolmBRepAttribTransfer::SetFreeSurface(body);
        transfer.transferAttributes(body, item);
        TransferLayers(body, item, attributes);
    });
    return VORN_S_OK;
}

// The way goes from curve to edge to wire body. Wherever one of these comes out null, the method
// returns VORN_S_OK and leaves cocoon_ as it was, which makes importFree warn.
QEBIResult VORNTolmBRepImporter::ImportFreeCurve(VORNGeometryExporter* geometry, Id const& item,
                                                 Gk_ImportContext* context) {
    if (!geometry) return VORN_E_FAIL;
    double start = 0.0, end = 0.0;
    bool const hasDomain = checked(geometry->GetCurveDomain(item, start, end), start, end).IsSuccess();
    // A domain given backwards is turned round: 5 to 2 becomes 2 to 5. Without a usable domain
    // both numbers are ignored and 0 to 1 is taken.
    if (end < start) std::swap(start, end);
    Gk_Domain const domain =
        hasDomain ? Gk_Domain(start, end, Gk_Def::FuzzKnot) : Gk_Domain(0.0, 1.0, Gk_Def::FuzzKnot);
    VORNTolmCurveImporter importer(geometry, item, domain, QEBresfit, morphOf(context), false, true);
    importer.CreateCurve();
    curve* const shape = importer.GetCurve();
    if (!shape) return VORN_S_OK;
    if (!shape->param_range().is_finite()) shape->limit(QEBinterval(0.0, 1.0)); // a line that the source calls endless
    EDGE* edge = nullptr;
    api_make_edge_from_curve(shape, edge);
    BODY* const body = edge ? makeWireBody(edge) : nullptr;
    if (!body) return VORN_S_OK;

    cocoon_->insertSolids(Ko_BodyTag::of(body));
    VORNTolmBRepAttribTransfer::SetFreeCurve(body);
    // With this option off the curve is still delivered and marked as free, but gets no mark of
    // unboundedness, no source attributes and no layers.
    if (!optionValue(Ko_OptionDoc::TransferAttribute)) return VORN_S_OK;
    // A straight edge gets the mark even if the source gave it a domain, and so does any curve
    // whose domain had to be replaced by 0 to 1.
    if (!hasDomain || is_STRAIGHT(edge->geometry())) Ko_AttribTransfer::SetCurveUnboundness(edge);
    VORNAttributeExporter* const attributes = attributesOf(*geometry);
    Ko_EntityTransfer(attributes).transferAttributes(body, item);
    TransferLayers(body, item, attributes);
    return VORN_S_OK;
}

QEBIResult VORNTolmBRepImporter::ImportFreePoint(VORNGeometryExporter* geometry, Id const& item,
                                                 Gk_ImportContext* context) {
    if (!geometry) return VORN_E_FAIL;
    QEBposition place;
    // No readable position means no body, but not an error: the unchanged count in cocoon_ lets
    // importFree report it.
    if (!readPoint(*geometry, item, morphOf(context), place)) return VORN_S_OK;
    VERTEX* vertex = nullptr;
    BODY* body = nullptr;
    // The vertex is caught inside the expression because it is needed by itself afterwards:
    // attributes go to it as well as to the body, and the name goes to it alone.
    all_or_nothing([&] { body = makePointBody(vertex = new VERTEX(new APOINT(place))); });
    if (!body) return VORN_S_OK;

    cocoon_->insertSolids(Ko_BodyTag::of(body));
    VORNTolmBRepAttribTransfer::SetFreePoint(body);
    VORNAttributeExporter* const attributes = attributesOf(*geometry);
    Ko_EntityTransfer const transfer(attributes);
    transfer.transferAttributes(vertex, item);
    transfer.transferAttributes(body, item);
    transfer.transferNames(vertex, item, Ko_EntityTransfer::Vertices);
    TransferLayers(vertex, item, attributes);
    // The vertex has its layers in either case. The body gets them too unless the option asks for
    // point bodies to be put out as vertices.
    if (!optionValue(Ko_OptionDoc::OutputAcornBodyAsVERTEX)) TransferLayers(body, item, attributes);
    transfer.transferPointSet(body, item);
    return VORN_S_OK;
}
