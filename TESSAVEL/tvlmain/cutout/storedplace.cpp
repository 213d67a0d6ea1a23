/*
 * Writes where a cutout stands into its style and reads it back: the start of its stroke as a
 * point in the world, and its frame as axes, scales, clip box and offset. CutoutFrameAsKept sends
 * a frame through the same text, so that it holds the digits a file would give. WriteCutoutPlace
 * compares the item with the settings already in the store and lets the axes take in what those
 * lost, so the settings must be stored first.
 */
#include "tvlmain/cutout/storedplace.h"

#include <algorithm>
#include <cmath>
#include <cwchar>

#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/cutout/cutoutrecord.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutitem.h"
#include "tvlmain/document/document.h"
#include "zuvcore/format.h"
#include "zuvcore/rounding.h"

using Zuv::FormatWideString;
using Zuv::Point;
using Zuv::Vector;

namespace {

// One from a file may be a little longer or shorter than 1. To change that would change its last digit.
Vector<3> unitOrNone(const Vector<3>& v) {
    constexpr double precision = 1e-14;
    const double length = v.length();
    // A length of 1 + 5e-15 returns v untouched, a length of 2 is normalised, and a zero vector
    // stays zero instead of being divided by 0.
    return std::abs(length - 1) < precision ? v : length > 0 ? v.unit() : Vector<3>{};
}

std::wstring axesText(const SurfaceFrame& f) {
    // Eleven numbers, in the order that readAxes scans. w and scale.z aren't among them;
    // WriteCutoutPlace stores them as IAxis and IScale.
    return FormatWideString(L"%.15g/%.15g/%.15g %.15g/%.15g/%.15g %.15g/%.15g/%.15g %.15g %.15g", f.origin.x,
                            f.origin.y, f.origin.z, f.u.x, f.u.y, f.u.z, f.v.x, f.v.y, f.v.z, f.scale.x,
                            f.scale.y);
}

// False when it's damaged; the frame stays as it is then.
bool readAxes(const std::wstring& text, SurfaceFrame& frame) {
    // A copy, because a scan that fails halfway has already overwritten some fields.
    SurfaceFrame f = frame;
    if (std::swscanf(text.c_str(), L"%lf/%lf/%lf %lf/%lf/%lf %lf/%lf/%lf %lf %lf", &f.origin.x, &f.origin.y,
                     &f.origin.z, &f.u.x, &f.u.y, &f.u.z, &f.v.x, &f.v.y, &f.v.z, &f.scale.x,
                     &f.scale.y) != 11)
        return false;
    frame = f;
    return true;
}

// The settings are stored in whole degrees. The axes take in the rest.
SurfaceFrame frameBesideStored(const SettingsStore& store, const CFloatingCutoutItemImp& item) {
    CutoutSettings stored;
    LoadCutoutSettings(store, stored, item.isText);
    const SurfaceFrame& frame = item.data().frame;
    constexpr double same = 1e-12;
    // Without a remainder the frame is returned as it is, so that no needless turn changes its
    // last digits.
    if (stored.angle.nearlyEqual(item.settings.angle, same) &&
        stored.twist.nearlyEqual(item.settings.twist, same))
        return frame;
    const bool isModel = bool(item.source.model);
    // Undoes the stored turn and applies the real one. With 30.4 degrees set and 30 stored, a turn
    // of 0.4 is left for the axes.
    Zuv::UniformTransform<3> rest = TurnOfCutout(stored, isModel).inverse();
    rest.postMultiply(TurnOfCutout(item.settings, isModel));
    return TurnCutoutFrame(frame, rest, isModel);
}

}  // namespace

// By way of the text: rounding with powers of ten gives another last bit for one number in twenty.
SurfaceFrame CutoutFrameAsKept(const SurfaceFrame& frame) {
    // Starts as a copy, since w, scale.z, extent and normal aren't in the text and pass through
    // unrounded.
    SurfaceFrame kept = frame;
    readAxes(axesText(frame), kept);
    return kept;
}

void WriteCutoutPlace(const SettingsStore& store, const CFloatingCutoutItemImp& item) {
    const FloatingCutoutDataImp& data = item.data();
    VumoDocument& document = data.mutableDocument();
    const StrokePoint& start = data.strokePoint;
    // A world point still means something in a document with another size or camera, where the
    // pixel would not; ReadCutoutStart projects it again.
    const Point<3> world =
        document.pixelToWorld(start.x, start.y, document.compositeDepthAt(start.x, start.y));
    // The pressure is kept in whole percent: 0.456 is written as 46 and read as 0.46.
    store.putString(CutoutRecord, L"Start",
                    FormatWideString(L"%.15g/%.15g/%.15g/%d", world.x, world.y, world.z,
                                     Zuv::RoundToPixel(start.pressure * 100.0)));
    const SurfaceFrame f = frameBesideStored(store, item);
    store.putString(CutoutRecord, L"Axes", axesText(f));
    store.putVector(CutoutRecord, L"IAxis", f.w);
    store.putDouble(CutoutRecord, L"IScale", f.scale.z);
    // An empty extent is written as the box from 0 to 1, and ReadCutoutFrame makes that box empty
    // again.
    const bool isWhole = f.extent.isEmpty();
    store.putVector(CutoutRecord, L"ClipLow", isWhole ? Vector<3>{} : ToVector(f.extent.min));
    store.putVector(CutoutRecord, L"ClipHigh", isWhole ? Vector<3>{1, 1, 1} : ToVector(f.extent.max));
    store.putVector(CutoutRecord, L"Offset", f.normal);
    store.putDouble(CutoutRecord, L"WorldUnit", MillimetresPerWorldUnit(document.camera));
}

StrokePoint ReadCutoutStart(const SettingsStore& store, const VumoDocument& document, double worldUnit,
                            Point<3>& world) {
    int pressure = 0;
    const auto projection = document.projection();
    if (!projection || std::swscanf(store.getString(CutoutRecord, L"Start", L"").c_str(), L"%lf/%lf/%lf/%d",
                                    &world.x, &world.y, &world.z, &pressure) != 4)
        return {};
    // Before the projection, which expects this document's units. With a worldUnit of 10, a stored
    // x of 3 becomes 30.
    world = ToPoint(ToVector(world) * worldUnit);
    const Point<3> pixel = projection->worldToPixel(world);
    // A point outside the picture gets the nearest edge pixel: in a width of 100, x = 120 becomes
    // 99.
    return {std::clamp(Zuv::RoundToPixel(pixel.x), 0, document.width() - 1),
            std::clamp(Zuv::RoundToPixel(pixel.y), 0, document.height() - 1),
            std::clamp(float(pressure) / 100, 0.0f, 1.0f)};
}

SurfaceFrame ReadCutoutFrame(const SettingsStore& store, const CutoutSettings& settings) {
    SurfaceFrame f;
    f.normal = {};
    if (readAxes(store.getString(CutoutRecord, L"Axes", L""), f)) {
        f.u = unitOrNone(f.u);
        f.v = unitOrNone(f.v);
        // w and scale.z are derived here for styles that lack IAxis and IScale; below they serve
        // as the defaults of those entries.
        f.w = unitOrNone(f.u.cross(f.v));
        f.scale.z = f.scale.x;
        constexpr int axesHeldTheAngle = 3;
        // Up to version 3 the angle of the settings is also in the axes. Turning u and v back
        // about w takes it out, or it would count twice. w is the axis of this turn and needs no
        // change.
        if (store.settingsVersion() <= axesHeldTheAngle && settings.angle.sin() != 0) {
            const auto back = Zuv::UniformTransform<3>::makeRotation(-settings.angle, f.w);
            f.u = back.preMultiply(f.u);
            f.v = back.preMultiply(f.v);
        }
    }
    f.w = unitOrNone(store.getVector(CutoutRecord, L"IAxis", f.w));
    f.scale.z = store.getDouble(CutoutRecord, L"IScale", f.scale.z);
    f.extent = {ToPoint(store.getVector(CutoutRecord, L"ClipLow", {})),
                ToPoint(store.getVector(CutoutRecord, L"ClipHigh", {1, 1, 1}))};
    if (f.extent == Zuv::Extent<3>{{0, 0, 0}, {1, 1, 1}}) f.extent = {};
    f.normal = store.getVector(CutoutRecord, L"Offset", {});
    return f;
}
