/*
 * Checks small value types and helpers, from rounding and random numbers to uuids, link paths and
 * drawing colours. The tests do not build on one another; the shared random generator keeps its
 * state between calls and is therefore seeded right before use. Stress lies on the edges: values
 * out of range, unknown codes, damaged words and text in a wrong form.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <vector>

#include "zuvcore/drawingcolour.h"
#include "zuvcore/errors.h"
#include "zuvcore/linkpath.h"
#include "zuvcore/memory.h"
#include "zuvcore/random.h"
#include "zuvcore/rounding.h"
#include "zuvcore/units.h"
#include "zuvcore/uuid.h"

using namespace Zuv;

namespace {

TEST(Rounding, SaturatesAndTakesHalvesAwayFromZero) {
    constexpr double infinite = std::numeric_limits<double>::infinity();
    constexpr int lowest = std::numeric_limits<int>::min(), highest = std::numeric_limits<int>::max();
    // 0.49999999999999994 is the largest double below a half; adding 0.5 to it gives 1, so
    // rounding by adding and cutting off would go wrong there. 2147483646.5 rounds up to exactly
    // the highest int, and a NaN becomes 0.
    const struct {
        double value;
        int rounded, byte;
    } cases[] = {{0.5, 1, 1},
                 {-0.5, -1, 0},
                 {2.4999, 2, 2},
                 {0.49999999999999994, 0, 0},
                 {-2.5, -3, 0},
                 {254.5, 255, 255},
                 {256, 256, 255},
                 {std::nan(""), 0, 0},
                 {infinite, highest, 255},
                 {-infinite, lowest, 0},
                 {3e9, highest, 255},
                 {-3e9, lowest, 0},
                 {2147483646.5, highest, 255},
                 {-2147483648.4, lowest, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(RoundToPixel(c.value), c.rounded) << c.value;
        EXPECT_EQ(RoundToByte(c.value), c.byte) << c.value;
    }
}

TEST(Random, FollowsItsSeed) {
    RandomGenerator random(1);
    std::uint32_t last = 0;
    for (int i = 0; i < 10000; ++i) last = random.next();
    // The 10000th value of x * 16807 modulo 2^31 - 1, started from 1.
    EXPECT_EQ(last, 1043618065u);  // known of this generator
    // 0 and 0x7FFFFFFF are both 0 modulo 2^31 - 1, and a generator that just multiplies would stay
    // at 0 from there.
    for (const std::uint32_t seed : {0u, 0x7FFFFFFFu, 0xFFFFFFFFu})
        EXPECT_NE(RandomGenerator(seed).next(), 0u);
    SharedRandom().seed(7);
    const double first = SharedRandom().unit();
    SharedRandom().seed(7);
    EXPECT_EQ(SharedRandom().unit(), first);
}

TEST(Random, ScatteredOrderVisitsEachOnceAndItsStartLast) {
    std::vector<std::uint32_t> counts = {1, 2, 3, 9, 100};
    for (std::uint32_t bits = 4; bits <= 20; ++bits) counts.push_back((1u << bits) - 1);  // whole registers
    for (const std::uint32_t count : counts) {
        const std::uint32_t start = count / 3;
        ScatteredOrder order(count, start);
        std::vector<bool> visited(count);
        std::uint32_t last = 0;
        for (std::uint32_t i = 0; i < count; ++i) {
            last = order.next();
            // at throws for a number beyond count, so this checks the range as well as repeats.
            ASSERT_FALSE(visited.at(last)) << count;
            visited[last] = true;
        }
        EXPECT_EQ(last, start) << count;
    }
    // A start beyond the count must still give numbers from 0 to 8.
    EXPECT_LT(ScatteredOrder(9, 1000).next(), 9u);
}

TEST(Units, UnknownCodesAreMillimetresWithoutAName) {
    EXPECT_DOUBLE_EQ(MillimetresPerUnit(Foot), 304.8);
    EXPECT_EQ(UnitNameMessage(Micrometre), 10098u);
    EXPECT_EQ(UnitSymbolMessage(Foot), 10120u);
    for (const int unit : {0, -1, 9}) {
        EXPECT_EQ(MillimetresPerUnit(unit), 1);
        EXPECT_EQ(UnitNameMessage(unit), 10097u);
    }
}

TEST(Memory, SmallWorkIsntStoppedWhereLittleIsFree) {
    constexpr std::uint64_t megabyte = 1 << 20;
    // A twentieth of 8000 is left alone. That would be more than the 300 free in the next case,
    // where less than 200 is left so that over 100 remain to work with.
    EXPECT_EQ(MemoryToLeave({8000 * megabyte, 6000 * megabyte}), 400 * megabyte);
    EXPECT_LT(MemoryToLeave({8000 * megabyte, 300 * megabyte}), 200 * megabyte);
}

TEST(Uuid, ReadsOnlyTheStandardText) {
    Uuid uuid;
    EXPECT_EQ(uuid.toString(), L"00000000-0000-0000-0000-000000000000");
    uuid.parse(L"01234567-89ab-CDEF-0011-223344556677");
    EXPECT_EQ(uuid.toString(), L"01234567-89AB-CDEF-0011-223344556677");
    // In turn: empty, one digit short, a last character that is not hexadecimal, a digit in place
    // of a hyphen, and braces.
    for (const std::wstring text :
         {L"", L"01234567-89ab-CDEF-0011-22334455667", L"01234567-89ab-CDEF-0011-22334455667g",
          L"01234567089ab-CDEF-0011-223344556677", L"{1234567-89ab-CDEF-0011-223344556677}"}) {
        EXPECT_FALSE(Uuid::isValidText(text));
        EXPECT_THROW(uuid.parse(text), ZuvError);
    }
    const Uuid a = Uuid::generate();
    EXPECT_NE(a, Uuid::generate());
    uuid.parse(a.toString());
    EXPECT_EQ(uuid, a);
}

TEST(LinkPath, OrdersByLayerThenDepthFirst) {
    const LayLinkPath three = LayLinkNum(3), four = LayLinkNum(4);
    const LayLinkPath ordered[] = {three, three.child(ObjLinkNum(1)),
                                   three.child(ObjLinkNum(1)).child(ObjLinkNum(0)),
                                   three.child(ObjLinkNum(2)), four};
    EXPECT_TRUE(std::is_sorted(std::begin(ordered), std::end(ordered)));
    // is_sorted accepts equal neighbours; this rules them out.
    EXPECT_EQ(std::adjacent_find(std::begin(ordered), std::end(ordered)), std::end(ordered));
    EXPECT_LT(PriLinkPath(three, ObjLinkNum(5), PriLinkNum(1)),
              PriLinkPath(three, ObjLinkNum(5), PriLinkNum(2)));
    // The layer path decides before the object number: 3 comes before 3\1, although object 5 is
    // greater than object 0.
    EXPECT_LT(PriLinkPath(three, ObjLinkNum(5), PriLinkNum(9)),
              PriLinkPath(ordered[1], ObjLinkNum(0), PriLinkNum(0)));
    EXPECT_THROW(ordered[1].layLinkNum(), NumberedError);
}

TEST(LinkPath, IsStoredAsWords) {
    const LayLinkPath layer = LayLinkPath(LayLinkNum(3)).child(ObjLinkNum(12)).child(ObjLinkNum(4));
    EXPECT_EQ(layer.toString(), L"3\\12\\4");
    const PriLinkPath path(layer, ObjLinkNum(8), PriLinkNum(9));
    std::vector<std::int32_t> words;
    path.write(words);
    // The number of parts in the layer path comes first, then the parts 3, 12 and 4, then the 8
    // and the 9.
    EXPECT_EQ(words, (std::vector<std::int32_t>{3, 3, 12, 4, 8, 9}));
    EXPECT_EQ(path.words(), words.size());

    // Stands for whatever follows the path: read takes its six words off the front of rest and
    // leaves this one.
    words.push_back(77);
    LinkWords rest = words;
    EXPECT_EQ(PriLinkPath::read(rest), path);
    EXPECT_EQ(rest.size(), 1u);
    // No count, a count with nothing after it, a huge count, and a count of 3 with two words.
    const std::vector<std::int32_t> cutShort[] = {{}, {1}, {0x7FFFFFFF, 1, 2}, {3, 1, 2}};
    for (const auto& bad : cutShort) {
        LinkWords run = bad;
        EXPECT_THROW(LayLinkPath::read(run), ZuvError);
    }
}

TEST(DrawingColour, IsAnIndexOrRgba) {
    EXPECT_TRUE(DrawingColour::fromRGBA(5).isRGB());
    EXPECT_FALSE(DrawingColour::fromIndex(5).isRGB());
    // The kind takes part in the comparison, as the number is 5 in both.
    EXPECT_NE(DrawingColour::fromRGBA(5), DrawingColour::fromIndex(5));
    EXPECT_TRUE(DrawingColour().isZeroIndex());
}

}  // namespace
