// What names members: selection sets, associative groups and notes.
#include "attributes/VORNTolmDocFeatureImporter.h"

#include <stack>

#include "attributes/VORNTolmAttributeExporter.h"
#include "foundation/kernel_check.h"
#include "model/named_attributes.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/documents/attribute_exporter.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"

using Id = VORNIdentifier;

namespace {

// Null without a document or a linker, so callers have to check. Sets are then made without
// members, and groups are not made at all.
VORNRepLinker* linksOf(VORNDocument* document) {
    VORNRepLinker* links = nullptr;
    if (document) document->GetRepLinker(links, false);
    return links;
}

// What the body import made of a source entity, and has lived through all repairs. Several: they have taken it apart.
// What else a source declares beside the first entity is no member.
ENTITY_LIST createdFrom(Id const& source, VORNRepLinker const& links) {
    // Without a link the list stays empty, and the member drops out of its set or group without an
    // error.
    VORNIdentifiers created;
    links.GetFirstLinkedEntity(source, created);
    ENTITY_LIST entities;
    // A linked entity that GetEntity can't give any more is passed over.
    for (int i = 0; i < created.count(); ++i)
        if (ENTITY* const entity = VORNTolmEntityUtils::GetEntity(created[i].GetNativeEntity())) entities.add(entity);
    return entities;
}

} // namespace

// Selection sets

QEBIResult VORNTolmDocFeatureImporter::GetSelectionSet(VORNString const& name, QEBGROUP*& group) const {
    // A set that has died since counts as unknown, as does a name whose entry is still null
    // because keepSet broke off. setOfName then makes a new set and keepSet puts it in the entry.
    auto const known = setsByName_.find(name.wide());
    group = known != setsByName_.end() && known->second && !known->second->dead() ? known->second : nullptr;
    return group ? VORN_S_OK : VORN_E_FAIL;
}

// Prepare calls this for the document's own sets and setOfName for new ones, so selectionSets_
// holds both kinds. A set whose name can't be read is listed but not found by name.
void VORNTolmDocFeatureImporter::keepSet(QEBGROUP* set) {
    Id id;
    id.SetNativeEntity(VORNTolmEntityUtils::GetIdentifier(set));
    VORNString name;
    // The name is read back from the set itself, so it must have its label before it comes here.
    bool const hasName = VORNTolmAttributeExporter(nullptr).GetName(id, name).IsSuccess();
    // Room for all of it first: a new set that can't be kept is undone, and nobody may know it then.
    QEBGROUP** const first = hasName ? &setsByName_[name.wide()] : nullptr;
    selectionSets_.add(set);
    // Of two living sets with the same name both are listed, but the first keeps the entry and
    // gets the imported members.
    if (first && (!*first || (*first)->dead())) *first = set;
}

QEBIResult VORNTolmDocFeatureImporter::ImportSelectionSets(VORNDocumentFeatureExporter*& source,
                                                           VORNAttributeExporter*& attributes,
                                                           VORNDocument*& sourceDocument) {
    // Names come from the attribute exporter, and a set is matched by its name, so nothing can be
    // done without it.
    if (!source || !attributes) return VORN_E_FAIL;
    VORNRepLinker const* const links = linksOf(sourceDocument);
    int count = 0;
    ko_contain([&] { source->GetNumberOfSelectionSets(count); });
    ko_contain_each(count, [&](int i) { importSet(*source, i, *attributes, links); });
    return VORN_S_OK;
}

void VORNTolmDocFeatureImporter::importSet(VORNDocumentFeatureExporter& source, int i,
                                           VORNAttributeExporter& attributes, VORNRepLinker const* links) {
    void* handle = nullptr;
    source.GetIthSelectionSet(i, handle);
    if (!handle) return;
    VORNString name;
    attributes.GetName(Id(handle, "selection_set", nullptr, nullptr, {}), name);
    bool isCurrent = false;
    source.GetSelectionSetState(handle, isCurrent);
    // Made before any member is looked at, so a set that turns out empty is still imported. Two
    // source sets of one name end up in the same group.
    QEBGROUP* const set = setOfName(name);
    // Only ever switched on: a set of the document that is current stays so if the source's is
    // not.
    if (isCurrent) Ko_AttribTransfer::setCurrent(set, true);
    if (!links) return;

    int members = 0;
    source.GetNoEntitiesForSelectionSet(handle, members);
    // Contained member by member, so one that fails doesn't cost the set the rest.
    ko_contain_each(members, [&](int j) {
        void* member = nullptr;
        source.GetIthEntityFromSelectionSet(handle, j, member);
        if (!member) return;
        char const* const type = VORNDocumentFeatureExporter::VORNDocumentFeatureTypeSelectionSet;
        // A member linked to one body that healing split into 3 puts 3 pieces into the set; one
        // left whole adds itself.
        for (ENTITY* const entity : createdFrom(Id(member, type, nullptr, "QEBGROUP", {}), *links))
            for (ENTITY* const piece : piecesOf(entity)) api_ct_add_to_group(piece, set);
    });
}

QEBGROUP* VORNTolmDocFeatureImporter::setOfName(VORNString const& name) {
    QEBGROUP* set = nullptr;
    if (GetSelectionSet(name, set).IsSuccess()) return set;
    // The steps stand or fall together: a set without its type or label would not be recognised
    // later. The label precedes keepSet, which reads the name from it.
    all_or_nothing([&] {
        set = new QEBGROUP; // the document's, once it is handed over
        Ko_AttribTransfer::setGroupType(set, Ko_AttribTransfer::SelectionSetGroup);
        Ko_AttribTransfer::setLabel(set, name);
        keepSet(set);
    });
    return set;
}

// Several bodies that healing made of one lie in a group of their own. The member's groups are looked through once:
// each set that it joins is another one.
ENTITY_LIST const& VORNTolmDocFeatureImporter::piecesOf(ENTITY* member) {
    // The result is a reference into the map. It outlives later insertions, since unordered_map
    // keeps its elements in place when it grows, but not startAnew, which clears the map.
    if (auto const known = pieces_.find(member); known != pieces_.end()) return known->second;
    ENTITY_LIST groups, pieces;
    api_ct_return_groups(member, groups);
    for (ENTITY* const group : groups) {
        ATTRIB_GEN_NAME* mark = nullptr;
        // Only a group with this mark holds pieces; the member's other groups, such as selection
        // sets, are ignored.
        api_find_named_attribute(group, Ko_AttribName::SeparatedBodies, mark);
        if (!mark) continue;
        // Remembered so that startAnew can dissolve the group; until then it is needed to find the
        // pieces.
        separatedBodies_.add(group);
        pieces.add(static_cast<QEBGROUP*>(group)->members());
    }
    if (pieces.count() == 0) pieces.add(member);
    return pieces_.emplace(member, pieces).first->second;
}

// Associative groups

QEBIResult VORNTolmDocFeatureImporter::ImportGroups(VORNDocumentFeatureExporter*& source, VORNAttributeExporter*&,
                                                    VORNDocument*& sourceDocument) {
    if (!source) return VORN_E_FAIL;
    VORNRepLinker* links = linksOf(sourceDocument);
    // Members are found through links alone, so without a linker every group would come out empty.
    if (!links) return VORN_S_NO_ENTITIES;
    int count = 0;
    ko_contain([&] { source->GetNumberOfGroups(count); });
    if (count <= 0) return VORN_S_NO_ENTITIES;
    ENTITY_LIST found; // each once, however often the source names it
    ko_contain_each(count, [&](int i) {
        Id group;
        if (!source->GetIthGroup(i, group).IsSuccess() || !group.IsValid()) return;
        // A group that the source lists stays at the top level even if another group contains it;
        // both places share one collection.
        if (QEBCOLLECTION* const collection = CreateCollections(source, links, group)) found.add(collection);
    });
    for (ENTITY* const collection : found) groups_.add(static_cast<QEBCOLLECTION*>(collection));
    return VORN_S_OK;
}

namespace {

// Null: it would be empty, or the kernel can't make it.
QEBCOLLECTION* collectionOf(ENTITY_LIST& members) {
    QEBCOLLECTION* made = nullptr;
    if (members.count() == 0) return made;
    // made is set before the members are added, so after a failure it points to a collection that
    // has been undone. The outcome, not the pointer, decides what is returned.
    outcome const result = api_block([&] {
        all_or_nothing([&] {
            made = new QEBCOLLECTION; // the document's, once it is handed over
            made->set_collection_save_behavior(1);
            check_outcome(api_add_to_collection(members, made));
        });
    });
    return result.ok() ? made : nullptr;
}

} // namespace

// A group may be in several others. One that contains itself, by whatever way, ends where it comes round.
QEBCOLLECTION* VORNTolmDocFeatureImporter::CreateCollections(VORNDocumentFeatureExporter*& source,
                                                             VORNRepLinker*& links, VORNIdentifier const& group) {
    if (!source || !links || !group.IsValid()) return nullptr;
    struct Begun {
        Id group;
        int count = 0, next = 0;
        ENTITY_LIST members{};
    };
    std::stack<Begun> path; // each lies in the one before it, which may be deeper than calls could go
    auto const enter = [&](Id const& nested) {
        // The null entry marks a group as begun. Null thus comes back for a new group, which is
        // now on the path, for one still being made, which breaks a cycle, and for one that came
        // out empty. Only a finished group gives its collection.
        auto const [known, isNew] = collections_.emplace(nested.GetNativeEntity(), nullptr);
        if (!isNew) return known->second;
        path.push({nested});
        // If the source can't tell the count it stays 0, and the group ends as an empty one.
        ko_contain([&] { source->GetNoEntitiesInGroup(nested, path.top().count); });
        return known->second;
    };
    QEBCOLLECTION* made = enter(group);
    // Each pass takes one member of the topmost group or finishes that group. Say A holds body b
    // and group B, and B holds body c and A. b joins A, B goes on the path, c joins B, and A is
    // met again as null and skipped. B becomes {c} and joins A, which becomes {b, B}.
    while (!path.empty()) {
        // The reference survives the push in enter, because the deque beneath std::stack doesn't
        // move its elements when it grows at an end.
        Begun& begun = path.top();
        if (begun.next < begun.count) {
            ko_contain([&] {
                Id member;
                // next moves on before the source answers, so a member that fails or throws is
                // passed over rather than asked for again without end.
                if (!source->GetIthEntityFromGroup(begun.group, begun.next++, member).IsSuccess()) return;
                if (!member.IsValid()) return;
                if (!source->IsGroup(member))
                    begun.members.add(createdFrom(member, *links));
                else if (ENTITY* const nested = enter(member))
                    begun.members.add(nested);
            });
            // Stands outside ko_contain, so an exception from here leaves the whole loop instead
            // of being contained with one member.
            Gk_ErrMgr::checkAbort();
            continue;
        }
        made = collectionOf(begun.members);
        // Recorded even when null, so a group that came out empty isn't walked again when another
        // one names it.
        collections_[begun.group.GetNativeEntity()] = made;
        path.pop();
        // A nested group joins its parent only now, as enter had no collection to give when it was
        // begun. The outermost group is finished last, so made holds its collection on return.
        if (made && !path.empty()) path.top().members.add(made);
    }
    return made;
}

// Notes

QEBIResult VORNTolmDocFeatureImporter::ImportNotes(VORNDocumentFeatureExporter*& source) {
    if (!source) return VORN_E_FAIL;
    int count = 0;
    ko_contain([&] { source->GetNumberOfNotes(count); });
    if (count == 0) return VORN_S_NO_ENTITIES;
    // Each note is a unit: if any part of it fails, its parameters are undone with it and the next
    // note is tried.
    ko_contain_each(count, [&](int i) { all_or_nothing([&] { importNote(*source, i); }); });
    return VORN_S_OK;
}

void VORNTolmDocFeatureImporter::importNote(VORNDocumentFeatureExporter& source, int i) {
    Id note;
    source.GetIthNote(i, note);
    if (!note.IsValid()) return;
    int count = 0;
    source.GetNumberOfParametersInNote(note, count);
    ENTITY_LIST parameters;
    for (int j = 0; j < count; ++j) {
        Id parameter;
        source.GetIthParameterFromNote(note, j, parameter);
        // An invalid parameter is left out without costing the note: of 3 with one invalid, 2 are
        // kept.
        if (!parameter.IsValid()) continue;
        VORNString name, value;
        int type = 0;
        // The result isn't read; what the source can't tell goes over as an empty text or type 0.
        source.GetParameterInfo(parameter, name, value, type);
        auto* const made = new QEBCOLLECTION; // the note's
        Ko_AttribTransfer::setLabel(made, name);
        Ko_AttribTransfer::SetValue(made, value);
        Ko_AttribTransfer::SetValueType(made, type);
        parameters.add(made);
    }
    // A note without any usable parameter is not made.
    if (parameters.count() == 0) return;
    auto* const made = new QEBCOLLECTION; // the document's, once it is handed over
    check_outcome(api_add_to_collection(parameters, made));
    VORNString name;
    source.GetNameOfNote(note, name);
    Ko_AttribTransfer::setLabel(made, name);
    Ko_AttribTransfer::setGroupType(made, Ko_AttribTransfer::NoteGroup);
    // Comes last, so that notes_ never holds a note that is undone because a step before this
    // failed.
    notes_.add(made);
}
