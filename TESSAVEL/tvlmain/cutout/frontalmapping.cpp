/*
 * Writes which way a document is seen as a line of text, and turns the frames of cutouts read from
 * a file from the direction there to the direction here. For a cube map the direction depends on
 * the place, so the eye is stored and the direction worked out for each cutout; otherwise one
 * normal serves for all.
 */
#include "tvlmain/cutout/frontalmapping.h"

#include <cmath>
#include <cwchar>

#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/document/document.h"
#include "zuvcore/format.h"
#include "zuvcore/transform.h"

using Zuv::Vector;

namespace {
constexpr int Version = 2;
constexpr double SameDirection = 0.01;  // the sine between two
}  // namespace

FrontalMapping::Frontal FrontalMapping::of(const VumoDocument& document) {
    if (document.isCubeMap()) return {true, ToVector(document.camera.eye)};
    return {false, document.backgroundPlaneAt(0).normal()};
}

// The eye is scaled to the document's unit before it is subtracted: a file's eye at (0, 0, 2) with
// a worldUnit of 10 lies at (0, 0, 20) here.
Vector<3> FrontalMapping::Frontal::at(const Zuv::Point<3>& place, double worldUnit) const {
    return isCubeMap ? (ToVector(place) - value * worldUnit).unit() : value;
}

std::wstring FrontalText(const VumoDocument& document) {
    const FrontalMapping::Frontal f = FrontalMapping::of(document);
    return Zuv::FormatWideString(L"%d %d %.15f/%.15f/%.15f", Version, f.isCubeMap ? 1 : 0, f.value.x,
                                 f.value.y, f.value.z);
}

// A text of another form or version leaves before empty, and apply then starts from the frame's
// own w. The format must match that of FrontalText.
FrontalMapping::FrontalMapping(const VumoDocument& document, const std::wstring& fromFile)
    : now(of(document)) {
    int version = 0, cubeMap = 0;
    Vector<3> v;
    if (std::swscanf(fromFile.c_str(), L"%d %d %lf/%lf/%lf", &version, &cubeMap, &v.x, &v.y, &v.z) == 5 &&
        version == Version)
        before = {cubeMap != 0, cubeMap ? v : v.unit()};
}

void FrontalMapping::apply(SurfaceFrame& frame, const CutoutSettings& settings, const Zuv::Point<3>& place,
                           double worldUnit) const {
    if (!settings.frontal || settings.sourceInfo.is3D) return;
    const Vector<3> from = before ? before->at(place, worldUnit) : frame.w, to = now.at(place);
    const Vector<3> across = from.cross(to);
    // The length is the sine of the angle, as both are unit vectors. Below 0.01, about 0.6
    // degrees, the axis would be unreliable.
    if (!(across.length() >= SameDirection)) return;  // also what is no number

    using Rotation = Zuv::UniformTransform<3>;
    Rotation turn = Rotation::makeRotation(Zuv::Angle::fromXY(dot(from, to), across.length()), across.unit());
    // An upright one stays so. From straight above there is no such way.
    const Vector<2> a{from.x, from.y}, b{to.x, to.y};
    // Only the horizontal parts count here, and the signed angle turns about z: from (0, 1) to (1,
    // 0) it is -90 degrees.
    if (settings.vertical && a.length() > SameDirection && b.length() > SameDirection)
        turn = Rotation::makeRotation(Zuv::Angle::fromXY(dot(a, b), a.cross(b)), {0, 0, 1});
    for (Vector<3>* axis : {&frame.u, &frame.v, &frame.w}) *axis = turn.preMultiply(*axis);
}
