/*
 * Reads, writes and limits the painter's settings, mostly by way of three tables that loading,
 * saving and limiting share. Loading goes from the plain values to the images, then through
 * withinLimits, and last converts an old spread, which needs the limited sizes. Values that older
 * versions lack are set explicitly, so that nothing is left over from what the painter held
 * before. What the tables do not cover, such as the shape, the images and the height of the cells,
 * is handled by hand and must stay in step in all three functions.
 */
#include "tvlmain/painter/painterstorage.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/brush/markdynamicstable.h"
#include "tvlmain/brush/marklist.h"
#include "tvlmain/painter/paintertable.h"

namespace {

// Loading must know the shape before it asks this.
bool holdsMarks(const SettingsStore& store, const PainterSettings& painter) {
    return !store.hasStyle() || painter.shape == PainterSettings::Images;
}

// Old settings hold the spread in pixels.
void loadOldSpread(const SettingsStore& store, const std::wstring& tool, PainterSettings& painter) {
    const int pixels = store.getInt(tool, L"Spread", -1);
    if (pixels < 0) return;
    const bool laysImages = painter.shape == PainterSettings::Images;
    const int size = !laysImages                  ? painter.length
                     : painter.multiMarks.empty() ? 0
                                                  : painter.multiMarks[0].size;
    // A line may have length 0, and there may be no image; then the spread stays as it is.
    if (size < 1) return;
    // 52 pixels at a length of 65 become 80 %, and 50 pixels become 76 %. For images the
    // percentage is also divided by their common scale, so 20 pixels at size 40 and scale 0.5 give
    // 100 %.
    const double percent = std::floor(pixels * 100.0 / size);
    painter.spreadPercent = Zuv::RoundToPixel(laysImages ? percent / painter.multiScale : percent);
    LimitSettings(MarkDynamicsTable, painter);
}

}  // namespace

void LoadPainterSettings(const SettingsStore& store, const std::wstring& tool, PainterSettings& painter) {
    const int version = store.settingsVersion();
    // Kept for the case that the stored direction has no usable length. The test below also turns
    // down NaN, as no comparison with it holds.
    const Zuv::Vector<3> reference = painter.reference;
    if (version == 1) painter.hook = 50;
    LoadSettings(store, tool, PainterTable, painter);
    const double length = painter.reference.length();
    painter.reference = length > 0 && std::isfinite(length) ? painter.reference.unit() : reference;
    // Without an entry of its own the height follows the width just loaded, which makes the cells
    // square.
    painter.cellSizeY = store.getInt(tool, L"CellSizeY", painter.cellSize);

    const int frame = store.getInt(tool, L"Type", version == 1 ? 0 : painter.markFrame);
    painter.markFrame = OneOrFirst(frame, PainterSettings::FrameCount);
    painter.shape = OneOrFirst(store.getInt(tool, L"Shape", 0), PainterSettings::ShapeCount);

    if (version >= 3) {
        LoadSettings(store, tool, LaterPainterTable, painter);
    } else {
        painter.depthScale = 1;
        painter.strict = painter.splatter = painter.depthSort = false;
    }
    // Loading the dynamics must not decide the spread of old settings, so the earlier value is put
    // back and loadOldSpread may then replace it.
    const int spread = painter.spreadPercent;
    LoadSettings(store, tool, MarkDynamicsTable, painter);
    if (version <= 2) painter.spreadPercent = spread;
    if (version <= 3) {
        painter.useDynamics = painter.opacity = true;
        painter.colourSpread = painter.colourSpreadType = 0;
        painter.dynamicOpacity = painter.fade = painter.fadeType = 0;
    }
    if (holdsMarks(store, painter)) {
        LoadMarks(store, tool, MarksOf::Painter, painter.multiMarks);
        if (const double scale = store.getDouble(tool, L"MultiScale", -1); scale > 0)
            painter.multiScale = scale;
    }
    // Limits the sizes and the scale before loadOldSpread divides by them.
    painter = painter.withinLimits();
    if (version <= 2) loadOldSpread(store, tool, painter);
}

void SavePainterSettings(const SettingsStore& store, const std::wstring& tool,
                         const PainterSettings& painter) {
    SaveSettings(store, tool, PainterTable, painter);
    SaveSettings(store, tool, LaterPainterTable, painter);
    SaveSettings(store, tool, MarkDynamicsTable, painter);
    store.putInt(tool, L"CellSizeY", painter.cellSizeY);
    store.putInt(tool, L"Type", painter.markFrame);
    store.putInt(tool, L"Shape", painter.shape);
    if (!holdsMarks(store, painter)) return;
    SaveMarks(store, tool, MarksOf::Painter, painter.multiMarks);
    store.putDouble(tool, L"MultiScale", painter.multiScale);
}

PainterSettings PainterSettings::withinLimits() const {
    PainterSettings s = *this;
    LimitSettings(PainterTable, s);
    LimitSettings(LaterPainterTable, s);
    LimitSettings(MarkDynamicsTable, s);
    const auto real = [](double& value, double low, double high, double otherwise) {
        // Clamping alone would let NaN through, since it compares as neither too low nor too high.
        value = std::isfinite(value) ? std::clamp(value, low, high) : otherwise;
    };
    const auto percentOfDocument = [&](double& value) {
        // Exactly 0 stays 0 instead of being raised to 0.01.
        if (value != 0) real(value, 0.01, 100, 0);
    };
    percentOfDocument(s.lengthDocPercent);
    for (MultiMarkSettings& mark : s.multiMarks) {
        mark.size = std::clamp(mark.size, 1, LargestMark);
        percentOfDocument(mark.docPercent);
        real(mark.aspect, LeastMarkAspect, LargestMarkAspect, 1);
        for (double* at : {&mark.hookX, &mark.hookY}) real(*at, -FarthestHook, FarthestHook, 0);
    }
    real(s.multiScale, PainterSettings::LeastScale, PainterSettings::LargestScale, 1);
    if (!(s.reference.length() > 0) || !std::isfinite(s.reference.length())) s.reference = {0, 0, 1};
    // The height has no row in the table and borrows the limits of the width, 1 to 256.
    s.cellSizeY = int(RowOf<&PainterSettings::cellSize>(PainterTable).nearest(s.cellSizeY));
    return s;
}
