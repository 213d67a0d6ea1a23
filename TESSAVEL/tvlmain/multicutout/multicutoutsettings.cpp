#include "tvlmain/multicutout/multicutoutsettings.h"

#include <cmath>

#include "tvlmain/styles/settingstable.h"
#include "zuvcore/messages.h"

namespace {

using S = MultiCutoutSettings;
using Row = Setting<S>;

constexpr const wchar_t* Section = L"MultiCutout";
constexpr std::uint32_t StandardGroup = 10518;

bool overrides(const S& s) { return s.overrideStyle; }
bool hasOutline(const S& s) { return s.overrideStyle && s.cutoutStyle == CutoutSettings::Outline; }
bool isBlurred(const S& s) { return s.overrideStyle && s.cutoutStyle == CutoutSettings::Blur; }

constexpr Row Table[] = {
    Row{L"Source", &S::source}.oneOf(S::SourceCount),
    Row{L"ManagerType", &S::managerType}.oneOf(S::ManagerTypeCount),
    Row{L"Mode", &S::mode}.oneOf(S::ModeCount),
    {L"Random", &S::random},
    {L"Group", &S::group},
    {L"NewGroup", &S::newGroup},
    {L"RepeatX", &S::repeatX, 2, 100},
    {L"RepeatY", &S::repeatY, 2, 100},
    {L"GroupPath", &S::groupPath},
    {L"TargetGroup", &S::targetGroup},
    {L"Library", &S::library},
    {L"Category", &S::category},
    {L"Style", &S::style},
    {L"OverrideColour", &S::overrideColour},
    {L"OverrideStyle", &S::overrideStyle},
    Row{L"CutoutStyle", &S::cutoutStyle, overrides}.oneOf(CutoutSettings::StyleCount),
    {L"OutlineWidth", &S::outlineWidth, 1, 20, hasOutline},
    {L"BlurAngle", &S::blurAngle, isBlurred},
    {L"BlurDistance", &S::blurDistance, 1, 20, isBlurred},
};

// Calls each(key, value) for the colours, of which a style holds those that it uses.
template <class Settings, class Each>
void forEachColourPart(const SettingsStore& store, Settings& settings, Each each) {
    if (store.hasStyle() && !hasOutline(settings)) return;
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
    LoadSettings(store, Section, Table, settings);
    const double angle = store.getDouble(Section, L"Angle", settings.angle.degrees());
    if (std::isfinite(angle)) settings.angle = Zuv::Angle::fromDegrees(angle);
    forEachColourPart(store, settings, [&](const wchar_t* key, std::uint8_t& value) {
        value = std::uint8_t(store.getInt(Section, key, value));
    });
    if (settings.library.empty()) settings.category.clear();
    if (settings.category.empty()) settings.style.clear();
}

void SaveMultiCutoutSettings(const SettingsStore& store, const S& settings) {
    SaveSettings(store, Section, Table, settings);
    store.putDouble(Section, L"Angle", settings.angle.degrees());
    forEachColourPart(store, settings,
                      [&](const wchar_t* key, std::uint8_t value) { store.putInt(Section, key, value); });
}
