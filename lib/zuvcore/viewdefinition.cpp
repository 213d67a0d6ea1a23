/*
 * Works out where the eye of a saved view stands, fits and checks views, and turns them into
 * fixed-size records and the bytes of drawing files. A ViewDefinition is packed into a ViewRecord,
 * which both raw writers take. ViewDirection() is the base of the eye point and of the test for a
 * vertical view, which in turn settles the angle that the header stores. Parallel and perspective
 * views share their fields but read them differently, so look at parallel before using rotation,
 * bearing or roll.
 */
#include "zuvcore/viewdefinition.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Zuv {
namespace {

// The two bounds keep the tangent of half the angle finite and above 0; FitViewWindow() divides by
// it.
constexpr double SmallestViewAngle = std::numbers::pi / 1800;
constexpr double LargestViewAngle = std::numbers::pi - SmallestViewAngle;

bool AreFinite(std::initializer_list<double> values) {
    return std::all_of(values.begin(), values.end(), [](double v) { return std::isfinite(v); });
}
bool IsFinite(const Vector<3>& v) { return AreFinite({v.x, v.y, v.z}); }

}  // namespace

bool SectionCubeIsValid(const SectionCube& cube) {
    return IsFinite(ToVector(cube.origin)) &&
           std::all_of(cube.edges.begin(), cube.edges.end(),
                       [](const auto& edge) { return IsFinite(edge) && edge.length() >= 10; });
}

// A unit vector. Bearing 0 looks along -y and bearing pi/2 along +x; a positive elevation looks
// down.
Vector<3> ViewDirection(double bearing, double elevation) {
    return {std::sin(bearing) * std::cos(elevation), -std::cos(bearing) * std::cos(elevation),
            -std::sin(elevation)};
}

Point<3> ViewSettings::eyePoint() const {
    // A parallel view ignores its bearing, and an unrotated one its rotation too. The defaults,
    // elevation pi/2 and distance 1e7, put the eye 1e7 above the target.
    const double towards = !parallel ? rotation + bearing : unrotated ? 0 : rotation;
    return target - distance * ViewDirection(towards, elevation);
}

int ViewSettings::verticalSense() const {
    const Vector<3> direction = ViewDirection(rotation + bearing, elevation);
    // The cross product with the z axis is as long as the horizontal part of the direction. The
    // tolerance is needed because the cosine of pi/2 doesn't come out as exactly 0.
    if (direction.cross({0, 0, 1}).length() > 1e-6) return 0;
    return direction.z >= 0 ? 1 : -1;
}

Angle ViewSettings::rotationAngle() const {
    // Rotation counts only when the line of sight is vertical: looking down gives roll + rotation,
    // looking up roll - rotation, and any other view roll alone.
    if (!parallel) return Angle::fromRadians(roll - verticalSense() * rotation);
    return unrotated ? Angle() : Angle::fromRadians(rotation);
}

void ViewDefinition::setProjection(Projection kind) {
    parallel = kind != Perspective;
    unrotated = kind == ParallelUnrotated;
}

void ViewRecord::addSectionPlane(std::uint32_t index, const Plane& plane) {
    if (index < std::min<std::size_t>(planeCount, planes.size()))
        planes[index] = {plane.normal(), plane.project({0, 0, 0})};
}

std::vector<Plane> ViewRecord::sectionPlanes() const {
    std::vector<Plane> result;
    for (std::size_t i = 0; i < std::min<std::size_t>(planeCount, planes.size()); ++i)
        result.emplace_back(planes[i].normal, planes[i].point);
    return result;
}

ViewRecord PackViewDefinition(const ViewDefinition& view) {
    ViewRecord record{view};
    // Has to be set before the loop, as addSectionPlane() ignores an index that isn't below it.
    record.planeCount = std::min(view.sectionPlanes.size(), record.planes.size());
    for (std::uint32_t i = 0; i < record.planeCount; ++i) record.addSectionPlane(i, view.sectionPlanes[i]);
    return record;
}

ViewDefinition UnpackViewDefinition(const ViewRecord& record) { return {record, record.sectionPlanes()}; }

double ClampViewAngle(double angle) {
    // Zero, negative and NaN angles fail the comparison and become 60 degrees, whereas 0.001
    // radians is raised to 0.1 degrees.
    return angle > 1e-6 ? std::clamp(angle, SmallestViewAngle, LargestViewAngle) : std::numbers::pi / 3;
}

bool FitViewWindow(ViewDefinition& view, const Point<2>& corner, const Point<2>& opposite) {
    const Extent<2> limits({-CoordinateLimit, -CoordinateLimit}, {CoordinateLimit, CoordinateLimit});
    Extent<2> box(corner, opposite);
    for (int k = 0; k < 2; ++k)
        if (box.max[k] - box.min[k] < 1) {
            // Grown about its middle: a side from 3 to 3 becomes 2.5 to 3.5.
            const double middle = (box.min[k] + box.max[k]) / 2;
            box.min[k] = middle - 0.5;
            box.max[k] = middle + 0.5;
        }
    if (box.isInside(limits)) {
        view.window = box;
        return true;
    }
    if (view.parallel || view.projection <= 100) {
        view.window = limits & box;
        return false;
    }

    // A wider view angle shows the same with smaller coordinates. First into what the widest one can show.
    const double tangent = std::tan(ClampViewAngle(view.viewAngle) / 2);
    // Window coordinates times the tangent must stay the same, so this is the largest coordinate
    // that still fits at the widest angle. From 60 degrees it is about 1985 times CoordinateLimit.
    const double reach = CoordinateLimit * std::tan(LargestViewAngle / 2) / tangent;
    bool whole = true;
    double farthest = 0;
    for (int k = 0; k < 2; ++k) {
        if (box.max[k] - box.min[k] <= 2 * reach) {
            // The side is short enough but may lie too far out, so it is moved, not cut, and whole
            // stays true. With a reach of 100, 90 to 130 moves by -30 and becomes 60 to 100.
            const double shift = std::max(-reach - box.min[k], 0.0) + std::min(reach - box.max[k], 0.0);
            box.min[k] += shift;
            box.max[k] += shift;
        } else {
            box.min[k] = -reach;
            box.max[k] = reach;
            whole = false;
        }
        farthest = std::max({farthest, std::abs(box.min[k]), std::abs(box.max[k])});
    }
    // One scale for both axes keeps the window's proportions. With a scale of 2, 60 degrees open
    // to about 98 and the coordinates are halved. As farthest is at most reach, the angle stays
    // within LargestViewAngle.
    const double scale = farthest / CoordinateLimit;
    view.viewAngle = 2 * std::atan(tangent * scale);
    view.secondAngle = ClampViewAngle(view.secondAngle);
    view.window = Extent<2>({box.min.x / scale, box.min.y / scale}, {box.max.x / scale, box.max.y / scale});
    return whole;
}

bool WindowPhotoIsValid(const ViewRecord& record) {
    const Extent<2>& window = record.window;
    if (!AreFinite({window.min.x, window.min.y, window.max.x, window.max.y, record.rotation, record.viewAngle,
                    record.secondAngle, record.distance, record.bearing, record.elevation, record.roll}) ||
        !IsFinite(ToVector(record.target)) || window.isEmpty() || record.distance < 0 ||
        record.planeCount > record.planes.size())
        return false;
    for (std::uint32_t i = 0; i < record.planeCount; ++i)
        if (!IsFinite(ToVector(record.planes[i].point))) return false;
    // Looked for before SectionCubeIsValid() is asked, which would refuse an edge of length 0 for
    // being shorter than 10.
    for (const Vector<3>& edge : record.sectionCube.edges)
        if (edge.length() == 0) return true;  // there is no section cube
    return SectionCubeIsValid(record.sectionCube);
}

namespace {

template <class T>
void Put(const RawBytes& write, T value) {
    // Writes the value as it lies in memory, so its type sets the width, and callers cast to the
    // width that the form needs.
    write(&value, sizeof value);
}

std::uint16_t HeaderWord(const ViewRecord& record) {
    constexpr std::pair<int, int> byLines[] = {{11, 0x4000}, {12, 0x2000}, {13, 0x8000}, {14, 0x8000}};
    constexpr std::pair<int, int> byProjection[] = {{2, 0x0100}, {3, 0x0700},   {4, 0x0300},   {5, 0x0500},
                                                    {6, 0x0600}, {101, 0x0080}, {102, 0x0080}, {103, 0x0080}};
    const auto lookUp = [](const auto& table, int code, int otherwise) {
        for (const auto& [key, bits] : table)
            if (key == code) return bits;
        return otherwise;
    };
    // A view with default settings gives 0x18CF: 0x000F for the parts, 0x0040 for parallel, the
    // constant 0x0800, 0x1000 for lines that aren't in the table and 0x0080 for projection 103.
    return static_cast<std::uint16_t>((record.shownParts & 15) | (record.parallel ? 0x40 : 0) | 0x0800 |
                                      lookUp(byLines, record.lines, 0x1000) |
                                      lookUp(byProjection, record.projection, 0));
}

}  // namespace

void WriteViewHeaderRaw(const ViewRecord& record, const RawBytes& write) {
    Put(write, HeaderWord(record));
    // Turns the literal zeros into doubles as well, so the header takes 2 + 17 * 8 = 138 bytes.
    const auto put = [&](std::initializer_list<double> values) {
        for (double value : values) Put(write, value);
    };
    const Point<3> eye = record.eyePoint(), &target = record.target;
    const double scale = !record.parallel && record.projection <= 100 ? 0.25 : 1;
    const Extent<2>& window = record.window;
    put({eye.x, eye.y, eye.z, target.x, target.y, target.z, record.viewAngle,
         record.rotationAngle().radians()});
    put({window.min.x * scale, window.min.y * scale, 0, window.max.x * scale, window.max.y * scale, 0});
    put({0, 0, 0});
}

std::optional<Quark> WriteViewRaw(const ViewRecord& record, const RawBytes& write) {
    const auto byte = [&](std::int32_t value) { Put(write, static_cast<std::uint8_t>(value)); };
    const auto word = [&](std::int32_t value) { Put(write, static_cast<std::uint16_t>(value)); };
    byte(record.expandView);
    byte(record.blackAndWhite);
    byte(record.smoothFade);
    // Rotation and roll change places with the kind of view: here roll for a parallel one, and its
    // rotation after secondAngle.
    Put(write, record.parallel ? record.roll : record.rotation);
    byte(record.projection);
    Put(write, record.secondAngle);
    Put(write, record.parallel ? record.rotation : record.roll);

    const bool unnamed = !record.drawingStyle && !record.inclusionList && !record.intersectionLines;
    // A plain parallel view ends after the 28 bytes above.
    if (record.parallel && !record.unrotated && !record.mirrored && unnamed) return {};
    word(record.lines);
    word(record.unrotated);
    if (record.clipKind == 2 || (record.clipKind == 1 && record.planeCount > 0)) {
        // Bits 4 and 8 mark a missing style, so closed solids with both styles set give 3. This
        // branch ends the data: mirrored and the perspective fields aren't written after it.
        word(1 | (record.closeSectionedSolids ? 2 : 0) | (record.sectionLinestyle ? 0 : 4) |
             (record.sectionMatstyle ? 0 : 8));
        return record.sectionLinestyle ? record.sectionLinestyle : Quark(L"DEFAULT");
    }
    word(0);
    byte(record.mirrored);
    if (!record.parallel) {
        Put(write, record.bearing);
        Put(write, record.elevation);
        Put(write, record.distance);
        byte(record.simplifyLights);
    }
    if (unnamed) return {};
    return record.drawingStyle ? record.drawingStyle : Quark(L"");
}

}  // namespace Zuv
