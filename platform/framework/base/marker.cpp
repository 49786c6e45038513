/*
 * Counts up atomically from one, so threads that ask together get different markers.
 */
#include "platform/framework/base/marker.h"

#include <atomic>

Gk_Marker Gk_Marker::Next() {
    static std::atomic<std::uintptr_t> last{0};
    return Gk_Marker(++last);
}
