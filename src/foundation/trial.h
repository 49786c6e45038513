#pragma once

#include "platform/kernel/runtime/blocks.h"

// Tries a change to a model. It stays if the work answers true; else all that it changed and made is taken back, as when an
// error leaves it. Errors pass on.
//
//     bool const isBetter = ko_keep_if([&] { extend(face); return isSound(face); });
template <class Work>
bool ko_keep_if(Work&& work) {
    struct taken_back {};
    try {
        all_or_nothing([&] {
            if (!work()) throw taken_back();
        });
        return true;
    } catch (taken_back const&) {
        return false;
    }
}
