#include "tvlmain/cutout/cutoutstorage.h"

#include <algorithm>

#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/styles/settingstable.h"
#include "zuvtarve/smoothmodel.h"

namespace {

const std::wstring Section = L"Cutout";

using Row = Setting<CutoutSettings>;

bool hasOutline(const CutoutSettings& s) { return s.cutoutStyle == CutoutSettings::Outline; }
bool isBlurred(const CutoutSettings& s) { return s.cutoutStyle == CutoutSettings::Blur; }

constexpr double Longest = 1e9, MostScale = 1e6;  // a thousand kilometres

constexpr Row Table[] = {
    {L"HScale", &CutoutSettings::hScale, -MostScale, MostScale},
    {L"DScale", &CutoutSettings::dScale, -MostScale, MostScale},
    {L"VScale", &CutoutSettings::vScale, -MostScale, MostScale},
    {L"LinkScales", &CutoutSettings::linkScales},
    {L"Frontal", &CutoutSettings::frontal},
    {L"Vertical", &CutoutSettings::vertical},
    {L"AxisAligned", &CutoutSettings::axisAligned},
    {L"ReflectX", &CutoutSettings::reflectX},
    {L"ReflectY", &CutoutSettings::reflectY},
    {L"Angle", &CutoutSettings::angle},
    {L"HookType", &CutoutSettings::hookType, 0, 16},
    {L"Size", &CutoutSettings::size, 0, Longest},
    Row{L"Measure", &CutoutSettings::measure, 0, 4}.orIgnored(),
    {L"Twist", &CutoutSettings::twist},
    {L"RPCAlphaThreshold", &CutoutSettings::alphaThreshold, 0, 1},
    {L"Materials", &CutoutSettings::materials},
    {L"White", &CutoutSettings::white},
    {L"Smooth", &CutoutSettings::smooth},
    {L"Shadows", &CutoutSettings::shadows},
    {L"Offset", &CutoutSettings::offset, -Longest, Longest},
    Row{L"CutoutStyle", &CutoutSettings::cutoutStyle, 0, 2}.orIgnored(),
    {L"OutlineWidth", &CutoutSettings::outlineWidth, 1, 100, hasOutline},
    {L"BlurAngle", &CutoutSettings::blurAngle, isBlurred},
    {L"BlurDistance", &CutoutSettings::blurDistance, 0, 1000, isBlurred},
    {L"UseThumbBg", &CutoutSettings::useThumbBg},
};

struct ColourRow {
    const wchar_t* name;
    RgbPixel CutoutSettings::*colour;
    bool (*condition)(const CutoutSettings&);
};
constexpr ColourRow Colours[] = {{L"Outline", &CutoutSettings::outlineColour, hasOutline},
                                 {L"Solid", &CutoutSettings::solidColour, hasOutline},
                                 {L"ThumbBg", &CutoutSettings::thumbBgColour, nullptr}};
constexpr std::pair<const wchar_t*, std::uint8_t RgbPixel::*> Parts[] = {
    {L"Red", &RgbPixel::red}, {L"Green", &RgbPixel::green}, {L"Blue", &RgbPixel::blue}};

// Calls each(key, value) for the values that the store holds of such a cutout.
template <class Settings, class Each>
void forEachColourPart(const SettingsStore& store, Settings& settings, Each each) {
    for (const ColourRow& row : Colours)
        if (!store.hasStyle() || !row.condition || row.condition(settings))
            for (const auto& [part, value] : Parts)
                each(std::wstring(row.name) + part, settings.*row.colour.*value);
}

}  // namespace

bool HoldsPictureCutout(const SettingsStore& store) { return store.getInt(Section, L"Type", 0) != 1; }

void SaveCutoutSettings(const SettingsStore& store, const CutoutSettings& settings) {
    store.putInt(Section, L"Type", 0);
    SaveSettings(store, Section, Table, settings);
    forEachColourPart(store, settings, [&](const std::wstring& key, std::uint8_t value) {
        store.putInt(Section, key, value);
    });
    store.putPath(Section, L"Filename", settings.fileName);
    store.putDouble(Section, L"HookX", settings.hookPoint.x);
    store.putDouble(Section, L"HookY", settings.hookPoint.y);
    store.putDouble(Section, L"HookZ", settings.hookPoint.z);
    if (store.isPreferenceMode()) store.putString(Section, L"Name", settings.name);
}

void LoadCutoutSettings(const SettingsStore& store, CutoutSettings& settings) {
    LoadSettings(store, Section, Table, settings);
    forEachColourPart(store, settings, [&](const std::wstring& key, std::uint8_t& value) {
        value = std::uint8_t(std::clamp(store.getInt(Section, key, value), 0, 255));
    });
    settings.fileName = store.getPath(Section, L"Filename", {});
    settings.hookPoint = {store.getDouble(Section, L"HookX", settings.hookPoint.x),
                          store.getDouble(Section, L"HookY", settings.hookPoint.y),
                          store.getDouble(Section, L"HookZ", 0)};
    settings.name = store.isPreferenceMode() ? store.getString(Section, L"Name", {}) : store.style()->name();
}

CutoutSource LoadCutoutSource(CutoutSettings& settings, const VumoDocument* document, bool quiet) {
    const CFloatingCutoutImp* placed = document ? PlacedCutouts(*document) : nullptr;
    if (placed)
        if (const auto* same = placed->findSharedSource(settings.fileName, settings.alphaThreshold)) {
            settings.sourceInfo = same->settings.sourceInfo;
            return same->source;
        }
    const auto import = Zuv::MakeHandle<RasterImport>(ImportPurpose::Cutout, !quiet);
    import->setAlphaThreshold(settings.alphaThreshold);
    if (settings.fileName.empty() || !import->load(settings.fileName)) return {};
    settings.sourceInfo = import->info();
    settings.fileName = import->path();
    return {import->makeTexture(TextureKind::Single), import->model()};
}
