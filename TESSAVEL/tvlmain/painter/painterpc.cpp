/*
 * Shows under the mouse how the next mark would lie: a pen's middle line or an image's outline.
 * Each cursor keeps what it needs of the settings from its creation, while size and angle are
 * found anew at each draw, as they depend on the place. They come from the same functions as those
 * of real marks, so the two agree. Spread, twist and wobble are drawn at random for each mark and
 * are left out.
 */
#include "tvlmain/painter/painterpc.h"

#include "tvlmain/document/document.h"
#include "tvlmain/penmask/markoutline.h"
#include "tvlmain/program.h"
#include "zuvcore/rounding.h"

using Zuv::Handle;

namespace {

// The surface on which a stroke begins isn't known before it does.
MarkFrame frameBeforeStroke(const PainterSettings& settings) {
    const bool unknown = settings.markFrame == PainterSettings::FirstSurface;
    return {unknown ? PainterSettings::PicturePlane : settings.markFrame, settings.reference.unit()};
}

}  // namespace

Handle<PseudoCursor> PainterPC::create(const PainterSettings& settings) {
    const Handle<PainterPC> cursor = new PainterPC;
    cursor->settings_ = settings;
    cursor->frame_ = frameBeforeStroke(settings);
    return cursor;
}

void PainterPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    VumoDocument& document = view.document();
    if (!document.tiles.contains(mouse.x, mouse.y)) return;
    const double length =
        LineSizesIn(settings_, document.width()).length * DepthFactor(document, mouse, settings_.depthScale);
    const Zuv::Angle angle = frame_.turned(document, mouse, Zuv::Angle::fromDegrees(settings_.angle));
    const MarkSheet sheet(document, mouse);
    const auto end = [&](double along) {
        return sheet.pixelAt(sheet.at(angle.cos() * along, angle.sin() * along));
    };
    // Divided as in PainterImp::addLine: a length of 200 with a hook of 25 percent goes from 50
    // pixels before the mouse to 150 after it.
    const double hook = settings_.hook / 100.0;
    view.drawLine(context, end(-hook * length), end((1 - hook) * length));
}

Handle<PseudoCursor> RasterPainterPC::create(const PainterSettings& settings, const MultiMarkSettings& mark) {
    const Handle<RasterPainterPC> cursor = new RasterPainterPC;
    cursor->mark_ = mark;
    cursor->multiScale_ = settings.multiScale;
    cursor->depthScale_ = settings.depthScale;
    cursor->frame_ = frameBeforeStroke(settings);
    // Traced once, unturned and in the image's own pixels, so that draw only has to turn and scale
    // its points.
    cursor->outline_ =
        ImageOutline(*mark.image, {.hook = {mark.hookX, mark.hookY}, .aspect = mark.aspect, .angle = {}});
    return cursor;
}

void RasterPainterPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    VumoDocument& document = view.document();
    if (!document.tiles.contains(mouse.x, mouse.y)) return;
    const double scale = ImageScale(mark_, ImageSizeIn(mark_, multiScale_, document.width())) *
                         DepthFactor(document, mouse, depthScale_);
    const Zuv::Angle angle = frame_.turned(document, mouse, mark_.angle);
    std::vector<std::vector<PixelPoint>> pixels;
    for (const auto& polygon : outline_) {
        pixels.emplace_back();
        // Turned, then scaled, and rounded last: (10, 0) at 90 degrees and a scale of 0.5 becomes
        // (0, 5). The points count from the hook, which drawPolylines is given the mouse's place
        // for.
        for (const Zuv::Point<2>& p : polygon)
            pixels.back().push_back({Zuv::RoundToPixel((p.x * angle.cos() - p.y * angle.sin()) * scale),
                                     Zuv::RoundToPixel((p.x * angle.sin() + p.y * angle.cos()) * scale)});
    }
    view.drawPolylines(context, mouse, pixels);
}
