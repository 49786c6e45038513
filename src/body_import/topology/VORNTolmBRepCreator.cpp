/*
 * Catalogues the faces, loops, coedges, edges and vertices made from a source, finds them again by
 * the source's identifiers, and clears away what an import leaves loose. The Get methods answer
 * from these catalogues and may create what is missing. DeleteLooseEntities first deletes from the
 * faces down and, if memory ran short meanwhile, gives up all that the catalogues list. Aliases
 * travel apart from this, through an importer that is made at first need.
 */
#include "body_import/topology/VORNTolmBRepCreator.h"

#include <vector>

#include "attributes/VORNTolmAliasAttributeImporter.h"
#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

VORNTolmBRepCreator::VORNTolmBRepCreator(VORNBRepExporter* source, Gk_ImportContext* context,
                                         VORNTolmBRepImporter* importer)
    : faces_(this), loops_(this), coedges_(this), edges_(this), vertices_(this), source_(source), context_(context),
      importer_(importer) {
    // Asked for once; if the source has none, transferAliases does nothing.
    if (source_) attributes_ = attributesOf(*source_);
}

VORNTolmBRepCreator::~VORNTolmBRepCreator() = default;

Ko_CocoonTagHandle VORNTolmBRepCreator::DoImport() { return cocoon_; }

VORNMorph3D VORNTolmBRepCreator::GetMorph() const { return morphOf(context_); }

// With true the catalogue may make a missing face, with false it only looks it up.
FACE* VORNTolmBRepCreator::GetFace(VORNIdentifier const& face) { return faces_.GetEntity(face, true); }
FACE* VORNTolmBRepCreator::FindFace(VORNIdentifier const& face) { return faces_.GetEntity(face, false); }
LOOP* VORNTolmBRepCreator::GetLoop(VORNIdentifier const& loop) { return loops_.GetEntity(loop, true); }

VERTEX* VORNTolmBRepCreator::GetVertex(VORNIdentifier const& vertex) {
    // An invalid identifier is answered by null without reaching the catalogue, so nothing is
    // created for it.
    return vertex.IsValid() ? vertices_.GetEntity(vertex, true) : nullptr;
}

COEDGE* VORNTolmBRepCreator::GetCoedge(VORNIdentifier const& coedge, bool create) {
    return coedges_.GetEntity(coedge, create);
}

EDGE* VORNTolmBRepCreator::GetEdge(VORNIdentifier const& edge, bool create) {
    return edge.IsValid() ? edges_.GetEntity(edge, create) : nullptr;
}

void VORNTolmBRepCreator::DeleteLooseEntities() {
    // absorb_all keeps failures from the caller, so comparing the count of shortages before and
    // after is what tells. Only a changed count leads to the second round.
    long const before = memory_shortages();
    absorb_all([&] { deleteFromAbove(); });
    if (memory_shortages() == before) return;
    // A deletion that knows neighbours and can be undone needs memory. Now all goes, for the import is being given up.
    auto const loseAll = [](auto const& catalogue) {
        // The qualified call bypasses any override, so each entity is given up by itself. Each has
        // its own absorb_all, so one failure doesn't stop the rest.
        for (ENTITY* const made : catalogue.GetEntities()) absorb_all([&] { made->ENTITY::lose(); });
    };
    loseAll(faces_);
    loseAll(loops_);
    loseAll(coedges_);
    loseAll(edges_);
    loseAll(vertices_);
}

// What a deletion takes along need not be deleted again. The faces go together, as one shell: one by one, each would
// mend the links of neighbours that go next.
void VORNTolmBRepCreator::deleteFromAbove() {
    std::vector<FACE*> loose;
    // A face already in a shell is left where it is, for attaching it here would take it from its
    // owner.
    for (FACE* const face : faces_.GetEntities())
        if (!face->dead() && !face->shell()) loose.push_back(face);
    if (!loose.empty()) {
        SHELL* const shell = new SHELL;
        // Set up before the faces are attached, so the shell goes even if attaching or deleting
        // throws.
        scope_exit const goesAnyway([&] { absorb_all([&] { shell->ENTITY::lose(); }); });
        detail::set_parts(shell, loose);
        api_del_entity(shell);
    }
    faces_.DeleteLooseEntities();
    loops_.DeleteLooseEntities();
    coedges_.DeleteLooseEntities();
    edges_.DeleteLooseEntities();
    vertices_.DeleteLooseEntities();
}

// Aliases

void VORNTolmBRepCreator::TransferAliasAttributes(VORNIdentifier const& source, BODY* created) {
    transferAliases(source, created);
}
void VORNTolmBRepCreator::TransferAliasAttributes(VORNIdentifier const& source, FACE* created) {
    transferAliases(source, created);
}
void VORNTolmBRepCreator::TransferAliasAttributes(VORNIdentifier const& source, EDGE* created) {
    transferAliases(source, created);
}
void VORNTolmBRepCreator::TransferAliasAttributes(VORNIdentifier const& source, VERTEX* created) {
    transferAliases(source, created);
}

void VORNTolmBRepCreator::transferAliases(VORNIdentifier const& source, ENTITY* created) {
    if (!attributes_) return;
    if (!aliases_) aliases_ = std::make_unique<VORNTolmAliasAttributeImporter>();
    aliases_->SetAttributeExporter(attributes_);
    VORNIdentifier target;
    // The alias importer takes its target as an identifier, so the new entity is wrapped in one.
    target.SetNativeEntity(created);
    aliases_->TransferAlias(source, target);
}
