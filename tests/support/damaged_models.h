#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/kernel/entities/entity_list.h"

// Damages the texts of good models in thousands of ways, restores each and hands what comes to `use`, which does what
// callers do with every model. Neither may harm the process, and a refused text leaves nothing behind.
void try_damaged_models(std::vector<std::string> const& models, std::function<void(ENTITY_LIST const&)> const& use);
