#pragma once

#include <algorithm>
#include <cstdio>
#include <iomanip>
#include <iterator>
#include <map>
#include <memory>
#include <ostream>
#include <set>
#include <string>
#include <vector>

#include "examples/conversion_listener.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/options.h"

// What a conversion came to, for people: a table of the bodies, then a line for each thing to know. To tell what changed it
// looks at the source before the conversion, whose preparation takes away what the library can't send.
class ConversionReport {
public:
    explicit ConversionReport(std::ostream& out, ENTITY_LIST const& source = {})
        : out_(out), groups_(groupsOf(source)), attributes_(attributesOf(source)) {
        for (ENTITY* const entity : source)
            if (!is_QEBCOLLECTION(entity)) told_.push_back({entity, nameOf(entity), partsOf(entity), faultsOf(entity).empty()});
    }

    std::ostream& line(char const* title) { return out_ << std::left << std::setw(11) << title; }

    void bodies(ENTITY_LIST const& entities) {
        constexpr int most = 20;
        int count = 0, sound = 0;
        std::map<std::string, int> faults;
        for (ENTITY* const body : entities) // as many as will be shown
            if (is_BODY(body) && count++ < most) nameWidth_ = std::max(nameWidth_, static_cast<int>(nameOf(body).size()));
        count = 0;
        row("body", "layer", "colour", "faces", "edges", "vertices", "area");
        out_ << '\n';
        for (ENTITY* const body : entities) {
            if (!is_BODY(body)) continue;
            VORNCallbackShared::IsAborted();                   // throws
            std::vector<std::string> const found = faultsOf(body);
            for (std::string const& fault : found) ++faults[fault];
            sound += found.empty();
            if (++count > most) continue;
            double area = 0.0, accuracy = 0.0;
            api_ent_area(body, 1e-6, area, accuracy);          // all digits that are shown
            row(nameOf(body), layerOf(body, entities), colourOf(body), countOf(body, api_get_faces),
                countOf(body, api_get_edges), countOf(body, api_get_vertices), area);
            out_ << (found.empty() ? "\n" : "  has faults\n");
        }
        if (count > most) out_ << "and " << count - most << " more\n";
        out_ << '\n';
        line("checked") << counted(count, "body", "bodies") << ", " << sound << " sound\n";
        tally("fault", faults);
    }

    void summary(std::initializer_list<VORNHandleOf<VORNImportRepresentation>> importers) {
        std::vector<std::string> items;
        for (auto const& importer : importers) {
            VORNImporterSummary* summary = nullptr;
            if (importer.IsValid()) importer->GetSummary(summary);
            VORNString label;
            for (int i = 0, count = 0; summary && i < summary->GetNumberOfItems(); ++i)
                if (summary->GetItemAt(i, label, count) && count > 0)
                    items.push_back(std::string(VORNStringAsciiCharUtil(label)) + ' ' + std::to_string(count));
        }
        line("built") << joined(items) << '\n';
    }

    // What became of each body, and what the result lacks: entities of the source whose counterparts in the conversion's link table
    // aren't there, or not any more, and attributes. Groups are made anew and not linked: they are known by what they are
    // called.
    void changes(VORNTolmDocument& source, ENTITY_LIST const& result) {
        VORNRepLinker* links = nullptr;
        source.GetRepLinker(links, true);
        std::map<ENTITY*, ENTITY*> bodyOf;                     // of all that was made
        for (ENTITY* const entity : result) {
            bodyOf[entity] = entity;
            for (ENTITY* const part : partsOf(entity)) bodyOf[part] = entity;
        }
        auto const homesOf = [&](ENTITY* entity) {             // the bodies that its counterparts are in
            VORNIdentifiers counterparts;
            links->GetLinkedEntities({entity, "", nullptr, "", {}}, counterparts);
            std::set<ENTITY*> homes;
            for (int i = 0; i < counterparts.count(); ++i)
                if (auto const made = bodyOf.find(static_cast<ENTITY*>(counterparts[i].GetNativeEntity())); made != bodyOf.end())
                    homes.insert(made->second);
            return homes;
        };
        std::vector<std::string> split, repaired, faulty, smaller, lost, groups, attributes;
        int unchanged = 0, parts = 0, others = 0;
        for (Told const& told : told_) {
            std::set<ENTITY*> homes;
            int kept = 0;
            for (ENTITY* const part : told.parts) {
                std::set<ENTITY*> const found = homesOf(part);
                kept += !found.empty();
                homes.insert(found.begin(), found.end());
            }
            if (kept > 0) {
                parts += told.parts.count() - kept;
                if (homes.size() > 1)
                    split.push_back(told.name + " into " + std::to_string(homes.size()));
                else if (!faultsOf(*homes.begin()).empty())
                    faulty.push_back(told.name);
                else if (!told.isSound)
                    repaired.push_back(told.name);
                else if (kept < told.parts.count())
                    smaller.push_back(told.name);
                else
                    ++unchanged;
            } else if (is_BODY(told.entity))
                lost.push_back(told.name);
            else
                others += homesOf(told.entity).empty();
        }
        std::ranges::set_difference(groups_, groupsOf(result), std::back_inserter(groups));
        others += static_cast<int>(groups.size());
        std::ranges::set_difference(attributes_, attributesOf(result), std::back_inserter(attributes));
        auto const name = [&](char const* title, std::vector<std::string> const& names) {
            constexpr std::size_t most = 100;                  // one by one, within reason
            if (!names.empty()) line(title) << counted(names.size(), "body", "bodies") << ": " << joined(names, most) << '\n';
        };
        if (unchanged > 0) line("unchanged") << counted(unchanged, "body", "bodies") << '\n';
        name("repaired", repaired);
        name("split", split);
        name("lost parts", smaller);
        name("faulty", faulty);
        name("lost", lost);
        if (parts > 0) line("lost") << counted(parts, "face, edge or vertex", "faces, edges and vertices") << '\n';
        if (others > 0) line("lost") << counted(others, "entity that is no body", "entities that are no bodies") << '\n';
        if (!attributes.empty()) line("lost") << "all attributes named " << joined(attributes) << '\n';
    }

    // Repairs and warnings.
    void remarks(ConversionListener const& listener) {
        if (listener.replaced() > 0) line("made anew") << counted(listener.replaced(), "entity", "entities") << '\n';
        tally("warning", listener.warnings());
        if (std::vector<Gk_ErrMgr::Report> const failed = Gk_ErrMgr::GetReports(); !failed.empty())
            line("warning") << counted(Gk_ErrMgr::GetReportCount(), "step", "steps") << " failed in the library, first "
                            << failed[0].source << ':' << failed[0].line << '\n';
    }

private:
    template <class... Cells>
    void row(std::string const& name, Cells const&... cells) {
        out_ << std::left << std::setw(nameWidth_) << name << std::right;
        ((out_ << ' ' << std::setw(8) << cells), ...);
    }

    void tally(char const* title, std::map<std::string, int> const& texts) {
        for (auto const& [text, count] : texts)
            line(title) << text << (count > 1 ? ", " + std::to_string(count) + " times" : "") << '\n';
    }

    static std::string counted(long count, char const* one, char const* many) {
        return std::to_string(count) + ' ' + (count == 1 ? one : many);
    }

    static std::string joined(std::vector<std::string> const& items, std::size_t most = 5) {
        std::string text;
        for (std::size_t i = 0; i < std::min(items.size(), most); ++i) text += (i ? ", " : "") + items[i];
        return items.size() > most ? text + " and " + std::to_string(items.size() - most) + " more" : text;
    }

    static int countOf(ENTITY* entity, decltype(&api_get_faces) query) {
        ENTITY_LIST parts;
        query(entity, parts, 0, nullptr);
        return parts.count();
    }

    // Faces, edges and vertices. An edge without a curve between its ends is nothing but its vertex.
    static ENTITY_LIST partsOf(ENTITY* entity) {
        ENTITY_LIST parts, edges;
        api_get_faces(entity, parts);
        api_get_vertices(entity, parts);
        api_get_edges(entity, edges);
        for (ENTITY* const part : edges)
            if (auto const* const edge = static_cast<EDGE*>(part); edge->geometry() || edge->start() != edge->end())
                parts.add(part);
        return parts;
    }

    static ENTITY_LIST withParts(ENTITY_LIST const& entities) {
        ENTITY_LIST all = entities;
        for (ENTITY* const entity : entities)
            for (ENTITY* const part : partsOf(entity)) all.add(part);
        return all;
    }

    static std::vector<std::string> faultsOf(ENTITY* body) {
        pushed_option const thorough("check_level", 30);
        insanity_list* found = nullptr;
        outcome const checked = api_check_entity(body, found);
        std::unique_ptr<insanity_list> const owner(found);
        std::vector<std::string> texts;
        if (!checked.ok()) texts.push_back(message_text(checked.error_number()));
        for (insanity_list const* each = found; each && each->data(); each = each->next())
            texts.push_back(message_text(each->data()->get_insane_id()));
        return texts;
    }

    static std::set<std::string> attributesOf(ENTITY_LIST const& entities) {
        std::set<std::string> names;
        for (ENTITY* const owner : withParts(entities))
            for (ATTRIB const* each = owner->first_attribute(); each; each = each->next())
                if (auto const* const named = dynamic_cast<ATTRIB_GEN_NAME const*>(each); named && named->name())
                    names.insert(named->name());
        return names;
    }

    // Layers, filters and selection sets that are called the same become one; other groups never do.
    static std::multiset<std::string> groupsOf(ENTITY_LIST const& entities) {
        std::multiset<std::string> groups;
        for (ENTITY* const entity : entities) {
            if (!is_QEBCOLLECTION(entity)) continue;
            Ko_AttribTransfer::VORNTolmGroupType kind{};
            int number = -1;
            Ko_AttribTransfer::getGroupType(entity, kind);
            Ko_AttribTransfer::getID(entity, number);
            std::string const name = !is_QEBGROUP(entity)   ? "group"
                                     : number >= 0          ? std::to_string(number)
                                                            : nameOf(entity);
            std::string const called = std::to_string(kind) + ' ' + name;
            if (!is_QEBGROUP(entity) || !groups.contains(called)) groups.insert(called);
        }
        return groups;
    }

    static std::string nameOf(ENTITY* entity) {
        VORNString name;
        return Ko_AttribTransfer::getLabel(entity, name) ? std::string(VORNStringAsciiCharUtil(name)) : "-";
    }

    static std::string layerOf(ENTITY* entity, ENTITY_LIST const& entities) {
        int number = 0;
        for (ENTITY* const group : entities)
            if (Ko_AttribTransfer::isLayer(group) && Ko_AttribTransfer::getID(group, number) &&
                static_cast<QEBGROUP*>(group)->members().lookup(entity) >= 0)
                return std::to_string(number);
        return "-";
    }

    static std::string colourOf(ENTITY* entity) {
        rgb_color colour;
        if (!Ko_AttribTransfer::getColor(entity, colour)) return "-";
        char text[8];
        auto const part = [](double value) { return static_cast<unsigned>(255 * std::clamp(value, 0.0, 1.0) + 0.5); };
        std::snprintf(text, sizeof text, "#%02x%02x%02x", part(colour.red()), part(colour.green()), part(colour.blue()));
        return text;
    }

    struct Told {                                              // an entity of the source, as it was
        ENTITY*     entity;
        std::string name;
        ENTITY_LIST parts;
        bool        isSound;
    };

    std::ostream&              out_;
    int                        nameWidth_ = 20;
    std::multiset<std::string> groups_;
    std::set<std::string>      attributes_;
    std::vector<Told>          told_;
};
