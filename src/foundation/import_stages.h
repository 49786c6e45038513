#pragma once

#include <functional>

#include "platform/framework/base/result.h"

// The items 0 to count - 1 of an import; after each its number is told. What goes wrong with one, or with whoever listens,
// costs no other (see ko_contain). Answers the first failure.
QEBIResult importEach(int count, char const* kind, char const* category, std::function<QEBIResult(int i)> const& item);

// A stage of the conversion, open while the work runs.
void importStage(char const* name, int count, double weight, std::function<void()> const& work);

// What two steps came to: nothing missing is 0, a part of it VORN_S_PARTIAL; of failures alone the first one. A step that had
// nothing to do (VORN_S_NO_ENTITIES) doesn't count.
QEBIResult bothResults(QEBIResult first, QEBIResult next);
