#pragma once

#include "foundation/hash_list.h"

class BODY;
class KO_ASSEMBLY;
class KO_FORMATION;
class KO_PART;
class TRANSFORM;

// Deletes an assembly with everything that it reaches, sub-assemblies and bodies included, each thing once.
//
//     Ko_AssemDeleteMgr(assembly).loseAssem();                // gone at the end of the line
//
// Afterwards all of it reads as dead and empty. So assemblies that share parts or place each other can go one after
// the other, and lists that still name them do no harm.
class Ko_AssemDeleteMgr {
public:
    explicit Ko_AssemDeleteMgr(KO_ASSEMBLY* root);             // null: there is nothing to delete
    ~Ko_AssemDeleteMgr();                                      // deletes what loseAssem gathered
    Ko_AssemDeleteMgr(Ko_AssemDeleteMgr const&) = delete;
    Ko_AssemDeleteMgr& operator=(Ko_AssemDeleteMgr const&) = delete;

    bool loseAssem();                                          // gathers, and loses the assemblies' lists; false without a root

private:
    void collectElems();
    void traverseAssembly(KO_ASSEMBLY* assembly);

    KO_ASSEMBLY*                rootAssembly;
    VORNHashList<BODY*>         bodySet;
    VORNHashList<KO_FORMATION*> formationSet;
    VORNHashList<KO_PART*>      partSet;
    VORNHashList<KO_ASSEMBLY*>  assemblySet;                   // every one entered: ends cycles too
    VORNHashList<TRANSFORM*>    transformSet;
};
