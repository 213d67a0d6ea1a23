#pragma once

#include "dwg/dwgtarget.h"
#include "solids/surface.h"
#include "zuvcore/bulgesegment.h"
#include "zuvcore/memory.h"
#include "zuvcore/transform.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/modelfiles.h"

namespace Zuv {

class KRLine;

// A layer of a drawing.
struct AutoLay {
    std::wstring name;
    std::wstring material;  // empty or "Global" when it has none of its own
    bool hidden = false;
};

// Fills a model with what a drawing holds. Solids want whole units, so lengths are ten thousand times those
// of the drawing until they reach the model.
class ZuvTarveDWGReader final : public DWGTarget {
public:
    ZuvTarveDWGReader(const std::filesystem::path& file, Reporter& reporter, bool facetLoops, Angle smoothing,
                      bool useDrawingUnits);

    Handle<SmoothModel> read();
    const LeftOut& leftOut() const { return leftOut_; }

    // ---- The way through the drawing
    std::wstring password() override { return {}; }
    bool reportsProgress() override { return true; }
    void startProgress(const std::wstring&) override {}
    void stopProgress() override;
    void meterProgress() override;
    void setProgressLimit(int steps) override;
    Handle<DWGHandler> handler() override { return drawing; }
    bool beginDrawing() override;
    void modelSpace(const DWGHandler::BlockContext&) override {}
    std::wstring setSpaceName(const std::wstring& name) override { return name; }
    bool readPaperSpace() override { return false; }
    void entityStep() override;
    void hyperlinks(const std::vector<HyperLinkInfo>&) override {}
    void otherEntity(const char* className) override;

    // ---- Tables, views and lights
    bool layer(const Layer& layer) override;
    bool layout(const DWGHandler::BlockContext& block, const Layout& layout) override;
    bool activeViewport(const View& view) override;
    bool namedView(const View& view, const std::wstring& name, const std::wstring& layout,
                   bool ofPaper) override;
    bool light(bool on, int kind, double intensity, const DrawingColour& colour, const Vector<3>& direction,
               bool castsShadows) override;
    bool sun(const Sun& sun) override;

    // ---- Curves and polylines
    bool line(const Point<3>& start, const Point<3>& end) override;
    bool arc(const Point<3>& centre, double radius, double startAngle, double endAngle) override;
    bool circle(const Point<3>& centre, double radius, const Vector<3>& normal) override;
    bool ellipse(const Point<3>& centre, const Vector<3>& majorAxis, const Vector<3>& normal, double ratio,
                 double startAngle, double endAngle) override;
    bool polyline2d(double startWidth, double endWidth, bool closed, double elevation) override;
    bool polyline2dVertex(const Point<3>& position, double bulge, double startWidth,
                          double endWidth) override;
    bool polyline3d(bool closed) override;
    bool polyline3dVertex(const Point<3>& position) override;
    bool lightweightPolyline(const LightweightPolyline& polyline) override;
    bool sequenceEnd() override;

    // ---- Faces, meshes and solids
    bool polygonMesh(int m, int n, bool closedM, bool closedN) override;
    bool polyfaceMesh(int vertices, int faces) override;
    bool meshVertex(const Point<3>& position) override;
    bool polyfaceFace(std::span<const int> vertices) override;
    bool subDMesh(const std::vector<Point<3>>& vertices, const std::vector<int>& faces) override;
    bool face(const std::array<Point<3>, 4>& corners, const std::array<bool, 4>& edgeVisible) override;
    bool solid(const std::array<Point<3>, 4>& corners) override;

    // ---- Entities that are made of others
    bool blockReference(const BlockReference& reference) override;
    void setDecomposing(bool isSpline) override { decomposing = isSpline; }
    void pushMaterial(const std::wstring& name) override;
    void popMaterial() override { wholeMaterials.pop_back(); }

    // ---- What a model doesn't show
    bool point(const Point<3>&, double) override { return true; }
    bool blockEnd() override { return true; }
    bool text(const Text&) override { return true; }
    bool attributeDefinition(const AttributeDefinition&, std::wstring&, std::wstring&) override {
        return true;
    }
    bool mtext(const MText&) override { return true; }
    bool dimension() override { return true; }
    bool linearDimension(const LinearDimension&) override { return true; }
    bool radialDimension(const Point<3>&, const Point<3>&, const Point<3>&, const std::wstring&) override {
        return true;
    }
    bool leader(const DrawingColour&, const std::vector<Point<3>>&, bool) override { return true; }
    bool mline(DWGHandler::ObjectIdHolder, const std::wstring&, int, bool,
               const std::vector<MlineVertex>&) override {
        return true;
    }
    bool hatch() override { return true; }
    bool rasterImage() override { return true; }
    bool wipeout(const Point<3>&, const Vector<3>&, const Vector<3>&, const std::vector<Point<2>>&) override {
        return true;
    }
    std::wstring imageFileName(const std::wstring& name) override { return name; }
    bool ole2Frame(std::span<const std::byte>, const std::array<Point<3>, 4>&) override { return true; }
    bool section(const Section&) override { return true; }
    bool viewport(const Viewport&) override { return true; }
    void proxyEntity(bool) override {}
    bool textStyle(const TextStyle&) override { return true; }
    int textStyleIndex(const std::wstring&) override { return 0; }

private:
    // How what is drawn just now is placed and painted.
    struct Placed {
        Quark material;
        double thickness = 0;
        Vector<3> sweep;  // the thickness as a displacement in the model
    };
    struct Vertex {
        Point<3> position;
        double bulge = 0, startWidth = 0, endWidth = 0;  // of the segment that starts here
        Vector<3> normal{0, 0, 1};                       // of its arc
    };
    // From its first call to the end of its sequence.
    struct POLYLINE {
        bool skipped = false;  // it is on a hidden layer
        bool closed = false, closedN = false;
        int m = 0, n = 0;  // of a polygon mesh
        enum { Line, PolygonMesh, PolyfaceMesh } kind = Line;
        double elevation = 0;
        Placed placed;
        NonUniformTransform<3> toModel;
        std::vector<Vertex> vertices;
        std::vector<Clump::PointRef> points;  // of meshes
    };
    struct WideSegment;
    struct Placing;

    void report(double part);
    void countStep();
    // Throws when the block at hand comes too often: a BadFile, or std::bad_alloc if it is for the memory.
    void checkRepeats(std::size_t trianglesOfEach) const;

    const AutoLay& CurrentLayer();
    bool isHidden(const AutoLay& layer) const { return blockDepth == 0 && layer.hidden; }
    std::wstring ResolveMaterial(const AutoLay& layer) const;
    Placed placed(double thickness, const Vector<3>& normal);
    Placed placed();  // as the current entity says
    static void checkRange(const Point<3>& ofModel);
    Point<3> modelPoint(const Point<3>& p, const AffineTransform<3>& by) const;

    void addView(const View& view, const std::wstring& name);
    void addLight(bool on, double intensity, const DrawingColour& colour, const Vector<3>& towards,
                  bool castsShadows);

    bool BeginPolyline();
    void fitArcs();
    void FlushPolyline();
    void EmitPolyline();
    WideSegment wideSegment(std::size_t first) const;
    void EmitWideSegment(std::size_t first);
    void EmitWideArc(const WideSegment& segment);
    void emitWide(std::span<const Point<3>> corners);
    void AppendTransformedSegment(KRLine& line, const BulgeSegment& segment, const AffineTransform<3>& by);
    bool addRound(const Point<3>& centre, double radius, const Vector<3>& normal, double start, double sweep);
    void EmitOutline(const Placed& placed, KRLine& line, bool hasLids = true);

    void AddPolygonFace(Quark material, std::span<const Point<3>> corners,
                        std::span<const std::int32_t> tags = {});
    void AddFaceByRefs(Quark material, std::span<const Clump::PointRef> corners,
                       std::span<const std::int32_t> tags = {});
    void AddPolygonMeshFaces();
    void FlushSurface(KSTNSurface& surface);
    void flushFaces();

    const std::filesystem::path file;
    Reporter& reporter;
    const double smoothingAngle;
    const unsigned circleSegments;
    const bool facetLoops, useDrawingUnits;
    const SystemMemory memory = ReadSystemMemory();  // before it began
    const Handle<DWGHandler> drawing;
    const Handle<SmoothModel> model = NewSmoothModel();

    NonUniformTransform<3> transform;  // from the drawing, or the block that is being placed
    Handle<KSTNSurface> surface = KSTNSurface::create();  // faces that wait for their neighbours
    PointLocator locator;
    POLYLINE polyline;

    std::map<std::wstring, AutoLay> layers;  // by their keys
    int blockDepth = 0;
    double repeats = 1;  // how often the block at hand comes: its cells, times those of the blocks around
    const AutoLay* insertLayer = nullptr;      // of the outermost reference
    std::vector<std::wstring> blockMaterials;  // of all references around
    std::vector<std::wstring> wholeMaterials;  // of entities whose parts are drawn in their place
    bool decomposing = false;                  // a spline's parts come

    int meterLimit = 0, meterCount = 0;
    std::size_t entities = 0, entitiesDone = 0;  // of model space
    std::uint64_t steps = 0;
    double done = 0;  // of everything
    LeftOut leftOut_;
};

}  // namespace Zuv
