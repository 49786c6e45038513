#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/kernel/entities/entity_list.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/tolm_document.h"

class QEBGROUP;

// The selection sets, layers and layer filters that all parts of an assembly share: each once, by its name or number.
//
// Parts bring groups of their own. Those that are new here join; the members of all others move into the one that matches.
class SharedGroups {
public:
    void Learn(ENTITY_LIST const& entities);                   // whose groups are in a document to stay
    void TakeFrom(VORNTolmDocument& part);                     // all of the part's, which then lists none any more
    void HandOverTo(VORNTolmDocument& target);                 // it lists them from now on

    QEBGROUP* FindMatch(ENTITY* group) const;                  // of one kind and name or number, perhaps the group itself; else null

private:
    using Key = std::pair<Ko_AttribTransfer::VORNTolmGroupType, std::wstring>;
    static std::vector<Key> KeysOf(ENTITY* group);             // one for each of its kinds; none: it stands for itself
    void Add(QEBGROUP* group);
    void FillFilterOfAllLayers();
    static bool Merge(QEBGROUP* group, QEBGROUP* into);        // false: the kernel failed, and both stay

    ENTITY_LIST                    selectionSets_, layers_, filters_;
    std::map<Key, QEBGROUP*>       byKey_;
    VORNHandleOf<VORNTolmDocument> owner_{new VORNTolmDocument};       // of those that no target has yet
};
