// What other programs find in a saved file. Read here byte by byte, for files of users and other programs'
// readers hold on to every one of them.
#include <fstream>
#include <iterator>
#include <map>

#include "testpicture.h"

namespace {

// A file in this machine's byte order.
struct Stored {
    // Follows the chain of directories of a classic TIFF file, from the offset at byte 4 until a
    // next offset of 0. A directory is a 16-bit count, entries of 12 bytes and the next offset. At
    // 8 with two entries, the entries are at 10 and 22, and the inner loop leaves at on 34, where
    // the next offset is.
    explicit Stored(const std::filesystem::path& path) {
        std::ifstream file(path, std::ios::binary);
        bytes.assign(std::istreambuf_iterator<char>(file), {});
        for (auto at = take<std::uint32_t>(4); at != 0; at = take<std::uint32_t>(at)) {
            auto& tags = directories.emplace_back();
            const int count = take<std::uint16_t>(at);
            at += 2;
            for (int i = 0; i < count; ++i, at += 12) {
                const auto type = take<std::uint16_t>(at + 2);
                // Shorts, longs and rationals have their own sizes; every other type is taken as
                // single bytes, which suits texts.
                const std::uint32_t size = type == 3 ? 2 : type == 4 ? 4 : type == 5 ? 8 : 1;
                const auto values = take<std::uint32_t>(at + 4);
                // Up to four bytes stand in the entry itself, more lie elsewhere and the entry has
                // their offset. Two shorts fit; the three of {8, 8, 8} take 6 bytes and don't.
                const std::uint32_t from = size * values > 4 ? take<std::uint32_t>(at + 8) : at + 8;
                // Of a rational only the first half, its numerator, is kept, though the step is
                // the full 8 bytes.
                for (std::uint32_t v = 0; v < values; ++v)
                    tags[take<std::uint16_t>(at)].push_back(size == 2 ? take<std::uint16_t>(from + 2 * v)
                                                            : size == 1
                                                                ? std::uint8_t(bytes.at(from + v))
                                                                : take<std::uint32_t>(from + size * v));
            }
        }
    }

    // Copies the bytes out because a number may start at any offset, where reading it through a
    // cast pointer would not be allowed.
    template <class Number>
    Number take(std::size_t at) const {
        Number number;
        std::memcpy(&number, bytes.substr(at, sizeof number).data(), sizeof number);
        return number;
    }
    // Drops the last value, the zero that ends a TIFF text. A missing tag gives "none", which
    // differs from an empty text.
    std::string text(int directory, int tag) const {
        const auto found = directories[directory].find(tag);
        return found == directories[directory].end()
                   ? "none"
                   : std::string(found->second.begin(), std::prev(found->second.end()));
    }

    std::string bytes;
    // In the order of the chain, each with its values by tag number.
    std::vector<std::map<int, std::vector<std::uint32_t>>> directories;
};

// Puts together what a block has to hold.
struct Expected {
    // The parameter types set the width: a plain 2 handed to add would become four bytes. u32(-1)
    // gives 0xFFFFFFFF.
    Expected& u8(std::uint8_t value) { return add(value); }
    Expected& u16(std::uint16_t value) { return add(value); }
    Expected& u32(std::uint32_t value) { return add(value); }
    Expected& reals(std::initializer_list<double> values) {
        for (const double value : values) add(value);
        return *this;
    }
    // The closing zero is part of the text. Where a length is stored before it, the length counts
    // that zero: é is two bytes in UTF-8 and has length 3.
    Expected& text(const std::string& value) {
        bytes += value + '\0';
        return *this;
    }
    // Appends the value as it lies in memory, with no padding between one value and the next.
    template <class Number>
    Expected& add(Number value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
        return *this;
    }
    std::string bytes;
};

class StoredForm : public VumoFileTest {
protected:
    // 100 × 70 pixels need 2 × 2 tiles of 64, three of them partly outside the image. Compression
    // 1 stores them plain, so single pixels can be found by their offset.
    StoredForm() {
        document.createNew(BlankParams(100, 70));
        document.compression = 1;
        document.addMaterial(3, L"a", {1, 2, 3}, false);
        document.addMaterial(500, L"bü", {4, 5, 6}, false);
        document.setMaterialTexts(500, {L"x", L"yz", true});
        document.texts.artist = L"me";
    }
    // Tag 34953 holds the offset of the block, which must be even, as TIFF wants of its offsets.
    // Only as many bytes as expected are compared, so what follows them goes unchecked.
    static void expectBlock(const Stored& stored, int directory, const Expected& expected) {
        const std::uint32_t at = stored.directories.at(directory).at(34953).at(0);
        EXPECT_EQ(at % 2, 0u);
        EXPECT_EQ(stored.bytes.substr(at, expected.bytes.size()), expected.bytes)
            << "directory " << directory;
    }

    TestDocument document;
    // The camera of the blank document.
    static Expected& cameraBody(Expected& expected) {
        // Appended to the head of a block, which differs between the layered and the flat form.
        // The corners are centres of pixels: (100 - 1) / 2 = 49.5 and (70 - 1) / 2 = 34.5.
        expected.u32(0).u32(1).reals({0, 0, 500, 1, 0, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1});
        return expected.reals({-49.5, 34.5, 0, 49.5, -34.5, 0, 10, 1010, 1}).u32(0);
    }
};

using Values = std::vector<std::uint32_t>;

}  // namespace

// Checks the order of the directories, their tags, the raw pixels of an edge tile, and the blocks
// with layers, camera and materials. The first layer lacks one mask and the second has colour
// alone, since a plane that is null must leave no directory.
TEST_F(StoredForm, OfADocumentWithLayers) {
    document.layers[0].name = L"é";
    document.layers[0].secondText = L"note";
    document.layers[0].materialMask = nullptr;
    document.layers.emplace_back();
    document.layers[1].blendType = 4;
    document.layers[1].opacity = 0.25;
    document.layers[1].visible = false;
    document.layers[1].colour = TestPlane<RgbaBitmap>(document, 1);
    ASSERT_EQ(save(document), 0);
    const Stored stored(file);

    // One row for each directory in the order of the file: the composite with its preview, then
    // the layers from the first up. Empty values mean that the tag must be absent. 0xFFFFFFFF
    // marks planes of the composite, 99 is this test's own mark for the preview.
    const struct {
        Values bits, samples, photometric;
        std::uint32_t kind, layer;
    } planes[] = {
        {{8, 8, 8, 8}, {4}, {2}, 0, 0xFFFFFFFF},
        {{8, 8, 8}, {3}, {2}, 99, 0},  // the preview
        {{32}, {}, {}, 1, 0xFFFFFFFF},
        {{16}, {}, {}, 2, 0xFFFFFFFF},
        {{8, 8, 8, 8}, {4}, {2}, 0, 0},
        {{32}, {}, {}, 1, 0},
        {{8}, {1}, {0}, 9, 0},
        {{16}, {}, {}, 2, 0},
        {{8, 8, 8, 8}, {4}, {2}, 0, 1},
    };
    ASSERT_EQ(stored.directories.size(), std::size(planes));
    for (std::size_t i = 0; i < std::size(planes); ++i) {
        // A copy, because operator[] adds missing tags. The checks for absence ask contains first
        // for the same reason.
        auto tags = stored.directories[i];
        EXPECT_EQ(tags[258], planes[i].bits) << i;
        EXPECT_EQ(tags.contains(277) ? tags[277] : Values(), planes[i].samples) << i;
        EXPECT_EQ(tags.contains(262) ? tags[262] : Values(), planes[i].photometric) << i;
        EXPECT_EQ(tags.contains(338) ? tags[338] : Values(),
                  planes[i].samples == Values{4} ? Values{2} : Values())
            << i;
        EXPECT_EQ(tags.contains(34953), planes[i].kind != 99);
        // The preview has no block and is stored in strips, so the checks of tiles below don't fit
        // it.
        if (planes[i].kind == 99) continue;
        EXPECT_EQ(tags[256], Values{100});
        EXPECT_EQ(tags[257], Values{70});
        EXPECT_EQ(tags[322], Values{64});
        EXPECT_EQ(tags[324].size(), 4u);
        EXPECT_EQ(stored.take<std::uint32_t>(tags[34953][0]), planes[i].kind);
        // The layer follows the kind (4 bytes) and two 16-bit numbers, so it is at 4 + 2 + 2 = 8.
        EXPECT_EQ(stored.take<std::uint32_t>(tags[34953][0] + 8), planes[i].layer);
    }
    EXPECT_EQ(stored.text(0, 315), "me  ");
    EXPECT_EQ(stored.text(4, 315), "me  ");
    // A text that the document lacks leaves no tag at all.
    EXPECT_EQ(stored.text(0, 33432), "none");
    auto preview = stored.directories[1];
    EXPECT_EQ(preview[254], Values{1});
    EXPECT_EQ(preview[278], Values{28});  // rows of a strip
    // The preview keeps the 70 rows of this small picture: strips of 28, 28 and 14.
    EXPECT_EQ(preview[273].size(), 3u);

    // The last tile: what lies beyond the image is zero.
    const auto tile = stored.directories[8].at(324).at(3);
    TileHandle holder;
    const RgbaPixel* pixel = document.layers[1].colour->pixelForRead(99, 69, holder);
    // Tile 3 begins at pixel (64, 64), so pixel (99, 69) is in its row 5 and column 35, four bytes
    // to a pixel.
    const std::size_t at = tile + (5 * 64 + 35) * 4;
    EXPECT_EQ(stored.bytes.substr(at, 4), std::string(reinterpret_cast<const char*>(pixel), 4));
    // Column 35 is the last of the image; the 28 pixels after it lie outside. The next line does
    // the same for the 58 rows below row 5.
    EXPECT_EQ(stored.bytes.substr(at + 4, (64 - 36) * 4), std::string((64 - 36) * 4, '\0'));
    EXPECT_EQ(stored.bytes.substr(tile + 6 * 64 * 4, 58 * 64 * 4), std::string(58 * 64 * 4, '\0'));

    const std::uint32_t block = stored.directories[0].at(34953).at(0);
    Expected expected;
    // These fields are 24 bytes, so the first layer starts at block + 24.
    expected.u32(0).u16(2).u16(1).u32(-1).u16(1).u32(1).u16(0).u16(0).u16(2);
    // Each layer begins with the offset at which it ends, counted from the start of the file. The
    // first takes 4 + 2 + 2 + 8 + 4 + 3 + 4 + 5 = 32 bytes, the second 26, its empty texts being a
    // length of 1 and a zero.
    expected.u32(block + 24 + 32).u16(1).u16(0).reals({1}).u32(3).text("\xC3\xA9").u32(5).text("note");
    expected.u32(block + 24 + 32 + 26).u16(2).u16(4).reals({0.25}).u32(1).text("").u32(1).text("");
    expectBlock(stored, 0, expected.u16(1));
    Expected camera;
    expectBlock(stored, 2, cameraBody(camera.u32(1).u16(2).u16(0).u32(-1).u16(1)));
    expectBlock(stored, 4, Expected().u32(0).u16(2).u16(1).u32(0).u16(0));

    // The second material leads to the first.
    const std::uint32_t last = stored.take<std::uint32_t>(stored.directories[3].at(34953).at(0) + 18);
    expectBlock(stored, 3, Expected().u32(2).u16(2).u16(0).u32(-1).u16(1).u32(2).u32(last));
    // The materials are chained backwards: each begins with the offset of the one before, and the
    // first has 0.
    const auto first = stored.take<std::uint32_t>(last);
    Expected brick, glass;
    brick.u32(0).u16(3).u8(1).u8(2).u8(3).text("a").text("").text("").u8(0);
    glass.u32(first).u16(500).u8(4).u8(5).u8(6).text("b\xC3\xBC").text("x").text("yz").u8(1);
    EXPECT_EQ(stored.bytes.substr(first, brick.bytes.size()), brick.bytes);
    EXPECT_EQ(stored.bytes.substr(last, glass.bytes.size()), glass.bytes);
}

// When the layer equals the composite it gets no directory, which leaves three planes and the
// preview. One changed pixel of depth adds a fifth directory for the layer's depth alone.
TEST_F(StoredForm, OfAFlatDocument) {
    document.bakeComposite();
    ASSERT_EQ(save(document, true), 0);
    EXPECT_EQ(Stored(file).directories.size(), 4u);

    TileHandle holder;
    *document.baseDepth->pixelForWrite(99, 69, holder) = 77;
    ASSERT_EQ(save(document, true), 0);
    const Stored stored(file);
    ASSERT_EQ(stored.directories.size(), 5u);
    EXPECT_EQ(stored.directories[0].at(258), (Values{8, 8, 8}));
    expectBlock(stored, 0, Expected().u32(0).u16(1).u16(3).u32(1).u16(0).u16(0).u16(0));
    Expected camera;
    expectBlock(stored, 2, cameraBody(camera.u32(1).u16(1).u16(0)));
    expectBlock(stored, 3, Expected().u32(2).u16(1).u16(3).u32(2));
    expectBlock(stored, 4, Expected().u32(5).u16(1).u16(0));

    // Only the tile that differs from the composite.
    const auto& partial = stored.directories[4];
    EXPECT_FALSE(partial.contains(324));
    // Offsets of 0 with byte counts of 0 stand for tiles taken from the composite. Pixel (99, 69)
    // is in tile 1 * 2 + 1 = 3, so only the last is stored, with 64 * 64 * 4 bytes.
    const Values& offsets = partial.at(34954);
    ASSERT_EQ(offsets.size(), 4u);
    EXPECT_EQ(Values(offsets.begin(), offsets.end() - 1), Values(3));
    EXPECT_EQ(partial.at(325), (Values{0, 0, 0, 64 * 64 * 4}));
    EXPECT_EQ(stored.take<std::uint32_t>(offsets[3] + (5 * 64 + 35) * 4), 77u);
}

// The longer side shrinks to 100 and the other in proportion: 351 × 200 gives 200 * 100 / 351 =
// 56.98, so 57. Small pictures aren't enlarged, no side falls below 1, and a cube map of 600 × 100
// shows as 100 × 100.
TEST_F(StoredForm, PreviewsAreAtMostAHundredPixelsWideAndHigh) {
    const struct {
        int width, height, kind;
        std::uint32_t previewWidth, previewHeight;
    } cases[] = {
        {600, 100, NewDocumentParams::CubeMap, 100, 100},
        {100, 10000, NewDocumentParams::Plan, 1, 100},
        {30, 20, NewDocumentParams::Plan, 30, 20},
        {351, 200, NewDocumentParams::Plan, 100, 57},
    };
    for (const auto& c : cases) {
        TestDocument shown;
        shown.createNew(BlankParams(c.width, c.height, c.kind));
        ASSERT_EQ(save(shown), 0);
        const Stored stored(file);
        EXPECT_EQ(stored.directories[1].at(256), Values{c.previewWidth});
        EXPECT_EQ(stored.directories[1].at(257), Values{c.previewHeight});
    }
}
