#pragma once

#include <filesystem>
#include <set>

#include "dwg/database/entities.h"
#include "zuvcore/drawingcolour.h"
#include "zuvcore/handle.h"

namespace Zuv {

class DWGTarget;
class DrawingDatabase;

// A conversion can't go on with an entity. It is left out, and reading goes on.
struct DWGException : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Opens a drawing, leads a target through it, and answers what the target asks about the entity that it just
// gets.
class DWGHandler final : public Handlable {
public:
    // Names an object without a word about databases.
    struct ObjectIdHolder {
        ObjectId id = 0;
        explicit operator bool() const { return id != 0; }
    };

    // The entities of a block, or none. It is valid as long as its handler has the drawing open.
    class BlockContext {
    public:
        BlockContext() = default;
        BlockContext(const DrawingDatabase& drawing, const DbBlock& itsBlock)
            : database(&drawing), block(&itsBlock) {}
        explicit operator bool() const { return block; }

        std::wstring name() const;
        std::wstring xrefPath() const;  // of the drawing that holds its entities; mostly empty
        Point<3> origin() const;
        std::wstring description() const;
        std::wstring layoutName() const;
        std::size_t entityCount() const;
        const std::vector<HyperLinkInfo>& hyperlinks() const;

    private:
        friend class DWGHandler;

        const DrawingDatabase* database = nullptr;
        const DbBlock* block = nullptr;
        const DbBlockReference* reference = nullptr;  // whose attributes are being listed
        std::size_t attribute = 0;
    };

    // The target hears of progress and may be null. The flag gives aligned, rotated and radial dimensions
    // dumpers of their own.
    static Handle<DWGHandler> create(DWGTarget* target, bool separateDimensions);

    // ---- Files. A damaged drawing may open: the text then says what was wrong.
    bool openDrawing(const std::filesystem::path& file, std::wstring& error);
    void saveDrawing(const std::filesystem::path& file, std::wstring& error);
    void saveDrawingDXF(const std::filesystem::path& file, bool binary, std::wstring& error);

    // ---- The way through
    bool readDrawing(DWGTarget& target);
    bool readBlock(DWGTarget& target, const BlockContext& block);
    void setCurrentEntity(const DbEntity* entity) { current = entity; }
    const DbEntity* currentEntity() const { return current; }

    // ---- The whole drawing
    struct Header {
        int release = 0;  // 1009, 1012, 1014, 1015, 1018, 1021, 1024
        Extent<3> extents;
        Extent<2> limits;
        Extent<3> paperExtents;
        Extent<2> paperLimits;
        std::wstring dimensionStyle;  // its key
        bool tileMode = true;
        int pointMode = 0;
        double pointSize = 0;
        int insertionUnits = 0, attributeMode = 1;
        bool colourPlotStyles = true;
    };
    Header drawingHeader() const;
    int damagedRecords() const;  // which the drawing was opened without

    // ---- The current entity
    std::wstring entityHandle() const;
    DrawingColour entityColour(const DrawingColour& ofBlock) const;
    int lineWeight() const;
    bool thickness(double& result) const;  // false for none
    Vector<3> normal() const;
    bool hasReactors() const;
    std::wstring textStyleHandle() const;
    std::wstring linetypeName() const;
    // The layer's key. The other two keep their values where the drawing says nothing.
    std::wstring layerInfo(std::wstring& plotStyle, std::wstring& material) const;
    std::wstring materialName() const;
    // Converts it once more, with another text.
    bool attributeAsText(DWGTarget& target, const wchar_t* tag, const wchar_t* text);

    // ---- Blocks
    ObjectIdHolder blockOf() const;  // of a block reference or a dimension
    BlockContext openBlockContext(ObjectIdHolder block) const;
    bool clipBoundary(std::vector<Point<3>>& points, bool& isRectangle) const;
    struct Attributes {
        bool any = false;
        std::wstring block, reference;  // their keys
    };
    Attributes beginAttributes(BlockContext& context) const;
    struct Attribute {
        std::wstring tag, text;
        int flags = 0;  // 1 invisible, 2 constant
        bool hasLines = false;
        double height = 0, width = 0;
    };
    bool nextAttribute(BlockContext& context, Attribute& attribute);  // false after the last one

    // ---- Hatches
    struct HatchLines {
        Vector<2> offset;
        Point<2> base;
        double angle = 0;
    };
    struct HatchPattern {
        enum Kind { Solid, Lines, Gradient, Custom } kind = Solid;
        std::wstring name;
        double elevation = 0;
        Vector<3> normal{0, 0, 1};
        int loops = 0;
        std::vector<HatchLines> lines;
        struct GradientColour {
            std::uint32_t rgb = 0;  // 0x00RRGGBB
            std::int16_t index = 0;
        };
        std::array<GradientColour, 2> colours;
        double gradientAngle = 0;
    };
    bool hatchPattern(HatchPattern& pattern) const;
    int beginHatchLoop(int loop);  // how many edges it has: 0 when it is a polyline
    bool hatchPolylineLoop(int loop, std::vector<Point<2>>& vertices, std::vector<double>& bulges,
                           bool& isExternal) const;
    // Of the loop that was begun last. False for an edge of another kind.
    bool hatchLineEdge(unsigned edge, Point<2>& start, Vector<2>& vector) const;
    bool hatchArcEdge(unsigned edge, Point<2>& centre, double& radius, double& startAngle, double& endAngle,
                      bool& clockwise) const;
    bool hatchEllipseEdge(unsigned edge, Point<2>& centre, double& startAngle, double& endAngle,
                          bool& clockwise, Vector<2>& majorAxis, double& ratio) const;
    bool hatchSplineEdge(unsigned edge, std::vector<Point<2>>& points) const;

    // ---- Pictures, multilines, dimensions
    struct RasterImage {
        Point<3> origin;
        Vector<3> u, v;
        std::wstring file;  // empty when it isn't known: the rest is as it was
        bool transparent = false;
        std::vector<Point<2>> clip;
        Vector<2> size;
    };
    void rasterImage(RasterImage& image, DWGTarget& target);
    struct MLineStyle {
        struct Element {
            std::wstring linetype;
            DrawingColour colour;
        };
        std::vector<Element> elements;
        int flags = 0;
    };
    bool multilineStyle(ObjectIdHolder style, MLineStyle& result) const;
    struct DimensionStyle {
        DrawingColour extensionLines, dimensionLines, text;
        int textStyle = 0;
        std::wstring textStyleKey;
        double textHeight = 0, dimensionScale = 1, extensionBeyond = 0, extensionOffset = 0, lengthFactor = 1,
               alternateFactor = 1;
        int decimals = 0, alternateDecimals = 0;
        bool noFirstExtension = false, noSecondExtension = false, outsideHorizontal = false,
             insideHorizontal = false;
        std::wstring suffix;
        double scale = 1;
    };
    DimensionStyle dimensionStyle(DWGTarget& target) const;
    void dimensionBlock(Point<3>& position, std::wstring& block) const;

    // Of the cut of a section: one for live ones, one for all others.
    struct SectionLook {
        std::wstring linetype, hatchPattern;
        int lineWeight = 0;
    };
    SectionLook sectionLook() const;

    // ---- Plot styles, which stand in files of their own
    struct PlotStyleTable : Handlable {
        struct Info {
            std::wstring lineType;
            DrawingColour colour;
            int colourKind = 2;  // 0 by layer, 1 by block, 2 its own
            int screening = 100;
            double lineWeight = 0;
            std::wstring fillStyle;
            bool grayscale = false;
        };
        std::wstring path;
        std::map<std::wstring, Info> styles;
    };
    static Handle<PlotStyleTable> loadPlotStyleTable(const std::filesystem::path& file);

private:
    DWGHandler(DWGTarget* itsTarget, bool separate);
    ~DWGHandler() override;

    bool readTables(DWGTarget& to);
    bool readLayers(DWGTarget& to) const;
    bool readTextStyles(DWGTarget& to) const;
    void readViews(DWGTarget& to);
    bool readSun(DWGTarget& to) const;
    bool readLayouts(DWGTarget& to);
    void dump(const DbEntity& entity, DWGTarget& to) const;
    BlockContext modelSpaceContext() const;
    BlockContext paperSpaceContext() const;
    std::wstring imagePath(ObjectId definition, DWGTarget& to);
    template <class Edge>
    const Edge* hatchEdge(unsigned edge) const;

    DWGTarget* const target;
    const bool separateDimensions;
    std::unique_ptr<DrawingDatabase> database;
    const DbEntity* current = nullptr;
    std::unique_ptr<DbEntity> changedAttribute;
    std::vector<DbHatch::Edge> hatchEdges;  // of the loop that was begun last
    std::set<ObjectId> visitedBlocks;       // which the target has got
    std::map<ObjectId, std::wstring> imagePaths;
};

// Of a drawing's colour. Where the flag says so, "by block" is the given colour, and "by layer" index 0.
DrawingColour ToDrawingColour(const DbColour& colour, bool resolveByBlock, const DrawingColour& ofBlock);

}  // namespace Zuv
