/*
 * Lays a cutout's text out and makes its source from it: a picture when the thickness is 0,
 * otherwise a model. RebuildText notes where the hook lies as shares of the old source, replaces
 * the source, and puts the hook at the same shares of the new one. A picture is laid out at the
 * font's own height, measured, drawn as coverage and cropped by MakeTextPicture. A model is laid
 * out at a fixed large height, and its outlines are scaled until the measured side has the size in
 * the settings.
 */
#include "tvlmain/cutout/textsource.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "platform/textblock.h"
#include "solids/glyphsolids.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/tessavelreporter.h"
#include "zuvcore/rounding.h"
#include "zuvtarve/smoothmodel.h"
#include "zuvtarve/texture.h"

using Platform::TextBlock;

namespace {

constexpr std::uint32_t LayingOutMessage = 11141;
constexpr int StandardHeight = 72, ModelHeight = 1000;  // of the type, in points
constexpr double UsualPixelsPerPoint = 2;

Platform::FontChoice fontOf(const CutoutSettings& settings, int height) {
    const CutoutFont& font = settings.font;
    return {font.face, double(height), font.italic, font.bold};
}

int flatHeight(const CutoutSettings& settings) {
    return settings.font.pointHeight < 1 ? StandardHeight : settings.font.pointHeight;
}

TextBlock blockOf(const CutoutSettings& settings, int height) {
    return {settings.text, fontOf(settings, height), !settings.suitsScriptAndSize};
}

// Fewer where the picture would be too large.
double pixelsPerPoint(const TextBlock& text) {
    const Platform::Rect ink = text.ink();
    const double wide = std::max(text.width(), ink.width), high = std::max(text.height(), ink.height);
    constexpr double mostSide = 3e4, mostPixels = 1e8;
    // The smallest of the four wins, so neither side passes 30000 pixels and the area stays within
    // 100 million. A block of 20000 by 100 points gets 3e4 / 20000 = 1.5 pixels per point instead
    // of 2.
    return std::min(
        {UsualPixelsPerPoint, mostSide / wide, mostSide / high, std::sqrt(mostPixels / (wide * high))});
}

// None when nothing of it can be seen, and when it is so long that nobody could read it.
Zuv::Handle<RasterTexture> flatText(const CutoutSettings& settings) {
    const int height = flatHeight(settings);
    const TextBlock text = blockOf(settings, height);
    const double scale = pixelsPerPoint(text);
    constexpr double leastHeight = 8;  // pixels
    // At 72 points this is reached when the scale falls below 8 / 72, that is, when the block is
    // wider than 270000 points.
    if (height * scale < leastHeight) return {};

    const double x = std::round(text.xWidth());
    const Platform::Rect ink = text.ink();
    const double edge = 4 / scale, after = 11 / scale;
    // Letters may reach left of the block's start or above its top, where ink.x or ink.y is
    // negative. The origin moves by at least that much and by 4 pixels more, so that nothing of
    // them is cut off.
    const Platform::Point origin{std::ceil(std::max(x, -ink.x)) + edge,
                                 ink.y < 0 ? std::ceil(-ink.y) + edge : 0};
    const double wide = std::max(text.width() + x + after, origin.x + ink.right() + edge);
    const double high = std::max(text.height() + edge, ink.bottom() + edge) + origin.y;
    // The width goes down to a multiple of 4, as 1023 to 1020. Together with the cut fraction that
    // takes less than 4 pixels, which the edge of 4 beyond the ink makes up for.
    const int pixelsWide = int(wide * scale) & ~3, pixelsHigh = int(std::ceil(high * scale));
    const auto coverage = text.coverage(pixelsWide, pixelsHigh, scale, origin);
    if (std::ranges::all_of(coverage, [](std::uint8_t covered) { return covered == 0; })) return {};
    return MakeTextPicture(pixelsWide, pixelsHigh, coverage, scale);
}

constexpr std::size_t MostLetters = 4000;  // of a model, which take some seconds

// Across or down, in the points of the block; 0 when nothing of them can be seen.
double sideOf(const std::vector<Zuv::GlyphOutline>& letters, int measure) {
    // The box takes in the end points of the curves and not their control points.
    Zuv::Extent<2> box;
    for (const Zuv::GlyphOutline& letter : letters)
        for (const auto& contour : letter.contours)
            for (const auto& curve : contour.curves) box |= letter.origin + ToVector(curve.end);
    if (box.isEmpty()) return 0;
    const Zuv::Vector<2> size = box.max - box.min;
    // At least 1, as callers divide by it: a text that is a mere line across the measured
    // direction would otherwise get an enormous scale.
    return std::max(1.0, measure == CutoutSettings::Width ? size.x : size.y);
}

// None when nothing of it can be seen, when it is too long, and when the user has had enough.
Zuv::Handle<Zuv::Model> thickText(const CutoutSettings& settings) try {
    if (settings.text.size() > MostLetters) return {};
    const auto outlines = blockOf(settings, ModelHeight).outlines();
    const double side = sideOf(outlines, settings.measure);
    if (side == 0) return {};
    // Outlines 2000 points wide that are to become 50 wide are scaled by 0.025. The thickness is
    // passed on beside the scale, not multiplied by it here.
    const double scale = settings.size / side;
    const Zuv::Quark material(L"DEFAULT");
    TessavelReporter reporter;
    // The callback gives the reporter its turns during the long work. When the user gives up,
    // Abandoned leaves through here and the handler of the function turns it into an empty handle.
    const auto letters = Zuv::GlyphOutlinesToPolygons(material, material, scale, settings.thickness, outlines,
                                                      [&] { reporter.report(0, 0, 0.5); });
    if (letters->faceCount() == 0) return {};
    const Zuv::Handle<Zuv::SmoothModel> model = Zuv::NewSmoothModel();
    model->addClump(letters->clump(), false, {}, 1, Zuv::TextureHelper());
    model->finishModel();
    return model->extent().isEmpty() ? Zuv::Handle<Zuv::Model>() : Zuv::Handle<Zuv::Model>(model.get());
} catch (const Zuv::Reporter::Abandoned&) {
    return {};
}

// Where the hook lies in the text: from the left, the front and the bottom, 1 being the whole side.
std::optional<Zuv::Vector<3>> placeOfHook(const CutoutSettings& settings, const CutoutSource& source) {
    const Zuv::Point<3>& hook = settings.hookPoint;
    // Rows of a picture count downwards but the share counts from the bottom. A hook at (30, 20)
    // in a picture of 120 by 80 lies at 0.25, 0.5, 0.75; the 0.5 stands for the depth that a
    // picture lacks.
    if (source.image)
        return Zuv::Vector<3>{hook.x / source.image->width(), 0.5, 1 - hook.y / source.image->height()};
    const Zuv::Extent<3> box = source.modelBox();
    if (!source.model || box.isEmpty()) return {};
    const Zuv::Vector<3> from = hook - box.min, size = box.max - box.min;
    // A side without length has no shares, so the hook counts as in its middle and nothing is
    // divided by 0.
    const auto share = [](double part, double whole) { return whole > 0 ? part / whole : 0.5; };
    return Zuv::Vector<3>{share(from.x, size.x), share(from.y, size.y), share(from.z, size.z)};
}

// A free point keeps its place in the text, a named one its name.
void putHook(CutoutSettings& settings, const CutoutSource& source, const Zuv::Vector<3>& place) {
    if (settings.hookType != 0) return ConvertHookTypeForSource(settings, source, true);
    // The reverse of placeOfHook: 0.25 and 0.75 in a new picture of 240 by 100 give the pixel (60,
    // 25). A text that changed from picture to model goes through the same shares.
    if (source.image) {
        settings.hookPoint = {source.image->width() * place.x, source.image->height() * (1 - place.z), 0};
    } else if (source.model) {
        const Zuv::Extent<3> box = source.modelBox();
        const Zuv::Vector<3> size = box.max - box.min;
        settings.hookPoint = box.min + Zuv::Vector<3>{size.x * place.x, size.y * place.y, size.z * place.z};
    }
    settings.hookType = MatchHookType(settings, source, true);
}

}  // namespace

// Finds the rows and columns that hold ink, widens them by a margin and copies that part of the
// coverage as alpha, with no colours of its own. The coverage must hold width times height values,
// row by row.
Zuv::Handle<RasterTexture> MakeTextPicture(int width, int height, const std::vector<std::uint8_t>& coverage,
                                           double pixelsPerPoint) {
    const auto isInk = [](std::uint8_t covered) { return covered != 0; };
    int left = width, right = -1, top = height, bottom = -1;
    for (int y = 0; y < height; ++y) {
        const auto row = coverage.begin() + std::ptrdiff_t(y) * width;
        const auto first = std::find_if(row, row + width, isInk);
        if (first == row + width) continue;
        top = std::min(top, y);
        bottom = y;
        left = std::min(left, int(first - row));
        // Searches from the right edge back to the rightmost ink found so far and no farther, as
        // pixels left of that can't move the bound.
        int last = width - 1;
        while (last > right && !row[last]) --last;
        right = std::max(right, last);
    }
    // One point before the ink and ten after it. At 2 pixels per point, ink in the columns 40 to
    // 99 of 200 gives left 38 and right 120, a picture 82 wide.
    const int before = int(std::ceil(pixelsPerPoint)), after = int(std::ceil(10 * pixelsPerPoint));
    // Without ink, right and bottom are still -1. With left and top at 0 the size becomes 1 by 1
    // and the copying loop doesn't run, which leaves one clear pixel.
    if (bottom < 0) {
        left = top = 0;
    } else {
        left = std::max(0, left - before);
        top = std::max(0, top - before);
        right = std::min(width, right + 1 + after);
        bottom = std::min(height, bottom + 1 + after);
    }
    const int wide = std::max(1, right - left), high = std::max(1, bottom - top);
    std::vector<std::uint8_t> alpha(std::size_t(wide) * high);
    for (int y = top; y < bottom; ++y)
        std::copy_n(coverage.begin() + std::ptrdiff_t(y) * width + left, wide,
                    alpha.begin() + std::ptrdiff_t(y - top) * wide);
    return Zuv::MakeHandle<RasterTexture>(
        Zuv::MakeHandle<MipMap>(std::vector<RgbPixel>(), std::move(alpha), false, wide, high, false));
}

void TakeThicknessByLines(CutoutSettings& settings) {
    if (settings.text.size() > MostLetters) return;
    const TextBlock text = blockOf(settings, ModelHeight);
    const double letters = sideOf(text.outlines(), settings.measure);
    if (letters == 0) return;
    const double lines = settings.measure == CutoutSettings::Width ? text.width() : text.height();
    // Lines of 1200 points around letters of 1000 give 1.2, and a thickness of 10 becomes 12. The
    // hook's coordinates grow alike, so that it stays at its place in the model.
    const double grown = std::max(1.0, lines) / letters;
    settings.thickness *= grown;
    settings.hookPoint = ToPoint(ToVector(settings.hookPoint) * grown);
}

bool LooksAsOnce(const CutoutSettings& settings) {
    const TextBlock text = blockOf(settings, flatHeight(settings));
    // The scale can be compared exactly, because pixelsPerPoint hands back the constant itself
    // unless a limit is smaller. A model has no pixels and so needs no such test.
    return text.looksAsOnce() && (settings.thickness != 0 || pixelsPerPoint(text) == UsualPixelsPerPoint);
}

void RebuildText(CutoutSettings& settings, CutoutSource& source) {
    if (settings.text.empty()) {
        source = {};
        settings.hookPoint = {};
        settings.hookType = 0;
        return;
    }
    // Must come before the source is replaced, as the shares are those of the old picture or
    // model. It is empty when there was none yet, and then the hook is set by its type alone.
    const auto place = placeOfHook(settings, source);
    const ProgressLevel progress(LayingOutMessage);
    if (settings.thickness != 0)
        source = {{}, thickText(settings)};
    else
        source = {flatText(settings), {}};
    if (place)
        putHook(settings, source, *place);
    else
        ConvertHookTypeForSource(settings, source, true);
}
