/*
 * Checks the text form of models: what is saved must come back and give the same text again, and
 * what cannot be read must be refused with its line and leave nothing behind. furnished_model
 * builds an awkward model with two classes defined here, which without_gadgets can take out of the
 * program's knowledge for a while. The later tests turn to hostile or broken text, and use() puts
 * what was restored through the calls that a model normally has to stand.
 */
#include <cstdio>
#include <memory>
#include <optional>
#include <sstream>

#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/entities/copy.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/platform/kernel/entities/scratch_model.h"
#include "tests/support/damaged_models.h"
#include "tests/support/sample_bodies.h"

// Classes that a program may know or not.
ENTITY_CLASS(GADGET);
// Refers to other entities in both ways that fields() offers, by a part and by links, and carries
// plain text.
class GADGET : public entity_class<GADGET, ENTITY> {
public:
    BODY* body = nullptr;
    std::vector<ENTITY*> others;
    std::string text;
    // The order here is the order in the record. An empty text, no body and one null link give
    // "@gadget:1 #- 1 #- \"\"", where the 1 counts the links.
    static constexpr auto fields() {
        return std::tuple(part_field("body", &GADGET::body), link_field("others", &GADGET::others),
                          value_field("text", &GADGET::text));
    }
};
ENTITY_CLASS(GADGET_NOTE);
// An attribute by descent, so it hangs on an owner and has a name, with a value that may be
// missing and a link to some other entity.
class GADGET_NOTE : public entity_class<GADGET_NOTE, ATTRIB_GEN_NAME> {
public:
    explicit GADGET_NOTE(ENTITY* owner = nullptr, char const* name = nullptr) : entity_class(owner, name) {}
    std::optional<double> value;
    ENTITY* about = nullptr;
    static constexpr auto fields() {
        return std::tuple(value_field("value", &GADGET_NOTE::value), link_field("about", &GADGET_NOTE::about));
    }
};

// This name is what stands in the file. The number after it there counts the steps below ENTITY: a
// gadget is "@gadget:1".
REGISTER_ENTITY_CLASS(GADGET, ENTITY, "gadget");
REGISTER_ENTITY_CLASS(GADGET_NOTE, ATTRIB_GEN_NAME, "gadget_note");

namespace {

using ModelFiles = scratch_model;

// While it lives, this program knows neither of the two classes.
class without_gadgets {
public:
    // Destroys the two registration objects themselves. They are globals that the program destroys
    // at its end, so they must exist again by then.
    without_gadgets() {
        std::destroy_at(&GADGET_restore_def);
        std::destroy_at(&GADGET_NOTE_restore_def);
    }
    ~without_gadgets() {
        // Builds the objects in the same storage again. The arguments have to agree with the
        // registrations above, or the classes come back under another name or parent.
        std::construct_at(&GADGET_restore_def, ENTITY_subclasses, "gadget", GADGET_TYPE, GADGET_restore_data,
                          &GADGET_subclasses);
        std::construct_at(&GADGET_NOTE_restore_def, ATTRIB_GEN_NAME_subclasses, "gadget_note", GADGET_NOTE_TYPE,
                          GADGET_NOTE_restore_data, &GADGET_NOTE_subclasses);
    }
};

// Restores text that ought to be sound. A refusal fails the test with the reader's own words, and
// the list is returned all the same.
ENTITY_LIST restored_from(std::string_view text) {
    ENTITY_LIST restored;
    outcome const result = restore_model_text(text, restored);
    EXPECT_TRUE(result.ok()) << (result.info() ? result.info()->text : "");
    return restored;
}

int count_in(std::string const& text, std::string const& part) {
    int count = 0;
    // Goes on one character after each find, so overlapping finds count too.
    for (auto at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) ++count;
    return count;
}

// A body with something of everything that hangs on entities, two groups, a list, and classes that may be unknown.
ENTITY_LIST furnished_model() {
    BODY* const body =
        make_polyhedron({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}});
    FACE* const face = first_face(body);
    EDGE* const edge = face->loop()->start()->edge();
    // Quotes, a backslash and a line's end must be escaped in a format of one record to a line,
    // and the last letter of the value lies beyond 16 bits.
    ATTRIB* const name = new ATTRIB_GEN_WSTRING(face, "name \"quoted\" \\ \n", L"Fl\u00e4che \U0001F4A0");
    // The owner is itself an attribute. Negative zero and 1e300 are values that careless number
    // output would change.
    new ATTRIB_GEN_VECTOR(name, "on an attribute", QEBvector(0.1, -0.0, 1e300));
    new ATTRIB_RENDER(body, new RH_MATERIAL(rgb_color(0.25, 0.5, 1)));
    new ATTRIB_COL(edge, -3);
    auto* const note = new GADGET_NOTE(edge, "note");
    note->value = 2.5;
    note->about = face;

    auto *const group = new QEBGROUP, *const unsaved = new QEBGROUP;
    auto* const folder = new QEBCOLLECTION;
    group->set_collection_save_behavior(1);
    // The second face joins first, so the first face stands at place 1, which is checked after
    // restoring.
    for (ENTITY* member : {face->next(), face}) group->add_member(member);
    // This group is not told to be saved, so the face belongs to one of each sort.
    unsaved->add_member(face);
    folder->add_member(group);
    folder->add_member(new WCS(translate_transf({1, 2, 3})));

    auto* const gadget = new GADGET;
    gadget->body = body;
    // A null and a link to the gadget itself: places must be kept, and the record refers to its
    // own number.
    gadget->others = {face, nullptr, gadget};
    gadget->text = "blank and #3 \"7\"";
    auto* const parts = new EE_LIST(1);
    // Adding with 0 admits the repeated gadget and the null, which makes three entries.
    for (ENTITY* part : {static_cast<ENTITY*>(gadget), static_cast<ENTITY*>(nullptr), static_cast<ENTITY*>(gadget)})
        parts->entities().add(part, 0);
    // The list comes first although it refers to the gadget, so the reader meets references to
    // records that are still to come.
    return list_of({parts, body, folder});
}

TEST_F(ModelFiles, BringBackWhatWasSaved) {
    for (auto const& [name, make] : sample_bodies()) {
        SCOPED_TRACE(name);
        std::string const text = model_text(list_of({make()}));
        // Saving what was restored must give the same text again, which compares the whole model
        // without a walk of its own.
        EXPECT_EQ(first_difference(model_text(restored_from(text)), text), "");
    }
    std::string const text = model_text(furnished_model());
    ENTITY_LIST const restored = restored_from(text);
    EXPECT_EQ(first_difference(model_text(restored), text), "");

    ASSERT_EQ(restored.count(), 3);
    auto const& parts = static_cast<EE_LIST*>(restored[0])->entities();
    ASSERT_EQ(parts.count(), 3);
    auto* const gadget = static_cast<GADGET*>(parts[0]);
    auto* const body = static_cast<BODY*>(restored[1]);
    FACE* const face = first_face(body);
    EXPECT_EQ(gadget->body, body);
    // The links must lead to the entities of this restored model, the gadget itself among them.
    EXPECT_EQ(gadget->others, (std::vector<ENTITY*>{face, nullptr, gadget}));
    EXPECT_EQ(static_cast<ATTRIB_GEN_WSTRING*>(find_attrib(face, ATTRIB_GEN_WSTRING_TYPE))->value(),
              std::wstring(L"Fl\u00e4che \U0001F4A0"));
    auto const& filed = static_cast<QEBCOLLECTION*>(restored[2])->members();
    ASSERT_EQ(filed.count(), 2);
    EXPECT_EQ(static_cast<QEBGROUP*>(filed[0])->members().lookup(face), 1) << "in order of joining";
    EXPECT_EQ(first_face(body)->geometry()->use_count(), 1);
}

TEST_F(ModelFiles, HoldSharedGeometryOnce) {
    CURVE* const curve = make_curve(straight({0, 0, 0}, {1, 0, 0}));
    auto* const vertex = vertex_at({1, 2, 3});
    std::string const text =
        model_text(list_of({new EDGE(vertex, vertex, curve, 0), new EDGE(vertex, vertex, curve, 1)}));
    // Both edges use the curve, but its record is written once, and after restoring they share one
    // object again.
    EXPECT_EQ(count_in(text, "@straight:2"), 1);
    ENTITY_LIST const edges = restored_from(text);
    auto *const first = static_cast<EDGE*>(edges[0]), *const second = static_cast<EDGE*>(edges[1]);
    EXPECT_EQ(first->geometry(), second->geometry());
    EXPECT_EQ(first->geometry()->use_count(), 2);
    // The vertex serves as both ends of both edges, yet its point has one user, the vertex.
    EXPECT_EQ(first->start()->geometry()->use_count(), 1);
}

TEST_F(ModelFiles, LeaveOutTheDead) {
    auto *const gadget = new GADGET, *const lost = new GADGET;
    gadget->others = {lost};
    new ATTRIB_COL(lost, 1);
    lost->lose();
    // The link to the dead gadget is written as null but keeps its place, so the count stays 1.
    EXPECT_EQ(record_text(gadget), "@gadget:1 #- 1 #- \"\"");
    EXPECT_EQ(restored_from(model_text(list_of({lost, gadget}))).count(), 1);
}

TEST_F(ModelFiles, PassThroughAProgramThatKnowsLess) {
    std::string const text = model_text(furnished_model());
    ENTITY_LIST passed;
    {
        // The registrations return when the scope ends, while the entities read without them live
        // on in "passed".
        without_gadgets const less;
        passed = restored_from(text);
        // Records of unknown classes are written back as they came.
        EXPECT_EQ(first_difference(model_text(passed), text), "");

        auto* const stranger = static_cast<EE_LIST*>(passed[0])->entities()[0];
        // An entity of an unknown class shows itself as a plain ENTITY, and what was kept of its
        // record is not offered as an attribute.
        EXPECT_EQ(stranger->identity(), ENTITY_TYPE);
        EXPECT_EQ(find_attrib(stranger), nullptr);
        auto* const other = new VERTEX;
        merge_attrib(other, stranger);
        EXPECT_EQ(record_text(other), "@vertex:1 0 #-") << "what is unknown belongs to its entity alone";
        ENTITY_LIST copies;
        copy_entities(passed, copies);
        std::string const copied = record_text(static_cast<EE_LIST*>(copies[0])->entities()[0]);
        // The kept record is not copied word for word: its reference to the body must now give the
        // number of the copied body, not that of the original.
        EXPECT_TRUE(copied.starts_with("@gadget:1 #" + std::to_string(copies[1]->number()) + " 3 #")) << copied;
    }
    // Once the classes are known again, text written by the program that did not know them
    // restores without loss.
    EXPECT_EQ(first_difference(model_text(restored_from(model_text(passed))), text), "");
}

TEST_F(ModelFiles, FollowOneAnotherInAFile) {
    kernel_test_plan const puts_back;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> const file(std::tmpfile(), std::fclose);
    save_info->set_units(25.4);
    save_info->set_product_id("drawing \"9\"");
    EXPECT_TRUE(api_save_entity_list(file.get(), 1, list_of({new VERTEX})).ok());
    // The second model gets other units, to show that each carries its own.
    save_info->set_units(1.0);
    save_entity_on_file(file.get(), make_cube());
    std::rewind(file.get());
    ENTITY_LIST entities;
    EXPECT_TRUE(restore_model(file.get(), entities).ok());
    EXPECT_EQ(save_info->units(), 25.4);
    EXPECT_EQ(save_info->product_id(), "drawing \"9\"");
    // Reading goes on where the first model ended and adds to the same list, which then holds a
    // vertex and a body.
    EXPECT_TRUE(restore_model(file.get(), entities).ok());
    EXPECT_FALSE(restore_model(file.get(), entities).ok()) << "there is no third";
    // The read that failed did not touch the units of the second model.
    EXPECT_EQ(save_info->units(), 1.0);
    ASSERT_EQ(entities.count(), 2);
    EXPECT_TRUE(is_BODY(entities[1]));

    // On Linux writing to this device fails for lack of space. With buffered output that may first
    // show when the buffer is flushed, and saving must still report it.
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> const full(std::fopen("/dev/full", "w"), std::fclose);
    ASSERT_TRUE(full);
    EXPECT_FALSE(api_save_entity_list(full.get(), 1, list_of({new VERTEX})).ok());
}

// An editor or a transfer may have given each line the ends of another system.
TEST_F(ModelFiles, MayHaveOtherLineEnds) {
    kernel_test_plan const puts_back;
    BODY* const cube = make_cube();
    save_info->set_units(25.4);
    std::string const text = model_text(list_of({cube}));
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> const file(std::tmpfile(), std::fclose);
    // Two models in a row, so the end of the first must also be found right for the second to
    // start well.
    for (char const letter : text + text)
        std::fputs(letter == '\n' ? "\r\n" : std::string(1, letter).c_str(), file.get());
    std::rewind(file.get());
    // Set to something else, so that the 25.4 expected below has to come from the file.
    save_info->set_units(1.0);
    for (int model : {1, 2}) {
        SCOPED_TRACE(model);
        ENTITY_LIST restored;
        FileInfo origin;
        ASSERT_TRUE(restore_model(file.get(), restored, &origin).ok());
        EXPECT_EQ(origin.units(), 25.4);
        EXPECT_EQ(first_difference(model_text(restored), text), "");
    }
}

// They may be of any length, and without a line's end.
TEST_F(ModelFiles, OfAnotherKindAreNotReadThrough) {
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> const file(std::tmpfile(), std::fclose);
    std::fputs(std::string(1000, 'x').c_str(), file.get());
    std::rewind(file.get());
    ENTITY_LIST entities;
    EXPECT_FALSE(restore_model(file.get(), entities).ok());
    // The reader must give up within the first few characters instead of looking through the file
    // for a line's end.
    EXPECT_LT(std::ftell(file.get()), 10);
}

TEST_F(ModelFiles, WriteItemsThatReadBackTheSame) {
    // Chosen for what could change on the way: reals that need a point or an exponent, infinity
    // and not-a-number, the smallest 32-bit integer and escaped characters. A class that is
    // unknown must even keep "0.50" as it is spelled.
    char const* const records[] = {
        "@attrib_gen_real:4 @attrib_gen_name:3 @attrib_generic:2 @attrib:1 #- 1 1 1 2 1 \"\" 0.1",
        "@attrib_gen_real:4 @attrib_gen_name:3 @attrib_generic:2 @attrib:1 #- 1 1 1 2 0 1.0",
        "@attrib_gen_real:4 @attrib_gen_name:3 @attrib_generic:2 @attrib:1 #- 1 1 1 2 0 -1e-300",
        "@attrib_gen_real:4 @attrib_gen_name:3 @attrib_generic:2 @attrib:1 #- 1 1 1 2 0 inf",
        "@attrib_gen_real:4 @attrib_gen_name:3 @attrib_generic:2 @attrib:1 #- 1 1 1 2 0 nan",
        "@attrib_gen_integer:4 @attrib_gen_name:3 @attrib_generic:2 @attrib:1 #- 1 1 1 2 1 \"a\\x0A\\x22 b\\x5C\" "
        "-2147483648",
        "@a_class_unknown:2 @body:1 #- #- #- 7 \"x y\" #- 0.50",
        "@edge:1 #- #- #- #- 1 1 1 0.25 0.75",
    };
    for (char const* record : records) EXPECT_EQ(record_text(restore_record(record)), record);
}

struct damage {
    char const* text;
    char const* complaint;
};

TEST_F(ModelFiles, SayWhereTheyAreDamaged) {
    damage const cases[] = {
        {"", "line 1: the file ends too early"},
        {"something else", "line 1: this is no model file"},
        {"tmx 2\nentities 0\nend 0\n", "line 1: format version 2"},
        {"tmx 1\nunits x\nentities 0\nend 0\n", "line 2: \"x\" stands where a real"},
        {"tmx 1\nentities 1\n\n", "line 4: the file ends too early"},
        {"tmx 1\nentities 1\n\nend 2\n", "line 4: the end counts 2"},
        {"tmx 1\nentities 2\n\nend 1\n", "line 4: more entities"},
        {"tmx 1\nentities 0\n@vertex:1 2000000000 #-\nend 1\n", "line 3: a count of 2000000000"},
        {"tmx 1\nentities 0\n@vertex:1 -1 #-\nend 1\n", "line 3: a count of -1"},
        {"tmx 1\nentities 0\n@body:1 #- #-\nend 1\n", "line 3: the record ends too early"},
        {"tmx 1\nentities 0\n@body:2 #- #- #-\nend 1\n", "line 3: class \"@body:2\""},
        {"tmx 1\nentities 0\n@body:1 #7 #- #-\nend 1\n", "line 3: a reference to record 7 of 1"},
        {"tmx 1\nentities 0\n\n@body:1 #0 #- #-\nend 2\n", "line 4: a reference names an entity of another class"},
        {"tmx 1\nentities 0\n@curve:1 1 77\nend 1\n", "line 3: "},
        {"tmx 1\nentities 0\n@plane:2 @surface:1 1 0\nend 1\n", "line 3: "},
        {"tmx 1\nentities 0\n@plane:2 @surface:1 1 1 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0\nend 1\n", "line 3: bad data"},
        {"tmx 1\nentities 0\n@curve:1 0\nend 1\n", "without an equation"},
        {"tmx 1\nentities 0\n@plane:2 @surface:1 0\nend 1\n", "without an equation"},
        {"tmx 1\nentities 0\n@coedge:1 #0 #0 #- #- 0 #- #-\nend 1\n", "line 3: a coedge without an edge"},
        {"tmx 1\nentities 0\n@edge:1 #- #- #- #- 0 1 1 0.0 inf\nend 1\n", "line 3: no shape is as large"},
        {"tmx 1\nentities 0\n@lump:1 #- #1 #-\n@lump:1 #- #0 #-\nend 2\n", "a chain in a circle"},
        {"tmx 1\nentities 0\n@attrib:1 #1\n@attrib:1 #0\nend 2\n", "owners in a circle"},
        {"tmx 1\nentities 0\n@unknown:1 \"abc\nend 1\n", "line 3: a text without its closing quote"},
    };
    // Taken once before the loop: each refusal must bring the count back to this number, so no
    // half-restored entity stays.
    long const living = undoable::living();
    for (auto const& [text, complaint] : cases) {
        ENTITY_LIST entities;
        outcome const result = restore_model_text(text, entities);
        EXPECT_FALSE(result.ok()) << text;
        ASSERT_TRUE(result.info()) << text;
        EXPECT_NE(result.info()->text.find(complaint), std::string::npos) << result.info()->text << "\n" << text;
        EXPECT_EQ(entities.count(), 0);
        EXPECT_EQ(undoable::living(), living) << text;
    }
    std::string nested = "tmx 1\nentities 1\n\n";
    // Line i names record i as owner and becomes record i + 1. The blank record is number 0, so
    // 100000 attributes hang one on another and the end counts 100001.
    for (int i = 0; i < 100000; ++i) nested += "@attrib:1 #" + std::to_string(i) + "\n";
    ENTITY_LIST entities;
    EXPECT_FALSE(restore_model_text(nested + "end 100001\n", entities).ok()) << "losing it would take too deep a stack";
}

// Whatever a file brings must stand what callers do with every model.
void use(ENTITY_LIST const& entities) {
    ENTITY_LIST copies;
    copy_entities(entities, copies);
    EXPECT_TRUE(model_text(copies).ends_with("\n"));
    for (ENTITY* entity : entities) {
        // Would not end if owners ran in a circle.
        for (ENTITY* up = entity; up;) up = up->owner();
        if (is_BODY(entity) && static_cast<BODY*>(entity)->lump() && static_cast<BODY*>(entity)->lump()->shell())
            static_cast<BODY*>(entity)->lump()->shell()->is_closed();
    }
    ENTITY_LIST edges;
    for (ENTITY* entity : entities) get_edges(entity, edges);
    // The trap keeps an error on one edge from ending the round over the others.
    for (ENTITY* edge : edges) error_trap([&] { static_cast<EDGE*>(edge)->middle_position(); }); // no point: an error
    double area = 0, accuracy = 0;
    // The result is not looked at: a restored shape may have no sensible area, but the call has to
    // return.
    for (ENTITY* entity : entities) api_ent_area(entity, 0.01, area, accuracy);
    // Comes last because the calls above need living entities.
    for (ENTITY* entity : entities) entity->lose();
}

TEST_F(ModelFiles, MayTellOfEdgesThatGoRoundForEver) {
    std::string text = model_text(list_of({make_spun()}));
    std::string const once = " 0.0 6.283185307179586\n";
    // The full turn from 0 to 2 pi becomes 0 to 1e6, about 159155 turns, and the calls in use()
    // must still end in reasonable time. If the model no longer held that range, replace would
    // throw for a position past the end.
    use(restored_from(text.replace(text.find(once), once.size(), " 0.0 1e6\n")));
}

// For each further one multiplies what a point costs.
TEST_F(ModelFiles, HoldFewOffsetsOnOneAnother) {
    std::string const boundless = " 0 0 0 0 0 0 0 0";
    std::string shape = "1 0 0 0 0 0 1 0 0 0 0" + boundless; // a plane
    for (int offsets = 1; offsets < 6; ++offsets) {
        // Wraps the shape so far in one more offset, so the turn number is the depth. Up to three
        // are accepted, four and five refused.
        shape = "10 5 " + shape + " 0.5 0" + boundless;
        ENTITY_LIST entities;
        std::string const text = "tmx 1\nentities 1\n@spline:2 @surface:1 1 " + shape + "\nend 1\n";
        EXPECT_EQ(restore_model_text(text, entities).ok(), offsets <= 3) << offsets;
    }
}

TEST_F(ModelFiles, NeverHarmTheProcess) {
    // Four models that differ in kind, so that damage can strike many sorts of record; use() is
    // handed along for what is still restored.
    try_damaged_models({model_text(furnished_model()), model_text(list_of({make_tolerant_block()})),
                        model_text(list_of({make_patch()})), model_text(list_of({make_spun()}))},
                       use);
}

} // namespace
