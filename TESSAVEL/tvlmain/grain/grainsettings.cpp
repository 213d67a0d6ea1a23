/*
 * Loads and saves grain settings: GrainTable covers the plain fields, and the paths and the
 * raster's mode follow by hand. The table has to go first when loading, because holds() judges by
 * the type in the settings.
 */
#include "tvlmain/grain/grainsettings.h"

#include "tvlmain/grain/graintable.h"

namespace {

constexpr wchar_t Section[] = L"Grain";

// Whether the store holds what belongs to one type of grain.
bool holds(const SettingsStore& store, const GrainSettings& settings, int type) {
    // Preferences keep the entries of every type side by side, a style just those of its own.
    return !store.hasStyle() || settings.type == type;
}

}  // namespace

void LoadGrainSettings(const SettingsStore& store, GrainSettings& settings) {
    LoadSettings(store, Section, GrainTable, settings);
    const auto loadPath = [&](const wchar_t* key, std::wstring& path) {
        // An entry that is missing or empty leaves the path as it was.
        if (const std::wstring stored = store.getPath(Section, key, L""); !stored.empty()) path = stored;
    };
    if (holds(store, settings, GrainSettings::Raster)) {
        loadPath(L"Filename", settings.filename);
        // The stored number may be no Mode at all, so it is checked against ModeCount.
        settings.mode = OneOrFirst(store.getInt(Section, L"Mode", 0), GrainSettings::ModeCount);
        if (store.settingsVersion() < 3) settings.hookFloat = false;
    }
    if (holds(store, settings, GrainSettings::Cube)) loadPath(L"CubeFilename", settings.cubeFilename);
    // A category counts only within a library.
    if (settings.library.empty()) settings.category.clear();
}

void SaveGrainSettings(const SettingsStore& store, const GrainSettings& settings) {
    SaveSettings(store, Section, GrainTable, settings);
    if (holds(store, settings, GrainSettings::Raster)) {
        store.putPath(Section, L"Filename", settings.filename);
        store.putInt(Section, L"Mode", settings.mode);
    }
    if (holds(store, settings, GrainSettings::Cube))
        store.putPath(Section, L"CubeFilename", settings.cubeFilename);
}
