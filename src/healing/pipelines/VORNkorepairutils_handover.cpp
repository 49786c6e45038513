// What healing hands over to the host: point sets as groups, and the product's data.

#include "healing/pipelines/VORNkorepairutils.h"

#include "foundation/hash_map.h"
#include "foundation/product_data.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "model/named_attributes.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// The set that a point came from. Sets of points with and without directions share their names.
bool readSetName(ENTITY* body, VORNString& name) {
    // The set without directions is asked first; the other one counts just when the first gives no
    // text.
    return ko_attribute_text(find_named_attribute(body, Ko_AttribName::PointSet), name) ||
           ko_attribute_text(find_named_attribute(body, Ko_AttribName::DirectedPointSet), name);
}

// Builds a new vertex instead of passing on the old one, because the body is deleted with its
// point once the member is in the group.
VERTEX* makeMember(BODY* body, VERTEX* point) {
    QEBposition place = point->geometry()->coords();
    // The new vertex belongs to no body and so has no transform. The body's own must go into the
    // coordinates: a point at (1, 0, 0) in a body moved by (0, 0, 5) becomes (1, 0, 5).
    if (TRANSFORM const* const transform = body->transform()) place = place * transform->value();
    VERTEX* const member = new VERTEX(new APOINT(place)); // the model's
    // The search goes down to the vector type, on which the cast below relies. A point without a
    // direction gets no attribute.
    if (ATTRIB const* const direction =
            find_attrib(point, ATTRIB_GENERIC_TYPE, ATTRIB_GEN_NAME_TYPE, ATTRIB_GEN_VECTOR_TYPE))
        new ATTRIB_GEN_VECTOR(member, "MDI_VECTOR", static_cast<ATTRIB_GEN_VECTOR const*>(direction)->value(), 1, 1, 1,
                              2);
    return member;
}

QEBGROUP* makeGroup() {
    auto* const group = new QEBGROUP; // the model's
    group->set_collection_save_behavior(1);
    return group;
}

// The body gives way to a vertex in the set's group, which comes with the first point. False: the kernel failed, and
// the body stays.
bool regroup(BODY* body, VERTEX* point, QEBGROUP*& group) {
    outcome const result = api_block([&] {
        all_or_nothing([&] {
            // Reuses the set's group or makes it with the first point. check_outcome turns a
            // failed kernel call into an error, so that all_or_nothing undoes the member, the
            // group and the deletion together.
            QEBGROUP* const joined = group ? group : makeGroup();
            check_outcome(api_ct_add_to_group(makeMember(body, point), joined));
            check_outcome(api_del_entity(body));
            // Set last, when nothing can fail any more. The caller thus never receives a group
            // that has been undone.
            group = joined;
        });
    });
    return result.ok();
}

} // namespace

// An interruption undoes all of it: nobody has the groups yet.
void VORNKoRepairUtils::groupPSET(ENTITY_LIST& entities) {
    all_or_nothing([&] {
        // One group for each set name. Five lone points, three of set A and two of set B, leave
        // the list with two groups in place of five bodies.
        VORNHashMap<Gk_String, QEBGROUP*> groups;
        for (ENTITY* const entity : entities) {
            VERTEX* const point = ko_lone_point(entity);
            VORNString name;
            // Bodies that are no lone point, and points without a set, stay in the list untouched.
            if (!point || !readSetName(entity, name)) continue;
            Gk_String const set{VORNStringAsciiCharUtil(name)};
            // Stays null for a set that has no group yet, which tells regroup to make one.
            QEBGROUP* group = nullptr;
            groups.Get(set, group);
            // On failure the body still exists and keeps its entry, and the map is left as it was.
            if (!regroup(static_cast<BODY*>(entity), point, group)) continue;
            groups.Add(set, group);
            // The body is deleted by now, so its pointer must not stay in the list.
            entities.remove(entity);
        }
        // The groups are added after the loop, which would otherwise run into them while it looks
        // for points.
        Gk_String name;
        QEBGROUP* group = nullptr;
        while (groups.Next(name, group)) entities.add(group);
    });
}

namespace {

VORNString fileNameOf(VORNDocument& document) {
    VORNFile file;
    VORNFilePath path;
    // The path is asked just when the file was found. If either step fails, the name is empty.
    return document.GetFileHandle(file).IsSuccess() && file.GetFilePath(path).IsSuccess() ? path.GetName()
                                                                                          : VORNString();
}

VORNString productNameOf(VORNDocument& document) {
    VORNString name;
    VORNExportRepresentation* header = nullptr;
    // Success alone is not enough: the header may still be null. Without one the name stays empty.
    if (document.GetExportRep(VornHeader, header).IsSuccess() && header) header->GetKeyValue(0, "PRODUCT_NAME", name);
    return name;
}

} // namespace

void VORNKoRepairUtils::MakeVORNTolmProductDataCallback(VORNTolmDocument* document, bool flag) {
    if (!document) return;
    VORNConverter const* const context = document->GetTranslationContext();
    // Without a context or an input document both names are empty, but the host is told all the
    // same.
    VORNDocument* const input = context ? context->GetInputDocument() : nullptr;
    VORNString productName = input ? productNameOf(*input) : VORNString();
    VORNString fileName = input ? fileNameOf(*input) : VORNString();
    VORNString none;
    ENTITY_LIST* entities = nullptr;
    document->GetNativeEntityList(entities);
    VORNTolmProductDataCallbackWrapper(entities, productName, fileName, none, flag);
}
