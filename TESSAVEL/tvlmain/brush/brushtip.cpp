/*
 * Builds the masks that a brush lays as marks, from images or by calculation, and hands out the
 * one that comes next. The constructor collects the images with their scales, then makeMasks
 * builds a plain mask of each, or a single generated one where there are none. mask() gives a
 * plain mask while nothing is varied and otherwise makes one on demand, kept in current until a
 * variation, another image or a resize discards it. Between beginStroke and endStroke the masks
 * are attached to the document, including those made on the way.
 */
#include "tvlmain/brush/brushtip.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tvlmain/brush/brushimage.h"
#include "tvlmain/penmask/maskprofile.h"
#include "tvlmain/penmask/penmask2d.h"
#include "tvlmain/penmask/penmask3d.h"
#include "zuvcore/rounding.h"

using Zuv::Handle;

// Hardness comes in percent, and the soft profiles take its opposite: hardness 80 gives them about
// 0.2, but a plateau 0.8. Pressure may set the parameter of each kind, but the peak of the soft
// ones only.
std::unique_ptr<MaskProfile> MakeMaskProfile(const BrushSettings& settings) {
    const bool softens = settings.useDynamics && settings.soften;
    const bool shrinks = settings.useDynamics && settings.shrink;
    const double hardness = settings.hardness / 100.0;
    std::unique_ptr<MaskProfile> profile;
    if (settings.profileType == BrushSettings::Plateau)
        profile = std::make_unique<PlateauMaskProfile>(std::abs(hardness));
    else if (settings.profileType == BrushSettings::InvertedSoft)
        profile = std::make_unique<NegInvSoftMaskProfile>(1 - hardness);
    else
        profile = std::make_unique<SoftMaskProfile>(1 - hardness);
    profile->pressureSetsParameter = softens;
    profile->pressureSetsPeak = shrinks && settings.profileType != BrushSettings::Plateau;
    return profile;
}

namespace {

// The stretched height is rounded to whole pixels first: 300 by 200 pixels at aspect 2 count as
// 300 by 400, so the diagonal is 500.
double diagonal(const RasterTexture& image, double aspect) {
    return std::hypot(image.width(), Zuv::RoundToPixel(image.height() * aspect));
}

// The part of the document's width that a mark of this scale takes. For sizes that don't go by the document
// the masks take 1.
double documentPart(double percent, double scale) { return percent == 0 ? 1 : percent / 100 * scale; }

// Pixels or millimetres for a pixel of the brush's one image.
double scaleOfImage(const BrushSettings& settings) {
    const double length = diagonal(*settings.image, settings.rasterAspect);
    return IsSurfaceBrush(settings.type) ? settings.modelSize / length : ImageScale(settings.size, length);
}

}  // namespace

BrushTip::BrushTip(const BrushSettings& from)
    : settings(from), profile(MakeMaskProfile(from)), bristleSeed(PenMask2d::bristleRandom.next()) {
    const bool onSurface = IsSurfaceBrush(settings.type);
    if (IsImageBrush(settings.type)) {
        MultiMarkSettings mark;
        mark.image = settings.image;
        mark.angle = settings.angle;
        mark.hookX = settings.hookX, mark.hookY = settings.hookY;
        mark.docPercent = settings.sizeDocPercent;
        mark.aspect = settings.rasterAspect;
        addMark(mark, scaleOfImage(settings));
    }
    if (IsMultiImageBrush(settings.type))
        for (MultiMarkSettings mark : settings.marks) {
            if (!mark.image) continue;
            // The size is that of the image's diagonal before it is stretched.
            const double length = diagonal(*mark.image, 1);
            // The percentage is meant for the unstretched diagonal too, so it grows with the
            // stretching: 10 percent at multiScale 0.5, with a diagonal that goes from 400 to 500,
            // becomes 6.25.
            mark.docPercent *= settings.multiScale * diagonal(*mark.image, mark.aspect) / length;
            addMark(mark, settings.multiScale *
                              (onSurface ? mark.modelSize / length : ImageScale(mark.size, length)));
        }
    makeMasks();
}

// Stands here because the header only declares MaskProfile, and unique_ptr needs the whole type to
// delete it.
BrushTip::~BrushTip() = default;

void BrushTip::addMark(const MultiMarkSettings& mark, double scale) {
    marks.push_back({mark.image, scale, mark.aspect, mark.angle, {mark.hookX, mark.hookY}, mark.docPercent});
}

bool BrushTip::isColoured() const {
    return std::any_of(plain.begin(), plain.end(), [](const auto& mask) { return mask->isColoured(); });
}

// ---- Masks ----

Handle<PenMask> BrushTip::makeMask(const MarkVariation& by, const Mark* mark) const {
    if (!mark) return makeGenerated(by);
    const Zuv::Angle angle = mark->angle + Zuv::Angle::fromRadians(by.turn);
    const double scale = mark->scale * by.scale;
    if (IsSurfaceBrush(settings.type))
        return PenMask3d::createFromImage(mark->image, scale, mark->aspect, angle, settings.vertical,
                                          mark->hook);
    return PenMask2d::createFromImage(mark->image, scale, mark->aspect, angle, mark->hook,
                                      documentPart(mark->docPercent, by.scale));
}

Handle<PenMask> BrushTip::makeGenerated(const MarkVariation& by) const {
    const BrushSettings& s = settings;
    const Zuv::Angle angle = s.angle + Zuv::Angle::fromRadians(by.turn);
    if (s.type == RoundBrush3d)
        return PenMask3d::createRound(s.modelSize / 2 * by.scale, s.aspect, angle, s.vertical, *profile,
                                      s.ramp);
    if (s.type == RectangularBrush3d)
        return PenMask3d::createRectangular(s.modelSize * by.scale, s.aspect, angle, s.vertical, *profile,
                                            s.rect2Way, s.ramp);

    // The generated masks share this profile, so the pressure is set anew before each flat one.
    // Surface brushes have returned by now: pressure neither softens nor shrinks them.
    profile->setPressure(by.pressure);
    const bool shrinks = s.useDynamics && s.shrink;
    // With shrinking, size 40 at pressure 0.25 gives 10 pixels, and part(10) at 20 percent of the
    // document is 0.05. Pressure beyond 1 doesn't enlarge a mark, and no size falls below one
    // pixel.
    const double scale = by.scale * (shrinks ? std::clamp(by.pressure, 0.0f, 1.0f) : 1.0f);
    const double size = std::max(s.size * scale, 1.0);
    const auto part = [&](double length) { return documentPart(s.sizeDocPercent, length / s.size); };
    if (s.type == RectangularBrush) {
        const int side = Zuv::RoundToPixel(size);
        return PenMask2d::createRectangular(side, s.aspect, angle, *profile, s.rect2Way, s.ramp, part(side));
    }
    if (s.type == BristleBrush) {
        // The same seed each time gives the same bristles. The radius stays that of the full size,
        // and the last argument does the scaling: size 41 has radius 20 and, when nothing shrinks
        // it, scale 1.025.
        PenMask2d::bristleRandom = Zuv::QuickRandom(bristleSeed);
        const int radius = std::max(s.size / 2, 1);
        return PenMask2d::createBristle(radius, s.aspect, angle, *profile, s.bristles, s.ramp, part(size),
                                        size / (2.0 * radius));
    }
    return PenMask2d::createRound(size / 2, s.aspect, angle, *profile, s.ramp, part(size));
}

void BrushTip::makeMasks() {
    plain.clear();
    for (const Mark& mark : marks) plain.push_back(makeMask({}, &mark));
    if (marks.empty()) plain.push_back(makeMask({}, nullptr));
    for (const auto& mask : plain) attach(*mask);
    current = nullptr;
}

const Handle<PenMask>& BrushTip::mask() {
    // Plain masks have been attached by makeMasks or beginStroke; one made for a variation is
    // attached below. The result refers to current, which becomes null with the next change, so
    // whoever keeps the mask needs a handle of their own.
    if (!current && varied == MarkVariation{}) {
        current = plain[next];
    } else if (!current) {
        current = makeMask(varied, marks.empty() ? nullptr : &marks[next]);
        attach(*current);
    }
    return current;
}

void BrushTip::vary(const MarkVariation& by) {
    if (by == varied) return;
    varied = by;
    current = nullptr;
}

bool BrushTip::advance() {
    if (plain.size() < 2) return false;
    next = (next + 1) % plain.size();
    current = nullptr;
    return true;
}

void BrushTip::resize(const BrushSettings& to) {
    if (IsMultiImageBrush(settings.type)) return;
    settings.size = to.size;
    settings.sizeDocPercent = to.sizeDocPercent;
    settings.modelSize = to.modelSize;
    settings.angle = to.angle;
    if (!marks.empty()) {
        Mark& mark = marks.front();
        mark.scale = scaleOfImage(settings);
        mark.docPercent = to.sizeDocPercent;
        mark.angle = to.angle;
    }
    makeMasks();
}

Handle<PenMask> BrushTip::markWithin(int pixels) const {
    const Mark* mark = marks.empty() ? nullptr : &marks.front();
    MarkVariation smaller;
    if (IsSurfaceBrush(settings.type)) return plain.front();  // shown as large as there is room
    // How much of the full size fits: a diagonal of 500 at scale 0.4 is 200 pixels, so 50 pixels
    // give 0.25. From 1 upwards the plain mask is used as it is.
    if (mark)
        smaller.scale = pixels / diagonal(*mark->image, mark->aspect) / mark->scale;
    else if (settings.type == RectangularBrush)
        smaller.scale = pixels / std::hypot(1, settings.aspect) / settings.size;
    else
        smaller.scale = double(pixels) / settings.size;
    return smaller.scale < 1 ? makeMask(smaller, mark) : plain.front();
}

// ---- A stroke ----

void BrushTip::beginStroke(VumoDocument& on, const Zuv::Vector<3>& normal,
                           const std::optional<WorldPlane>& plane) {
    // attach reads these three, so they are set first. The document is kept by address and has to
    // live until endStroke.
    document = &on;
    strokeNormal = normal;
    strokePlane = plane;
    for (const auto& mask : plain) attach(*mask);
    if (current) attach(*current);
}

void BrushTip::attach(PenMask& mask) const {
    if (!document) return;
    mask.attachDocument(strokeNormal, *document);
    if (strokePlane) mask.setPlane(*strokePlane);
}

// The place in the list of images isn't reset, so the following stroke goes on with the image
// whose turn it is.
void BrushTip::endStroke() {
    for (const auto& mask : plain) mask->detach();
    if (current) current->detach();
    document = nullptr;
    strokePlane.reset();
    vary({});  // between strokes the outline shows the plain mark, not one that the lifted pen has made tiny
}
