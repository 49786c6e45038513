#pragma once

#include <functional>
#include <map>
#include <string>

#include "platform/framework/base/result.h"
#include "platform/framework/base/text.h"
#include "platform/framework/base/options.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/representation.h"

#pragma GCC visibility push(default)

class VORNAssemblyImporter;

class VORNConverter {                                                // one conversion, and its context
public:
    VORNConverter();
    ~VORNConverter();                                                // its documents, and those its factory made, then answer no context
    VORNConverter(VORNConverter const&) = delete;
    VORNConverter& operator=(VORNConverter const&) = delete;

    void Begin(VORNDocument* source, VORNDocument* target);          // becomes the context of both and keeps both alive;
                                                                     // makes the link table; sets the sending system's unit
    void End();                                                      // stops gathering links; the unit from before Begin counts again
    VORNOptions& UserOptions();
    QEBIResult GetScaleFactor(double& scale) const;                  // source lengths into target lengths
    VORNDocument* GetInputDocument() const;                          // the source
    VORNAssemblyImporter* GetAssemblyContext() const;                // null outside an assembly
    VORNDocumentFactoryHandle GetDocumentFactory() const;
    void GetRepresentations(VORNRepTypes& types) const;              void SetRepresentations(VORNRepTypes const& types);
    bool IsUMBMultiThreadEnabled() const;                            void EnableUMBMultiThread(bool enable);
    bool IsConverterUsingMultiThread() const;                        void SetMultiThreadFlag(bool uses);
    bool IsLastInstance() const;                                     void SetLastInstanceFlag(bool last);
};

class QEBIDocument {                                                 // wrapper round one document
public:
    QEBIDocument() = default;
    explicit QEBIDocument(VORNDocumentHandle document);
    virtual ~QEBIDocument() = default;
    VORNDocument* GetDocument() const;
    void DetachDocument(VORNDocumentHandle& document);               // hands it out and is empty afterwards
};

using QEBIOptionName = VORNString;
using QEBIValue = VORNValue;
class QEBIOptions : public VORNOptions {
public:
    QEBIResult Add(QEBIOptionName const& name, QEBIValue const& value) { return AddOption(name, value); }
};

class QEBIConverter {
public:
    explicit QEBIConverter(VORNConverter* context);                  // not owned
    void AppendOptions(QEBIOptions const& options);
    QEBIResult Convert(QEBIDocument const& source, QEBIDocument const& target);
};

struct VORNTranslator {                                              // how a format takes part
    std::string name;                                                // what GetXType answers
    std::string documentType;                                        // what CreateDocument is asked for; may be empty
    std::function<VORNDocument*(VORNConverter*)> newDocument;
    std::map<std::string, std::function<VORNExportRepresentation*(VORNDocument*)>> exporters;   // by type name
    std::map<std::string, std::function<VORNImportRepresentation*(VORNDocument*)>> importers;
    VORNOptions importerSettings;                                    // set on the target's importer when this is the source
};
class VORNTranslators {
public:
    static void Register(VORNTranslator translator);                 // replaces one of the same name
    static VORNTranslator const* Find(char const* name);
    static VORNTranslator const* FindByDocumentType(VORNString const& type);
    static void Clear();
};

// turns an exported factory into a registry entry; Out is whatever the factory's out-pointer points to
template <class Base, class Code, class Out>
std::function<Base*(VORNDocument*)> vornFactory(Code (*create)(VORNDocument*, Out**)) {
    return [create](VORNDocument* document) {
        Out* made = nullptr;
        create(document, &made);
        return static_cast<Base*>(made);
    };
}

#pragma GCC visibility pop
