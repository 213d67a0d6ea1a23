/*
 * Replaces pixels by what is most frequent around them, and updates the votes by columns instead
 * of counting each window anew. Both filters first give the source pixels numbers, by colour or by
 * brightness; slideWindow() then carries a Votes along each row and has the filter choose when the
 * window is full. The source has a margin as wide as the reach around the area, so the window of a
 * pixel starts in the source at the row and column that the pixel has in the area.
 */
#include "tvlmain/filters/majorityfilter.h"

#include <algorithm>
#include <array>

namespace {

// How often each of some values occurs in a window, and how often the most frequent one does. It keeps up
// with a window that moves.
class Votes {
public:
    Votes(int values, int window) : counts(values), having(window + 1) { having[0] = values; }

    void clear() {
        std::ranges::fill(counts, 0);
        std::ranges::fill(having, 0);
        having[0] = int(counts.size());
        most_ = 0;
    }
    void add(int value) {
        const int count = ++counts[value];
        --having[count - 1];
        ++having[count];
        if (count > most_) most_ = count;
    }
    // The value must be in the window, or its count falls below 0 and the index into having with
    // it.
    void remove(int value) {
        const int count = --counts[value];
        --having[count + 1];
        ++having[count];
        // If no value has most_ votes any more, the one just removed was alone at the top and now
        // has one vote less. So the new maximum is exactly one lower: counts of 5 and 3 become 4
        // and 3, and no search is needed.
        if (having[most_] == 0) --most_;
    }
    int of(int value) const { return counts[value]; }
    int most() const { return most_; }

private:
    // having[n] tells how many values occur n times, with n from 0 to the size of the window.
    std::vector<int> counts, having;
    int most_ = 0;
};

// Numbers the colours of an area, from 0 on.
class ColourNumbers {
public:
    explicit ColourNumbers(std::size_t pixels) {
        std::size_t size = 16;
        while (size < 2 * pixels) size *= 2;
        // At most half of the slots fill up, so a search for a new colour ends at an empty one.
        // The size is a power of two because numberOf() uses size - 1 as a mask.
        slots.resize(size);
    }
    int numberOf(RgbPixel p) {
        // Black would be 0 without the 1, and 0 marks an empty slot.
        const std::uint32_t colour = 1u + (std::uint32_t(p.red) << 16 | std::uint32_t(p.green) << 8 | p.blue);
        std::size_t at = colour * 2654435769u >> 8 & (slots.size() - 1);
        while (slots[at].colour != 0 && slots[at].colour != colour) at = (at + 1) & (slots.size() - 1);
        if (slots[at].colour == 0) slots[at] = {colour, count_++};
        return slots[at].number;
    }
    int count() const { return count_; }

private:
    struct Slot {
        std::uint32_t colour = 0;  // plus 1
        int number = 0;
    };
    std::vector<Slot> slots;
    int count_ = 0;
};

// Takes a square window over the area, row by row from the left. Adding and removing get the number of a
// pixel around the area, counted like those of its source; choosing gets a pixel's place, and the number of
// the first one in its window.
template <class Begin, class Add, class Remove, class Choose>
void slideWindow(int width, int height, int sourceWidth, int side, Begin begin, Add add, Remove remove,
                 Choose choose) {
    const auto column = [&](int first, const auto& change) {
        for (int i = 0; i < side; ++i) change(first + i * sourceWidth);
    };
    for (int y = 0; y < height; ++y) {
        const int row = y * sourceWidth;
        begin();
        // One column is left out here, as the loop below adds the last one before it chooses. The
        // first column goes only after the choice, so the votes never exceed side * side, which is
        // what Votes has room for.
        for (int x = 0; x < side - 1; ++x) column(row + x, add);
        for (int x = 0; x < width; ++x) {
            column(row + x + side - 1, add);
            choose(x, y, row + x);
            column(row + x, remove);
        }
    }
}

// The first pixel in the window, row by row, whose value occurs as often as the most frequent one does.
int firstOfMost(const std::vector<int>& values, const Votes& votes, int first, int sourceWidth, int side) {
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            if (const int at = first + y * sourceWidth + x; votes.of(values[at]) == votes.most()) return at;
    // A full window doesn't get here, because some value in it has most() votes.
    return first;
}

}  // namespace

void MajorityFilter::filter(const Area& area, RgbaPixel* to) const {
    const int side = 2 * traits.reach + 1, middle = traits.reach * (area.sourceWidth + 1);
    const std::span pixels(area.source, std::size_t(area.sourceWidth) * (area.height + 2 * traits.reach));
    ColourNumbers numbers(pixels.size());
    std::vector<int> colours(pixels.size());
    std::ranges::transform(pixels, colours.begin(),
                           [&](RgbaPixel p) { return numbers.numberOf(OverWhite(p)); });

    // This has to wait until the colours are numbered, as count() sets how many values there is
    // room for.
    Votes votes(numbers.count(), side * side);
    slideWindow(
        area.width, area.height, area.sourceWidth, side, [&] { votes.clear(); },
        [&](int i) { votes.add(colours[i]); }, [&](int i) { votes.remove(colours[i]); },
        [&](int x, int y, int first) {
            const bool isOwn = votes.of(colours[first + middle]) == votes.most();
            const int winner =
                isOwn ? first + middle : firstOfMost(colours, votes, first, area.sourceWidth, side);
            // The winner is read from the source, with its alpha. Over white, clear pixels and
            // white ones share a number, so either can be the first found.
            const RgbaPixel colour = area.source[winner];
            to[y * traits.blockSize + x] = colour.alpha == 0 ? RgbaPixel{} : colour;
        });
}

void IMajorityFilter::filter(const Area& area, RgbaPixel* to) const {
    // White gives 1000 * 255 / 408 = 625, so the brightness runs from 0 to 625.
    constexpr int Classes = 626;
    const int side = 2 * traits.reach + 1, middle = traits.reach * (area.sourceWidth + 1);
    const std::span pixels(area.source, std::size_t(area.sourceWidth) * (area.height + 2 * traits.reach));
    std::vector<RgbPixel> colours(pixels.size());
    std::vector<int> brightness(pixels.size());
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        const RgbPixel p = colours[i] = OverWhite(pixels[i]);
        brightness[i] = (222 * p.red + 707 * p.green + 71 * p.blue) / 408;
    }

    struct Sum {
        int red = 0, green = 0, blue = 0, alpha = 0;

        void add(RgbPixel p, std::uint8_t itsAlpha, int times) {
            red += p.red * times, green += p.green * times, blue += p.blue * times;
            alpha += itsAlpha * times;
        }
    };
    std::array<Sum, Classes> sums;
    Votes votes(Classes, side * side);
    slideWindow(
        area.width, area.height, area.sourceWidth, side,
        [&] {
            votes.clear();
            sums.fill({});
        },
        [&](int i) {
            votes.add(brightness[i]);
            sums[brightness[i]].add(colours[i], pixels[i].alpha, 1);
        },
        [&](int i) {
            votes.remove(brightness[i]);
            // Sums and votes change together, so the sum of a brightness covers as many pixels as
            // it has votes.
            sums[brightness[i]].add(colours[i], pixels[i].alpha, -1);
        },
        [&](int x, int y, int first) {
            const int own = first + middle;
            int count = votes.of(brightness[own]) + 1;  // it counts twice in its own window
            Sum sum = sums[brightness[own]];
            sum.add(colours[own], pixels[own].alpha, 1);
            // With 4 votes against 5 the pixel's own brightness counts 5 and stays; with 3 it
            // counts 4 and loses. The pixel was added to the sum a second time as well, so
            // dividing by count still gives a mean.
            if (count < votes.most()) {
                sum = sums[brightness[firstOfMost(brightness, votes, first, area.sourceWidth, side)]];
                count = votes.most();
            }
            to[y * traits.blockSize + x] =
                FromOverWhite({std::uint8_t(sum.red / count), std::uint8_t(sum.green / count),
                               std::uint8_t(sum.blue / count)},
                              std::uint8_t(sum.alpha / count));
        });
}
