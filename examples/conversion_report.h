#pragma once

#include <algorithm>
#include <iomanip>
#include <map>
#include <ostream>
#include <string>
#include <vector>

#include "examples/conversion_listener.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"

// What a conversion came to, for people: a table of the bodies, then a line for each thing to know.
class ConversionReport {
public:
    explicit ConversionReport(std::ostream& out) : out_(out) {}

    std::ostream& line(char const* title) { return out_ << std::left << std::setw(11) << title; }

    // A row for each of the first bodies, and how many are sound.
    void bodies(ENTITY_LIST const& entities) {
        constexpr int most = 20;
        int count = 0, sound = 0;
        row("body", "faces", "edges", "vertices", "area", "");
        for (ENTITY* const body : entities) {
            if (!is_BODY(body)) continue;
            VORNCallbackShared::IsAborted();                   // throws
            ENTITY_LIST problems;
            bool const isSound = api_check_entity(body, problems).ok() && problems.count() == 0;
            sound += isSound;
            if (++count > most) continue;
            double area = 0.0, accuracy = 0.0;
            api_ent_area(body, 1e-3, area, accuracy);
            row(nameOf(body), partsOf(body, api_get_faces).count(), partsOf(body, api_get_edges).count(),
                partsOf(body, api_get_vertices).count(), area, isSound ? "" : "  faulty");
        }
        if (count > most) out_ << "and " << count - most << " more\n";
        line("\nsound") << sound << " of " << counted(count, "body", "bodies") << '\n';
    }

    void summary(VORNImportRepresentation& importer) {
        VORNImporterSummary* summary = nullptr;
        importer.GetSummary(summary);
        std::vector<std::string> items;
        VORNString label;
        for (int i = 0, count = 0; summary && i < summary->GetNumberOfItems(); ++i)
            if (summary->GetItemAt(i, label, count) && count > 0)
                items.push_back(std::string(VORNStringAsciiCharUtil(label)) + ' ' + std::to_string(count));
        line("arrived") << (items.empty() ? "nothing" : joined(items)) << '\n';
    }

    // Source entities that the conversion's link table knows no counterpart of.
    void losses(VORNTolmDocument& source) {
        VORNRepLinker* links = nullptr;
        source.GetRepLinker(links, true);
        auto const isLinked = [&](ENTITY* entity) {
            VORNIdentifiers counterparts;
            links->GetLinkedEntities({entity, "", nullptr, "", {}}, counterparts);
            return counterparts.count() > 0;
        };
        std::vector<std::string> bodies;
        int faces = 0, edges = 0, vertices = 0;
        ENTITY_LIST* entities = nullptr;
        source.GetNativeEntityList(entities);
        for (ENTITY* const body : *entities) {
            if (!is_BODY(body)) continue;
            int kept = isLinked(body);
            auto const lostOf = [&](ENTITY_LIST const& parts) {
                int linked = 0;
                for (ENTITY* const part : parts) linked += isLinked(part);
                kept += linked;
                return parts.count() - linked;
            };
            int const lost[] = {lostOf(partsOf(body, api_get_faces)), lostOf(partsOf(body, api_get_edges)),
                                lostOf(partsOf(body, api_get_vertices))};
            if (kept == 0) {
                bodies.push_back(nameOf(body));
                continue;
            }
            faces += lost[0], edges += lost[1], vertices += lost[2];
        }
        if (!bodies.empty()) line("lost") << counted(bodies.size(), "body", "bodies") << ": " << joined(bodies) << '\n';
        if (faces + edges + vertices > 0)
            line("lost") << counted(faces, "face", "faces") << ", " << counted(edges, "edge", "edges") << " and "
                         << counted(vertices, "vertex", "vertices") << " of other bodies\n";
    }

    // Warnings and repairs.
    void remarks(ConversionListener const& listener) {
        if (listener.replaced() > 0) line("repaired") << counted(listener.replaced(), "entity", "entities") << '\n';
        for (auto const& [text, count] : listener.warnings())
            line("warning") << text << (count > 1 ? " (" + std::to_string(count) + " times)" : "") << '\n';
        if (long const count = Gk_ErrMgr::GetReportCount()) {
            auto const first = Gk_ErrMgr::GetReports().front();
            line("warning") << counted(count, "step", "steps") << " inside the library failed, the first at "
                            << first.source << ':' << first.line << '\n';
        }
    }

    static std::string counted(std::size_t count, char const* one, char const* many) {
        return std::to_string(count) + ' ' + (count == 1 ? one : many);
    }

private:
    template <class... Cells>
    void row(std::string const& name, Cells const&... cells) {
        out_ << std::left << std::setw(20) << name << std::right << std::fixed << std::setprecision(3);
        ((out_ << std::setw(10) << cells), ...);
        out_ << '\n';
    }

    static std::string nameOf(ENTITY* entity) {
        VORNString name;
        return Ko_AttribTransfer::getLabel(entity, name) ? std::string(VORNStringAsciiCharUtil(name)) : "unnamed";
    }

    static ENTITY_LIST partsOf(ENTITY* entity, decltype(&api_get_faces) query) {
        ENTITY_LIST parts;
        query(entity, parts, 0, nullptr);
        return parts;
    }

    static std::string joined(std::vector<std::string> const& items) {
        constexpr std::size_t most = 8;
        std::string text;
        for (std::size_t i = 0; i < std::min(items.size(), most); ++i) text += (i ? ", " : "") + items[i];
        return items.size() > most ? text + " and " + std::to_string(items.size() - most) + " more" : text;
    }

    std::ostream& out_;
};
