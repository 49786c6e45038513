#include "attributes/analytic_surface_attrib.h"

#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/memory.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(ATTRIB_ANALYT_SURF, ATTRIB, "Attrib_Analytic_Srf");

namespace {

// Null when there is none or the kernel cannot copy it. A face lives well without a kept surface.
ENTITY* copyOf(ENTITY* surface) {
    ENTITY* copy = nullptr;
    if (surface) api_copy_entity(surface, copy);
    return copy;
}

} // namespace

ATTRIB_ANALYT_SURF::ATTRIB_ANALYT_SURF(ENTITY* owner, ENTITY* surface) : persisted_attrib(owner), surface_(surface) {
    if (surface_) surface_->add();
}

void ATTRIB_ANALYT_SURF::split_owner(ENTITY* piece) {
    ENTITY* const copy = copyOf(surface_);
    api_block([&] { new ATTRIB_ANALYT_SURF(piece, copy); }); // the piece's from now on
}

// Others may use the surface as well, so a copy moves. Under a transform that no analytic surface survives it goes.
void ATTRIB_ANALYT_SURF::trans_owner(QEBtransf const& transform) {
    before_change();
    detail::hold(surface_, copyOf(surface_));
    if (surface_ && !api_apply_transf(surface_, transform).ok()) detail::hold(surface_, {});
}

void ATTRIB_ANALYT_SURF::roll_notify(roll_event event) {
    persisted_attrib::roll_notify(event);
    if (event == roll_event::left_over && surface_ && surface_->given_back()) surface_->add();
}

void ATTRIB_ANALYT_SURF::copy_own(ATTRIB_ANALYT_SURF const& from) { detail::hold(surface_, copyOf(from.surface_)); }

void ATTRIB_ANALYT_SURF::empty_links() {
    persisted_attrib::empty_links();
    detail::hold(surface_, {});
}
