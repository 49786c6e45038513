// Numbered model files, for the developer at the debugger.

#include <atomic>
#include <string>

#include "foundation/debug_dumps.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/scope.h"

void VORNStepTolmHealer::dump_body(ENTITY* entity, char const* prefix) {
    // One count for all prefixes, so the numbers show the order of the dumps: Body0.tmx, then
    // wire1.tmx. Being atomic, it gives no number twice in a run.
    static std::atomic<int> count = 0;
    std::string const path = (prefix ? prefix : "Body") + std::to_string(count++) + ".tmx";
    FileInfo before, now;
    api_get_file_info(before);
    int constexpr productAndUnits = 3;
    // Set up before the file info is changed, so the previous product and units return however the
    // function is left. They apply to the kernel's later saves as well.
    scope_exit const restore([&] { api_set_file_info(productAndUnits, before); });
    now.set_units(1.0);
    now.set_product_id("STEP healer dump");
    api_set_file_info(productAndUnits, now);
    ko_dbg_save(entity, path.c_str());
}

void VORNStepTolmHealer::debug_wire_body_dump(curve const* shape) {
    EDGE* edge = nullptr;
    BODY* body = nullptr;
    if (!shape || !api_make_edge_from_curve(shape, edge).ok()) return;
    // Without a body the edge still belongs to this function and must be lost here. Otherwise it
    // is part of the body and goes with it below.
    if (!api_make_ewire(1, &edge, body).ok()) return edge->lose();
    dump_body(body, "wire");
    body->lose();
}

outcome VORNStepTolmHealer::CreateNewWireBody(EDGE* edge, BODY*& body) {
    ENTITY* copied = nullptr;
    if (!edge || !copy_single_entity(edge, copied).ok()) return outcome(1);
    auto* copy = static_cast<EDGE*>(copied);
    // The copy gets a coedge of the same kind and sense as the original's, tolerant or plain. An
    // edge without a coedge is copied without one.
    if (COEDGE const* const original = edge->coedge()) {
        COEDGE* const use = is_TCOEDGE(original) ? new TCOEDGE : new COEDGE;
        detail::join_edge(use, copy, original->sense());
    }
    // On failure the copy is lost, and the caller's edge is as it was.
    outcome const result = api_make_ewire(1, &copy, body);
    if (result.ok())
        body->set_transform(detail::copied_transform(detail::body_above(edge))); // the copy lies where the edge does
    else
        copy->lose();
    return result;
}
