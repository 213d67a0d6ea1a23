/*
 * Turns a coverage plane into alternating run lengths of hidden and shown pixels, and turns such
 * text back into a matte that clears coverage outside the shown ones. Both directions start with a
 * hidden run and flip after each number, so the text needs no flags. The matte holds one bit for
 * each pixel, row after row, and answers the stage's span queries from these bits.
 */
#include "tvlmain/cutout/shownarea.h"

#include <cwchar>
#include <utility>
#include <vector>

std::wstring ShownAreaText(const AlphaBitmap& coverage) {
    std::wstring text;
    std::size_t length = 0;
    bool shows = false;
    // A change of state closes the run so far. Two hidden pixels and a shown one give "2 1"; a
    // picture that begins with a shown pixel gets a leading 0.
    const auto add = [&](bool now, int count) {
        if (now != shows) {
            text += std::to_wstring(length) + L' ';
            length = 0;
        }
        shows = now;
        length += std::size_t(count);
    };
    for (int y = 0; y < coverage.height(); ++y)
        coverage.geometry().forEachRun(0, y, coverage.width(), [&](int slot, int first, int count) {
            // An empty tile counts as one hidden run, without its pixels being read.
            if (coverage.isEmptyTile(slot)) return add(false, count);
            TileHandle tile;
            const auto* pixels = static_cast<const float*>(coverage.tileForRead(slot, tile)) + first;
            for (int i = 0; i < count; ++i) add(pixels[i] > 0, 1);
        });
    return text + std::to_wstring(length);
}

namespace {

class ShownArea final : public MattingTool {
public:
    ShownArea(int itsWidth, std::vector<bool> itsPixels) : width(itsWidth), shown(std::move(itsPixels)) {}

    void processRow(StageRow& row, int first, int end) override {
        for (int i = first; i < end; ++i)
            if (!shows(row.x + i, row.y)) row.coverage[i] = 0;
    }
    bool nextSpan(int& first, int& last, int y, unsigned, VumoDocument& document) override {
        while (first < last && !shows(first, y)) ++first;
        if (first >= last) return false;
        // growSpan widens this one pixel to the whole shown run, which may reach beyond the range
        // that was asked for.
        last = first + 1;
        return growSpan(first, last, y, document);
    }
    bool growSpan(int& first, int& last, int y, VumoDocument&) override {
        while (first > 0 && shows(first - 1, y)) --first;
        while (last < width && shows(last, y)) ++last;
        return first < last;
    }

private:
    bool shows(int x, int y) const { return shown[std::size_t(y) * std::size_t(width) + std::size_t(x)]; }

    const int width;
    const std::vector<bool> shown;
};

}  // namespace

Zuv::Handle<MattingTool> MatteOfShownArea(const std::wstring& text, int width, int height) {
    std::vector<bool> pixels;
    const std::size_t count = std::size_t(width) * std::size_t(height);
    wchar_t* end = nullptr;
    bool shows = false;
    for (const wchar_t* next = text.c_str();; next = end, shows = !shows) {
        const unsigned long length = std::wcstoul(next, &end, 10);
        // wcstoul leaves end at its start when there is no further number.
        if (end == next) break;
        // Compared with the room that is left, so that a huge number can't overflow the sum.
        if (length > count - pixels.size()) return {};
        pixels.resize(pixels.size() + length, shows);
    }
    if (pixels.size() != count) return {};
    return Zuv::MakeHandle<ShownArea>(width, std::move(pixels));
}
