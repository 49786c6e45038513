#pragma once

#include "foundation/export.h"

class ENTITY;
class Ko_BodyTag;
class Ko_DocumentTag;
struct bs3_surf_def;

// Prepares bodies for their export, as the target format needs them.
//
// The exporter calls preProcessBodies once a document, before anybody counts its bodies, and PreProcessBody each time
// the framework asks for a body that isn't the host's, before its topology is cached. The first PreprocessBodyPreProcess
// option that is on names the format. Failures are not reported.
//
// What the document's host lists stays as it is. preProcessBodies tries both on it: a body that neither would change goes
// out itself, and is ready; in place of any other goes a copy.
class VORN_TOLM_EXPORT VORNPreprocessTolmUtils {
public:
    VORNPreprocessTolmUtils() = delete;

    // The document's solids give way to those that are fit for export. Null: nothing.
    static void preProcessBodies(Ko_DocumentTag* document);   // for the target that the options name

    // For sibling libraries: the same for one target.
    static void preProcessBodiesLorn(Ko_DocumentTag* document);
    static void preProcessBodiesPell(Ko_DocumentTag* document);
    static void PreProcessBodiesStep(Ko_DocumentTag* document);
    static void preProcessBodiesVda(Ko_DocumentTag* document);
    static void preProcessBodiesIges(Ko_DocumentTag* document);
    static void preProcessBodiesGeneric(Ko_DocumentTag* document);
    static void preProcessBodiesIdeas(Ko_DocumentTag* document);
    static void preProcessBodiesCompare(Ko_DocumentTag* document);
    static void preProcessBodiesDefault(Ko_DocumentTag* document);

    // One body, in place.
    static void PreProcessBody(Ko_BodyTag* body);
    static void PreProcessBodyLorn(Ko_BodyTag* body);
    static void PreProcessBodyPell(Ko_BodyTag* body);
    static void PreProcessBodyStep(Ko_BodyTag* body);
    static void PreProcessBodyVda(Ko_BodyTag* body);
    static void PreProcessBodyIges(Ko_BodyTag* body);
    static void PreProcessBodyGeneric(Ko_BodyTag* body);
    static void PreProcessBodyIdeas(Ko_BodyTag* body);
    static void PreProcessBodyDefault(Ko_BodyTag* body);

    // Their steps.
    static bool removeScarEdges(Ko_BodyTag* body);             // with the same loop on both sides; true: there were some
    static bool removeScarEdges(Ko_DocumentTag* document);
    static void RemoveFacesWithNoGeometry(Ko_BodyTag* body);   // with a warning for each
    static void ReparametrizeBadFaces(Ko_BodyTag* body);       // spline faces that crowd many knots into a tiny range
    static int  GetUniqueKnotsU(bs3_surf_def* const& shape);   // distinct ones
    static int  GetUniqueKnotsV(bs3_surf_def* const& shape);
    static void SplineConvertVantriUnsupportedSurfaces(Ko_BodyTag* body);          // those that the framework has no form for

    // For VDA-FS, which takes bodies of B-splines: an entity as such a body. Null: it can't become one.
    static bool        vendel_supported_entity(ENTITY* entity);
    static Ko_BodyTag* vendel_splconvert_entity(ENTITY* entity);
    static Ko_BodyTag* vendel_splconvert_body(Ko_BodyTag* body);
};
