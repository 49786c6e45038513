/*
 * Lets a test describe an assembly in a few lines, convert it into a kernel document and look at
 * what arrived. ScriptedAssembly owns a source document whose exporter, ToldAssembly, answers the
 * converter's queries from the parts and components it was told. Assembled runs the conversion in
 * its constructor and keeps the target document and the result. That works only while
 * AssemblyTranslators has the source and target formats registered, which AssembliesTest sees to
 * for each test. The Place functions work out expected positions without using the kernel's own
 * transformations.
 */
#pragma once

#include <gtest/gtest.h>

#include <array>
#include <functional>
#include <initializer_list>
#include <utility>
#include <vector>

#include "assembly/VORNFlatTolmAssemblyImporter.h"
#include "attributes/VORNTolmDocFeatureExporter.h"
#include "attributes/VORNTolmDocFeatureImporter.h"
#include "body_import/VORNTolmBRepImporter.h"
#include "body_export/VORNTolmBRepExporter.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/assembly/assembly_exporter.h"
#include "platform/framework/documents/converter.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"

// Where something stands: a row each for what becomes of x, y and z, then the translation. Plain arithmetic, to compare with.
using Place = std::array<double, 12>;
inline constexpr Place unmoved{1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};
inline Place movedBy(double x, double y, double z) { return {1, 0, 0, 0, 1, 0, 0, 0, 1, x, y, z}; }
inline QEBposition put(QEBposition const& point, Place const& at)
{
    // Coordinate j gathers column j of the three rows and adds the translation. With movedBy(5, 0,
    // 0) the point (1, 2, 3) gives 1 * 1 + 2 * 0 + 3 * 0 + 5 = 6 for x and keeps y and z.
    auto const part = [&](std::size_t j) { return point.x * at[j] + point.y * at[3 + j] + point.z * at[6 + j] + at[9 + j]; };
    return {part(0), part(1), part(2)};
}
inline Place operator*(Place const& inner, Place const& outer)        // first the one, then the other
{
    Place both{};
    for (std::size_t row = 0; row < 4; ++row)
        for (std::size_t j = 0; j < 3; ++j) {
            // Only the last row, the translation, takes on the outer translation; the other three
            // are directions, which moving doesn't change. For movedBy(1, 0, 0) * movedBy(2, 0, 0)
            // the x entry starts at 2 and gains 1 * 1, which makes 3.
            both[3 * row + j] = row == 3 ? outer[9 + j] : 0;
            for (std::size_t k = 0; k < 3; ++k) both[3 * row + j] += inner[3 * row + k] * outer[3 * k + j];
        }
    return both;
}

// An assembly of a foreign format, told a line a component:
//
//     ScriptedAssembly source;
//     auto const wheel = source->part("wheel", [] { return list_of({make_cube()}); });
//     auto const axle  = source->AddSubAssembly("axle");
//     source->place(axle, wheel, "left", movedBy(-5, 0, 0));
//     source->place({}, axle, "front");
//     Assembled const target(source);
//
// Its parts are kernel bodies, but a stranger's: they are built anew. Before each query it calls beforeEach, which may
// throw; a failure is the answer.
class ToldAssembly : public VORNListedAssemblyExporter {
public:
    using Make = std::function<ENTITY_LIST()>;
    using VORNListedAssemblyExporter::VORNListedAssemblyExporter;

    // Lets everything through until a test replaces it. A result that isn't a success is handed to
    // the converter in place of the real answer.
    std::function<QEBIResult()> beforeEach = [] { return VORN_S_OK; };
    std::function<void()> afterRelease = [] {};                // of a part's or cut feature's document; may throw
    // Goes up whenever a function made by filling runs. Since cut uses filling too, the documents
    // of cut features are counted along with the parts.
    int translations = 0;                                      // of parts

    // Nothing is built yet: make runs when the converter has the part's document filled, and again
    // for each further filling. Whatever it captures by reference must live until then.
    Id part(char const* name, Make const& make) { return AddPart(name, "ELSEWHERE", filling(make)); }
    // Puts a definition under a sub-assembly; the tests pass an empty parent for what stands at
    // the top. One definition may be placed any number of times, and the scale travels apart from
    // the twelve numbers.
    Id place(Id const& parent, Id const& definition, char const* name, Place const& at = unmoved, double scale = 1.0)
    {
        return AddComponent(parent, definition, name, at.data(), scale);
    }
    // The bodies of make are the tool, read through a document of their own just like a part;
    // affected lists what the cut is meant for.
    Id cut(Id const& subAssembly, Make const& make, std::vector<Id> const& affected)
    {
        return AddFeature(subAssembly, "ELSEWHERE", filling(make), affected);
    }

    // This and the following queries wrap the base class's answer in told. When beforeEach fails
    // or throws, the base isn't asked and the output argument stays as the caller left it.
    QEBIResult GetNumberOfRootComponents(int& n) override { return told([&] { return Base::GetNumberOfRootComponents(n); }); }
    QEBIResult GetRootComponentAt(int i, Id& id) override { return told([&] { return Base::GetRootComponentAt(i, id); }); }
    QEBIResult GetNumberOfChildComponents(Id const& of, int& n) override
    {
        return told([&] { return Base::GetNumberOfChildComponents(of, n); });
    }
    QEBIResult GetChildComponentAt(Id const& of, int i, Id& id) override
    {
        return told([&] { return Base::GetChildComponentAt(of, i, id); });
    }
    QEBIResult GetComponentDefinition(Id const& of, Id& id) override
    {
        return told([&] { return Base::GetComponentDefinition(of, id); });
    }
    QEBIResult IsAssemblyDefinition(Id const& id, bool& flag) override
    {
        return told([&] { return Base::IsAssemblyDefinition(id, flag); });
    }
    QEBIResult GetNumberOfParts(Id const& of, int& n) override { return told([&] { return Base::GetNumberOfParts(of, n); }); }
    QEBIResult GetComponentName(Id const& of, VORNString& name) override
    {
        return told([&] { return Base::GetComponentName(of, name); });
    }
    QEBIResult GetDefinitionName(Id const& of, VORNString& name) override
    {
        return told([&] { return Base::GetDefinitionName(of, name); });
    }
    QEBIResult GetComponentTransform(Id const& of, double* twelve, double& scale) override
    {
        return told([&] { return Base::GetComponentTransform(of, twelve, scale); });
    }
    QEBIResult GetFeatureExporter(VORNAssemblyFeatureExporter*& exporter) override
    {
        return told([&] { return Base::GetFeatureExporter(exporter); });
    }
    QEBIResult GetAttributeExporter(VORNAttributeExporter*& exporter) override
    {
        return told([&] { return Base::GetAttributeExporter(exporter); });
    }
    QEBIResult CreateDefinitionEmptyDocument(Id const& id, VORNConverter* context, VORNDocumentHandle& document) override
    {
        return told([&] { return Base::CreateDefinitionEmptyDocument(id, context, document); });
    }
    QEBIResult FillDefinitionDocument(Id const& id, VORNDocumentHandle document) override
    {
        return told([&] { return Base::FillDefinitionDocument(id, document); });
    }
    QEBIResult ReleaseDefinitionDocument(VORNDocumentHandle& document) override
    {
        // Releasing doesn't ask beforeEach, so documents are given back even while queries fail.
        // The base releases first; if afterRelease throws, the document is already gone and only
        // the result is lost.
        QEBIResult const result = Base::ReleaseDefinitionDocument(document);
        afterRelease();
        return result;
    }

private:
    using Base = VORNListedAssemblyExporter;
    // An exception from beforeEach isn't caught here but passes on to whoever asked.
    template <class Tell> QEBIResult told(Tell const& tell)
    {
        QEBIResult const first = beforeEach();
        return first.IsSuccess() ? tell() : first;
    }
    Fill filling(Make const& make)
    {
        // Keeps its own copy of make, but only a pointer to this exporter, so it must not be
        // called once the exporter is gone.
        return [this, make](VORNDocument& document) {
            // Counted before make runs, so an attempt that throws is counted as well.
            ++translations;
            ENTITY_LIST entities = make();
            // The unchecked cast holds because AssemblyTranslators has documents of type ELSEWHERE
            // made as VORNTolmDocument. Under a translator that makes another class it would be
            // undefined behaviour.
            return static_cast<VORNTolmDocument&>(document).AppendNativeEntityList(&entities);  // deletes them when it goes
        };
    }
};

struct ScriptedAssembly {
    // The exporter is built on the document, so the document has to be initialized first; the
    // order of the members below ensures that.
    explicit ScriptedAssembly(VORNUnit unit = VORNUnitMillimetre) : document(new VORNDocument), told(new ToldAssembly(document))
    {
        document->SetUnit(unit);
        document->SetExportRep(told);
    }
    // Makes source->part(...) and source->place(...) reach the exporter directly.
    ToldAssembly* operator->() const { return told; }

    // Must stay declared ahead of told, whose initializer uses it.
    VORNDocumentHandle document;
    ToldAssembly*      told;                                   // the document's
};

// A kernel document and what came into it by a whole conversion. The options are the user's.
struct Assembled {
    using Options = std::initializer_list<std::pair<char const*, VORNValue>>;
    using Target  = VORNHandleOf<VORNTolmDocument>;

    // What is in present lies in the target before anything is imported.
    explicit Assembled(ScriptedAssembly const& source, Options options = {}, bool onThreads = false, ENTITY_LIST const& present = {})
        : Assembled(new VORNTolmDocument(present), source, options, onThreads) {}
    // Takes a target that exists already, so a test can convert into the same document more than
    // once.
    Assembled(Target const& target, ScriptedAssembly const& source, Options options, bool onThreads) : document(target)
    {
        // The target's unit is fixed, which leaves the unit of the source to decide how lengths
        // are scaled.
        document->SetUnit(VORNUnitMillimetre);
        VORNConverter context;
        context.EnableUMBMultiThread(onThreads);
        for (auto const& [name, value] : options) context.UserOptions().AddOption(name, value);
        // The result is only stored, so that tests can also look at conversions that fail.
        result = QEBIConverter(&context).Convert(QEBIDocument(source.document), QEBIDocument(VORNDocumentHandle(document)));
    }

    // Hands out a copy of the document's list, which callers can go through without holding on to
    // the document's own.
    ENTITY_LIST entities() const
    {
        ENTITY_LIST* list = nullptr;
        document->GetNativeEntityList(list);
        return *list;
    }
    std::vector<BODY*> bodies() const
    {
        std::vector<BODY*> found;
        for (ENTITY* const entity : entities())
            if (is_BODY(entity)) found.push_back(static_cast<BODY*>(entity));
        return found;
    }

    Target     document;
    QEBIResult result;
};

// All translators that an assembly wants.
struct AssemblyTranslators {
    AssemblyTranslators()
    {
        using Out = VORNExportRepresentation;
        using In  = VORNImportRepresentation;
        // Translators are registered globally. Clearing first keeps those of an earlier test out
        // of this one.
        VORNTranslators::Clear();
        // Two formats are set up: tolm gets the importers and serves as target, elsewhere gets the
        // exporters and serves as source.
        VORNTranslator tolm = vornTolmTranslator(), elsewhere;
        elsewhere.name         = "Elsewhere";
        elsewhere.documentType = "ELSEWHERE";
        elsewhere.newDocument  = [](VORNConverter*) {
            auto* const document = new VORNTolmDocument;
            // Source and target documents are of the same class, so the name is what ties this one
            // to the Elsewhere translator.
            document->SetTranslatorName("Elsewhere");
            return document;
        };
        elsewhere.exporters["BRep"]            = vornFactory<Out>(&VORNCreateTolmBRepExporter);
        elsewhere.exporters["DocumentFeature"] = vornFactory<Out>(&VORNCreateTolmDocFeatureExporter);
        tolm.importers["BRep"]                 = vornFactory<In>(&VORNCreateTolmBRepImporter);
        tolm.importers["DocumentFeature"]      = vornFactory<In>(&VORNCreateTolmDocFeatureImporter);
        tolm.importers["Assembly"]             = vornFactory<In>(&VORNCreateTolmAssemblyImporter);
        VORNTranslators::Register(tolm);
        VORNTranslators::Register(elsewhere);
    }
    ~AssemblyTranslators() { VORNTranslators::Clear(); }
};

// The member is built anew for each test after the default options are set up, and it clears the
// translators again before they are torn down.
class AssembliesTest : public DefaultOptionsTest {
    AssemblyTranslators const translators;
};
