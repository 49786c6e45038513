#pragma once

#include "platform/kernel/runtime/file_info.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"

// Every sample body and real part in all variants, in millimetres and once more in metres.
inline void everywhere(std::function<void(BODY*)> const& use) {
    std::vector<sample_body> bodies = sample_bodies();
    for (real_part const& part : real_parts()) bodies.push_back({part.name, part.make});
    auto const inTheUnit = [](BODY* body) {
        double const size = 1.0 / save_info->units();
        return moved(body, scale_transf(size, size, size));
    };
    double const former = save_info->units();
    for (double const millimetres : {1.0, 1000.0}) {
        SCOPED_TRACE(testing::Message() << "a unit of " << millimetres << " mm");
        save_info->set_units(millimetres);
        forEachBody(bodies, use, inTheUnit);
    }
    save_info->set_units(former);
}

// Sample bodies of all kinds in all variants, and the real parts as they are made.
inline void forEachSoundBody(std::function<void(BODY*)> const& use) {
    forEachBody(sample_bodies(), use);
    forEachBody(furtherBodies, use);
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        use(part.make());
    }
}
