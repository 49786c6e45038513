// An assembly that a host fills in as a list, and how importers are answered from it.

#include <algorithm>
#include <array>
#include <unordered_set>
#include <utility>

#include "platform/framework/assembly/assembly_exporter.h"

// A definition, a component or a feature; each uses the fields of its kind.
struct VORNListedAssemblyExporter::Record {
    Record(char const* className, VORNString const& name) : className(className), name(name) {}

    // A bare pointer, so the text must outlive the record; the Add... methods pass literals.
    char const* className;
    VORNString name;

    VORNString documentType; // of a part or feature
    Fill fill;

    bool isSubAssembly = false;
    // Not owned: records_ owns the records, and these lists give them their order, which is that
    // of the indices in the queries.
    std::vector<Record*> components, features;

    // Null if AddComponent got an identifier of nothing. GetComponentDefinition then fails, and
    // GetNumberOfParts passes over the component.
    Record* definition = nullptr; // of a component
    // Stays at twelve zeros when AddComponent gets no matrix; VORNAssemblyComponentTransform reads
    // these as the identity.
    std::array<double, 12> transform{};
    double scale = 1.0;

    std::vector<Id> affected; // by a feature
};

// Answers feature queries straight from the records of the assembly that owns it. It has no lists
// of its own, so a feature added later shows in the next query. It holds a plain reference and
// must not be used once the assembly is gone.
class VORNListedAssemblyExporter::Features : public VORNAssemblyFeatureExporter {
public:
    explicit Features(VORNListedAssemblyExporter& assembly) : assembly_(assembly) {}

    QEBIResult GetNumberOfFeatures(Id const& definition, int& n) override {
        Record const* const record = assembly_.Find(definition);
        if (!record) return VORN_E_INVALID_ARGUMENT;
        n = static_cast<int>(record->features.size());
        return VORN_S_OK;
    }

    QEBIResult GetFeatureAt(Id const& definition, int i, Id& feature) override {
        Record const* const record = assembly_.Find(definition);
        return record ? assembly_.At(record->features, i, feature) : VORN_E_INVALID_ARGUMENT;
    }

    // A feature is a record with a document type and a fill, like a part, so the path for
    // definitions serves it unchanged.
    QEBIResult FillFeatureDocument(Id const& feature, VORNDocumentHandle& document) override {
        return assembly_.FillDefinitionDocument(feature, document);
    }

    QEBIResult GetNumberOfAffectedComponents(Id const& feature, int& n) override {
        Record const* const record = assembly_.Find(feature);
        if (!record) return VORN_E_INVALID_ARGUMENT;
        n = static_cast<int>(record->affected.size());
        return VORN_S_OK;
    }

    QEBIResult GetAffectedComponentAt(Id const& feature, int i, Id& component) override {
        Record const* const record = assembly_.Find(feature);
        // At cannot serve here, since this list holds the host's finished identifiers and not
        // records.
        if (!record || i < 0 || i >= static_cast<int>(record->affected.size())) return VORN_E_INVALID_ARGUMENT;
        component = record->affected[static_cast<std::size_t>(i)];
        return VORN_S_OK;
    }

private:
    VORNListedAssemblyExporter& assembly_;
};

// Features only stores the reference and calls nothing through it, so it can have *this before
// construction has ended.
VORNListedAssemblyExporter::VORNListedAssemblyExporter(VORNDocument* document)
    : VORNAssemblyExporter(document), features_(std::make_unique<Features>(*this)) {}

// Defaulted here and not in the header, because the unique_ptr members need Record and Features to
// be complete types to delete them.
VORNListedAssemblyExporter::~VORNListedAssemblyExporter() = default;

// Each record is an allocation of its own, so records_ can grow without moving one. The references
// returned here, the pointers in the lists and the native pointers in identifiers rely on that;
// nothing is taken out of records_ while the exporter lives.
VORNListedAssemblyExporter::Record& VORNListedAssemblyExporter::Add(char const* className, VORNString const& name) {
    records_.push_back(std::make_unique<Record>(className, name));
    return *records_.back();
}

// Casts without a check, so only identifiers that Name made for this exporter may come in. Null
// means the root level to AddComponent and an invalid argument to the queries.
VORNListedAssemblyExporter::Record* VORNListedAssemblyExporter::Find(Id const& id) const {
    return static_cast<Record*>(id.GetNativeEntity());
}

// The identifier carries the record's address, so a wheel placed by two components answers with
// the same native pointer both times.
VORNIdentifier VORNListedAssemblyExporter::Name(Record& record) {
    return VORNIdentifier(&record, "", this, record.className, VORNIdentifierCastHandle());
}

// With three records, 2 is the last index that is answered; 3 and -1 are refused, and id stays as
// it was.
QEBIResult VORNListedAssemblyExporter::At(std::vector<Record*> const& records, int i, Id& id) {
    if (i < 0 || i >= static_cast<int>(records.size())) return VORN_E_INVALID_ARGUMENT;
    id = Name(*records[static_cast<std::size_t>(i)]);
    return VORN_S_OK;
}

VORNIdentifier VORNListedAssemblyExporter::AddPart(VORNString const& name, VORNString const& documentType, Fill fill) {
    Record& part = Add("Part", name);
    part.documentType = documentType;
    part.fill = std::move(fill);
    return Name(part);
}

VORNIdentifier VORNListedAssemblyExporter::AddSubAssembly(VORNString const& name) {
    Record& subAssembly = Add("SubAssembly", name);
    subAssembly.isSubAssembly = true;
    return Name(subAssembly);
}

// The definition has to be added first, since its identifier is needed here. The twelve numbers
// are copied, so the caller's array may go afterwards, and null is allowed.
VORNIdentifier VORNListedAssemblyExporter::AddComponent(Id const& subAssembly, Id const& definition,
                                                        VORNString const& name, double const* twelve, double scale) {
    Record& component = Add("Component", name);
    component.definition = Find(definition);
    if (twelve) std::copy_n(twelve, 12, component.transform.begin());
    component.scale = scale;
    Record* const parent = Find(subAssembly);
    (parent ? parent->components : roots_).push_back(&component);
    return Name(component);
}

// Features belong to the definition of a sub-assembly and not to one of its placements, so all its
// placements share them.
VORNIdentifier VORNListedAssemblyExporter::AddFeature(Id const& subAssembly, VORNString const& documentType, Fill fill,
                                                      std::vector<Id> const& affected) {
    Record& feature = Add("Feature", VORNString());
    feature.documentType = documentType;
    feature.fill = std::move(fill);
    feature.affected = affected;
    if (Record* const parent = Find(subAssembly)) parent->features.push_back(&feature);
    return Name(feature);
}

void VORNListedAssemblyExporter::SetAttributeExporter(VORNAttributeExporter* exporter) { attributes_ = exporter; }

QEBIResult VORNListedAssemblyExporter::GetAttributeExporter(VORNAttributeExporter*& exporter) {
    exporter = attributes_;
    return VORN_S_OK;
}

QEBIResult VORNListedAssemblyExporter::GetNumberOfRootComponents(int& n) {
    n = static_cast<int>(roots_.size());
    return VORN_S_OK;
}

QEBIResult VORNListedAssemblyExporter::GetRootComponentAt(int i, Id& component) { return At(roots_, i, component); }

QEBIResult VORNListedAssemblyExporter::GetNumberOfChildComponents(Id const& subAssemblyDefinition, int& n) {
    Record const* const record = Find(subAssemblyDefinition);
    if (!record) return VORN_E_INVALID_ARGUMENT;
    n = static_cast<int>(record->components.size());
    return VORN_S_OK;
}

QEBIResult VORNListedAssemblyExporter::GetChildComponentAt(Id const& subAssemblyDefinition, int i, Id& component) {
    Record const* const record = Find(subAssemblyDefinition);
    return record ? At(record->components, i, component) : VORN_E_INVALID_ARGUMENT;
}

QEBIResult VORNListedAssemblyExporter::GetComponentDefinition(Id const& component, Id& definition) {
    Record const* const record = Find(component);
    if (!record || !record->definition) return VORN_E_INVALID_ARGUMENT;
    definition = Name(*record->definition);
    return VORN_S_OK;
}

QEBIResult VORNListedAssemblyExporter::IsAssemblyDefinition(Id const& definition, bool& subAssembly) {
    Record const* const record = Find(definition);
    if (!record) return VORN_E_INVALID_ARGUMENT;
    subAssembly = record->isSubAssembly;
    return VORN_S_OK;
}

// Each part counts once, for it is translated once. So the walk ends in an assembly that contains itself, too.
QEBIResult VORNListedAssemblyExporter::GetNumberOfParts(Id const& definition, int& n) {
    Record const* const top = Find(definition);
    if (!top) return VORN_E_INVALID_ARGUMENT;
    n = 0;
    // The top counts as seen from the start, or a component that places it again would have it
    // walked twice.
    std::unordered_set<Record const*> seen{top};
    std::vector<Record const*> open{top};
    // Say a car places one axle definition twice, and the axle places one wheel twice. The walk
    // takes the car, then the axle once, then the wheel once, and only the wheel is no
    // sub-assembly: n is 1. Asked about the wheel itself, it also answers 1.
    while (!open.empty()) {
        Record const* const record = open.back();
        open.pop_back();
        if (!record->isSubAssembly) ++n;
        for (Record const* component : record->components)
            if (component->definition && seen.insert(component->definition).second)
                open.push_back(component->definition);
    }
    return VORN_S_OK;
}

QEBIResult VORNListedAssemblyExporter::GetComponentName(Id const& component, VORNString& name) {
    return GetDefinitionName(component, name);
}

QEBIResult VORNListedAssemblyExporter::GetDefinitionName(Id const& definition, VORNString& name) {
    Record const* const record = Find(definition);
    if (!record) return VORN_E_INVALID_ARGUMENT;
    name = record->name;
    return VORN_S_OK;
}

// Gives the stored numbers as they are, twelve zeros included; turning those into the identity is
// left to VORNAssemblyComponentTransform. The target needs room for twelve.
QEBIResult VORNListedAssemblyExporter::GetComponentTransform(Id const& component, double* twelve, double& scale) {
    Record const* const record = Find(component);
    if (!record) return VORN_E_INVALID_ARGUMENT;
    std::ranges::copy(record->transform, twelve);
    scale = record->scale;
    return VORN_S_OK;
}

QEBIResult VORNListedAssemblyExporter::GetFeatureExporter(VORNAssemblyFeatureExporter*& exporter) {
    exporter = features_.get();
    return VORN_S_OK;
}

QEBIResult VORNListedAssemblyExporter::CreateDefinitionEmptyDocument(Id const& definition, VORNConverter* context,
                                                                     VORNDocumentHandle& document) {
    Record const* const record = Find(definition);
    if (!record) return VORN_E_INVALID_ARGUMENT;
    // The exporter's own factory stands in only when there is no context. A context whose factory
    // is not valid ends in VORN_E_ERROR, without a second try.
    VORNDocumentFactoryHandle const factory = context ? context->GetDocumentFactory() : GetDocumentFactory();
    VORNDocument* made = nullptr;
    if (!factory.IsValid() || !factory->CreateDocument(record->documentType, context, made).IsSuccess()) {
        return VORN_E_ERROR;
    }
    // Written only after the factory has succeeded, so a failed call leaves the caller's handle as
    // it was.
    document = VORNDocumentHandle(made);
    VORNUnit unit{};
    if (GetDocument() && GetDocument()->GetUnit(unit).IsSuccess()) made->SetUnit(unit);
    return VORN_S_OK;
}

QEBIResult VORNListedAssemblyExporter::FillDefinitionDocument(Id const& definition, VORNDocumentHandle document) {
    Record const* const record = Find(definition);
    if (!record || !document.IsValid()) return VORN_E_INVALID_ARGUMENT;
    // A record without a fill is no failure: its document stays as it was made. Otherwise the
    // host's own result goes back unchanged.
    return record->fill ? record->fill(*document.operator->()) : VORN_S_OK;
}
