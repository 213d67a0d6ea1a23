/*
 * Draws the cutout tool's preview and lets the user move the hook of a flat source by dragging a
 * cross. Drawing first brings the cached picture up to date through render(), then lays the cross
 * and an optional frame over it. toView and toImage convert between image pixels and the view, and
 * they must stay exact inverses for the cross to follow the mouse. A press goes through hitTest,
 * beginTracking, track and endTracking, and the last two change the settings by way of moveHook.
 */
#include "tessavel/tools/cutout/cutoutthumb.h"

#include <cmath>
#include <cstring>

#include "platform/context.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutpreview.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

CSetCutout* shownSettings() {
    SetCutout* panel = CutoutPanel();
    return panel ? &panel->settings : nullptr;
}
// Null without a panel or when the source has no image. toView and toImage use the result
// unchecked, so their callers must have made sure of an image.
const RasterTexture* flatSource() {
    const CSetCutout* settings = shownSettings();
    return settings ? settings->source().image.get() : nullptr;
}

}  // namespace

// Copies the settings now and looks the panel up again when the returned function runs, so a panel
// must exist both times. Just the hook is put back; other settings changed meanwhile stay.
std::function<void()> CutoutThumb::keepSettings() {
    return [kept = shownSettings()->current()] {
        CutoutSettings& settings = shownSettings()->current();
        settings.hookPoint = kept.hookPoint;
        settings.hookType = kept.hookType;
    };
}

// ---- The cross

Point CutoutThumb::toView(const Zuv::Point<2>& pixel) const {
    const Rect bounds = view().bounds();
    const RasterTexture& image = *flatSource();
    const CutoutSettings& s = shownSettings()->current();
    const double step = CutoutPreviewStep(image, s, int(bounds.width), int(bounds.height));
    // Measured from the image's centre, scaled, then turned about the view's centre. With an image
    // 200 wide, hScale 1, step 2 and no angle, pixel 150 lies (150 - 100) / 2 = 25 right of the
    // middle.
    const double x = (pixel.x - image.width() / 2.0) * s.hScale / step;
    const double y = (pixel.y - image.height() / 2.0) * s.vScale / step;
    return {bounds.width / 2 + s.angle.cos() * x - s.angle.sin() * y,
            bounds.height / 2 + s.angle.sin() * x + s.angle.cos() * y};
}

// Undoes toView in reverse order: turns back by the angle, then multiplies by step and divides by
// the scale. A point 25 right of the middle gives 100 + 25 * 2 = 150 again.
Zuv::Point<2> CutoutThumb::toImage(Point where) const {
    const Rect bounds = view().bounds();
    const RasterTexture& image = *flatSource();
    const CutoutSettings& s = shownSettings()->current();
    const double step = CutoutPreviewStep(image, s, int(bounds.width), int(bounds.height));
    const double x = where.x - bounds.width / 2, y = where.y - bounds.height / 2;
    return {image.width() / 2.0 + (s.angle.cos() * x + s.angle.sin() * y) * step / s.hScale,
            image.height() / 2.0 + (s.angle.cos() * y - s.angle.sin() * x) * step / s.vScale};
}

int CutoutThumb::hitTest(Point where) { return flatSource() && view().bounds().contains(where) ? 1 : 0; }

// A press near one line moves that line alone: with the cross at (50, 50), a press at (52, 80)
// moves it across only. Near both lines or neither, it moves freely.
void CutoutThumb::beginTracking(Point where) {
    pressed = where;
    hasMoved = false;
    constexpr double near = 5;
    const CutoutSettings& settings = shownSettings()->current();
    const Point cross = toView({settings.hookPoint.x, settings.hookPoint.y});
    // In a turned image the lines no longer run along the image's axes, so holding one coordinate
    // would not keep a line in place.
    const bool isTurned = settings.angle.sin() != 0;
    movesAcross = isTurned || std::abs(where.x - cross.x) < near;
    movesDown = isTurned || std::abs(where.y - cross.y) < near;
    if (!movesAcross && !movesDown) movesAcross = movesDown = true;
}

bool CutoutThumb::track(int, Point where) {
    // Once set, this stays set, so a drag that returns to its start isn't taken for a click.
    hasMoved |= where.x != pressed.x || where.y != pressed.y;
    return hasMoved && view().bounds().contains(where) && moveHook(where);
}

// A mere click puts the cross there.
void CutoutThumb::endTracking(Point where, bool cancelled) {
    if (cancelled || hasMoved) return;
    // Frees both directions, or a click near one line would move the cross in one direction only.
    movesAcross = movesDown = true;
    moveHook(where);
}

bool CutoutThumb::moveHook(Point where) {
    CSetCutout* settings = shownSettings();
    if (!flatSource()) return false;
    const Zuv::Point<3> before = settings->current().hookPoint;
    const Zuv::Point<2> there = toImage(where);
    const Zuv::Point<3> hook{movesAcross ? there.x : before.x, movesDown ? there.y : before.y, 0};
    // Stopping here also keeps the hook type, which setHookPoint would turn into 0.
    if (hook.x == before.x && hook.y == before.y) return false;
    settings->setHookPoint(hook);
    return true;
}

Status CutoutThumb::handleEvent(HandlerCall& call, const Event& event) {
    if (!event.is(Events::ControlContextualClick)) return ThumbSettings::handleEvent(call, event);
    Point where;
    if (const Status status = event.get(Params::ViewPoint, where)) return status;
    if (SetCutout* panel = CutoutPanel()) panel->showBackgroundMenu(View::convert(where, view(), {}));
    return NoError;
}

// ---- The picture

void CutoutThumb::draw(Context& context) {
    CSetCutout* settings = shownSettings();
    if (!settings) return;
    const Rect bounds = view().bounds();
    // Comes before the picture is used, since it may replace or clear it.
    render(bounds);
    context.setFillColour(Colour(1, 1, 1));
    context.fillRect(bounds);
    if (picture) context.drawImage(bounds, picture);
    if (const RasterTexture* image = flatSource()) {
        const CutoutSettings& current = settings->current();
        const Point cross = toView({current.hookPoint.x, current.hookPoint.y});
        context.setStrokeColour(Colour(0.8, 0.1, 0.1));
        context.beginPath();
        context.moveTo({cross.x, 0});
        context.lineTo({cross.x, bounds.height});
        context.moveTo({0, cross.y});
        context.lineTo({bounds.width, cross.y});
        if (settings->showsFrame) {
            const double w = image->width(), h = image->height();
            context.moveTo(toView({0, 0}));
            for (const Zuv::Point<2>& corner : {Zuv::Point<2>{w, 0}, {w, h}, {0, h}, {0, 0}})
                context.lineTo(toView(corner));
        }
        context.strokePath();
    }
    context.setStrokeColour(Colour(0.6, 0.61, 0.63));
    context.strokeRect(bounds.inset(0.5, 0.5));
}

void CutoutThumb::render(Rect bounds) {
    const int width = Zuv::RoundToPixel(bounds.width), height = Zuv::RoundToPixel(bounds.height);
    const CutoutSettings& s = shownSettings()->current();
    const CutoutSource& source = shownSettings()->source();
    // Whatever changes the picture must be part of this key, or a stale one stays on view. The
    // hook is left out, so dragging the cross draws no new preview.
    const Form form(width, height, s.hScale, s.vScale, s.dScale, s.angle.degrees(), s.twist.degrees(),
                    s.reflectX, s.reflectY);
    const Look look(s.cutoutStyle, s.outlineColour, s.solidColour, s.white, s.smooth, s.shadows, s.useThumbBg,
                    s.thumbBgColour);
    const Shown now(form, look, source.image, source.model);
    if (now == shown) return;
    // A model is drawn for one picture at a time: a cutout in the works would come out torn.
    if (source.model && IsProgressActive()) return afterWork.fireIn(0.1);
    // Set after the early return above, so that the timer's redraw still finds a difference and
    // tries again. Being set before the drawing, it also keeps a failed preview from being retried
    // until something changes.
    shown = now;

    constexpr RgbPixel white{255, 255, 255}, black{0, 0, 0};
    // A chosen background comes first; otherwise models stand on black and flat images on white.
    const RgbPixel background = s.useThumbBg ? s.thumbBgColour : source.model ? black : white;
    const std::vector<RgbPixel> colours = DrawCutoutPreview(source, s, width, height, background);
    picture = {};
    if (colours.empty()) return;
    std::vector<std::uint8_t> pixels(colours.size() * 3);
    // Relies on RgbPixel being three bytes without padding.
    std::memcpy(pixels.data(), colours.data(), pixels.size());
    picture = Image::owning(std::move(pixels), {.width = width, .height = height, .form = PixelForm::Rgb});
}
