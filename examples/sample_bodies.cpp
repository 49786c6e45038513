// Makes one body of each kind, saves them to a model file, restores them, checks what came back and prints it.
#include <cstdio>
#include <memory>

#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/scope.h"
#include "tests/support/sample_bodies.h"

namespace {

// std::unique_ptr calls its deleter only for a non-null pointer, so fclose gets no null even when
// std::tmpfile fails.
struct CloseFile {
    void operator()(std::FILE* file) const { std::fclose(file); }
};

// Takes any query that fills an ENTITY_LIST, so one body serves faces, edges and vertices. The
// list is local, so each call counts from zero.
template <class Query>
int count(Query query, ENTITY* body) {
    ENTITY_LIST found;
    query(body, found, 0, nullptr);
    return found.count();
}

bool print(char const* name, ENTITY* body) {
    ENTITY_LIST problems;
    double area = 0.0, accuracy = 0.0;
    // A body is sound only if the check itself ran through and listed no problems; a failed check
    // counts as damage.
    bool const sound = api_check_entity(body, problems).ok() && problems.count() == 0;
    api_ent_area(body, 1e-3, area, accuracy);
    std::printf("%-22s %5d %6d %9d %10.3f  %s\n", name, count(api_get_faces, body), count(api_get_edges, body),
                count(api_get_vertices, body), area, sound ? "sound" : "DAMAGED");
    return sound;
}

int fail(char const* what, outcome const& result) {
    std::fprintf(stderr, "%s: %s%s%s\n", what, message_text(result.error_number()), result.info() ? ", " : "",
                 result.info() ? result.info()->text.c_str() : "");
    return 1;
}

} // namespace

int main() {
    ENTITY_LIST made, restored;
    // Declared after both lists and so destroyed before them: the bodies are deleted on every
    // return while the lists still exist.
    scope_exit const clean_up([&] { api_del_entity_list(made), api_del_entity_list(restored); });
    for (sample_body const& each : sample_bodies()) made.add(each.make());

    std::unique_ptr<std::FILE, CloseFile> const file(std::tmpfile());
    if (!file) return std::perror("model file"), 1;
    if (outcome const saved = api_save_entity_list(file.get(), 1, made); !saved.ok()) return fail("save", saved);
    std::printf("%d bodies, %ld bytes\n\n", made.count(), std::ftell(file.get()));
    // Saving leaves the position behind the last byte, which ftell has just printed as the size.
    // Restoring reads from the current position, so it has to go back to the start.
    std::rewind(file.get());
    if (outcome const read = restore_model(file.get(), restored); !read.ok()) return fail("restore", read);

    std::printf("%-22s %5s %6s %9s %10s\n", "body", "faces", "edges", "vertices", "area");
    bool sound = restored.count() == made.count();
    // The operator &= does not short-circuit as && would, so the remaining bodies are still
    // printed after a damaged one. Names are matched by index, which relies on the model keeping
    // the order of saving.
    for (int i = 0; i < restored.count(); ++i) sound &= print(sample_bodies()[i].name, restored[i]);
    return sound ? 0 : 1;
}
