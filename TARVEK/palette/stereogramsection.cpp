/*
 * Draws a chart of directions on a shaded hemisphere and lets the user drag the active document's
 * eye and lights across it. The angle round the centre is the azimuth, the distance from it the
 * elevation, 90 degrees in the middle and 0 at the rim; toPoint and toDirection convert between
 * the two. hitTest finds the part under the mouse, track only remembers where it is dragged to,
 * and endTracking alone changes the document. Drawing reads the document each time, so a refresh
 * is no more than a redraw.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/input.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/palette/lightcolours.h"
#include "tarvek/palette/sections.h"
#include "tarvek/palette/settingspalette.h"
#include "tarvek/palette/viewmarkers.h"
#include "toolkit/thumbsettings.h"
#include "zuvcore/rounding.h"

using namespace Platform;
using Orbit = ViewParameters::Orbit;

namespace {

constexpr double degree = std::numbers::pi / 180;

// A hemisphere as the light shines on it, with few greys and soft all the same.
Image shadedHemisphere(int side, const Zuv::Vector<3>& light) {
    // Expects the light as a vector of length one, with x to the right, y down like the rows, and
    // z towards the viewer.
    const int radius = side / 2;
    std::vector<std::uint8_t> pixels(std::size_t(side) * std::size_t(side) * 4);
    // Rounding errors on their way to pixels not yet drawn, in this row and the next. Pixel column
    // c is kept at c + 1, so the neighbours at both edges need no check.
    std::vector<double> carried(std::size_t(side) + 2),
        below(std::size_t(side) + 2);  // one column more on both sides
    for (int row = 0; row < side; ++row) {
        for (int column = 0; column < side; ++column) {
            const double dx = column - radius, dy = row - radius;
            const double depth = double(radius) * radius - dx * dx - dy * dy;
            // Outside the circle the pixel stays all zero, alpha too, and so is transparent.
            if (depth < 0) continue;
            const Zuv::Vector<3> normal = Zuv::Vector<3>{dx, dy, std::sqrt(depth)}.unit();
            const std::size_t at = std::size_t(column) + 1;
            // The factor 1.1 gives full white before the normal meets the light exactly, from a
            // cosine of 1 / 1.1, about 24.6 degrees away.
            const double level = std::max(0.0, 1.1 * dot(light, normal)) + carried[at];
            // A level of 0.5 gives 31.5, rounded to 32, so grey 224. That stands for 32 / 63, and
            // the error of about -0.008 is passed on below.
            const int grey = std::min(192 + int(std::lround(63 * level)), 255);
            auto* pixel = &pixels[(std::size_t(row) * std::size_t(side) + std::size_t(column)) * 4];
            std::fill_n(pixel, 3, std::uint8_t(grey));
            pixel[3] = 255;
            // What was cut off at white is no rounding error; passed on, it would brighten the
            // pixels around.
            if (level > 1) continue;
            // Floyd-Steinberg dithering: the shares 7, 3, 5 and 1 sixteenths add up to the whole
            // error, so the average brightness is kept.
            const double error = level - (grey - 192) / 63.0;
            carried[at + 1] += error * 7 / 16;
            below[at - 1] += error * 3 / 16;
            below[at] += error * 5 / 16;
            below[at + 1] += error / 16;
        }
        // What was gathered for the next row becomes the current one; the used row has to be
        // cleared before it gathers again.
        carried.swap(below);
        std::ranges::fill(below, 0);
    }
    return Image::owning(std::move(pixels), {.width = side, .height = side, .form = PixelForm::Rgba});
}

// The sky over the target, north on top: where the eye and the lights stand. The user drags them; Option
// snaps to the main directions, Control or the right button goes below the horizon.
class StereoThumb final : public ThumbSettings {
public:
    static constexpr const char* ClassId = "tarvek.stereo";
    explicit StereoThumb(Object made) : ThumbSettings(made) {}

private:
    // Light i is part FirstLight + i, so every part from FirstLight up is a light, and hitTest,
    // draw and endTracking get its index by subtraction.
    enum Part { Nothing = 0, Camera = 100, FirstLight = 101 };
    static constexpr std::size_t mostLights = 5;

    // ---- Between the sky and the view

    Rect chart() const { return view().bounds().inset(8, 8); }
    Point centre() const {
        const Rect rect = chart();
        return {rect.x + rect.width / 2, rect.y + rect.height / 2};
    }
    double ring() const { return chart().width / 8; }  // 22.5 degrees

    // An elevation and its negative fall on the same point, so the chart alone does not tell them
    // apart; the marks do. At azimuth 90 and elevation 45 the point is two rings right of the
    // centre.
    Point toPoint(Orbit direction) const {
        const double distance = (90 - std::abs(direction.elevation)) * ring() / 22.5;
        return {centre().x + std::sin(direction.azimuth * degree) * distance,
                centre().y - std::cos(direction.azimuth * degree) * distance};
    }
    // The way back from toPoint. The squared distance is held at 16, four rings, so a point beyond
    // the rim counts as on the horizon. The azimuth comes out between -180 and 180.
    Orbit toDirection(Point where) const {
        const double east = (where.x - centre().x) / ring(), north = (centre().y - where.y) / ring();
        Orbit direction{std::atan2(east, north) / degree,
                        90 - 22.5 * std::sqrt(std::min(east * east + north * north, 16.0))};
        const std::uint32_t keys = currentModifiers();
        if (keys & (OptionKey | RightOptionKey)) {
            // The elevation at which a cube is seen isometrically, about 35.26 degrees. The limits
            // 17.63 and 62.63 lie halfway from it to 0 and to 90. An azimuth of 100 snaps to 90.
            const double isometric = std::atan(std::numbers::sqrt2 / 2) / degree;
            direction.azimuth = std::floor(direction.azimuth / 45 + 0.5) * 45;
            direction.elevation = direction.elevation < 17.63   ? 0
                                  : direction.elevation < 62.63 ? isometric
                                                                : 90;
        }
        // Comes after the snapping, so that both can be combined, giving -35.26 for example.
        if (mouseButton() == 2 || (keys & (ControlKey | RightControlKey))) direction.elevation *= -1;
        return direction;
    }

    // Lights beyond the fifth are neither drawn nor grabbed, nor do they shade the hemisphere.
    static std::size_t lightCount(const ViewParameters& settings) {
        return std::min(settings.lights.size(), mostLights);
    }
    static Orbit directionOf(const ViewLight& light) { return {light.azimuth, light.elevation}; }

    // ---- Drawing

    void drawCircle(Context& context, Point middle, double radius, bool filled = false) const {
        constexpr int corners = 64;
        for (int i = 0; i < corners; ++i) {
            const double angle = i * 2 * std::numbers::pi / corners;
            context.lineTo({middle.x + radius * std::cos(angle), middle.y + radius * std::sin(angle)});
        }
        context.closePath();
        filled ? context.fillPath() : context.strokePath();
    }
    void drawCamera(Context& context, Orbit direction) const {
        const Point at = toPoint(direction);
        // A blue ring tells an eye below the horizon from one at the same point above it.
        if (direction.elevation < 0) {
            context.setStrokeColour(Colour(0.1, 0.3, 1));
            context.setLineWidth(2);
            drawCircle(context, at, 8);
        }
        DrawEyeMark(context, at, centre());
    }
    void drawLight(Context& context, int light, Orbit direction) const {
        const auto [red, green, blue] = LightColour(light);
        const Colour colour(red / 255.0, green / 255.0, blue / 255.0);
        context.setFillColour(colour);
        context.setStrokeColour(colour);
        context.setLineWidth(2);
        // Filled above the horizon and on it, hollow below.
        drawCircle(context, toPoint(direction), 6, direction.elevation >= 0);
    }
    void updateHemisphere(const ViewParameters* settings) {
        // The direction used without a document or while no light is on.
        Zuv::Vector<3> towards{0.5, 0.5, 1};
        if (settings)
            for (std::size_t i = lightCount(*settings); i-- > 0;)
                if (const ViewLight& light = settings->lights[i]; light.intensity > 0) {
                    // Running from last to first, the loop leaves the direction of the first light
                    // that is on.
                    const double a = light.azimuth * degree, e = light.elevation * degree;
                    towards = {std::cos(e) * std::sin(a), -std::cos(a) * std::cos(e), std::sin(e)};
                }
        const int side = Zuv::RoundToPixel(chart().width);
        // Shading goes through every pixel, so the image is kept until its size or the light's
        // direction changes.
        if (side < 1 || (hemisphere && side == hemisphere.width() && towards == shadedFrom)) return;
        hemisphere = shadedHemisphere(side, towards.unit());
        shadedFrom = towards;
    }

    void draw(Context& context) override {
        const CTarvekDoc* document = ActiveDocument();
        updateHemisphere(document ? &document->view : nullptr);
        context.drawImage(chart(), hemisphere);
        context.setStrokeColour(Colour());
        context.setLineWidth(1);
        // Rings at elevations 67.5, 45, 22.5 and 0; the outermost is one unit smaller, to stay
        // inside the hemisphere's edge.
        for (int i = 1; i <= 4; ++i) drawCircle(context, centre(), i * ring() - (i == 4));
        DrawTargetMark(context, centre());
        if (!document) return;
        // Backwards, so the first light ends up on top, with the eye above all lights. hitTest
        // asks in the matching order: what is seen on top is what gets grabbed.
        for (std::size_t i = lightCount(document->view); i-- > 0;)
            if (const ViewLight& light = document->view.lights[i]; light.intensity > 0)
                drawLight(context, int(i), directionOf(light));
        drawCamera(context, document->view.orbitAngles());
        // The dragged mark is drawn besides the one at the old place, which the document still
        // holds until the mouse is released.
        if (dragged == Camera) drawCamera(context, dragDirection);
        if (dragged >= FirstLight) drawLight(context, dragged - FirstLight, dragDirection);
    }

    // ---- The mouse

    int hitTest(Point where) override {
        constexpr double reach = 10;
        const CTarvekDoc* document = ActiveDocument();
        if (!document) return Nothing;
        if ((where - toPoint(document->view.orbitAngles())).length() < reach) return Camera;
        for (std::size_t i = 0; i < lightCount(document->view); ++i) {
            const ViewLight& light = document->view.lights[i];
            if (light.intensity > 0 && (where - toPoint(directionOf(light))).length() < reach)
                return FirstLight + int(i);
        }
        return Nothing;
    }
    bool track(int part, Point where) override {
        dragged = part;
        dragDirection = toDirection(where);
        view().invalidate();
        return false;
    }
    void endTracking(Point where, bool cancelled) override {
        // Cleared before anything else, so the dragged mark also disappears after a cancelled
        // drag.
        const int part = std::exchange(dragged, Nothing);
        view().invalidate();
        CTarvekDoc* document = ActiveDocument();
        if (cancelled || !document) return;
        // Worked out again here, so the keys held at the release decide about snapping and the
        // horizon.
        const Orbit direction = toDirection(where);
        if (part == Camera) {
            document->view.orbitTo(direction);
        } else {
            ViewLight& light = document->view.lights[std::size_t(part - FirstLight)];
            // Lights keep azimuths from 0 to 360: -90 from toDirection becomes 270.
            light.azimuth = direction.azimuth < 0 ? direction.azimuth + 360 : direction.azimuth;
            light.elevation = direction.elevation;
        }
        document->showNewView();
    }

    int dragged = Nothing;
    Orbit dragDirection;
    Image hemisphere;
    Zuv::Vector<3> shadedFrom;
};

class StereogramSection final : public SettingsSection {
public:
    // windowWithChart() runs before the base constructor, so the chart's class is registered by
    // the time the window is created. It is static because no part of the object exists yet.
    StereogramSection() : SettingsSection(windowWithChart()) {
        chart = window.findControl({program().signature, 1});
    }
    void refresh() override { chart.invalidate(); }

private:
    static const char* windowWithChart() {
        ZuvHIObject::registerSubclass<StereoThumb>(StereoThumb::ClassId);
        return "Stereogram";
    }

    View chart;
};

}  // namespace

std::unique_ptr<SettingsSection> MakeStereogramSection() { return std::make_unique<StereogramSection>(); }
