/*
 * Announces that one vertex or edge has replaced another, first to the kernel's followers and then
 * to the framework's listeners. Both entry points only supply the type tag and class name and
 * leave the rest to announce.
 */
#include "foundation/replacement_events.h"

#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/entity_follower.h"

namespace {

void announce(ENTITY* replaced, ENTITY* replacement, char const* typeTag, char const* className) {
    if (!replaced || !replacement || replaced == replacement) return;
    // Must come before the event fires. The replacement is the first argument here, but the second
    // identifier in the event.
    tell_follower(replacement, replaced); // whatever the event finds changed in the link tables is undone with the rest
    // Both entities get the same tag and class name, so they must be of one kind; the typed entry
    // points see to that.
    auto const identify = [&](ENTITY* entity) { return VORNIdentifier(entity, typeTag, nullptr, className, {}); };
    VORNEndProcessEntityEvent::Fire(VORN_S_OK, identify(replaced), identify(replacement), true, false);
}

} // namespace

void VORNTolmVertexEndProcessEntityEventFire(VERTEX* replaced, VERTEX* replacement) {
    announce(replaced, replacement, VORNBRepExporter::VORNBRepTypeVertex, "VERTEX");
}

void VORNTolmEdgeEndProcessEntityEventFire(EDGE* replaced, EDGE* replacement) {
    announce(replaced, replacement, VORNBRepExporter::VORNBRepTypeEdge, "EDGE");
}
