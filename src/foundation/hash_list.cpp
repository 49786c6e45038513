/*
 * Hashes identifiers and texts for use as keys.
 */
#include "foundation/hash_list.h"

#include "platform/framework/base/text.h"
#include "platform/framework/documents/identifier.h"

int vornHashValue(VORNIdentifier const& key) { return vornHashValue(key.GetNativeEntity()); }

int vornHashValue(Gk_String const& key) {
    std::uint32_t hash = 0;
    // "ab" gives 33 * 97 + 98 = 3299. Bytes from 128 up count as negative.
    for (char const* text = key.GetText(); *text; ++text) hash = 33 * hash + static_cast<signed char>(*text);
    return static_cast<int>(hash);
}
