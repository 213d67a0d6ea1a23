/*
 * Builds small PSD files byte by byte and checks what the readers and RasterImport make of them:
 * layers, groups, masks, clipping, transparency, damage. File turns a list of Layer descriptions
 * into the bytes of an 8 × 8 picture; the fixture writes them to one temporary path and reads them
 * into document_, where at looks up pixels. A test must therefore call read, or fill document_
 * itself, before it uses at. Some tests patch bytes at fixed offsets, which hold only while File
 * keeps its layout. The last tests run whole document operations on what was imported.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "tvlmain/document/documentoperation.h"
#include "tvlmain/import/importdocument.h"
#include "tvlmain/import/psdreader.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/rastexpo/rasterexport.h"
#include "tvlmain/testing/strokes.h"
#include "tvlmain/testing/testdocument.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/tilebitmapaccess.h"

namespace {

namespace fs = std::filesystem;

// Big-endian, the highest byte first: Number(300, 2) gives 01 2C. Bits above the size are dropped,
// so negative values pass as two's complement: −1 in two bytes is FF FF.
std::string Number(std::uint32_t value, int size) {
    std::string bytes;
    for (int shift = 8 * (size - 1); shift >= 0; shift -= 8) bytes += char(value >> shift);
    return bytes;
}
// The length doesn't count its own four bytes. Empty content still gives four zero bytes, on which
// the offsets of all that follows depend.
std::string Section(const std::string& content) { return Number(std::uint32_t(content.size()), 4) + content; }

// A layer of one colour.
struct Layer {
    std::string name;
    // Right and bottom are exclusive, so the default covers 4 × 4 pixels of the picture's 8 × 8.
    int left = 0, top = 0, right = 4, bottom = 4;
    // Opacity is a byte, 51 being a fifth. Flag 2 hides the layer.
    int opacity = 255, flags = 0;
    std::string blendKey = "norm";
    int alpha = 255;
    // A folder can also have 2. Records go from the bottom up, so the end stands before the
    // group's content and the folder after it.
    int group = 0;     // 1 its folder, 3 its end
    // Sixteen bytes of sides, the value outside of them, flags, and two bytes of padding. With a
    // mask, channels must stay 4, because File takes the fifth channel for the mask's.
    std::string mask;  // its record
    int maskValue = 0;
    // A smaller number drops channels from the end of alpha, red, green, blue.
    int channels = 4;
    int clipped = 0;
};

// All records come first and then all pixels in the same order, hence the two strings that grow
// side by side. depth, mode and compression only fill their fields: the pixels stay plain bytes
// whatever is given.
std::string File(const std::vector<Layer>& layers, int depth = 8, int mode = 3, int compression = 0) {
    std::string records = Number(std::uint32_t(layers.size()), 2), pixels;
    for (const Layer& l : layers) {
        // The file wants top, left, bottom, right, which isn't the order in Layer.
        for (const int side : {l.top, l.left, l.bottom, l.right}) records += Number(std::uint32_t(side), 4);
        const int area = l.group ? 0 : (l.right - l.left) * (l.bottom - l.top);
        // Channel −1 is alpha and −2 the mask. Each is filled with a single value, so a layer's
        // pixels read 10, 20, 30.
        const int channels[] = {-1, 0, 1, 2, -2}, values[] = {l.alpha, 10, 20, 30, l.maskValue};
        const int count = l.channels + !l.mask.empty();
        records += Number(std::uint32_t(count), 2);
        for (int i = 0; i < count; ++i) {
            const int size = i == 4 ? 4 : area;  // masks are 2 × 2
            // The length includes the two bytes of compression ahead of the pixels: 18 for 4 × 4
            // of them.
            records += Number(std::uint32_t(channels[i]), 2) + Number(std::uint32_t(2 + size), 4);
            pixels += Number(std::uint32_t(compression), 2) + std::string(std::size_t(size), char(values[i]));
        }
        records += "8BIM" + l.blendKey + Number(std::uint32_t(l.opacity), 1) +
                   Number(std::uint32_t(l.clipped), 1) + Number(std::uint32_t(l.flags), 1) + Number(0, 1);
        // The length byte counts towards the padding to four: a name of six letters takes 1 + 6
        // bytes and one zero.
        std::string name = Number(std::uint32_t(l.name.size()), 1) + l.name;
        while (name.size() % 4) name += '\0';
        std::string extra = Section(l.mask) + Section("") + name;
        if (l.group) extra += "8BIMlsct" + Section(Number(std::uint32_t(l.group), 4));
        records += Section(extra);
    }
    const std::string info = layers.empty() ? "" : Section(records + pixels);
    // The flattened picture: two bytes for no compression and four planes of 64, thus 258 bytes.
    // Its 7, 8, 9 differ from the 10, 20, 30 of the layers, so that tests can tell which was read.
    std::string composite = Number(0, 2);
    for (const int value : {7, 8, 9, 255}) composite += std::string(64, char(value));
    // The header takes 26 bytes, with the version at 4 and the colour mode at 24. Two empty
    // sections and two lengths follow, so the number of layers stands at 26 + 4 × 4 = 42.
    return "8BPS" + Number(1, 2) + std::string(6, '\0') + Number(4, 2) + Number(8, 4) + Number(8, 4) +
           Number(std::uint32_t(depth), 2) + Number(std::uint32_t(mode), 2) + Section("") + Section("") +
           Section(info) + composite;
}

// Keeps what was imported, document_, apart from the inherited document, to which the later tests
// add it.
class Psd : public Strokes {
protected:
    Psd() {
        // Top, left, bottom, right: the mask covers 1 and 2 in both directions. Tests append the
        // other four bytes of the record.
        for (const int side : {1, 1, 3, 3}) mask += Number(std::uint32_t(side), 4);
    }
    fs::path write(const std::string& bytes) {
        const fs::path file = fs::temp_directory_path() / "poster.psd";
        // The stream is a temporary, closed at the end of this statement and so before a reader
        // opens the file. Each call replaces the file of the last one.
        std::ofstream(file, std::ios::binary) << bytes;
        return file;
    }
    int read(const std::string& bytes) {
        // A new document each time, so that nothing of an earlier or refused file remains in it.
        document_ = std::make_unique<VumoImportDocument>();
        return ReadPsdFile(write(bytes), *document_);
    }
    RgbaPixel at(std::size_t layer, int x, int y) {
        TileBitmapAccess<RgbaPixel> pixels(document_->layers.at(layer).colour);
        return pixels.read(x, y);
    }
    std::unique_ptr<VumoImportDocument> document_;
    std::string mask;  // where it lies
};

}  // namespace

TEST_F(Psd, LayersKeepWhatTheyAre) {
    std::vector<Layer> layers(3);
    // Reaches over the left and lower edges, so only x from 0 to 2 and y from 5 to 7 are left of
    // it. The opacity is 51 / 255 = 0.2.
    layers[0] = {.left = -2, .top = 5, .right = 3, .bottom = 20, .opacity = 51, .blendKey = "mul "};
    layers[1] = {.name = "Hidden", .flags = 2, .blendKey = "pLit", .alpha = 128};
    ASSERT_EQ(read(File(layers)), 0);
    ASSERT_EQ(document_->layers.size(), 3u);
    EXPECT_EQ(document_->width(), 8);
    // Names are made from the file's stem and a count of the unnamed layers only: the third layer
    // is the second of these.
    EXPECT_EQ(document_->layers[0].name, L"poster 1");
    EXPECT_EQ(document_->layers[2].name, L"poster 2");
    EXPECT_EQ(document_->layers[1].name, L"Hidden");
    EXPECT_FLOAT_EQ(document_->layers[0].opacity, 0.2f);
    EXPECT_EQ(document_->layers[0].blendType, 1);
    EXPECT_EQ(document_->layers[1].blendType, 0);
    EXPECT_FALSE(document_->layers[1].visible);
    EXPECT_EQ(at(0, 2, 7), (RgbaPixel{10, 20, 30, 255}));
    // The first pixel beyond the right side; the next check takes the last one above the top.
    EXPECT_EQ(at(0, 3, 7).alpha, 0);
    EXPECT_EQ(at(0, 2, 4).alpha, 0);
    EXPECT_EQ(at(1, 3, 3), (RgbaPixel{10, 20, 30, 128}));
}

TEST_F(Psd, GroupsPassOnWhatTheyDo) {
    // Outer holds In and Folder, and Folder holds Inner: each folder belongs to the nearest end
    // below it that is still open.
    const std::vector<Layer> layers = {
        {.name = "Base"},
        {.name = "</Layer group>", .group = 3},
        {.name = "In", .opacity = 128, .blendKey = "scrn"},
        {.name = "</Layer group>", .group = 3},
        {.name = "Inner", .blendKey = "scrn"},
        {.name = "Folder", .opacity = 128, .flags = 2, .blendKey = "mul ", .group = 1},
        {.name = "Outer", .opacity = 128, .blendKey = "pass", .group = 2},
        {.name = "Top"}};
    ASSERT_EQ(read(File(layers)), 0);
    std::vector<std::tuple<std::wstring, int, int, bool>> is;
    for (const DocumentLayer& l : document_->layers)
        is.emplace_back(l.name, std::lround(l.opacity * 255), l.blendType, l.visible);
    // Opacities multiply: 128 × 128 / 255 is 64 for In, and Inner gets the same from its two
    // folders. Folder's mul replaces the scrn of Inner and its flag hides it, while the pass of
    // Outer leaves In its own type. The group records give no layers.
    EXPECT_EQ(is, (std::vector<std::tuple<std::wstring, int, int, bool>>{{L"Base", 255, 0, true},
                                                                         {L"In", 64, 3, true},
                                                                         {L"Inner", 64, 1, false},
                                                                         {L"Top", 255, 0, true}}));
}

// A group of half opacity with a masked layer, one to multiply and a hidden one.
TEST_F(Psd, FilesByGimpAreAsTheyWereMeant) {
    document_ = std::make_unique<VumoImportDocument>();
    ASSERT_EQ(ReadPsdFile(fs::path(TEST_DATA) / "gimp.psd", *document_), 0);
    // Compared in whole percent, since a file keeps opacity as a byte and 50 % would be 127.5.
    std::vector<std::tuple<std::wstring, int, int, bool>> is;
    for (const DocumentLayer& l : document_->layers)
        is.emplace_back(l.name, std::lround(l.opacity * 100), l.blendType, l.visible);
    EXPECT_EQ(is, (std::vector<std::tuple<std::wstring, int, int, bool>>{{L"Hintergrund", 100, 0, true},
                                                                         {L"Fläche", 50, 0, true},
                                                                         {L"Shade", 60, 1, true},
                                                                         {L"Hidden", 100, 3, false}}));
    EXPECT_EQ(at(0, 1, 1), (RgbaPixel{200, 100, 50, 255}));
    EXPECT_EQ(at(1, 12, 6), (RgbaPixel{0, 0, 255, 255}));
    EXPECT_EQ(at(1, 31, 6).alpha, 0);
}

TEST_F(Psd, APictureMadeOfLayersIsPaintedInTheTopmostThatShows) {
    NewDocumentParams params;
    params.source = NewDocumentParams::Picture;
    params.imagePath = (fs::path(TEST_DATA) / "gimp.psd").wstring();
    params.farDepth = 1000;
    TestDocument made;
    ASSERT_EQ(made.createNew(params), 0);
    ASSERT_EQ(made.layers.size(), 4u);
    EXPECT_FALSE(made.layers[3].visible);
    // Layer 3 is hidden, so the one below it becomes the current layer.
    EXPECT_EQ(made.currentLayer, 2);
    made.flattenAll();
    // Starts as true, so the check fails unless the call clears it.
    bool isNothing = true;
    made.surfacePlaneAt(5, 5, &isNothing);
    EXPECT_FALSE(isNothing) << "cutouts can stand there";
}

// By a mask of 2 × 2 pixels at (1, 1), outside of which all shows.
TEST_F(Psd, MasksCover) {
    // FF lets everything outside the mask show; inside, alpha becomes 255 × 51 / 255 = 51. The
    // zeros need a std::string, because a literal would end at the first of them.
    ASSERT_EQ(read(File({{.name = "Masked", .mask = mask + "\xFF" + std::string(3, '\0'), .maskValue = 51}})),
              0);
    EXPECT_EQ(at(0, 2, 2).alpha, 51);
    EXPECT_EQ(at(0, 0, 2).alpha, 255);
    // Already outside, as the mask's right and bottom are exclusive.
    EXPECT_EQ(at(0, 3, 3).alpha, 255);

    // Flag 2 in the mask's record switches it off, so the pixels inside keep their 255, too.
    ASSERT_EQ(read(File({{.name = "Off", .mask = mask + "\xFF\2" + std::string(2, '\0'), .maskValue = 51}})),
              0);
    EXPECT_EQ(at(0, 2, 2).alpha, 255);
}

TEST_F(Psd, LayersShowNoFurtherThanTheirGroupAndWhatTheyAreClippedTo) {
    // Zero outside hides all that the mask doesn't reach, the opposite of MasksCover.
    const std::string clearOutside = mask + std::string(4, '\0');
    ASSERT_EQ(read(File({{.name = "Base", .left = 2, .opacity = 128, .alpha = 204},
                         {.name = "On it", .clipped = 1},
                         {.name = "</Layer group>", .group = 3},
                         {.name = "In"},
                         {.name = "Folder", .group = 1, .mask = clearOutside, .maskValue = 51},
                         {.name = "On the folder", .clipped = 1},
                         {.name = "Hidden", .flags = 2},
                         {.name = "On what is hidden", .clipped = 1}})),
              0);
    // Eight records less the folder and its end.
    ASSERT_EQ(document_->layers.size(), 6u);
    // What is clipped to Base takes its alpha of 204 and its opacity of 128 / 255. In, and the
    // layer clipped to the folder, get the folder's mask of 51. The layer on a hidden one keeps
    // its pixels, but is hidden with it.
    const struct {
        std::size_t layer;
        // The first lies left of Base, which starts at x = 2, and below the mask, whose last row
        // is 2. The second lies within both.
        int outside, inside;  // at (1, 3) and (2, 2)
        double opacity;
        bool visible;
    } cases[] = {{1, 0, 204, 0.5, true}, {2, 0, 51, 1, true}, {3, 0, 51, 1, true}, {5, 255, 255, 1, false}};
    for (const auto& c : cases) {
        const DocumentLayer& layer = document_->layers[c.layer];
        EXPECT_EQ(at(c.layer, 1, 3).alpha, c.outside) << c.layer;
        EXPECT_EQ(at(c.layer, 2, 2).alpha, c.inside) << c.layer;
        EXPECT_NEAR(layer.opacity, c.opacity, 0.01) << c.layer;
        EXPECT_EQ(layer.visible, c.visible) << c.layer;
    }
}

TEST_F(Psd, WithoutLayersThePictureIsOne) {
    ASSERT_EQ(read(File({})), 0);
    ASSERT_EQ(document_->layers.size(), 1u);
    EXPECT_EQ(document_->layers[0].name, L"poster");
    EXPECT_EQ(at(0, 5, 5), (RgbaPixel{7, 8, 9, 255}));
}

TEST_F(Psd, PicturesOfToolsKeepTheirTransparencyAndShadesOfGrey) {
    std::string bytes = File({{}});
    // 42 is where File puts the number of layers. As a signed number FF FF is −1: still one layer,
    // while the sign makes the fourth plane the picture's transparency.
    bytes.replace(42, 2, Number(0xFFFF, 2));  // one layer, and alpha beside the colours
    const std::size_t red = bytes.size() - 4 * 64, green = red + 64, blue = green + 64, alpha = blue + 64;
    bytes[alpha] = 0;
    bytes[alpha + 1] = 51;
    for (const std::size_t plane : {red, green, blue}) {
        bytes[plane] = char(255);
        // 100 × 51 / 255 + 255 × 204 / 255 = 20 + 204 = 224. The reader has to take the white off
        // again.
        bytes[plane + 1] = char(224);  // 100, a fifth of it over white
    }
    RasterArray picture;
    ASSERT_EQ(ReadPsdPicture(write(bytes), picture), 0);
    EXPECT_EQ(picture.alpha.at(0), 0);
    EXPECT_EQ(picture.alpha.at(1), 51);
    EXPECT_EQ(picture.colour.at(1), (RgbPixel{100, 100, 100}));
    EXPECT_EQ(picture.colour.at(2), (RgbPixel{7, 8, 9}));

    // At alpha 51 white alone gives 204, so 100 can't have been laid over it. That decides for the
    // whole pixel: green and blue keep their 224.
    bytes[red + 1] = char(100);  // as other programs store it: without the white
    ASSERT_EQ(ReadPsdPicture(write(bytes), picture), 0);
    EXPECT_EQ(picture.colour.at(1), (RgbPixel{100, 224, 224}));

    // Of bright ones nobody could tell. The only layer can, unless a style changes its colours.
    std::string bright = File({{.right = 8, .bottom = 8}});
    bright.replace(42, 2, Number(0xFFFF, 2));
    // Fills whole planes, counted from the end of the file. A failing ASSERT leaves only the
    // lambda, and the test goes on.
    const auto store = [&](int r, int g, int b) {
        const int values[] = {r, g, b, 250};
        for (int i = 0; i < 4; ++i) std::fill_n(bright.end() - (4 - i) * 64, 64, char(values[i]));
        ASSERT_EQ(ReadPsdPicture(write(bright), picture), 0);
        EXPECT_EQ(picture.alpha.at(1), 250);
    };
    // At alpha 250 the white amounts to 5, and all three values are above that, so either way of
    // storing is possible. They equal the layer's own colours, which shows that there is no white
    // in them.
    store(10, 20, 30);
    EXPECT_EQ(picture.colour.at(1), (RgbPixel{10, 20, 30}));
    // Unlike the layer's colours, so the white is taken off: (255 − 5) × 255 / 250 = 255, and 5 −
    // 5 = 0.
    store(255, 5, 5);  // red over white
    EXPECT_EQ(picture.colour.at(1), (RgbPixel{255, 0, 0}));
    constexpr int grey = 1;
    bright.replace(24, 2, Number(grey, 2));
    store(10, 250, 250);  // the first is the only colour, the next its transparency
    EXPECT_EQ(picture.colour.at(1), (RgbPixel{10, 10, 10}));

    // One file read in two ways: as a brush it gives the flattened picture with its 7, as a
    // document its layer.
    const fs::path file = write(File({{}}, 8, grey));
    const auto brush = Zuv::MakeHandle<RasterImport>(ImportPurpose::Mark);
    ASSERT_TRUE(brush->load(Zuv::TextFromPath(file)));
    EXPECT_TRUE(brush->raster()->greyScale);
    EXPECT_EQ(brush->raster()->colour.at(5), (RgbPixel{7, 7, 7}));
    document_ = std::make_unique<VumoImportDocument>();
    ASSERT_EQ(ReadPsdFile(file, *document_), 0);
    EXPECT_EQ(document_->layers.size(), 1u);
}

TEST_F(Psd, OtherFilesAreRefused) {
    const std::string whole = File({{.name = "A"}, {.name = "B"}});
    std::string otherVersion = whole;
    otherVersion[5] = 2;
    const struct {
        std::string bytes;
        // −7 is RasterImport::UnknownKind, for what doesn't begin as a PSD of version 1. The
        // others are for depths, modes and packings that aren't read.
        int status;
    } cases[] = {{"", -7},
                 {"8BPS", -7},
                 {otherVersion, -7},
                 {File({{}}, 16), -27},
                 {File({{}}, 8, 4), -8},
                 {File({{}}, 8, 3, 2), -8}};
    for (const auto& c : cases) EXPECT_EQ(read(c.bytes), c.status) << c.bytes.size();
    // Wherever a file ends, and whichever byte is wrong, it is read or refused.
    for (std::size_t i = 0; i < whole.size(); ++i) {
        // The flattened picture is the last 258 bytes. Files that end three or more bytes before
        // it lack a part of the layers and must fail; for later ends nothing is demanded.
        if (i < whole.size() - 260) {
            EXPECT_NE(read(whole.substr(0, i)), 0) << i;
        }
        for (const char wrong : {char(0x7F), char(0xFF)}) {
            std::string damaged = whole;
            damaged[i] = wrong;
            // The answer isn't checked, since a wrong byte in a colour still leaves a readable
            // file. What counts is that the reader returns.
            read(damaged);
        }
    }
}

// A small file can claim thousands of them, each as large as the picture.
TEST_F(Psd, LayersWithoutPixelsAreClear) {
    std::vector<Layer> layers(3);
    // The record still claims 4 × 4 pixels. The layer after it shows that the reader doesn't lose
    // its place.
    layers[1].channels = 0;
    ASSERT_EQ(read(File(layers)), 0);
    ASSERT_EQ(document_->layers.size(), 3u);
    EXPECT_EQ(at(1, 1, 1).alpha, 0);
    EXPECT_EQ(at(2, 1, 1).alpha, 255);
}

// Layers packed in a way that isn't known here leave the picture that the file holds beside them.
TEST_F(Psd, WithoutReadableLayersThePictureIsImported) {
    constexpr int zip = 2;
    const auto import = Zuv::MakeHandle<RasterImport>(ImportPurpose::IntoPicture);
    // ReadPsdFile answers −8 to this packing, so load has to go on to the flattened picture and
    // gives a raster instead of a document.
    ASSERT_TRUE(import->load(Zuv::TextFromPath(write(File({{}}, 8, 3, zip)))));
    EXPECT_FALSE(import->importDocument());
    ASSERT_TRUE(import->raster());
    EXPECT_EQ(import->raster()->width, 8);
    EXPECT_EQ(import->raster()->colour.at(5), (RgbPixel{7, 8, 9}));
}

TEST_F(Psd, WhatThisProgramExportsComesBack) {
    document.createNew(BlankParams(300, 200));
    for (const auto& [name, blendType, opacity, visible] :
         {std::tuple{L"Übermalt", 1, 0.6f, true}, std::tuple{L"Unseen", 9, 1.0f, false}}) {
        DocumentLayer layer;
        layer.name = name;
        layer.blendType = blendType;
        layer.opacity = opacity;
        layer.visible = visible;
        document.layers.push_back(layer);
        // layerColourPixel isn't told a layer, so the new one must be current before it is
        // painted.
        document.currentLayer = int(document.layers.size()) - 1;
        TileHandle holder;
        *document.layerColourPixel(250, 150, holder) = {200, 100, 50, 77};
    }
    ExportRequest request;
    request.view = &view;
    request.path = fs::temp_directory_path() / "back.psd";
    request.format = RasterFormat::Psd;
    ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::Export, &request), 0);

    // Into a larger picture, and out again.
    wipe();
    // Layers are placed from the top left corner, so the pixel painted at (250, 150) must be there
    // again.
    const auto import = Zuv::MakeHandle<RasterImport>(ImportPurpose::IntoPicture);
    import->setRequestedSize(300, 200);
    ASSERT_TRUE(import->load(Zuv::TextFromPath(request.path)));
    ASSERT_TRUE(import->importDocument());
    const std::size_t before = document.layers.size();
    // The import owns the document and hands out a bare pointer, so it has to outlive this call.
    ASSERT_EQ(
        DoDocumentOperation(document.paintingState, DocumentOperation::AddDocument, import->importDocument()),
        0);
    // Counted, because a layer that is missing would fail no check inside the loop.
    int found = 0;
    for (const DocumentLayer& layer : document.layers) {
        if (layer.name == L"back - Übermalt") {
            ++found;
            EXPECT_EQ(layer.blendType, 1);
            // Half a step of an opacity stored as a byte: 1 / 510 is just below 0.002.
            EXPECT_NEAR(layer.opacity, 0.6, 0.002);
            TileBitmapAccess<RgbaPixel> pixels(layer.colour);
            EXPECT_EQ(pixels.read(250, 150), (RgbaPixel{200, 100, 50, 77}));
        } else if (layer.name == L"back - Unseen") {
            ++found;
            EXPECT_EQ(layer.blendType, 9);
            EXPECT_FALSE(layer.visible);
        }
    }
    EXPECT_EQ(found, 2);
    // A single undo has to take back both layers.
    ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::Undo), 0);
    EXPECT_EQ(document.layers.size(), before);
}

// A file without a camera fits a panorama, too; a flat depth image doesn't.
TEST_F(Psd, LayersFitPanoramas) {
    document.createNew(BlankParams(600, 100, NewDocumentParams::CubeMap));
    ASSERT_EQ(read(File({{.name = "A"}})), 0);
    EXPECT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::AddDocument, document_.get()),
              0);
    VumoImportDocument flat;
    // Of the same size as the panorama, so it isn't the size that gets it refused.
    flat.createNew(BlankParams(600, 100));
    EXPECT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::AddDocument, &flat), -12);
}
