#pragma once

#include "foundation/export.h"
#include "attributes/persisted_attrib.h"

// Keeps a face's analytic surface while the face itself carries a B-spline in its place.
//
// The attribute owns one use of the surface and moves it along with the face; so it wants one that no face has. Pieces and
// copies of the face get a copy of the surface for themselves. Model files keep the attribute but not the surface, so a
// restored one holds none.
EXPORTED_ENTITY_CLASS(ATTRIB_ANALYT_SURF);
class VORN_TOLM_EXPORT ATTRIB_ANALYT_SURF : public persisted_attrib<ATTRIB_ANALYT_SURF, ATTRIB> {
public:
    explicit ATTRIB_ANALYT_SURF(ENTITY* owner = nullptr, ENTITY* surface = nullptr);     // takes a use, makes no copy
    ENTITY* surface() const { return surface_; }               // null: none

    void split_owner(ENTITY* piece) override;
    void trans_owner(QEBtransf const& transform) override;     // the surface stays where its face is
    void roll_notify(roll_event event) override;               // takes the use again that an undo has forgotten
    void copy_own(ATTRIB_ANALYT_SURF const& from);

protected:
    void empty_links() override;                               // gives the use back: lose() comes here

private:
    ENTITY* surface_;
};
