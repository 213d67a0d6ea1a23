/*
 * Moves brush settings between a SettingsStore and BrushSettings, and brings values into range.
 * Loading settles the kind first, because the defaults for version 1, the values of drawn marks
 * and the image all depend on it; then come the tables, and last the stroke settings. Saving
 * writes the profile, aspect and file name under the same conditions as loading reads them, so the
 * two must change together.
 */
#include "tvlmain/brush/brushstorage.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "tvlmain/brush/brushimage.h"
#include "tvlmain/brush/brushtable.h"
#include "tvlmain/brush/constraint.h"
#include "tvlmain/brush/markdynamicstable.h"
#include "tvlmain/brush/strokestorage.h"

namespace {

// What stands in files for a kind of mark. Those with several images belong to the stamp.
constexpr struct {
    // The number that files hold, which is not the enum's value: RoundBrush is 0 there but 1 here.
    int stored;
    BrushKind kind;
} kinds[] = {{1, RoundBrush},   {0, RectangularBrush},   {2, ImageBrush},  {8, BristleBrush},
             {3, RoundBrush3d}, {4, RectangularBrush3d}, {5, ImageBrush3d}};

// False when the settings are the stamp's.
bool loadKind(const SettingsStore& store, const std::wstring& tool, BrushSettings& brush) {
    constexpr int absent = -1, several = 6, severalOnSurface = 7;
    const int stored = store.getInt(tool, L"Type", absent);
    if (stored == several || stored == severalOnSurface) return false;
    // With no stored kind the brush keeps the one it has.
    if (stored == absent) return true;
    const auto* known = std::ranges::find(kinds, stored, [](const auto& row) { return row.stored; });
    // A number without a row, such as 9, becomes RectangularBrush.
    brush.type = known == std::end(kinds) ? RectangularBrush : known->kind;
    return true;
}

void loadImage(const SettingsStore& store, const std::wstring& tool, BrushSettings& brush) {
    if (store.hasStyle() && !IsImageBrush(brush.type)) return;
    const std::wstring path = store.getPath(tool, L"Filename", {});
    const bool isKnown = brush.image && brush.filename == path;
    // Reads the file at once only for a style or when this image is in memory already. An empty
    // path leaves image and name as they are.
    if (!path.empty() && (store.hasStyle() || isKnown)) {
        LoadBrushImage(brush, path, true);
    } else if (!path.empty()) {  // the program starts with the settings of all tools: photos would take long
        brush.filename = path;
        brush.image = nullptr;
        brush.isUnread = true;
    }
    LoadSettings(store, tool, BrushImageTable, brush);
}

}  // namespace

void LoadBrushSettings(const SettingsStore& store, const std::wstring& tool, BrushSettings& brush) {
    const int version = store.settingsVersion();
    if (!loadKind(store, tool, brush)) return;
    // Set before the stored values are read, so that those still win over these defaults.
    if (version == 1) {  // what its styles leave out
        if (brush.type == RectangularBrush) brush.hardness = 100;
        if (brush.type == RoundBrush) brush.aspect = 1;
        brush.ramp = false;
    }
    LoadSettings(store, tool, BrushTable, brush);
    if (version <= 2) brush.vertical = false;
    if (brush.spaced) brush.continuous = false;
    if (!store.hasStyle() || IsDrawnBrush(brush.type)) {
        const int profile = store.getInt(tool, L"ProfileType", version == 1 ? 0 : brush.profileType);
        brush.profileType = OneOrFirst(profile, BrushSettings::ProfileCount);
        // Stored as whole percent: 0.333 is saved as 33 and comes back as 0.33. A stored 0 becomes
        // 0.01, and 250 becomes 1.
        const int percent = store.getInt(tool, L"Aspect", Zuv::RoundToPixel(brush.aspect * 100));
        brush.aspect = std::clamp(percent / 100.0, NarrowestMark, 1.0);
    }
    loadImage(store, tool, brush);
    LoadStrokeSettings(store, tool, version >= 4, brush);
}

void SaveBrushSettings(const SettingsStore& store, const std::wstring& tool, const BrushSettings& brush) {
    const auto* known = std::ranges::find(kinds, brush.type, [](const auto& row) { return int(row.kind); });
    // Kinds with several images have no row, so no type is written for them.
    if (known != std::end(kinds)) store.putInt(tool, L"Type", known->stored);
    SaveSettings(store, tool, BrushTable, brush);
    if (!store.hasStyle() || IsDrawnBrush(brush.type)) {
        store.putInt(tool, L"ProfileType", brush.profileType);
        store.putInt(tool, L"Aspect", Zuv::RoundToPixel(brush.aspect * 100));
    }
    if (!store.hasStyle() || IsImageBrush(brush.type)) store.putPath(tool, L"Filename", brush.filename);
    SaveSettings(store, tool, BrushImageTable, brush);
    SaveStrokeSettings(store, tool, brush);
}

BrushSettings BrushSettings::withinLimits() const {
    BrushSettings s = *this;
    LimitSettings(BrushTable, s);
    LimitSettings(BrushImageTable, s);
    LimitSettings(MarkDynamicsTable, s);
    LimitSettings(BrushDynamicsTable, s);
    const auto whole = [](int& value, int low, int high) { value = std::clamp(value, low, high); };
    // std::clamp would let NaN through, so values that aren't finite take the fallback instead.
    const auto real = [](auto& value, double low, double high, double otherwise) {
        value = static_cast<std::remove_reference_t<decltype(value)>>(
            std::isfinite(value) ? std::clamp(double(value), low, high) : otherwise);
    };
    constexpr int widestDocument = 100'000;
    // The percentage goes first, as it decides the limit for pixels: NaN turns into 0, and then
    // LargestMark applies.
    const auto markSize = [&](int& pixels, double& docPercent) {
        if (docPercent != 0) real(docPercent, 0.01, 100, 0);
        whole(pixels, 1, docPercent == 0 ? LargestMark : widestDocument);
    };
    // Goes back to the size before the tables' limits, so that markSize alone decides: with a
    // percentage it may reach 100,000.
    s.size = size;
    markSize(s.size, s.sizeDocPercent);
    whole(s.constraintType, 0, int(std::size(ListedConstraints)) - 1);
    // The negated test also catches NaN; an axis without length has no direction.
    if (const double length = s.constraintAxis.length(); !(length > 0) || !std::isfinite(length))
        s.constraintAxis = {0, 0, 1};
    real(s.aspect, NarrowestMark, 1, 1);
    for (MultiMarkSettings& mark : s.marks) {
        markSize(mark.size, mark.docPercent);
        real(mark.modelSize, LeastModelSize, LargestModelSize, 1000);
        real(mark.aspect, LeastMarkAspect, LargestMarkAspect, 1);
        for (double* at : {&mark.hookX, &mark.hookY}) real(*at, -FarthestHook, FarthestHook, 0);
    }
    real(s.multiScale, LeastMarkScale, LargestMarkScale, 1);
    return s;
}
