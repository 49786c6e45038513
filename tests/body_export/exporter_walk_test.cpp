/*
 * Drives the exporter through identifiers instead of plain pointers. Walks over sample bodies are
 * compared with the kernel's own listings, and hand-built bodies show how lumps, shells, wires and
 * acorns are told apart. A table of queries, shared by two tests, is put to empty, released,
 * foreign and unsuitable identifiers and to indices out of range. The last tests change the model
 * or the shared caches between calls, to show what a prepared body keeps and what a walk must look
 * up again.
 */
#include <gtest/gtest.h>

#include <functional>
#include <set>
#include <string>
#include <vector>

#include "model/ko_doctag.h"
#include "model/ko_lumptag.h"
#include "model/walks.h"
#include "platform/framework/documents/gk_geometry_exporter.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/body_export/exported.h"
#include "tests/support/broken_bodies.h"

namespace {

using Id = VORNIdentifier;
using Exporter = VORNBRepExporter;

// The kernel listing is passed as a function pointer, which carries no default arguments, so the
// last two are written out. The result is a set of plain pointers because it is compared with
// native entities collected during a walk.
std::set<void*> below(ENTITY* body, decltype(&api_get_faces) query) {
    ENTITY_LIST found;
    query(body, found, 0, nullptr);
    std::set<void*> all;
    for (ENTITY* const entity : found) all.insert(entity);
    return all;
}

// Every query by identifier, each with its usual answer to one that names nothing it could tell of.
struct Query {
    char const* name;
    // The number is an index for queries that fetch an item and a kind for
    // ReleaseGeometryOfTopology; queries without such an argument ignore it.
    std::function<QEBIResult(Exporter&, Id const&, int)> ask;
    // The code expected for a default-constructed identifier.
    long invalid = VORN_E_INVALID_ARGUMENT;
    // The code expected for an identifier that holds something, but something released, foreign or
    // of the wrong sort.
    long wrong = VORN_E_FAIL;
};

// The count is written into the lambda's own copy of the number, so the index passed in has no
// effect and the count itself is not checked.
#define COUNT(NAME)                                                                                                    \
    {                                                                                                                  \
#NAME, [](Exporter & e, Id const& id, int i) { return e.NAME(id, i); }                                         \
    }
// Success must come with a valid identifier. Only GetFaceFromShellAt may succeed and still leave
// it empty, so a caller of that one has to look at the identifier as well as the code.
#define ITEM(NAME)                                                                                                     \
    {                                                                                                                  \
#NAME, [](Exporter& e, Id const& id, int i) {                                                                     \
         Id found;                                                                                                     \
         QEBIResult const result = e.NAME(id, i, found);                                                               \
         EXPECT_TRUE(found.IsValid() || !result.IsSuccess() || std::string(#NAME) == "GetFaceFromShellAt");            \
         return result;                                                                                                \
     }    \
    }
// Stricter than for items: the identifier is valid exactly when the call succeeds, so a failure
// must not leave one behind.
#define RELATED(NAME)                                                                                                  \
    {                                                                                                                  \
#NAME, [](Exporter& e, Id const& id, int) {                                                                       \
         Id found;                                                                                                     \
         QEBIResult const result = e.NAME(id, found);                                                                  \
         EXPECT_EQ(found.IsValid(), result.IsSuccess());                                                               \
         return result;                                                                                                \
     }    \
    }
// Only the code is handed back; the flag's value is not compared.
#define FLAG(NAME)                                                                                                     \
    {                                                                                                                  \
#NAME, [](Exporter& e, Id const& id, int) {                                                                       \
         bool flag = false;                                                                                            \
         return e.NAME(id, flag);                                                                                      \
     }    \
    }
#define NUMBERS(NAME)                                                                                                  \
    {                                                                                                                  \
#NAME, [](Exporter& e, Id const& id, int) {                                                                       \
         double lowHigh[2];                                                                                            \
         return e.NAME(id, lowHigh);                                                                                   \
     }    \
    }

// The names are more than labels. A name ending in "At" makes a later test demand failure for a
// bad index, and the macros take the name from the method, so a new entry is judged by how its
// method is called.
std::vector<Query> const queries{
    COUNT(GetNumberOfLumpsFromBody),
    ITEM(GetLumpFromBodyAt),
    COUNT(GetNumberOfShellsFromBody),
    ITEM(GetShellFromBodyAt),
    COUNT(GetNumberOfWiresFromBody),
    ITEM(GetWireFromBodyAt),
    COUNT(GetNumberOfAcornsFromBody),
    ITEM(GetAcornFromBodyAt),
    COUNT(GetNumberOfVolumesFromLump),
    ITEM(GetVolumeFromLumpAt),
    COUNT(GetNumberOfShellsFromVolume),
    ITEM(GetShellFromVolumeAt),
    COUNT(GetNumberOfFacesFromShell),
    ITEM(GetFaceFromShellAt),
    FLAG(IsShellOpen),
    COUNT(GetNumberOfEdgesFromWire),
    ITEM(GetEdgeFromWireAt),
    COUNT(GetNumberOfVerticesFromAcorn),
    ITEM(GetVertexFromAcornAt),
    COUNT(GetNumberOfLoopsFromFace),
    ITEM(GetLoopFromFaceAt),
    COUNT(GetNumberOfCoedgesFromLoop),
    ITEM(GetCoedgeFromLoopAt),
    FLAG(IsLoopDegenerate),
    FLAG(IsLoopOuter),
    RELATED(GetFaceFromLoop),
    RELATED(GetVertexFromDegenerateLoop),
    FLAG(GetCoedgeEdgeOrientation),
    RELATED(GetEdgeFromCoedge),
    RELATED(GetLoopFromCoedge),
    NUMBERS(GetCoedgeDomain),
    RELATED(GetCoedgePartner),
    COUNT(GetNumberOfCoedgesFromEdge),
    ITEM(GetCoedgeFromEdgeAt),
    RELATED(GetEdgeStartVertex),
    RELATED(GetEdgeEndVertex),
    NUMBERS(GetEdgeDomain),
    FLAG(GetEdgeCurveOrientation),
    COUNT(GetNumberOfEdgesFromVertex),
    ITEM(GetEdgeFromVertexAt),
    RELATED(GetFaceSurface),
    RELATED(GetFaceSurfaceAnalytic),
    RELATED(GetEdgeCurve),
    RELATED(GetCoedgePCurve),
    RELATED(GetVertexPoint),
    {"GetFaceSpan",
     [](Exporter& e, Id const& id, int) {
         double u[2], v[2];
         return e.GetFaceSpan(id, u, v);
     }},
    {"GetBoundingBox",
     [](Exporter& e, Id const& id, int) {
         double low[3], high[3];
         return e.GetBoundingBox(id, low, high);
     }},
    {"GetFaceSurfaceOrientation",
     [](Exporter& e, Id const& id, int) {
         bool same = false;
         return e.GetFaceSurfaceOrientation(id, same);
     },
     VORN_E_FAIL},
    {"PostProcessBody", [](Exporter& e, Id const& id, int) { return e.PostProcessBody(id); }, VORN_E_FAIL},
    {"PreProcessBody", [](Exporter& e, Id const& id, int) { return e.PreProcessBody(id); }, VORN_S_OK, VORN_S_OK},
    {"ReleaseGeometryOfTopology",
     [](Exporter& e, Id const& id, int kind) { return e.ReleaseGeometryOfTopology(id, kind); }, VORN_E_FAIL},
    {"GetIsoParameterLinesFromFace",
     [](Exporter& e, Id const& id, int) {
         int count = 0;
         double* data = nullptr;
         QEBIResult const result = e.GetIsoParameterLinesFromFace(id, false, 1, count, data);
         // Released after a failure too, since a failed query can still hand out the lines it
         // found before the error.
         e.ReleaseIsoParameterLinesFromFace(data);
         return result;
     },
     VORN_E_FAIL},
};

} // namespace

// One walk collects faces, edges and vertices while each coedge is followed back up. Afterwards
// the collected sets must equal the kernel's listings, so an entity left out shows up as well as
// one too many.
TEST(ExporterWalkTest, EverySampleIsWalkedDownToItsVerticesAndBack) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        Exported const source({sample.make()});
        ASSERT_EQ(source.prepared, VORN_S_OK);
        auto* const body = static_cast<BODY*>(source.body().GetNativeEntity());
        Exporter& exporter = *source.exporter;
        exporter.PreProcessBody(source.body());

        std::set<void*> faces, edges, vertices;
        walk(exporter, source.body(), [&](Id const& id) {
            std::string const name = id.GetClassName();
            if (name == "Ko_FaceTag") faces.insert(id.GetNativeEntity());
            // Edges and vertices appear under two class names; those of wires and acorns carry the
            // plain kernel names.
            if (name == "Ko_EdgeTag" || name == "EDGE") edges.insert(id.GetNativeEntity());
            if (name == "Ko_VertexTag" || name == "VERTEX") vertices.insert(id.GetNativeEntity());
            if (name != "Ko_CoedgeTag") return;
            // and back: the coedge stands on its edge, the edge at its vertex, and the loop on a face that was met
            Id edge, vertex, loop, face;
            exporter.GetEdgeFromCoedge(id, edge);
            exporter.GetEdgeStartVertex(edge, vertex);
            // Counts how often the wanted identifier appears among the items listed at another
            // one. The methods come in as member pointers, so the same loop serves coedges of an
            // edge and edges of a vertex.
            auto const names = [&](auto count, auto at, Id const& from, Id const& wanted) {
                int n = 0, hits = 0;
                (exporter.*count)(from, n);
                for (int i = 0; i < n; ++i) {
                    Id found;
                    (exporter.*at)(from, i, found);
                    hits += found == wanted;
                }
                return hits;
            };
            // Exactly one hit is wanted: 0 would mean a broken way back, 2 a coedge listed twice.
            EXPECT_EQ(names(&Exporter::GetNumberOfCoedgesFromEdge, &Exporter::GetCoedgeFromEdgeAt, edge, id), 1);
            // A closed edge starts and ends at the same vertex, and even then the vertex must list
            // it once.
            EXPECT_EQ(names(&Exporter::GetNumberOfEdgesFromVertex, &Exporter::GetEdgeFromVertexAt, vertex, edge), 1);
            EXPECT_EQ(exporter.GetLoopFromCoedge(id, loop), VORN_S_OK);
            EXPECT_EQ(exporter.GetFaceFromLoop(loop, face), VORN_S_OK);
            // The set is still being filled by this walk, so this also demands that a face is
            // reported before its coedges.
            EXPECT_TRUE(faces.contains(face.GetNativeEntity()));
        });
        EXPECT_EQ(faces, below(body, api_get_faces));
        EXPECT_EQ(vertices, below(body, api_get_vertices));
        // For a body without faces the comparison stops at the empty face set and the vertices.
        if (!faces.empty()) {
            EXPECT_EQ(edges, below(body, api_get_edges));
        }
    }
}

// Builds one body out of a closed cube, an open patch, a wire of two edges and a single point, and
// expects one part of each kind.
TEST(ExporterWalkTest, ABodysPartsAreToldApart) {
    BODY* const body = make_cube();
    BODY* const sheet = make_patch();
    BODY* const line = make_wire({{5, 0, 0}, {6, 0, 0}, {7, 1, 0}}, {{0, 1}, {1, 2}});
    BODY* const point = make_point({9, 9, 9});
    // Fetched before the sheet is emptied, as the lump could not be reached through it afterwards.
    // The sheet has to let go before the cube's body takes the lump over.
    LUMP* const open = sheet->lump();
    detail::set_parts(sheet, {});
    detail::append(body, open);
    std::vector<WIRE*> wires;
    for (BODY* const each : {line, point}) {
        ENTITY_LIST found;
        api_get_wires(each, found);
        wires.push_back(static_cast<WIRE*>(found[0]));
    }
    for (WIRE* const wire : wires) {
        // Each wire leaves its old owner first; only then are the links to shell and body set
        // anew, so that no two bodies claim it.
        detail::detach(wire);
        wire->set_shell(nullptr);
        wire->set_body(body);
    }
    // The body points only to the first wire and the second is reached through the chain.
    wires[0]->set_next(wires[1]);
    body->set_wire(wires[0]);

    Exported const source({body});
    Exporter& exporter = *source.exporter;
    // The answers must be the same whether they are found on the spot or after the body was
    // prepared.
    for (bool const isPrepared : {false, true}) {
        if (isPrepared) exporter.PreProcessBody(source.body());
        int lumps = 0, shells = 0, lines = 0, points = 0;
        exporter.GetNumberOfLumpsFromBody(source.body(), lumps);
        exporter.GetNumberOfShellsFromBody(source.body(), shells);
        exporter.GetNumberOfWiresFromBody(source.body(), lines);
        exporter.GetNumberOfAcornsFromBody(source.body(), points);
        // The closed lump counts as a lump, the open one as a shell, the wire with edges as a wire
        // and the lone point as an acorn.
        EXPECT_EQ((std::vector<int>{lumps, shells, lines, points}), (std::vector<int>{1, 1, 1, 1}));

        Id shell, wire, acorn, edge, vertex;
        exporter.GetShellFromBodyAt(source.body(), 0, shell);
        exporter.GetWireFromBodyAt(source.body(), 0, wire);
        exporter.GetAcornFromBodyAt(source.body(), 0, acorn);
        EXPECT_EQ(shell.GetNativeEntity(), open->shell());
        EXPECT_EQ(wire.GetNativeEntity(), wires[0]);
        EXPECT_EQ(acorn.GetNativeEntity(), wires[1]);
        // The wire has two edges, so index 1 is its last; the acorn has its vertex at index 0.
        int second = 1, first = 0;
        EXPECT_EQ(exporter.GetEdgeFromWireAt(wire, second, edge), VORN_S_OK);
        EXPECT_EQ(exporter.GetVertexFromAcornAt(acorn, first, vertex), VORN_S_OK);
        // The type tag tells that the edge belongs to a wire, while the class name stays that of
        // the kernel entity.
        EXPECT_STREQ(edge.GetTypeTag(), Exporter::VORNBRepTypeWire);
        EXPECT_STREQ(edge.GetClassName(), "EDGE");
        EXPECT_STREQ(vertex.GetClassName(), "VERTEX");
    }

    // Free space on both sides of one face makes a closed lump a sheet.
    first_face(body)->set_sides(1);
    first_face(body)->set_cont(0);
    // Being closed and having an inside are separate questions: changing one face leaves the first
    // answer alone and turns the second.
    EXPECT_TRUE(is_closed_lump(body->lump()));
    EXPECT_FALSE(is_3d_lump(body->lump()));
}

// A solid is counted as one lump and no shell, anything else as no lump and one shell. Each row
// changes a fresh cube before the exporter sees it.
TEST(ExporterWalkTest, OnlyWhatIsClosedAndHasAnInsideIsASolid) {
    struct {
        char const* name;
        void (*change)(BODY*);
        bool isSolid;
    } const cases[] = {
        {"closed", [](BODY*) {}, true},
        {"open", [](BODY* body) { api_remove_face(first_face(body)); }, false},
        {"of sheets",
         [](BODY* body) {
             // The shell stays closed, but with two-sided faces it no longer encloses anything
             // that counts as an inside.
             for (FACE* const face : found<FACE>(body)) face->set_sides(1);
         },
         false},
        {"in a solid",
         [](BODY* body) {
             // Two-sided again, but now with material on both sides, which keeps the body a solid.
             for (FACE* const face : found<FACE>(body)) face->set_sides(1), face->set_cont(1);
         },
         true},
    };
    for (auto const& [name, change, isSolid] : cases) {
        SCOPED_TRACE(name);
        BODY* const body = make_cube();
        change(body);
        Exported const source({body});
        // Starting at -1 keeps a call that writes nothing from passing as a count of 0.
        int lumps = -1, shells = -1;
        source.exporter->GetNumberOfLumpsFromBody(source.body(), lumps);
        source.exporter->GetNumberOfShellsFromBody(source.body(), shells);
        EXPECT_EQ(lumps, isSolid ? 1 : 0);
        EXPECT_EQ(shells, isSolid ? 0 : 1);
    }
}

TEST(ExporterWalkTest, APointInItsTipLeavesAConeClosed) {
    BODY* const cone = make_frustum({0, 0, 0}, {0, 0, 5}, 2, 0);
    // The edge lies in the tip, where no second face meets the cone's side, and must not be
    // mistaken for an open boundary.
    make_apex_edge(first_face(cone));
    EXPECT_TRUE(is_closed_lump(cone->lump()));
    EXPECT_TRUE(is_closed_solid_body(cone));
}

// Gathers four identifiers that are filled in but useless to a topology query, and puts each query
// of the table to them and to an empty one.
TEST(ExporterWalkTest, WhatNamesNothingHereGivesTheStatedCodes) {
    BODY* const gone = make_cube();
    Exported const source({make_cube(), gone}), other({make_cube()});
    Exporter& exporter = *source.exporter;
    Id face, surface;
    walk(exporter, source.body(), [&](Id const& id) {
        if (std::string(id.GetClassName()) == "Ko_FaceTag") face = id;
    });
    exporter.GetFaceSurface(face, surface);
    Id point;
    // The walk offers each identifier it meets, and a vertex among them supplies the point.
    walk(exporter, source.body(), [&](Id const& id) { exporter.GetVertexPoint(id, point); });
    // Taken while the body is still alive; the deletion on the next line is what turns it into a
    // released one.
    Id const released = source.body(1);
    api_del_entity(gone);

    struct {
        char const* name;
        Id id;
    } const wrong[] = {{"released", released}, {"foreign", other.body()}, {"surface", surface}, {"point", point}};
    for (Query const& query : queries) {
        SCOPED_TRACE(query.name);
        EXPECT_EQ(query.ask(exporter, Id(), 0), query.invalid);
        for (auto const& each : wrong) EXPECT_EQ(query.ask(exporter, each.id, 0), query.wrong) << each.name;
    }
}

// Crosses each query with identifiers of any class, so most pairs do not fit together. A misfit
// must end in a plain failure code.
TEST(ExporterWalkTest, AnyQuestionMayBeAskedOfAnything) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        Exported const source({sample.make()});
        std::vector<Id> all{source.body()};
        std::set<void*> seen;
        walk(*source.exporter, source.body(), [&](Id const& id) {
            // Keeps at most 59 entities besides the body, each once, because the number of calls
            // is multiplied by the queries and by three indices.
            if (seen.insert(id.GetNativeEntity()).second && seen.size() < 60) all.push_back(id);
        });
        for (Query const& query : queries)
            for (Id const& id : all)
                for (int const index : {0, -1, 1000000}) {
                    // The identifiers are all valid, so the code for an invalid argument would be
                    // wrong here even when the class does not fit.
                    long const code = query.ask(*source.exporter, id, index).GetCode();
                    EXPECT_TRUE(code == VORN_S_OK || code == VORN_E_FAIL) << query.name << ' ' << id.GetClassName();
                    bool const isItem = std::string(query.name).ends_with("At");
                    // These two may succeed with an index out of range. Index 0 is left out of the
                    // stricter check because the item may well exist.
                    bool const isLenient = std::string(query.name) == "GetFaceFromShellAt" ||
                                           std::string(query.name) == "GetVolumeFromLumpAt";
                    if (isItem && index != 0 && !isLenient) {
                        EXPECT_EQ(code, VORN_E_FAIL) << query.name;
                    }
                }
    }
}

// The faces found by PreProcessBody must survive both the emptying of the shared cache and the
// loss of the shell's own list.
TEST(ExporterWalkTest, AnotherDocumentLeavesThePreparedBodyAlone) {
    BODY* const body = make_grid(50);
    SHELL* const shell = body->lump()->shell();
    Exported const source({body});
    Exporter& exporter = *source.exporter;
    exporter.PreProcessBody(source.body());
    // Creating a second document tag clears the static map, as the count of 0 confirms.
    Ko_DocumentTag const other(nullptr);
    EXPECT_EQ(Ko_DocumentTag::bodyCacheMap.count(), 0);
    shell->set_face(nullptr); // nobody lists the faces again
    int faces = 0;
    walk(exporter, source.body(), [&](Id const& id) { faces += std::string(id.GetClassName()) == "Ko_FaceTag"; });
    EXPECT_EQ(faces, 50);
    // The plain pointer interface must draw on the same prepared faces as the walk by identifiers.
    EXPECT_EQ(source.exporter->GetNumberOfFacesFromBody(body), 50);
}

// The removed face goes into a local history, so that pruning it here really frees the face the
// exporter was last asked for.
TEST(ExporterWalkTest, AWalkGoesOnAfterTheDeadWereFreed) {
    HISTORY_STREAM history;
    set_default_stream(&history);
    BODY* const body = make_grid(9);
    Exported const source({body});
    void* const shell = body->lump()->shell();
    auto* const third = static_cast<FACE*>(source.exporter->GetFaceFromShellAt(shell, 2));
    // Remembered before the removal, since the third face may not be read once it is freed.
    FACE* const last = third->next();
    api_remove_face(third);
    history.prune();
    // Of nine faces numbered from 0, number 2 is gone. Number 3 has moved to index 2, so index 3
    // now gives number 4, the one after last.
    EXPECT_EQ(source.exporter->GetFaceFromShellAt(shell, 3), last->next());
    // The history is a local object and must not remain the default stream after this test.
    set_default_stream(nullptr);
}
