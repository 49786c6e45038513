// A host that knows the library by nothing but its file and the name of one function.
//
//     export_bodies LIBRARY
//
// It puts a body of each kind into a document, has the library make an exporter for it and reads the bodies through the
// framework's interface, down to the vertices and back, as any format's importer would. It prints what it learns, and
// fails when answers are missing or contradict each other.
#include <dlfcn.h>

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <iostream>
#include <map>
#include <numeric>
#include <set>
#include <sstream>
#include <string>

#include "platform/connector/tolm_document.h"
#include "platform/framework/documents/attribute_exporter.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/kinds.h"
#include "tests/support/brep_reader.h"
#include "tests/support/sample_bodies.h"

namespace {

using Exporter = VORNBRepExporter;
using Id = VORNIdentifier;

// Starts at zero and stands in for a plain array: through the conversion to double* the
// framework's calls write their three numbers straight into it.
struct Point {
    double xyz[3] = {};
    operator double*() { return xyz; }
};

std::ostream& operator<<(std::ostream& out, Point const& point) {
    auto const plain = [](double x) { return std::abs(x) < 1e-9 ? 0.0 : x; }; // neither -0 nor 6e-17
    return out << '(' << plain(point.xyz[0]) << ", " << plain(point.xyz[1]) << ", " << plain(point.xyz[2]) << ')';
}

// Measures the straight distance, not axis by axis. Points that differ by 0.0006 in x and in y are
// 0.00085 apart and pass; with 0.0008 in both it is 0.00113, and they don't.
bool areClose(Point const& a, Point const& b) {
    constexpr double tolerance = 1e-3; // some edges don't quite meet their vertices
    return std::hypot(a.xyz[0] - b.xyz[0], a.xyz[1] - b.xyz[1], a.xyz[2] - b.xyz[2]) < tolerance;
}

// How many there are of each kind.
struct Census : std::map<std::string, int> {};

// The map keeps the kinds sorted by name, and a plain "s" makes the plural, so a kind's text has
// to end in a noun that allows it. Twelve lines and two circles come out as "2 circles, 12 lines";
// an empty census prints nothing.
std::ostream& operator<<(std::ostream& out, Census const& census) {
    char const* comma = "";
    for (auto const& [kind, count] : census) {
        out << comma << count << ' ' << kind << (count > 1 ? "s" : "");
        comma = ", ";
    }
    return out;
}

// All that one body answers.
class BodyReport {
public:
    // The constructor does all the reading; afterwards the object merely holds results. Reading
    // has to lie between PreProcessBody and PostProcessBody, and the geometry exporter comes first
    // because the methods for faces, edges and vertices call it without asking again.
    BodyReport(Exporter& exporter, Id const& body) : exporter_(exporter) {
        expect(exporter_.GetGeometryExporter(geometry_), "geometry exporter");
        expect(exporter_.PreProcessBody(body), "preparation");
        expect(exporter_.GetBoundingBox(body, low_, high_), "box");
        // Before the rest of the topology, since this sets the name that precedes the messages of
        // expect().
        readAttributes(body);
        for (Id const& lump : parts(exporter_, body, &Exporter::GetNumberOfLumpsFromBody, &Exporter::GetLumpFromBodyAt))
            for (Id const& volume :
                 parts(exporter_, lump, &Exporter::GetNumberOfVolumesFromLump, &Exporter::GetVolumeFromLumpAt))
                for (Id const& shell :
                     parts(exporter_, volume, &Exporter::GetNumberOfShellsFromVolume, &Exporter::GetShellFromVolumeAt))
                    readShell(shell);
        // Shells that the body answers directly, with no lump or volume between, go through the
        // same checks.
        for (Id const& shell :
             parts(exporter_, body, &Exporter::GetNumberOfShellsFromBody, &Exporter::GetShellFromBodyAt))
            readShell(shell);
        // Edges of wires are reached without a coedge, so they are told in their own direction,
        // the default of readEdge().
        for (Id const& wire : parts(exporter_, body, &Exporter::GetNumberOfWiresFromBody, &Exporter::GetWireFromBodyAt))
            for (Id const& edge :
                 parts(exporter_, wire, &Exporter::GetNumberOfEdgesFromWire, &Exporter::GetEdgeFromWireAt))
                readEdge(edge);
        // The point that comes back isn't needed here: pointOf() is called for its checks and
        // because it counts the vertex.
        for (Id const& point :
             parts(exporter_, body, &Exporter::GetNumberOfAcornsFromBody, &Exporter::GetAcornFromBodyAt))
            for (Id const& vertex :
                 parts(exporter_, point, &Exporter::GetNumberOfVerticesFromAcorn, &Exporter::GetVertexFromAcornAt))
                pointOf(vertex);
        expect(exporter_.PostProcessBody(body), "release");
    }

    std::string const& name() const { return name_; }
    std::string details() const { return details_.str(); }
    // The number of failed checks. readBodies() adds them up, and a sum above zero becomes the
    // exit code 1.
    int problems() const { return problems_; }

    // What it is made of, and where it lies.
    void printSummary(std::ostream& out) const {
        out << std::left << std::setw(16) << name_;
        // Surfaces come before curves, and an empty census is passed over together with its comma.
        // A plain block reads "6 planes, 12 lines, 8 vertices", a body of a lone point just "1
        // vertex".
        for (Census const& census : {surfaces_, curves_})
            if (!census.empty()) out << census << ", ";
        out << vertices_.size() << (vertices_.size() == 1 ? " vertex" : " vertices");
        out << ", from " << low_ << " to " << high_ << '\n';
    }

private:
    // Any success code will do here; the overload below does the counting and the telling.
    void expect(QEBIResult result, char const* what) { expect(result.IsSuccess(), what); }
    // A failed check is counted and told, but doesn't stop the reading: one run shows all that it
    // can reach. That is why the variables that receive answers start with a defined value.
    void expect(bool isSound, char const* what) {
        if (isSound) return;
        ++problems_;
        std::cerr << name_ << ": wrong or no answer: " << what << '\n';
    }

    void readAttributes(Id const& body) {
        VORNAttributeExporter* attributes = nullptr;
        VORNString name;
        int layer = -1;
        double colour[4] = {};
        expect(exporter_.GetAttributeExporter(attributes), "attribute exporter");
        expect(attributes->GetName(body, name), "name");
        expect(attributes->GetLayer(body, layer), "layer");
        expect(attributes->GetColor(body, colour), "colour");
        name_ = VORNStringAsciiCharUtil(name);
        // The colour borrows the output of Point for its first three components; the fourth is
        // received but not shown.
        details_ << "layer " << layer << ", colour " << Point{{colour[0], colour[1], colour[2]}} << '\n';
    }

    void readShell(Id const& shell) {
        bool isOpen = false;
        exporter_.IsShellOpen(shell, isOpen); // the flag alone tells
        details_ << (isOpen ? "open shell\n" : "closed shell\n");
        for (Id const& face :
             parts(exporter_, shell, &Exporter::GetNumberOfFacesFromShell, &Exporter::GetFaceFromShellAt)) {
            readFace(face);
            // The face goes along to its loops, because a coedge's parameter curve means nothing
            // without the surface that it lies on.
            for (Id const& loop :
                 parts(exporter_, face, &Exporter::GetNumberOfLoopsFromFace, &Exporter::GetLoopFromFaceAt))
                readLoop(loop, face);
        }
    }

    void readFace(Id const& face) {
        Id surface;
        bool isForward = true;
        double u[2] = {}, v[2] = {};
        Point middle, normal;
        expect(exporter_.GetFaceSurface(face, surface), "surface");
        exporter_.GetFaceSurfaceOrientation(face, isForward); // the flag alone tells
        expect(exporter_.GetFaceSpan(face, u, v), "span of a face");
        // Takes the middle of both parameter ranges: u from 0 to 4 and v from -1 to 1 give (2, 0).
        // It checks that the surface answers there; the point itself is not compared with
        // anything.
        expect(
            geometry_->EvaluateSurface(surface, std::midpoint(u[0], u[1]), std::midpoint(v[0], v[1]), middle, normal),
            "point of a surface");
        std::string const kind = describeSurface(surface);
        // Cuts the measures off, so that equal kinds are counted together: "cylinder of radius 3
        // along ..." counts as "cylinder". Where " of" doesn't occur, as in "cone" or "offset
        // surface", find() answers npos and the whole text stays.
        ++surfaces_[kind.substr(0, kind.find(" of"))];

        int pieces = 0;
        double* lines = nullptr;
        expect(exporter_.GetIsoParameterLinesFromFace(face, false, 3, pieces, lines), "lines across a face");
        // The exporter provided the array, so it goes back through the exporter's own call. Just
        // the number of pieces is used.
        exporter_.ReleaseIsoParameterLinesFromFace(lines);
        details_ << "  " << kind << (isForward ? "" : ", turned round") << ", crossed by three lines in " << pieces
                 << " pieces\n";
    }

    void readLoop(Id const& loop, Id const& face) {
        bool isOuter = false;
        Id back;
        expect(exporter_.IsLoopOuter(loop, isOuter), "kind of loop");
        // Checks the way back up: the loop has to name the face from which it was reached. The &&
        // compares the identifier only after a successful answer, so a value left from an earlier
        // call can't count.
        expect(exporter_.GetFaceFromLoop(loop, back).IsSuccess() && back == face, "face of a loop");
        details_ << (isOuter ? "    outer loop\n" : "    hole\n");
        for (Id const& coedge :
             parts(exporter_, loop, &Exporter::GetNumberOfCoedgesFromLoop, &Exporter::GetCoedgeFromLoopAt)) {
            expect(exporter_.GetLoopFromCoedge(coedge, back).IsSuccess() && back == loop, "loop of a coedge");
            readCoedge(coedge, face);
        }
    }

    void readCoedge(Id const& coedge, Id const& face) {
        Id edge, partner, start, pcurve;
        bool isForward = true;
        double domain[2] = {};
        expect(exporter_.GetEdgeFromCoedge(coedge, edge), "edge");
        expect(exporter_.GetCoedgeEdgeOrientation(coedge, isForward), "direction of a coedge");
        expect(exporter_.GetCoedgeDomain(coedge, domain), "domain of a coedge");
        // The edge has to list this coedge exactly once among its uses. Their number also decides
        // about the partner: with two uses there must be one, with a single use, as at the rim of
        // an open sheet, the call has to fail.
        std::vector<Id> const uses =
            parts(exporter_, edge, &Exporter::GetNumberOfCoedgesFromEdge, &Exporter::GetCoedgeFromEdgeAt);
        expect(std::ranges::count(uses, coedge) == 1, "coedges of an edge");
        expect(exporter_.GetCoedgePartner(coedge, partner).IsSuccess() == (uses.size() > 1), "partner of a coedge");
        // A parameter curve is optional, so its absence is no problem. If there is one, its start
        // must meet the vertex where the coedge starts: the edge's start vertex if both run the
        // same way, otherwise its end vertex.
        if (exporter_.GetCoedgePCurve(coedge, pcurve).IsSuccess()) {
            expect(isForward ? exporter_.GetEdgeStartVertex(edge, start) : exporter_.GetEdgeEndVertex(edge, start),
                   "start of a coedge");
            expect(areClose(startOnFace(pcurve, face), pointOf(start)), "parameter curve that starts with its coedge");
        }
        // An edge that two coedges share is read twice and appears twice in the details, in the
        // direction of either coedge.
        readEdge(edge, isForward);
    }

    // Where a coedge's curve in the parameters of its face's surface begins.
    Point startOnFace(Id const& pcurve, Id const& face) {
        int degree = 0, poleCount = 0, knotCount = 0, form = 0, *multiplicities = nullptr;
        double *poles = nullptr, *knots = nullptr, *weights = nullptr;
        Id surface;
        Point point, normal;
        expect(exporter_.GetFaceSurface(face, surface), "surface, asked again");
        expect(geometry_->GetBSplinePCurve(pcurve, degree, poleCount, poles, knotCount, knots, multiplicities, weights,
                                           form),
               "parameter curve");
        // A B-spline with clamped ends begins at its first pole, so the first two numbers serve as
        // u and v on the surface. Without poles the point stays at the origin.
        if (poles) expect(geometry_->EvaluateSurface(surface, poles[0], poles[1], point, normal), "point of a surface");
        // All four arrays go back together, after the last use of the poles.
        geometry_->ReleaseBSplinePCurve(poles, knots, multiplicities, weights);
        return point;
    }

    // The flag changes nothing but the order of the two points in the text. The checks follow the
    // edge's own direction.
    void readEdge(Id const& edge, bool fromItsStart = true) {
        Id curve, ends[2];
        double domain[2] = {};
        bool isForward = true;
        expect(exporter_.GetEdgeCurve(edge, curve), "curve");
        expect(exporter_.GetEdgeDomain(edge, domain), "domain");
        expect(exporter_.GetEdgeCurveOrientation(edge, isForward), "direction of an edge");
        expect(exporter_.GetEdgeStartVertex(edge, ends[0]), "start vertex");
        expect(exporter_.GetEdgeEndVertex(edge, ends[1]), "end vertex");
        Point points[2];
        for (int i : {0, 1}) {
            Point onCurve, tangent;
            // The domain is the edge's. If the curve runs against the edge, its parameters have
            // the opposite sign: an edge from 2 to 5 starts at -2 on the curve and ends at -5.
            expect(geometry_->EvaluateCurve(curve, isForward ? domain[i] : -domain[i], onCurve, tangent), "point");
            points[i] = pointOf(ends[i]);
            expect(areClose(onCurve, points[i]), "curve that ends at its vertices");
            std::vector<Id> const edges =
                parts(exporter_, ends[i], &Exporter::GetNumberOfEdgesFromVertex, &Exporter::GetEdgeFromVertexAt);
            // Exactly once holds for a closed edge, too: both of its ends may be the same vertex,
            // which still has to list the edge a single time.
            expect(std::ranges::count(edges, edge) == 1, "edges of a vertex");
        }
        std::string const kind = describeCurve(curve);
        // insert() tells whether the kernel's entity is new, so an edge counts once however many
        // coedges lead to it: a block has 12 lines, not 24.
        if (edges_.insert(edge.GetNativeEntity()).second) ++curves_[kind.substr(0, kind.find(" of"))];
        details_ << "      " << kind << " from " << points[fromItsStart ? 0 : 1] << " to "
                 << points[fromItsStart ? 1 : 0] << '\n';
    }

    Point pointOf(Id const& vertex) {
        Id id;
        Point point;
        expect(exporter_.GetVertexPoint(vertex, id), "vertex");
        expect(geometry_->GetPoint(id, point), "point of a vertex");
        // The set holds entities, not identifiers, so a vertex that several edges reach is counted
        // once.
        vertices_.insert(vertex.GetNativeEntity());
        return point;
    }

    // The text has to begin with the bare kind, and " of" may follow only before the measures:
    // readFace() cuts there to count.
    std::string describeSurface(Id const& surface) {
        int type = 0;
        double radius = 0, second = 0;
        Point centre, across, axis;
        std::ostringstream text;
        expect(geometry_->GetSurfaceType(surface, type), "kind of surface");
        switch (type) {
        case VORNSurfacePlane:
            expect(geometry_->GetPlane(surface, centre, across, axis), "plane");
            text << "plane of normal " << axis;
            break;
        case VORNSurfaceCylinder:
            expect(geometry_->GetCylinder(surface, radius, centre, across, axis), "cylinder");
            text << "cylinder of radius " << radius << " along " << axis;
            break;
        case VORNSurfaceCone: text << "cone"; break;
        case VORNSurfaceSphere:
            expect(geometry_->GetSphere(surface, radius, centre, across, axis), "sphere");
            text << "sphere of radius " << radius << " about " << centre;
            break;
        case VORNSurfaceTorus:
            // The call writes one of its answers into type. That does no harm, as the switch has
            // already chosen its branch.
            expect(geometry_->GetTorus(surface, radius, second, type, centre, across, axis), "torus");
            text << "torus of radii " << radius << " and " << second;
            break;
        case VORNSurfaceSpun: text << "spun surface"; break;
        case VORNSurfaceSwept: text << "swept surface"; break;
        case VORNSurfaceOffset: text << "offset surface"; break;
        case VORNSurfaceBSpline: text << "B-spline surface"; break;
        // A kind that isn't listed counts as a problem and leaves the text empty.
        default: expect(false, "known kind of surface");
        }
        return text.str();
    }

    // Keeps to the same form as describeSurface(), since readEdge() cuts the text at " of" as
    // well.
    std::string describeCurve(Id const& curve) {
        int type = 0;
        double radius = 0;
        Point centre, across, axis;
        std::ostringstream text;
        expect(geometry_->GetCurveType(curve, type), "kind of curve");
        switch (type) {
        case VORN3DCurveLine: text << "line"; break;
        case VORN3DCurveCircle:
            expect(geometry_->GetCircle(curve, radius, centre, across, axis), "circle");
            text << "circle of radius " << radius;
            break;
        case VORN3DCurveEllipse: text << "ellipse"; break;
        case VORN3DCurveBSpline: text << "B-spline curve"; break;
        default: expect(false, "known kind of curve");
        }
        return text.str();
    }

    Exporter& exporter_;
    // Belongs to the exporter, which hands it out; nothing here releases it.
    VORNGeometryExporter* geometry_ = nullptr;
    std::string name_;
    Point low_, high_;
    Census surfaces_, curves_;
    // Addresses of kernel entities, used to tell them apart and never followed.
    std::set<void*> edges_, vertices_;
    std::ostringstream details_;
    int problems_ = 0;
};

// Answers the exit code, so that a caller can tell the reason and leave in one statement.
int fail(char const* what) {
    std::cerr << what << '\n';
    return 1;
}

int readBodies(Exporter& exporter) {
    // What the user wants, then what the target format needs (converter.h has the names). DoPreProcess acts on both.
    exporter.ProcessUserOptions();
    exporter.SetOption("PreprocessBodyPreProcess|Step", true);
    int count = 0, problems = 0;
    // Asks for exactly VORN_S_OK, so another success code fails as well. The number of bodies is
    // asked only after that, and it must match the samples: none may be lost or added.
    if (exporter.DoPreProcess() != VORN_S_OK || !exporter.GetNumberOfBodies(count).IsSuccess() ||
        count != static_cast<int>(sample_bodies().size()))
        return fail("The document was not read as it is.");

    // Four significant digits, 12.35 for 12.3456. This holds for the summaries; the details are
    // written to a stream of their own with the usual six.
    std::cout << std::setprecision(4);
    std::string details;
    for (int i = 0; i < count; ++i) {
        Id body;
        exporter.GetBodyAt(i, body);
        BodyReport const report(exporter, body);
        report.printSummary(std::cout);
        // The details of this one sample are kept until the list of summaries is complete.
        if (report.name() == "drilled block") details = report.details();
        problems += report.problems();
    }
    // Ends what DoPreProcess began, so it follows the last body.
    exporter.DoPostProcess();
    std::cout << "\nThe drilled block in full: " << details;
    return problems == 0 ? 0 : 1;
}

} // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 2) return fail("Usage: export_bodies LIBRARY");
    // RTLD_NOW resolves the library's functions at once: one that is missing shows here, not in
    // the middle of reading. The library is never closed, for the exporter's code lies in it.
    void* const library = dlopen(arguments[1], RTLD_NOW);
    if (!library) return fail(dlerror());
    // dlsym() knows no types. The signature must be written just as the library defines the
    // function, since neither compiler nor linker can compare them.
    auto* const create =
        reinterpret_cast<long (*)(VORNDocument*, Exporter**)>(dlsym(library, "VORNCreateTolmBRepExporter"));
    if (!create) return fail(dlerror());

    VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument);
    ENTITY_LIST bodies = decorated_samples();
    document->AppendNativeEntityList(&bodies); // deletes them when it goes
    document->SetUnit(VORNUnitMillimetre);

    // What QEBIConverter does for the importers of formats. Options that are set in between end with the conversion.
    VORNConverter context;
    // Begins before the exporter is made and ends after it is let go. There is no target document,
    // as the bodies are only read.
    context.Begin(document, nullptr);
    Exporter* made = nullptr;
    if (create(document, &made) != VORN_S_OK) return fail("The library made no exporter.");
    // The temporary handle lives to the end of this statement: it holds the exporter while
    // readBodies() runs and lets go of it before End().
    int const result = readBodies(*VORNHandleOf<Exporter>(made));
    context.End();
    return result;
}
