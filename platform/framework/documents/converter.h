#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/framework/base/result.h"
#include "platform/framework/base/text.h"
#include "platform/framework/base/options.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/representation.h"

#pragma GCC visibility push(default)

class VORNAssemblyImporter;
namespace framework_detail { class conversion; class option_scope; class option_set; }

// The context of a conversion: its documents, its options, how it runs.
//
// Documents ask it through GetTranslationContext(). QEBIConverter opens and closes it; a host that makes the calls of a
// conversion itself writes Begin before them and End after them. In between, internal options that the thread sets are the
// conversion's own, as the sending system's unit is: others at work don't see them, and after End nobody does. When the
// converter goes, its documents and those that its factory made answer no context any more.
class VORNConverter {
public:
    VORNConverter();
    ~VORNConverter();
    VORNConverter(VORNConverter const&) = delete;
    VORNConverter& operator=(VORNConverter const&) = delete;

    void Begin(VORNDocument* source, VORNDocument* target);          // becomes the context of both and keeps both alive;
                                                                     // makes the link table; sets the sending system's unit
    void End();                                                      // stops gathering links
    VORNOptions& UserOptions();
    QEBIResult GetScaleFactor(double& scale) const;                  // source lengths into target lengths; 1.0 without units
    VORNDocument* GetInputDocument() const;                          // the source
    VORNAssemblyImporter* GetAssemblyContext() const;                void SetAssemblyContext(VORNAssemblyImporter* importer);
    VORNDocumentFactoryHandle GetDocumentFactory() const;            void SetDocumentFactory(VORNDocumentFactoryHandle const& factory);
    // what was set, or the types for which this conversion has both sides
    void GetRepresentations(VORNRepTypes& types) const;              void SetRepresentations(VORNRepTypes const& types);
    // A batch: several converters that one thread runs in turn. Their bodies are repaired on threads of the pool, until the
    // last one has waited for all.
    // A last one that goes without having converted anything still ends its batch.
    bool IsUMBMultiThreadEnabled() const;                            void EnableUMBMultiThread(bool enable);
    bool IsConverterUsingMultiThread() const;                        void SetMultiThreadFlag(bool uses);
    bool IsLastInstance() const;                                     void SetLastInstanceFlag(bool last);

private:
    friend class VORNDocument;
    friend class framework_detail::conversion;
    void Open(bool again);

    VORNDocumentHandle        source_, target_;
    VORNOptions               userOptions_;
    VORNRepTypes              representations_;
    VORNDocumentFactoryHandle factory_;
    VORNAssemblyImporter*     assemblyContext_ = nullptr;            // null outside an assembly
    bool                      enabledMultiThread_ = false, usesMultiThread_ = false, lastInstance_ = false;
    std::shared_ptr<framework_detail::option_set>   options_;        // of the last conversion
    std::unique_ptr<framework_detail::option_scope> scope_;          // while open
    std::shared_ptr<VORNConverter> self_;                            // what documents refer to; it owns nothing
    std::vector<std::shared_ptr<framework_detail::conversion>> kept_;          // of a batch, whose bodies still need them
};

class QEBIDocument {                                                 // wrapper round one document
public:
    QEBIDocument() = default;
    explicit QEBIDocument(VORNDocumentHandle document);
    virtual ~QEBIDocument() = default;
    VORNDocument* GetDocument() const;
    void DetachDocument(VORNDocumentHandle& document);               // hands it out and is empty afterwards
private:
    VORNDocumentHandle document_;
};

using QEBIOptionName = VORNString;
using QEBIValue = VORNValue;
class QEBIOptions : public VORNOptions {
public:
    QEBIResult Add(QEBIOptionName const& name, QEBIValue const& value) { return AddOption(name, value); }
};

// Runs a whole conversion from what the registry below offers.
//
//     VORNConverter context;
//     context.UserOptions().AddOption("Healing", true);
//     QEBIResult result = QEBIConverter(&context).Convert(QEBIDocument(source), QEBIDocument(target));
//
// Assembly, bodies and document features follow in this order, for features look up what the import of bodies linked.
// What a format's code throws is a failure of its type; cancellation and a lack of memory pass through
// (VORNStopException) once everything is released. What the conversion brought, or all of its batch, is gone then.
//
// The result says whether something arrived, not whether all did. What was left out or stays faulty, and what a format's
// code threw, is told in words: listen for VORNWarningEvent (base/events.h).
//
//     VORN_S_OK             something was translated
//     VORN_S_PARTIAL        parts of an assembly are missing
//     VORN_S_NO_ENTITIES    the source has nothing that the target takes
//     VORN_E_ERROR          also: a document names a translator that nobody has registered
//     any other failure     the first one. What other types brought is in the target all the same
//
// The kernel keeps all that a conversion deletes, a multiple of the model, until its history is pruned. So hosts that go on
// converting prune after each conversion, once its converter, documents and representations are gone: on the thread that
// ran it, before that ends.
//
//     get_default_stream(true)->prune();                           // platform/kernel/runtime/history.h
class QEBIConverter {
public:
    explicit QEBIConverter(VORNConverter* context);                  // not owned
    void AppendOptions(QEBIOptions const& options);                  // internal options, for this conversion only
    QEBIResult Convert(QEBIDocument const& source, QEBIDocument const& target);
private:
    VORNConverter* context_;
    VORNOptions    options_;
};

// How a format takes part.
//
// What is done for one format alone has to be asked for, by names that are spelt exactly so. The source's translator asks
// for repairs, in importerSettings. With Healing on they take place:
//
//     HealBodyPostProcess|Step         what bodies from there need. Likewise ProE, Lorn, Pell, Ug, Vda, Ps, Iges, Ideas,
//                                      Inventor and JT. An unknown name gets a warning, and bodies get the standard repair
//     CheckAndFixReverseBody           solids that are inside out as a whole are turned
//
// The target's importer asks for preparations, of the source's exporter, in SetExporterOptions:
//
//     PreprocessBodyPreProcess|Step    likewise Iges, Pell and Generic; and Lorn, Vda and Ideas, which get B-splines
//     SplitPeriodicPreProcess          closed faces and edges leave in pieces; to Pell with SplitBody, to Generic never
//     UnstitchNMEdge                   solids that share an edge leave one by one, as they always do to Generic. Else they
//                                      leave as one body
struct VORNTranslator {
    std::string name{};                                              // what GetXType answers
    std::string documentType{};                                      // what CreateDocument is asked for; may be empty
    std::function<VORNDocument*(VORNConverter*)> newDocument{};
    std::map<std::string, std::function<VORNExportRepresentation*(VORNDocument*)>> exporters{};     // by type name
    std::map<std::string, std::function<VORNImportRepresentation*(VORNDocument*)>> importers{};
    VORNOptions importerSettings{};                                  // set on importers that read it
};
class VORNTranslators {                                              // the registry; hosts fill it before they convert
public:
    static void Register(VORNTranslator translator);                 // replaces one of the same name
    static VORNTranslator const* Find(char const* name);
    static VORNTranslator const* FindByDocumentType(VORNString const& type);
    static void Clear();
};

// Turns an exported factory into a registry entry. Out is whatever the factory's out-pointer points to; behind a void**
// it must be the address of the representation base.
template <class Base, class Code, class Out>
std::function<Base*(VORNDocument*)> vornFactory(Code (*create)(VORNDocument*, Out**)) {
    return [create](VORNDocument* document) {
        Out* made = nullptr;
        create(document, &made);
        return static_cast<Base*>(made);
    };
}

#pragma GCC visibility pop
