#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <initializer_list>
#include <span>
#include <string>
#include <vector>

#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

// A step of the clean-up, as tests run it.
struct Step {
    char const* name;
    void (*run)(BODY*);
};

inline void expectUnchangedBy(std::span<Step const> steps, BODY* body) {
    for (Step const& step : steps) {
        SCOPED_TRACE(step.name);
        std::string const before = text_of(body);
        step.run(body);
        ASSERT_EQ(text_of(body), before);
    }
}

// All sample bodies in all variants, and the real parts.
inline void expectSoundBodiesUnchangedBy(std::span<Step const> steps) {
    forEachBody(sample_bodies(), [&](BODY* body) { expectUnchangedBy(steps, body); });
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        expectUnchangedBy(steps, part.make());
    }
}

inline std::vector<FACE*> facesOf(BODY* body) {
    ENTITY_LIST list;
    api_get_faces(body, list);
    std::vector<FACE*> faces;
    for (ENTITY* const face : list) faces.push_back(static_cast<FACE*>(face));
    return faces;
}

inline std::vector<sample_body> bodiesOfFaces() {
    std::vector<sample_body> bodies;
    for (sample_body const& sample : sample_bodies())
        if (!facesOf(sample.make()).empty()) bodies.push_back(sample);
    for (real_part const& part : real_parts()) bodies.push_back({part.name, part.make});
    return bodies;
}

// What breaks a body, and the steps that mend it. The others leave it as it is.
struct BodyFault {
    char const* name;
    void (*make)(BODY*);
    std::vector<Step const*> meant;
};

using PartsOf = void (*)(ENTITY* body, ENTITY_LIST& parts, PAT_NEXT_TYPE);

// Puts each fault into a block and into every real part that can have it, and runs each step on that, twice. Of the `kept`
// kinds of parts there are as many afterwards as in the sound body.
inline void expectMendedByTheirSteps(std::span<BodyFault const> faults, std::span<Step const> steps,
                                     bool (*canHaveThem)(BODY*), std::initializer_list<PartsOf> kept) {
    std::vector<sample_body> bodies{{"block", [] { return make_block({0, 0, 0}, {10, 10, 4}); }}};
    for (real_part const& part : real_parts())
        if (canHaveThem(part.make())) bodies.push_back({part.name, part.make});
    ASSERT_GT(bodies.size(), 3u);
    auto const countOf = [](BODY* body, PartsOf get) {
        ENTITY_LIST parts;
        get(body, parts, 0);
        return parts.count();
    };
    for (sample_body const& sample : bodies) {
        BODY* const sound = sample.make();
        double const area = areaOf(sound), volume = volumeOf(sound);
        for (BodyFault const& fault : faults)
            for (Step const& step : steps) {
                SCOPED_TRACE(std::string(sample.name) + ", " + fault.name + ", " + step.name);
                BODY* const body = sample.make();
                fault.make(body);
                std::string const broken = text_of(body);
                step.run(body);
                if (std::ranges::none_of(fault.meant, [&](Step const* meant) { return meant->run == step.run; })) {
                    EXPECT_EQ(text_of(body), broken);
                    continue;
                }
                std::string const mended = text_of(body);
                EXPECT_NE(mended, broken);
                EXPECT_EQ(flawsOf(body), "");
                for (PartsOf const get : kept)
                    EXPECT_EQ(countOf(body, get), countOf(sound, get));
                EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
                EXPECT_NEAR(volumeOf(body), volume, 1e-4 * volume);
                step.run(body);
                EXPECT_EQ(text_of(body), mended);
            }
    }
}
