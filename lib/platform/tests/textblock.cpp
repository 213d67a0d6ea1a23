/*
 * Sets text in blocks and checks heights, widths, outlines and pixels against one another, so that
 * few numbers depend on a certain font file. The helpers reduce a block to something comparable:
 * inkedRows to its first and last painted row, lettersOf to a fingerprint of its letters from left
 * to right. Outlines and coverage describe the same text and must agree on its place. The fonts
 * named here must be installed, apart from the two that the last test adds.
 */
#include "platform/textblock.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "platform/testing/fonts.h"
#include "zuvcore/widestring.h"

namespace Platform {
namespace {

const FontChoice plain{L"DejaVu Sans", 40};

// The first and last row with ink.
std::pair<int, int> inkedRows(const std::wstring& text) {
    const TextBlock block(text, plain);
    constexpr int width = 200, height = 300;
    // There is one value for each pixel, row after row, so row y begins at y * width.
    const auto pixels = block.coverage(width, height, 1, {4, 0});
    // Text without ink returns {300, -1}, with the first row behind the last.
    int first = height, last = -1;
    for (int y = 0; y < height; ++y)
        if (std::any_of(&pixels[y * width], &pixels[y * width] + width, [](int c) { return c > 0; })) {
            first = std::min(first, y);
            last = y;
        }
    return {first, last};
}

TEST(TextBlock, LinesFollowOneAnotherAlsoWhenTheyAreEmpty) {
    const double line = TextBlock(L"x", plain).height();
    // A carriage return and a line feed each end a line, so "A\r\nB" has three lines with an empty
    // one in the middle. A line end at the very end opens another empty line. U+2028 and U+0085
    // count as line ends too.
    const struct {
        const wchar_t* text;
        int lines;
    } cases[] = {{L"x\ny", 2},
                 {L"A\r\nB", 3},
                 {L"A\n", 2},
                 {L"a\x2028"
                  L"b\x85"
                  L"c",
                  3}};
    for (const auto& c : cases)
        EXPECT_NEAR(TextBlock(c.text, plain).height(), c.lines * line, 0.01) << c.text;
    // Empty lines take up full height also in the picture: two of them push the E down by two
    // lines. The tolerance is there because rows are whole numbers.
    EXPECT_NEAR(inkedRows(L"\n\nE").first - inkedRows(L"E").first, 2 * line, 1.5);
}

TEST(TextBlock, AccentsAndSignsOfOtherFontsAreThere) {
    EXPECT_LT(inkedRows(L"É").first, inkedRows(L"E").first);
    const FontChoice withoutGreek{L"C059", 40};
    // Counts the contours of the last sign, or gives 0 if nothing has an outline. The chess king
    // must come out the same with either font, which it does if a font that has it steps in.
    const auto shape = [](const std::wstring& text, const FontChoice& font) {
        const auto outlines = TextBlock(text, font).outlines();
        return outlines.empty() ? std::size_t(0) : outlines.back().contours.size();
    };
    EXPECT_EQ(shape(L"♔", withoutGreek), shape(L"♔", plain)) << "not the box of a missing sign";
}

TEST(TextBlock, FontsGoByTheirFullNames) {
    const auto width = [](const FontChoice& font) { return TextBlock(L"Hamburg", font).width(); };
    EXPECT_LT(width({L"DejaVu Sans Condensed", 40}), width(plain));
    EXPECT_GT(width({L"DejaVu Sans", 40, false, true}), width(plain));
    // Bold asked for by name and bold asked for by flag must lead to the same font.
    EXPECT_EQ(width({L"DejaVu Sans Bold", 40}), width({L"DejaVu Sans", 40, false, true}));
    // An unknown name falls back to a font as wide as the plain one and is no error.
    EXPECT_EQ(width({L"No Such Font", 40}), width(plain));
}

TEST(TextBlock, OutlinesLieWhereTheTextIsDrawn) {
    const TextBlock block(L"\nO", plain);
    const auto outlines = block.outlines();
    // The empty line adds no outline, so the O is the only one. It has two contours, the outer
    // edge and the hole.
    ASSERT_EQ(outlines.size(), 1u);
    ASSERT_EQ(outlines[0].contours.size(), 2u);
    double top = 1e9, bottom = 0;
    for (const auto& contour : outlines[0].contours)
        for (const auto& curve : contour.curves) {
            // Points count from the letter's origin, which has to be added to compare them with
            // rows of the picture.
            top = std::min(top, curve.end.y + outlines[0].origin.y);
            bottom = std::max(bottom, curve.end.y + outlines[0].origin.y);
        }
    const auto [first, last] = inkedRows(L"\nO");
    EXPECT_NEAR(top, first, 1.5);
    // A row is named by its upper edge. If the last one is 90, the ink reaches down to 91.
    EXPECT_NEAR(bottom, last + 1, 1.5);
}

// The letters from left to right. Each is known by how long its outline is.
std::vector<std::size_t> lettersOf(const std::wstring& text) {
    std::vector<Zuv::GlyphOutline> outlines = TextBlock(text, plain).outlines();
    // Outlines may come in another order than they stand on the line, so they are sorted by place
    // first.
    std::ranges::sort(outlines, {}, [](const auto& letter) { return letter.origin.x; });
    std::vector<std::size_t> letters;
    for (const auto& letter : outlines) {
        letters.push_back(0);
        // The fingerprint is the number of curves in all contours of the letter. New cases need
        // letters whose numbers differ, or a wrong order would go unnoticed.
        for (const auto& contour : letter.contours) letters.back() += contour.curves.size();
    }
    return letters;
}

TEST(TextBlock, WhatRunsFromRightToLeftIsPutTogetherFromThere) {
    // The letters are stored in reading order, so from left to right they appear turned round.
    // Digits and Latin words keep their own order within such a line: after Hebrew, " 12" stands
    // at the left but still reads 12.
    const std::wstring shalom = L"\u05e9\u05dc\u05d5\u05dd", turned(shalom.rbegin(), shalom.rend());
    const struct {
        std::wstring text, fromTheLeft;
        bool looksAsOnce;
    } cases[] = {{shalom + L"!", L"!" + turned, false},
                 {L"12 " + shalom, turned + L" 12", false},
                 {shalom + L" 12", L"12 " + turned, true},
                 {shalom + L" ok", L"ok " + turned, false},
                 {shalom, turned, true},
                 {L"ok!", L"ok!", true}};
    for (const auto& c : cases) {
        std::vector<std::size_t> expected;
        for (const wchar_t letter : c.fromTheLeft)
            expected.push_back(lettersOf(std::wstring(1, letter)).at(0));
        EXPECT_EQ(lettersOf(c.text), expected) << Zuv::WideToUtf8(c.text);
        EXPECT_EQ(TextBlock(c.text, plain).looksAsOnce(), c.looksAsOnce) << Zuv::WideToUtf8(c.text);
    }
}

TEST(TextBlock, LinesThatRunFromRightToLeftBeginAtTheRight) {
    for (const bool asOnce : {false, true}) {
        // The map sorts by height, so the top line comes first. Letters of one line must share
        // exactly the same y, which the check for three entries confirms.
        std::map<double, double> lastLetters;  // of the lines, from the top one down
        for (const auto& letter : TextBlock(L"\u05d0\u05d0\u05d0\n\u05d0\nA", plain, asOnce).outlines()) {
            const auto [x, y] = letter.origin;
            lastLetters[y] = std::max(lastLetters[y], x);
        }
        std::vector<double> right;
        for (const auto& [y, x] : lastLetters) right.push_back(x);
        ASSERT_EQ(right.size(), 3u);
        EXPECT_GT(right[0], 10);
        // The second line has one letter. Normally it starts at the right edge, level with the
        // first letter of the line above, but with asOnce it lies at 0. The A runs from left to
        // right and begins at 0 either way.
        EXPECT_NEAR(right[1], asOnce ? 0 : right[0], 0.1);
        EXPECT_NEAR(right[2], 0, 0.1);
    }
}

TEST(TextBlock, TabsMakeColumnsAtEachSize) {
    for (const double size : {10.0, 72.0, 500.0}) {
        const auto width = [&](const wchar_t* text, bool asOnce = false) {
            return TextBlock(text, {L"DejaVu Sans", size}, asOnce).width();
        };
        // Tea and Coffee end before the same tab stop, so the 2 follows at the same place. This
        // has to hold for tiny and huge letters alike.
        EXPECT_NEAR(width(L"Tea\t2"), width(L"Coffee\t2"), 0.1) << size;
        // With asOnce a leading tab is 80 wide whatever the size of the letters, so it doesn't
        // grow with them.
        EXPECT_NEAR(width(L"\t2", true), 80 + width(L"2"), 0.1) << size;
    }
}

// The medium style of this font has no outlines, as those of emoji.
TEST(TextBlock, SignsThatAreOnlyPicturesShowInPictures) {
    ASSERT_TRUE(Testing::addFont(TEST_DATA / "signs.ttf"));
    ASSERT_TRUE(Testing::addFont(TEST_DATA / "signs-medium.ttf"));
    const TextBlock block(L"A", {L"Test Signs Medium", 40});
    // Outlines are asked for before the coverage on purpose: finding none must not keep the block
    // from painting the sign afterwards.
    EXPECT_TRUE(block.outlines().empty());
    EXPECT_FALSE(block.looksAsOnce());
    const auto pixels = block.coverage(40, 60, 1, {});
    // Of the 2400 pixels more than 1000 must be fully covered, which a thin box or a few stray
    // dots would not reach.
    EXPECT_GT(std::ranges::count(pixels, 255), 1000) << "also after it was asked for outlines";
}

}  // namespace
}  // namespace Platform
