#include "tvlmain/grain/grainsettings.h"

#include "tvlmain/styles/settingstable.h"

namespace {

using Row = Setting<GrainSettings>;

constexpr wchar_t Section[] = L"Grain";

template <int type>
bool isType(const GrainSettings& settings) {
    return settings.type == type;
}
constexpr auto isNoise = isType<GrainSettings::Noise>;
constexpr auto isRaster = isType<GrainSettings::Raster>;
constexpr auto isRgb = isType<GrainSettings::Rgb>;
constexpr auto isStyle = isType<GrainSettings::Style>;

constexpr double FarthestHook = 1e8;

const Row table[] = {
    Row(L"Type", &GrainSettings::type).oneOf(GrainSettings::TypeCount),
    {L"Scale", &GrainSettings::scale, 1e-10, 1e9},
    {L"Invert", &GrainSettings::invert},
    {L"Angle", &GrainSettings::angle, isRaster},
    Row(L"RepeatX", &GrainSettings::repeatX, isRaster).ifMissing(1),
    Row(L"RepeatY", &GrainSettings::repeatY, isRaster).ifMissing(1),
    {L"HookX", &GrainSettings::hookX, -FarthestHook, FarthestHook, isRaster},
    {L"HookY", &GrainSettings::hookY, -FarthestHook, FarthestHook, isRaster},
    {L"HookFloat", &GrainSettings::hookFloat, isRaster},
    {L"Fractality", &GrainSettings::fractality, 0, 10, isNoise},
    {L"Restore", &GrainSettings::restore, isRgb},
    {L"Library", &GrainSettings::library, isStyle},
    {L"Category", &GrainSettings::category, isStyle},
    {L"Bias", &GrainSettings::bias, 0, 1},
};

// Whether the store holds what belongs to one type of grain.
bool holds(const SettingsStore& store, const GrainSettings& settings, int type) {
    return !store.hasStyle() || settings.type == type;
}

}  // namespace

void LoadGrainSettings(const SettingsStore& store, GrainSettings& settings) {
    LoadSettings(store, Section, table, settings);
    const auto loadPath = [&](const wchar_t* key, std::wstring& path) {
        if (const std::wstring stored = store.getPath(Section, key, L""); !stored.empty()) path = stored;
    };
    if (holds(store, settings, GrainSettings::Raster)) {
        loadPath(L"Filename", settings.filename);
        settings.mode = OneOrFirst(store.getInt(Section, L"Mode", 0), GrainSettings::ModeCount);
        if (store.settingsVersion() < 3) settings.hookFloat = false;
    }
    if (holds(store, settings, GrainSettings::Cube)) loadPath(L"CubeFilename", settings.cubeFilename);
    if (settings.library.empty()) settings.category.clear();
}

void SaveGrainSettings(const SettingsStore& store, const GrainSettings& settings) {
    SaveSettings(store, Section, table, settings);
    if (holds(store, settings, GrainSettings::Raster)) {
        store.putPath(Section, L"Filename", settings.filename);
        store.putInt(Section, L"Mode", settings.mode);
    }
    if (holds(store, settings, GrainSettings::Cube))
        store.putPath(Section, L"CubeFilename", settings.cubeFilename);
}
