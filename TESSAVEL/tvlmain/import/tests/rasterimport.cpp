/*
 * Loads samples, files made on the spot and damaged ones through RasterImport, and checks whether
 * a raster, a document or a model comes out and how often the user is told something. Alerts plays
 * the user: it collects the messages and gives a set answer. Depth images and panoramas are
 * compared with the composite colours of a document, at chosen pixels or on average. Files that
 * the tests write go to the temporary folder, so the samples stay as they are.
 */
#include "tvlmain/import/rasterimport.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/safefile.h"
#include "platform/tiffstream.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/program.h"
#include "tvlmain/rastexpo/exportrows.h"
#include "tvlmain/rastexpo/panoramamovie.h"
#include "tvlmain/styles/pictureupdate.h"
#include "tvlmain/testing/testdocument.h"
#include "zuvcore/pathtext.h"
#include "zuvtarve/smoothmodel.h"

using Platform::operator""_code;

namespace {

namespace fs = std::filesystem;

// Installs itself when it is made, so it must exist before the load whose messages are counted.
// The loops make a new one for each case, which starts with an empty list.
struct Alerts final : UserDialogue {
    Alerts() { install(); }
    bool alertText(const std::wstring& message, const std::wstring&, AlertKind) override {
        texts.push_back(message);
        return agrees;
    }
    std::vector<std::wstring> texts;
    // The user's answer to every message; a test changes it to refuse.
    bool agrees = true;
};

// Pages of a light grey pixel that covers half.
void writeGreyTiff(const fs::path& path, int bits, std::initializer_list<int> pages) {
    Platform::SafeFile file(path);
    {
        // The block closes the TIFF before the file is committed, as closing can still write to
        // it.
        const Platform::Tiff tiff = Platform::openTiff(file, "w");
        for (const int type : pages) {
            // Unassociated means that the grey isn't multiplied by alpha: 200 has to come back as
            // 200, not as 200 × 128 / 255 = 100.
            const std::uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
            TIFFSetField(tiff.get(), TIFFTAG_SUBFILETYPE, type);
            TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, 1);
            TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, 1);
            TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, bits);
            TIFFSetField(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, 2);
            TIFFSetField(tiff.get(), TIFFTAG_EXTRASAMPLES, 1, &alpha);
            TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
            std::uint8_t eight[] = {200, 128};
            // 257 widens a byte exactly, as 255 × 257 = 65535; so 200 becomes 51400.
            std::uint16_t sixteen[] = {200 * 257, 128 * 257};
            // One row is the whole page. The cast gives both branches a common type.
            TIFFWriteScanline(tiff.get(), bits == 8 ? static_cast<void*>(eight) : sixteen, 0);
            // Ends the page. Fields set afterwards belong to the next one, so the loop sets them
            // all anew.
            TIFFWriteDirectory(tiff.get());
        }
    }
    // A failure here leaves only this function; the test that called it goes on.
    ASSERT_EQ(file.commit(), Platform::NoError);
}

const fs::path samples = fs::path(TEST_DATA) / "../../../../samples";

}  // namespace

TEST(RasterImport, EachPurposeTakesItsFiles) {
    using enum ImportPurpose;
    const struct {
        const char* file;
        ImportPurpose purpose;
        // The cases reach these through the array that they are just initialising. That works
        // because enumerators are constants: no element is read.
        enum { Nothing, Picture, Layers, Model } gives;
    } cases[] = {
        {"room.vmx", IntoPicture, cases->Layers}, {"room.vmp", IntoPanorama, cases->Layers},
        {"room.3ds", Cutout, cases->Model},       {"room.thf", Cutout, cases->Model},
        {"room.3ds", Texture, cases->Nothing},    {"makeroom.cpp", Mark, cases->Nothing},
        {"makeroom.cpp", Cutout, cases->Nothing}, {"screenshots/tessavel.png", Texture, cases->Picture},
    };
    UseTestTexts();
    for (const auto& c : cases) {
        Alerts alerts;
        const auto import = Zuv::MakeHandle<RasterImport>(c.purpose);
        EXPECT_EQ(import->load(Zuv::TextFromPath(samples / c.file)), c.gives != c.Nothing) << c.file;
        // Of the rows that give nothing, only the one for Cutout has its status checked.
        if (c.gives == c.Nothing && c.purpose == Cutout) {
            EXPECT_EQ(import->status(), RasterImport::UnknownKind);
        }
        EXPECT_EQ(bool(import->raster()), c.gives == c.Picture) << c.file;
        EXPECT_EQ(import->importDocument() != nullptr, c.gives == c.Layers) << c.file;
        EXPECT_EQ(bool(import->model()), c.gives == c.Model) << c.file;
        EXPECT_EQ(alerts.texts.size(), c.gives == c.Nothing ? 1u : 0u) << c.file;
        // The answer given without loading must agree with what load has just done.
        EXPECT_EQ(CanImport(samples / c.file, c.purpose), c.gives != c.Nothing) << c.file;
    }
}

TEST(RasterImport, GreyTiffPicturesKeepTheirTransparencyAndWhoImportsThemHearsOfMorePages) {
    using enum ImportPurpose;
    const struct {
        int bits;
        // The subfile type of each page, 0 being an ordinary one. The lists last as long as cases,
        // since they are written in its initialiser.
        std::initializer_list<int> pages;
        ImportPurpose purpose;
        // Reduced images and masks don't count as pages, so the third case has only one; in the
        // second, FILETYPE_PAGE adds another. For a texture, further pages aren't mentioned.
        bool tells;
    } cases[] = {{8, {0, 0}, IntoPicture, true},
                 {16, {0, FILETYPE_REDUCEDIMAGE, FILETYPE_MASK, FILETYPE_PAGE}, IntoPanorama, true},
                 {16, {0, FILETYPE_REDUCEDIMAGE, FILETYPE_MASK}, IntoPicture, false},
                 {8, {0, 0}, Texture, false}};
    const fs::path file = fs::temp_directory_path() / "grey.tif";
    for (const auto& c : cases) {
        writeGreyTiff(file, c.bits, c.pages);
        Alerts alerts;
        const auto import = Zuv::MakeHandle<RasterImport>(c.purpose);
        ASSERT_TRUE(import->load(Zuv::TextFromPath(file)));
        // One step off is allowed for bringing 16 bits down to 8.
        EXPECT_NEAR(import->raster()->colour.at(0).green, 200, 1);
        EXPECT_EQ(import->raster()->alpha.at(0), 128);
        // The message is only a hint here: the load before it has succeeded.
        EXPECT_EQ(alerts.texts.size(), c.tells ? 1u : 0u);
    }
}

TEST(RasterImport, FailuresAreNamedOnce) {
    UseTestTexts();
    const fs::path folder = fs::temp_directory_path() / "broken";
    fs::create_directories(folder);
    // Six names, two contents and two purposes make 24 loads, each of which must fail with exactly
    // one message.
    for (const char* name : {"a.png", "a.psd", "a.vmx", "a.3ds", "a.fbx", "a.mov"})
        for (const std::string contents : {"", "damaged"}) {
            // The temporary stream closes with this statement, so load finds the file complete.
            std::ofstream(folder / name, std::ios::binary) << contents;
            for (const ImportPurpose purpose : {ImportPurpose::IntoPanorama, ImportPurpose::Cutout}) {
                Alerts alerts;
                const auto import = Zuv::MakeHandle<RasterImport>(purpose);
                EXPECT_FALSE(import->load(Zuv::TextFromPath(folder / name))) << name;
                ASSERT_EQ(alerts.texts.size(), 1u) << name;
                EXPECT_NE(alerts.texts[0].find(L"a."), std::wstring::npos) << name;
            }
        }
    // Serves both loads below. The first reports its failure and the second was told not to, so
    // one message is left at the end.
    Alerts alerts;
    const auto missing = Zuv::MakeHandle<RasterImport>(ImportPurpose::Texture);
    EXPECT_FALSE(missing->load(Zuv::TextFromPath(folder / "none.png")));
    EXPECT_EQ(missing->status(), RasterImport::NotThere);
    const auto quiet = Zuv::MakeHandle<RasterImport>(ImportPurpose::Texture, false);
    EXPECT_FALSE(quiet->load(Zuv::TextFromPath(folder / "none.png")));
    EXPECT_EQ(alerts.texts.size(), 1u);
}

TEST(RasterImport, AMissingFileCanEndTheUpdateOfStylePictures) {
    UseTestTexts();
    Alerts alerts;
    // Globals that outlast the test, which is why both are reset at its end.
    RenderingStyleThumbnail = true;
    // Agreeing comes first, while ThumbnailUpdateStopped is still false. Nothing in the loop
    // clears it, so in the other order it could be left over from the refusal.
    for (const bool agrees : {true, false}) {
        alerts.agrees = agrees;
        Zuv::MakeHandle<RasterImport>(ImportPurpose::Texture)->load(L"/none.png");
        EXPECT_EQ(ThumbnailUpdateStopped, !agrees);
    }
    RenderingStyleThumbnail = ThumbnailUpdateStopped = false;
}

// A depth image comes in the size asked for, with its picture in the middle.
TEST(RasterImport, DepthImagesTakeTheSizeAskedFor) {
    const auto import = Zuv::MakeHandle<RasterImport>(ImportPurpose::IntoPicture);
    import->setRequestedSize(1000, 500);
    ASSERT_TRUE(import->load(Zuv::TextFromPath(samples / "room.vmx")));
    VumoDocument& document = *import->importDocument();
    EXPECT_EQ(document.width(), 1000);
    EXPECT_EQ(document.height(), 500);
    // Without a requested size the document keeps that of the file, and serves for comparison.
    const auto own = Zuv::MakeHandle<RasterImport>(ImportPurpose::IntoPicture);
    ASSERT_TRUE(own->load(Zuv::TextFromPath(samples / "room.vmx")));
    // The file's picture is 900 × 600, so its middle at (450, 300) comes to (500, 250): it gains
    // 50 columns on either side and loses 50 rows above and below.
    EXPECT_EQ(document.compositeColourAt(500, 250), own->importDocument()->compositeColourAt(450, 300));
}

// Placed into another picture, a picture shows what is painted in its layers.
TEST(RasterImport, ImagesOfDepthImagesShowTheirLayers) {
    UseTestTexts();
    for (const char* name : {"room.vmx", "room.vmp"}) {
        TestDocument room;
        ASSERT_EQ(DoDocumentOperation(room.paintingState, DocumentOperation::Read, samples / name), 0);
        TileHandle holder;
        // An opaque pixel beside a hole, so that both colour and transparency have to come from
        // the layer.
        constexpr RgbaPixel paint{255, 0, 255, 255}, clear{};
        *room.layerColourPixel(200, 100, holder) = paint;
        *room.layerColourPixel(201, 100, holder) = clear;
        const fs::path file = fs::temp_directory_path() / name;
        ASSERT_EQ(DoDocumentOperation(room.paintingState, DocumentOperation::SaveAs, file), 0);

        // For a cutout the depth image comes as a flat raster; IntoPicture would give its
        // document.
        const auto import = Zuv::MakeHandle<RasterImport>(ImportPurpose::Cutout);
        ASSERT_TRUE(import->load(Zuv::TextFromPath(file)));
        const RasterArray& image = *import->raster();
        ASSERT_EQ(image.width, room.width());
        ASSERT_EQ(image.height, room.height());
        EXPECT_EQ(image.xResolution, room.xResolution);
        // alpha can be empty, as it is for the movie in the next test, so its size is checked
        // before it is indexed.
        ASSERT_EQ(image.alpha.size(), image.colour.size());
        // The painted pixel, the hole, and a neighbour on either side.
        for (const int x : {199, 200, 201, 202}) {
            const std::size_t at = std::size_t(100) * image.width + x;
            const RgbaPixel seen = room.compositeColourAt(x, 100);
            EXPECT_EQ(image.alpha[at], seen.alpha) << name << x;
            EXPECT_EQ(image.colour[at], (RgbPixel{seen.red, seen.green, seen.blue})) << name << x;
        }
        // Compared with a fixed value, because the loop would also pass if the room itself showed
        // no hole.
        EXPECT_EQ(image.alpha[std::size_t(100) * image.width + 201], 0);
    }
}

// What was made of a panorama shows the same again, in whatever size.
TEST(RasterImport, MoviesAndStripsTakeTheSizeOfThePanorama) {
    UseTestTexts();
    TestDocument room;
    ASSERT_EQ(DoDocumentOperation(room.paintingState, DocumentOperation::Read, samples / "room.vmp"), 0);
    const fs::path movie = fs::temp_directory_path() / "room.mov";
    ExportRows rows(room, 1, false, nullptr);
    ASSERT_EQ(WriteCubicQtvr(movie, Platform::ImageExporter("JPEG"_code, movie), rows, room, {}, true), 0);

    // Its lower half lets the ground shine through.
    const fs::path picture = fs::temp_directory_path() / "room.png";
    std::vector<std::uint8_t> pixels;
    // Six faces of 320 × 320 side by side, row by row. Alpha is 255 down to row 159 and 100 from
    // there on.
    for (int y = 0; y < 320; ++y)
        for (int x = 0; x < 6 * 320; ++x) {
            const RgbaPixel pixel = room.compositeColourAt(x, y);
            pixels.insert(pixels.end(),
                          {pixel.red, pixel.green, pixel.blue, std::uint8_t(y < 160 ? 255 : 100)});
        }
    ASSERT_EQ(Platform::ImageExporter("PNGf"_code, picture)
                  .write(Platform::Image::owning(std::move(pixels), {6 * 320, 320})),
              0);

    // x * 319 / 160 takes 0 to 160 onto 0 to 319 in steps of nearly two, so both ends of a face
    // meet exactly.
    constexpr int size = 161;  // every other pixel has its like, nearly
    for (const fs::path& file : {movie, picture}) {
        const auto import = Zuv::MakeHandle<RasterImport>(ImportPurpose::IntoPanorama);
        import->setRequestedSize(6 * size, size);
        ASSERT_TRUE(import->load(Zuv::TextFromPath(file)));
        const RasterArray& strip = *import->raster();
        ASSERT_EQ(strip.width, 6 * size);
        ASSERT_EQ(strip.height, size);
        // Averaged over the green of all pixels, since scaling and JPEG change single ones. Each
        // face is mapped by itself, so no position runs over into the next.
        double difference = 0;
        for (int face = 0; face < 6; ++face)
            for (int y = 0; y < size; ++y)
                for (int x = 0; x < size; ++x)
                    difference +=
                        std::abs(strip.colour[std::size_t(y) * strip.width + face * size + x].green -
                                 room.compositeColourAt(face * 320 + x * 319 / 160, y * 319 / 160).green);
        EXPECT_LT(difference / (6 * size * size), 5) << file;
        if (file == picture) {
            // Row 20 comes from row 20 × 319 / 160 = 39, in the opaque half, and row 140 from 279,
            // in the other. Both are far from the border at 160, where scaling may mix the two.
            EXPECT_EQ(strip.alpha.at(std::size_t(strip.width) * 20 + 20), 255);
            EXPECT_EQ(strip.alpha.at(std::size_t(strip.width) * 140 + 20), 100);
        } else {
            // JPEG stores no transparency, so the movie's raster has no alpha at all.
            EXPECT_TRUE(strip.alpha.empty());
        }
    }
}
