#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "platform/framework/documents/converter.h"

namespace framework_detail {

#pragma GCC visibility push(default)

// What a conversion brings into its target. Unless it is kept, it goes again with this; what the host has added stays.
class target_change {
public:
    virtual ~target_change() = default;
    virtual void keep() = 0;                                         // VORNAllocException: memory ran out, so something is missing
    virtual void hand_on() = 0;                                      // keeps it, but a conversion around it may still take it back

    // The connector, which knows kernel documents, sets it at load. It may answer null.
    static inline std::unique_ptr<target_change> (*begin)(VORNDocument* target) = nullptr;
};

#pragma GCC visibility pop

// One run of a converter over its documents, type by type.
//
// It holds the representations that it made. In a batch its converter keeps it until the last conversion is done: the bodies
// that threads of the pool still repair need them.
class conversion {
public:
    static QEBIResult run(VORNConverter& context, VORNDocument* source, VORNDocument* target, VORNOptions const& options);
    static VORNRepTypes both_sides(VORNDocument* source, VORNDocument* target);
    // Before a converter goes. One that was to be the last of its batch, and never ran, finishes it; any other waits for
    // its bodies.
    static void leave_batch(VORNConverter& context);

    conversion(VORNConverter& context, VORNOptions const& options);
    ~conversion();

private:
    class session;
    class batch;
    static QEBIResult run(VORNConverter& context, VORNOptions const& options);
    QEBIResult translate_bodies();                                   // the assembly, too
    QEBIResult translate_rest();
    QEBIResult translate(VORNRepType const& type);
    QEBIResult transfer(VORNExportRepresentation& exporter, VORNImportRepresentation& importer);
    void       prepare(VORNExportRepresentation& exporter, VORNImportRepresentation& importer);
    static void join_batch(std::shared_ptr<conversion> const& run);
    static void end_batch();
    void       wait_for_batch();
    void       wait_as_last();
    void       keep_change();                                        // all of it is there
    void       release(std::size_t kept);                            // all but the first ones, last made first
    template <class Representation> Representation* keep(Representation* made);

    VORNConverter&                   context_;
    VORNDocumentHandle               source_, target_;
    std::unique_ptr<target_change>   change_;                        // goes after the representations
    VORNOptions                      options_;
    std::shared_ptr<option_set>      internal_options_;              // those that it works with
    std::vector<VORNReferenceHandle> representations_;
    bool                             waited_ = false;                // an importer of bodies has post-processed
};

}
