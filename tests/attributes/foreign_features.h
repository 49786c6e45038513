/*
 * Answers an importer's questions about systems, sets, filters, groups and notes from plain
 * vectors that a test fills. An entity is identified by the address of its Feature, so features
 * must stay alive and unmoved while a list or another feature refers to them. Apart from IsGroup,
 * the answers go through told, which asks beforeEach first and writes the result only if that
 * succeeds; count and give are built on it. Tests replace the function members to make calls fail,
 * throw or see groups differently.
 */
#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "platform/framework/documents/attribute_exporter.h"
#include "platform/framework/documents/document_features.h"

// A foreign format's features, told as data. What names an entity is its address.
struct ForeignFeatures : VORNDocumentFeatureExporter {
    // One shape serves each kind. members holds addresses of further features, which are the parts
    // or subgroups of a set or group and the parameters of a note; null may stand among them.
    struct Feature {
        std::string        name;
        std::vector<void*> members{};
        int                type = 0;                           // a filter's, or a parameter's
    };
    struct Names : VORNUMBAttributeExporter {                  // everything is on layer 5, which is called "steel"
        explicit Names(ForeignFeatures& features) : features(features) {}
        QEBIResult GetName(Id const& id, VORNString& name) override { return told([&] { name = of(id).name.c_str(); }); }
        QEBIResult GetLayer(Id const&, int& layer) override { return told([&] { layer = 5; }); }
        QEBIResult GetLayerName(Id const&, VORNString& name) const override { return told([&] { name = "steel"; }); }
        QEBIResult GetLayerName(int, VORNString& name) const override { return told([&] { name = "steel"; }); }
        template <class Tell> QEBIResult told(Tell const& tell) const { return features.told(tell); }
        ForeignFeatures& features;
    };
    using Features = std::vector<Feature*>;

    using VORNDocumentFeatureExporter::VORNDocumentFeatureExporter;
    Features systems, sets, filters, groups, notes;
    std::function<QEBIResult()> beforeEach = [] { return VORN_S_OK; };         // may throw; a failure is the answer
    // Runs before a member of a set or group is handed out, and not for parameters of notes. What
    // it throws reaches the importer in place of that one member.
    std::function<void()>       beforeEachMember = [] {};
    // A member is a group if its address stands in the list of groups. A group that is only nested
    // in another needs to be listed as well, or this function replaced.
    std::function<bool(void*)>  isGroup = [this](void* member) { return std::ranges::find(groups, member) != groups.end(); };
    // Refers back to this very object, as isGroup does by its captured this, so a copy would go on
    // asking the original.
    Names names{*this};
    VORNMorph3D whereSystemsStand;

    QEBIResult GetAttributeExporter(VORNAttributeExporter*& out) override { return told([&] { out = &names; }); }

    QEBIResult GetNumberOfWorkingCoordinateSystems(int& n) override { return count(systems, n); }
    QEBIResult GetWorkingCoordinateSystemAt(int i, void*& system) const override { return give(systems, i, system); }
    QEBIResult GetMorphFromWorkingCoordinateSystem(void*, VORNMorph3D& placement) const override
    {
        return told([&] { placement = whereSystemsStand; });
    }
    QEBIResult GetStateFromWorkingCoordinateSystem(void*, bool& active) const override { return told([&] { active = true; }); }

    QEBIResult GetNumberOfSelectionSets(int& n) const override { return count(sets, n); }
    QEBIResult GetIthSelectionSet(int i, void*& set) const override { return give(sets, i, set); }
    QEBIResult GetNoEntitiesForSelectionSet(void* set, int& n) const override { return count(of(set).members, n); }
    QEBIResult GetIthEntityFromSelectionSet(void* set, int i, void*& member) override
    {
        beforeEachMember();
        return give(of(set).members, i, member);
    }

    QEBIResult GetNumberLayerFilters(int& n) const override { return count(filters, n); }
    QEBIResult GetIthLayerFilter(int i, void*& filter) const override { return give(filters, i, filter); }
    QEBIResult GetLayerFilterName(void*& filter, VORNString& name) override { return told([&] { name = of(filter).name.c_str(); }); }
    QEBIResult GetLayerFilterType(void*& filter, VORN_LayerFilterType& type) override
    {
        return told([&] { type = VORN_LayerFilterType{of(filter).type}; });
    }
    QEBIResult GetNumberOfLayersInLayerFilter(void*&, int& n) const override { return told([&] { n = 2; }); }
    // Each filter holds two layers whatever its Feature says: index 0 gives layer 5 and index 1
    // gives layer 6.
    QEBIResult GetIthLayerInLayerFilter(void*&, int i, int& layer) const override { return told([&] { layer = 5 + i; }); }

    QEBIResult GetNumberOfGroups(int& n) const override { return count(groups, n); }
    QEBIResult GetIthGroup(int i, Id& group) override { return give(groups, i, group); }
    QEBIResult GetNoEntitiesInGroup(Id const& group, int& n) const override { return count(of(group).members, n); }
    QEBIResult GetIthEntityFromGroup(Id const& group, int i, Id& member) override
    {
        beforeEachMember();
        return give(of(group).members, i, member);
    }
    bool IsGroup(Id const& member) override { return isGroup(member.GetNativeEntity()); }

    QEBIResult GetNumberOfNotes(int& n) const override { return count(notes, n); }
    QEBIResult GetIthNote(int i, Id& note) override { return give(notes, i, note); }
    QEBIResult GetNameOfNote(Id const& note, VORNString& name) const override { return told([&] { name = of(note).name.c_str(); }); }
    QEBIResult GetNumberOfParametersInNote(Id const& note, int& n) const override { return count(of(note).members, n); }
    QEBIResult GetIthParameterFromNote(Id const& note, int i, Id& parameter) override { return give(of(note).members, i, parameter); }
    QEBIResult GetParameterInfo(Id const& parameter, VORNString& name, VORNString& value, int& type) const override
    {
        return told([&] { name = of(parameter).name.c_str(), value = "twelve", type = of(parameter).type; });
    }

private:
    // The cast is unchecked: the address must be that of a Feature and not null.
    static Feature& of(void* feature) { return *static_cast<Feature*>(feature); }
    static Feature& of(Id const& id) { return of(id.GetNativeEntity()); }
    // On failure the code is returned and the out parameter keeps its old value. Exceptions are
    // not caught here, whether beforeEach or tell throws them.
    template <class Tell> QEBIResult told(Tell const& tell) const
    {
        QEBIResult const result = beforeEach();
        if (result.IsSuccess()) tell();
        return result;
    }
    template <class Items> QEBIResult count(Items const& items, int& n) const { return told([&] { n = static_cast<int>(items.size()); }); }
    // at throws std::out_of_range for a bad index, and a negative one becomes a huge unsigned
    // number and throws too. So a wrong index shows as an exception and not as a failure code.
    template <class Items> QEBIResult give(Items const& items, int i, void*& out) const { return told([&] { out = items.at(i); }); }
    template <class Items> QEBIResult give(Items const& items, int i, Id& out) const { return told([&] { out.SetNativeEntity(items.at(i)); }); }
};
