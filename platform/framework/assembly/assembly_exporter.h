#pragma once

#include <functional>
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

class VORNAssemblyComponentTransform {
public:
    VORNAssemblyComponentTransform(double const* twelve, double scale);
    void Get(double* twelve) const;                                  // [3*i + j] row i, column j; [9..11] translation; points are
                                                                     // rows, as in the kernel: the first three are where x goes
    void GetScale(double& scale) const;
};

class VORNAssemblyFeatureExporter {
public:
    virtual ~VORNAssemblyFeatureExporter() = default;
    virtual QEBIResult GetNumberOfFeatures(VORNIdentifier const& definition, int& n);
    virtual QEBIResult GetFeatureAt(VORNIdentifier const& definition, int i, VORNIdentifier& feature);
    virtual QEBIResult FillFeatureDocument(VORNIdentifier const& feature, VORNDocumentHandle& document);
    virtual QEBIResult GetNumberOfAffectedComponents(VORNIdentifier const& feature, int& n);
    virtual QEBIResult GetAffectedComponentAt(VORNIdentifier const& feature, int i, VORNIdentifier& component);
};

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
    virtual QEBIResult GetNumberOfParts(Id const& definition, int& n);
    virtual QEBIResult GetComponentName(Id const& component, VORNString& name);
    virtual QEBIResult GetDefinitionName(Id const& definition, VORNString& name);
    virtual QEBIResult GetPartName(Id const& definition, VORNString& name);            // as GetDefinitionName
    virtual QEBIResult GetComponentTransform(Id const& component, double* twelve, double& scale);
    virtual QEBIResult GetFeatureExporter(VORNAssemblyFeatureExporter*& exporter);     // 0 with null
    virtual QEBIResult CreateDefinitionEmptyDocument(Id const& definition, VORNConverter* context, VORNDocumentHandle& document);
    virtual QEBIResult FillDefinitionDocument(Id const& definition, VORNDocumentHandle document);
    virtual QEBIResult ReleaseDefinitionDocument(VORNDocumentHandle& document);        // empties the handle; an empty one is fine
};

class VORNListedAssemblyExporter : public VORNAssemblyExporter {     // an assembly kept in memory, for hosts and tests
public:
    using Fill = std::function<QEBIResult(VORNDocument&)>;
    explicit VORNListedAssemblyExporter(VORNDocument* document);
    Id   AddPart(VORNString const& name, VORNString const& documentType, Fill fill);
    Id   AddSubAssembly(VORNString const& name);
    Id   AddComponent(Id const& subAssembly, Id const& definition, VORNString const& name,
                      double const* twelve, double scale = 1.0);     // an empty first argument: root component
    Id   AddFeature(Id const& subAssembly, VORNString const& documentType, Fill fill, std::vector<Id> const& affected);
    void SetAttributeExporter(VORNAttributeExporter* exporter);      // borrowed
    // overrides every query above
};

#pragma GCC visibility pop
