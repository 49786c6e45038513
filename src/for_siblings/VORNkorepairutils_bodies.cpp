// Bodies as wholes

#include "healing/pipelines/VORNkorepairutils.h"
#include "model/walks.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

// Makes the edges of a body tolerant that the kernel lists as needing it at QEBresabs, then has
// its vertices checked, all in one api_block. The edges go first, so that the vertices are checked
// against the replaced edges. The outcome of that check becomes the result of the block.
void VORNKoRepairUtils::makeTolerant(BODY* body) {
    api_block([&](api_block_state& block) {
        ENTITY_LIST needy;
        api_get_edges_needing_tolerization(found(api_get_edges, body), needy, QEBresabs);
        for (ENTITY* const edge : needy) api_replace_edge_with_tedge(static_cast<EDGE*>(edge));
        ENTITY_LIST bad, replacements;
        ENTITY* worst = nullptr;
        double worstError = 0.0;
        block.result =
            api_check_vertex_errors(found(api_get_vertices, body), bad, worst, worstError, QEBresabs, 0, replacements);
    });
}
