// Link tables name kernel entities, and follow them through whatever the kernel makes of them.
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/entity_follower.h"

namespace {

class linked_entities : public entity_follower {
    take_back merged(ENTITY* kept, ENTITY* lost) override { return VORNRepLinker::Follow(lost, kept); }
    take_back split(ENTITY* old, ENTITY* piece) override { return VORNRepLinker::FollowPiece(old, piece); }
};

[[maybe_unused]] bool const follows = [] {
    static linked_entities all;
    follow_entities(&all);
    return true;
}();

} // namespace
