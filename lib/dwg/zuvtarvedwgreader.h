#pragma once

#include "dwg/drawing.h"
#include "solids/surface.h"
#include "zuvcore/bulgesegment.h"
#include "zuvcore/transform.h"
#include "zuvtarve/modelfiles.h"

namespace Zuv {

class KRLine;

// Fills a model with the entities of a drawing. Solids want whole units, so lengths are ten thousand times
// those of the drawing until they reach the model.
class ZuvTarveDWGReader {
public:
    ZuvTarveDWGReader(const std::filesystem::path& file, Reporter& reporter, bool facetLoops,
                      Angle smoothing);

    Handle<SmoothModel> read();
    const LeftOut& leftOut() const { return leftOut_; }

private:
    struct Kind {
        std::string_view name;
        void (ZuvTarveDWGReader::*convert)(const DxfRecord&, DxfGroups&);
    };
    static const Kind kinds[];

    // How an entity is placed and painted.
    struct Entity {
        Quark material;
        NonUniformTransform<3> toModel;  // from the plane that it was drawn in
        double thickness;
        Vector<3> sweep;  // the thickness as a displacement in the model
    };
    struct Vertex {
        Point<3> position;
        double bulge = 0, startWidth = 0, endWidth = 0;  // of the segment that starts here
    };
    struct WideSegment;

    void drawEntities(std::string_view entities);
    void countStep();
    void report();

    void face(const DxfRecord& record, DxfGroups&);
    void solid(const DxfRecord& record, DxfGroups&);
    void line(const DxfRecord& record, DxfGroups&);
    void arc(const DxfRecord& record, DxfGroups&);
    void ellipse(const DxfRecord& record, DxfGroups&);
    void lightweightPolyline(const DxfRecord& record, DxfGroups&);
    void polyline(const DxfRecord& record, DxfGroups& following);
    void subDMesh(const DxfRecord& record, DxfGroups&);
    void blockReference(const DxfRecord& record, DxfGroups&);

    void polygonMesh(const DxfRecord& record, const std::vector<DxfRecord>& vertices);
    void polyfaceMesh(const DxfRecord& record, const std::vector<DxfRecord>& vertices);

    const AutoLay& CurrentLayer(const DxfRecord& record);
    std::wstring ResolveMaterial(const DxfRecord& record);
    Entity entity(const DxfRecord& record);
    Point<3> modelPoint(const Point<3>& p, const AffineTransform<3>& transform) const;

    void EmitPolyline(const Entity& entity, std::vector<Vertex>& vertices, bool closed);
    void EmitWideSegment(const Entity& entity, const std::vector<WideSegment>& run, std::size_t i,
                         bool closed);
    void AppendTransformedSegment(KRLine& line, const BulgeSegment& segment,
                                  const AffineTransform<3>& transform);
    void EmitOutline(const Entity& entity, KRLine& line, bool hasLids = true);
    void AddPolygonFace(Quark material, std::span<const Point<3>> corners,
                        std::span<const std::int32_t> tags = {});
    void AddFaceByRefs(Quark material, std::span<const Clump::PointRef> corners,
                       std::span<const std::int32_t> tags = {});
    void FlushSurface(KSTNSurface& surface);
    void flushFaces();

    Drawing drawing;
    Reporter& reporter;
    const double smoothingAngle;
    const unsigned circleSegments;
    const bool facetLoops;
    const Handle<SmoothModel> model = NewSmoothModel();

    NonUniformTransform<3> transform;  // from the drawing, or the block that is being placed
    Handle<KSTNSurface> surface = KSTNSurface::create();  // faces that wait for their neighbours
    PointLocator locator;

    int blockDepth = 0;
    const AutoLay* insertLayer = nullptr;  // of the outermost reference
    std::vector<std::wstring> blockMaterials;

    std::uint64_t steps = 0;
    double done = 0.3;
    LeftOut leftOut_;
};

}  // namespace Zuv
