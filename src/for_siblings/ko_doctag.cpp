// A document whose bodies are added and removed by hand.

#include "model/ko_doctag.h"

#include <algorithm>

#include "for_siblings/ko_assemdeletemgr.h"
#include "model/ko_assemblytag.h"
#include "model/ko_bodytag.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/groups.h"

namespace {

// Each body once. Left out are the places of removed solids, and free vertices.
ENTITY_LIST bodiesAmong(VORNDynamicArray<Ko_BodyTag*> const& solids) {
    ENTITY_LIST bodies;
    for (Ko_BodyTag* const solid : solids)
        if (solid && is_BODY(solid->getEntity())) bodies.add(solid->getEntity());
    return bodies;
}

} // namespace

bool Ko_DocumentTag::appendSolids(ENTITY_LIST const& list) {
    for (ENTITY* const entity : list) solids_.add(Ko_BodyTag::ofEntity(entity));
    return true;
}

// An exporter that saves memory removes its bodies one after the other: the search skips the places that they left.
void Ko_DocumentTag::RemoveBody(Ko_BodyTag* body, bool alsoNative) {
    if (!body) return;
    while (emptyInFront_ < solids_.count() && !solids_[emptyInFront_]) ++emptyInFront_;
    Ko_BodyTag** const found = std::find(solids_.begin() + emptyInFront_, solids_.end(), body);
    if (found != solids_.end()) *found = nullptr;
    if (alsoNative && document_) document_->RemoveEntity(body->getEntity());
}

void Ko_DocumentTag::RemoveBodyAt(int i) {
    if (i < 0 || i >= solids_.count()) return;
    solids_.removeAt(i);
    if (i < emptyInFront_) --emptyInFront_;
}

void Ko_DocumentTag::fixEntityTransform() {
    for (ENTITY* const body : bodiesAmong(solids_)) Ko_BodyTag::ofEntity(body)->applyTrans();
}

void Ko_DocumentTag::RemoveCellularTopology() { api_ct_remove(bodiesAmong(solids_)); }

// The list names each solid once. Assemblies may place the same bodies and one another: what is deleted already reads
// as empty there.
void Ko_DocumentTag::empty() {
    ENTITY_LIST solids;
    GetSolidEntityList(solids);
    for (ENTITY* const solid : solids) Ko_BodyTag::ofEntity(solid)->release();
    for (Ko_AssemblyTag* const assembly : assemblies_)
        if (assembly) Ko_AssemDeleteMgr(assembly->getDef()).loseAssem();
    ClearBodies(false);
    assemblies_.clear();
    ClearLayerAndLayerFilters();
}

void Ko_DocumentTag::FillCache() {
    for (ENTITY* const body : bodiesAmong(solids_)) FillCache(Ko_BodyTag::ofEntity(body));
}

void Ko_DocumentTag::ReleaseLayerAndLayerFilters() {
    for (int i = layers_.count(); i-- > 0;) api_ct_lose_group(layers_[i]);
    for (int i = layerFilters_.count(); i-- > 0;) api_ct_lose_group(layerFilters_[i]);
    ClearLayerAndLayerFilters();
}
