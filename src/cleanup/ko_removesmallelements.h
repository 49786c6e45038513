#pragma once

#include "foundation/export.h"

class FACE;
class Ko_BodyTag;
class Ko_EdgeTag;
class Ko_FaceTag;

// Removes sliver faces, small tolerant edges and degenerate spline faces from one body.
//
// Pipelines reach it through Ko_PostProcessUtil, which polls for cancellation and makes sure of the body first.
class VORN_TOLM_EXPORT Ko_RemoveSmallElements {
public:
    enum TolCriterion : int {};                                // 0 or 1, without effect

    explicit Ko_RemoveSmallElements(Ko_BodyTag* body) : body_(body) {}

    // A four-sided sliver is a strip between two long straight edges. Its neighbour across one of them takes its place,
    // and the strip's other three edges become tolerant. Between two edges alone, it goes, and both become one.
    // Slivers are narrower than the tolerance (true: than 0.02 mm), and than determine_sliver_tolerance.
    void removeSliverFaces(double tolerance, bool useKernelTolerance);
    bool is4SidedSliver(Ko_FaceTag* face, double tolerance) const;         // null is none
    bool remove4SidedSliverFace(Ko_FaceTag* face, double tolerance);       // false: no neighbour can; nothing changed

    void removeWhatHasNoExtent();                              // edges that are points, faces between two edges that are one
    void removeSmallTolEdges(TolCriterion criterion);          // those that ko_doTolVerticesOverlap accepts

    // Removes a spline face without extent in u or v, and joins its neighbours where they meet on it. On a closed surface
    // it is split first, and only such pieces go. False: the face is sound.
    bool removeBadUVFace(FACE* face);

private:
    Ko_BodyTag* body_;
};

// What else takes faces from bodies. Together with the above, with edges that collapse, and with halves that become one face
// (ko_join_halves), this is all by which one goes.
void ko_remove_face(FACE* face);                               // one without area. If it is a strip, its neighbours close the gap
void ko_remove_tiny_faces(Ko_BodyTag* body);                   // round a single edge that is short enough to close over them
int  ko_remove_faces_without_surface(Ko_BodyTag* body,         // how many there were; a warning tells of each
                                     char const* warning = "FACE with NULL geometry found, removing it from body.");

// Whether the tolerance of one of the edge's two vertices reaches along the whole edge.
VORN_TOLM_EXPORT bool ko_doTolVerticesOverlap(Ko_EdgeTag* edge);
