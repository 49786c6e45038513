#pragma once

class ENTITY;
class VORNString;

// What the assembly import notes on the entities that it places.
class VORNFlatTolmAssemblyAttribTransfer {
public:
    VORNFlatTolmAssemblyAttribTransfer() = delete;

    // Puts the component's name before the entity's own: "Inst1|Bolt", or "Inst1;Bolt" without the bar.
    static void SetInstanceName(ENTITY* entity, VORNString const& name, bool bar);

    // Tools of assembly cut features.
    static bool SetAssemblyCutToolAttrib(ENTITY* entity);
    static bool IsAssemblyCutTool(ENTITY* entity);             // false for null
};
