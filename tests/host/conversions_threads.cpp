// Each conversion has its own options: what one wants reaches neither the next one nor one on another thread.
#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <thread>
#include <vector>

#include "platform/connector/option_doc.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/options.h"
#include "tests/host/converting.h"
#include "tests/support/model_texts.h"
#include "tests/support/sample_bodies.h"

namespace {

using Name = VORNOptionName;

// One conversion to ask for. The name only labels failures; run() gives the unit to the source
// document and passes the wishes on, while the target is in millimetres for each row.
struct Order {
    char const* name;
    VORNUnit unit;
    std::initializer_list<Wish> wishes;
};

// No two rows may give the same text, because the test expects each result to differ from those of
// all rows before it.
Order const orders[] = {
    {"nothing", VORNUnitMillimetre, {}},
    {"looks", VORNUnitMillimetre, {{Name::TranslateAttributes, true}}},
    {"layers", VORNUnitInch, {{Name::TranslateLayersAndFilters, true}}},
    {"units", VORNUnitMetre, {{Name::SourceUnitAsAttrib, true}}},
    {"points as vertices",
     VORNUnitMillimetre,
     {{"OutputAcornBodyAsVERTEX", true, true}, {"PsetToPolyline", false, true}}},
    {"splines", VORNUnitInch, {{"ConvertSpline", true}, {Name::TranslateAttributes, true}}},
};

class ConversionsThreads : public ConversionsTest {
protected:
    // One model for each conversion: a model is for one thread at a time.
    Document run(Order const& order) const {
        return convert(documentOf(decorated_samples(), order.unit), VORNUnitMillimetre, order.wishes);
    }
};

TEST_F(ConversionsThreads, GiveWhatTheyGiveAlone) {
    double const units = save_info->units();
    std::vector<std::string> alone;
    for (Order const& order : orders) {
        // The reset happens only in this first round, so options left over from one conversion
        // would show in the later rounds.
        Ko_OptionDoc::Reset();
        alone.push_back(textWithoutNumbers(entitiesOf(run(order))));
        for (std::size_t i = 0; i + 1 < alone.size(); ++i) EXPECT_NE(alone[i], alone.back()) << order.name;
    }
    std::size_t const count = std::size(orders);
    // Testing before the decrement lets the unsigned index reach 0: with six orders it runs 5, 4,
    // 3, 2, 1, 0.
    for (std::size_t i = count; i-- > 0;) // the others first
        EXPECT_EQ(textWithoutNumbers(entitiesOf(run(orders[i]))), alone[i]) << orders[i].name;

    std::vector<Document> made(2 * count);
    {
        std::vector<std::jthread> hosts;
        // Each thread writes only its own element of a vector that no longer grows. With six
        // orders, threads 0 and 6 run the same one side by side. The closing brace joins them all
        // before the results are read.
        for (std::size_t i = 0; i < made.size(); ++i) hosts.emplace_back([&, i] { made[i] = run(orders[i % count]); });
    }
    for (std::size_t i = 0; i < made.size(); ++i)
        EXPECT_EQ(textWithoutNumbers(entitiesOf(made[i])), alone[i % count]) << orders[i % count].name;

    EXPECT_EQ(save_info->units(), units);
    EXPECT_EQ(find_option("new_pcurve")->as_int(), 1);
    EXPECT_EQ(find_option("keep_tedge_proc_geom")->as_int(), 1);
}

} // namespace
