/*
 * Transfers the aliases that an attribute exporter knows to an entity alone, or also to its
 * vertices, edges and faces, through an importer that is set up with the exporter, a context and a
 * publisher.
 */
#include "assembly/aliases.h"

#include "attributes/VORNTolmAliasAttributeImporter.h"
#include "platform/kernel/modelling/queries.h"

namespace {

struct AliasImporter : VORNTolmAliasAttributeImporter {
    AliasImporter(VORNAttributeExporter* exporter, VORNIdentifier const& context, VORNIdentifier const& publisher) {
        SetAttributeExporter(exporter);
        SetContext(context);
        SetPublisher(publisher);
    }
};

} // namespace

void AttachAliasesToEntity(VORNAttributeExporter* exporter, VORNIdentifier& context, VORNIdentifier& publisher,
                           ENTITY* entity) {
    AliasImporter(exporter, context, publisher).TransferAlias(entity);
}

void AttachAliases(VORNAttributeExporter* exporter, VORNIdentifier& context, VORNIdentifier const& publisher,
                   ENTITY* entity) {
    if (!exporter) return;
    VORNIdentifier nativeAlone;
    // Only the native entity is carried over, so whatever else the publisher's identifier holds
    // plays no part in the transfer.
    nativeAlone.SetNativeEntity(publisher.GetNativeEntity());
    AliasImporter importer(exporter, context, nativeAlone);
    AttachAliases(importer, entity);
}

void AttachAliases(VORNTolmAliasAttributeImporter& importer, ENTITY* entity) {
    if (!entity) return;
    ENTITY_LIST named;
    api_get_vertices(entity, named);
    api_get_edges(entity, named);
    api_get_faces(entity, named);
    // The entity itself goes last, after its vertices, edges and faces, and gets its aliases even
    // when it has none of these.
    named.add(entity);
    for (ENTITY* const each : named) importer.TransferAlias(each);
}
