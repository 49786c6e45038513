#pragma once

#include <memory>
#include <vector>

#include "platform/kernel/entities/entity_list.h"
#include "platform/framework/base/morphs.h"
#include "platform/framework/base/option_scope.h"
#include "platform/framework/base/result.h"
#include "platform/framework/documents/stand_ins.h"
#include "platform/connector/tolm_document.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"
#include "foundation/hash_map.h"
#include "model/VORNKOCacheMap.h"
#include "model/ko_placements.h"

class Ko_AssemblyTag;
class Ko_BodyTag;
class Ko_CocoonTag;
class QEBCOLLECTION;
class QEBGROUP;
class VORNExportRepresentation;
class VORNOptions;

// The library's side of one framework document: the bodies, assemblies, layers, layer filters and collections
// that a conversion works on.
//
// An exporter loads them from the framework document (GetBRepEntities) and walks them. An importer adds what it
// has made (AddBody, AddAssembly) and finishes it (PostProcess). Bodies of every kind are called solids here, and so are
// the free vertices that PostProcess makes of point bodies.
//
// The lists own no entity; members that delete any say so. From construction to destruction the kernel runs with
// the options that conversions need, and afterwards has its own options and file units again.
class VORN_TOLM_EXPORT Ko_DocumentTag {
public:
    explicit Ko_DocumentTag(VORNTolmDocument* document);       // not owned, may be null; cleans both cache maps
    virtual ~Ko_DocumentTag();                                 // as Clear
    Ko_DocumentTag(Ko_DocumentTag const&) = delete;
    Ko_DocumentTag& operator=(Ko_DocumentTag const&) = delete;

    VORNTolmDocument* GetBaseDoc() { return document_; }
    // The options of a conversion that leaves this object to a thread of the pool. Whoever goes on with it enters them.
    void KeepInternalOptions() { options_ = framework_detail::options_at_work(); }
    std::shared_ptr<framework_detail::option_set> const& GetInternalOptions() const { return options_; }

    // Loading from the framework document
    QEBIResult GetBRepEntities();                              // loose faces, wires and edges become bodies; always 0.
                                                               // Points that a group owns are lent to bodies until Clear
    void SeparateBodiesAndNonBodies(ENTITY_LIST const& in, ENTITY_LIST& bodies, ENTITY_LIST& layers, ENTITY_LIST& filters,
                                    ENTITY_LIST& wcs, ENTITY_LIST& sets);    // collections join the document's own; the
                                                               // points that groups own count as if they were listed
    void MarkPreprocessDone();
    bool IsPreprocessDone() const { return preprocessDone_; }

    // Solids. `alsoNative`: the framework document's entity list follows.
    int         GetNumberOfSolids() const;                     // with the null entries that RemoveBody leaves
    Ko_BodyTag* GetSolidAt(int i) const;                       // null outside the count
    VORNDynamicArray<Ko_BodyTag*> GetSolids() const { return solids_; }
    QEBIResult  GetSolidEntityList(ENTITY_LIST& out);          // adds to out; always 0
    bool appendSolid(Ko_BodyTag* body, bool alsoNative);       // null is passed over; always true
    bool appendSolids(ENTITY_LIST const& list);                // always true
    bool AddBody(void* body);                                  // appendSolid, the framework document left alone
    void RemoveBody(Ko_BodyTag* body, bool alsoNative);        // leaves null in its place
    void RemoveBodyAt(int i);                                  // later ones close up
    void ClearBodies(bool alsoNative);
    // What stands for each solid now, place by place; nothing where it is not to go out. New bodies are this object's, and
    // assemblies place them in the solid's stead until Clear. The framework document keeps what it lists.
    void ReplaceSolids(std::vector<VORNDynamicArray<Ko_BodyTag*>> const& now);
    void TakeTurn() { placed_.TakeTurn(); }                    // from other exports that send what these assemblies place
    bool IsHosts(Ko_BodyTag* solid) const;                     // the framework document lists it: it must stay as it is
    VORNStandIns& GetStandIns() { return standIns_; }          // of the host's bodies, until Clear
    void fixEntityTransform();                                 // carries each body's transform into its geometry. For
    void RemoveCellularTopology();                             // siblings, both: exports prepare each body for itself

    // Assemblies
    bool AddAssembly(void* assembly);                          // always true
    VORNDynamicArray<Ko_AssemblyTag*> GetAssemblies() const { return assemblies_; }

    // A new assembly, which does not join the document; null when the kernel fails or a transform is missing. The bodies
    // of bodyArrays[i] are placed by partTransforms[i], subAssemblies[k] by subTransforms[k]; null entries and free
    // vertices are left out.
    Ko_AssemblyTag* createAssembly(VORNMorph3D const& rootTransform, VORNDynamicArray<VORNMorph3D> partTransforms,
                                   VORNDynamicArray<VORNDynamicArray<Ko_BodyTag*>> bodyArrays,
                                   VORNDynamicArray<VORNMorph3D> subTransforms, VORNDynamicArray<Ko_AssemblyTag*> subAssemblies);

    // Layers, known by their ID, and layer filters, known by their label. The plural forms merge: a group whose ID or
    // label the document has already gives its members to the group that came first. Any other is kept.
    bool AddLayer(QEBGROUP* layer);                            // as it is; false for null
    bool AddLayerFilter(QEBGROUP* filter);
    bool AddLayers(ENTITY_LIST const& layers);                 // always true, like the next three
    bool AddLayers(VORNDynamicArray<QEBGROUP*> const& layers); // passes over those without an ID
    bool AddLayerFilters(ENTITY_LIST const& filters);          // these two pass over those without a label
    bool AddLayerFilters(VORNDynamicArray<QEBGROUP*> const& filters);
    void moveEntitiesFromOneGroupToAnother(QEBGROUP* from, QEBGROUP* to);
    bool findGroupById(int id, QEBGROUP*& out);                // the first such layer; false: none, out untouched
    bool findGroupByName(char const* name, QEBGROUP*& out);    // a layer too, never a filter

    int        GetNumberOfLayers() const;
    int        GetNumberOfLayerFilters();
    QEBGROUP*  GetLayerAt(int i) const;                        // null outside the count
    QEBGROUP*  GetLayerFilterAt(int i);
    VORNDynamicArray<QEBGROUP*>& GetLayers() { return layers_; }
    VORNDynamicArray<QEBGROUP*>& GetLayerFilters() { return layerFilters_; }
    QEBIResult GetLayerVec(VORNDynamicArray<QEBGROUP*>& out);  // these four add to out; always 0
    QEBIResult GetLayerFilterVec(VORNDynamicArray<QEBGROUP*>& out);
    QEBIResult GetLayerEntityList(ENTITY_LIST& out);
    QEBIResult GetLayerFilterEntityList(ENTITY_LIST& out);
    VORNHashMap<QEBGROUP*, bool>* GetLayerAttMap() { return &layerAttributes_; }    // the layers that have their attributes
    void ClearLayerAndLayerFilters();                          // the groups stay in the model
    void ReleaseLayerAndLayerFilters();                        // deletes the groups

    // Collections
    bool AppendCollection(QEBCOLLECTION* collection);          // false for null
    void AddCollection(QEBCOLLECTION* collection);             // null too
    int  GetNumberOfCollections() const;
    QEBCOLLECTION* GetCollectionAt(int i) const;               // null outside the count
    VORNDynamicArray<QEBCOLLECTION*>& GetCollections() { return collections_; }

    // The end of an import; each answers 0, whatever it met, but PostProcess fails when the repair leaves nothing.
    QEBIResult PostProcess();                                  // checks, heals, then MakeAcornBodies, as the options say
    QEBIResult Validate();                                     // checks every solid and reports how many passed
    QEBIResult MakeAcornBodies();                              // bodies that are one point become free vertices
    Ko_CocoonTag* createCocoon();                              // new and empty; the caller's

    // Emptying
    int  GetNumberOfEntities() const;                          // solids, assemblies, layers and layer filters
    void Clear();                                              // all but the collections; deletes point bodies that became vertices
    void empty();                                              // deletes the bodies, and the assemblies with all they reach

    // What each side of a conversion asks of the other, and of the kernel
    static QEBIResult SetExporterOptions(VORNExportRepresentation* exporter);      // on an import's source; null: VORN_E_FAIL
    static QEBIResult GetRequiredOptions(VORNOptions& options);                    // adds those for an export's target; always 0
    static QEBIResult SetRequiredOptionsOfKernel(VORNOptions const& options);      // always 0
    void GetOriginalKernelOptionsValues();                     // these two: by constructor and destructor, once each
    void ResetOriginalKernelOptionsValues();

    // Topology caches, shared by all documents of the process
    static VORNKOCacheMap      bodyCacheMap;
    static VORNKOShellCacheMap shellCacheMap;
    void FillCache(Ko_BodyTag* body);                          // the body and its shells; nothing when it has a record
    void FillCache();                                          // every solid
    static void ReleaseCache(Ko_BodyTag* body);                // before a solid is deleted: its address may serve another

private:
    void TakePointsBack();
    Ko_PlacedPieces::Pieces WithPiecesSoFar(Ko_PlacedPieces::Pieces pieces);

    struct KernelState;                                        // what goes back to the kernel when this does

    VORNDynamicArray<Ko_BodyTag*>     solids_;
    int                               emptyInFront_ = 0;       // at least so many null entries come before the first solid
    VORNDynamicArray<Ko_AssemblyTag*> assemblies_;
    VORNDynamicArray<QEBGROUP*>       layers_;
    VORNDynamicArray<QEBGROUP*>       layerFilters_;
    VORNHashMap<QEBGROUP*, bool>      layerAttributes_;
    VORNDynamicArray<QEBCOLLECTION*>  collections_;
    VORNTolmDocument*                 document_;
    std::shared_ptr<framework_detail::option_set> options_;
    bool                              preprocessDone_ = false;
    std::unique_ptr<KernelState>      kernelState_;
    ENTITY_LIST                       disposal_;               // deleted by Clear
    Ko_PlacedPieces                   placed_;                 // bodies of this object's, until then
    VORNStandIns                      standIns_;
    ENTITY_LIST                       lentPoints_;             // free vertices, in bodies that are this object's
};
