#pragma once

#include "platform/framework/base/text.h"

#include "foundation/export.h"

// By character code; case counts.
VORN_TOLM_EXPORT bool operator==(VORNString const& a, VORNString const& b);
VORN_TOLM_EXPORT bool operator<(VORNString const& a, VORNString const& b);
