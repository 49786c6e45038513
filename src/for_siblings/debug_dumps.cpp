// Models, surfaces and curves as files, for the developer at the debugger.

#include "foundation/debug_dumps.h"

#include <cstdio>
#include <memory>

#include "for_siblings/spline_face.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/entities/solid.h"

namespace {

// Writes entities, spline surfaces and curves to files. Each dump hands writeTo a function that
// prints to an open file; writeTo opens the path, replacing what was there, and closes it
// afterwards. If the path can't be opened, nothing is written and nothing is reported.
template <class Write>
void writeTo(char const* path, Write write) {
    struct Closer {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    // unique_ptr calls its deleter only for a pointer that isn't null, so a failed fopen never
    // reaches fclose.
    std::unique_ptr<std::FILE, Closer> const file(std::fopen(path, "w"));
    if (file) write(file.get());
}

} // namespace

void ko_dbg_save(void* entity, char const* path) {
    // The cast from void* can't be checked. The pointer must have been an ENTITY* when it was
    // passed, not a tag or another wrapper.
    writeTo(path, [&](std::FILE* file) { save_entity_on_file(file, static_cast<ENTITY*>(entity), 1); });
}

void ko_dbg_splsave(void* surface, char const* path) {
    // The surface is first put into a body by ko_makeSplineBody, and that body is what gets saved.
    writeTo(path,
            [&](std::FILE* file) { save_entity_on_file(file, ko_makeSplineBody(static_cast<SURFACE*>(surface)), 1); });
}

void ko_debugBSSurface(char const* path, bs3_surf_def* surface) {
    writeTo(path, [&](std::FILE* file) { bs3_surface_debug(surface, "", file); });
}

void ko_debugBS3Curve(char const* path, bs3_curve_def* curve) {
    writeTo(path, [&](std::FILE* file) { bs3_curve_debug(curve, "", file); });
}

void ko_debugBS2Curve(char const* path, bs2_curve_def* curve) {
    writeTo(path, [&](std::FILE* file) { bs2_curve_debug(curve, "", file); });
}

void ko_debug_linker() {}
