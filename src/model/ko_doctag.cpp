#include "model/ko_doctag.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <vector>

#include "foundation/array_algorithms.h"
#include "foundation/options.h"
#include "model/VORNKOBodyCache.h"
#include "model/VORNKOShellCache.h"
#include "model/ko_assemblytag.h"
#include "model/ko_bodytag.h"
#include "model/ko_lumptag.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/options.h"

static mmgr_start const start;
VORNKOCacheMap Ko_DocumentTag::bodyCacheMap;
VORNKOShellCacheMap Ko_DocumentTag::shellCacheMap;

namespace {

// The units of the kernel's file, which are those of the process. Documents end in any order and on any thread: one
// that later ones outlive leaves them what it found itself.
class KeptFileUnits {
public:
    KeptFileUnits() : units_(save_info ? save_info->units() : 0.0) {
        std::lock_guard const guard(shared().lock);
        shared().living.push_back(this);
    }
    ~KeptFileUnits() {
        std::lock_guard const guard(shared().lock);
        auto const later = shared().living.erase(std::ranges::find(shared().living, this));
        if (later != shared().living.end())
            (*later)->units_ = units_;
        else if (save_info && std::abs(units_) > 1e-6)
            save_info->set_units(units_);
    }
    KeptFileUnits(KeptFileUnits const&) = delete;
    KeptFileUnits& operator=(KeptFileUnits const&) = delete;

private:
    struct Shared {
        std::mutex lock;
        std::vector<KeptFileUnits*> living; // in order of making
    };
    static Shared& shared() { // never destroyed: static documents may go after it would
        static Shared& all = *new Shared;
        return all;
    }

    double units_; // 0: there was no file information
};

} // namespace

// Conversions set the file units and the first two options as they need them. The other two stay off while a document
// lives.
struct Ko_DocumentTag::KernelState {
    KeptFileUnits const fileUnits;
    kept_option const newPCurve{"new_pcurve"};
    kept_option const newPCurveFit{"new_pcurve_fit"};
    pushed_option const keepTolerantEdgeGeometry{"keep_tedge_proc_geom", 0};
    pushed_option const addPCurveWithoutEdgeChange{"add_pcurve_no_edge_chg", 0};
};

namespace {

void cleanCaches() {
    Ko_DocumentTag::bodyCacheMap.clean();
    Ko_DocumentTag::shellCacheMap.clean();
}

} // namespace

Ko_DocumentTag::Ko_DocumentTag(VORNTolmDocument* document) : document_(document) {
    cleanCaches();
    GetOriginalKernelOptionsValues();
}

Ko_DocumentTag::~Ko_DocumentTag() {
    Clear();
    ResetOriginalKernelOptionsValues();
}

void Ko_DocumentTag::GetOriginalKernelOptionsValues() {
    kernelState_.reset();
    kernelState_ = std::make_unique<KernelState>();
}

void Ko_DocumentTag::ResetOriginalKernelOptionsValues() { kernelState_.reset(); }

void Ko_DocumentTag::MarkPreprocessDone() { preprocessDone_ = true; }

// Solids.

int Ko_DocumentTag::GetNumberOfSolids() const { return solids_.count(); }

Ko_BodyTag* Ko_DocumentTag::GetSolidAt(int i) const { return elementAt(solids_, i); }

QEBIResult Ko_DocumentTag::GetSolidEntityList(ENTITY_LIST& out) {
    for (Ko_BodyTag* const solid : solids_)
        if (solid) out.add(solid->getEntity());
    return VORN_S_OK;
}

bool Ko_DocumentTag::AddBody(void* body) { return appendSolid(static_cast<Ko_BodyTag*>(body), false); }

void Ko_DocumentTag::ClearBodies(bool alsoNative) {
    if (alsoNative && document_)
        for (Ko_BodyTag* const solid : solids_)
            if (solid) document_->RemoveEntity(solid->getEntity());
    solids_.clear();
    emptyInFront_ = 0;
}

// Assemblies.

bool Ko_DocumentTag::AddAssembly(void* assembly) {
    assemblies_.add(static_cast<Ko_AssemblyTag*>(assembly));
    return true;
}

// Emptying.

int Ko_DocumentTag::GetNumberOfEntities() const {
    return solids_.count() + assemblies_.count() + layers_.count() + layerFilters_.count();
}

void Ko_DocumentTag::Clear() {
    cleanCaches();
    ClearBodies(false);
    standIns_.Clear();
    for (auto const& [whole, piece] : placed_.Leave()) absorb_all([&] { piece->lose(); });
    assemblies_.clear();
    ClearLayerAndLayerFilters();
    preprocessDone_ = false;
    TakePointsBack();
    for (ENTITY* const entity : disposal_) // lose() needs no memory, as a block would
        if (!entity->dead()) absorb_all([&] { entity->lose(); });
    disposal_.clear();
}

// Topology caches.

void Ko_DocumentTag::FillCache(Ko_BodyTag* body) {
    if (!body || !is_BODY(body->getEntity()) || bodyCacheMap.find(body)) return;
    auto const record = std::make_shared<VORNKOBodyCache>();
    record->Fill(body);
    for (Ko_ShellTag* const shell : record->getShells()) {
        auto const faces = std::make_shared<VORNKOShellCache>();
        faces->Fill(shell);
        shellCacheMap.set(shell, faces);
    }
    bodyCacheMap.set(body, record);
}

// Drops the shells of then and of now: the body may have been changed or taken apart since, and another document may
// just have cleaned the maps.
void Ko_DocumentTag::ReleaseCache(Ko_BodyTag* body) {
    auto const drop = [](VORNDynamicArray<Ko_ShellTag*> const& shells) {
        for (Ko_ShellTag* const shell : shells) shellCacheMap.Remove(shell);
    };
    if (!body || !is_BODY(body->getEntity())) return;
    if (auto const record = bodyCacheMap.find(body)) drop(record->getShells());
    for (Ko_LumpTag* const lump : body->getLumps()) drop(lump->getShells());
    bodyCacheMap.remove(body);
}
