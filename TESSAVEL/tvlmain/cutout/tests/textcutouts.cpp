/*
 * Checks how cutout settings, the pictures or models built from them and the styles that store
 * them stay in step. Most tests fill a CutoutSettings, let RebuildText or a setter work on it
 * together with a CutoutSource, and then measure the result by ratios, so that the units of a
 * model do not matter. A source holds a picture for flat text and a model for thick text, and
 * converts to false when there is neither. The style tests save settings, overwrite single keys to
 * imitate older or strange data, and load them again; the overwriting has to come between the save
 * and the load.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/cutoutpreview.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/textsource.h"
#include "tvlmain/styles/stylelib.h"
#include "zuvtarve/directxmodel.h"

namespace {

using Settings = CutoutSettings;

// Every pixel is fully covered, so the outline of the picture is its whole rectangle. The width is
// widened before the multiplication, which is then done in size_t.
CutoutSource picture(int width, int height) {
    return {MakeTextPicture(width, height, std::vector<std::uint8_t>(std::size_t(width) * height, 255)), {}};
}

CutoutSettings textOf(const wchar_t* text) {
    CutoutSettings settings;
    settings.text = text;
    settings.white = true;
    return settings;
}

// Both fields are set together because the kind of source must agree with the thickness: zero
// means a flat picture, anything else a model.
void makeThick(CutoutSettings& settings, double thickness) {
    settings.thickness = thickness;
    settings.sourceInfo.is3D = thickness != 0;
}

TEST(CutoutHook, IsTheSamePlaceOfAMirroredPicture) {
    // The covered part is off centre in both directions, columns 10 to 29 and rows 10 to 19, so a
    // hook that ignored the mirroring would land in a visibly different place.
    std::vector<std::uint8_t> covered(100 * 50);
    for (int y = 10; y < 20; ++y)
        for (int x = 10; x < 30; ++x) covered[std::size_t(y) * 100 + x] = 255;
    const CutoutSource source{Zuv::MakeHandle<RasterTexture>(Zuv::MakeHandle<MipMap>(
                                  std::vector<RgbPixel>(), covered, false, 100, 50, false)),
                              {}};
    // Mirroring 100 by 50 pixels moves the covered box from x 10..30 to 70..90 and from y 10..20
    // to 30..40. TopLeft is thus the corner as seen after mirroring: 100 - 30 = 70, not the
    // mirrored old corner at 90. Bottom takes the middle of 70 and 90, which is 80.
    const struct {
        bool x, y;
        HookType type;
        Zuv::Point<3> expected;
    } cases[] = {{false, false, HookType::TopLeft, {10, 10, 0}},
                 {true, false, HookType::TopLeft, {70, 10, 0}},
                 {false, true, HookType::TopLeft, {10, 30, 0}},
                 {true, true, HookType::BottomRight, {90, 40, 0}},
                 {true, false, HookType::Bottom, {80, 20, 0}}};
    for (const auto& c : cases) {
        CutoutSettings settings;
        settings.reflectX = c.x;
        settings.reflectY = c.y;
        SetHookType(settings, source, false, int(c.type));
        EXPECT_EQ(settings.hookPoint, c.expected) << int(c.type) << c.x << c.y;
        // The way back: the type must be recognised from the point alone under the same mirroring.
        EXPECT_EQ(MatchHookType(settings, source, false), int(c.type));
    }
}

TEST(CutoutHook, AnotherMeasureKeepsTheSize) {
    CutoutSettings settings;
    settings.measure = Settings::Width;
    settings.size = 1000;
    const CutoutSource source = picture(100, 50);
    // The picture is twice as wide as high, so a width of 1000 is the same size as a height of
    // 1000 * 50 / 100 = 500.
    SetCutoutMeasure(settings, source, Settings::Height);
    EXPECT_EQ(settings.size, 500);
    for (const int measure : {int(Settings::Depth), int(Settings::ModelUnit), int(Settings::OwnSize)}) {
        SetCutoutMeasure(settings, source, measure);
        EXPECT_EQ(settings.measure, Settings::Height) << "a picture has no other";
    }
    // The source that had its own size gives way to a picture, so the measure has to become one
    // that a picture knows, and the height of 700 that was carried over replaces the 500.
    settings.measure = Settings::OwnSize;
    CarryCutoutSizeOver(settings, source, {.value = 700, .kind = CutoutSourceInfo::HasHeight}, {});
    EXPECT_EQ(settings.measure, Settings::Height);
    EXPECT_EQ(settings.size, 700);
}

TEST(TextCutout, KeepsItsHookWhenItGetsThick) {
    CutoutSettings settings = textOf(L"Text");
    CutoutSource source;
    RebuildText(settings, source);
    ASSERT_TRUE(source.image);
    EXPECT_EQ(settings.hookType, int(HookType::Bottom));
    settings.hookPoint = {source.image->width() * 0.25, source.image->height() * 0.75, 0};
    // The first rebuild left the type at Bottom, which would no longer describe a point placed by
    // hand, so the type is reset along with it.
    settings.hookType = 0;

    makeThick(settings, 20);
    settings.measure = Settings::Width;
    RebuildText(settings, source);
    // Model and picture replace each other; a source that kept both would leave it open which one
    // is meant.
    ASSERT_TRUE(source.model && !source.image);
    const Zuv::Extent<3> box = source.modelBox();
    const Zuv::Vector<3> size = box.max - box.min;
    EXPECT_NEAR((settings.hookPoint.x - box.min.x) / size.x, 0.25, 1e-6);
    // Rows of a picture count downwards while z of a model counts upwards, so 0.75 from the top
    // becomes 1 - 0.75 = 0.25 from the bottom.
    EXPECT_NEAR((settings.hookPoint.z - box.min.z) / size.z, 0.25, 1e-6);

    settings.text.clear();
    RebuildText(settings, source);
    EXPECT_FALSE(source);
    EXPECT_EQ(settings.hookPoint, Zuv::Point<3>());
}

TEST(TextCutout, IsAsThickAsItIsToBe) {
    for (const int measure : {int(Settings::Width), int(Settings::Height)}) {
        CutoutSettings settings = textOf(L"SALE");
        makeThick(settings, 100);
        settings.measure = measure;
        settings.size = 500;
        CutoutSource source;
        RebuildText(settings, source);
        // Depth runs along y. Only its ratio to the measured side is compared: 100 / 500 = 0.2 of
        // the width or of the height, whatever units the model is built in.
        const Zuv::Vector<3> size = source.modelBox().max - source.modelBox().min;
        EXPECT_NEAR(size.y / (measure == Settings::Width ? size.x : size.z), 100.0 / 500, 0.002) << measure;
    }
}

// Black ink on white, white on any other ground.
TEST(TextCutout, ItsSmallPicturesAreLegible) {
    const CutoutSource source = picture(64, 64);
    CutoutSettings settings;
    constexpr int side = 33;
    const struct {
        RgbPixel ground;
        int ink;
    } cases[] = {{{255, 255, 255}, 0}, {{0, 0, 0}, 255}, {{40, 60, 90}, 255}};
    for (const auto& [ground, ink] : cases) {
        const auto pixels = DrawCutoutPreview(source, settings, side, side, ground);
        // An odd side has a true middle pixel: 33 * 33 / 2 = 544, which is row 16, column 16. The
        // first pixel, in the corner, must still show the ground, so the preview keeps a margin.
        EXPECT_NEAR(pixels[side * side / 2].red, ink, 10);
        EXPECT_EQ(pixels[0], ground);
    }
    settings.useThumbBg = true;
    settings.thumbBgColour = {0, 0, 0};
    ThumbInfo info;
    info.width = info.height = side;
    const auto mark = Cutout::createFor(source, settings, true)->makeMark(info);
    // The pointer only borrows from mark, which has to outlive it.
    const auto* inList = dynamic_cast<const VectorThumb<std::uint16_t>*>(mark.get());
    ASSERT_TRUE(inList);
    EXPECT_EQ(std::ranges::count(inList->pixels, 0xFFFF), side * side) << "up to its edges";
}

// Parts of a letter may overlap: a c and its cedilla.
TEST(TextCutout, ThickLettersCoverAsMuchAsFlatOnes) {
    // Gives the area of the front faces of a thick letter per unit of ink in the flat one. Where
    // parts overlap, faces made for each part separately would count the shared area twice and
    // raise the result.
    const auto areas = [](const wchar_t* letter) {
        CutoutSettings settings = textOf(letter);
        settings.font.pointHeight = 300;
        CutoutSource flat, thick;
        RebuildText(settings, flat);
        double ink = 0;
        int rows = 0;
        for (int y = 0; y < flat.image->height(); ++y) {
            const double above = ink;
            for (int x = 0; x < flat.image->width(); ++x) {
                TextureSample sample;
                // Samples are taken at pixel centres, hence the added halves. Partly covered
                // pixels at the edges count by their alpha.
                flat.image->sample(sample.colour, sample.alpha, x + 0.5, y + 0.5, 1);
                ink += sample.alpha;
            }
            // Counts the rows that hold ink, which is the height of the letter itself without the
            // empty space of its line. It becomes the size of the thick text below.
            rows += ink > above;
        }
        makeThick(settings, 20);
        settings.measure = Settings::Height;
        settings.size = rows;
        RebuildText(settings, thick);
        double front = 0;  // of the triangles that face the reader
        const auto mesh = thick.model->DxModel();
        for (const auto& [material, corners] : mesh->triangles)
            for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
                const auto &a = corners[i], &b = corners[i + 1], &c = corners[i + 2];
                // The front looks towards negative y. Sides and back are skipped, since they have
                // no counterpart in the flat ink.
                if (a.ny > -0.9 || b.ny > -0.9 || c.ny > -0.9) continue;
                // Half the cross product in the x-z plane; the absolute value makes the winding of
                // the corners irrelevant.
                front += std::abs((b.x - a.x) * (c.z - a.z) - (c.x - a.x) * (b.z - a.z)) / 2;
            }
        return front / ink;
    };
    // A letter without overlapping parts sets the standard. Dividing by it cancels the constant
    // scale between pixels and model units.
    const double usual = areas(L"o");
    for (const wchar_t* letter : {L"\u00e7", L"\u015f", L"\u0119", L"\u0104", L"8"})
        EXPECT_NEAR(areas(letter) / usual, 1, 0.03) << int(*letter);
}

// With fewer pixels, if need be. Their place and size in the picture are those of any text.
TEST(TextCutout, ParagraphsBecomePictures) {
    const auto pictureOf = [](const std::wstring& text, int height) {
        CutoutSettings settings = textOf(text.c_str());
        settings.font.pointHeight = height;
        // Starting with a picture already in place shows that a text without a result also clears
        // the old one.
        CutoutSource source = picture(8, 8);  // of the text before
        RebuildText(settings, source);
        return source.image;
    };
    const auto shape = [](const Zuv::Handle<RasterTexture>& image) {
        return double(image->width()) / image->height();
    };
    for (const int height : {72, 300}) {
        const auto word = pictureOf(std::wstring(10, L'W'), height);
        const auto line = pictureOf(std::wstring(500, L'W'), height);
        ASSERT_TRUE(word && line) << height;
        EXPECT_LT(line->width(), 31000) << height;
        // Fifty times the letters must give fifty times the aspect ratio, 500 / 10. Resolution
        // cancels out of a ratio, so a line drawn with fewer pixels still passes, but a cut or
        // squeezed one does not.
        EXPECT_NEAR(shape(line) / shape(word) / 50, 1, 0.05) << height;
    }
    for (const std::wstring& nothingToRead : {std::wstring(L" \n\t"), std::wstring(10000, L'W')})
        EXPECT_FALSE(pictureOf(nothingToRead, 72));
}

TEST(TextCutout, TooLongForAModelGivesNone) {
    CutoutSettings settings = textOf(L"Text");
    makeThick(settings, 20);
    CutoutSource source;
    settings.text = std::wstring(20000, L'W');
    RebuildText(settings, source);
    // Failure shows as an empty source, with neither a partial model nor a picture instead.
    EXPECT_FALSE(source);
}

class CutoutStyles : public testing::Test {
protected:
    // Members are built in the order of their declaration, and each needs the one before. The
    // store gets a plain pointer to the style, so it must stay declared after it. Each test gets a
    // new fixture and therefore a new library.
    const Zuv::Handle<StyleLib> library = Zuv::MakeHandle<StyleLib>(L"*test");
    const Zuv::Handle<TsvStyle> style = library->addCategory(nullptr, L"c")->addStyle(L"s");
    const SettingsStore store{style.get()};
};

TEST_F(CutoutStyles, HoldTheSettingsOfTheirKindAlone) {
    CutoutSettings settings = textOf(L"Zeile 1\nZeile 2");
    settings.font = {.face = L"DejaVu Serif", .pointHeight = 30, .italic = true};
    settings.size = 450;
    // This text is flat, so the depth scale and the twist set here must not come back from the
    // style.
    settings.dScale = 3;
    settings.twist = Zuv::Angle::fromDegrees(40);
    settings.cutoutStyle = Settings::Blur;
    settings.blurDistance = 5;
    SaveCutoutSettings(store, settings, true);
    EXPECT_TRUE(HoldsTextCutout(store));
    EXPECT_EQ(store.getPath(L"Cutout", L"Filename", L"none"), L"none");
    EXPECT_EQ(store.getString(L"Cutout", L"TextName", L"none"), L"none");

    // Loading into fresh settings means that a match can only come from the store or from
    // defaults.
    CutoutSettings loaded;
    LoadCutoutSettings(store, loaded, true);
    EXPECT_EQ(loaded.text, settings.text);
    EXPECT_EQ(loaded.font.face, settings.font.face);
    EXPECT_EQ(loaded.font.pointHeight, 30);
    EXPECT_TRUE(loaded.font.italic);
    EXPECT_EQ(loaded.size, 450);
    EXPECT_EQ(loaded.blurDistance, 5);
    EXPECT_EQ(loaded.dScale, 1) << "what only thick texts have";
    EXPECT_EQ(loaded.twist.degrees(), 0);
}

// Lines are higher than their letters, to whose height such a text then grew, thickness and all.
TEST_F(CutoutStyles, TextsThatWereMeasuredByTheirLinesStayAsTheyLook) {
    CutoutSettings text = textOf(L"SALE");
    makeThick(text, 100);
    text.measure = Settings::Height;
    text.hookPoint = {8, 2, 4};
    SaveCutoutSettings(store, text, true);
    LoadCutoutSettings(store, text, true);
    EXPECT_EQ(text.thickness, 100);
    // Marks the thickness as one of the older kind. It is put after the save, so that nothing the
    // save writes under this key can undo it.
    store.putInt(L"Cutout", L"TextThicknessIsReal", 0);
    LoadCutoutSettings(store, text, true);
    EXPECT_NEAR(text.thickness, 160, 15);
    // The hook must grow by the same factor as the thickness: at 160 its x would go from 8 to
    // 12.8. Otherwise it would shift within the letters.
    EXPECT_NEAR(text.hookPoint.x / 8, text.thickness / 100, 1e-9);

    // Without visible letters there is no letter height to work out a factor from, so the
    // thickness has to stay as stored.
    for (const wchar_t* nothingToSee : {L"", L" "}) {
        text.text = nothingToSee;
        text.thickness = 100;
        SaveCutoutSettings(store, text, true);
        store.putInt(L"Cutout", L"TextThicknessIsReal", 0);
        LoadCutoutSettings(store, text, true);
        EXPECT_EQ(text.thickness, 100) << "of the next text";
    }
}

TEST_F(CutoutStyles, StoredTextsKeepTheirTabStops) {
    CutoutSettings text = textOf(L"\tA");
    // Captures the settings by reference, so each call rebuilds the text as last loaded. The right
    // edge of the box tells how far the tab has pushed the letter.
    const auto width = [&] {
        CutoutSource source;
        RebuildText(text, source);
        return source.modelBox().max.x;
    };
    makeThick(text, 10);
    text.measure = Settings::Height;
    const double now = width();
    SaveCutoutSettings(store, text, true);
    LoadCutoutSettings(store, text, true);
    EXPECT_EQ(width(), now);
    store.putInt(L"Cutout", L"TextSuitsScriptAndSize", 0);
    LoadCutoutSettings(store, text, true);
    // With the key at 0 the older, narrower tab stops apply, and the letter ends at less than half
    // the distance.
    EXPECT_LT(width(), now / 2);
}

TEST_F(CutoutStyles, OfOlderVersionsAndOfStrangersAreRead) {
    CutoutSettings settings;
    style->setVersion(1);
    // In version 1 a single scale stands for both the horizontal one and the depth.
    store.putDouble(L"Cutout", L"Scale", 2.5);
    LoadCutoutSettings(store, settings, false);
    EXPECT_EQ(settings.hScale, 2.5);
    EXPECT_EQ(settings.dScale, 2.5);
    EXPECT_FALSE(settings.vertical);
    EXPECT_FALSE(HoldsTextCutout(store, true)) << "there were none";

    style->setVersion(2);
    store.putInt(L"Cutout", L"RPCImage", 270);
    LoadCutoutSettings(store, settings, false);
    // The stored angle runs the other way round: 360 - 270 = 90.
    EXPECT_NEAR(settings.twist.degrees(), 90, 1e-9);

    store.putInt(L"Cutout", L"Measure", Settings::ModelUnit);
    // Values that cannot be used as they are. Loading followed by fitting to a source must end
    // with a measure that the source has and with positive sizes.
    store.putDouble(L"Cutout", L"Size", -1e300);
    store.putDouble(L"Cutout", L"HScale", 0);
    LoadCutoutSettings(store, settings, false);
    FitCutoutSettings(settings, picture(4, 4), false);
    EXPECT_EQ(settings.measure, Settings::Width) << "a picture has no units";
    EXPECT_GT(settings.size, 0);
    EXPECT_GT(settings.hScale, 0);
}

}  // namespace
