/*
 * Keeps one global callback and passes it the entities, texts and flag of an import; setting it
 * again replaces the former one.
 */
#include "foundation/product_data.h"

#include "platform/framework/base/text.h"

VORNTolmProductDataCallback VORNTolmProductDataCallback_fct = nullptr;

QEBIResult VORNTolmSetProductDataCallback(VORNTolmProductDataCallback callback) {
    VORNTolmProductDataCallback_fct = callback;
    return VORN_S_OK;
}

QEBIResult VORNTolmProductDataCallbackWrapper(ENTITY_LIST* entities, VORNString& first, VORNString& second,
                                              VORNString& third, bool flag) {
    if (!VORNTolmProductDataCallback_fct) return VORN_S_OK;
    // Held in a named array so that the converted texts outlive the callback, which receives
    // pointers taken from them.
    VORNStringAsciiCharUtil const texts[] = {VORNStringAsciiCharUtil(first), VORNStringAsciiCharUtil(second),
                                             VORNStringAsciiCharUtil(third)};
    // Emptiness is judged on the original string: texts "", "A" and "" arrive as null, "A" and
    // null.
    auto const orNull = [](VORNString const& text, char const* characters) {
        return text.isEmpty() ? nullptr : characters;
    };
    VORNTolmProductDataCallback_fct(entities, orNull(first, texts[0]), orNull(second, texts[1]),
                                    orNull(third, texts[2]), flag);
    return VORN_S_OK;
}
