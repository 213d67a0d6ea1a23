#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <numbers>
#include <optional>
#include <vector>

#include "zuvcore/drawinggeometry.h"
#include "zuvcore/quark.h"

// What the saved views of a drawing show and how. Angles are in radians.
namespace Zuv {

// A box by its origin and three edges. It isn't in use while an edge has no length.
struct SectionCube {
    Point<3> origin;
    std::array<Vector<3>, 3> edges;
};
bool SectionCubeIsValid(const SectionCube& cube);  // finite, every edge at least 10 units long

struct ViewSettings {
    Extent<2> window{{-CoordinateLimit, -CoordinateLimit}, {CoordinateLimit, CoordinateLimit}};
    bool parallel = true;    // otherwise perspective
    bool unrotated = false;  // a parallel view without bearing and rotation
    double rotation = 0;     // added to the bearing of a perspective view
    double viewAngle = 0;    // opening of a perspective view
    double secondAngle = 0;  // the same
    Point<3> target;         // the point looked at
    double distance = 1e7;   // from the eye to the target
    double bearing = std::numbers::pi;
    double elevation = std::numbers::pi / 2;  // downwards
    double roll = 0;                          // of a perspective view, about its direction
    std::int32_t projection = 103;            // above 100: perspective kinds
    std::int16_t shownParts = 15;             // bits for linestyles, texts, selections and photos
    bool blackAndWhite = false, mirrored = false, intersectionLines = false;
    std::int32_t lines = 0;       // wires, or one of the ways to hide what lies behind
    std::int32_t smoothFade = 0;  // of smooth edges: full, partial or left out
    std::int32_t expandView = 0;  // a flag, as are these two
    std::uint8_t simplifyLights = 0, closeSectionedSolids = 1;
    Quark sectionLinestyle{L"DEFAULT"}, sectionMatstyle{L"DEFAULT"};
    std::int32_t clipKind = 0;  // 1 or 2 when section planes are in use
    SectionCube sectionCube;
    Quark drawingStyle, inclusionList;  // the text of the list

    Point<3> eyePoint() const;
    int verticalSense() const;  // 1 when looking straight up, -1 straight down, otherwise 0
    Angle rotationAngle() const;
};

// A view to work on.
struct ViewDefinition : ViewSettings {
    enum Projection { Parallel, ParallelUnrotated, Perspective };

    std::vector<Plane> sectionPlanes;

    void setProjection(Projection kind);
    void setViewAngles(double angle) { viewAngle = secondAngle = angle; }
};

// A view as records keep it: of fixed size and without pointers to anything of its own.
struct ViewRecord : ViewSettings {
    struct SectionPlane {
        Vector<3> normal{0, 0, 1};
        Point<3> point;  // the one nearest to the origin
    };

    std::uint32_t planeCount = 0;
    std::array<SectionPlane, 6> planes;

    void addSectionPlane(std::uint32_t index, const Plane& plane);  // ignored unless below planeCount
    std::vector<Plane> sectionPlanes() const;
};

ViewRecord PackViewDefinition(const ViewDefinition& view);  // keeps the first 6 section planes
ViewDefinition UnpackViewDefinition(const ViewRecord& record);

Vector<3> ViewDirection(double bearing, double elevation);

// To between 0.1 and 179.9 degrees; no angle at all becomes 60 degrees.
double ClampViewAngle(double angle);

// Makes the box of the two corners the view's window, at least 1 wide and within the range of coordinates:
// where the view's kind allows it by opening the view angle. False when something had to be cut off.
bool FitViewWindow(ViewDefinition& view, const Point<2>& corner, const Point<2>& opposite);

// Whether a stored view is sound enough to be shown in a photo of a window.
bool WindowPhotoIsValid(const ViewRecord& record);

// The form in drawing files, in two parts. The second one ends with a name, if the result is one, which the
// caller writes as a data block.
using RawBytes = std::function<void(const void* data, std::size_t size)>;
void WriteViewHeaderRaw(const ViewRecord& record, const RawBytes& write);
std::optional<Quark> WriteViewRaw(const ViewRecord& record, const RawBytes& write);

}  // namespace Zuv
