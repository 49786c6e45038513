// The walk down a body and back, held against the kernel's own pointers.
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "foundation/conversions.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/makers.h"
#include "tests/host/exported_document.h"
#include "tests/support/body_variants.h"
#include "tests/support/brep_reader.h"
#include "tests/support/near_points.h"

namespace {

using Id = VORNIdentifier;
using Ids = VORNBRepExporter;
using Tags = VORNDefaultBRepExporter;

// Reads a body by identifier and by tag at once, and goes down in what it finds.
class Comparison {
public:
    // The walk starts from the prepared identifier and takes the kernel's body out of it, so that
    // both sides speak of the same entities even when the exporter works on a copy.
    explicit Comparison(BODY* body) : document_(list_of({body})) {
        Id const id = document_.body(); // a copy, if the body is not to go out as it is
        compare(static_cast<BODY*>(id.GetNativeEntity()), id);
    }

private:
    // The tags list every lump that has faces, while the identifiers split them into solids and
    // sheets. One closed lump beside an open lump of two shells makes two lumps by tag, but one
    // lump and two shells by identifier.
    void compare(BODY* body, Id const& id) {
        std::vector<LUMP*> lumps, solids;
        std::vector<SHELL*> sheets;
        std::vector<FACE*> faces;
        for (LUMP* const lump : detail::chain(body->lump())) {
            // A lump whose first shell has no face holds only wires, which are gathered further
            // down.
            if (!lump->shell()->face()) continue;
            lumps.push_back(lump);
            for (SHELL* const shell : detail::chain(lump->shell()))
                for (FACE* const face : detail::chain(shell->face())) faces.push_back(face);
            // The first shell decides for the whole lump. When it is open, all the lump's shells
            // count as sheets, even those that are closed in themselves.
            if (lump->shell()->is_closed())
                solids.push_back(lump);
            else
                for (SHELL* const shell : detail::chain(lump->shell())) sheets.push_back(shell);
        }
        expectTags(body, lumps, &Tags::GetNumberOfLumpsFromBody, &Tags::GetLumpFromBodyAt);
        expectTags(body, faces, &Tags::GetNumberOfFacesFromBody, &Tags::GetFaceFromBodyAt);
        expectBox(id, body);
        compareAll(solids, "Ko_LumpTag", parts(ids(), id, &Ids::GetNumberOfLumpsFromBody, &Ids::GetLumpFromBodyAt));
        compareAll(sheets, "Ko_ShellTag", parts(ids(), id, &Ids::GetNumberOfShellsFromBody, &Ids::GetShellFromBodyAt));

        std::vector<WIRE*> wires, points; // loose ones, and those that hang on a shell
        // The first edge of a wire settles its kind: without a curve it is a point. Loose wires
        // have to be sorted before those on shells, as the lists are compared in order.
        auto const sort = [&](WIRE* first) {
            for (WIRE* const wire : detail::chain(first))
                (wire->coedge()->edge()->geometry() ? wires : points).push_back(wire);
        };
        sort(body->wire());
        for (LUMP* const lump : detail::chain(body->lump()))
            for (SHELL* const shell : detail::chain(lump->shell())) sort(shell->wire());
        compareAll(wires, "WIRE", parts(ids(), id, &Ids::GetNumberOfWiresFromBody, &Ids::GetWireFromBodyAt));
        compareAll(points, "WIRE", parts(ids(), id, &Ids::GetNumberOfAcornsFromBody, &Ids::GetAcornFromBodyAt));

        // The three answers do not exclude one another: a body with both faces and loose wires is
        // expected to say yes to two of them.
        EXPECT_EQ(tags().IsTopologyBody(body), !lumps.empty());
        EXPECT_EQ(tags().IsWireBody(body), !wires.empty());
        EXPECT_EQ(tags().IsVertexBody(body), !points.empty());
    }

    // Only solid lumps come here. Each has exactly one volume, which carries the lump's own
    // identifier under the type of a volume, so the shells below are asked of that.
    void compare(LUMP* lump, Id const& id) {
        std::vector<Id> const volumes = parts(ids(), id, &Ids::GetNumberOfVolumesFromLump, &Ids::GetVolumeFromLumpAt);
        ASSERT_EQ(volumes.size(), 1u);
        EXPECT_EQ(volumes[0], id);
        EXPECT_STREQ(volumes[0].GetTypeTag(), Ids::VORNBRepTypeVolume);
        EXPECT_TRUE(tags().IsLumpSolid(lump));
        std::vector<SHELL*> const shells = detail::chain(lump->shell());
        expectTags(lump, shells, &Tags::GetNumberOfShellsFromLump, &Tags::GetShellFromLumpAt);
        compareAll(shells, "Ko_ShellTag",
                   parts(ids(), volumes[0], &Ids::GetNumberOfShellsFromVolume, &Ids::GetShellFromVolumeAt));
    }

    void compare(SHELL* shell, Id const& id) {
        EXPECT_EQ(answer(id, &Ids::IsShellOpen, false), !shell->is_closed());
        std::vector<FACE*> const faces = detail::chain(shell->face());
        expectTags(shell, faces, &Tags::GetNumberOfFacesFromShell, &Tags::GetFaceFromShellAt);
        compareAll(faces, "Ko_FaceTag", parts(ids(), id, &Ids::GetNumberOfFacesFromShell, &Ids::GetFaceFromShellAt));
    }

    // Sense 0 means that the face looks the same way as its surface, and both ways of asking have
    // to say so.
    void compare(FACE* face, Id const& id) {
        EXPECT_EQ(answer(id, &Ids::GetFaceSurfaceOrientation, false), face->sense() == 0);
        EXPECT_EQ(tags().HasSurfaceSameSense(face), face->sense() == 0);
        expectBox(id, face);
        std::vector<LOOP*> const loops = detail::chain(face->loop());
        expectTags(face, loops, &Tags::GetNumberOfLoopsFromFace, &Tags::GetLoopFromFaceAt);
        compareAll(loops, "Ko_LoopTag", parts(ids(), id, &Ids::GetNumberOfLoopsFromFace, &Ids::GetLoopFromFaceAt));
    }

    void compare(LOOP* loop, Id const& id) {
        expectLead(id, &Ids::GetFaceFromLoop, loop->face(), tags().GetFaceFromLoop(loop));
        int isOuter = 0;
        api_loop_external(loop, isOuter);
        // The only loop of a face counts as its outer one, whatever the kernel's call has
        // answered.
        isOuter |= !loop->face()->loop()->next();
        EXPECT_EQ(answer(id, &Ids::IsLoopOuter, !isOuter), isOuter != 0);
        EXPECT_EQ(tags().IsLoopOuter(loop), isOuter != 0);
        std::vector<COEDGE*> const coedges = detail::ring(loop);
        // A loop that is just a point consists of one coedge whose edge has no curve. A loop of
        // one coedge with a curve, such as a full circle, is an ordinary one.
        bool const isPoint = coedges.size() == 1 && !coedges[0]->edge()->geometry();
        EXPECT_EQ(answer(id, &Ids::IsLoopDegenerate, !isPoint), isPoint);
        EXPECT_EQ(tags().IsLoopDegenerate(loop), isPoint);
        // Only a point loop has a vertex to give; for the others a refusal and a null tag are
        // expected.
        expectLead(id, &Ids::GetVertexFromDegenerateLoop, isPoint ? coedges[0]->start() : nullptr,
                   tags().GetVertexFromLoop(loop));
        expectTags(loop, coedges, &Tags::GetNumberOfCoedgesFromLoop, &Tags::GetCoedgeFromLoopAt);
        compareAll(coedges, "Ko_CoedgeTag",
                   parts(ids(), id, &Ids::GetNumberOfCoedgesFromLoop, &Ids::GetCoedgeFromLoopAt));
    }

    void compare(COEDGE* coedge, Id const& id) {
        expectLead(id, &Ids::GetLoopFromCoedge, coedge->loop(), tags().GetLoopFromCoedge(coedge));
        // A coedge on a free border has no partner, and the question then has to fail instead of
        // giving an empty success.
        expectLead(id, &Ids::GetCoedgePartner, coedge->partner(), tags().GetCoedgePartner(coedge));
        Id const edge = expectLead(id, &Ids::GetEdgeFromCoedge, coedge->edge(), tags().GetEdgeFromCoedge(coedge));
        bool const isForward = coedge->sense() == 0;
        EXPECT_EQ(answer(id, &Ids::GetCoedgeEdgeOrientation, !isForward), isForward);
        EXPECT_EQ(tags().GetCoedgeEdgeSense(coedge), isForward);
        QEBinterval const range = coedge->edge()->param_range();
        // Negating an interval also swaps its ends: an edge over 2 to 5 gives a reversed coedge
        // the domain -5 to -2, still with the low end first.
        expectRange(id, &Ids::GetCoedgeDomain, isForward ? range : -range);
        // An edge is compared again for each coedge that uses it, reached by a different path each
        // time.
        compare(coedge->edge(), edge);
    }

    void compare(EDGE* edge, Id const& id) {
        EXPECT_EQ(answer(id, &Ids::GetEdgeCurveOrientation, edge->sense() != 0), edge->sense() == 0);
        expectRange(id, &Ids::GetEdgeDomain, edge->param_range());
        expectBox(id, edge);
        std::vector<COEDGE*> const uses = detail::ring(edge);
        expectTags(edge, uses, &Tags::GetNumberOfCoedgesFromEdge, &Tags::GetCoedgeFromEdgeAt);
        // The coedges are only identified here, not compared in full. Each would lead back to this
        // edge, and the walk would never end.
        expectIds(uses, "Ko_CoedgeTag", parts(ids(), id, &Ids::GetNumberOfCoedgesFromEdge, &Ids::GetCoedgeFromEdgeAt));
        // For a closed edge both ends may be the same vertex, which is then compared twice.
        compare(edge->start(),
                expectLead(id, &Ids::GetEdgeStartVertex, edge->start(), tags().GetEdgeStartVertex(edge)));
        compare(edge->end(), expectLead(id, &Ids::GetEdgeEndVertex, edge->end(), tags().GetEdgeEndVertex(edge)));
    }

    // The tags must come in the same order as the identifiers, so they are checked against the
    // list as found. Only afterwards are both lists sorted by address to compare them with the
    // kernel's. The edges are not entered again, since they lead back here.
    void compare(VERTEX* vertex, Id const& id) { // its edges come in no topological order
        std::vector<EDGE*> wanted = detail::edges_at(vertex), found;
        for (Id const& edge : parts(ids(), id, &Ids::GetNumberOfEdgesFromVertex, &Ids::GetEdgeFromVertexAt))
            found.push_back(static_cast<EDGE*>(edge.GetNativeEntity()));
        expectTags(vertex, found, &Tags::GetNumberOfEdgesFromVertex, &Tags::GetEdgeFromVertexAt);
        std::ranges::sort(wanted);
        std::ranges::sort(found);
        EXPECT_EQ(found, wanted);
    }

    void compare(WIRE* wire, Id const& id) { // of a point body, when its edge has no curve
        ENTITY_LIST edges, vertices;
        api_get_edges(wire, edges);
        api_get_vertices(wire, vertices);
        std::vector<Id> const found = parts(ids(), id, &Ids::GetNumberOfEdgesFromWire, &Ids::GetEdgeFromWireAt);
        // Wires and points are asked the same questions, so a wire with curves must also give its
        // vertices through the questions for acorns.
        expectIds(inOrder<EDGE>(edges), "EDGE", found);
        expectIds(inOrder<VERTEX>(vertices), "VERTEX",
                  parts(ids(), id, &Ids::GetNumberOfVerticesFromAcorn, &Ids::GetVertexFromAcornAt));
        for (Id const& edge : found) compare(static_cast<EDGE*>(edge.GetNativeEntity()), edge);
    }

    // The steps of all these.
    Ids& ids() const { return *document_; }
    // One exporter seen through two types: ids() speaks in identifiers and result codes, tags() in
    // bare entity pointers.
    Tags& tags() const { return *document_; }

    // The cast is unchecked, so the list may hold nothing but entities of the type asked for.
    // Their order is kept.
    template <class Entity>
    static std::vector<Entity*> inOrder(ENTITY_LIST const& list) {
        std::vector<Entity*> entities;
        for (ENTITY* const entity : list) entities.push_back(static_cast<Entity*>(entity));
        return entities;
    }

    // Order counts, as the lists are compared place by place. The sizes have to agree first,
    // because the loop indexes found by the length of wanted.
    template <class Entity>
    void expectIds(std::vector<Entity*> const& wanted, char const* className, std::vector<Id> const& found) const {
        ASSERT_EQ(found.size(), wanted.size()) << className;
        for (std::size_t i = 0; i < wanted.size(); ++i) {
            EXPECT_EQ(found[i].GetNativeEntity(), wanted[i]) << className << ' ' << i;
            EXPECT_STREQ(found[i].GetClassName(), className);
            EXPECT_EQ(found[i].GetRepresentation(), &ids());
        }
    }

    template <class Entity>
    void compareAll(std::vector<Entity*> const& wanted, char const* className, std::vector<Id> const& found) {
        // A fatal failure inside expectIds returns from that function alone. Without this guard
        // the loop below could read past the end of a shorter list.
        ASSERT_NO_FATAL_FAILURE(expectIds(wanted, className, found));
        for (std::size_t i = 0; i < wanted.size(); ++i) compare(wanted[i], found[i]);
    }

    // Takes the counting and the fetching question as a pair, so any owner and its parts can be
    // checked alike. A wrong count stops it before an index is used that the exporter does not
    // have.
    template <class Entity>
    void expectTags(void* owner, std::vector<Entity*> const& wanted, int (Tags::*count)(void*) const,
                    void* (Tags::*at)(void*, int) const) const {
        ASSERT_EQ((tags().*count)(owner), static_cast<int>(wanted.size()));
        for (int i = 0; i < static_cast<int>(wanted.size()); ++i) EXPECT_EQ((tags().*at)(owner, i), wanted[i]) << i;
    }

    // With nothing wanted, the result must be a failure, the identifier must stay empty and the
    // tag must be null. Returns the identifier so that the walk can go on from it.
    Id expectLead(Id const& from, QEBIResult (Ids::*question)(Id const&, Id&), ENTITY* wanted, void* tag) const {
        Id found;
        EXPECT_EQ((ids().*question)(from, found), wanted ? VORN_S_OK : VORN_E_FAIL);
        EXPECT_EQ(found.GetNativeEntity(), wanted);
        EXPECT_EQ(tag, wanted);
        return found;
    }

    // The result code is ignored, and a question that leaves the flag alone returns what was put
    // in. Passing the opposite of the expected answer therefore exposes a flag that was not
    // written.
    bool answer(Id const& id, QEBIResult (Ids::*question)(Id const&, bool&), bool before) const {
        (ids().*question)(id, before);
        return before;
    }

    // The ends are compared exactly, since the kernel's numbers should pass through without any
    // calculation that rounds them.
    void expectRange(Id const& id, QEBIResult (Ids::*question)(Id const&, double*), QEBinterval const& wanted) const {
        double range[2] = {};
        EXPECT_EQ((ids().*question)(id, range), VORN_S_OK);
        EXPECT_EQ(range[0], wanted.low());
        EXPECT_EQ(range[1], wanted.high());
    }

    // The box is asked for this entity alone and has to match to the last digit.
    void expectBox(Id const& id, ENTITY* entity) const {
        QEBposition low, high;
        api_get_entity_box(list_of({entity}), nullptr, low, high);
        double found[2][3] = {};
        EXPECT_EQ(ids().GetBoundingBox(id, found[0], found[1]), VORN_S_OK);
        expectNear({found[0][0], found[0][1], found[0][2]}, Ko_Pt3(low), 0.0, "low corner");
        expectNear({found[1][0], found[1][1], found[1][2]}, Ko_Pt3(high), 0.0, "high corner");
    }

    ExportedDocument document_;
};

TEST(ExportedTopologyTest, IsTheKernelsDownToTheVerticesAndBack) {
    forEachBody(sample_bodies(), [](BODY* body) { Comparison{body}; });
    forEachBody(furtherBodies, [](BODY* body) { Comparison{body}; });

    // The name must stand in the table, as the result of the search is used at once.
    BODY* const open = std::ranges::find(furtherBodies, std::string("hollow block"), &sample_body::name)->make();
    // With a face gone the lump is no longer closed, so its shells are now expected as sheets and
    // no solid is left.
    api_remove_face(first_face(open));
    Comparison{open}; // its cavity goes out with it
}

} // namespace
