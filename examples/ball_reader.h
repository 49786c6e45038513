/*
 * Presents a single sphere to an importer that asks for bodies, faces and surfaces. The calls lead
 * from the body to its face and on to the surface, each handing out the address of a member as
 * identifier. Nested exporters answer for the sphere's geometry and its looks. Since there is one
 * of each thing, indices and incoming identifiers are ignored.
 */
#pragma once

#include "platform/framework/documents/attribute_exporter.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/kinds.h"

// The smallest reader of a foreign format, which knows one ball: a body with a face, and nothing that trims it.
//
// It answers in the unit of its document. An identifier is any address that tells the parts apart.
class BallReader : public VORNBRepExporter {
public:
    // The radius counts in the document's unit: 0.5 in a document of inches is 12.7 mm.
    BallReader(VORNDocument* document, double radius) : VORNBRepExporter(document), shape_(document, radius) {}

    QEBIResult GetNumberOfBodies(int& n) override { return answer(n, 1); }
    QEBIResult GetBodyAt(int, Id& body) override { return name(body, &body_); }
    QEBIResult GetNumberOfFacesFromBody(Id const&, int& n) override { return answer(n, 1); }
    QEBIResult GetFaceFromBodyAt(Id const&, int, Id& face) override { return name(face, &face_); }
    QEBIResult GetFaceSurface(Id const&, Id& surface) override { return name(surface, &shape_); }
    // Lends a member: the reader owns it, so the pointer holds as long as the reader lives.
    QEBIResult GetGeometryExporter(VORNGeometryExporter*& exporter) override { return answer(exporter, &shape_); }
    QEBIResult GetAttributeExporter(VORNAttributeExporter*& exporter) override { return answer(exporter, &looks_); }

private:
    // Output and value have types of their own, so a pointer to a nested exporter converts to the
    // base pointer asked for.
    template <class Output, class Value> static QEBIResult answer(Output& output, Value value)
    {
        output = value;
        return VORN_S_OK;
    }
    static QEBIResult name(Id& id, void* part)
    {
        id.SetNativeEntity(part);
        return VORN_S_OK;
    }

    struct Shape : VORNGeometryExporter {
        Shape(VORNDocument* document, double radius) : VORNGeometryExporter(document), radius(radius) {}
        QEBIResult GetSurfaceType(Id const&, int& type) override { return answer(type, VORNSurfaceSphere); }
        QEBIResult GetSphere(Id const&, double& size, double* centre, double* uOrigin, double* pole) override
        {
            // Centre at the origin, u starting along x and the pole along z; the comparisons yield
            // 1 or 0.
            for (int i = 0; i < 3; ++i) centre[i] = 0, uOrigin[i] = i == 0, pole[i] = i == 2;
            return answer(size, radius);
        }
        double radius;
    };
    struct Looks : VORNUMBAttributeExporter {                  // of the body, whose face has them from there
        QEBIResult GetName(Id const&, VORNString& text) override { return answer(text, "ball"); }
        QEBIResult GetLayer(Id const&, int& number) override { return answer(number, 100); }
        // An override hides its base's other overloads of that name; the using-declaration below
        // keeps them reachable.
        QEBIResult GetLayerName(Id const&, VORNString& text) const override { return answer(text, "toys"); }
        QEBIResult GetColor(Id const&, double* rgba) override
        {
            rgba[0] = 1, rgba[1] = 0.5, rgba[2] = 0;
            return VORN_S_OK;
        }
        using VORNUMBAttributeExporter::GetLayerName;
    };

    // Their contents are never read; two members simply have two different addresses.
    char  body_ = 0, face_ = 0;
    Shape shape_;
    Looks looks_;
};
