/*
 * Chooses a few colours to stand for a picture, from scattered samples of its pixels. A
 * PaletteFinder first counts how often each colour occurs, then adds the worst served colours to
 * the palette and moves the palette's colours to the means of those they stand for. The last
 * precomputed result lies in SharedColourPalette(), while kept records the document and the wish
 * it was made for. These two must change together, as HasSegmentationPalette judges the one by the
 * other.
 */
#include "tvlmain/segment/picturepalette.h"

#include <algorithm>
#include <map>

#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/program.h"
#include "tvlmain/segment/colourmatcher.h"
#include "zuvcore/random.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/tilebitmapaccess.h"

namespace {

constexpr std::uint32_t Samples = 2000;  // smaller pictures are read whole
constexpr std::uint32_t SamplesBetweenPolls = 500;

struct Occurring {
    ColourEx colour;
    double distance = 0;  // squared, to the nearest colour of the palette
    unsigned count = 0;
};

// Sums weighted by how often a colour occurs: L 20 three times and L 60 once give a mean L of 30.
struct LabSum {
    double l = 0, a = 0, b = 0;
    std::uint64_t count = 0;

    void add(const ColourEx& colour, unsigned times) {
        l += colour.labL() * times, a += colour.labA() * times, b += colour.labB() * times;
        count += times;
    }
    ColourEx mean() const {
        const double n = double(count);
        return count == 0 ? ColourEx() : ColourEx::fromLab(l / n, a / n, b / n);
    }
};

// Serves for one call of bySize or byError, because counts and palette aren't reset in between.
class PaletteFinder {
public:
    explicit PaletteFinder(const Zuv::Handle<RgbaBitmap>& picture)
        : pixels(picture),
          width(std::uint32_t(picture->width())),
          pixelCount(width * std::uint32_t(picture->height())) {}

    ColourPalette bySize(std::size_t size);
    ColourPalette byError(double error);

private:
    template <class GoesOn>
    void sample(GoesOn goesOn);
    void add(std::uint32_t pixel);
    void takeAll();  // every colour that occurs
    bool takeFarthest();
    void refine();
    double measureError();

    TileBitmapAccess<RgbaPixel> pixels;
    const std::uint32_t width, pixelCount;

    std::map<std::uint32_t, Occurring> colours;
    // taken also counts clear pixels, visible doesn't; lastNew is the number of the sample that
    // last brought a new colour.
    std::uint32_t taken = 0, visible = 0, lastNew = 0;  // samples
    // Points into the map, whose elements stay where they are when others are added.
    const Occurring* mostFrequent = nullptr;

    ColourPalette palette;
    bool isCancelled = false;
};

// ---- Reading the picture

void PaletteFinder::add(std::uint32_t pixel) {
    // Pixels are numbered row by row: in a picture 100 wide, number 250 is x 50, y 2.
    const RgbaPixel p = pixels.read(int(pixel % width), int(pixel / width));
    // Counted before the test for clear pixels, so that sampling a mostly clear picture comes to
    // an end too.
    const std::uint32_t sample = taken++;
    if (p.alpha == 0) return;
    ++visible;
    // Alpha isn't part of the key: pixels that differ only in alpha count as one colour, the first
    // of them giving its value.
    const auto [found, isNew] =
        colours.try_emplace(std::uint32_t(p.red) << 16 | std::uint32_t(p.green) << 8 | p.blue);
    Occurring& occurring = found->second;
    if (isNew) {
        occurring.colour = ColourEx::fromRgbaBytes(p);
        lastNew = sample;
    }
    ++occurring.count;
    if (!mostFrequent || occurring.count > mostFrequent->count) mostFrequent = &occurring;
}

// Samples lie all over the picture, none of them twice, as long as goesOn() asks for more.
template <class GoesOn>
void PaletteFinder::sample(GoesOn goesOn) {
    // Here goesOn isn't asked, and the user isn't polled.
    if (pixelCount <= Samples) {
        for (std::uint32_t i = 0; i < pixelCount; ++i) add(i);
        return;
    }
    static Zuv::QuickRandom chance(Zuv::SharedRandom().next());
    Zuv::ScatteredOrder order(pixelCount, std::uint32_t(chance.unit() * pixelCount));
    // goesOn has to refuse at the latest when taken reaches pixelCount, as there are no fresh
    // pixels after that. Both callers see to it.
    while (goesOn() && !isCancelled) {
        add(order.next());
        if (taken % SamplesBetweenPolls == 0) isCancelled = PollUserCancel();
    }
}

// ---- Choosing colours

void PaletteFinder::takeAll() {
    palette.clear();
    for (const auto& [key, occurring] : colours) palette.add(occurring.colour);
}

// The colour for which the palette is worst, counting how often it occurs. False when it has all.
bool PaletteFinder::takeFarthest() {
    // Relies on distances that fit the present palette. A colour seen 10 times at squared distance
    // 4 weighs 40 and beats one seen once at 30. Colours that the palette has exactly weigh 0 and
    // are not taken.
    const Occurring* farthest = nullptr;
    double most = 0;
    for (const auto& [key, occurring] : colours)
        if (const double off = occurring.count * occurring.distance; off > most)
            most = off, farthest = &occurring;
    if (farthest) palette.add(farthest->colour);
    return farthest;
}

// Moves each colour of the palette into the middle of those that it stands for, until they stay.
void PaletteFinder::refine() {
    constexpr double Still = 1;  // squared
    double moved;
    do {
        // Built anew in each round, since the palette's colours have moved and the matcher holds
        // their old places.
        const ColourMatcher matcher(palette);
        std::vector<LabSum> sums(palette.entries.size());
        for (const auto& [key, occurring] : colours)
            if (const int nearest = matcher.nearestIndex(occurring.colour); nearest >= 0)
                sums[std::size_t(nearest)].add(occurring.colour, occurring.count);
        moved = 0;
        for (std::size_t i = 0; i < sums.size(); ++i) {
            // A colour that stands for nothing stays where it is; the mean of no samples would be
            // a default colour.
            if (sums[i].count == 0) continue;
            const ColourEx mean = sums[i].mean();
            moved = std::max(moved, palette.colourAt(i).labDistanceSquared(mean));
            palette.setColour(mean, i);
        }
        // Polled after the palette has been updated, so a cancelled run still leaves a complete
        // palette that merely fits less well.
        isCancelled |= PollUserCancel();
    } while (moved > Still && !isCancelled);
}

ColourPalette PaletteFinder::bySize(std::size_t size) {
    // Takes at least 2000 samples. Beyond that it goes on only while there are fewer colours than
    // wanted and new ones keep turning up: if sample 2500 brought the last new one, it gives up
    // when 4500 are taken.
    sample([&] {
        const bool findsMore = taken < pixelCount && colours.size() < size && taken < lastNew + Samples;
        return taken < Samples || findsMore;
    });
    // Also covers a picture without visible pixels, which gives an empty palette. Past this point
    // there is at least one colour, so mostFrequent isn't null.
    if (colours.size() <= size) {
        takeAll();
        return palette;
    }
    palette.add(mostFrequent->colour);
    for (auto& [key, occurring] : colours)
        occurring.distance = occurring.colour.labDistanceSquared(mostFrequent->colour);
    // Each distance is to the nearest palette colour so far, so after an addition it's enough to
    // compare with the new colour alone.
    while (palette.entries.size() < size && takeFarthest()) {
        const ColourEx& added = palette.entries.back().colour;
        for (auto& [key, occurring] : colours)
            occurring.distance = std::min(occurring.distance, occurring.colour.labDistanceSquared(added));
    }
    if (!isCancelled) refine();
    return palette;
}

// The mean of the squared distances.
double PaletteFinder::measureError() {
    // Besides the mean it refreshes every distance, which takeFarthest needs after refine has
    // moved the palette. The palette must not be empty: colours for which the matcher finds
    // nothing are measured against entry 0.
    const ColourMatcher matcher(palette);
    double sum = 0;
    for (auto& [key, occurring] : colours) {
        const int nearest = std::max(matcher.nearestIndex(occurring.colour), 0);
        occurring.distance = occurring.colour.labDistanceSquared(palette.colourAt(std::size_t(nearest)));
        sum += occurring.count * occurring.distance;
    }
    return visible == 0 ? 0 : sum / visible;
}

ColourPalette PaletteFinder::byError(double error) {
    sample([&] { return taken < Samples; });
    LabSum all;
    for (const auto& [key, occurring] : colours) all.add(occurring.colour, occurring.count);
    // Starts from a single colour, the mean of all samples. With no visible pixels that is a
    // default colour, and the error of 0 ends the search at once.
    palette.add(all.mean());
    // The error is squared to match the mean of squares: 5 allows a mean of 25. The order matters,
    // since measureError sets the distances by which takeFarthest chooses.
    while (!isCancelled && measureError() > error * error && takeFarthest()) {
        // With as many entries as there are sampled colours, these colours themselves fit exactly,
        // so they replace the moved ones.
        if (palette.entries.size() >= colours.size()) {
            takeAll();
            break;
        }
        refine();
    }
    return palette;
}

// The one that strokes share.
struct Kept {
    int document = 0;  // serial number
    PaletteWanted wanted;
} kept;

}  // namespace

ColourPalette PaletteOfPicture(const Zuv::Handle<RgbaBitmap>& picture, const PaletteWanted& wanted) {
    const WaitCursorShown waiting;
    PaletteFinder finder(picture);
    return wanted.size > 0 ? finder.bySize(std::size_t(wanted.size)) : finder.byError(wanted.error);
}

void PrecomputeSegmentationPalette(VumoDocument& document, const PaletteWanted& wanted) {
    const CancellableWork search;
    SharedColourPalette() = PaletteOfPicture(FilterSource(document, wanted.restore), wanted);
    // Has to come before the test for cancelling: ForgetSegmentationPalette does nothing unless
    // kept names this document, and the unfinished palette would stay shared.
    kept = {document.serialNumber, wanted};
    if (UserCancelled()) ForgetSegmentationPalette(document);
}

// An empty palette counts as none, even if document and wish agree.
bool HasSegmentationPalette(const VumoDocument& document, const PaletteWanted& wanted) {
    return kept.document == document.serialNumber && kept.wanted == wanted &&
           !SharedColourPalette().entries.empty();
}

void ForgetSegmentationPalette(const VumoDocument& document) {
    // The palette of another document stays untouched.
    if (kept.document != document.serialNumber) return;
    kept = {};
    ResetSharedColourPalette();
}
