/*
 * Works out the point by which a cutout is held and what its size means, and adapts both when the
 * source, the measure or the world unit changes. The functions read the source and write into the
 * settings they are given; nothing is kept between calls. Places of pictures are found in pixels
 * of the image, those of models in units of the box, whose height runs along z.
 * ConvertHookTypeForSource and CarryCutoutSizeOver branch on settings.sourceInfo, which must
 * already describe the new source, while hook type, measure and size are still the old ones.
 */
#include "tvlmain/cutout/cutouthook.h"

#include <algorithm>
#include <array>
#include <cmath>

using Zuv::Point;
using Zuv::Vector;

namespace {

// One number holds either kind of place: those of pictures end at Right, and those of models begin
// at TopFace, so the number alone tells them apart.
bool isPicturePlace(int type) { return type >= int(HookType::TopLeft) && type <= int(HookType::Right); }
bool isModelPlace(int type) { return type >= TopFace && type <= BoxCentre; }

// The place that shows there in the mirrored picture.
HookType mirrored(HookType type, bool x, bool y) {
    using enum HookType;
    constexpr std::pair<HookType, HookType> across[] = {
        {TopLeft, TopRight}, {BottomLeft, BottomRight}, {Left, Right}};
    constexpr std::pair<HookType, HookType> down[] = {
        {TopLeft, BottomLeft}, {TopRight, BottomRight}, {Top, Bottom}};
    const auto swap = [&](std::span<const std::pair<HookType, HookType>> pairs) {
        for (const auto& [a, b] : pairs)
            if (type == a || type == b) {
                type = type == a ? b : a;
                return;
            }
    };
    // With both flags, TopLeft becomes TopRight and then BottomRight. A place on the mirror axis,
    // such as Top for x, is in none of the pairs and stays.
    if (x) swap(across);
    if (y) swap(down);
    return type;
}

Point<3> pictureHook(const CutoutSettings& settings, const RasterTexture& image, bool isText, int type) {
    Point<3> hook;
    // The image knows its places unmirrored. For Left in a picture 200 wide and mirrored in x, it
    // is asked for Right; if that lies at x = 190, the hook comes out at 10.
    image.hookPoint(mirrored(HookType(type), settings.reflectX, settings.reflectY), hook, isText);
    if (settings.reflectX) hook.x = image.width() - hook.x;
    if (settings.reflectY) hook.y = image.height() - hook.y;
    return hook;
}

Point<3> modelHook(const Zuv::Extent<3>& box, int type) {
    // Starts in the centre of the box, and a face then moves one coordinate. BoxCentre changes
    // nothing.
    Point<3> hook = box.min + (box.max - box.min) / 2;
    switch (type) {
        case TopFace:
            hook.z = box.max.z;
            break;
        case BottomFace:
            hook.z = box.min.z;
            break;
        case LeftFace:
            hook.x = box.min.x;
            break;
        case RightFace:
            hook.x = box.max.x;
            break;
        case FrontFace:
            hook.y = box.min.y;
            break;
        case BackFace:
            hook.y = box.max.y;
            break;
        default:
            break;
    }
    return hook;
}

int matchPicture(const CutoutSettings& settings, const RasterTexture& image, bool isText) {
    constexpr double near = 5;                            // pixels
    // The first match wins, which matters in small images, where several places can lie within the
    // 5 pixels.
    for (const int type : {5, 4, 3, 2, 1, 9, 8, 7, 6}) {  // the centre first: it is what most are held by
        const Point<3> there = pictureHook(settings, image, isText, type);
        if (std::abs(there.x - settings.hookPoint.x) < near &&
            std::abs(there.y - settings.hookPoint.y) < near)
            return type;
    }
    return 0;
}

int matchModel(const Zuv::Extent<3>& box, const Point<3>& hook) {
    if (box.isEmpty()) return 0;
    // In half sides of the box, each 0, 1 or 2 for the places.
    const auto along = [](double p, double least, double most) {
        constexpr double near = 0.02;
        // On a side from 10 to 50, a point at 50 gives 2 and one at 30 gives 1. At 30.2 it is
        // 1.01, which still counts as 1; at 31 it is 1.05, which is no place.
        const double halves = 2 * (p - least) / (most - least);
        // A side without length divides by 0. Its two faces and its middle coincide, so a point
        // there counts as the middle.
        if (!std::isfinite(halves)) return p == least ? 1 : -1;
        // The limit of 3 also keeps huge values away from the conversion to int.
        return std::abs(halves - std::round(halves)) < near && std::abs(halves) < 3 ? int(std::round(halves))
                                                                                    : -1;
    };
    const std::array at{along(hook.x, box.min.x, box.max.x), along(hook.y, box.min.y, box.max.y),
                        along(hook.z, box.min.z, box.max.z)};
    // In the order of ModelHook, as the index is added to TopFace: {0, 1, 1} is at index 2, which
    // gives 12, LeftFace.
    constexpr std::array<std::array<int, 3>, 7> places{
        {{1, 1, 2}, {1, 1, 0}, {0, 1, 1}, {2, 1, 1}, {1, 0, 1}, {1, 2, 1}, {1, 1, 1}}};
    const auto found = std::ranges::find(places, at);
    return found == places.end() ? 0 : TopFace + int(found - places.begin());
}

// What each measure measures, in units of the source; 0 where it has no such side.
std::array<double, 5> sidesOf(const CutoutSource& source) {
    if (source.model) {
        const Zuv::Extent<3> box = source.modelBox();
        if (box.isEmpty()) return {};
        const Vector<3> size = box.max - box.min;
        // The measure is the index into this, so the order must be that of the measures: height is
        // along z and depth along y. The last two go by one unit of the model.
        return {size.x, size.z, size.y, 1, 1};
    }
    if (!source.image) return {};
    const double height = source.image->height();
    // A picture's own size is its height. The zeros make SetCutoutMeasure refuse the change, as
    // its result is then not finite or not above 0.
    return {double(source.image->width()), height, 0, 0, height};
}

}  // namespace

void SetHookType(CutoutSettings& settings, const CutoutSource& source, bool isText, int type) {
    const bool is3D = settings.sourceInfo.is3D;
    settings.hookType = isPicturePlace(type) || isModelPlace(type) ? type : 0;
    // Without a place the hook point stays where it is.
    if (settings.hookType == 0) return;
    if (isPicturePlace(type) && source.image) {
        // The mirroring goes into the point, so this must be called again after reflectX or
        // reflectY has changed.
        settings.hookPoint = pictureHook(settings, *source.image, isText, type);
    } else if (isModelPlace(type) && source.model) {
        settings.hookPoint = modelHook(source.modelBox(), type);
    } else {
        settings.hookPoint = {};
        // If the source isn't there but the place suits its kind, the type is kept. A picture
        // place for a model, or the reverse, is dropped.
        if (isPicturePlace(type) == is3D) settings.hookType = 0;
    }
}

int MatchHookType(const CutoutSettings& settings, const CutoutSource& source, bool isText) {
    if (source.image) return matchPicture(settings, *source.image, isText);
    return source.model ? matchModel(source.modelBox(), settings.hookPoint) : 0;
}

void ConvertHookTypeForSource(CutoutSettings& settings, const CutoutSource& source, bool isText) {
    using enum HookType;
    int type = settings.hookType;
    if (settings.sourceInfo.is3D) {
        // The index is the HookType, with 0 for no place first, so a freely held picture gives a
        // model held at BottomFace. Places of models are above Right and stay as they are.
        constexpr int places[] = {BottomFace, TopFace, TopFace,    BottomFace, BottomFace,
                                  BoxCentre,  TopFace, BottomFace, LeftFace,   RightFace};
        if (type >= 0 && type <= int(Right)) type = places[type];
    } else if (type == 0) {
        type = int(settings.frontal ? Bottom : Centre);
    } else if (isModelPlace(type)) {
        // FrontFace, BackFace and BoxCentre all become Centre, so converting there and back
        // doesn't always return the same place.
        constexpr HookType places[] = {Top, Bottom, Left, Right, Centre, Centre, Centre};
        type = int(places[type - TopFace]);
    }
    SetHookType(settings, source, isText, type);
}

void SetCutoutMeasure(CutoutSettings& settings, const CutoutSource& source, int measure) {
    using Settings = CutoutSettings;
    if (measure == settings.measure || measure < Settings::Width || measure > Settings::OwnSize) return;
    if (measure == Settings::OwnSize) {
        // The size is left alone, since the length then comes from sourceInfo.value.
        if (settings.sourceInfo.kind != CutoutSourceInfo::Unknown) settings.measure = measure;
        return;
    }
    if (measure >= Settings::Depth && !settings.sourceInfo.is3D) return;
    const auto sides = sidesOf(source);
    // Without a loaded source there are no sides to convert by, and the measure changes while the
    // number stays.
    if (source) {
        const double size = settings.measure == Settings::OwnSize ? settings.sourceInfo.value : settings.size;
        // A picture of 400 by 200 pixels with a width of 100 gets 100 / 400 * 200 = 50 as its
        // height.
        const double changed = size / sides[std::size_t(settings.measure)] * sides[std::size_t(measure)];
        if (!std::isfinite(changed) || !(changed > 0)) return;  // flat: there is nothing to measure
        settings.size = changed;
    }
    settings.measure = measure;
}

void CarryCutoutSizeOver(CutoutSettings& settings, const CutoutSource& source,
                         const CutoutSourceInfo& infoBefore, const Zuv::Extent<3>& boxBefore) {
    using Settings = CutoutSettings;
    settings.hScale = settings.vScale = settings.dScale = 1;
    const bool isModel = bool(source.model);
    const Vector<3> before = boxBefore.isEmpty() ? Vector<3>{} : boxBefore.max - boxBefore.min;
    const auto takeWidth = [&](double width) {
        settings.measure = Settings::Width;
        // With an unusable width the old number stays, but now counts as the width.
        if (std::isfinite(width) && width > 0) settings.size = width;
    };
    if (settings.sourceInfo.kind != CutoutSourceInfo::Unknown) {
        settings.measure = Settings::OwnSize;
    } else if (settings.measure == Settings::ModelUnit && !isModel) {
        // A model 4 units wide, at 25 for a unit, becomes a picture 100 wide.
        takeWidth(before.x * settings.size);
    } else if (settings.measure == Settings::Depth && !isModel) {
        // Depth is along y: at a depth of 30, a box with x = 4 and y = 2 gives a width of 60.
        takeWidth(settings.size * before.x / before.y);
    } else if (settings.measure == Settings::OwnSize) {
        if (infoBefore.kind == CutoutSourceInfo::HasHeight) {
            settings.measure = Settings::Height;
            settings.size = infoBefore.value;
        } else if (infoBefore.kind == CutoutSourceInfo::HasUnitLength && isModel) {
            settings.measure = Settings::ModelUnit;
            settings.size = infoBefore.value;
        } else {
            // Without a unit length there is no width to work out; the 0 makes takeWidth change
            // the measure alone.
            takeWidth(infoBefore.kind == CutoutSourceInfo::HasUnitLength ? before.x * infoBefore.value : 0);
        }
    }
}

void TakeScaleIntoSize(CutoutSettings& settings) {
    using Settings = CutoutSettings;
    const bool isModel = settings.sourceInfo.is3D;
    // Only a measured side can take up a scale. The own size and the model unit can't, nor can
    // depth for a picture.
    if (settings.thickness != 0 || settings.measure > (isModel ? Settings::Depth : Settings::Height)) return;
    const double scale = settings.measure == Settings::Width    ? settings.hScale
                         : settings.measure == Settings::Height ? settings.vScale
                                                                : settings.dScale;
    // Dividing the scales by the same factor keeps the proportions: width 100 with scales 2 and 3
    // becomes 200 with scales 1 and 1.5.
    settings.size *= scale;
    settings.hScale /= scale;
    settings.vScale /= scale;
    if (isModel) settings.dScale /= scale;
}

void FollowWorldUnit(CutoutSettings& settings, double factor) {
    if (factor == 1 || !(factor > 0) || !std::isfinite(factor)) return;
    settings.hScale *= factor;
    settings.vScale *= factor;
    if (settings.sourceInfo.is3D) settings.dScale *= factor;
    settings.offset *= factor;
    // With a factor of 10, a width of 50 at scale 1 becomes 500 at scale 1. Where the size can't
    // take it up, the factor stays in the scales.
    TakeScaleIntoSize(settings);
}

double MillimetresPerModelUnit(const CutoutSettings& settings, const Zuv::Extent<3>& box) {
    if (box.isEmpty()) return 1;
    const Vector<3> size = box.max - box.min;
    // In the order of the measures, as in sidesOf. OwnSize is handled before the index is used.
    const std::array sides{size.x, size.z, size.y, 1.0};
    const double unit = settings.measure == CutoutSettings::OwnSize
                            ? settings.sourceInfo.value
                            : settings.size / sides[std::size_t(std::clamp(settings.measure, 0, 3))];
    // A flat side would give infinity here, and 1 is returned instead.
    return std::isfinite(unit) && unit > 0 ? unit : 1;
}
