// Files that other programs have written, or older versions of this one.
#include <array>
#include <fstream>
#include <numeric>

#include "filebuilder.h"
#include "testpicture.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvvumo/vumofile.h"
#include "zuvvumo/vumoformat.h"

namespace {

struct Machine {
    bool bigEndian, bigTiff;
};
// Both byte orders, each in classic TIFF and in BigTIFF.
constexpr Machine Machines[] = {{false, false}, {true, false}, {false, true}, {true, true}};

// Appends a camera block and returns its offset, for the image that follows. Kind 8 is the
// panorama, which has 10 numbers of its own where other kinds have 18. Major 2 has two more fields
// near the start.
std::uint64_t Camera(FileBuilder& file, int kind, int major, int projection) {
    const auto start = file.here();
    file.u32(kind).u16(major).u16(0);
    if (major == 2) file.u32(-1).u16(1);
    file.u32(0).u32(projection).reals({1, 2, 3});
    if (kind == 8)
        file.reals({0, 0, 1, 0, 1, 0, 4, 5, 6, 30});
    else
        file.reals({1, 0, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, -5, 5, 0, 5, -5, 0});
    file.reals({10, 1010, 25.4}).u32(7);
    return start;
}

// Values that count up tell where a sample came from: sample s of the pixel at x, y is first + (y
// * width + x) * samples + s. FileBuilder keeps the low bits if the sample is narrower.
std::vector<std::uint32_t> Counting(int count, std::uint32_t first = 0) {
    std::vector<std::uint32_t> values(count);
    std::iota(values.begin(), values.end(), first);
    return values;
}

// The three view vectors are of length 1 and at right angles to each other, and the window has a
// width and a height that aren't zero.
ProjectionParams BlankCamera() {
    ProjectionParams camera;
    camera.viewXAxis = {1, 0, 0};
    camera.viewYAxis = {0, 0, 1};
    camera.viewDirection = {0, 1, 0};
    camera.projectionDirection = {0, 0, 1};
    camera.windowMinimum = {-1, 1, 1};
    camera.windowMaximum = {1, -1, 1};
    camera.farDepth = 100;
    return camera;
}

class ForeignFile : public VumoFileTest {
protected:
    int read(const FileBuilder& built, VumoDocument& document, bool headerOnly = false) {
        // The stream is a temporary, so it is flushed and closed before the reader opens the file.
        std::ofstream(file, std::ios::binary) << built.bytes;
        return format.Read(document, file, headerOnly);
    }
};

}  // namespace

// Colour, depth and material, as the model viewer writes them, in strips.
TEST_F(ForeignFile, ThreeDirectoriesMakeAPicture) {
    for (const Machine& machine : Machines) {
        FileBuilder built(machine.bigEndian, machine.bigTiff);
        // The 5 in this block is the compression that the document must report below; the strips
        // themselves are stored plain.
        auto block = built.here();
        built.u32(0).u16(1).u16(2).u32(5).u16(0).u16(0);
        built.image({10, 7, 8, 3, 0, 0, 4, Counting(210), block, {{296, {3}}}});
        block = Camera(built, 1, 1, 0);
        built.image({10, 7, 32, 1, 0, 0, 7, Counting(70, 0x12345600), block});
        // Two entries with links, but without the mark of a file.
        const auto first = built.here();
        // An entry starts with the offset of the next one, and zero ends the chain. The second
        // entry points back to the first, so the block has to name the last one written.
        built.offset(0).u16(2).u8(1).u8(2).u8(3).text("brick").text("a.html").text("A");
        const auto last = built.here();
        built.offset(first).u16(1000).u8(4).u8(5).u8(6).text("Glas \xC3\xBC").text("").text("");
        block = built.here();
        built.u32(2).u16(1).u16(2).u32(2).offset(last);
        built.image({10, 7, 8, 1, 0, 0, 3, Counting(70, 180), block});

        TestDocument document;
        ASSERT_EQ(read(built, document), 0);
        // The last pixel is number 6 * 10 + 9 = 69, so its samples are 207, 208 and 209; alpha
        // isn't in the file and becomes 255. It lies in the second, shorter strip.
        EXPECT_EQ(document.baseColourAt(9, 6), (RgbaPixel{207, 208, 209, 255}));
        EXPECT_EQ(document.baseDepthAt(3, 1), 0x12345600u + 13);
        // 180 + 69.
        EXPECT_EQ(document.baseMaterialAt(9, 6), 249);
        EXPECT_EQ(document.layers.size(), 1u);
        // A flat picture becomes a document with a single layer, which has the depth of the base.
        EXPECT_TRUE(SamePixels(document.layers[0].depth.get(), document.baseDepth.get()));
        EXPECT_EQ(document.compression, 5);
        // The file names a unit but no resolution, and the result is 96 dots per inch, given per
        // metre: 96 / 0.0254.
        EXPECT_EQ(document.xResolution, 3779.5276f);
        EXPECT_EQ(document.camera.windowMaximum, (Zuv::Point<3>{5, -5, 0}));
        EXPECT_EQ(document.camera.lengthUnit, 7);
        EXPECT_EQ(document.materialLink(2), (MaterialLink{L"a.html", L"A", false}));
        EXPECT_EQ(document.materialNameCopy(1000), L"Glas ü");
        EXPECT_EQ(document.materialColour(1000), (RgbPixel{4, 5, 6}));
        EXPECT_EQ(document.prepareForEditing(), 0);
    }
}

// As the model viewer writes them: row by row, with the light that shines in the model.
TEST_F(ForeignFile, PicturesOfTheViewerHaveTheirCameraMaterialsAndLight) {
    VumoFile::Info info{.width = 20, .height = 30, .software = L"Tv"};
    info.camera = BlankCamera();
    info.camera.lengthUnit = 4;
    for (const bool panorama : {false, true}) {
        if (panorama) {
            // Six faces of 20 × 20, one below the other.
            info.height = 120;
            info.camera.kind = CameraKind::CubeMap;
        }
        VumoFile written(file, info);
        // Length 2 on purpose: the stored text expected at the end has the direction with length
        // 1.
        written.setLightDirection({0, 0, 2});
        for (int y = 0; y < info.height; ++y) {
            for (int x = 0; x < info.width; ++x) {
                written.rgbLine()[std::size_t(x)] = {std::uint8_t(x), std::uint8_t(y), 7};
                written.zLine()[std::size_t(x)] = std::uint32_t(1000 * y + x);
                written.matLine()[std::size_t(x)] = std::uint16_t(1 + x % 2);
            }
            written.writeLine();
        }
        written.addMaterial(1, {255, 128, 0}, L"Oak & Ash");
        written.addMaterial(2, {0, 0, 0}, L"Eisen");
        // The picture has to be finished before it is read, as the file isn't replaced earlier.
        written.finish();

        TestDocument document;
        ASSERT_EQ(format.Read(document, file, false), 0);
        // Row 45 is row 5 of the third face, 2 * 20 + 5, and that face starts at x = 40 in the
        // document. Column 3 has material 1 + 3 % 2 = 2.
        const PixelPoint at = panorama ? PixelPoint{2 * 20 + 3, 5} : PixelPoint{3, 5};  // row 45 or 5
        const int row = panorama ? 45 : 5;
        EXPECT_EQ(document.baseColourAt(at.x, at.y), (RgbaPixel{3, std::uint8_t(row), 7, 255}));
        EXPECT_EQ(document.baseDepthAt(at.x, at.y), std::uint32_t(1000 * row + 3));
        EXPECT_EQ(document.baseMaterialAt(at.x, at.y), 2);
        EXPECT_EQ(document.materialNameCopy(1), L"Oak & Ash");
        EXPECT_EQ(document.materialColour(1), (RgbPixel{255, 128, 0}));
        EXPECT_EQ(document.camera.lengthUnit, 4);
        ASSERT_TRUE(document.storedCutouts);
        EXPECT_EQ(*document.storedCutouts->get<std::wstring>(L"Shadows"),
                  L"2 0.4 0.000000/0.000000/1.000000 0.0 0/0/0");
    }
}

// One row of four is written, so finish() must throw. The inner block ends the writer's life
// before the file is looked at, which shows that its destructor leaves the old contents alone too.
TEST_F(ForeignFile, UnfinishedPictureOfTheViewerLeavesTheOldFile) {
    std::ofstream(file) << "old";
    {
        VumoFile written(file, {.width = 4, .height = 4, .camera = BlankCamera()});
        written.writeLine();
        EXPECT_THROW(written.finish(), PStatusSet);
    }
    std::string contents;
    std::ifstream(file) >> contents;
    EXPECT_EQ(contents, "old");
}

// A panorama whose faces stand below each other, stored in tiles unlike the document's.
TEST_F(ForeignFile, StackedFacesAreLaidSideBySide) {
    for (const Machine& machine : Machines) {
        FileBuilder built(machine.bigEndian, machine.bigTiff);
        auto block = built.here();
        built.u32(0).u16(2).u16(0).u32(-1).u16(1).u32(1).u16(0).u16(0).u16(0);
        std::vector<std::uint32_t> colour;
        for (int tile = 0; tile < 2 * 8; ++tile)  // 20 × 120 pixels in tiles of 16 × 16
            for (int y = 0; y < 16; ++y)
                for (int x = 0; x < 16; ++x) {
                    // Colour records where a pixel belongs: red is the face, green the row within
                    // it, blue the column. Tiles reach past the image, to column 31 and row 127,
                    // and that surplus must not show up in the document.
                    const std::uint32_t row = tile / 2 * 16 + y;
                    colour.insert(colour.end(), {row / 20, row % 20, tile % 2 * 16u + x, 255});
                }
        built.image({20, 120, 8, 4, 16, 16, 0, colour, block});
        block = Camera(built, 8, 2, 3);
        // Depth is a single strip of 120 rows, so the two planes of one picture are cut up
        // differently.
        built.image({20, 120, 32, 1, 0, 0, 120, Counting(2400), block});

        TestDocument document;
        ASSERT_EQ(read(built, document), 0);
        EXPECT_EQ(document.width(), 120);
        EXPECT_EQ(document.height(), 20);
        // Column 67 is column 7 of face 3. In the file that is row 3 * 20 + 12 = 72, hence the
        // depth of 72 * 20 + 7.
        EXPECT_EQ(document.baseColourAt(3 * 20 + 7, 12), (RgbaPixel{3, 12, 7, 255}));
        EXPECT_EQ(document.baseDepthAt(3 * 20 + 7, 12), 72u * 20 + 7);
        // This axis isn't among the stored numbers; it is at right angles to the two directions
        // that are, (0, 0, 1) and (0, 1, 0).
        EXPECT_EQ(document.camera.viewXAxis, (Zuv::Vector<3>{1, 0, 0}));
        EXPECT_EQ(document.camera.viewTarget, (Zuv::Point<3>{4, 5, 6}));
        EXPECT_NEAR(document.camera.viewAngle.degrees(), 30, 1e-9);
    }
}

// The layers above the cutouts go behind the others, and the planes find them there.
TEST_F(ForeignFile, LayersAreOrderedAroundTheCutouts) {
    FileBuilder built(true, false);
    auto block = built.here();
    // The last number is the count of layers that follow.
    built.u32(0).u16(2).u16(1).u32(-1).u16(1).u32(5).u16(0).u16(0).u16(3);
    const struct {
        int flags, blendType;
        double opacity;
        std::string name;
    } layers[] = {{3, 2, 0.5, "top"}, {1, 99, 7, "first"}, {0, 0, -1, "second"}};
    for (const auto& layer : layers) {
        // Where the next layer starts: the offset itself, flags, blend type, opacity, length of
        // the name, the name with its zero, and 6 bytes for the second text with its length. For
        // "top" that is 30 bytes further on.
        const std::size_t next = built.bytes.size() + 4 + 2 + 2 + 8 + 4 + layer.name.size() + 1 + 6;
        built.offset(next).u16(layer.flags).u16(layer.blendType).real(layer.opacity);
        built.u32(layer.name.size() + 1).text(layer.name);
        built.u32(2).text("x");  // the second text
    }
    built.u16(0);
    built.image({5, 5, 8, 4, 0, 0, 5, Counting(100), block});
    block = Camera(built, 1, 2, 1);
    built.image({5, 5, 32, 1, 0, 0, 5, Counting(25), block});
    block = built.here();
    // The planes name their layer by its place in the file: 0 here is "top", which ends up as
    // layers[2], and the 2 of the mask below is "second", which ends up as layers[1].
    built.u32(0).u16(2).u16(1).u32(0).u16(0);
    built.image({5, 5, 8, 4, 0, 0, 5, Counting(100, 100), block});
    block = built.here();
    built.u32(9).u16(2).u16(0).u32(2);
    built.image({5, 5, 8, 1, 0, 0, 5, Counting(25), block});

    TestDocument document;
    ASSERT_EQ(read(built, document), 0);
    ASSERT_EQ(document.layers.size(), 3u);
    // Two layers lie below the cutouts, "first" and "second", still in the order of the file.
    EXPECT_EQ(document.cutoutLayerPosition, 2);
    EXPECT_FALSE(document.showsCutouts);
    EXPECT_EQ(document.layers[0].name, L"first");
    EXPECT_EQ(document.layers[0].blendType, BlendTypeCount - 1);
    EXPECT_EQ(document.layers[0].opacity, 1);
    EXPECT_EQ(document.layers[1].opacity, 0);
    EXPECT_FALSE(document.layers[1].visible);
    EXPECT_TRUE(document.layers[1].depthMask);
    EXPECT_EQ(document.layers[2].secondText, L"x");
    ASSERT_TRUE(document.layers[2].colour);
    TileHandle tile;
    // Pixel 1 starts at sample 4, and this plane counts from 100.
    EXPECT_EQ(document.layers[2].colour->pixelForRead(1, 0, tile)->red, 104);
}

// Before UTF-8.
TEST_F(ForeignFile, OldTextsAreInTheEncodingOfTheirMachine) {
    FileBuilder built(true, false);
    auto block = built.here();
    // Minor 0 has no field for the compression, so the 5 expected below is what the reader falls
    // back on.
    built.u32(0).u16(1).u16(0);
    built.image({5, 5, 8, 3, 0, 0, 5, Counting(75), block});
    block = Camera(built, 1, 1, 0);
    built.image({5, 5, 32, 1, 0, 0, 5, Counting(25), block});
    const auto entry = built.here();
    // In a big-endian file the byte 9F must be read as Mac Roman, where it is ü. Entries of this
    // form end after the name, without the texts of a link.
    built.offset(0).u16(9).u8(1).u8(2).u8(3).text("gr\x9Fn");
    block = built.here();
    built.u32(2).u16(1).u16(0).u32(1).offset(entry);
    built.image({5, 5, 16, 1, 0, 0, 5, Counting(25), block});
    TestDocument document;
    // Reads the header only: the names of materials are there afterwards, but no pixels.
    ASSERT_EQ(read(built, document, true), 0);
    EXPECT_EQ(document.materialNameCopy(9), L"grün");
    EXPECT_EQ(document.compression, 5);
    EXPECT_FALSE(document.baseColour);
}

// A program that knows more than this one must find them again.
TEST_F(ForeignFile, CutoutsThatCantBeUnderstoodAreStoredAgain) {
    const std::string cutouts = "a list of the future";
    FileBuilder built(true, false);
    auto block = built.here();
    built.u32(0).u16(1).u16(2).u32(5).u16(1).u16(1);
    // The offset leads just behind this cutout: 8 bytes for the offset and the length, then the
    // text with its zero.
    built.offset(built.bytes.size() + 8 + cutouts.size() + 1).u32(cutouts.size() + 1).text(cutouts);
    built.image({5, 5, 8, 3, 0, 0, 5, Counting(75), block});
    block = Camera(built, 1, 1, 0);
    built.image({5, 5, 32, 1, 0, 0, 5, Counting(25), block});
    TestDocument document, again;
    ASSERT_EQ(read(built, document), 0);
    // Preparing comes between reading and saving, so the cutouts have to survive that as well.
    ASSERT_EQ(document.prepareForEditing(), 0);
    ASSERT_EQ(save(document), 0);
    ASSERT_EQ(format.Read(again, file, false), 0);
    ASSERT_TRUE(again.storedCutouts);
    // Compares what the reader made of both files; the search below shows in addition that the
    // text stands in the file unchanged.
    EXPECT_TRUE(Platform::sameContents(again.storedCutouts, document.storedCutouts));
    std::ifstream saved(file, std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(saved), {});
    EXPECT_NE(bytes.find(cutouts), bytes.npos);
}

// ---- What no file may say

TEST_F(ForeignFile, ContradictionsAreRefused) {
    // The defaults describe a sound flat file of 5 × 5 pixels, and a case changes what it names.
    // The first case changes nothing and must be read, so that a refusal further down is due to
    // the change.
    struct Parts {
        int colourWidth = 5, colourSamples = 3, planarConfiguration = 1;
        int major = 1, cameraKind = 1;
        std::uint32_t cutoutsLength = 0;
        std::uint32_t materialCount = 1;
        bool cyclicMaterials = false, secondCamera = false;
        std::uint32_t mask = 0;  // a layer that has one
    };
    const struct {
        const char* what;
        Parts parts;
        int status;
    } cases[] = {
        {"all is well", {}, 0},
        {"planes of two sizes", {.colourWidth = 6}, -2},
        {"more pixels than fit the file", {.colourWidth = 100'000'000}, -2},
        {"colour with alpha in a flat file", {.colourSamples = 4}, -7},
        {"samples in planes of their own", {.planarConfiguration = 2}, -7},
        {"a form of the future", {.major = 3}, -7},
        {"a panorama that isn't six squares", {.cameraKind = 8}, -2},
        {"cutouts longer than the file", {.cutoutsLength = 0xFFFFFFF0}, -5},
        {"no materials, but an entry", {.materialCount = 0}, -2},
        {"two cameras", {.secondCamera = true}, -2},
        {"the mask of a layer in a flat file", {.mask = 1}, -2},
    };
    for (const auto& c : cases) {
        const Parts& parts = c.parts;
        FileBuilder built(false, false);
        auto block = built.here();
        built.u32(0).u16(parts.major).u16(2).u32(5);
        // The first number counts the cutouts, and the claimed length is far beyond the end of the
        // file.
        built.u16(parts.cutoutsLength > 0).u16(0).u32(0).u32(parts.cutoutsLength).u32(0);
        // 100 values are enough for 5 × 5 pixels of 4 samples; with 3, FileBuilder stores 75 of
        // them. For the huge width it stores the 100 there are, while the tags claim 100,000,000
        // columns.
        built.image({parts.colourWidth,
                     5,
                     8,
                     parts.colourSamples,
                     0,
                     0,
                     5,
                     Counting(100),
                     block,
                     {{284, {std::uint64_t(parts.planarConfiguration)}}}});
        // Runs once, or twice if there is to be a second camera.
        for (int i = 0; i <= parts.secondCamera; ++i) {
            block = Camera(built, parts.cameraKind, 1, parts.cameraKind == 8 ? 3 : 0);
            // Depth stays 5 × 5 in every case. That is what the wider colour plane disagrees with,
            // and a panorama would have to be six times as high as wide.
            built.image({5, 5, 32, 1, 0, 0, 5, Counting(25), block});
        }
        const auto entry = built.here();
        built.offset(0).u16(9).u8(1).u8(2).u8(3).text("a").text("").text("");
        block = built.here();
        // The offset of the entry is given even if the count is 0, which is the contradiction to
        // be found.
        built.u32(2).u16(1).u16(2).u32(parts.materialCount).offset(entry);
        built.image({5, 5, 16, 1, 0, 0, 5, Counting(25), block});
        if (parts.mask) {
            block = built.here();
            // This block is of major 2, while the rest of the file is flat and has no layers it
            // could belong to.
            built.u32(9).u16(2).u16(0).u32(0);
            built.image({5, 5, 8, 1, 0, 0, 5, Counting(25), block});
        }
        TestDocument document;
        EXPECT_EQ(read(built, document), c.status) << c.what;
    }
}

// The entry gives its own offset as the next one, so following links until a zero comes would go
// on for ever. The block promises one entry, and a link that goes on after it must lead to -2.
TEST_F(ForeignFile, AChainOfMaterialsInACircleEnds) {
    FileBuilder built(false, false);
    auto block = built.here();
    built.u32(0).u16(2).u16(0).u32(-1).u16(1).u32(1).u16(0).u16(0).u16(0);
    built.image({5, 5, 8, 4, 0, 0, 5, Counting(100), block});
    block = Camera(built, 1, 2, 0);
    built.image({5, 5, 32, 1, 0, 0, 5, Counting(25), block});
    const auto entry = built.here();
    built.offset(entry).u16(9).u8(1).u8(2).u8(3).text("").text("").text("").u8(0);
    block = built.here();
    built.u32(2).u16(2).u16(0).u32(-1).u16(1).u32(1).offset(entry);
    built.image({5, 5, 16, 1, 0, 0, 5, Counting(25), block});
    TestDocument document;
    EXPECT_EQ(read(built, document), -2);
}
