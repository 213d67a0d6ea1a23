#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "zuvcore/angle.h"
#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"

// What a drawing holds beside its entities: tables, blocks and what entities refer to. Absent values are the
// format's defaults.
namespace Zuv {

struct DbEntity;

// Objects name each other by number, which files write in hexadecimal. 0 is none.
using ObjectId = std::uint64_t;
std::wstring HandleText(ObjectId id);

struct DbObject {
    ObjectId id = 0;

    DbObject() = default;
    DbObject(const DbObject&) = default;
    DbObject& operator=(const DbObject&) = default;
    virtual ~DbObject() = default;
};

struct DbColour {
    static constexpr int ByBlock = 0, ByLayer = 256;

    int index = ByLayer;               // in the drawing's colour table, from 1
    std::optional<std::uint32_t> rgb;  // 0xRRGGBB: a true colour, whatever the index

    bool isByBlock() const { return !rgb && index == ByBlock; }
    bool isByLayer() const { return !rgb && index == ByLayer; }
};

struct HyperLinkInfo {
    std::wstring name, description, display, subLocation;
};

// ---- Tables

struct DbRecord : DbObject {  // of a table; the same name in any case is the same record
    std::wstring name;
    bool fromOtherDrawing = false;
};

struct DbLinetype : DbRecord {};

struct DbLayer : DbRecord {
    DbColour colour{7, {}};
    bool off = false, frozen = false, locked = false, plotted = true;
    int lineWeight = -3;
    ObjectId linetype = 0, material = 0, plotStyle = 0;
};

struct DbTextStyle : DbRecord {
    bool isShapeFile = false, vertical = false;
    double height = 0, widthFactor = 1;
    std::wstring typeface;
    std::uint32_t font = 0;  // 0x2000000 bold, 0x1000000 italic, character set * 256 + pitch and family
};

// The variables of dimensions by their group numbers, as far as they are asked for.
struct DimensionVariables {
    DbColour extensionLines{0, {}}, dimensionLines{0, {}}, text{0, {}};     // DIMCLRE, DIMCLRD, DIMCLRT
    ObjectId textStyle = 0;                                                 // DIMTXSTY
    double textHeight = 2.5, scale = 1, extensionBeyond = 1.25;             // DIMTXT, DIMSCALE, DIMEXE
    double extensionOffset = 0.625, lengthFactor = 1, alternateFactor = 1;  // DIMEXO, DIMLFAC, DIMALTF
    int decimals = 2, alternateDecimals = 2;                                // DIMDEC, DIMALTD
    bool noFirstExtension = false, noSecondExtension = false;               // DIMSE1, DIMSE2
    bool outsideHorizontal = false, insideHorizontal = false;               // DIMTOH, DIMTIH
    std::wstring suffix;                                                    // DIMPOST
};

struct DbDimensionStyle : DbRecord {
    DimensionVariables variables;
};

// A saved view, or what a window of the drawing showed last.
struct DbView : DbRecord {
    Point<3> target;
    Vector<3> direction{0, 0, 1};  // from the target to the eye
    Point<2> centre;               // across the direction, from the target
    double width = 1, height = 1, lens = 50, frontClip = 0, backClip = 0;
    int renderMode = 0;
    bool perspective = false, ofPaper = false;
    ObjectId liveSection = 0, sun = 0;
};

struct DbBlock : DbRecord {
    Point<3> base;
    std::wstring description;
    std::wstring otherDrawing;  // which holds its entities
    ObjectId layout = 0;        // of model and paper space
    bool defined = false;       // references may name blocks that aren't there
    std::vector<std::unique_ptr<DbEntity>> entities;
    std::vector<HyperLinkInfo> hyperlinks;
};

// ---- Objects

struct DbDictionary : DbObject {
    std::map<std::wstring, ObjectId> entries;
};

struct DbPlotStyleName : DbObject {
    std::wstring name;
};

struct DbMaterial : DbObject {
    std::wstring name;
};

struct DbLayout : DbObject {
    std::wstring name, pageSetup, plotView;
    ObjectId block = 0;
    double paperWidth = 0, paperHeight = 0;
    std::array<double, 4> margins{};  // left, bottom, right, top
    Point<2> plotOrigin, imageOrigin;
    std::array<Point<2>, 2> window, limits;
    std::array<Point<3>, 2> extents;
    double scaleNumerator = 1, scaleDenominator = 1, standardScale = 1;
    bool usesStandardScale = false, centred = false;
    int plotUnits = 0, rotation = 0, plotType = 0;
};

struct DbMlineStyle : DbObject {
    struct Element {
        double offset = 0;
        DbColour colour;
        ObjectId linetype = 0;
    };
    std::wstring name;
    int flags = 0;  // as files have them
    std::vector<Element> elements;
};

struct DbImageDefinition : DbObject {
    std::wstring file;
};

// Cuts off what a block reference shows outside a boundary.
struct DbSpatialFilter : DbObject {
    std::vector<Point<2>> boundary;     // two points are corners of a rectangle
    std::array<Matrix<3>, 2> matrices;  // both transforms as files store them, acting on rows
    std::array<Vector<3>, 2> translations;
    bool enabled = true;
};

struct DbSun : DbObject {
    bool on = true, castsShadows = true, daylightSaving = false;
    double intensity = 1;
    DbColour colour{7, {}};
    int julianDay = 0, milliseconds = 0;
};

// How sections look, by their type (1 live, 4 three-dimensional) and the kind of geometry (2 is the fill).
struct DbSectionSettings : DbObject {
    struct Look {
        int type = 0, geometry = 0;
        std::wstring hatchPattern, linetype;
        int lineWeight = 0;
    };
    std::vector<Look> looks;
};

// ---- Values that hold for the whole drawing

struct DbHeader {
    std::string version = "AC1009";                 // of the format that the drawing was read in
    std::array<Point<3>, 2> extents, paperExtents;  // minimum and maximum; crossed when never computed
    std::array<Point<2>, 2> limits, paperLimits;
    ObjectId dimensionStyle = 0;
    bool tileMode = true, colourPlotStyles = true;
    int pointMode = 0, insertionUnits = 0, attributeMode = 1;
    double pointSize = 0;
    Angle latitude = Angle::fromDegrees(37.795), longitude = Angle::fromDegrees(-122.394), north;
    int timeZone = -8000;
};

}  // namespace Zuv
