#include "platform/framework/documents/conversion.h"

#include <algorithm>
#include <exception>
#include <memory>
#include <new>
#include <utility>

#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/exception_words.h"
#include "platform/framework/base/option_scope.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/framework/documents/links.h"

namespace framework_detail {
namespace {

// What the conversions of this thread's batch have still to do once its bodies are repaired, first to last.
thread_local std::vector<std::weak_ptr<conversion>> waiting;

// Features look up what the import of bodies linked: they come after it, whatever the order of asking.
constexpr VORNRepType order[] = {VornAssembly, VornBRep, VornDocumentFeature};

bool comes_with_bodies(VORNRepType const& type) { return type == VornAssembly || type == VornBRep; }

// What a format's code throws is a failure like any other, and listeners hear its words. Cancellation and a lack of
// memory end all, and pass.
template <class Work>
QEBIResult answer_of(Work work) {
    try {
        return work();
    } catch (VORNStopException const&) {
        throw;
    } catch (std::bad_array_new_length const&) { // a count that makes no sense
        return VORN_E_UNEXPECTED;
    } catch (std::bad_alloc const&) {
        throw VORNAllocException();
    } catch (...) {
        warn_of_exception();
        return VORN_E_UNEXPECTED;
    }
}

VORNTranslator const* translator_of(VORNDocument* document) {
    return VORNTranslators::Find(VORNDocumentUtils::GetXType(document));
}

template <class Factories>
typename Factories::mapped_type factory_for(VORNTranslator const* translator, Factories VORNTranslator::*factories,
                                            VORNRepType const& type) {
    if (!translator) return nullptr;
    auto const found = (translator->*factories).find(type.GetName());
    return found == (translator->*factories).end() ? nullptr : found->second;
}

// The document's own exporter goes before its translator's.
std::function<VORNExportRepresentation*(VORNDocument*)> exporter_for(VORNDocument* source, VORNRepType const& type) {
    VORNExportRepresentation* own = nullptr;
    if (answer_of([&] { return source->GetExportRep(type, own); }).IsSuccess() && own)
        return [own](VORNDocument*) { return own; };
    return factory_for(translator_of(source), &VORNTranslator::exporters, type);
}

std::function<VORNImportRepresentation*(VORNDocument*)> importer_for(VORNDocument* target, VORNRepType const& type) {
    return factory_for(translator_of(target), &VORNTranslator::importers, type);
}

// Why there was nothing to translate: a document may name a translator that nobody has registered, or a source that
// nobody reads.
QEBIResult find_translators(VORNDocument* source, VORNDocument* target) {
    auto const has_own_exporter = [&](VORNRepType const& type) { return exporter_for(source, type) != nullptr; };
    QEBIResult result = VORN_S_OK;
    for (VORNDocument* const document : {source, target}) {
        VORNTranslator const* const translator = translator_of(document);
        if (translator && (document == target || !translator->exporters.empty())) continue;
        if (document == source && std::ranges::any_of(order, has_own_exporter)) continue;
        char const* const name = VORNDocumentUtils::GetXType(document);
        VORNWarningEvent::Fire("the %s's translator \"%s\" %s", document == source ? "source" : "target",
                               name ? name : "", translator ? "has no exporter" : "is not registered");
        result = VORN_E_ERROR;
    }
    return result;
}

// The first failure; else that something is missing; else 0 when any type gave it; else what a type did say, or that
// there was nothing to translate.
QEBIResult together(QEBIResult total, QEBIResult next) {
    if (!total.IsSuccess()) return total;
    if (!next.IsSuccess()) return next;
    for (QEBIResult const telling : {VORN_S_PARTIAL, VORN_S_OK})
        if (total == telling || next == telling) return telling;
    return total == VORN_S_NO_ENTITIES ? next : total;
}

// For work that must not stop what follows it.
template <class Work>
void absorb(Work work) {
    try {
        work();
    } catch (...) {
    }
}

} // namespace

// The time in which the conversion's context is open: as Begin has left it, or once more.
class conversion::session {
public:
    session(VORNConverter& context, VORNDocument* source, VORNDocument* target) : session(context) {
        try {
            context.Begin(source, target);
        } catch (...) {
            context.source_ = VORNDocumentHandle(); // it never ran
            throw;
        }
    }
    explicit session(conversion& again) : session(again.context_) {
        context_.End();
        context_.options_ = again.internal_options_;
        context_.Open(true);
    }
    ~session() { context_.End(); }
    session(session const&) = delete;
    session& operator=(session const&) = delete;

private:
    explicit session(VORNConverter& context) : context_(context) {} // from here on it ends, also when it can't begin

    VORNConverter& context_;
};

conversion::conversion(VORNConverter& context, VORNOptions const& options)
    : context_(context), source_(context.source_), target_(context.target_),
      change_(target_change::begin ? target_change::begin(target_) : nullptr), options_(options),
      internal_options_(context.options_) {}

conversion::~conversion() { release(0); }

void conversion::keep_change() {
    if (change_) change_->keep();
}

void conversion::release(std::size_t kept) {
    // Each of them holds saved kernel options, which must go back in this order.
    while (representations_.size() > kept) representations_.pop_back();
}

template <class Representation>
Representation* conversion::keep(Representation* made) {
    VORNReferenceHandle owner(made); // before there is room for it
    if (made) representations_.push_back(std::move(owner));
    return made;
}

VORNRepTypes conversion::both_sides(VORNDocument* source, VORNDocument* target) {
    VORNRepTypes types;
    for (VORNRepType const& type : order)
        if (source && target && exporter_for(source, type) && importer_for(target, type)) types.add(type);
    return types;
}

// The conversions of a batch once its bodies are repaired. They go when it goes, last made first. Their converters hold
// them until then: this needs no memory, which may have ended the batch.
class conversion::batch {
public:
    batch() : runs_(std::exchange(waiting, {})) {
        std::erase_if(runs_, [](auto const& run) { return run.expired(); }); // its converter was given up
    }
    ~batch() {
        for (; !runs_.empty(); runs_.pop_back())
            if (auto const run = runs_.back().lock()) std::erase(run->context_.kept_, run);
    }
    batch(batch const&) = delete;
    batch& operator=(batch const&) = delete;

    void wait() {
        if (runs_.empty()) return;
        auto const last = runs_.back().lock();
        session const open(*last);
        last->wait_as_last();
    }

    QEBIResult translate_rest() {
        QEBIResult result = VORN_S_NO_ENTITIES;
        for (auto const& each : runs_) {
            auto const run = each.lock();
            if (!run) continue;
            session const open(*run);
            std::size_t const made = run->representations_.size();
            result = together(result, run->translate_rest());
            run->release(made);
        }
        for (auto const& each : runs_) // all or none: one's bodies may have come while the last one ran
            if (auto const run = each.lock()) run->keep_change();
        return result;
    }

private:
    std::vector<std::weak_ptr<conversion>> runs_;
};

QEBIResult conversion::run(VORNConverter& context, VORNDocument* source, VORNDocument* target,
                           VORNOptions const& options) {
    return answer_of([&] {
        session const open(context, source, target);
        QEBIResult result = run(context, options);
        return result == VORN_S_NO_ENTITIES ? result &= find_translators(source, target) : result;
    });
}

QEBIResult conversion::run(VORNConverter& context, VORNOptions const& options) {
    auto run = std::make_shared<conversion>(context, options);
    if (!context.IsConverterUsingMultiThread()) {
        QEBIResult const bodies = run->translate_bodies(), result = together(bodies, run->translate_rest());
        run->release(0);
        run->keep_change();
        return result;
    }
    // Features change groups that the bodies are in, and want the repaired ones. So they wait for the last conversion,
    // which waits for all bodies and then does the features of every converter that still lives. An assembly translates
    // its parts in batches of their own: this conversion joins when its bodies are there, or theirs would end it.
    QEBIResult bodies;
    try {
        bodies = run->translate_bodies();
        join_batch(run);
    } catch (...) {                           // all of it is being given up
        absorb([&] { run->wait_as_last(); }); // the documents of the batch may go now
        run.reset();
        batch();
        throw;
    }
    if (!context.IsLastInstance()) return bodies;
    run.reset();
    return together(bodies, batch().translate_rest());
}

void conversion::join_batch(std::shared_ptr<conversion> const& run) {
    waiting.push_back(run); // first: it holds nobody, if there is no memory for the next
    run->context_.kept_.push_back(run);
}

// Nobody else will wait for the bodies that threads of the pool still repair.
void conversion::wait_as_last() {
    context_.SetLastInstanceFlag(true);
    wait_for_batch();
}

// In place of a last conversion that did not.
void conversion::end_batch() {
    batch left;
    absorb([&] {
        left.wait();
        if (std::uncaught_exceptions() == 0) left.translate_rest(); // else all of it is being given up
    });
}

void conversion::leave_batch(VORNConverter& context) {
    bool const neverRan = !context.source_.IsValid();
    if (neverRan && context.IsConverterUsingMultiThread() && context.IsLastInstance()) end_batch();
    if (context.kept_.empty()) return;
    absorb([&] {
        session const open(*context.kept_.back());
        context.kept_.back()->wait_as_last();
        for (auto const& run : context.kept_) run->keep_change();
    });
}

QEBIResult conversion::translate_bodies() {
    VORNRepTypes types;
    context_.GetRepresentations(types);
    QEBIResult result = VORN_S_NO_ENTITIES;
    for (VORNRepType const& type : order)
        if (comes_with_bodies(type) && types.contains(type)) result = together(result, translate(type));
    if (!waited_ && context_.IsConverterUsingMultiThread() && context_.IsLastInstance()) wait_for_batch();
    return result;
}

QEBIResult conversion::translate_rest() {
    VORNRepTypes types;
    context_.GetRepresentations(types);
    QEBIResult result = VORN_S_NO_ENTITIES;
    for (int i = 0; i < types.count(); ++i)
        if (!comes_with_bodies(types[i])) result = together(result, translate(types[i]));
    return result;
}

QEBIResult conversion::translate(VORNRepType const& type) {
    return answer_of([&]() -> QEBIResult {
        auto const make_exporter = exporter_for(source_, type);
        auto const make_importer = importer_for(target_, type);
        if (!make_exporter || !make_importer) return VORN_S_NO_ENTITIES;

        VORNExportRepresentation* const exporter = keep(make_exporter(source_));
        VORNImportRepresentation* const importer = exporter ? keep(make_importer(target_)) : nullptr;
        if (!importer) return VORN_E_FAIL;
        QEBIResult result = answer_of([&] { return transfer(*exporter, *importer); });
        result &= answer_of([&] {
            QEBIResult const finished = importer->DoPostProcess();
            if (type == VornBRep) waited_ = true;
            return finished;
        });
        return result &= exporter->DoPostProcess();
    });
}

QEBIResult conversion::transfer(VORNExportRepresentation& exporter, VORNImportRepresentation& importer) {
    prepare(exporter, importer);
    QEBIResult const prepared = exporter.DoPreProcess();
    if (!prepared.IsSuccess()) return prepared;
    QEBIResult const unit = importer.SetUnit(&exporter);
    QEBIResult imported = importer.DoImport(&exporter);
    if (!unit.IsSuccess()) imported = unit;
    VORNRepLinker* links = nullptr;
    if (source_->GetRepLinker(links, false).IsSuccess()) imported &= importer.DeclareLinks(&exporter, links);
    return prepared == VORN_S_OK || !imported.IsSuccess() ? imported : prepared;
}

void conversion::prepare(VORNExportRepresentation& exporter, VORNImportRepresentation& importer) {
    VORNOptions required;
    exporter.InitializeOptions();
    exporter.ProcessUserOptions();
    exporter.GetRequiredOptions(required);

    importer.InitializeOptions();
    importer.SetRequiredOptions(required); // first: what somebody asks for by name goes before it
    importer.ProcessUserOptions();
    auto const set = [&](VORNString const& name, VORNValue const& value) { importer.SetOption(name, value); };
    if (VORNTranslator const* translator = translator_of(source_)) for_each_option(translator->importerSettings, set);
    for_each_option(options_, set);
    importer.SetExporterOptions(&exporter);
    importer.ProcessOptions(&exporter);
}

// The last importer of bodies waits in its DoPostProcess for those that the whole batch has on other threads.
void conversion::wait_for_batch() {
    auto const make_importer = importer_for(target_, VornBRep);
    if (VORNImportRepresentation* importer = make_importer ? keep(make_importer(target_)) : nullptr) {
        importer->DoPostProcess();
    }
}

} // namespace framework_detail
