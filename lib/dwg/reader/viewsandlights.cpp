/*
 * Puts the drawing's units, views and directional lights into the model. Both kinds of view go
 * through addView, which drops those without a usable size, direction or lens. Distant lights and
 * the sun meet in addLight, which wants the direction towards the light; for the sun it is worked
 * out from time and place first.
 */
#include <cmath>

#include "dwg/entityaxes.h"
#include "dwg/reader/sunposition.h"
#include "dwg/reader/zuvtarvedwgreader.h"
#include "zuvtarve/upright.h"

// What a drawing says about the whole scene.
namespace Zuv {
namespace {

// By the drawing's number for its units, from 1.
constexpr ModelUnits drawingUnits[] = {
    {1, Inch},
    {1, Foot},
    {5280, Foot},
    {1, Millimetre},
    {1, Centimetre},
    {1, Metre},
    {1, Kilometre},
    {0.001, Thou},
    {1, Thou},
    {3, Foot},
    {0.0001, Micrometre},
    {0.001, Micrometre},
    {1, Micrometre},
    {10, Centimetre},
    {10, Metre},
    {100, Metre},
    {1000000, Kilometre},
    {149598000, Kilometre},
    {9460730472580.8, Kilometre},
    {30856802500000, Kilometre},
};

// Red is in bits 16 to 23, green in 8 to 15 and blue in 0 to 7, so 0xFF8000 becomes 1, 0.502, 0. A
// colour that isn't given as RGB counts as white.
Rgb LightColour(const DrawingColour& colour) {
    if (!colour.isRGB()) return {1, 1, 1};
    const auto part = [&](int shift) { return double(colour.rgba() >> shift & 0xFF) / 255; };
    return {part(16), part(8), part(0)};
}

}  // namespace

bool ZuvTarveDWGReader::beginDrawing() {
    const int units = drawing->drawingHeader().insertionUnits;
    // The numbers start at 1, so 4 takes the fourth entry, millimetres. Zero and numbers past the
    // table leave the model's units as they are.
    if (useDrawingUnits && units >= 1 && units <= int(std::size(drawingUnits)))
        model->setUnits(drawingUnits[units - 1]);
    return true;
}

bool ZuvTarveDWGReader::activeViewport(const View& view) {
    if (model->views.empty()) addView(view, L"*ACTIVE");  // a window in parts has several
    return true;
}

bool ZuvTarveDWGReader::namedView(const View& view, const std::wstring& name, const std::wstring&,
                                  bool ofPaper) {
    if (!ofPaper) addView(view, name);
    return true;
}

void ZuvTarveDWGReader::addView(const View& view, const std::wstring& name) {
    const bool hasArea = view.height > 0 && view.width > 0;
    // These tests come before direction.unit() and the divisions by height and lens below. Written
    // as !(x > 0), they turn away NaN as well.
    if (!hasArea || !(view.direction.length() > 0) || (view.perspective && !(view.lens > 0))) return;
    // The centre is where the eye and its target have moved to, across the direction of view.
    const Vector<3> moved =
        EntityAxes(view.direction.unit())
            .preMultiply(view.perspective ? Vector<3>() : Vector<3>{view.centre.x, view.centre.y, 0});
    // Who looks straight down sees north at the top.
    const Vector<3> back = IsUpright(view.direction) ? Vector<3>{0, 0, view.direction.z} : view.direction;
    NamedView found;
    found.name = name;
    // Eye and target move by the same amount, so the line of sight stays parallel to back.
    found.eye = view.target + back + moved;
    // This member takes the point looked at, not a direction.
    found.direction = ToVector(view.target + moved);
    found.aspect = view.width / view.height;
    found.parallel = !view.perspective;
    found.lens = view.perspective ? 103 : 0;
    constexpr double filmDiagonal = 42.06476488041321;  // millimetres
    // In perspective this is the tangent of half the angle across the picture's diagonal: a lens
    // of 50 gives 0.42. In a parallel view it is half the diagonal itself: 40 by 30 gives 25.
    found.halfSize =
        view.perspective ? filmDiagonal / view.lens / 2 : std::hypot(view.width, view.height) / 2;
    model->views.push_back(found);
}

bool ZuvTarveDWGReader::light(bool on, int kind, double intensity, const DrawingColour& colour,
                              const Vector<3>& direction, bool castsShadows) {
    constexpr int distant = 1;
    // The drawing says where the light shines to, and addLight wants where it comes from, hence
    // the minus.
    if (kind == distant) addLight(on, intensity, colour, -direction, castsShadows);
    return true;
}

bool ZuvTarveDWGReader::sun(const Sun& sun) {
    const Vector<3> towards = SunDirection(UniversalTime(sun), sun.latitude, sun.longitude);
    // The drawing's north may lie beside its y axis.
    const auto turned = UniformTransform<3>::makeRotation(-sun.north, {0, 0, 1});
    addLight(sun.on, sun.intensity, sun.colour, turned.preMultiply(towards), sun.castsShadows);
    return true;
}

void ZuvTarveDWGReader::addLight(bool on, double intensity, const DrawingColour& colour,
                                 const Vector<3>& towards, bool castsShadows) {
    ModelLight light;
    light.on = on;
    light.intensity = intensity;
    light.colour = LightColour(colour);
    light.castsShadows = castsShadows;
    // A light from straight above or below has no bearing, so its azimuth keeps the default. A
    // direction of zero length leaves both angles alone.
    if (towards.x != 0 || towards.y != 0) light.azimuth = -Vector<2>{towards.x, towards.y}.bearing();
    if (towards.length() > 0) light.elevation = -towards.elevation();
    model->lights.push_back(light);
}

}  // namespace Zuv
