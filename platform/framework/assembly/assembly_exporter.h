#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/framework/base/result.h"
#include "platform/framework/base/text.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/document.h"
#include "platform/framework/documents/representation.h"
#include "platform/framework/documents/attribute_exporter.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/converter.h"

#pragma GCC visibility push(default)

// Where a component stands in its parent, in source units.
//
// Twelve numbers: [3*i + j] is row i, column j; [9..11] the translation. Points are rows, as in the kernel: the first
// three are where x goes. Everything comes back as it was given, a scale inside the matrix too, but for twelve zeros,
// which nobody filled: they read as the identity, or a failed query would crush bodies to a point.
class VORNAssemblyComponentTransform {
public:
    VORNAssemblyComponentTransform(double const* twelve, double scale);
    void Get(double* twelve) const;
    void GetScale(double& scale) const;
private:
    double twelve_[12], scale_;
};

class VORNAssemblyFeatureExporter {                                  // cut features of sub-assemblies
public:
    virtual ~VORNAssemblyFeatureExporter() = default;
    virtual QEBIResult GetNumberOfFeatures(VORNIdentifier const& definition, int& n);
    virtual QEBIResult GetFeatureAt(VORNIdentifier const& definition, int i, VORNIdentifier& feature);
    virtual QEBIResult FillFeatureDocument(VORNIdentifier const& feature, VORNDocumentHandle& document);
    virtual QEBIResult GetNumberOfAffectedComponents(VORNIdentifier const& feature, int& n);
    virtual QEBIResult GetAffectedComponentAt(VORNIdentifier const& feature, int i, VORNIdentifier& component);
};

// An assembly: components, each of which places a definition, a part or a sub-assembly, in its parent.
//
// An import calls a body after its component and that one's definition, "left#wheel", and puts the name that it had behind:
// "left#wheel;rim", or "front#axle|left#wheel;rim" in a sub-assembly. The first root component has its own name alone.
//
// Its warnings about a part stand between that one's VORNStartTranslationTaskEvent, which has the name, and the end of that.
// Only repairs on other threads may tell theirs later.
//
// What readers miss easily:
//
//     names      Only its name tells which component a body stands for, and one without a name gives none, also not its
//                definition's. Where a format has no names, GetComponentName answers a running number.
//     colours    GetColor is asked of components, never of definitions. The outermost one's wins.
//     units      SetUnit tells the unit of a document's lengths: the assembly's of its placements, a part's of its shape. The
//                scale of a placement makes parts larger or smaller, and is no unit.
//     formats    A part's document needs the name of its translator (SetTranslatorName), or nobody knows which repairs its
//                format gets. The document factory gives it.
class VORNAssemblyExporter : public VORNExportRepresentation {
public:
    using Id = VORNIdentifier;
    explicit VORNAssemblyExporter(VORNDocument* document);
    VORNRepType const& GetType() const override;                     // VornAssembly
    virtual QEBIResult GetNumberOfRootComponents(int& n);            virtual QEBIResult GetRootComponentAt(int i, Id& component);
    virtual QEBIResult GetNumberOfChildComponents(Id const& subAssemblyDefinition, int& n);
    virtual QEBIResult GetChildComponentAt(Id const& subAssemblyDefinition, int i, Id& component);
    virtual QEBIResult GetComponentDefinition(Id const& component, Id& definition);
    virtual QEBIResult IsAssemblyDefinition(Id const& definition, bool& subAssembly);
    virtual QEBIResult GetNumberOfParts(Id const& definition, int& n);                 // for progress alone
    virtual QEBIResult GetComponentName(Id const& component, VORNString& name);
    virtual QEBIResult GetDefinitionName(Id const& definition, VORNString& name);
    virtual QEBIResult GetPartName(Id const& definition, VORNString& name);            // as GetDefinitionName
    virtual QEBIResult GetComponentTransform(Id const& component, double* twelve, double& scale);
    virtual QEBIResult GetFeatureExporter(VORNAssemblyFeatureExporter*& exporter);     // 0 with null
    // The document of one definition: made empty (also for a feature), filled, translated, released.
    virtual QEBIResult CreateDefinitionEmptyDocument(Id const& definition, VORNConverter* context, VORNDocumentHandle& document);
    virtual QEBIResult FillDefinitionDocument(Id const& definition, VORNDocumentHandle document);
    virtual QEBIResult ReleaseDefinitionDocument(VORNDocumentHandle& document);        // empties the handle; an empty one is fine
};

// An assembly kept in memory, for hosts and tests.
//
//     auto* assembly = new VORNListedAssemblyExporter(document);
//     auto wheel = assembly->AddPart("wheel", "TOLM", [](VORNDocument& part) { return load(part); });
//     auto axle  = assembly->AddSubAssembly("axle");
//     assembly->AddComponent(axle, wheel, "left", left);
//     assembly->AddComponent({}, axle, "front", front);
//     document->SetExportRep(assembly);
//
// A part's document is made through the context's factory, in the assembly's unit, which the Fill may change. A part of a
// foreign format gets its reader there (SetExportRep), or from its translator.
class VORNListedAssemblyExporter : public VORNAssemblyExporter {
public:
    using Fill = std::function<QEBIResult(VORNDocument&)>;
    explicit VORNListedAssemblyExporter(VORNDocument* document);
    ~VORNListedAssemblyExporter() override;
    Id   AddPart(VORNString const& name, VORNString const& documentType, Fill fill);
    Id   AddSubAssembly(VORNString const& name);
    Id   AddComponent(Id const& subAssembly, Id const& definition, VORNString const& name,
                      double const* twelve, double scale = 1.0);     // an empty first argument: root component
    Id   AddFeature(Id const& subAssembly, VORNString const& documentType, Fill fill, std::vector<Id> const& affected);
    void SetAttributeExporter(VORNAttributeExporter* exporter);      // borrowed; asked by what AddComponent answered

    QEBIResult GetAttributeExporter(VORNAttributeExporter*& exporter) override;
    QEBIResult GetNumberOfRootComponents(int& n) override;
    QEBIResult GetRootComponentAt(int i, Id& component) override;
    QEBIResult GetNumberOfChildComponents(Id const& subAssemblyDefinition, int& n) override;
    QEBIResult GetChildComponentAt(Id const& subAssemblyDefinition, int i, Id& component) override;
    QEBIResult GetComponentDefinition(Id const& component, Id& definition) override;
    QEBIResult IsAssemblyDefinition(Id const& definition, bool& subAssembly) override;
    QEBIResult GetNumberOfParts(Id const& definition, int& n) override;
    QEBIResult GetComponentName(Id const& component, VORNString& name) override;
    QEBIResult GetDefinitionName(Id const& definition, VORNString& name) override;
    QEBIResult GetComponentTransform(Id const& component, double* twelve, double& scale) override;
    QEBIResult GetFeatureExporter(VORNAssemblyFeatureExporter*& exporter) override;
    QEBIResult CreateDefinitionEmptyDocument(Id const& definition, VORNConverter* context, VORNDocumentHandle& document) override;
    QEBIResult FillDefinitionDocument(Id const& definition, VORNDocumentHandle document) override;

private:
    struct Record;
    class  Features;
    Record&    Add(char const* className, VORNString const& name);
    Record*    Find(Id const& id) const;                             // null for an identifier of nothing
    Id         Name(Record& record);
    QEBIResult At(std::vector<Record*> const& records, int i, Id& id);

    std::vector<std::unique_ptr<Record>> records_;                   // a record's address is its native pointer
    std::vector<Record*>                 roots_;
    std::unique_ptr<Features>            features_;
    VORNAttributeExporter*               attributes_ = nullptr;
};

#pragma GCC visibility pop
