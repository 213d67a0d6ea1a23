#pragma once

#include <variant>

#include "dwg/database/objects.h"

// What a drawing shows, one struct for each class that is told apart. Angles are radians. Coordinates are the
// world's but for polylines in a plane and the positions of block references: these lie in the plane's own
// system, which EntityAxes of the normal turns into the world's.
namespace Zuv {

struct DbEntity : DbObject {
    const char* className = "AcDbEntity";  // a row of the table in classes.h
    ObjectId layer = 0, linetype = 0, material = 0;
    DbColour colour;
    int lineWeight = -1;  // hundredths of a millimetre; -1 by layer, -2 by block, -3 default
    bool invisible = false, hasReactors = false;
    ObjectId plotStyle = 0;  // a DbPlotStyleName; 0 by layer
    bool plotStyleByBlock = false;
    std::vector<HyperLinkInfo> hyperlinks;
};

// What is drawn in a plane of its own.
struct DbPlanarEntity : DbEntity {
    double thickness = 0;
    Vector<3> normal{0, 0, 1};
};

// ---- Curves and points

struct DbLine : DbPlanarEntity {
    DbLine() { className = "AcDbLine"; }
    Point<3> start, end;
};

struct DbArc : DbPlanarEntity {
    DbArc() { className = "AcDbArc"; }
    Point<3> centre;
    double radius = 0, startAngle = 0, endAngle = 0;
};

struct DbCircle : DbPlanarEntity {
    DbCircle() { className = "AcDbCircle"; }
    Point<3> centre;
    double radius = 0;
};

struct DbEllipse : DbPlanarEntity {
    DbEllipse() { className = "AcDbEllipse"; }
    Point<3> centre;
    Vector<3> majorAxis{1, 0, 0};
    double ratio = 1;
    double startAngle = 0, endAngle = 0;  // geometric, from the major axis
};

struct DbPoint : DbEntity {
    DbPoint() { className = "AcDbPoint"; }
    Point<3> position;
    double xAxisAngle = 0;
};

struct DbSpline : DbEntity {
    DbSpline() { className = "AcDbSpline"; }
    int degree = 3;
    bool closed = false;
    std::vector<double> knots, weights;  // no weights: all are 1
    std::vector<Point<3>> controlPoints, fitPoints;
};

// ---- Polylines and meshes

struct DbPolyline : DbPlanarEntity {  // the lightweight one
    struct Vertex {
        Point<2> position;
        double bulge = 0, startWidth = 0, endWidth = 0;
    };
    DbPolyline() { className = "AcDbPolyline"; }
    double constantWidth = 0, elevation = 0;
    bool closed = false, hasBulges = false, hasWidths = false;
    std::vector<Vertex> vertices;
};

// Of the other polylines and of polygon meshes.
struct DbVertex {
    Point<3> position;
    double bulge = 0, startWidth = 0, endWidth = 0;
    bool isControlPoint = false;  // only steers a curve
};

struct Db2dPolyline : DbPlanarEntity {
    Db2dPolyline() { className = "AcDb2dPolyline"; }
    double startWidth = 0, endWidth = 0, elevation = 0;
    bool closed = false;
    std::vector<DbVertex> vertices;
};

struct Db3dPolyline : DbEntity {
    Db3dPolyline() { className = "AcDb3dPolyline"; }
    bool closed = false;
    std::vector<DbVertex> vertices;
};

struct DbPolygonMesh : DbEntity {
    DbPolygonMesh() { className = "AcDbPolygonMesh"; }
    int m = 0, n = 0, densityM = 0, densityN = 0;  // the densities count when it is smooth
    int smoothType = 0;
    bool closedM = false, closedN = false;
    std::vector<DbVertex> vertices;
};

struct DbPolyFaceMesh : DbEntity {
    // Numbers of vertices from 1, negative where an edge is hidden, 0 after the last.
    using Face = std::array<int, 4>;
    DbPolyFaceMesh() { className = "AcDbPolyFaceMesh"; }
    std::vector<Point<3>> vertices;
    std::vector<Face> faces;
};

struct DbSubDMesh : DbEntity {
    DbSubDMesh() { className = "AcDbSubDMesh"; }
    std::vector<Point<3>> vertices;
    std::vector<int> faces;  // for each, how many corners it has, and their numbers from 0
};

// ---- Faces and solids

struct DbFace : DbEntity {
    DbFace() { className = "AcDbFace"; }
    std::array<Point<3>, 4> corners;
    std::array<bool, 4> edgeVisible{true, true, true, true};
};

struct DbSolid : DbPlanarEntity {
    DbSolid() { className = "AcDbSolid"; }
    std::array<Point<3>, 4> corners;  // the last two cross over
};

struct DbTrace : DbSolid {
    DbTrace() { className = "AcDbTrace"; }
};

// 3-D solids, bodies, regions and surfaces, in the modelling kernel's own form.
struct DbModelerGeometry : DbEntity {
    std::string text;    // readable: as the kernel writes it, its lines as lines
    std::string binary;  // the other form; one of the two is empty
};
struct Db3dSolid : DbModelerGeometry {
    Db3dSolid() { className = "AcDb3dSolid"; }
};
struct DbBody : DbModelerGeometry {
    DbBody() { className = "AcDbBody"; }
};
struct DbRegion : DbModelerGeometry {
    DbRegion() { className = "AcDbRegion"; }
};
struct DbSurface : DbModelerGeometry {
    DbSurface() { className = "AcDbSurface"; }
};

// ---- Texts, dimensions and leaders

struct DbMText : DbEntity {
    DbMText() { className = "AcDbMText"; }
    Point<3> location;
    Vector<3> normal{0, 0, 1}, direction{1, 0, 0};
    double height = 0, width = 0;  // of a letter, and of the rectangle that it flows into
    int attachment = 1, drawingDirection = 1;
    std::wstring contents;  // with its codes
    ObjectId style = 0;
    bool backgroundOn = false, usesDrawingBackground = false;
    DbColour background{0, {}};
};

struct DbText : DbPlanarEntity {
    DbText() { className = "AcDbText"; }
    Point<3> position, alignment;
    double height = 0, rotation = 0, widthFactor = 1;
    int horizontalMode = 0, verticalMode = 0;
    bool mirroredInX = false, mirroredInY = false;
    std::wstring text;
    ObjectId style = 0;
};

struct DbAttribute : DbText {
    DbAttribute() { className = "AcDbAttribute"; }
    std::wstring tag;
    bool isInvisible = false, isConstant = false;
    std::shared_ptr<const DbMText> lines;  // when it has several
};

struct DbAttributeDefinition : DbAttribute {
    DbAttributeDefinition() { className = "AcDbAttributeDefinition"; }
    std::wstring prompt;
};

struct DbDimension : DbPlanarEntity {
    DbDimension() { className = "AcDbDimension"; }
    ObjectId block = 0;  // holds how it was drawn
    Point<3> blockPosition, textPosition;
    std::wstring text;  // instead of the measurement, which "<>" stands for
    double textRotation = 0;
    DimensionVariables variables;  // of its style, with its own changes
};
struct DbLinearDimension : DbDimension {
    Point<3> dimensionLine, firstExtension, secondExtension;
    double rotation = 0;
};
struct DbAlignedDimension : DbLinearDimension {
    DbAlignedDimension() { className = "AcDbAlignedDimension"; }
};
struct DbRotatedDimension : DbLinearDimension {
    DbRotatedDimension() { className = "AcDbRotatedDimension"; }
};
struct DbRadialDimension : DbDimension {
    DbRadialDimension() { className = "AcDbRadialDimension"; }
    Point<3> centre, chordPoint;
};

struct DbLeader : DbEntity {
    DbLeader() { className = "AcDbLeader"; }
    std::vector<Point<3>> vertices;
    bool hasArrow = true;
    DbColour lineColour{0, {}};
};

struct DbMline : DbEntity {
    struct Vertex {
        Point<3> position;
        Vector<3> direction, miter;
        std::vector<std::vector<double>> elements;  // where each element's line begins and breaks
    };
    DbMline() { className = "AcDbMline"; }
    ObjectId style = 0;
    bool closed = false;
    std::vector<Vertex> vertices;
};

// ---- References, windows and lights

struct DbBlockReference : DbPlanarEntity {
    DbBlockReference() { className = "AcDbBlockReference"; }
    ObjectId block = 0;
    Point<3> position;
    double rotation = 0, scaleX = 1, scaleY = 1, scaleZ = 1;
    std::vector<std::unique_ptr<DbAttribute>> attributes;
    ObjectId extensions = 0;  // the dictionary that leads to its clip filter
};

struct DbMInsertBlock : DbBlockReference {
    DbMInsertBlock() { className = "AcDbMInsertBlock"; }
    int columns = 1, rows = 1;
    double columnSpacing = 0, rowSpacing = 0;
};

struct DbViewport : DbEntity {
    DbViewport() { className = "AcDbViewport"; }
    Point<3> target, position;
    Vector<3> direction{0, 0, 1};
    Point<2> centre;
    double twist = 0, viewHeight = 1, lens = 50, width = 0, height = 0;
    int number = 0, status = 0, renderMode = 0;
    std::vector<ObjectId> frozenLayers;
    ObjectId clipEntity = 0, sun = 0;
};

struct DbLight : DbEntity {
    DbLight() { className = "AcDbLight"; }
    bool on = true, castsShadows = true;
    int kind = 1;  // 1 distant, 2 point, 3 spot
    double intensity = 1;
    DbColour light{7, {}};
    Point<3> position, target;
};

struct DbSection : DbEntity {
    DbSection() { className = "AcDbSection"; }
    int state = 1;  // 1 plane, 2 boundary, 4 volume
    bool live = false;
    Vector<3> vertical{0, 0, 1};
    double heightAbove = 0, heightBelow = 0;
    std::vector<Point<3>> vertices;
    ObjectId settings = 0;

    Vector<3> normal() const;  // across its first line and the vertical direction
};

// ---- Pictures and hatches

struct DbRasterImage : DbEntity {
    DbRasterImage() { className = "AcDbRasterImage"; }
    Point<3> origin;
    Vector<3> u, v;  // of a pixel
    Vector<2> size;  // in pixels
    bool transparent = false, clipped = false, clipIsPolygon = false;
    std::vector<Point<2>> clip;  // in pixels
    ObjectId definition = 0;
};

struct DbWipeout : DbRasterImage {
    DbWipeout() { className = "AcDbWipeout"; }
};

struct DbHatch : DbEntity {
    struct PatternLine {
        double angle = 0;
        Point<2> base;
        Vector<2> offset;
    };
    struct LineEdge {
        Point<2> start, end;
    };
    struct ArcEdge {
        Point<2> centre;
        double radius = 0, startAngle = 0, endAngle = 0;
        bool clockwise = false;
    };
    struct EllipseEdge {
        Point<2> centre;
        Vector<2> majorAxis;
        double ratio = 1, startAngle = 0, endAngle = 0;
        bool clockwise = false;
    };
    struct SplineEdge {
        int degree = 3;
        std::vector<double> knots, weights;
        std::vector<Point<2>> controlPoints;
    };
    using Edge = std::variant<LineEdge, ArcEdge, EllipseEdge, SplineEdge>;
    struct Loop {
        int type = 0;                    // 1 external, 2 polyline, 4 derived, 8 text box, 16 outermost
        std::vector<Point<2>> vertices;  // of a polyline; all others have edges
        std::vector<double> bulges;
        std::vector<Edge> edges;
    };

    DbHatch() { className = "AcDbHatch"; }
    std::wstring pattern, gradient;
    bool solid = false, isGradient = false;
    int patternType = 1;  // 2 is custom-defined
    double elevation = 0, gradientAngle = 0;
    Vector<3> normal{0, 0, 1};
    std::vector<PatternLine> lines;
    std::vector<DbColour> gradientColours;
    std::vector<Loop> loops;
};

}  // namespace Zuv
