/*
 * Reads the stamp's settings from a settings store and writes them back, under the tool name
 * "Stamp" or, for old styles, from the keys of "Brush". The type is settled first, since whether
 * the stamp lies on surfaces decides which marks are read. A common load then takes marks, scale,
 * table and stroke settings in turn. Saving uses the name "Stamp" throughout, so what came in the
 * old form goes out in the new one.
 */
#include "tvlmain/brush/stampstorage.h"

#include <algorithm>

#include "tvlmain/brush/brushtable.h"
#include "tvlmain/brush/marklist.h"
#include "tvlmain/brush/strokestorage.h"

namespace {

constexpr const wchar_t *StampTool = L"Stamp", *BrushTool = L"Brush";

// Numbers as they stand in stores, apart from those of the brush types: changing one would misread
// settings already saved.
enum StoredKind { Flat = 1, OnSurface = 2 };
enum StoredBrushKind { FlatAsBrush = 6, OnSurfaceAsBrush = 7 };

bool isOnSurface(const BrushSettings& stamp) { return IsSurfaceBrush(stamp.type); }

constexpr Setting<BrushSettings> table[] = {
    {L"Vertical", &BrushSettings::vertical, isOnSurface},
    {L"Spaced", &BrushSettings::spaced},
    RowOf<&BrushSettings::spacing>(BrushTable),
    {L"Continuous", &BrushSettings::continuous},
    {L"Follows", &BrushSettings::follows},
};

MarksOf marksOf(const BrushSettings& stamp) {
    return isOnSurface(stamp) ? MarksOf::SurfaceStamp : MarksOf::FlatStamp;
}

void load(const SettingsStore& store, const std::wstring& tool, bool hasDynamics, BrushSettings& stamp) {
    LoadMarks(store, tool, marksOf(stamp), stamp.marks);
    // A missing key gives -1, and like any scale not above 0 it leaves the one that stamp came
    // with.
    if (const double scale = store.getDouble(tool, L"MultiScale", -1); scale > 0)
        stamp.multiScale = std::clamp(scale, LeastMarkScale, LargestMarkScale);
    LoadSettings(store, tool, table, stamp);
    LoadStrokeSettings(store, tool, hasDynamics, stamp);
}

// Its marks all have the brush's colour, and what the style doesn't tell is as a brush has it.
void loadAsBrush(const SettingsStore& store, BrushSettings& stamp) {
    const int version = store.settingsVersion();
    // Set before load, which picks the marks by it.
    stamp.type =
        store.getInt(BrushTool, L"Type", 0) == OnSurfaceAsBrush ? MultiImageBrush3d : MultiImageBrush;
    stamp.continuous = stamp.follows = false;
    load(store, BrushTool, version >= 4, stamp);
    if (version <= 2) stamp.vertical = false;
    // Comes after load, which may have switched on both: spacing wins.
    if (stamp.spaced) stamp.continuous = false;
}

}  // namespace

bool IsStampAsBrush(const SettingsStore& store) {
    const int kind = store.hasStyle() ? store.getInt(BrushTool, L"Type", -1) : -1;
    return kind == FlatAsBrush || kind == OnSurfaceAsBrush;
}

void LoadStampSettings(const SettingsStore& store, BrushSettings& stamp) {
    const int kind = store.getInt(StampTool, L"Type", -1);
    // A type stored for the stamp itself goes before the old form. With neither, the type passed
    // in stays.
    if (kind == -1 && IsStampAsBrush(store)) return loadAsBrush(store, stamp);
    if (kind != -1) stamp.type = kind == OnSurface ? MultiImageBrush3d : MultiImageBrush;
    load(store, StampTool, true, stamp);
}

void SaveStampSettings(const SettingsStore& store, const BrushSettings& stamp) {
    store.putInt(StampTool, L"Type", isOnSurface(stamp) ? OnSurface : Flat);
    SaveMarks(store, StampTool, marksOf(stamp), stamp.marks);
    store.putDouble(StampTool, L"MultiScale", stamp.multiScale);
    SaveSettings(store, StampTool, table, stamp);
    SaveStrokeSettings(store, StampTool, stamp);
}
