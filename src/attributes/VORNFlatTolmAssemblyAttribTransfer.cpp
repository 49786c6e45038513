/*
 * Notes two things on placed entities as named attributes: the component names that lead to them,
 * and a mark for cut tools.
 */
#include "attributes/VORNFlatTolmAssemblyAttribTransfer.h"

#include "model/named_attributes.h"
#include "platform/connector/attrib_transfer.h"

void VORNFlatTolmAssemblyAttribTransfer::SetInstanceName(ENTITY* entity, VORNString const& name, bool bar) {
    if (!entity || name.isEmpty()) return;
    VORNString full = name, old;
    bool const hasName = ko_named_value(entity, Ko_AttribName::Name, old);
    // Called again for an outer component, the new name goes in front: "Sub" before "Inst1|Bolt"
    // gives "Sub|Inst1|Bolt".
    if (hasName) full.append(bar ? L'|' : L';').append(old);
    // A name that is there keeps its width: whoever wrote it reads it again.
    Ko_AttribTransfer::SetStringAttrib(entity, Ko_AttribName::Name, full, true, 2, 1, 1, 2, !hasName);
}

bool VORNFlatTolmAssemblyAttribTransfer::SetAssemblyCutToolAttrib(ENTITY* entity) {
    return Ko_AttribTransfer::SetIntegerAttrib(entity, Ko_AttribName::AssemblyCutTool, 1, true, 2, 1, 1, 2);
}

bool VORNFlatTolmAssemblyAttribTransfer::IsAssemblyCutTool(ENTITY* entity) {
    // Presence alone counts, whatever value the attribute holds.
    return entity && Ko_AttribTransfer::IsAttribPresent(entity, Ko_AttribName::AssemblyCutTool);
}
