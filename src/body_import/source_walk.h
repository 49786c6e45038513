#pragma once

#include "platform/framework/base/events.h"
#include "platform/framework/documents/brep_exporter.h"

#include "geometry_import/source_numbers.h"

// How an import walks a source's body: part by part, in the source's order.
//
//     forEachPart(source, SourceParts::loopsOfFace, face, [&](VORNIdentifier const& loop) { ... });
//
// A source that doesn't say how many parts there are has none. One that it doesn't name is lost, and the host is told: once,
// for whoever comes by the same parts again says so.
namespace SourceParts {
using Id    = VORNIdentifier;
using Count = QEBIResult (VORNBRepExporter::*)(Id const& owner, int& count);
template <class Index> struct Kind {                           // the source may move an index that it gets by reference
    Count count;
    QEBIResult (VORNBRepExporter::*at)(Id const& owner, Index i, Id& part);
};
using Exporter = VORNBRepExporter;

inline constexpr Kind<int>  lumpsOfBody    {&Exporter::GetNumberOfLumpsFromBody,     &Exporter::GetLumpFromBodyAt};
inline constexpr Kind<int>  shellsOfBody   {&Exporter::GetNumberOfShellsFromBody,    &Exporter::GetShellFromBodyAt};
inline constexpr Kind<int>  facesOfBody    {&Exporter::GetNumberOfFacesFromBody,     &Exporter::GetFaceFromBodyAt};
inline constexpr Kind<int>  wiresOfBody    {&Exporter::GetNumberOfWiresFromBody,     &Exporter::GetWireFromBodyAt};
inline constexpr Kind<int>  acornsOfBody   {&Exporter::GetNumberOfAcornsFromBody,    &Exporter::GetAcornFromBodyAt};
inline constexpr Kind<int>  volumesOfLump  {&Exporter::GetNumberOfVolumesFromLump,   &Exporter::GetVolumeFromLumpAt};
inline constexpr Kind<int>  shellsOfVolume {&Exporter::GetNumberOfShellsFromVolume,  &Exporter::GetShellFromVolumeAt};
inline constexpr Kind<int>  facesOfShell   {&Exporter::GetNumberOfFacesFromShell,    &Exporter::GetFaceFromShellAt};
inline constexpr Kind<int&> loopsOfFace    {&Exporter::GetNumberOfLoopsFromFace,     &Exporter::GetLoopFromFaceAt};
inline constexpr Kind<int&> coedgesOfLoop  {&Exporter::GetNumberOfCoedgesFromLoop,   &Exporter::GetCoedgeFromLoopAt};
inline constexpr Kind<int&> edgesOfWire    {&Exporter::GetNumberOfEdgesFromWire,     &Exporter::GetEdgeFromWireAt};
inline constexpr Kind<int&> verticesOfAcorn{&Exporter::GetNumberOfVerticesFromAcorn, &Exporter::GetVertexFromAcornAt};
inline constexpr Kind<int&> coedgesOfEdge  {&Exporter::GetNumberOfCoedgesFromEdge,   &Exporter::GetCoedgeFromEdgeAt};
inline constexpr Kind<int&> edgesOfVertex  {&Exporter::GetNumberOfEdgesFromVertex,   &Exporter::GetEdgeFromVertexAt};
}

// What a source may forget the geometry of: the kinds of ReleaseGeometryOfTopology.
namespace SourceTopology {
enum Kind { Vertex = 0, Edge = 1, Coedge = 2, Loop = 3, Face = 4 };
}

// Null: it tells no geometry. What the call answers doesn't count.
inline VORNGeometryExporter* geometryOf(VORNBRepExporter& source)
{
    VORNGeometryExporter* geometry = nullptr;
    source.GetGeometryExporter(geometry);
    return geometry;
}

// Null: nothing is known beside the shapes. Geometry of no body has a source of its own for this.
inline VORNAttributeExporter* attributesOf(VORNExportRepresentation& source)
{
    VORNAttributeExporter* attributes = nullptr;
    source.GetAttributeExporter(attributes);
    return attributes;
}

// In the coedge's own direction. A source that doesn't tell may still know its edge's. Empty: nothing tells.
inline QEBinterval coedgeDomain(VORNBRepExporter& source, VORNIdentifier const& coedge)
{
    double ends[2] = {}, ofEdge[2] = {};
    source.GetCoedgeDomain(coedge, ends);
    if (QEBinterval const told = domainFrom(ends); !told.is_empty()) return told;
    VORNIdentifier edge;
    bool withEdge = true;
    source.GetEdgeFromCoedge(coedge, edge);
    if (edge.IsValid()) source.GetEdgeDomain(edge, ofEdge);
    source.GetCoedgeEdgeOrientation(coedge, withEdge);
    return withEdge ? domainFrom(ofEdge) : -domainFrom(ofEdge);
}

template <class Kind>
int countParts(VORNBRepExporter& source, Kind const& kind, VORNIdentifier const& owner)
{
    int count = 0;
    (source.*kind.count)(owner, count);
    return count;
}

enum class Walk { first, again };

inline void warnOfUnnamed() { VORNWarningEvent::Fire("A part is missing: the source counts it, but doesn't name it"); }

template <class Kind, class Use>
void forEachPart(VORNBRepExporter& source, Kind const& kind, VORNIdentifier const& owner, Walk walk, Use&& use)
{
    int const count = countParts(source, kind, owner);
    for (int i = 0; i < count; ++i) {
        VORNIdentifier part;
        (source.*kind.at)(owner, i, part);
        if (part.IsValid())
            use(part);
        else if (walk == Walk::first)
            warnOfUnnamed();
    }
}
template <class Kind, class Use>
void forEachPart(VORNBRepExporter& source, Kind const& kind, VORNIdentifier const& owner, Use&& use)
{
    forEachPart(source, kind, owner, Walk::first, use);
}

// The faces of all that is solid in a body, and those of its sheets.
template <class Use>
void forEachSolidFace(VORNBRepExporter& source, VORNIdentifier const& body, Walk walk, Use&& use)
{
    using namespace SourceParts;
    forEachPart(source, lumpsOfBody, body, walk, [&](Id const& lump) {
        forEachPart(source, volumesOfLump, lump, walk, [&](Id const& volume) {
            forEachPart(source, shellsOfVolume, volume, walk,
                        [&](Id const& shell) { forEachPart(source, facesOfShell, shell, walk, use); });
        });
    });
}
template <class Use>
void forEachSheetFace(VORNBRepExporter& source, VORNIdentifier const& body, Walk walk, Use&& use)
{
    forEachPart(source, SourceParts::shellsOfBody, body, walk,
                [&](VORNIdentifier const& shell) { forEachPart(source, SourceParts::facesOfShell, shell, walk, use); });
}

// Of a face that was made before, loop by loop.
template <class Use>
void forEachCoedge(VORNBRepExporter& source, VORNIdentifier const& face, Use&& use)
{
    forEachPart(source, SourceParts::loopsOfFace, face, Walk::again, [&](VORNIdentifier const& loop) {
        forEachPart(source, SourceParts::coedgesOfLoop, loop, Walk::again, use);
    });
}
