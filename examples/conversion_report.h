/*
 * Measures the bodies of a conversion and prints what became of them. The constructor records the
 * source's names, counts, faults, groups and attributes while they are still as they came; after
 * the conversion, bodies() prints the table and fills faulty_. Then either changes() compares that
 * record with the result through the link table, or soundness() lists the faulty bodies where
 * there is no source to compare. The other public methods add lines to the same stream, and the
 * private helpers turn entities into counts and texts.
 */
#pragma once

#include <algorithm>
#include <cstdio>
#include <functional>
#include <iomanip>
#include <iterator>
#include <map>
#include <memory>
#include <ostream>
#include <ranges>
#include <set>
#include <string>
#include <vector>

#include "examples/conversion_listener.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/units.h"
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
    explicit ConversionReport(std::ostream& out, VORNUnit unit = VORNUnitNone, ENTITY_LIST const& source = {})
        : out_(out), areaTitle_(areaIn(unit)), groups_(groupsOf(source)), attributes_(attributesOf(source)) {
        for (ENTITY* const entity : source) {
            if (is_QEBCOLLECTION(entity)) continue;
            ENTITY_LIST const parts = partsOf(entity);
            // The entity and its parts serve later as keys for the link table; name, counts and
            // soundness are copied now, because the source changes before they are needed.
            told_.push_back({entity, nameOf(entity), parts, countsOf(parts), is_BODY(entity) != 0, faultsOf(entity).empty()});
        }
    }

    // Pads the title to 11 columns and returns the stream for the rest of the line. The width is a
    // minimum, so a longer title isn't cut.
    std::ostream& line(char const* title) { return out_ << std::left << std::setw(11) << title; }

    // Checks each body, though it shows no more than 20 rows, since the totals and later methods
    // rely on faulty_.
    void bodies(ENTITY_LIST const& entities) {
        constexpr int most = 20;
        int count = 0;
        std::map<std::string, int> faults;
        for (ENTITY* const body : entities) // as many as will be shown
            if (is_BODY(body) && count++ < most) nameWidth_ = std::max(nameWidth_, static_cast<int>(nameOf(body).size()));
        count = 0;
        row("body", "layer", "colour", "faces", "edges", "vertices", areaTitle_);
        out_ << '\n';
        for (ENTITY* const body : entities) {
            if (!is_BODY(body)) continue;
            VORNCallbackShared::IsAborted();                   // throws
            std::vector<std::string> const found = faultsOf(body);
            // A fault text that a body reports three times, as for three faces, counts three
            // times.
            for (std::string const& fault : found) ++faults[fault];
            if (!found.empty()) faulty_[body] = found.front();
            // Stands after the check, so bodies beyond the table are still checked and counted: of
            // 23, 20 get a row and the line below says "and 3 more".
            if (++count > most) continue;
            double area = 0.0, accuracy = 0.0;
            api_ent_area(body, 1e-6, area, accuracy);          // all digits that are shown
            Counts const has = countsOf(partsOf(body));
            row(nameOf(body), layerOf(body, entities), colourOf(body), has.faces, has.edges, has.vertices, area);
            out_ << (found.empty() ? "\n" : "  has faults\n");
        }
        if (count > most) out_ << "and " << count - most << " more\n";
        out_ << '\n';
        // faulty_ has one entry for a body however many faults it has, so 23 bodies of which 2 are
        // faulty give 21 sound.
        line("checked") << counted(count, "body", "bodies") << ", " << count - faulty_.size() << " sound\n";
        tally("fault", faults);
    }

    // Gathers the label and number of each item whose count is above zero. An importer that is not
    // valid or gives no summary adds nothing, and joined() shows the first five.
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

    // What became of each body, and what the result lacks. The conversion's link table tells which bodies one became. Groups are
    // made anew and not linked: they are known by what they are called. Comes after bodies(). True: every body arrived whole
    // and without faults.
    bool changes(VORNTolmDocument& source, ENTITY_LIST const& result) {
        auto const homesOf = homesIn(source, result);
        std::vector<std::string> repaired, split, smaller, faulty, lost, groups, attributes;
        std::set<ENTITY*> known;                               // what the source's bodies became
        int unchanged = 0, others = 0;
        for (Told const& told : told_) {
            std::set<ENTITY*> homes;
            // One body may have gone into several, and its parts tell into which: the union of
            // their homes.
            for (ENTITY* const part : told.parts) homes.merge(homesOf(part));
            // Without a home for any part, a body is lost. Another entity counts as missing just
            // when it has no home itself either.
            if (homes.empty()) {
                if (told.isBody) lost.push_back(told.name);
                else others += homesOf(told.entity).empty();
                continue;
            }
            ENTITY_LIST parts;
            std::string fault;
            for (ENTITY* const body : homes) {
                known.insert(body);
                // Pools the parts of the homes, so a body of 10 faces split into 6 and 4 lacks
                // none.
                parts.add(partsOf(body));
                if (auto const found = faulty_.find(body); found != faulty_.end()) fault = found->second;
            }
            std::string const missing = lackOf(told.has, countsOf(parts));
            // Adds 1 if the condition holds: one home, nothing missing, no fault before or after.
            // A sound body that was merely split counts under split instead.
            unchanged += homes.size() == 1 && missing.empty() && fault.empty() && told.isSound;
            if (homes.size() > 1) split.push_back(told.name + " into " + std::to_string(homes.size()));
            if (!missing.empty()) smaller.push_back(told.name + " (" + missing + ')');
            if (fault.empty() && missing.empty() && !told.isSound) repaired.push_back(told.name);
            if (!fault.empty()) faulty.push_back(told.name + " (" + fault + (told.isSound ? "; it came sound)" : ")"));
        }
        // Three loose faces without links and two bodies of unknown origin leave one face missing.
        // The groups are added afterwards, else such bodies would cancel lost groups.
        for (ENTITY* const entity : result)                    // faces and edges of no body go out as copies, which have no links
            if (is_BODY(entity) && !known.contains(entity) && others > 0) --others;
        // Both multisets are sorted, as set_difference needs, and repeats count: two groups of one
        // name against one leave one lost.
        std::ranges::set_difference(groups_, groupsOf(result), std::back_inserter(groups));
        others += static_cast<int>(groups.size());
        // A name is missing once no entity of the result carries it; fewer carriers don't show.
        std::ranges::set_difference(attributes_, attributesOf(result), std::back_inserter(attributes));
        if (unchanged > 0) line("unchanged") << counted(unchanged, "body", "bodies") << '\n';
        list("repaired", repaired);
        list("split", split);
        list("lost parts", smaller);
        list("faulty", faulty);
        list("lost", lost);
        if (others > 0) line("lost") << counted(others, "entity that is no body", "entities that are no bodies") << '\n';
        if (!attributes.empty()) line("lost") << "all attributes named " << joined(attributes) << '\n';
        // Splits, repairs, lost groups, attributes and other entities are told but don't turn the
        // answer to false.
        return smaller.empty() && faulty.empty() && lost.empty();
    }

    // Names the bodies with faults where there is no one source to compare with. Comes after bodies(). True: there are none.
    bool soundness() {
        std::vector<std::string> names;
        for (auto const& [body, fault] : faulty_) names.push_back(nameOf(body) + " (" + fault + ')');
        // faulty_ is ordered by address, which can vary between runs; sorting the texts puts them
        // in order of name.
        std::ranges::sort(names);
        list("faulty", names);
        return names.empty();
    }

    void next(std::string const& result) {
        line("next") << "look at what is named above before you use " << result << '\n';
    }

    void remarks(ConversionListener const& listener) {
        tally("warning", listener.warnings());
        if (std::vector<Gk_ErrMgr::Report> const failed = Gk_ErrMgr::GetReports(); !failed.empty())
            line("warning") << counted(Gk_ErrMgr::GetReportCount(), "step", "steps") << " failed in the library, first "
                            << failed[0].source << ':' << failed[0].line << '\n';
    }

private:
    // Answers in which bodies of the result the counterparts of a source entity are.
    static std::function<std::set<ENTITY*>(ENTITY*)> homesIn(VORNTolmDocument& source, ENTITY_LIST const& result) {
        VORNRepLinker* links = nullptr;
        source.GetRepLinker(links, true);
        // Maps each part and each entity of the result to the entity it belongs to, so a linked
        // face leads to its body in one lookup.
        std::map<ENTITY*, ENTITY*> bodyOf;                     // of all that was made
        for (ENTITY* const entity : result) {
            bodyOf[entity] = entity;
            for (ENTITY* const part : partsOf(entity)) bodyOf[part] = entity;
        }
        // The function takes its own copy of the map, but links remains a bare pointer: call it
        // while the source's linker exists.
        return [links, bodyOf](ENTITY* entity) {
            VORNIdentifiers counterparts;
            links->GetLinkedEntities({entity, "", nullptr, "", {}}, counterparts);
            std::set<ENTITY*> homes;
            for (int i = 0; i < counterparts.count(); ++i)
                if (auto const made = bodyOf.find(static_cast<ENTITY*>(counterparts[i].GetNativeEntity())); made != bodyOf.end())
                    homes.insert(made->second);
            return homes;
        };
    }

    static std::string areaIn(VORNUnit unit) {
        static std::map<VORNUnit, char const*> const names = {
            {VORNUnitNanometre, "nm"}, {VORNUnitMicrometre, "um"}, {VORNUnitMil, "mil"}, {VORNUnitMillimetre, "mm"},
            {VORNUnitCentimetre, "cm"}, {VORNUnitInch, "in"}, {VORNUnitFoot, "ft"}, {VORNUnitYard, "yd"},
            {VORNUnitMetre, "m"}, {VORNUnitKilometre, "km"}, {VORNUnitMile, "mi"}};
        auto const name = names.find(unit);
        // Millimetres give "area mm2"; a unit outside the table, such as the constructor's
        // default, gives plain "area".
        return name == names.end() ? "area" : std::string("area ") + name->second + '2';
    }

    template <class... Cells>
    void row(std::string const& name, Cells const&... cells) {
        // Ends without a line break, so that bodies() can add its remark on faults. Cells are at
        // least 8 wide and one blank apart.
        out_ << std::left << std::setw(nameWidth_) << name << std::right;
        ((out_ << ' ' << std::setw(8) << cells), ...);
    }

    void list(char const* title, std::vector<std::string> const& names) {
        constexpr std::size_t most = 100;                      // one by one, within reason
        if (!names.empty()) line(title) << counted(names.size(), "body", "bodies") << ": " << joined(names, most) << '\n';
    }

    void tally(char const* title, std::map<std::string, int> const& texts) {
        constexpr std::size_t most = 20;                       // each body may have its own
        for (auto const& [text, count] : texts | std::views::take(most))
            line(title) << text << (count > 1 ? ", " + std::to_string(count) + " times" : "") << '\n';
        // Counts further texts, not how often they came: 23 texts end with "and 3 others".
        if (texts.size() > most) line(title) << "and " << texts.size() - most << " others\n";
    }

    static std::string counted(long count, char const* one, char const* many) {
        return std::to_string(count) + ' ' + (count == 1 ? one : many);
    }

    static std::string joined(std::vector<std::string> const& items, std::size_t most = 5) {
        std::string text;
        for (std::size_t i = 0; i < std::min(items.size(), most); ++i) text += (i ? ", " : "") + items[i];
        // Seven items with the default limit give the first five and then "and 2 more".
        return items.size() > most ? text + " and " + std::to_string(items.size() - most) + " more" : text;
    }

    struct Counts {
        int faces = 0, edges = 0, vertices = 0;
    };
    static Counts countsOf(ENTITY_LIST const& parts) {
        Counts counts;
        // Whatever is neither face nor edge counts as a vertex, so the list must come from
        // partsOf().
        for (ENTITY* const part : parts) ++(is_FACE(part) ? counts.faces : is_EDGE(part) ? counts.edges : counts.vertices);
        return counts;
    }

    static std::string lackOf(Counts const& before, Counts const& after) {
        std::vector<std::string> lacks;
        auto const compare = [&](int lack, char const* one, char const* many) {
            // Gains don't matter: 6 faces and 12 edges that become 5 and 13 lack "1 face".
            if (lack > 0) lacks.push_back(counted(lack, one, many));
        };
        compare(before.faces - after.faces, "face", "faces");
        compare(before.edges - after.edges, "edge", "edges");
        compare(before.vertices - after.vertices, "vertex", "vertices");
        return joined(lacks);
    }

    // Faces, edges and vertices. An edge without a curve between its ends is nothing but its vertex.
    static ENTITY_LIST partsOf(ENTITY* entity) {
        ENTITY_LIST parts, edges;
        api_get_faces(entity, parts);
        api_get_vertices(entity, parts);
        // Edges go into a list of their own to be sifted. A closed edge, such as a circle, starts
        // and ends at one vertex and stays because it has a curve.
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
        // Takes ownership once the call has set the pointer; the list is then freed on each way
        // out, and its texts are copied before.
        std::unique_ptr<insanity_list> const owner(found);
        std::vector<std::string> texts;
        // A check that fails is itself a fault, so a body that couldn't be examined isn't counted
        // as sound.
        if (!checked.ok()) texts.push_back(message_text(checked.error_number()));
        for (insanity_list const* each = found; each && each->data(); each = each->next())
            texts.push_back(message_text(each->data()->get_insane_id()));
        ENTITY_LIST faces;
        api_get_faces(body, faces);
        for (ENTITY* const face : faces)
            if (int counts[5]; !api_check_face_loops(static_cast<FACE*>(face), counts).ok())
                texts.push_back("the loops of a face do not bound one region");
        return texts;
    }

    static std::set<std::string> attributesOf(ENTITY_LIST const& entities) {
        std::set<std::string> names;
        // Looks at the parts too, since a name may sit on a face or an edge as well as on the
        // body. The set keeps each name once.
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
            // The kind is part of the key, so groups numbered 3 of different kinds stay apart,
            // while two layers numbered 3 count once.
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
        // The first layer in the list that has a number and holds the entity decides; further ones
        // aren't told.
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
        // Adds 0.5 to round, as the cast cuts off: 0.5 becomes 128, so a colour of 1, 0.5, 0 gives
        // #ff8000.
        auto const part = [](double value) { return static_cast<unsigned>(255 * std::clamp(value, 0.0, 1.0) + 0.5); };
        std::snprintf(text, sizeof text, "#%02x%02x%02x", part(colour.red()), part(colour.green()), part(colour.blue()));
        return text;
    }

    struct Told {                                              // an entity of the source, as it was
        ENTITY*     entity;
        std::string name;
        ENTITY_LIST parts;
        Counts      has;
        bool        isBody, isSound;
    };

    std::ostream&              out_;
    std::string                areaTitle_;
    // Least width of the name column; bodies() widens it for longer names before it prints the
    // heading.
    int                        nameWidth_ = 20;
    std::multiset<std::string> groups_;
    std::set<std::string>      attributes_;
    std::vector<Told>          told_;
    std::map<ENTITY*, std::string> faulty_;                    // bodies of the result, each with its first fault
};
