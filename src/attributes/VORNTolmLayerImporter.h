#pragma once

#include "platform/framework/base/result.h"

#include "foundation/dynamic_array.h"
#include "foundation/hash_map.h"

class ENTITY;
class Ko_BodyTag;
class QEBGROUP;
class VORNAttributeExporter;
class VORNIdentifier;
class VORNString;

// The number of the layer that the source has the entity on. -1: none, whatever number a failed answer leaves behind.
int layerOf(VORNIdentifier const& source, VORNAttributeExporter* exporter);

// Puts created entities on the layers that the source has them on.
//
// A layer is a kernel group with a number. The importer knows those of the target document (setLayerList, addLayer) and
// makes the others when the first entity comes. A layer gets the source's name, colour and current mark once. Groups
// belong to the kernel model and outlive the importer.
class VORNTolmLayerImporter {
public:
    VORNTolmLayerImporter();
    ~VORNTolmLayerImporter();

    // Puts an entity on its layer. `ownerLayer` is the layer number of the body that it belongs to: on the same layer it
    // needs no place of its own. -1 for an entity that stands alone. `body` is not read.
    QEBIResult transferLayer(ENTITY* entity, VORNIdentifier const& source, VORNAttributeExporter* exporter,
                             Ko_BodyTag* body, int ownerLayer);
    QEBIResult AddEntityToGroup(ENTITY* entity);               // the same by the layer number that the entity carries

    // The layers known, in the order in which they came.
    bool       setLayerList(VORNDynamicArray<QEBGROUP*>& layers);              // copied; always true
    bool       setLayerAttMap(VORNHashMap<QEBGROUP*, bool>* map);              // copied; false: attributes still to come
    VORNDynamicArray<QEBGROUP*> const& getLayerList() const { return layers_; }
    QEBIResult addLayer(QEBGROUP* group);
    QEBIResult addLayer(QEBGROUP* group, int number, VORNAttributeExporter* exporter);    // numbers and completes it
    QEBIResult GetNumberofLayers(int& count) const;
    QEBIResult GetIthLayer(int i, QEBGROUP*& layer) const;                     // VORN_E_FAIL: outside, or without a number
    QEBIResult GetLayer(int number, QEBGROUP*& layer) const;                   // VORN_E_FAIL and null: none
    QEBIResult GetLayer(VORNString const& name, QEBGROUP*& layer) const;

    // The current layer is the first that is marked so. Marking one unmarks no other.
    QEBIResult SetCurrentLayer(int number);
    QEBIResult GetCurrentLayer(int& number) const;             // VORN_E_NOTHING_DONE: no layers; VORN_E_FAIL: none is it

    // Gives a layer the name, colour and current mark that the source has for its number, or for the layer that `source`
    // is on. The second form sets the number too, unless it is negative; the third acts only where they are still to come.
    QEBIResult AttachLayerAttributes(QEBGROUP* group, VORNAttributeExporter* exporter, int number);
    QEBIResult AttachLayerAttributes(VORNIdentifier const& source, QEBGROUP* group, VORNAttributeExporter* exporter,
                                     int number);
    QEBIResult CheckForAttributes(VORNIdentifier const& source, QEBGROUP* group, VORNAttributeExporter* exporter,
                                  int number);

private:
    QEBGROUP* makeLayer(ENTITY* firstMember, int number);
    void      indexLayer(QEBGROUP* layer);
    void      indexLayers();                                   // all anew

    VORNDynamicArray<QEBGROUP*>  layers_;
    VORNHashMap<int, QEBGROUP*>  byNumber_;                    // those of layers_ that have one
    VORNHashMap<QEBGROUP*, bool> complete_;                    // has its attributes; a layer not in here gets none
};
