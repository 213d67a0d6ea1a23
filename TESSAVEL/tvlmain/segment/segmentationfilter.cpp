/*
 * Replaces each pixel's colour by the nearest one of a palette. beginStroke takes the user's own
 * palette, the shared one if it fits the document and the wish, or else searches for one, then
 * sets up a matcher and an empty store of answers. filter asks the matcher once for each different
 * colour and takes repeats from the store. It needs beginStroke before it, as endStroke leaves
 * both pointers null.
 */
#include "tvlmain/segment/segmentationfilter.h"

#include <array>
#include <memory>

#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/segment/colourmatcher.h"
#include "tvlmain/segment/usercolours.h"

namespace {

// What has been found for each colour so far. Colours of a picture lie close together: few blocks fill.
class FoundColours {
public:
    // Its alpha is 0 until somebody sets it.
    RgbaPixel& of(RgbaPixel p) {
        // The upper four bits of each channel choose the block, the lower four the place in it:
        // (0x12, 0x34, 0x56) is in block 0x135 at 0x246.
        auto& block = blocks[std::size_t(p.red >> 4 << 8 | p.green >> 4 << 4 | p.blue >> 4)];
        if (!block) block = std::make_unique<Block>();
        return (*block)[std::size_t((p.red & 15) << 8 | (p.green & 15) << 4 | (p.blue & 15))];
    }

private:
    using Block = std::array<RgbaPixel, 4096>;
    std::array<std::unique_ptr<Block>, 4096> blocks;
};

class SegmentationFilterImp final : public PointFilter {
public:
    SegmentationFilterImp(const PaletteWanted& itsWanted, bool itsUsersOwn)
        : PointFilter(itsWanted.restore), wanted(itsWanted), usersOwn(itsUsersOwn) {}

    void beginStroke(int x, int y, VumoDocument& document) override {
        PointFilter::beginStroke(x, y, document);
        if (usersOwn)
            palette = UserColours::current().palette();
        else if (HasSegmentationPalette(document, wanted))
            palette = SharedColourPalette();
        else
            findPalette(document);
        // The matcher's answers are indices into this palette, so the palette must stay as it is
        // until endStroke.
        matcher = std::make_unique<ColourMatcher>(palette);
        found = std::make_unique<FoundColours>();
    }
    void endStroke() override {
        found = nullptr;
        matcher = nullptr;
        palette.clear();
    }

    bool sharesRows() const override { return false; }  // it remembers what it has found

protected:
    void filter(const RgbaPixel* from, RgbPixel* to, int count) override {
        for (int i = 0; i < count; ++i) {
            RgbaPixel& nearest = found->of(from[i]);
            // Alpha serves as the mark for an answer: find() returns 255, so a colour is looked up
            // once in a stroke. The alpha of the source pixel plays no part.
            if (nearest.alpha == 0) nearest = find(from[i]);
            to[i] = {nearest.red, nearest.green, nearest.blue};
        }
    }

private:
    void findPalette(VumoDocument& document) {
        const CancellableWork search;
        palette = PaletteOfPicture(FilterSource(document, wanted.restore), wanted);
        if (!UserCancelled()) return;
        // The palette keeps what was found up to then, but the stroke doesn't go on with it.
        if (const auto running = GetActiveApplicator()) running->stop();
    }
    RgbaPixel find(RgbaPixel p) const {
        const int index = matcher->nearestIndex(ColourEx(RgbPixel{p.red, p.green, p.blue}));
        const RgbPixel c = ColourEx::toRgbBytes(palette.colourAt(std::size_t(index)));
        return {c.red, c.green, c.blue, 255};
    }

    const PaletteWanted wanted;
    const bool usersOwn;
    // These live as long as the stroke.
    ColourPalette palette;
    std::unique_ptr<ColourMatcher> matcher;
    std::unique_ptr<FoundColours> found;
};

}  // namespace

// Only restore matters here; size and error aren't looked at when the palette is the user's own.
Zuv::Handle<EffectTool> MakeUserPaletteFilter(bool restore) {
    return Zuv::MakeHandle<SegmentationFilterImp>(PaletteWanted{.restore = restore}, true);
}

Zuv::Handle<EffectTool> MakePicturePaletteFilter(const PaletteWanted& wanted) {
    return Zuv::MakeHandle<SegmentationFilterImp>(wanted, false);
}
