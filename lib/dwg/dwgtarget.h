#pragma once

#include <cstddef>
#include <span>

#include "dwg/dwghandler.h"

namespace Zuv {

// Whom reading a drawing tells how far it is.
class DWGTargetBase {
public:
    virtual ~DWGTargetBase() = default;

    virtual std::wstring password() = 0;  // of the drawing; empty for none
    virtual bool reportsProgress() = 0;   // otherwise the calls below aren't made
    virtual void startProgress(const std::wstring& text) = 0;
    virtual void stopProgress() = 0;
    virtual void meterProgress() = 0;  // one step of the limit; may throw a Reporter::Abandoned
    virtual void setProgressLimit(int steps) = 0;
};

// Gets all that a drawing holds, as plain values: tables first, then layouts, then entities. Handler and
// dumpers call it; the reader makes a model of it.
//
// Operations that answer a bool say whether all went well: where not, what they got is left out and reported
// to otherEntity. Angles are radians. Points are the world's, but for those of polylines in a plane and of
// block references: these lie in the entity's own system, whose normal the handler tells.
class DWGTarget : public DWGTargetBase {
public:
    // ---- Curves and points
    virtual bool line(const Point<3>& start, const Point<3>& end) = 0;
    virtual bool arc(const Point<3>& centre, double radius, double startAngle, double endAngle) = 0;
    virtual bool circle(const Point<3>& centre, double radius, const Vector<3>& normal) = 0;
    // The angles are geometric ones, from the major axis, which is as long as the larger radius.
    virtual bool ellipse(const Point<3>& centre, const Vector<3>& majorAxis, const Vector<3>& normal,
                         double ratio, double startAngle, double endAngle) = 0;
    virtual bool point(const Point<3>& position, double xAxisAngle) = 0;

    // ---- Polylines. The first two get their vertices one by one, and then sequenceEnd.
    virtual bool polyline2d(double startWidth, double endWidth, bool closed, double elevation) = 0;
    virtual bool polyline2dVertex(const Point<3>& position, double bulge, double startWidth,
                                  double endWidth) = 0;
    virtual bool polyline3d(bool closed) = 0;
    virtual bool polyline3dVertex(const Point<3>& position) = 0;
    struct LightweightPolyline {
        double constantWidth = 0, elevation = 0, thickness = 0;
        std::vector<Point<2>> vertices;
        std::vector<double> bulges;                     // one for each vertex, or none
        std::vector<std::pair<double, double>> widths;  // at start and end of its segment, or none
        bool closed = false;
        Vector<3> normal{0, 0, 1};
    };
    virtual bool lightweightPolyline(const LightweightPolyline& polyline) = 0;
    virtual bool sequenceEnd() = 0;

    // ---- Faces and meshes. The first two meshes get vertices and faces one by one, and then sequenceEnd.
    virtual bool polygonMesh(int m, int n, bool closedM, bool closedN) = 0;
    virtual bool polyfaceMesh(int vertices, int faces) = 0;
    virtual bool meshVertex(const Point<3>& position) = 0;
    // Numbers of vertices from 1, negative where an edge is hidden.
    virtual bool polyfaceFace(std::span<const int> vertices) = 0;
    // For each face, how many corners it has, and then their numbers from 0.
    virtual bool subDMesh(const std::vector<Point<3>>& vertices, const std::vector<int>& faces) = 0;
    virtual bool face(const std::array<Point<3>, 4>& corners, const std::array<bool, 4>& edgeVisible) = 0;
    virtual bool solid(const std::array<Point<3>, 4>& corners) = 0;  // in the order of its outline

    // ---- Blocks
    struct BlockReference {
        int columns = 1, rows = 1;
        double columnSpacing = 0, rowSpacing = 0;
        Point<3> position;
        double rotation = 0, scaleX = 1, scaleY = 1, scaleZ = 1;
    };
    virtual bool blockReference(const BlockReference& reference) = 0;
    virtual bool blockEnd() = 0;

    // ---- Texts, dimensions and leaders
    struct Text {
        Point<3> position, alignment;
        double widthFactor = 1;
        std::wstring text;
        int horizontalMode = 0;
        int generation = 0;  // 2 mirrored in x, 4 mirrored in y
        int verticalMode = 0;
        double rotation = 0, height = 0;
        Vector<3> normal{0, 0, 1};
        const wchar_t* tag = nullptr;
        bool isReplacement = false;  // of the text that the drawing has
    };
    virtual bool text(const Text& text) = 0;
    struct AttributeDefinition {
        std::wstring tag;
        int flags = 0;  // 1 invisible, 2 constant
        std::wstring prompt, text;
        bool hasLines = false;
        double height = 0, width = 0;  // the width is that of several lines
    };
    // A target that fills in both gets them back as a text.
    virtual bool attributeDefinition(const AttributeDefinition& definition, std::wstring& tag,
                                     std::wstring& text) = 0;
    struct MText {
        double width = 0;
        std::wstring contents;
        int attachment = 1, drawingDirection = 1;
        Vector<3> direction{1, 0, 0}, normal{0, 0, 1};
        double height = 0;
        Point<3> location;
        bool backgroundOn = false;
        DrawingColour background;
    };
    virtual bool mtext(const MText& text) = 0;
    virtual bool dimension() = 0;
    struct LinearDimension {
        bool aligned = false;
        Point<3> dimensionLine, firstExtension, secondExtension;
        double rotation = 0, textRotation = 0;
        std::wstring text;
    };
    virtual bool linearDimension(const LinearDimension& dimension) = 0;
    virtual bool radialDimension(const Point<3>& chordPoint, const Point<3>& textPosition,
                                 const Point<3>& centre, const std::wstring& text) = 0;
    virtual bool leader(const DrawingColour& colour, const std::vector<Point<3>>& vertices,
                        bool hasArrow) = 0;
    struct MlineVertex {
        Point<3> position;
        Vector<3> direction, miter;
        std::vector<double> parameters;  // two for each element
    };
    virtual bool mline(DWGHandler::ObjectIdHolder style, const std::wstring& styleKey, int mostElements,
                       bool closed, const std::vector<MlineVertex>& vertices) = 0;

    // ---- Hatches and pictures: the handler tells more about them.
    virtual bool hatch() = 0;
    virtual bool rasterImage() = 0;
    virtual bool wipeout(const Point<3>& origin, const Vector<3>& u, const Vector<3>& v,
                         const std::vector<Point<2>>& clip) = 0;
    virtual std::wstring imageFileName(const std::wstring& file) = 0;  // which to use for it
    virtual bool ole2Frame(std::span<const std::byte> contents, const std::array<Point<3>, 4>& corners) = 0;

    // ---- Sections and windows
    struct SectionBox {
        Point<3> origin;
        std::array<Vector<3>, 3> edges;
    };
    struct Section {
        std::optional<Plane> plane;
        std::optional<SectionBox> box;
        std::wstring linetype;
        int lineWeight = 0;
        std::wstring hatchPattern;
        bool isBoundary = false;
        bool forced = false;  // a view uses it, whether it is live or not
    };
    virtual bool section(const Section& section) = 0;
    struct Viewport {
        Point<3> target;
        Vector<3> direction;
        double twist = 0, viewHeight = 0;
        Point<2> centre;
        double lens = 50, width = 0, height = 0;
        Point<3> position;
        int number = 0, status = 0, renderMode = 0;
        std::vector<std::wstring> frozenLayers;  // their keys
        std::wstring clipEntity;
    };
    virtual bool viewport(const Viewport& viewport) = 0;

    // ---- Entities that are made of others
    virtual void proxyEntity(bool begins) = 0;
    virtual void setDecomposing(bool isSpline) = 0;  // true ahead of a spline's parts, false after all parts
    virtual void pushMaterial(const std::wstring& name) = 0;
    virtual void popMaterial() = 0;
    virtual void otherEntity(const char* className) = 0;  // which isn't converted

    // ---- Tables
    struct Layer {
        std::wstring name, key, linetype, material;
        int lineWeight = -3;
        DrawingColour colour;
        int colourIndex = 7;  // negative when the layer is off
        bool hidden = false, locked = false, notPlotted = false, fromOtherDrawing = false;
        std::wstring plotStyle;
    };
    virtual bool layer(const Layer& layer) = 0;
    struct TextStyle {
        bool vertical = false;
        std::wstring name, key, typeface;
        double height = 0, widthFactor = 1;
        std::uint32_t font = 0;  // 0x2000000 bold, 0x1000000 italic, character set * 256 + pitch and family
    };
    virtual bool textStyle(const TextStyle& style) = 0;
    virtual int textStyleIndex(const std::wstring& key) = 0;  // 0 for none
    struct View {
        Point<3> target;
        Vector<3> direction;  // from the target to the eye
        double frontClip = 0, backClip = 0;
        Point<2> centre;
        double lens = 50, height = 1, width = 1;
        int renderMode = 0;
        bool perspective = false;
    };
    virtual bool activeViewport(const View& view) = 0;
    virtual bool namedView(const View& view, const std::wstring& name, const std::wstring& layout,
                           bool ofPaper) = 0;
    // Kind 1 is a distant one; the direction is that of its light.
    virtual bool light(bool on, int kind, double intensity, const DrawingColour& colour,
                       const Vector<3>& direction, bool castsShadows) = 0;
    struct Sun {
        bool on = true;
        double intensity = 1;
        DrawingColour colour;
        int julianDay = 0, milliseconds = 0;
        int timeZone = 0;  // a thousand times the hours, and ten times the minutes beyond them
        bool daylightSaving = false;
        Angle latitude, longitude, north;
        bool castsShadows = true;
    };
    virtual bool sun(const Sun& sun) = 0;
    struct Layout {
        double paperWidth = 0, paperHeight = 0;
        std::array<double, 4> margins{};
        Point<2> origin;
        double scale = 1;
        std::wstring name;
        int plotUnits = 0;
        std::array<Point<2>, 2> plotArea;
        bool isCurrent = false;
        std::wstring pageSetup;
        bool isModel = false;
        std::wstring plotView;
        bool centred = false;
    };
    virtual bool layout(const DWGHandler::BlockContext& block, const Layout& layout) = 0;

    // ---- The way through the drawing
    virtual Handle<DWGHandler> handler() = 0;
    virtual bool beginDrawing() = 0;
    virtual void modelSpace(const DWGHandler::BlockContext& block) = 0;
    virtual std::wstring setSpaceName(const std::wstring& name) = 0;  // answers the last one
    virtual bool readPaperSpace() = 0;                                // whether it wants it, too
    virtual void entityStep() = 0;  // before each entity; may throw a Reporter::Abandoned
    virtual void hyperlinks(const std::vector<HyperLinkInfo>& links) = 0;
};

}  // namespace Zuv
