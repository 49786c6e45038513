#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"
#include "model/ko_cocoontag.h"

class Ko_FaceTag;
class Ko_VertexTag;

// Builds bodies and keeps them in a container, which others may share.
class VORN_TOLM_EXPORT Ko_BodyCntl {
public:
    Ko_BodyCntl();                                             // over a new container
    explicit Ko_BodyCntl(Ko_CocoonTagHandle& cocoon);

    // Makes one body of the faces that have no shell yet, in place of all that the container holds. Faces that share
    // edges lie in one shell, all shells in one lump, unless `separate` takes them apart. No such face: no change.
    void createFromFaceData(VORNDynamicArray<Ko_FaceTag*> const& faces, bool separate);
    void minimizeVertexReferals(Ko_VertexTag* vertex);         // null: nothing

protected:
    Ko_CocoonTagHandle cocoon_;
};
