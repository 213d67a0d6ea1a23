#include "tvlmain/brush/brushstorage.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "tvlmain/brush/brushimage.h"
#include "tvlmain/brush/constraint.h"
#include "tvlmain/brush/markdynamicstable.h"
#include "tvlmain/brush/strokestorage.h"

namespace {

bool isFlat(const BrushSettings& brush) { return !IsSurfaceBrush(brush.type); }
bool isOnSurface(const BrushSettings& brush) { return IsSurfaceBrush(brush.type); }
bool isDrawn(const BrushSettings& brush) {
    return !IsImageBrush(brush.type) && !IsMultiImageBrush(brush.type);
}
bool isRectangular(const BrushSettings& brush) { return IsRectangularBrush(brush.type); }
bool isImage(const BrushSettings& brush) { return IsImageBrush(brush.type); }
bool hasBristles(const BrushSettings& brush) { return brush.type == BristleBrush; }

using Row = Setting<BrushSettings>;

// Once the type is known.
constexpr Row shape[] = {
    Row{L"ModelSize", &BrushSettings::modelSize, LeastModelSize, LargestModelSize, isOnSurface}.orIgnored(),
    {L"Size", &BrushSettings::size, 1, LargestMark, isFlat},
    Row{L"SizeDocPercent", &BrushSettings::sizeDocPercent, 0, 100, isFlat}.ifMissing(0),
    {L"Hardness", &BrushSettings::hardness, 0, 100, isDrawn},
    {L"Ramp", &BrushSettings::ramp, isDrawn},
    {L"Vertical", &BrushSettings::vertical, isOnSurface},
    {L"Rect2Way", &BrushSettings::rect2Way, isRectangular},
    {L"Bristles", &BrushSettings::bristles, 1, 1'000'000, hasBristles},
    Row{L"BristlesPercent", &BrushSettings::bristlesPercent, 0, 100, hasBristles}.ifMissing(0),
    {L"Angle", &BrushSettings::angle},
    {L"Spaced", &BrushSettings::spaced},
    {L"Spacing", &BrushSettings::spacing, 0.01, 10},
    Row{L"Continuous", &BrushSettings::continuous}.ifMissing(0),
    Row{L"Follows", &BrushSettings::follows}.ifMissing(0),
};

// After the image, whose middle they are at first.
constexpr Row hook[] = {
    {L"HookX", &BrushSettings::hookX, -1e8, 1e8, isImage},
    {L"HookY", &BrushSettings::hookY, -1e8, 1e8, isImage},
    {L"RasterAspect", &BrushSettings::rasterAspect, 0.1, 10, isImage},
};

// What stands in files for a kind of mark. Those with several images belong to the stamp.
constexpr struct {
    int stored;
    BrushKind kind;
} kinds[] = {{1, RoundBrush},   {0, RectangularBrush},   {2, ImageBrush},  {8, BristleBrush},
             {3, RoundBrush3d}, {4, RectangularBrush3d}, {5, ImageBrush3d}};

// False when the settings are the stamp's.
bool loadKind(const SettingsStore& store, const std::wstring& tool, BrushSettings& brush) {
    constexpr int absent = -1, several = 6, severalOnSurface = 7;
    const int stored = store.getInt(tool, L"Type", absent);
    if (stored == several || stored == severalOnSurface) return false;
    if (stored == absent) return true;
    const auto* known = std::ranges::find(kinds, stored, [](const auto& row) { return row.stored; });
    brush.type = known == std::end(kinds) ? RectangularBrush : known->kind;
    return true;
}

void loadImage(const SettingsStore& store, const std::wstring& tool, BrushSettings& brush) {
    if (store.hasStyle() && !isImage(brush)) return;
    const std::wstring path = store.getPath(tool, L"Filename", {});
    const bool isKnown = brush.image && brush.filename == path;
    if (!path.empty() && (store.hasStyle() || isKnown)) {
        LoadBrushImage(brush, path, true);
    } else if (!path.empty()) {  // the program starts with the settings of all tools: photos would take long
        brush.filename = path;
        brush.image = nullptr;
        brush.isUnread = true;
    }
    LoadSettings(store, tool, hook, brush);
}

}  // namespace

void LoadBrushSettings(const SettingsStore& store, const std::wstring& tool, BrushSettings& brush) {
    const int version = store.settingsVersion();
    if (!loadKind(store, tool, brush)) return;
    if (version == 1) {  // what its styles leave out
        if (brush.type == RectangularBrush) brush.hardness = 100;
        if (brush.type == RoundBrush) brush.aspect = 1;
        brush.ramp = false;
    }
    LoadSettings(store, tool, shape, brush);
    if (version <= 2) brush.vertical = false;
    if (brush.spaced) brush.continuous = false;
    if (!store.hasStyle() || isDrawn(brush)) {
        const int profile = store.getInt(tool, L"ProfileType", version == 1 ? 0 : brush.profileType);
        brush.profileType = OneOrFirst(profile, BrushSettings::ProfileCount);
        const int percent = store.getInt(tool, L"Aspect", Zuv::RoundToPixel(brush.aspect * 100));
        brush.aspect = std::clamp(percent, 1, 100) / 100.0;
    }
    loadImage(store, tool, brush);
    LoadStrokeSettings(store, tool, version >= 4, brush);
}

void SaveBrushSettings(const SettingsStore& store, const std::wstring& tool, const BrushSettings& brush) {
    const auto* known = std::ranges::find(kinds, brush.type, [](const auto& row) { return int(row.kind); });
    if (known != std::end(kinds)) store.putInt(tool, L"Type", known->stored);
    SaveSettings(store, tool, shape, brush);
    if (!store.hasStyle() || isDrawn(brush)) {
        store.putInt(tool, L"ProfileType", brush.profileType);
        store.putInt(tool, L"Aspect", Zuv::RoundToPixel(brush.aspect * 100));
    }
    if (!store.hasStyle() || isImage(brush)) store.putPath(tool, L"Filename", brush.filename);
    SaveSettings(store, tool, hook, brush);
    SaveStrokeSettings(store, tool, brush);
}

BrushSettings BrushSettings::withinLimits() const {
    BrushSettings s = *this;
    LimitSettings(shape, s);
    LimitSettings(hook, s);
    LimitSettings(MarkDynamicsTable, s);
    LimitSettings(BrushDynamicsTable, s);
    const auto whole = [](int& value, int low, int high) { value = std::clamp(value, low, high); };
    const auto real = [](auto& value, double low, double high, double otherwise) {
        value = static_cast<std::remove_reference_t<decltype(value)>>(
            std::isfinite(value) ? std::clamp(double(value), low, high) : otherwise);
    };
    constexpr int widestDocument = 100'000;
    const auto markSize = [&](int& pixels, double& docPercent) {
        if (docPercent != 0) real(docPercent, 0.01, 100, 0);
        whole(pixels, 1, docPercent == 0 ? LargestMark : widestDocument);
    };
    s.size = size;
    markSize(s.size, s.sizeDocPercent);
    whole(s.constraintType, 0, int(std::size(ListedConstraints)) - 1);
    if (const double length = s.constraintAxis.length(); !(length > 0) || !std::isfinite(length))
        s.constraintAxis = {0, 0, 1};
    real(s.aspect, 0.01, 1, 1);
    for (MultiMarkSettings& mark : s.marks) {
        markSize(mark.size, mark.docPercent);
        real(mark.modelSize, LeastModelSize, LargestModelSize, 1000);
        real(mark.aspect, 0.01, 100, 1);
        for (double* at : {&mark.hookX, &mark.hookY}) real(*at, -1e8, 1e8, 0);
    }
    real(s.multiScale, 0.01, LargestMarkScale, 1);
    return s;
}
