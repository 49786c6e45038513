// Iso-parameter lines of faces, for hosts that draw them.

#include "body_export/VORNTolmBRepExporter.h"

#include <algorithm>
#include <memory>

#include "platform/kernel/bspline/parameter_lines.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/crossings.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

namespace {

// Appends a triple for each piece of the line of constant `value` that lies inside the face.
// All lines on a face share `pieces`.
void addLine(FACE* face, QEBbox const& box, bool constantU, double value, ff_header*& pieces,
             VORNDynamicArray<double>& triples) {
    surf_surf_int* line = nullptr;
    surface* auxiliary = nullptr;
    ENTITY_LIST edges;
    // Set before the first kernel call, so that the early return below also frees the line list,
    // the auxiliary surface and the edges.
    scope_exit const clean([&] {
        api_del_entity_list(edges);
        sg_delete_ss_list(line);
        delete auxiliary;
    });

    (constantU ? sg_surface_v_param_line : sg_surface_u_param_line)(*face->geometry()->equation(), value, box, line,
                                                                    auxiliary);
    // A value without a line adds no triple, so the count can be lower than the number of lines
    // asked for.
    if (!line || !line->cur) return;
    sg_trim_curves_to_face(face, QEBtransf(), nullptr, auxiliary, line, pieces);
    sg_make_curve_edges(face, QEBtransf(), line, pieces, edges);
    for (ENTITY* const entity : edges) {
        auto const* const edge = static_cast<EDGE*>(entity);
        // A line at 0.5 that a hole cuts in two gives two edges, say from 0 to 0.3 and from 0.7 to
        // 1, hence the triples 0.5, 0, 0.3 and 0.5, 0.7, 1.
        for (double const number : {value, edge->start_param(), edge->end_param()}) triples.add(number);
    }
}

// What was found before an error stays in the answer.
QEBIResult isoLines(FACE* face, bool constantU, int lines, int& count, double*& data) {
    // When refused here, count and data stay unwritten.
    if (!face || !face->geometry() || !face->geometry()->equation() || lines < 1) return VORN_E_FAIL;
    VORNDynamicArray<double> triples;
    // Outlives the loop because each line is trimmed with it; freed once, after the last.
    ff_header* pieces = nullptr;
    scope_exit const clean([&] { sg_delete_ff_header(pieces); });
    outcome const result = api_block([&] {
        QEBbox const box = get_face_box(face);
        QEBpar_box const range = sg_get_face_par_box(face, box);
        QEBinterval const across = constantU ? range.u_range() : range.v_range();
        // For a range from 0 to 10 and four lines the step is 10 / 5 = 2, which gives lines at 2,
        // 4, 6 and 8.
        double const step = across.length() / (lines + 1.0); // the boundaries are no lines
        double value = across.low();
        for (int i = 0; i < lines; ++i) addLine(face, box, constantU, value += step, pieces, triples);
    });
    count = triples.count() / 3;
    // Also allocated when there are no triples or the block has failed, so a failure reported from
    // here on still needs the release.
    data = new double[static_cast<std::size_t>(triples.count())]; // the caller's until its release
    std::copy(triples.begin(), triples.end(), data);
    return result.ok() ? VORN_S_OK : VORN_E_FAIL;
}

// The pointer is null afterwards, so a second release does nothing.
QEBIResult releaseLines(double*& data) {
    delete[] data;
    data = nullptr;
    return VORN_S_OK;
}

} // namespace

QEBIResult VORNTolmBRepExporter::GetIsoParameterLinesFromFace(Id const& id, bool constantU, int lines, int& count,
                                                              double*& data) {
    ENTITY* const entity = entityOf(id);
    // Another kind of entity becomes a null face, which isoLines() refuses.
    FACE* const face = is_FACE(entity) ? static_cast<FACE*>(entity) : nullptr;
    return isoLines(face, constantU, lines, count, data);
}

// face is the kernel's FACE itself, not a Ko_FaceTag as in the questions by typed view.
QEBIResult VORNTolmBRepExporter::GetIsoParameterLinesDataFromFace(void* face, bool constantU, int lines, int& count,
                                                                  double*& data) {
    return isoLines(static_cast<FACE*>(face), constantU, lines, count, data);
}

QEBIResult VORNTolmBRepExporter::ReleaseIsoParameterLinesFromFace(double*& data) { return releaseLines(data); }
QEBIResult VORNTolmBRepExporter::ReleaseIsoParameterLinesDataFromFace(double*& data) { return releaseLines(data); }
