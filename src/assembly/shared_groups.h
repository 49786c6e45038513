#pragma once

#include <map>
#include <string>

#include "platform/kernel/entities/entity_list.h"
#include "platform/connector/tolm_document.h"

class QEBGROUP;

// The layers and selection sets that all parts of an assembly share: each once, by its number or its name.
//
// Parts bring groups of their own. Those that are new here join; the members of all others move into the one that matches.
class SharedGroups {
public:
    void Learn(ENTITY_LIST const& entities);                   // whose groups are in a document to stay
    void TakeFrom(VORNTolmDocument& part);                     // all of the part's, which then lists none any more
    void HandOverTo(VORNTolmDocument& target);                 // it lists them from now on

    QEBGROUP* FindMatch(ENTITY* group) const;                  // of one kind and number or name, perhaps the group itself; else null

private:
    void Add(QEBGROUP* group);
    static bool Merge(QEBGROUP* group, QEBGROUP* into);        // false: the kernel failed, and both stay

    ENTITY_LIST                       selectionSets_, layers_;
    std::map<std::wstring, QEBGROUP*> byName_;                 // selection sets
    std::map<int, QEBGROUP*>          byNumber_;               // layers
    VORNHandleOf<VORNTolmDocument>    owner_{new VORNTolmDocument};    // of those that no target has yet
};
