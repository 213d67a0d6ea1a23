/*
 * Gives the tool's settings their start values, loads and saves them, and copies the overriding
 * style to a cutout's settings. Loading and saving both go through MultiCutoutTable first and then
 * handle the grid's angle and the colours by themselves. forEachColourPart serves both ways, so
 * the colours are read under the same keys and the same condition as they are written.
 */
#include "tvlmain/multicutout/multicutoutsettings.h"

#include <cmath>

#include "tvlmain/multicutout/multicutouttable.h"
#include "zuvcore/messages.h"

namespace {

using S = MultiCutoutSettings;

constexpr const wchar_t* Section = L"MultiCutout";
constexpr std::uint32_t StandardGroup = 10518;

// Calls each(key, value) for the colours, of which a style holds those that it uses.
template <class Settings, class Each>
void forEachColourPart(const SettingsStore& store, Settings& settings, Each each) {
    // Preferences hold the colours in any case, a style only if it overrides with Outline. This
    // looks at settings that the table fills, so when loading, the table has to come first.
    if (store.hasStyle() && !OverridesStyle<CutoutSettings::Outline>(settings)) return;
    each(L"OutlineRed", settings.outlineColour.red);
    each(L"OutlineGreen", settings.outlineColour.green);
    each(L"OutlineBlue", settings.outlineColour.blue);
    each(L"SolidRed", settings.solidColour.red);
    each(L"SolidGreen", settings.solidColour.green);
    each(L"SolidBlue", settings.solidColour.blue);
}

}  // namespace

MultiCutoutSettings::MultiCutoutSettings() : targetGroup(Zuv::MessageText(StandardGroup)) {}

void MultiCutoutSettings::overrideStyleOf(CutoutSettings& cutout) const {
    if (!overrideStyle) return;
    cutout.cutoutStyle = cutoutStyle;
    cutout.outlineWidth = outlineWidth;
    cutout.outlineColour = outlineColour;
    cutout.solidColour = solidColour;
    cutout.blurAngle = blurAngle;
    cutout.blurDistance = blurDistance;
}

void LoadMultiCutoutSettings(const SettingsStore& store, S& settings) {
    LoadSettings(store, Section, MultiCutoutTable, settings);
    // The present angle is the fallback, so a missing key changes nothing, nor does a value that
    // isn't finite.
    const double angle = store.getDouble(Section, L"Angle", settings.angle.degrees());
    if (std::isfinite(angle)) settings.angle = Zuv::Angle::fromDegrees(angle);
    forEachColourPart(store, settings, [&](const wchar_t* key, std::uint8_t& value) {
        value = std::uint8_t(store.getInt(Section, key, value));
    });
    // The order counts: an empty library empties the category, and that in turn the style.
    if (settings.library.empty()) settings.category.clear();
    if (settings.category.empty()) settings.style.clear();
}

void SaveMultiCutoutSettings(const SettingsStore& store, const S& settings) {
    SaveSettings(store, Section, MultiCutoutTable, settings);
    store.putDouble(Section, L"Angle", settings.angle.degrees());
    forEachColourPart(store, settings,
                      [&](const wchar_t* key, std::uint8_t value) { store.putInt(Section, key, value); });
}
