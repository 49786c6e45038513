// Whatever a host asks, and in whatever order: an exporter answers as one that has just been made.
#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <functional>
#include <memory>
#include <random>
#include <set>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "platform/framework/documents/attribute_exporter.h"
#include "platform/framework/geometry/curves.h"
#include "platform/framework/geometry/surfaces.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/modelling/editing.h"
#include "tests/host/exported_document.h"
#include "tests/support/damaged_models.h"
#include "tests/support/sample_bodies.h"

namespace {

using Ids = VORNBRepExporter;
using Tags = VORNDefaultBRepExporter;
using Id = VORNIdentifier;

// Told by the type tag alone. Such identifiers are compared by kind only, and byTag never takes
// their native pointer for an ENTITY.
bool isGeometry(Id const& id) { return std::string_view(id.GetTypeTag()).starts_with("VORNGeometry"); }

// What a question is given beside the entity, and what it answers.
struct Reply {
    // The index goes in through the same field in which a number comes out. A question that fills
    // an int therefore overwrites the index it was given.
    explicit Reply(int index) : number(index) {}

    template <class Parameter>
    Parameter as() {
        using Value = std::remove_reference_t<Parameter>;
        // The type of a parameter selects the field that serves it. By value it passes what the
        // field holds, by reference it lets the question write its answer straight into the reply.
        // Two parameters of the same type would share one field. Whatever has no branch of its own
        // gets the array of numbers.
        if constexpr (std::is_same_v<Value, int>)
            return number;
        else if constexpr (std::is_same_v<Value, bool>)
            return flag;
        else if constexpr (std::is_same_v<Value, Id>)
            return id;
        else if constexpr (std::is_same_v<Value, VORNString>)
            return text;
        else
            return numbers;
    }

    // These overloads keep what a question returns, beside what it wrote through its parameters. A
    // returned pointer prefers void* to bool by the rules of C++, so it ends up in the identifier
    // and can be asked about in turn. Of a handle only the validity is kept, as the objects behind
    // two handles may differ.
    void take(QEBIResult answer) { code = answer.GetCode(); }
    void take(int answer) { number = answer; }
    void take(bool answer) { flag = answer; }
    void take(void* answer) { id.SetNativeEntity(answer); }
    void take(VORNReferenceHandle const& answer) { flag = answer.IsValid(); }

    bool operator==(Reply const& other) const {
        bool const isSame = isGeometry(id) ? isGeometry(other.id) : id == other.id; // each exporter makes its own
        return isSame && code == other.code && number == other.number && flag == other.flag &&
               text.equals(other.text) && std::ranges::equal(numbers, other.numbers);
    }

    long code = VORN_S_OK;
    int number;
    bool flag = false;
    // A start value other than zero, so that zeros written by one exporter and nothing written by
    // the other don't look alike.
    double numbers[4] = {7, 7, 7, 7};
    VORNString text;
    Id id;
};

// All questions share one signature, whatever parameters they really take. The adapters below hide
// the difference, so that Host can draw any of them at random.
struct Question {
    char const* name;
    std::function<Reply(Tags&, Id const&, int)> ask;
};

template <class... Others>
auto byId(QEBIResult (Ids::*question)(Id const&, Others...)) {
    // The types in Others are deduced from the member pointer, and each gets its field of the
    // reply. The exporter is a Tags although the question belongs to Ids, which works because Tags
    // derives from it.
    return [question](Tags& exporter, Id const& id, int index) {
        Reply reply(index);
        reply.take((exporter.*question)(id, reply.as<Others>()...));
        return reply;
    };
}

template <class... Others>
auto byAttribute(QEBIResult (VORNAttributeExporter::*question)(Id const&, Others...)) {
    return [question](Tags& exporter, Id const& id, int index) {
        // Fetched for each question from the exporter under test, so that asking for it is part of
        // what gets repeated.
        VORNAttributeExporter* attributes = nullptr;
        exporter.GetAttributeExporter(attributes);
        Reply reply(index);
        reply.take((attributes->*question)(id, reply.as<Others>()...));
        return reply;
    };
}

Reply linesAcross(Tags& exporter, Id const& face, int index) {
    // The number starts at zero instead of the index, since here it receives the count of lines.
    // Only the code and that count are compared, for the lines are released before the reply is
    // returned.
    Reply reply(0);
    double* lines = nullptr;
    // The index chooses both the direction, by being odd, and how many lines are wanted. The cap
    // turns INT_MAX into 3, so no huge array is asked for, while negative values pass through
    // unchanged.
    reply.take(exporter.GetIsoParameterLinesFromFace(face, index % 2 != 0, std::min(index, 3), reply.number, lines));
    exporter.ReleaseIsoParameterLinesFromFace(lines);
    return reply;
}

using IsKind = int (*)(ENTITY const*);

// Tags are trusted: a question gets only entities of its kind, or null.
template <class Asked>
auto byTag(IsKind isKind, Asked const& asked) {
    // The captures are copies, since the returned function is stored in the table and outlives the
    // arguments.
    return [=](Tags& exporter, Id const& id, int index) {
        ENTITY* const entity = isGeometry(id) ? nullptr : VORNTolmEntityUtils::GetEntity(id.GetNativeEntity());
        Reply reply(index);
        // An entity of another kind is replaced by null here, so every question is also asked
        // about null whenever the random choice doesn't fit. The reply goes along by reference,
        // because asked fills the output parameters before take stores the returned value.
        reply.take(asked(exporter, isKind(entity) ? entity : nullptr, reply));
        return reply;
    };
}
template <class Answer, class... Others>
auto byTag(IsKind isKind, Answer (Tags::*question)(void*, Others...) const) {
    // Two versions are needed because pointers to const and to other members are different types.
    // The void* in their signatures also picks the right function where the same name is
    // overloaded for identifiers.
    return byTag(isKind, [=](Tags& exporter, void* tag, Reply& reply) {
        return (exporter.*question)(tag, reply.as<Others>()...);
    });
}
template <class Answer, class... Others>
auto byTag(IsKind isKind, Answer (Tags::*question)(void*, Others...)) {
    // As above, for questions that are not const.
    return byTag(isKind, [=](Tags& exporter, void* tag, Reply& reply) {
        return (exporter.*question)(tag, reply.as<Others>()...);
    });
}

// The macros use the name twice, as text for the trace and as member pointer, so the two can't
// drift apart.
#define BY_ID(name)                                                                                                    \
    { #name, byId(&Ids::name) }
#define ATTRIBUTE(name)                                                                                                \
    { #name, byAttribute(&VORNAttributeExporter::name) }
// The suffix keeps apart the questions that exist for identifiers and for tags under the same
// name. KIND is pasted into the matching check, so BODY gives is_BODY.
#define BY_TAG(KIND, name)                                                                                             \
    { #name " (tag)", byTag(is_##KIND, &Tags::name) }
// Not here: the wire edges of a body, which are counted differently before it is prepared.
Question const questions[] = {
    BY_ID(PreProcessBody),
    BY_ID(PostProcessBody),
    BY_ID(ReleaseGeometryOfTopology),
    BY_ID(GetNumberOfLumpsFromBody),
    BY_ID(GetLumpFromBodyAt),
    BY_ID(GetNumberOfShellsFromBody),
    BY_ID(GetShellFromBodyAt),
    BY_ID(GetNumberOfWiresFromBody),
    BY_ID(GetWireFromBodyAt),
    BY_ID(GetNumberOfAcornsFromBody),
    BY_ID(GetAcornFromBodyAt),
    BY_ID(GetNumberOfFacesFromBody),
    BY_ID(GetFaceFromBodyAt),
    BY_ID(GetNumberOfVolumesFromLump),
    BY_ID(GetVolumeFromLumpAt),
    BY_ID(GetNumberOfShellsFromVolume),
    BY_ID(GetShellFromVolumeAt),
    BY_ID(GetNumberOfFacesFromShell),
    BY_ID(GetFaceFromShellAt),
    BY_ID(IsShellOpen),
    BY_ID(GetNumberOfEdgesFromWire),
    BY_ID(GetEdgeFromWireAt),
    BY_ID(GetNumberOfVerticesFromAcorn),
    BY_ID(GetVertexFromAcornAt),
    BY_ID(GetFaceShellOrientation),
    BY_ID(GetFaceSurfaceOrientation),
    BY_ID(GetFaceSurface),
    BY_ID(GetFaceSurfaceAnalytic),
    BY_ID(GetFaceSpan),
    BY_ID(GetNumberOfLoopsFromFace),
    BY_ID(GetLoopFromFaceAt),
    BY_ID(GetNumberOfCoedgesFromLoop),
    BY_ID(GetCoedgeFromLoopAt),
    BY_ID(IsLoopDegenerate),
    BY_ID(IsLoopOuter),
    BY_ID(GetFaceFromLoop),
    BY_ID(GetVertexFromDegenerateLoop),
    BY_ID(GetCoedgeEdgeOrientation),
    BY_ID(GetEdgeFromCoedge),
    BY_ID(GetLoopFromCoedge),
    BY_ID(GetCoedgePCurve),
    BY_ID(GetCoedgeDomain),
    BY_ID(GetCoedgePartner),
    BY_ID(GetNumberOfCoedgesFromEdge),
    BY_ID(GetCoedgeFromEdgeAt),
    BY_ID(GetEdgeStartVertex),
    BY_ID(GetEdgeEndVertex),
    BY_ID(GetEdgeDomain),
    BY_ID(GetEdgeCurve),
    BY_ID(GetEdgeCurveOrientation),
    BY_ID(GetVertexPoint),
    BY_ID(GetNumberOfEdgesFromVertex),
    BY_ID(GetEdgeFromVertexAt),
    BY_ID(GetBoundingBox),
    {"GetIsoParameterLinesFromFace", linesAcross},
    ATTRIBUTE(GetColor),
    ATTRIBUTE(GetName),
    ATTRIBUTE(GetShow),
    ATTRIBUTE(GetPick),
    ATTRIBUTE(GetLineType),
    ATTRIBUTE(GetAlias2),
    ATTRIBUTE(GetID),
    ATTRIBUTE(GetPlaneUnboundedness),
    ATTRIBUTE(GetSurfaceUnboundedness),
    BY_TAG(BODY, IsTopologyBody),
    BY_TAG(BODY, IsSheetBody),
    BY_TAG(BODY, IsWireBody),
    BY_TAG(BODY, IsVertexBody),
    BY_TAG(BODY, GetNumberOfLumpsFromBody),
    BY_TAG(BODY, GetLumpFromBodyAt),
    BY_TAG(BODY, GetNumberOfFacesFromBody),
    BY_TAG(BODY, GetFaceFromBodyAt),
    BY_TAG(BODY, GetNumberOfEdgesFromBody),
    BY_TAG(BODY, GetEdgeFromBodyAt),
    BY_TAG(BODY, GetNumberOfTrimFacesFromBody),
    BY_TAG(BODY, GetTrimFaceFromBodyAt),
    BY_TAG(BODY, GetNumberOfFreeVerticesFromBody),
    BY_TAG(BODY, GetFreeVertexFromBodyAt),
    BY_TAG(LUMP, GetNumberOfShellsFromLump),
    BY_TAG(LUMP, GetShellFromLumpAt),
    BY_TAG(LUMP, IsLumpSolid),
    BY_TAG(SHELL, GetNumberOfFacesFromShell),
    BY_TAG(SHELL, GetFaceFromShellAt),
    BY_TAG(FACE, HasSurfaceSameSense),
    BY_TAG(FACE, GetNumberOfLoopsFromFace),
    BY_TAG(FACE, GetLoopFromFaceAt),
    BY_TAG(FACE, GetNumberOfTrimLoopsFromFace),
    BY_TAG(FACE, GetTrimLoopFromFaceAt),
    BY_TAG(FACE, GetWrappedSurface),
    BY_TAG(FACE, GetWrappedSurface2),
    BY_TAG(FACE, GetFaceSpan),
    BY_TAG(LOOP, GetNumberOfCoedgesFromLoop),
    BY_TAG(LOOP, GetCoedgeFromLoopAt),
    BY_TAG(LOOP, IsLoopDegenerate),
    BY_TAG(LOOP, IsLoopOuter),
    BY_TAG(LOOP, GetVertexFromLoop),
    BY_TAG(LOOP, GetFaceFromLoop),
    BY_TAG(COEDGE, GetCoedgeEdgeSense),
    BY_TAG(COEDGE, GetEdgeFromCoedge),
    BY_TAG(COEDGE, GetLoopFromCoedge),
    BY_TAG(COEDGE, GetWrappedPCurve),
    BY_TAG(COEDGE, GetCoedgePartner),
    BY_TAG(EDGE, GetNumberOfCoedgesFromEdge),
    BY_TAG(EDGE, GetCoedgeFromEdgeAt),
    BY_TAG(EDGE, GetEdgeStartVertex),
    BY_TAG(EDGE, GetEdgeEndVertex),
    BY_TAG(EDGE, GetEdgeDomain),
    BY_TAG(EDGE, GetWrappedCurve),
    BY_TAG(VERTEX, GetPoint),
    BY_TAG(VERTEX, GetNumberOfEdgesFromVertex),
    BY_TAG(VERTEX, GetEdgeFromVertexAt),
};
#undef BY_ID
#undef ATTRIBUTE
#undef BY_TAG

// Compares an exporter that has been asked many things with one that was made after the last
// change to the bodies. Both serve the same entities, so the same question must get the same reply
// from each, whatever came before. Identifiers found in replies join the known ones and lead the
// questions deeper into the models.
class Host {
    template <class All>
    auto const& pick(All const& all) {
        // The upper bound is inclusive, hence the minus one. An empty container would make it wrap
        // around, so there must be something to pick from.
        return all[std::uniform_int_distribution<std::size_t>(0, std::size(all) - 1)(random_)];
    }

public:
    explicit Host(unsigned seed) : random_(seed) {
        for (sample_body const& sample : sample_bodies()) bodies_.add(sample.make());
        // Made once and kept for the life of the host, unlike new_.
        used_ = std::make_unique<ExportedDocument>(bodies_);
        for (int i = 0; i < bodies_.count(); ++i) known_.push_back(used_->body(i));
    }

    void ask(int times) {
        // Besides ordinary positions there are negative ones and both extremes, which must get
        // equal replies too, be they errors or not.
        int const indexes[] = {0, 1, 2, 3, 5, -1, INT_MAX, INT_MIN};
        // Ends at the first failure, since later replies would mostly repeat it.
        for (int i = 0; i < times && !testing::Test::HasFailure(); ++i) {
            // Also true for the first question, which is what creates new_ before it is used
            // below. With 4000 questions the bodies change 8 times.
            if (i % 500 == 0) changeABody();
            Question const& question = pick(questions);
            // A copy, because adding to the known identifiers below may move them in memory.
            Id const id = pick(known_);
            int const index = pick(indexes);
            SCOPED_TRACE(testing::Message() << question.name << " of " << id.GetClassName() << ", " << index);
            Reply const reply = question.ask(**used_, id, index);
            EXPECT_EQ(question.ask(**used_, id, index), reply) << "asked again";
            EXPECT_EQ(question.ask(**new_, twin(id), index), reply) << "asked elsewhere";
            // Duplicates are welcome: what many replies lead to is asked about more often.
            if (reply.id.IsValid()) known_.push_back(reply.id);
        }
    }

private:
    // One body goes, another one changes and is prepared again. What the host knew of them it still asks about.
    void changeABody() {
        // The list still holds bodies deleted earlier, so either choice may be a dead one, and
        // both may be the same.
        ENTITY* const lost = bodies_[static_cast<int>(random_() % static_cast<unsigned>(bodies_.count()))];
        ENTITY* const turned = bodies_[static_cast<int>(random_() % static_cast<unsigned>(bodies_.count()))];
        api_del_entity(lost);
        // The body may just have been deleted above or in an earlier round. Only a living one can
        // be reversed, but the exporter is asked to prepare it in either case.
        if (!turned->dead()) api_reverse_body(static_cast<BODY*>(turned));
        (*used_)->PreProcessBody({turned, "", nullptr, "", {}});
        // Comes last, so that the new exporter sees the bodies as they are after both changes.
        new_ = std::make_unique<ExportedDocument>(bodies_);
    }

    // How the new exporter would name the entity. Identifiers from elsewhere are foreign to both.
    Id twin(Id const& id) const {
        if (id.GetRepresentation() != &**used_) return id;
        // The entity is the same, only the exporter that the identifier belongs to is exchanged.
        return {id.GetNativeEntity(), id.GetTypeTag(), &**new_, id.GetClassName(), id.GetCastHandle()};
    }

    // Seeded by the test, so the trace of a failure names the seed with which to repeat it.
    std::mt19937 random_;
    ENTITY_LIST bodies_;
    std::unique_ptr<ExportedDocument> used_, new_;
    // Begins with one empty identifier, so that questions about nothing are drawn as well and pick
    // never meets an empty list.
    std::vector<Id> known_{{}};
};

// Asks every question about everything that the answers lead to, each time about another member.
void askEverything(ENTITY_LIST const& entities) {
    ExportedDocument const document(entities);
    std::vector<Id> known;
    // Lets each native entity join only once, without which the walk would go round forever
    // between, say, an edge and its coedges. The bodies at the start are not entered, so a body
    // that a reply leads back to is visited a second time.
    std::set<void*> names;
    int bodies = 0, asked = 0;
    document->GetNumberOfBodies(bodies);
    for (int i = 0; i < bodies; ++i) known.push_back(document.body(i));
    // The list grows while it is walked, so the index must be compared with the current size each
    // time.
    for (std::size_t i = 0; i < known.size(); ++i)
        for (Question const& question : questions) {
            Id const id = known[i]; // the list may move
            // The counter runs on across questions and entities, giving the indexes 1, 2, 3, 4, 0,
            // 1 and so on. Only the identifier in the reply matters, nothing is compared.
            Id const found = question.ask(*document, id, ++asked % 5).id;
            if (found.IsValid() && names.insert(found.GetNativeEntity()).second) known.push_back(found);
        }
}

TEST(AnyOrderTest, DamagedModelsDoNoHarm) {
    std::vector<std::string> models;
    for (sample_body const& sample : sample_bodies()) models.push_back(model_text(list_of({sample.make()})));
    // The sound models are only the raw material here. It is enough that every question returns,
    // whatever it answers.
    try_damaged_models(models, askEverything);
}

TEST(AnyOrderTest, AnExporterAnswersLikeANewOne) {
    for (unsigned seed = 1; seed <= 5; ++seed) {
        SCOPED_TRACE(seed);
        // Each seed gets a host with bodies of its own, so no round depends on the damage done by
        // another.
        Host(seed).ask(4000);
    }
}

} // namespace
