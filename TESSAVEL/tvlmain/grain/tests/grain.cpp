/*
 * Checks grains by what they leave of a stroke over small pictures. Each test makes a picture,
 * sets a grain made from settings, strokes over everything and compares the alpha of the paint at
 * chosen pixels. A grain is made anew after its settings change, as it keeps what it was made
 * with. The last test leaves painting aside and sends settings through a style and back.
 */
#include "tvlmain/grain/grain.h"

#include "tvlmain/grain/stylegrain.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/testing/coverall.h"

namespace {

using GrainOnPicture = StagesOnPicture;

TEST_F(GrainOnPicture, BrightnessOfThePictureLeavesPaint) {
    makePicture(64, 64, [](int x, int) {
        // The grey of 102 is 0.4 of white, and the paint is expected to have just that alpha. From
        // 60 on the picture is clear.
        const auto grey = std::uint8_t(x < 20 ? 255 : x < 40 ? 102 : 0);
        return RgbaPixel{grey, grey, grey, std::uint8_t(x < 60 ? 255 : 0)};
    });
    GrainSettings settings;
    settings.type = GrainSettings::Rgb;
    SetCurrentGrainTool(MakeGrain(settings));
    cover();
    EXPECT_EQ(painted(5, 5).alpha, 255);
    EXPECT_EQ(painted(30, 5).alpha, 102);
    EXPECT_EQ(painted(50, 5).alpha, 0);

    settings.invert = true;
    // Without a fresh layer the paint of the first stroke would still be there and hide what the
    // inverted grain leaves out.
    useEmptyLayer();
    SetCurrentGrainTool(MakeGrain(settings));
    cover();
    EXPECT_EQ(painted(50, 5).alpha, 255);
    // A clear pixel takes no paint though the grain is inverted: it isn't treated as black.
    EXPECT_EQ(painted(62, 5).alpha, 0);
}

TEST_F(GrainOnPicture, NoiseGoesByTheBias) {
    // Both ends are among them, since there the noise should leave nothing or everything.
    for (float bias : {0.0f, 0.3f, 0.7f, 1.0f}) {
        makePicture(128, 128, [](int, int) { return RgbaPixel{255, 255, 255, 255}; });
        GrainSettings settings;
        settings.scale = 4;
        settings.bias = bias;
        SetCurrentGrainTool(MakeGrain(settings));
        cover();
        double sum = 0;
        for (int y = 0; y < 128; ++y)
            for (int x = 0; x < 128; ++x) sum += painted(x, y).alpha / 255.0;
        // The bias is the mean share of paint that gets through. As noise on 128 by 128 pixels is
        // a small sample, 0.1 to either side is let pass.
        EXPECT_NEAR(sum / (128 * 128), bias, 0.1);
    }
}

// Two columns wide: the left one makes marks, the right one none.
GrainImages stripes() {
    RasterArray image;
    image.width = 2, image.height = 1;
    // As a mask, black gives 255 - 1 / 3, that is 255, and white 255 - 766 / 3, that is 0.
    image.colour = {{0, 0, 0}, {255, 255, 255}};
    return {.raster = MakeTexture(image, TextureKind::TiledMask)};
}

TEST_F(GrainOnPicture, ImagesLieOnThePicture) {
    // Starts from an upright image with 10 pixels for a texel, so that each case states just what
    // it changes.
    const auto set = [](auto change) {
        GrainSettings settings;
        settings.type = GrainSettings::Raster;
        settings.scale = 10;
        change(settings);
        return settings;
    };
    const struct {
        const char* name;
        GrainSettings settings;
        // A letter stands for one texel, '#' where paint was left and '.' where there was little
        // or none.
        std::string across, down;  // along the first row and column, every 10 pixels
    } cases[] = {
        {"repeats", set([](GrainSettings&) {}), "#.#.#.#.", "########"},
        {"inverted", set([](GrainSettings& s) { s.invert = true; }), ".#.#.#.#", "........"},
        {"turned", set([](GrainSettings& s) { s.angle = Zuv::Angle::fromDegrees(90); }), "########",
         "#.#.#.#."},
        {"moved", set([](GrainSettings& s) { s.hookX = 1; }), ".#.#.#.#", "........"},
        {"from the stroke", set([](GrainSettings& s) { s.hookFloat = true; }), ".#.#.#.#", "........"},
        {"spans the picture", set([](GrainSettings& s) { s.mode = 1, s.scale = 1; }), "####....", "########"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        makePicture(80, 80, [](int, int) { return RgbaPixel{255, 255, 255, 255}; });
        SetCurrentGrainTool(MakeGrain(c.settings, stripes()));
        // The stroke begins one texel to the right. That shifts the pattern in the case whose hook
        // floats and leaves the others as they are.
        paint(Zuv::MakeHandle<CoverAll>(), {{10, 0}});
        std::string across, down;
        // Takes the middle of each texel, 5, 15 and so on up to 75, where smoothing between
        // neighbours matters least.
        for (int i = 5; i < 80; i += 10) {
            across += painted(i, 5).alpha > 127 ? '#' : '.';
            down += painted(5, i).alpha > 127 ? '#' : '.';
        }
        EXPECT_EQ(across, c.across);
        EXPECT_EQ(down, c.down);
    }
}

// There, too, the picture hangs where the stroke begins.
TEST_F(GrainOnPicture, ImagesBeginWithTheStrokeInPanoramas) {
    constexpr int side = 90;
    GrainSettings settings;
    settings.type = GrainSettings::Raster;
    settings.scale = 10;
    settings.hookFloat = true;
    // Without repeats, a mark to the left of the stroke's beginning would show that the image
    // hangs in the wrong place.
    settings.repeatX = settings.repeatY = false;
    // One grain serves all four documents, so this also sees to it that beginStroke leaves nothing
    // over from the stroke before.
    const auto grain = MakeGrain(settings, stripes());
    for (const int face : {0, 1, 2, 3}) {
        makePicture(
            6 * side, side,
            [](int, int) {
                return RgbaPixel{255, 255, 255, 255};
            },
            NewDocumentParams::CubeMap);
        SetCurrentGrainTool(grain);
        const int x = face * side + side / 2, y = side / 2;
        paint(Zuv::MakeHandle<CoverAll>(), {{x, y}});
        // The texels are about 10 pixels wide from the stroke's beginning on: 3 to the right lies
        // in the dark column, 3 to the left before the image, 13 to the right in the white column.
        EXPECT_GT(painted(x + 3, y + 3).alpha, 127) << face;
        EXPECT_LT(painted(x - 3, y + 3).alpha, 127) << face;
        EXPECT_LT(painted(x + 13, y + 3).alpha, 127) << face;
    }
}

TEST_F(GrainOnPicture, PanoramasLieAroundTheScene) {
    constexpr int Side = 32;
    RasterArray strip;  // dark ahead, below and to the right
    // Six square faces side by side, the same layout as the document made below, so that faces can
    // be compared by number.
    strip.width = 6 * Side, strip.height = Side;
    for (int y = 0; y < Side; ++y)
        for (int face = 0; face < 6; ++face)
            strip.colour.insert(strip.colour.end(), Side,
                                face == 0 || face == 1 || face == 5 ? RgbPixel{} : RgbPixel{255, 255, 255});
    GrainSettings settings;
    settings.type = GrainSettings::Cube;
    makePicture(
        6 * Side, Side,
        [](int, int) {
            return RgbaPixel{255, 255, 255, 255};
        },
        NewDocumentParams::CubeMap);
    SetCurrentGrainTool(MakeGrain(settings, {.cube = MakeGrainCube(strip)}));
    cover();
    std::string faces;
    for (int face = 0; face < 6; ++face)
        faces += painted(face * Side + Side / 2, Side / 2).alpha > 127 ? '#' : '.';
    // Dark faces come out painted under their own numbers, 0, 1 and 5, although the grain swaps y
    // and z on its way to the texture.
    EXPECT_EQ(faces, "##...#");
}

class OneLibrary final : public StyleBrowser {
public:
    // Hands out a plain pointer; the handle below keeps the library alive as long as the browser.
    std::vector<StyleLib*> openLibraries() override { return {library.get()}; }
    Zuv::Handle<StyleLib> library = Zuv::MakeHandle<StyleLib>(L"Papers");
};

TEST_F(GrainOnPicture, StylesTakeTurns) {
    OneLibrary browser;
    browser.install();
    StyleCat* const category = browser.library->addCategory(nullptr, L"Rough");
    // Each leaves another share of a white picture. The last has a grain of styles itself.
    const struct {
        const wchar_t* name;
        float bias;
        int type;
    } styles[] = {{L"C", 0.75f, GrainSettings::Rgb},
                  {L"A", 0.25f, GrainSettings::Rgb},
                  {L"B", 0.5f, GrainSettings::Rgb},
                  {L"D", 0, GrainSettings::Style}};
    for (const auto& s : styles) {
        TsvStyle* const style = category->addStyle(s.name);
        SettingsStore store(style);
        // A style whose grainMode is 0 is passed over when grains are gathered, so each one gets a
        // tool state first.
        store.putString(L"Toolbox", L"ToolState", L"2001,0,1,0,1,0");
        style->forgetToolState();
        GrainSettings settings;
        settings.type = s.type, settings.bias = s.bias;
        SaveGrainSettings(store, settings);
    }
    // The channels add up to 383 of 765, as near to one half as whole numbers come. There the
    // share of paint equals the bias.
    makePicture(16, 16, [](int, int) { return RgbaPixel{128, 128, 127, 255}; });
    RestartStyleGrainTurn();
    const auto grain = Zuv::MakeHandle<StyleGrain>(L"Papers", L"Rough");
    // The styles were added as C, A, B but take turns by name, so the shares go 0.25, 0.5, 0.75
    // and then from the start again. D is left out, or there would be a fourth share.
    for (const double share : {0.25, 0.5, 0.75, 0.25}) {
        useEmptyLayer();
        SetCurrentGrainTool(grain);
        cover();
        EXPECT_NEAR(painted(8, 8).alpha / 255.0, share, 0.01);
    }
    // Neither a missing category nor a missing library is an error; both give a grain without
    // styles.
    EXPECT_TRUE(Zuv::MakeHandle<StyleGrain>(L"Papers", L"Smooth")->isEmpty());
    EXPECT_TRUE(Zuv::MakeHandle<StyleGrain>(L"Clouds", L"")->isEmpty());
}

TEST(GrainSettings, StylesHoldWhatTheirTypeNeeds) {
    const auto library = Zuv::MakeHandle<StyleLib>(L"Papers");
    TsvStyle* const style = library->addCategory(nullptr, L"All")->addStyle(L"One");
    const SettingsStore store(style);
    GrainSettings saved;
    saved.type = GrainSettings::Raster;
    saved.filename = L"/tmp/paper.png";
    saved.scale = 3;
    saved.repeatX = false;
    // Belongs to noise, not to an image, so it should neither be stored nor come back: the loaded
    // value is 1, not 7.
    saved.fractality = 7;
    SaveGrainSettings(store, saved);
    GrainSettings loaded;
    LoadGrainSettings(store, loaded);
    EXPECT_EQ(loaded.type, GrainSettings::Raster);
    EXPECT_EQ(loaded.filename, saved.filename);
    EXPECT_EQ(loaded.scale, 3);
    EXPECT_FALSE(loaded.repeatX);
    EXPECT_EQ(loaded.fractality, 1);
    EXPECT_FALSE(style->hasKey(L"Grain\\Fractality"));

    // Values out of range, put into the store past SaveGrainSettings, must not get through when
    // loaded: the type stays an image, and the scale comes out above zero.
    store.putInt(L"Grain", L"Type", 7);
    store.putDouble(L"Grain", L"Scale", -5);
    LoadGrainSettings(store, loaded);
    EXPECT_EQ(loaded.type, GrainSettings::Raster);
    EXPECT_GT(loaded.scale, 0);
}

}  // namespace
