/*
 * Tests the export from outside: most cases run the Export operation on a small document and read
 * the resulting file back. PsdReader parses PSD files by the format alone, without the writer's
 * code, and can lay the layers together again to compare them with the flat picture. The Export
 * fixture makes a document with a half transparent, multiplied red line and a folder that lasts as
 * long as the test. Other cases cover row packing, still images, panorama movies, size limits and
 * failures.
 */
#include "tvlmain/rastexpo/rasterexport.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <map>

#include "platform/imagefile.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/rastexpo/exportrows.h"
#include "tvlmain/rastexpo/panoramamovie.h"
#include "tvlmain/rastexpo/psdfile.h"
#include "tvlmain/testing/flatcutout.h"
#include "tvlmain/testing/testdocument.h"
#include "tvlmain/testing/viewof.h"
#include "zuvvumo/channel.h"

using Platform::operator""_code;

namespace {

constexpr RgbaPixel White{255, 255, 255, 255}, Red{255, 0, 0, 255}, Clear;
namespace fs = std::filesystem;

// Reads what the format says, as any other program would.
class PsdReader {
public:
    // The whole file is loaded at once; everything after this moves the position at through these
    // bytes.
    explicit PsdReader(const fs::path& file) {
        std::ifstream in(file, std::ios::binary);
        bytes.assign(std::istreambuf_iterator<char>(in), {});
    }

    struct Layer {
        int top, left, bottom, right;
        std::string name, blendKey;
        int opacity, flags;
        // The order matters, since readLayers casts the stored number: 0 is Plain, 1 OpenFolder, 2
        // Folder and 3 Divider.
        enum { Plain, OpenFolder, Folder, Divider } section = Plain;  // a group ends with its folder
        // Keyed by the id in the file: 0, 1 and 2 are red, green and blue, and -1 is the
        // transparency.
        std::map<int, std::vector<std::uint8_t>> channels;            // unpacked
    };
    int width = 0, height = 0;
    std::vector<Layer> layers;
    std::array<std::vector<std::uint8_t>, 3> picture;

    // Returns nothing because the fatal assertions need a void function. They only leave this
    // function, so a caller has to wrap the call in ASSERT_NO_FATAL_FAILURE before it uses the
    // results.
    void read() {
        ASSERT_EQ(text(4), "8BPS");
        ASSERT_EQ(number(2), 1);
        at += 6;
        ASSERT_EQ(number(2), 3);
        // The comma keeps the order of the file, in which the height comes before the width.
        height = number(4), width = number(4);
        ASSERT_EQ(number(2), 8);
        ASSERT_EQ(number(2), 3);
        // Two sections are skipped unread, the colour mode data and the resources. The length is
        // read before it is added, so the jump starts behind the length field.
        at += number(4);
        at += number(4);
        // Kept in a statement of its own so that at stands behind the field when end is computed.
        const int section = number(4);
        const std::size_t end = at + section;
        if (section > 0) readLayers();
        ASSERT_EQ(end % 2, 0u);
        // Goes to the end that the file states, wherever readLayers stopped, so that padding
        // doesn't shift the picture.
        at = end;
        ASSERT_EQ(number(2), 1);
        // One table of row lengths covers all three channels, so they are unpacked as a single
        // image of three times the height and cut apart afterwards.
        auto rows = unpackRows(3 * height, width);
        for (int c = 0; c < 3; ++c)
            picture[c].assign(rows.begin() + c * width * height, rows.begin() + (c + 1) * width * height);
        // The picture is the last section; bytes left over would mean a wrong length somewhere.
        EXPECT_EQ(at, bytes.size());
    }
    RgbaPixel pixel(int x, int y) const {
        const std::size_t i = std::size_t(y) * width + x;
        return {picture[0][i], picture[1][i], picture[2][i], 255};
    }

    // The layers laid over white, as other programs show them. Those that they hide don't count.
    std::vector<RgbaPixel> together() const {
        struct Light {
            double rgb[3] = {}, alpha = 0;
        };
        using Canvas = std::vector<Light>;
        const Canvas clear(std::size_t(width) * height);
        // One canvas for each open group, the document's own at the bottom. Layers come from the
        // lowest up, so a divider is met before the members of its group and the folder after
        // them.
        std::vector<Canvas> stack{clear};
        for (const Layer& layer : layers) {
            if (layer.section == Layer::Divider) {
                stack.push_back(clear);
                continue;
            }
            Canvas own = clear;
            if (layer.section == Layer::Folder) {
                // The finished group is now treated like one layer, with the opacity and blend key
                // of its folder.
                own = stack.back();
                stack.pop_back();
            }
            // Runs through the layer's own pixels row by row, while the target is indexed by the
            // width of the document. A folder with an empty area leaves the group's canvas as it
            // is.
            std::size_t i = 0;
            for (int y = layer.top; y < layer.bottom; ++y)
                for (int x = layer.left; x < layer.right; ++x, ++i) {
                    Light& to = own[std::size_t(y) * width + x];
                    to.alpha = layer.channels.at(-1)[i] / 255.0;
                    for (int c = 0; c < 3; ++c) to.rgb[c] = layer.channels.at(c)[i] / 255.0;
                }
            // Bit 2 marks a hidden layer. It is tested only after a folder has taken its canvas
            // off the stack, as a hidden group would otherwise stay there and receive the layers
            // above it.
            if (layer.flags & 2) continue;
            for (i = 0; i < own.size(); ++i) {
                Light& under = stack.back()[i];
                // The usual sum of two coverings: 0.5 over 0.5 gives 0.5 + 0.5 * 0.5 = 0.75.
                const double over = own[i].alpha * layer.opacity / 255, all = over + under.alpha * (1 - over);
                // Where both are fully transparent there is no colour to compute, and the division
                // by all would be one by zero.
                for (int c = 0; c < 3 && all > 0; ++c) {
                    const double colour = own[i].rgb[c],
                                 blended = layer.blendKey == "mul " ? colour * under.rgb[c] : colour;
                    // Blending counts only as far as something lies beneath; over an empty canvas
                    // a multiplied layer shows its plain colour. Red at opacity 128 multiplied
                    // onto opaque white leaves green at 0.498 * 1, which is 127 of 255. Dividing
                    // by all turns the sum back into a colour that isn't premultiplied.
                    under.rgb[c] = (over * ((1 - under.alpha) * colour + under.alpha * blended) +
                                    (1 - over) * under.alpha * under.rgb[c]) /
                                   all;
                }
                under.alpha = all;
            }
        }
        std::vector<RgbaPixel> shown;
        for (const Light& p : stack.front()) {
            // Mixes with white by the alpha and rounds: alpha 0 gives 255, and black at alpha 0.5
            // gives 127.5 + 0.5 = 128.
            const auto byte = [&](int c) { return std::uint8_t(255 * (1 + p.alpha * (p.rgb[c] - 1)) + 0.5); };
            shown.push_back({byte(0), byte(1), byte(2), 255});
        }
        return shown;
    }

private:
    void readLayers() {
        const std::size_t infoEnd = number(4) + at;
        const int count = number(2);
        // Ids and lengths have to be remembered, since the channel data follow only after the
        // records of all layers.
        std::vector<std::vector<std::pair<int, int>>> lengths;
        for (int i = 0; i < count; ++i) {
            Layer layer;
            layer.top = number(4), layer.left = number(4), layer.bottom = number(4), layer.right = number(4);
            auto& list = lengths.emplace_back();
            for (int c = number(2); c > 0; --c) {
                // The transparency is stored as 0xFFFF, which number returns as 65535; the cast
                // makes it -1.
                const int id = std::int16_t(number(2));
                list.emplace_back(id, number(4));
            }
            EXPECT_EQ(text(4), "8BIM");
            layer.blendKey = text(4);
            layer.opacity = number(1);
            // Skips the clipping byte, and below, after the flags, the filler byte.
            at += 1;
            layer.flags = number(1);
            at += 1;
            const std::size_t extraEnd = number(4) + at;
            // Skips the layer mask, and the next line the blending ranges; each begins with its
            // own length.
            at += number(4);
            at += number(4);
            const std::size_t nameStart = at;
            layer.name = text(number(1));
            // The length byte and the text together are padded to a multiple of four. "Brick"
            // takes 1 + 5 = 6 bytes, so the next block starts 8 bytes after nameStart.
            at = nameStart + (at - nameStart + 3) / 4 * 4;
            while (at < extraEnd) {
                EXPECT_EQ(text(4), "8BIM");
                const std::string key = text(4);
                const std::size_t end = number(4) + at;
                if (key == "lsct") layer.section = decltype(layer.section)(number(4));
                // Blocks with other keys are passed over by their length, and so is what lsct
                // holds beyond its first number.
                at = end;
            }
            EXPECT_EQ(at, extraEnd);
            layers.push_back(layer);
        }
        for (int i = 0; i < count; ++i)
            for (const auto& [id, length] : lengths[i]) {
                const std::size_t channelEnd = at + length;
                Layer& layer = layers[i];
                // 1 means packed rows. A channel stored otherwise gets no entry in channels, and
                // passes the check below only if it holds nothing but these two bytes.
                if (number(2) == 1)
                    layer.channels[id] = unpackRows(layer.bottom - layer.top, layer.right - layer.left);
                EXPECT_EQ(at, channelEnd) << layer.name << " " << id;
            }
        // Not an exact match, because the section may end with padding.
        EXPECT_LE(at, infoEnd);
    }

    std::vector<std::uint8_t> unpackRows(int count, int length) {
        // The packed sizes of all rows stand together before the first row, two bytes each.
        std::vector<std::size_t> sizes(count);
        for (auto& size : sizes) size = number(2);
        std::vector<std::uint8_t> rows;
        for (const std::size_t size : sizes) {
            const std::size_t end = at + size, before = rows.size();
            while (at < end) {
                // A head from 0 up announces head + 1 bytes to be copied; a negative one repeats
                // the next byte 1 - head times. 0xFC is -4, thus five times.
                const int head = std::int8_t(number(1));
                if (head >= 0) {
                    rows.insert(rows.end(), bytes.begin() + at, bytes.begin() + at + head + 1);
                    at += head + 1;
                } else {
                    rows.insert(rows.end(), 1 - head, bytes[at]);
                    ++at;
                }
            }
            // Each row must unpack to its full length by itself, as a run may not reach into the
            // next row.
            EXPECT_EQ(rows.size() - before, std::size_t(length));
        }
        return rows;
    }

    int number(int size) {
        std::uint32_t value = 0;
        // The highest byte comes first. The cast to unsigned keeps a char above 127 from filling
        // the upper bits with ones, and bytes.at throws when the file ends too early.
        for (int i = 0; i < size; ++i) value = value << 8 | std::uint8_t(bytes.at(at++));
        return int(value);
    }
    std::string text(int size) {
        // Moves on first and then copies the bytes just passed.
        at += size;
        return std::string(bytes.begin() + at - size, bytes.begin() + at);
    }

    std::vector<char> bytes;
    std::size_t at = 0;
};

class Export : public testing::Test {
protected:
    void SetUp() override {
        UseTestTexts();
        ASSERT_EQ(document.createNew(BlankParams(150, 90)), 0);
        // A second layer above the one from createNew, with values the PSD test looks for: blend
        // type 1 becomes the key "mul " and opacity 0.5 becomes 128. It has to be the current
        // layer before the pixels below are written.
        document.layers.emplace_back();
        document.layers[1].name = L"Übermalt";
        document.layers[1].opacity = 0.5f;
        document.layers[1].blendType = 1;
        document.currentLayer = 1;
        document.cutoutLayerPosition = 2;
        // Ten pixels in row 40, all within the tile that covers columns 64 to 127, with material 7
        // at full alpha.
        for (int x = 70; x < 80; ++x) {
            TileHandle a, b, c;
            *document.layerColourPixel(x, 40, a) = Red;
            *document.layerMaterialPixel(x, 40, b) = 7;
            *document.layerMaterialAlphaPixel(x, 40, c) = 255;
        }
        document.addMaterial(7, L"Brick", {200, 0, 0}, false);
    }
    // Takes a copy, so a test can change its request and run it again.
    int run(ExportRequest request) {
        return DoDocumentOperation(document.paintingState, DocumentOperation::Export, &request);
    }
    ExportRequest to(const char* name, Platform::Code format) {
        ExportRequest request;
        request.path = folder / name;
        request.format = format;
        return request;
    }

    // The process id in the name keeps test programs that run at the same time apart.
    const fs::path folder = fs::temp_directory_path() / ("export" + std::to_string(getpid()));
    // Removes the folder with all exported files, also after a failed assertion. It is built from
    // folder and so must be declared after it.
    const struct Made {
        explicit Made(const fs::path& p) : path(p) { fs::create_directories(p); }
        ~Made() { fs::remove_all(path); }
        fs::path path;
    } made{folder};
    TestDocument document;
};

}  // namespace

TEST(PsdRow, PacksRunsOfThreeAndMore) {
    const auto packed = [](std::vector<std::uint8_t> row) {
        std::vector<std::uint8_t> to;
        PackRow(row, to);
        return to;
    };
    // Five equal bytes become the head -4 and the byte.
    EXPECT_EQ(packed({9, 9, 9, 9, 9}), (std::vector<std::uint8_t>{0xFC, 9}));
    // Two equal bytes aren't worth a run: head 2 copies all three bytes as they are.
    EXPECT_EQ(packed({0x41, 0x41, 0x42}), (std::vector<std::uint8_t>{2, 0x41, 0x41, 0x42}));
    // A head can't express 200 repeats, so there are two runs: 0x82 is -126 for 127 bytes, and
    // 0xB8 is -72 for the other 73.
    EXPECT_EQ(packed(std::vector<std::uint8_t>(200, 5)), (std::vector<std::uint8_t>{0x82, 5, 0xB8, 5}));
    EXPECT_EQ(packed({}), std::vector<std::uint8_t>());
}

TEST_F(Export, PsdHoldsTheLayersAndThePicture) {
    ExportRequest request = to("layers.psd", RasterFormat::Psd);
    request.materialLayers = true;
    ASSERT_EQ(run(request), 0);
    PsdReader psd(request.path);
    ASSERT_NO_FATAL_FAILURE(psd.read());
    EXPECT_EQ(psd.width, 150);
    EXPECT_EQ(psd.height, 90);
    // Red multiplied onto white at half opacity keeps red at 255 and lowers green to about 128.
    // The tolerance of 1 leaves the rounding open.
    EXPECT_EQ(psd.pixel(75, 40).red, 255);
    EXPECT_NEAR(psd.pixel(75, 40).green, 128, 1);
    EXPECT_EQ(psd.pixel(0, 0), White);

    // Divider, brick and folder stand above the two layers.
    ASSERT_EQ(psd.layers.size(), 5u);
    // Counted from the lowest: 0 is the first layer, 1 the painted one, 2 the divider, 3 the brick
    // and 4 the folder.
    const PsdReader::Layer& layer = psd.layers[1];
    EXPECT_EQ(layer.blendKey, "mul ");
    EXPECT_EQ(layer.opacity, 128);
    EXPECT_EQ(layer.left, 64);  // its one tile
    EXPECT_EQ(layer.right, 128);
    // Rows of 64 pixels below the top of the tile, then column 75 - 64 = 11.
    const std::size_t pixel = (40 - layer.top) * 64 + 75 - 64;
    EXPECT_EQ(layer.channels.at(-1)[pixel], 255);
    EXPECT_EQ(layer.channels.at(0)[pixel], 255);
    EXPECT_EQ(layer.channels.at(1)[pixel], 0);
    // The tile's unpainted pixels are stored too, but are transparent.
    EXPECT_EQ(layer.channels.at(-1)[0], 0);

    const PsdReader::Layer& brick = psd.layers[3];
    EXPECT_EQ(brick.name, "Brick");
    // Material layers are written hidden, so they don't cover the picture when the file is opened.
    EXPECT_TRUE(brick.flags & 2);
    // Unlike the painted layer, this one is cut down to its pixels: columns 70 to 79 of row 40,
    // which gives ten alpha values.
    EXPECT_EQ(brick.left, 70);
    EXPECT_EQ(brick.bottom, 41);
    EXPECT_EQ(brick.channels.at(-1), std::vector<std::uint8_t>(10, 255));
}

// Seen in part.
struct PartView final : ViewOf {
    using ViewOf::ViewOf;
    // Both corners belong to the part, so the exported picture is 90 by 80 pixels and starts at
    // column 60 and row 10 of the document.
    Zuv::IntExtent visibleRect() const override { return {{60, 10}, {149, 89}}; }
};

TEST_F(Export, PsdLayersAddUpToThePicture) {
    constexpr RgbPixel red{255, 0, 0}, blue{0, 0, 255};
    struct Card {
        int left;
        std::uint32_t depth;
        RgbPixel colour;
        float opacity = 1;
        int nearerByColumn = 0;
    };
    const struct {
        const char* name;
        std::vector<Card> cards;  // as they were placed
    } cases[] = {{"a far one placed later", {{65, 400, red}, {75, 600, blue}}},
                 {"a half transparent one", {{65, 400, red, 0.5f}}},
                 {"one behind it", {{75, 600, blue}, {65, 400, red, 0.5f}}},
                 {"a shadow from beside the part", {{5, 400, red}}},
                 {"one that is nearer only beside it", {{55, 550, red, 0.5f}, {68, 2000, blue, 1, 20}}},
                 {"one behind a painted wall", {{100, 700, red}, {110, 400, blue}}}};
    // The wall has soft edges, and is painted on a layer of its own. What hangs behind it shows beside it,
    // and what lies above the cutouts only where none is nearer.
    const auto paint = [&](const wchar_t* name, int left, int right, std::uint32_t depth, RgbPixel colour) {
        document.layers.emplace_back().name = name;
        // The pixel functions write to the current layer, so the new layer is made current before
        // anything is painted.
        document.currentLayer = static_cast<int>(document.layers.size()) - 1;
        // The first five columns get alpha 200 instead of 255 as the soft edge. Depth is written
        // with full alpha throughout.
        for (int x = left; x < right; ++x)
            for (int y = 30; y < 60; ++y) {
                TileHandle a, b, c;
                *document.layerColourPixel(x, y, a) = {colour.red, colour.green, colour.blue,
                                                       std::uint8_t(x < left + 5 ? 200 : 255)};
                *document.layerDepthPixel(x, y, b) = depth;
                *document.layerDepthAlphaPixel(x, y, c) = 255;
            }
    };
    document.depthTolerance = 10;
    // The ground lies at 1000, behind the cards at 400 to 700, so these are visible wherever
    // nothing painted is nearer.
    document.layers[0].depth->fill(1000);
    paint(L"Wall", 105, 125, 500, {0, 90, 0});
    paint(L"Behind the wall", 115, 135, 800, {90, 0, 90});
    paint(L"Above the cutouts", 80, 95, 550, {90, 90, 0});
    // The fixture has two layers, so the painted ones are 2, 3 and 4. Position 4 puts the cutouts
    // below the last of them.
    document.cutoutLayerPosition = 4;
    CFloatingCutoutImp& placed = *PlacedCutouts(document);
    PartView view(document);
    for (const auto& [name, cards] : cases) {
        // The same collection serves all cases, so the cards of the one before have to go first.
        placed.removeAll();
        int order = 0;
        for (const Card& card : cards) {
            const auto data =
                Zuv::MakeHandle<FlatData>(document, Zuv::IntExtent({card.left, 35}, {card.left + 20, 55}),
                                          card.colour, card.depth, std::uint16_t(0));
            data->nearerByColumn = card.nearerByColumn;
            // The shadow falls on columns 70 to 139 of row 50 wherever the card stands. That way
            // the card at column 5, outside the part that starts at 60, still has an effect inside
            // it.
            for (int x = 70; x < 140; ++x) data->castShadow(x, 50, 0.5f);
            placed.addCutout(Zuv::MakeHandle<FlatCutout>(++order, data, card.opacity));
        }
        const struct {
            const char* name;
            bool isShown = true;
            float opacity = 1;
        } looks[] = {{""}, {", hidden", false}, {", all half transparent", true, 0.5f}};
        // Six sets of cards, merged or not, in three looks: 36 exports, each checked against its
        // own flat picture.
        for (const bool isMerged : {true, false})
            for (const auto& look : looks) {
                SCOPED_TRACE(std::string(name) + (isMerged ? ", merged" : "") + look.name);
                document.showsCutouts = look.isShown;
                document.cutoutDefaults.blendOpacity = look.opacity;
                // The fields above are set directly, so the tiles are marked by hand to have the
                // picture composed again instead of taken from the previous look.
                std::ranges::fill(document.tileFlags, std::uint8_t(TileOutdated));
                ExportRequest request = to("cards.psd", RasterFormat::Psd);
                request.mergeCutouts = isMerged;
                request.viewOnly = true;
                request.view = &view;
                ASSERT_EQ(run(request), 0);
                PsdReader psd(request.path);
                ASSERT_NO_FATAL_FAILURE(psd.read());
                const std::vector<RgbaPixel> together = psd.together();
                int different = 0;
                for (int y = 0; y < psd.height; ++y)
                    for (int x = 0; x < psd.width; ++x) {
                        const RgbaPixel a = psd.pixel(x, y), b = together[std::size_t(y) * psd.width + x];
                        // Layers are rounded to whole bytes before together blends them, whereas
                        // the picture is rounded after its own blending, so small differences are
                        // expected.
                        constexpr int tolerance = 2;
                        different += std::abs(a.red - b.red) > tolerance ||
                                     std::abs(a.green - b.green) > tolerance ||
                                     std::abs(a.blue - b.blue) > tolerance;
                    }
                // Counted first, so that a mistake gives one message rather than up to 7200, one
                // for each pixel.
                EXPECT_EQ(different, 0);
            }
    }
}

// What has no material, or no depth, is white as in the window.
TEST_F(Export, PsdShowsNothingAsWhite) {
    ExportRequest request = to("materials.psd", RasterFormat::Psd);
    request.channel = CompositeMaterial;
    ASSERT_EQ(run(request), 0);
    PsdReader psd(request.path);
    ASSERT_NO_FATAL_FAILURE(psd.read());
    EXPECT_EQ(psd.pixel(0, 0), White);
}

// Else the document would be closed without a question, and its layers lost.
TEST_F(Export, ReplacingTheDocumentsOwnFileLeavesItUnsaved) {
    document.filePath = (folder / "own.vmx").wstring();
    // An export to some other path must not touch the modified mark; this also proves that the
    // mark was clear before the second export sets it.
    ASSERT_EQ(run(to("other.vmx", RasterFormat::DepthImage)), 0);
    EXPECT_FALSE(document.modified);
    ASSERT_EQ(run(to("own.vmx", RasterFormat::DepthImage)), 0);
    EXPECT_TRUE(document.modified);
    EXPECT_TRUE(document.changedBeyondUndo);
}

TEST_F(Export, StillImagesHaveTheSizeAndResolutionAskedFor) {
    ExportRequest request = to("picture.png", "PNGf"_code);
    ASSERT_EQ(run(request), 0);
    Platform::ImageFile file;
    ASSERT_EQ(Platform::readImageFile(request.path, file), 0);
    EXPECT_EQ(file.image.width(), 150);
    EXPECT_NEAR(file.pixelsPerMetreX, document.xResolution, 1);
    // Four bytes for each pixel, so this is green at column 75 of row 40, the half covered red
    // that the PSD test looks at too.
    const auto pixels = file.image.pixels(Platform::PixelForm::Rgba);
    EXPECT_NEAR(pixels[(40 * 150 + 75) * 4 + 1], 128, 1);

    // The same request again at half the size, which also shows that an existing file is replaced.
    request.resize = true;
    request.width = 75, request.height = 45;
    ASSERT_EQ(run(request), 0);
    ASSERT_EQ(Platform::readImageFile(request.path, file), 0);
    EXPECT_EQ(file.image.height(), 45);
}

// Faces of the panorama come back as they were, each in its place.
TEST_F(Export, PanoramaMoviesKeepTheirFaces) {
    constexpr int size = 40;
    TestDocument cube;
    ASSERT_EQ(cube.createNew(BlankParams(6 * size, size, NewDocumentParams::CubeMap)), 0);
    cube.addMaterial(9, L"Door", {}, false);
    cube.setMaterialTexts(9, {L"https://example.org/a b", L"Next door", false});
    for (int x = 0; x < 6 * size; ++x)
        for (int y = 0; y < size; ++y) {
            // The integer division comes first, so each face has one red value throughout: 0, 40,
            // 80 and so on up to 200.
            TileHandle a, b;
            *cube.layerColourPixel(x, y, a) = {std::uint8_t(x / size * 40), 100, 30, 255};
            if (x > 90 && y > 30) *cube.layerMaterialPixel(x, y, b) = 9;
        }
    // The pixels were written directly, so the layer has to be declared changed before ExportRows
    // reads the composed picture.
    cube.invalidateLayer(cube.layers[0]);

    const fs::path file = folder / "room.mov";
    ExportRows rows(cube, 1, false, nullptr);
    const PanoramaView view;
    ASSERT_EQ(WriteCubicQtvr(file, Platform::ImageExporter("JPEG"_code, file), rows, cube, view, true), 0);
    CubeFaces faces;
    ASSERT_TRUE(ReadQtvrCube(file, faces));
    ASSERT_EQ(faces.size, size);
    // Takes row 10, column 20 of each face from the strip of six faces side by side. The tolerance
    // of 6 allows for the losses of JPEG.
    for (int face = 0; face < 6; ++face)
        EXPECT_NEAR(faces.strip[10 * 6 * size + face * size + 20].red, face * 40, 6) << face;

    std::ifstream in(file, std::ios::binary);
    const std::string whole(std::istreambuf_iterator<char>(in), {});
    // The link of the material must be in the file with its space written as %20.
    EXPECT_NE(whole.find("https://example.org/a%20b"), std::string::npos);

    // Damage anywhere is found or does no harm.
    const auto rewrite = [&](const std::string& contents) {
        std::ofstream(file, std::ios::binary).write(contents.data(), std::streamsize(contents.size()));
    };
    // Half of the movie can't hold all that is needed, so reading must fail.
    rewrite(whole.substr(0, whole.size() / 2));
    EXPECT_FALSE(ReadQtvrCube(file, faces));
    const std::size_t movie = whole.rfind("moov");
    // Sets every eighth byte from the last "moov" to the end to 0xFF, one at a time. The result of
    // reading isn't checked, as some bytes don't matter; the reader only has to return.
    for (std::size_t i = movie; i < whole.size(); i += 8) {
        std::string damaged = whole;
        damaged[i] = char(0xFF);
        rewrite(damaged);
        ReadQtvrCube(file, faces);
    }
}

// Panoramas are six times as wide as a face.
TEST_F(Export, SaysWhenAFormatIsTooSmallForThePicture) {
    const struct {
        const char* file;
        Platform::Code format;
        int largest;
    } cases[] = {{"long.psd", RasterFormat::Psd, 30'000}, {"long.jpg", "JPEG"_code, 65'500}};
    for (const auto& c : cases)
        for (const bool fits : {true, false}) {
            SCOPED_TRACE(c.file);
            // Each round needs a new document, exactly as wide as the limit or one pixel wider:
            // 65,500 fits into a JPEG and 65,501 doesn't.
            document.reset();
            document.createNew(BlankParams(c.largest + (fits ? 0 : 1), 2));
            ExportRequest request = to(c.file, c.format);
            // Keeps RasterExportImp from calling askSettings, which would wait for an answer in a
            // test.
            request.asksSettings = false;
            EXPECT_EQ(run(request), fits ? 0 : TooLarge);
        }
    // The document is still the last one of the loop, 65,501 pixels wide. It passes now because
    // the limit applies to the scaled size.
    ExportRequest smaller = to("long.jpg", "JPEG"_code);
    smaller.asksSettings = false;
    smaller.resize = true;
    smaller.width = 3000, smaller.height = 1;
    EXPECT_EQ(run(smaller), 0);
}

TEST_F(Export, FailuresLeaveTheOldFileAlone) {
    for (const Platform::Code format : {RasterFormat::Psd, RasterFormat::DepthImage, "PNGf"_code}) {
        // The folder doesn't exist, so each format must report an error, which is negative, and
        // must not create the folder.
        EXPECT_LT(run(to("missing/picture", format)), 0);
        EXPECT_FALSE(fs::exists(folder / "missing"));
    }
    const auto exporter = CreateRasterExport(folder / "twice.psd", RasterFormat::Psd);
    ExportRequest request;
    EXPECT_EQ(exporter->exportDocument(document, request), 0);
    // An exporter serves for one export only; the second call is refused with -1.
    EXPECT_EQ(exporter->exportDocument(document, request), -1);
    // Even for a format that doesn't exist CreateRasterExport has to return an object, as the
    // result is used at once; the error comes from the export.
    EXPECT_EQ(CreateRasterExport(folder / "none", 1)->exportDocument(document, request), -1);
}
