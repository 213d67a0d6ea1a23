#include "tvlmain/painter/painterstorage.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "toolkit/progress.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/styles/settingstable.h"
#include "zuvcore/format.h"

namespace {

using Row = Setting<PainterSettings>;
using Record = PainterSettings;

constexpr Row lines[] = {
    {L"Start", &Record::start, 1, 100},
    {L"End", &Record::end, 1, 100},
    {L"Length", &Record::length, 0, 1000},
    Row{L"LengthDocPercent", &Record::lengthDocPercent, 0, 100}.ifMissing(0),
    {L"Angle", &Record::angle, -180, 180},
    {L"Twist", &Record::twist, 0, 180},
    {L"Wobble", &Record::wobble, 0, 100},
    {L"Softness", &Record::softness, 0, 100},
    {L"Relative", &Record::relative},
    {L"Reference", &Record::reference},
    {L"Reset", &Record::reset},
    {L"Delay", &Record::delay, 0, 1000},
    {L"Skew", &Record::skew, -90, 90},
    {L"Hook", &Record::hook, 0, 100},
    {L"CellSize", &Record::cellSize, 1, 256},
    {L"SplatRandom", &Record::splatRandom},
};

// Not in the first two versions.
constexpr Row splatter[] = {
    {L"DepthScale", &Record::depthScale, 1, 10},
    {L"Strict", &Record::strict},
    {L"Splatter", &Record::splatter},
    {L"DepthSort", &Record::depthSort},
};

// From the fourth version on.
constexpr Row dynamics[] = {
    {L"UseDynamics", &Record::useDynamics},
    {L"ColourSpread", &Record::colourSpread, 0, 255},
    Row{L"ColourSpreadType", &Record::colourSpreadType, 0, 4}.orIgnored(),
    {L"DynamicOpacity", &Record::dynamicOpacity, 0, 100},
    {L"Fade", &Record::fade, -10000, 10000},
    Row{L"FadeType", &Record::fadeType, 0, 2}.orIgnored(),
    {L"Opacity", &Record::opacity},
};

std::wstring numbered(const wchar_t* key, int number) { return key + std::to_wstring(number); }

constexpr double NoHook = 4294967295.0;

void loadMarks(const SettingsStore& store, const std::wstring& tool, PainterSettings& painter) {
    const std::vector<MultiMarkSettings> before = std::exchange(painter.multiMarks, {});
    for (int i = 0;; ++i) {
        MultiMarkSettings mark;
        const std::wstring path = store.getPath(tool, numbered(L"MultiFilename", i), {});
        mark.size = store.getInt(tool, numbered(L"MultiSize", i), -1);
        const int angle = store.getInt(tool, numbered(L"MultiAngle", i), 1000);
        const double hookX = store.getDouble(tool, numbered(L"MultiHookX", i), NoHook);
        const double hookY = store.getDouble(tool, numbered(L"MultiHookY", i), NoHook);
        if (path.empty() || mark.size < 1 || angle > 360 || hookX == NoHook || hookY == NoHook) break;

        const auto known = std::ranges::find_if(
            before, [&](const MultiMarkSettings& old) { return old.image && old.filename == path; });
        if (known != before.end()) {
            mark.filename = path;
            mark.image = known->image;
        } else if (!LoadMarkImage(mark, path, store.hasStyle() || painter.shape != PainterSettings::Images)) {
            mark.filename = path;
        }
        mark.angle = Zuv::Angle::fromDegrees(angle);
        mark.hookX = hookX;
        mark.hookY = hookY;
        mark.docPercent = store.getDouble(tool, numbered(L"MultiDocPercent", i), 0);
        mark.aspect = store.getDouble(tool, numbered(L"MultiDocRasterAspect", i), 1);
        painter.multiMarks.push_back(mark);
    }
    const double scale = store.getDouble(tool, L"MultiScale", -1);
    if (scale > 0) painter.multiScale = scale;
}

void saveMarks(const SettingsStore& store, const std::wstring& tool, const PainterSettings& painter) {
    int i = 0;
    for (const MultiMarkSettings& mark : painter.multiMarks) {
        if (mark.filename.empty()) continue;  // it would end the list
        store.putPath(tool, numbered(L"MultiFilename", i), mark.filename);
        store.putInt(tool, numbered(L"MultiSize", i), std::max(mark.size, 1));
        store.putInt(tool, numbered(L"MultiAngle", i), Zuv::RoundToPixel(mark.angle.degrees()));
        store.putDouble(tool, numbered(L"MultiHookX", i), mark.hookX);
        store.putDouble(tool, numbered(L"MultiHookY", i), mark.hookY);
        store.putDouble(tool, numbered(L"MultiDocPercent", i), mark.docPercent);
        store.putDouble(tool, numbered(L"MultiDocRasterAspect", i), mark.aspect);
        ++i;
    }
    store.putPath(tool, numbered(L"MultiFilename", i), {});
    store.putDouble(tool, L"MultiScale", painter.multiScale);
}

bool holdsMarks(const SettingsStore& store, const PainterSettings& painter) {
    return !store.hasStyle() || painter.shape == PainterSettings::Images;
}

// Old settings hold the spread in pixels.
void loadOldSpread(const SettingsStore& store, const std::wstring& tool, PainterSettings& painter) {
    const int pixels = store.getInt(tool, L"Spread", -1);
    if (pixels < 0) return;
    double size = painter.length;
    if (painter.shape == PainterSettings::Images)
        size = painter.multiMarks.empty() ? 0 : painter.multiMarks[0].size * painter.multiScale;
    if (size > 0) painter.spreadPercent = Zuv::RoundToPixel(pixels * 100.0 / size);
}

}  // namespace

void LoadPainterSettings(const SettingsStore& store, const std::wstring& tool, PainterSettings& painter) {
    const int version = store.settingsVersion();
    const Zuv::Vector<3> reference = painter.reference;
    if (version == 1) painter.hook = 50;
    LoadSettings(store, tool, lines, painter);
    const double length = painter.reference.length();
    painter.reference = length > 0 && std::isfinite(length) ? painter.reference.unit() : reference;
    painter.cellSizeY = store.getInt(tool, L"CellSizeY", painter.cellSize);

    const int frame = store.getInt(tool, L"Type", version == 1 ? 0 : painter.markFrame);
    painter.markFrame = frame >= 1 && frame <= 3 ? frame : PainterSettings::PicturePlane;
    const int shape = store.getInt(tool, L"Shape", 0);
    painter.shape = shape == 1 || shape == 2 ? shape : PainterSettings::RoundPen;

    if (version >= 3) {
        LoadSettings(store, tool, splatter, painter);
    } else {
        painter.depthScale = 1;
        painter.strict = painter.splatter = painter.depthSort = false;
    }
    if (version >= 4) {
        LoadSettings(store, tool, dynamics, painter);
    } else {
        painter.useDynamics = painter.opacity = true;
        painter.colourSpread = painter.colourSpreadType = 0;
        painter.dynamicOpacity = painter.fade = painter.fadeType = 0;
    }
    if (holdsMarks(store, painter)) loadMarks(store, tool, painter);
    painter = painter.withinLimits();
    if (version >= 3)
        painter.spreadPercent = store.getInt(tool, L"SpreadPercent", painter.spreadPercent);
    else
        loadOldSpread(store, tool, painter);
    painter.spreadPercent = std::clamp(painter.spreadPercent, 0, 10000);
}

void SavePainterSettings(const SettingsStore& store, const std::wstring& tool,
                         const PainterSettings& painter) {
    SaveSettings(store, tool, lines, painter);
    SaveSettings(store, tool, splatter, painter);
    SaveSettings(store, tool, dynamics, painter);
    store.putInt(tool, L"CellSizeY", painter.cellSizeY);
    store.putInt(tool, L"Type", painter.markFrame);
    store.putInt(tool, L"Shape", painter.shape);
    store.putInt(tool, L"SpreadPercent", painter.spreadPercent);
    if (holdsMarks(store, painter)) saveMarks(store, tool, painter);
}

bool LoadMarkImage(MultiMarkSettings& mark, const std::wstring& path, bool quiet) {
    const ProgressLevel level(11131, path);
    const auto file = Zuv::MakeHandle<RasterImport>(ImportPurpose::Mark, !quiet);
    if (path.empty() || !file->load(path)) return false;
    const Zuv::Handle<RasterTexture> image = file->makeTexture(TextureKind::SingleMask);
    if (!image) return false;
    mark.filename = file->path();
    mark.image = image;
    mark.hookX = image->width() / 2.0;
    mark.hookY = image->height() / 2.0;
    return true;
}
