#pragma once

#include <functional>
#include <memory>

#include "platform/framework/documents/brep_importer.h"
#include "platform/framework/documents/import_machine.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"
#include "foundation/hash_map.h"
#include "model/ko_cocoontag.h"

class BODY;
class ENTITY;
class Ko_BodyTag;
class Ko_DocumentTag;
class QEBGROUP;
class VORNAttributeExporter;
class VORNBRepExporter;
class VORNGeometryExporter;
class VORNTolmBRepCreator;
class VORNTolmGeometryImporter;
class VORNTolmLayerImporter;
class VORNTolmMTPostProcessWork;

// Brings the bodies of any format into a kernel document.
//
// The framework makes it over the target document, sets the options, then calls DoImport and DoPostProcess. DoImport
// gathers the bodies in the importer; DoPostProcess heals them and hands them to the document. A body that fails is
// left out and the next one imported. Only the user's cancellation and a lack of memory end DoImport, as exceptions.
class VORN_TOLM_EXPORT VORNTolmBRepImporter : public VORNDefaultBRepImporter {
public:
    explicit VORNTolmBRepImporter(VORNDocument* document);
    ~VORNTolmBRepImporter() override;                          // restores kernel options, deletes a cancelled import

    // What the framework calls, in this order.
    QEBIResult SetRequiredOptions(VORNOptions const& options) override;
    QEBIResult ProcessUserOptions() override;
    QEBIResult SetExporterOptions(VORNExportRepresentation* source) override;
    QEBIResult DoImport(VORNExportRepresentation* source) override;            // 2: there was nothing to translate
    QEBIResult DoPostProcess() override;

    // The kernel face of a source face, as long as no other body has come as topology since.
    QEBIResult GetIdsCreatedFrom(VORNIdentifier const& source, VORNIdentifiers& created) override;
    bool AddBody(void* body) override;                         // straight to the document
    bool AddAssembly(void* assembly) override;

    // The steps of DoImport. ImportBRep makes a context when it gets none; CopyBRepData is the whole road when the source
    // serves kernel bodies already.
    QEBIResult ImportBRep(VORNExportRepresentation* source, Gk_ImportContext* context);
    QEBIResult CopyBRepData(VORNBRepExporter* source, Gk_ImportContext* context);
    QEBIResult ImportBodies(VORNBRepExporter* source, Gk_ImportContext* context);
    QEBIResult ImportFreeSurfaces(VORNBRepExporter* source, Gk_ImportContext* context);
    QEBIResult ImportFreeCurves(VORNBRepExporter* source, Gk_ImportContext* context);
    QEBIResult ImportFreePoints(VORNBRepExporter* source, Gk_ImportContext* context);

    // One body. ImportBody sends each kind of its content down the road that suits the two formats; 2: there was none.
    // The stitch flags are not read: trimmed faces stay apart.
    QEBIResult ImportBody(VORNBRepExporter* source, VORNIdentifier const& body, Gk_ImportContext* context);
    QEBIResult ImportSolidTopology(VORNBRepExporter* source, VORNIdentifier const& body, Gk_ImportContext* context);
    QEBIResult ImportSheetTopology(VORNBRepExporter* source, VORNIdentifier const& body, Gk_ImportContext* context);
    QEBIResult ImportFacesFromBody(VORNBRepExporter* source, VORNIdentifier const& body, Gk_ImportContext* context);
    QEBIResult ImportWire(VORNBRepExporter* source, VORNIdentifier const& body, Gk_ImportContext* context);  // and points
    QEBIResult ImportTrim(VORNBRepExporter* source, VORNIdentifier const& body, Gk_ImportContext* context, bool stitch);
    QEBIResult ImportSolidTopolAsTrim(VORNBRepExporter* source, VORNIdentifier const& body, Gk_ImportContext* context,
                                      bool stitch);
    using VORNDefaultBRepImporter::ImportTrim;                 // the framework's forms stay in reach
    using VORNDefaultBRepImporter::ImportWire;

    // One piece of free geometry, as a body of its own that is marked as free.
    QEBIResult ImportFreeSurface(VORNGeometryExporter* geometry, VORNIdentifier const& item, Gk_ImportContext* context);
    QEBIResult ImportFreeCurve(VORNGeometryExporter* geometry, VORNIdentifier const& item, Gk_ImportContext* context);
    QEBIResult ImportFreePoint(VORNGeometryExporter* geometry, VORNIdentifier const& item, Gk_ImportContext* context);

    // The bodies gathered so far.
    int         GetNumberOfBodies() const;
    Ko_BodyTag* GetBodyAt(int index) const;                    // null outside the count
    QEBIResult  Repair();                                      // heals them at once

    // The steps of DoPostProcess.
    QEBIResult SetEntitiesToBaseDocFrom(Ko_DocumentTag*& tag); // hands over what was made for that document
    void       UpdateConversionSummary();

    // The default geometry importer, which all roads share. There is none unless UseDefaultGeomImporter is on.
    void InitializeGeometryImporter(VORNBRepExporter* source, VORNMorph3D const& morph);
    VORNTolmGeometryImporter* GetGeometryImporter() const { return geometryImporter_.get(); }

    // Puts an entity on its source's layer, unless that is its body's own.
    void TransferLayers(ENTITY* entity, VORNIdentifier const& source, VORNAttributeExporter* attributes,
                        Ko_BodyTag* body = nullptr, int bodyLayer = -1);

    // What the document has of layers. False when it is of no use here, and then the next need not be called.
    bool setLayerList(VORNDynamicArray<QEBGROUP*>& layers);    // not read: they are known from the start
    bool setLayerAttributeMap(VORNHashMap<QEBGROUP*, bool>* map);              // copied
    bool setLayerFilterList(VORNDynamicArray<QEBGROUP*>& filters);             // always false

private:
    QEBIResult importTopology(VORNBRepExporter* source, VORNIdentifier const& body, Gk_ImportContext* context,
                              void (VORNTolmBRepCreator::*build)(VORNIdentifier const&));
    QEBIResult importTrimmed(VORNBRepExporter* source, VORNIdentifier const& body, Gk_ImportContext* context, bool ofSolid);
    struct FreeKind;                                           // in which surfaces, curves and points differ
    QEBIResult importFree(VORNBRepExporter* source, Gk_ImportContext* context, FreeKind const& kind);
    void       gatherFrom(VORNTolmBRepCreator& creator) noexcept;      // its bodies
    void       importStages(VORNBRepExporter* source, Gk_ImportContext* context);
    void       handOverLayers();                               // to the layer importer
    void       keepLayers(BODY* copy);
    void       deleteAll();                                    // that was made so far and not handed over
    QEBIResult wholeOrGone(std::function<QEBIResult()> const& work);               // work that an exception leaves costs all that was made
    QEBIResult postProcessInBatch(bool isLast);                // on a thread of the pool
    QEBIResult finishBatch();                                  // waits for all documents and hands them over

    std::unique_ptr<Ko_DocumentTag>           document_;
    Ko_CocoonTagHandle                        cocoon_;         // the bodies gathered so far
    std::unique_ptr<VORNTolmBRepCreator>      creator_;        // of the last body that came as topology
    std::unique_ptr<VORNTolmGeometryImporter> geometryImporter_;
    std::unique_ptr<VORNTolmLayerImporter>    layerImporter_;
    int                                       layersInDocument_ = 0;   // the first ones; the others are this import's own
    int                                       present_          = 0;   // so many entities were in the target before
    bool                                      isBrokenOff_ = false;    // nothing is left to finish
    int                                       begun_            = 0;   // bodies, whether or not they came to something

    std::shared_ptr<VORNTolmMTPostProcessWork> batch_;                 // repairs the document, or has done so; null: no batch
};

// Makes an importer over the target document: 0, or 0x1000001 and null.
extern "C" VORN_TOLM_EXPORT long VORNCreateTolmBRepImporter(VORNDocument* document, VORNBRepImporter** out);

// Who wants to know what became of each trimmed face, and of its sheet body.
Gk_ObsWraper VORNTolmTrimFaceCallback(Gk_ImportContext* context);
Gk_ObsWraper VORNTolmTrimBodyCallback(Gk_ImportContext* context);

// Notes on a body which source object it came from.
void TagBody(VORNIdentifier const& source, VORNAttributeExporter* attributes, BODY* body);
void TagBodies(VORNIdentifier const& source, VORNAttributeExporter* attributes, VORNDynamicArray<Ko_BodyTag*>& bodies);
