/*
 * Reads and writes the cutout tool's settings in a settings store, and makes the picture, model or
 * text that they describe. Texts and pictures go through tables of their own, then through the
 * shared table and the colours; stores of older versions are converted while loading. The order is
 * LoadCutoutSettings, then LoadCutoutSource or MakeTextSource, then FitCutoutSettings, because the
 * last judges the settings by the sourceInfo and source that the others provide.
 */
#include "tvlmain/cutout/cutoutstorage.h"

#include <algorithm>

#include "tvlmain/cutout/cutouttable.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/cutout/textsource.h"
#include "tvlmain/import/rasterimport.h"
#include "zuvcore/rounding.h"
#include "zuvtarve/imagetexture.h"
#include "zuvtarve/smoothmodel.h"

namespace {

// The second key marks a text whose thickness is stored as it is. When it is absent,
// LoadCutoutSettings has the thickness converted.
const std::wstring Section = L"Cutout", ThicknessIsReal = L"TextThicknessIsReal";

constexpr double HighestType = 5000;  // points
constexpr Setting<CutoutFont> FontTable[] = {
    {L"Face", &CutoutFont::face},
    Setting<CutoutFont>{L"Platform", &CutoutFont::platform}.ifMissing(-1),
    Setting<CutoutFont>{L"Script", &CutoutFont::script}.ifMissing(-1),
    Setting<CutoutFont>{L"Language", &CutoutFont::language}.ifMissing(-1),
    Setting<CutoutFont>{L"PointHeight", &CutoutFont::pointHeight, -1, HighestType}.ifMissing(-1),
    {L"Italic", &CutoutFont::italic},
    {L"Bold", &CutoutFont::bold},
};

struct ColourRow {
    const wchar_t* name;
    RgbPixel CutoutSettings::*colour;
    // Null if the colour matters in whatever style the cutout has.
    bool (*condition)(const CutoutSettings&);
};
constexpr ColourRow Colours[] = {
    {L"Outline", &CutoutSettings::outlineColour, HasStyle<CutoutSettings::Outline>},
    {L"Solid", &CutoutSettings::solidColour, HasStyle<CutoutSettings::Outline>},
    {L"ThumbBg", &CutoutSettings::thumbBgColour, nullptr}};
// Joined to a colour's name these make the keys, such as OutlineRed or ThumbBgBlue.
constexpr std::pair<const wchar_t*, std::uint8_t RgbPixel::*> Parts[] = {
    {L"Red", &RgbPixel::red}, {L"Green", &RgbPixel::green}, {L"Blue", &RgbPixel::blue}};

// Calls each(key, value) for the values that the store holds of such a cutout.
template <class Settings, class Each>
void forEachColourPart(const SettingsStore& store, Settings& settings, Each each) {
    // A style holds only the colours that its cutoutStyle uses, other stores hold them all. The
    // condition reads settings, so cutoutStyle must be right before this is called. Settings may
    // be const for saving or not for loading, which keeps both on the same keys.
    for (const ColourRow& row : Colours)
        if (!store.hasStyle() || !row.condition || row.condition(settings))
            for (const auto& [part, value] : Parts)
                each(std::wstring(row.name) + part, settings.*row.colour.*value);
}

}  // namespace

bool HoldsTextCutout(const SettingsStore& store, bool standard) {
    // Without a stored type, standard decides, except in version 1, where the answer is then a
    // picture.
    const bool hadTexts = store.settingsVersion() != 1;
    return store.getInt(Section, L"Type", hadTexts && standard) == 1;
}

void SaveCutoutSettings(const SettingsStore& store, const CutoutSettings& settings, bool isText) {
    store.putInt(Section, L"Type", isText);
    if (isText) {
        // A copy, since saving must not change the caller's settings. loadTextSettings puts the
        // same values into flat texts, so both sides agree.
        CutoutSettings own = settings;
        if (own.thickness == 0) {  // what only models have
            own.dScale = 1;
            own.twist = {};
        }
        SaveSettings(store, Section, TextCutoutTable, own);
        SaveSettings(store, Section, FontTable, own.font);
        store.putInt(Section, ThicknessIsReal, 1);
    } else {
        SaveSettings(store, Section, PictureCutoutTable, settings);
        store.putDouble(Section, L"Twist", settings.twist.degrees());
        store.putPath(Section, L"Filename", settings.fileName);
    }
    // Gives HookX for pictures and TextHookX for texts, so that one doesn't overwrite the other's
    // hook.
    const std::wstring prefix = isText ? L"Text" : L"";
    store.putDouble(Section, prefix + L"HookX", settings.hookPoint.x);
    store.putDouble(Section, prefix + L"HookY", settings.hookPoint.y);
    store.putDouble(Section, prefix + L"HookZ", settings.hookPoint.z);
    // A style has its name already, and loading takes it from there.
    if (store.isPreferenceMode()) store.putString(Section, prefix + L"Name", settings.name);

    SaveSettings(store, Section, SharedCutoutTable, settings);
    forEachColourPart(store, settings, [&](const std::wstring& key, std::uint8_t value) {
        store.putInt(Section, key, value);
    });
}

namespace {

void loadPictureSettings(const SettingsStore& store, CutoutSettings& settings) {
    const int version = store.settingsVersion();
    // These come before the table is read, so that keys found there take precedence. The single
    // scale goes to all three, brought within the limits of the HScale row; 0 stands for a missing
    // one.
    if (version == 1) {
        settings.vertical = settings.reflectX = settings.reflectY = false;
        if (const double scale = store.getDouble(Section, L"Scale", 0); scale > 0)
            settings.hScale = settings.vScale = settings.dScale =
                RowOf<&CutoutSettings::hScale>(PictureCutoutTable).nearest(scale);
    } else if (version == 2) {
        // Models were turned from behind, and as deep as wide.
        const int before = 180 + Zuv::RoundToPixel(settings.twist.degrees());
        // A twist of 30.4 makes 210 the default. If the key is missing or holds 210, the twist
        // keeps its fraction; 225 makes it 45.
        if (const int turned = store.getInt(Section, L"RPCImage", before); turned != before)
            settings.twist = Zuv::Angle::fromDegrees(turned - 180);
    }
    LoadSettings(store, Section, PictureCutoutTable, settings);
    // Has to follow the table, which reads hScale.
    if (version == 2) settings.dScale = settings.hScale;
    const double twist = store.getDouble(Section, L"Twist", settings.twist.degrees());
    // Assigned only if different, so that an unchanged angle doesn't go through degrees and back.
    if (twist != settings.twist.degrees()) settings.twist = Zuv::Angle::fromDegrees(twist);
    settings.fileName = store.getPath(Section, L"Filename", {});
}

void loadTextSettings(const SettingsStore& store, CutoutSettings& settings) {
    LoadSettings(store, Section, TextCutoutTable, settings);
    LoadSettings(store, Section, FontTable, settings.font);
    // The id isn't among the stored values of the font, so one left from an earlier font must not
    // remain.
    settings.font.fontId = 0;
    settings.white = true;
    // A text has no file to tell what it is, so its thickness decides whether it is 3D.
    settings.sourceInfo = {.is3D = settings.thickness != 0};
    if (settings.thickness != 0) return;
    settings.dScale = 1;
    settings.twist = {};
}

}  // namespace

void LoadCutoutSettings(const SettingsStore& store, CutoutSettings& settings, bool isText) {
    constexpr int lastOldVersion = 2;
    const bool isOld = store.settingsVersion() <= lastOldVersion;
    // Clears what the caller's settings held before, or it would show through wherever an old
    // store has no value of its own.
    if (isOld) {
        settings.axisAligned = false;
        settings.hookPoint = {};
        settings.offset = 0;
        settings.thickness = 0;
        if (store.settingsVersion() == 1) settings.shadows = false;
    }
    isText ? loadTextSettings(store, settings) : loadPictureSettings(store, settings);
    const std::wstring prefix = isText ? L"Text" : L"";
    settings.hookPoint = {store.getDouble(Section, prefix + L"HookX", settings.hookPoint.x),
                          store.getDouble(Section, prefix + L"HookY", settings.hookPoint.y),
                          store.getDouble(Section, prefix + L"HookZ", settings.hookPoint.z)};
    // Asks the store and not settings.thickness, which could be a value from before that needs no
    // conversion. It follows loadTextSettings, so the text and font are those just loaded.
    if (isText && store.getDouble(Section, L"TextThickness", 0) != 0 &&
        !store.getInt(Section, ThicknessIsReal, 0))
        TakeThicknessByLines(settings);
    settings.name =
        store.isPreferenceMode() ? store.getString(Section, prefix + L"Name", {}) : store.style()->name();

    // Before the colours, whose conditions depend on the cutoutStyle read here.
    LoadSettings(store, Section, SharedCutoutTable, settings);
    forEachColourPart(store, settings, [&](const std::wstring& key, std::uint8_t& value) {
        // Clamped before it is narrowed: 300 gives 255, where the cast alone would give 44.
        value = std::uint8_t(std::clamp(store.getInt(Section, key, value), 0, 255));
    });
}

void FitCutoutSettings(CutoutSettings& settings, const CutoutSource& source, bool isText) {
    using Settings = CutoutSettings;
    const CutoutSourceInfo& info = settings.sourceInfo;
    if (!info.is3D) settings.axisAligned = false;
    // The own size needs a source of known kind, and the measures after Height need a 3D one.
    // Otherwise the width is used, which suits both.
    const bool isMissing = settings.measure == Settings::OwnSize
                               ? info.kind == CutoutSourceInfo::Unknown
                               : settings.measure > Settings::Height && !info.is3D;
    if (isMissing) settings.measure = Settings::Width;
    // A store without a hook type leaves UnknownHook, which is settled here from the hook point
    // and source at hand.
    if (settings.hookType == UnknownHook) settings.hookType = MatchHookType(settings, source, isText);
    if (source) SetHookType(settings, source, isText, settings.hookType);
}

CutoutSource MakeTextSource(CutoutSettings& settings) {
    // RebuildText may change the settings, but the loaded hook has to survive it. If no source
    // results, they stay as RebuildText left them.
    const Zuv::Point<3> hook = settings.hookPoint;
    const int type = settings.hookType;
    CutoutSource source;
    RebuildText(settings, source);
    if (!source) return source;
    settings.hookPoint = hook;
    settings.hookType = type;
    return source;
}

CutoutSource LoadCutoutSource(CutoutSettings& settings, const VumoDocument* document, bool quiet) {
    const CFloatingCutoutImp* placed = document ? PlacedCutouts(*document) : nullptr;
    if (placed)
        if (const auto* same = placed->findSharedSource(settings.fileName, settings.alphaThreshold)) {
            // Must be copied before reading again, which compares the file with the fileStamp in
            // it. The result of that call isn't needed: source is either the shared one or its
            // newer replacement.
            settings.sourceInfo = same->settings.sourceInfo;
            CutoutSource source = same->source;
            ReadCutoutSourceAgain(settings, source);
            return source;
        }
    const auto import = Zuv::MakeHandle<RasterImport>(ImportPurpose::Cutout, !quiet);
    import->setAlphaThreshold(settings.alphaThreshold);
    // On failure the settings are still unchanged, and the empty source tells the caller.
    if (settings.fileName.empty() || !import->load(settings.fileName)) return {};
    settings.sourceInfo = import->info();
    settings.fileName = import->path();
    return {import->makeTexture(TextureKind::Single), import->model()};
}

bool ReadCutoutSourceAgain(CutoutSettings& settings, CutoutSource& source) {
    RasterImport import(ImportPurpose::Cutout, false);
    import.setAlphaThreshold(settings.alphaThreshold);
    // A model whose own pictures are outdated is loaded even if its file has the same stamp;
    // otherwise the stamp decides.
    const bool isNewer = source.model && Zuv::HasOutdatedPictures(*source.model)
                             ? import.load(settings.fileName)
                             : import.loadIfNewer(settings.fileName, settings.sourceInfo.fileStamp);
    // Also taken when loading fails: the old source and its info stay together.
    if (!isNewer) return false;
    settings.sourceInfo = import.info();
    source = {import.makeTexture(TextureKind::Single), import.model()};
    return true;
}
