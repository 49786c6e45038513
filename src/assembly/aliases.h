#pragma once

class ENTITY;
class VORNAttributeExporter;
class VORNIdentifier;
class VORNTolmAliasAttributeImporter;

// Give an entity the other names under which the source knows it: those that `publisher` published in `context`.
// Only entities that remember their source object get any. A null exporter or entity: nothing.
void AttachAliasesToEntity(VORNAttributeExporter* exporter, VORNIdentifier& context, VORNIdentifier& publisher, ENTITY* entity);

// The same for its vertices, edges and faces, and last for the entity itself. Of `publisher` only the native pointer counts.
void AttachAliases(VORNAttributeExporter* exporter, VORNIdentifier& context, VORNIdentifier const& publisher, ENTITY* entity);

// The same walk with an importer that knows exporter, context and publisher.
void AttachAliases(VORNTolmAliasAttributeImporter& importer, ENTITY* entity);
