#pragma once

#include <functional>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "model/ko_doctag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "tests/support/probe_brep_exporter.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/history.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/options.h"
#include "tests/assembly/scripted_assembly.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/model_texts.h"
#include "tests/support/real_parts.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

// The whole way of a model: an assembly of damaged parts comes from a foreign format, is healed and flattened, saved and
// restored, and goes out to another format, from which it comes in again.

// What is wrong with a part when it sets out.
struct Damage {
    char const* name;
    double size;                                               // how far the shape may be off for it, in millimetres
    bool (*make)(BODY*);                                       // false: the part has no place for it
    bool isMendedByMerging = false;                            // of vertices, which not every format asks for
};

template <auto find, auto damage> bool damagedAt(BODY* body)
{
    auto* const place = find(body);
    if (place) damage(place);
    return place != nullptr;
}

inline constexpr double tiny = 2e-4;
inline Damage const damages[] = {
    {"nothing", 0, [](BODY*) { return true; }},
    {"a short edge", tiny, damagedAt<straightEdge, [](EDGE* edge) { make_short_start(edge, tiny); }>},
    {"a short line closed at one vertex", tiny, damagedAt<straightEdge, [](EDGE* edge) { make_closed_line(edge, tiny); }>},
    {"a sliver", tiny, damagedAt<rectangle, [](FACE* face) { make_sliver(face, tiny); }>},
    {"a face without width", tiny, damagedAt<straightEdge, [](EDGE* edge) { make_strip(edge); }>},
    {"an edge that ends inside a face", 0, damagedAt<rectangle, [](FACE* face) {
         COEDGE* const corner = face->loop()->start();
         QEBvector const inwards = corner->end_position() - corner->previous()->start_position();
         make_scribe(corner, corner->start_position() + 0.1 * inwards);
     }>},
    {"an edge cut in two", 0, damagedAt<straightEdge, [](EDGE* edge) { make_cut(edge); }>},
    {"a doubled corner", 0, damagedAt<straightEdge, [](EDGE* edge) { make_doubled_start(edge, {4e-7, 0, 0}); }>, true},
    {"an edge off its faces", 0.001, [](BODY* body) { return move_curve(static_cast<EDGE*>(edgesOf(body)[0]), {0.001, 0, 0}); }},
    {"a corner off its edges", 0.001, damagedAt<straightEdge, [](EDGE* edge) { move_vertex(edge, {0, 0.001, 0}); }>},
    {"its inside turned out", 0, [](BODY* body) { return api_reverse_body(body).ok(); }},
};

struct Format {
    char const* name;
    VORNOption* const& option;
    bool mergesVertices = false;
};
inline VORNOption* const noOption = nullptr;
inline Format const sourceFormats[] = {
    {"ProE", Ko_OptionDoc::HealBodyPostProcessProE, true},   {"Lorn", Ko_OptionDoc::HealBodyPostProcessLorn, true},
    {"Pell", Ko_OptionDoc::HealBodyPostProcessPell, true},   {"Ug", Ko_OptionDoc::HealBodyPostProcessUg},
    {"Vda", Ko_OptionDoc::HealBodyPostProcessVda},           {"Ps", Ko_OptionDoc::HealBodyPostProcessPs},
    {"Step", Ko_OptionDoc::HealBodyPostProcessStep, true},   {"Iges", Ko_OptionDoc::HealBodyPostProcessIges},
    {"Ideas", Ko_OptionDoc::HealBodyPostProcessIdeas, true}, {"Inventor", Ko_OptionDoc::HealBodyPostProcessInventor},
    {"JT", Ko_OptionDoc::HealBodyPostProcessJT, true},       {"any other", noOption},
};
inline Format const targetFormats[] = {
    {"Pell", Ko_OptionDoc::PreprocessBodyPreProcessPell},       {"Iges", Ko_OptionDoc::PreprocessBodyPreProcessIges},
    {"Generic", Ko_OptionDoc::PreprocessBodyPreProcessGeneric}, {"Ideas", Ko_OptionDoc::PreprocessBodyPreProcessIdeas},
    {"Compare", Ko_OptionDoc::PreprocessBodyPreProcessCompare}, {"any other", noOption},
};

// A part as the source has it: on a layer, in a selection set, with a coordinate system of its own.
struct RoadPart {
    real_part const* shape;
    Damage const*    damage;
    int              number;

    std::string name() const { return std::string(shape->name) + " with " + damage->name; }
    ENTITY_LIST make() const
    {
        BODY* const body = shape->make();
        damage->make(body);
        auto* const system = new WCS(translate_transf({1, 2, 3}));
        Ko_AttribTransfer::setLabel(system, name().c_str());
        ENTITY_LIST all = list_of({body, system});
        decoration const looks{number % 3, number % 2 ? "odd" : "even", nullptr, rgb_color(number % 6 + 1)};
        Ko_AttribTransfer::setLabel(body, name().c_str());
        for (QEBGROUP* const group : decorate({body}, looks)) all.add(group);
        return all;
    }
};

// The library's exporter in the part of a foreign one, which lets the test go first.
class ForeignSource : private VORNHandleOf<VORNBRepExporter>, public VORNProbeBRepExporter {
public:
    ForeignSource(VORNDocument* document, std::function<QEBIResult(std::string const& query)> const& first)
        : VORNHandleOf<VORNBRepExporter>(new VORNTolmBRepExporter(document)),
          VORNProbeBRepExporter(static_cast<VORNHandleOf<VORNBRepExporter>&>(*this))
    {
        beforeEach = [this, first] { return first(log().back()); };
    }
};

class RoadsTest : public AssembliesTest {
protected:
    using Target = Assembled::Target;

    RoadsTest()
    {
        VORNTranslator elsewhere = *VORNTranslators::Find("Elsewhere");
        elsewhere.exporters["BRep"] = [this](VORNDocument* document) {
            return new ForeignSource(document, [this](std::string const& query) { return beforeEach(query); });
        };
        VORNTranslators::Register(elsewhere);
    }

    // Whatever sources are asked. It may throw; a failure is their answer.
    std::function<QEBIResult(std::string const& query)> beforeEach = [](auto const&) { return VORN_S_OK; };
    bool isWhole = true;                                       // every conversion so far answered that it was

    static void choose(Format const& from, Format const& to)
    {
        Ko_OptionDoc::Reset();
        Ko_OptionDoc::_checkAndFixReverseBody->SetValue(true);
        for (Format const* const format : {&from, &to})
            if (format->option) format->option->SetValue(true);
    }

    // One part of each kind, the first one with the damage of that number, the next one with the next.
    static std::vector<RoadPart> partsWith(std::size_t damage)
    {
        std::vector<RoadPart> parts;
        for (real_part const& shape : real_parts()) {
            while (!damages[damage % std::size(damages)].make(shape.make())) ++damage;
            parts.push_back({&shape, &damages[damage++ % std::size(damages)], static_cast<int>(parts.size())});
        }
        return parts;
    }

    // All parts in a group that is placed twice, the second time turned, and each once more, mirrored.
    Target arrive(std::vector<RoadPart> const& parts, bool onThreads = false)
    {
        ScriptedAssembly source;
        source->beforeEach = [this, asked = 0]() mutable { return beforeEach("assembly " + std::to_string(++asked)); };
        VORNIdentifier const group = source->AddSubAssembly("group");
        for (RoadPart const& part : parts) {
            VORNIdentifier const definition = source->part("", [part] { return part.make(); });
            source->place(group, definition, "", movedBy(200 * part.number, 0, 0));
            source->place({}, definition, "", {-1, 0, 0, 0, 1, 0, 0, 0, 1, 200.0 * part.number, 500, 0});
        }
        source->place({}, group, "");
        source->place({}, group, "", {0, 0.8, 0.6, 1, 0, 0, 0, 0.6, -0.8, 0, 0, 1000});
        Assembled const target(source, wishes, onThreads);
        isWhole = isWhole && target.result == VORN_S_OK;
        return target.document;
    }

    static Target saveAndRestore(Target const& document)
    {
        std::string const text = model_text(entitiesOf(document));
        ENTITY_LIST restored;
        EXPECT_TRUE(restore_model_text(text, restored).ok());
        EXPECT_EQ(model_text(restored), text);
        Target const same(new VORNTolmDocument);
        same->AppendNativeEntityList(&restored);
        return same;
    }

    Target goOutAndComeBack(Target const& document, bool onThreads = false, VORNUnit unit = VORNUnitMillimetre)
    {
        document->SetTranslatorName("Elsewhere");              // whose bodies are built anew
        document->SetUnit(unit);
        Target const target(new VORNTolmDocument);
        target->SetUnit(unit);
        VORNConverter context;
        context.EnableUMBMultiThread(onThreads);
        for (auto const& [name, value] : wishes) context.UserOptions().AddOption(name, value);
        QEBIDocument const from{VORNDocumentHandle(document)}, to{VORNDocumentHandle(target)};
        isWhole = QEBIConverter(&context).Convert(from, to) == VORN_S_OK && isWhole;
        return target;
    }

    static ENTITY_LIST entitiesOf(Target const& document)
    {
        ENTITY_LIST* list = nullptr;
        document->GetNativeEntityList(list);
        return *list;
    }

private:
    static inline Assembled::Options const wishes{{"Healing", true},
                                                  {"TranslateAttributes", true},
                                                  {"TranslateLayersAndFilters", true},
                                                  {"TranslateSelectionSets", true}};
};

inline std::vector<BODY*> bodiesAmong(ENTITY_LIST const& entities)
{
    std::vector<BODY*> bodies;
    for (ENTITY* const entity : entities)
        if (is_BODY(entity)) bodies.push_back(static_cast<BODY*>(entity));
    return bodies;
}

// What a conversion may change for the process, and must put back. Between two of them the host prunes the history.
inline auto processState()
{
    get_default_stream(true)->prune();
    std::vector<std::optional<option_value>> values;
    for (option_header const& option : detail::all_options()) values.push_back(option.value());
    return std::tuple(undoable::living(), allocated_blocks(), values, save_info->units(), Ko_DocumentTag::bodyCacheMap.count(),
                      Ko_DocumentTag::shellCacheMap.count(), QEBCEventBus::HasListeners());
}

#ifdef __SANITIZE_ADDRESS__
inline constexpr int thinning = 11;                            // every so many a broken road: each takes as much longer
#else
inline constexpr int thinning = 1;
#endif

// Listeners are called before each event as sources are before each query.
class BrokenRoadsTest : public RoadsTest, QEBCEventListener {
protected:
    BrokenRoadsTest() { QEBCEventBus::AddListener(this); }
    ~BrokenRoadsTest() override
    {
        QEBCEventBus::RemoveListener(this);
        VORNCallbackShared::ClearAbort();
    }

    // Two parts there, and back again.
    Target go(bool onThreads = false)
    {
        choose(sourceFormats[0], targetFormats[0]);
        isWhole = true;
        return goOutAndComeBack(saveAndRestore(arrive(parts, onThreads)), onThreads);
    }
    // All that arrives when nothing is in the way.
    std::string arrival(bool onThreads = false)
    {
        std::string const text = textWithoutNumbers(entitiesOf(go(onThreads)));
        EXPECT_TRUE(isWhole);
        return text;
    }

    void cancelAtEach(int step, bool onThreads)                // poll of so many
    {
        std::string const all = arrival(onThreads);
        VORNCallbackShared::ClearAbort();
        go(onThreads);
        long const polls = VORNCallbackShared::GetPollCount();
        for (long poll = 0; poll < polls; poll += step) {
            SCOPED_TRACE(testing::Message() << "cancelled after " << poll << " of " << polls << " polls");
            VORNCallbackShared::ClearAbort();
            auto const before = processState();
            VORNCallbackShared::RequestAbort(poll);
            EXPECT_THROW(go(onThreads), VORNAbortException);
            EXPECT_TRUE(processState() == before);
        }
        VORNCallbackShared::ClearAbort();
        EXPECT_TRUE(arrival(onThreads) == all);
    }

private:
    void Notify(QEBCEvent const& event) override
    {
        std::string kind = event.Describe();
        std::erase_if(kind, [](char letter) { return '0' <= letter && letter <= '9'; });
        beforeEach(kind);
    }

    // Off their edges, so that tolerant vertices take the place of plain ones.
    std::vector<RoadPart> const all = partsWith(9), parts{all.front(), all.back()};
};
