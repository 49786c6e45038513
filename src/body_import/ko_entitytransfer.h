#pragma once

#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/import_machine.h"

class VORNAttributeExporter;

// Carries over what a source entity has beside its geometry, as far as the options ask for it.
//
//     Ko_EntityTransfer const transfer(attributes);           // reads the options once, for many entities
//     transfer.transferAttributes(face, id);
//     transfer.transferNames(face, id, Ko_EntityTransfer::Faces);
class Ko_EntityTransfer {
public:
    enum Kind { Vertices = 1, Edges = 2, Faces = 4 };          // the bits of the PID and PName options

    explicit Ko_EntityTransfer(VORNAttributeExporter* attributes);     // the source's; handed on, also when null

    bool wants(Kind kind) const { return attributesWanted_ || ((pidKinds_ | pnameKinds_) & kind); }
    bool wantsLayers() const { return layersWanted_; }
    void transferAttributes(ENTITY* created, VORNIdentifier const& source, bool withLayers = true) const;
    void transferNames(ENTITY* created, VORNIdentifier const& source, Kind kind) const;        // PID, then PName

    // The VDA-FS point set that a point came from, without and with directions.
    bool isOfPointSet(VORNIdentifier const& source) const;
    void transferPointSet(ENTITY* created, VORNIdentifier const& source) const;

    // Tells the framework what a source entity has become. The tag is one of the body exporter's.
    static void report(VORNIdentifier const& source, ENTITY* created, char const* typeTag);

    // Who wants to know of every created entity of a kind ("Face", "WireEdge"); nobody without a context.
    static Gk_ObsWraper fetchObserver(Gk_ImportContext* context, char const* kind);

private:
    VORNAttributeExporter* attributes_;
    bool attributesWanted_, layersWanted_;
    int  pidKinds_, pnameKinds_;
};
