#pragma once

#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"

#include "foundation/export.h"
#include "geometry_import/curves/settle_edge.h"

#include "body_import/topology/VORNTolmEntityPairs.h"
#include "body_import/topology/body_making.h"

class BODY;
class Gk_ImportContext;
class LUMP;
class SHELL;
class VORNAttributeExporter;
class VORNTolmAliasAttributeImporter;
class VORNTolmBRepImporter;
class VORNTolmGeometryImporter;

// Rebuilds one source body as kernel topology.
//
// Every source entity becomes one kernel entity, however many others refer to it: the first look-up makes it, with
// all that hangs below it, every later one finds it again. The creator's end deletes none of them.
//
//     VORNTolmBRepCreator creator(source, context, importer);
//     creator.CreateBody(body);                               // one of the three builders, once
//     for (Ko_BodyTag* made : creator.DoImport()->extractSolids()) ...
class VORN_TOLM_EXPORT VORNTolmBRepCreator : public Ko_BodyCntl {
public:
    VORNTolmBRepCreator(VORNBRepExporter* source, Gk_ImportContext* context, VORNTolmBRepImporter* importer);  // borrowed
    virtual ~VORNTolmBRepCreator();

    virtual Ko_CocoonTagHandle DoImport();                     // the bodies built so far; shared, not copied

    // The kernel entity of a source entity. With `create` false, and in FindFace, null for one not made or deleted since.
    virtual FACE*   GetFace(VORNIdentifier const& face);
    virtual LOOP*   GetLoop(VORNIdentifier const& loop);
    virtual VERTEX* GetVertex(VORNIdentifier const& vertex);   // null for an invalid identifier, as from GetEdge
    virtual COEDGE* GetCoedge(VORNIdentifier const& coedge, bool create);
    virtual EDGE*   GetEdge(VORNIdentifier const& edge, bool create);
    FACE*           FindFace(VORNIdentifier const& face);

    // The builders. Each leaves one body in the container, or none when the source has no faces.
    void CreateBody(VORNIdentifier const& body);                       // from lumps
    void CreateTopologyBodyFromSheet(VORNIdentifier const& body);      // from shells: a lump each, double-sided faces
    void CreateBodyFromFaces(VORNIdentifier const& body);              // from loose faces, joined where they share edges

    // Their steps, in the order in which they run.
    void FixAllEntities(VORNIdentifier const& body);           // geometry and attributes, from faces down to edges
    void FixVertices();                                        // every vertex gets the edges that meet there
    void PopulateLump(VORNIdentifier const& lump, LUMP* made); // into a new, empty lump
    void PopulateShell(VORNIdentifier const& shell, SHELL* made, bool solid);  // likewise; not solid: double-sided faces
    void SetAssociationData(VORNIdentifier const& body);       // attributes of vertices, lumps and the finished bodies
    void MinimizeVertexReferals();                             // a vertex keeps one edge for each fan of faces round it
    void DeleteLooseEntities();                                // what ended up in no body; also when a builder breaks off

    // Notes on the created entity where it comes from and what else its source is called.
    void TransferAliasAttributes(VORNIdentifier const& source, BODY* created);
    void TransferAliasAttributes(VORNIdentifier const& source, FACE* created);
    void TransferAliasAttributes(VORNIdentifier const& source, EDGE* created);
    void TransferAliasAttributes(VORNIdentifier const& source, VERTEX* created);

    VORNBRepExporter*     GetBRep() const { return source_; }  // these three may be null
    Gk_ImportContext*     GetImportContext() const { return context_; }
    VORNTolmBRepImporter* GetBRepImporter() const { return importer_; }
    VORNMorph3D           GetMorph() const;                    // from the source into the target; the identity without a context
    VORNTolmGeometryImporter* GetConverter() const;            // the default geometry importer, while it is asked for; or null

    // Traces are parameter curves. A face whose surface is there hands on those of its source's coedges, in the parameters to
    // which the map leads. What the source says of their course is kept for the time when all edges are settled.
    void TakeTraces(VORNIdentifier const& face, FACE* made, Gk_BiLinMap const& map);
    bool HasTakenTraces(FACE const* face) const;
    void KeepStretch(COEDGE const* coedge, QEBinterval const& told);
    void KeepCourse(EDGE* edge, QEBinterval const& domain) { courses_.push_back({edge, domain}); }   // likewise, of an edge

protected:
    VORNAttributeExporter* GetAttributeExporter() const { return attributes_; }
    int  layerOf(VORNIdentifier const& body) const;            // -1: none
    void placeOnLayer(ENTITY* created, VORNIdentifier const& source, int bodyLayer) const;

private:
    struct Way;                                                // in which the three builders differ
    struct Pass;                                               // and those over faces and edges
    void build(VORNIdentifier const& body, Way const& way);
    bool createFaces(Way const& way);                          // false: there is none
    void createEdges();
    void removeBareFaces(char const* warning);                 // those that got no surface
    bool hasLooseFaces() const;
    void deleteFromAbove();
    template <class Catalogue> void fixAll(Catalogue& entities, Pass const& pass, int bodyLayer);
    void transferAliases(VORNIdentifier const& source, ENTITY* created);
    void takeTrace(VORNIdentifier const& coedge, COEDGE* made, Gk_BiLinMap const& map);
    Gk_BiLinMap const& mapOf(VORNIdentifier const& face, FACE* made);
    void settleCreatedFaces();                                        // all that edges can't know without their loops

    VORNTolmFaceCatalogue   faces_;
    VORNTolmLoopCatalogue   loops_;
    VORNTolmCoedgeCatalogue coedges_;
    VORNTolmEdgeCatalogue   edges_;
    VORNTolmVertexCatalogue vertices_;
    std::vector<std::pair<VORNIdentifier, LUMP*>> lumps_;      // filled by CreateBody alone
    BODY*                   unfinished_ = nullptr;             // goes again when the source fails or the user cancels
    std::vector<ToldEdge>   courses_;                          // of edges that have their curves, until all have them
    ToldStretches           told_;                             // of the coedges that have a trace
    std::unordered_map<FACE const*, Gk_BiLinMap> maps_;        // from the source's parameters to the kernel's

    VORNBRepExporter*      source_;
    VORNAttributeExporter* attributes_ = nullptr;              // the source's, asked for once
    Gk_ImportContext*      context_;
    VORNTolmBRepImporter*  importer_;
    std::unique_ptr<VORNTolmAliasAttributeImporter> aliases_;  // made at the first transfer
};
