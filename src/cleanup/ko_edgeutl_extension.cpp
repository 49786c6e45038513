/*
 * Bounds a coedge's pcurve over the coedge's own range and widens the box by the margin on all
 * four sides. Without a pcurve it returns 0.
 */
#include "PrivateInterfaces/ko_edgeutl.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/geometry/parameter.h"

int get_coedge_uv_box(COEDGE* coedge, QEBpar_box& box, double margin) {
    if (!coedge) return 1;
    if (!coedge->geometry()) return 0;
    QEBpar_box const covered = coedge->geometry()->equation().bound(coedge->param_range());
    QEBpar_pos const low = covered.low(), high = covered.high();
    box = QEBpar_box(QEBpar_pos(low.u - margin, low.v - margin), QEBpar_pos(high.u + margin, high.v + margin));
    return 1;
}
