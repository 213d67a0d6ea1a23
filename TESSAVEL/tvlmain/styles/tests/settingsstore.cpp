/*
 * Tests how settings get into a style and out again: conversions between kinds, paths, the choice
 * between style and preferences, comparison, the tool state and thumbnails. A SettingsStore is a
 * view of a style, and calls on it come out in the style's dictionary, which the tests also edit
 * directly through keys such as Brush\Size. The fixture makes a library in a temporary folder with
 * one style in it, and a toolbox that the stores call back when tools are saved or loaded.
 */
#include "tvlmain/styles/settingsstore.h"

#include <gtest/gtest.h>

#include "platform/imagefile.h"
#include "platform/preferences.h"
#include "platform/safefile.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylethumb.h"
#include "zuvcore/pathtext.h"

using namespace Platform::Literals;

namespace {

// Tools that do nothing but save a state of the toolbox.
class Toolbox : public ToolboxHost {
public:
    // Once installed, this object is the one that saveTools, loadTools and getPath of a store turn
    // to.
    Toolbox() { install(); }
    void saveToolboxState(const SettingsStore& store) override {
        store.putString(L"Toolbox", L"ToolState", state);
    }
    void loadToolPanels(const SettingsStore& store) override { loaded = store.fieldMask(); }
    // Texts other than the one known here come back unchanged, so that the store goes on to
    // resolve them as ordinary paths.
    std::wstring texturePath(const std::wstring& text) override {
        return text == L"<<17>>" ? L"/maps/17.jpg" : text;
    }
    std::wstring state = L"2003,15,1,0,0,0";
    std::uint32_t loaded = 0;
};

// The toolbox is declared before the library, so it is installed by the time the library is made
// and outlives the body of the destructor.
class Settings : public testing::Test {
protected:
    Settings() {
        const auto folder = std::filesystem::temp_directory_path() / "Libs";
        std::filesystem::create_directories(folder);
        // There is no file yet; Create lets the library begin without one.
        library = Zuv::MakeHandle<StyleLib>(folder / "a.xml", StyleLib::Create | StyleLib::Quiet);
        style = library->addCategory(nullptr, L"C")->addStyle(L"S");
    }
    ~Settings() override {
        const auto folder = std::filesystem::path(Zuv::PathFromText(library->location())).parent_path();
        // The library is let go before its folder is deleted, and the folder's path is taken from
        // it before that.
        library = nullptr;
        std::filesystem::remove_all(folder);
    }

    Toolbox toolbox;
    Zuv::Handle<StyleLib> library;
    // The library owns it, so it may not be used after library is reset.
    TsvStyle* style;
};

}  // namespace

TEST_F(Settings, ReadWhatIsOfTheirKind) {
    const SettingsStore store(style);
    style->setString(L"T\\a", L"12");
    style->setDouble(L"T\\b", 12.0);
    style->setString(L"T\\c", L"1/2/3");
    style->setString(L"T\\d", L"1/2");
    // A text that holds a number is read as one, but a real is not taken for an integer, even a
    // whole one: b is 12.0 and getInt answers the default 5. Nor is a number taken for a text. A
    // vector needs its three parts, so 1/2 gives the default as well.
    EXPECT_EQ(store.getInt(L"T", L"a", 5), 12);
    EXPECT_EQ(store.getInt(L"T", L"b", 5), 5);
    EXPECT_EQ(store.getDouble(L"T", L"b", 5), 12);
    EXPECT_EQ(store.getDouble(L"T", L"a", 5), 12);
    EXPECT_EQ(store.getString(L"T", L"b", L"?"), L"?");
    EXPECT_EQ(store.getVector(L"T", L"c", {}), (Zuv::Vector<3>{1, 2, 3}));
    EXPECT_EQ(store.getVector(L"T", L"d", {7, 7, 7}), (Zuv::Vector<3>{7, 7, 7}));
    EXPECT_TRUE(store.putVector(L"T", L"e", {4, 5, 6}));
    EXPECT_EQ(store.getVector(L"T", L"e", {}), (Zuv::Vector<3>{4, 5, 6}));
}

TEST_F(Settings, ResolveThePathsThatAStyleNames) {
    auto aliases = std::make_shared<Platform::PropertyArray>();
    // One usable alias between two that lack the drive or the folder; these must not disturb the
    // reading of the first.
    aliases->items = {L"D=/Volumes/Data", L"=x", L"E="};
    Platform::preferences().set(L"WindowsAlias", aliases);
    const SettingsStore store(style);
    // The 1 keeps the slash, so that a relative path can be appended directly.
    const std::wstring base = library->location().substr(0, library->location().rfind(L'/') + 1);
    const struct {
        const wchar_t* stored;
        std::wstring read;
    } cases[] = {
        {L"textures\\wood.jpg", base + L"textures/wood.jpg"},
        {L"C:\\wood.jpg", base + L"C:\\wood.jpg"},
        {L"http://x/a\\b", L"http://x/a\\b"},
        {L"<D>\\maps\\a.jpg", L"/Volumes/Data/maps/a.jpg"},
        {L"<F>\\maps\\a.jpg", base + L"F/maps/a.jpg"},
        {L"/a.jpg", L"/a.jpg"},
        {L"", L""},
    };
    // Backslashes become slashes in relative paths and after a drive in angle brackets, but not in
    // a web address or after C:. A drive without an alias, such as F, turns into a folder beside
    // the library. An empty path stays empty and does not give the default, since its key is
    // there.
    for (const auto& c : cases) {
        store.putPath(L"Brush", L"Filename", c.stored);
        EXPECT_EQ(store.getPath(L"Brush", L"Filename", L"?"), c.read);
    }
    // The toolbox translates this text first; what it answers begins with a slash and is therefore
    // left as it is.
    store.putPath(L"Brush", L"Filename", L"<<17>>");
    EXPECT_EQ(store.getPath(L"Brush", L"Filename", L"?"), L"/maps/17.jpg");
}

TEST_F(Settings, GoToThePreferencesOrToTheStyle) {
    // A store without a style writes to the preferences. A style that belongs to no library reads
    // from there too, while one in a library has its own values and so gives the default here.
    SettingsStore().putInt(L"Brush", L"Size", 9);
    auto live = Zuv::MakeHandle<TsvStyle>();
    EXPECT_EQ(SettingsStore(live.get()).getInt(L"Brush", L"Size", 0), 9);
    EXPECT_EQ(SettingsStore(style).getInt(L"Brush", L"Size", 0), 0);

    // loadTools hands the style's active fields to the toolbox as a mask. A style with a command
    // hands over none, although its active fields are still set.
    style->activeFields = 0x31;
    SettingsStore(style).loadTools();
    EXPECT_EQ(toolbox.loaded, 0x31u);
    style->command = 5;
    SettingsStore(style).loadTools();
    EXPECT_EQ(toolbox.loaded, 0u);
}

TEST_F(Settings, SavedStylesHaveTheNewestVersionAndCompareByContents) {
    style->setVersion(1);
    SettingsStore store(style);
    // This calls the toolbox, whose text begins with 2003, the number of ToolMode::Fill, and lifts
    // the version from 1 to 4.
    store.saveTools();
    EXPECT_EQ(style->version(), 4);
    EXPECT_EQ(style->toolMode(), ToolMode::Fill);

    TsvStyle* copy = style->parentCategory()->pasteStyle(*style->dictionary());
    copy->setDesc(L"a copy");
    EXPECT_TRUE(store.sameSettings(copy));
    // The comparison goes through what the store's own style holds. The size that copy has in
    // addition goes unnoticed from the side of style, but from the side of copy it is missing in
    // the other.
    copy->setInt(L"Brush\\Size", 1);
    EXPECT_TRUE(store.sameSettings(copy));
    EXPECT_FALSE(SettingsStore(copy).sameSettings(style));
    // Afterwards copy holds nothing that style lacks, so the comparison that failed above
    // succeeds.
    EXPECT_TRUE(store.copySettings(*copy, true, true));
    EXPECT_TRUE(SettingsStore(copy).sameSettings(style));
}

TEST_F(Settings, TheToolStateTellsWhatAStyleDoes) {
    const struct {
        const wchar_t* stored;
        int mode, effect;
    } cases[] = {{L"2001,0,3,0,0,0", 2001, 2},
                 {L"2003,0,7,1,1,5", 2003, 5},
                 {L"2003,0,6,0,0,0", 2003, 0},
                 {L"", 0, 0}};
    for (const auto& c : cases) {
        style->setString(L"Toolbox\\ToolState", c.stored);
        // Has the state read anew from the text just set; otherwise the style could answer with
        // that of the case before.
        style->forgetToolState();
        EXPECT_EQ(style->toolMode(), ToolMode(c.mode));
        EXPECT_EQ(style->toolState().effectType, EffectType(c.effect));
        // The masked bit is turned into a bool because its value is that of the flag, not 1.
        EXPECT_EQ(bool(style->thumbnailFields & TextureField), style->toolState().textureOn);
    }
    // The empty text of the last case is still there, so the mode comes from this key alone. Its 3
    // makes a light style, but is not taken over as fogMode.
    style->setInt(L"Toolbox\\Fog", 3);
    style->forgetToolState();
    EXPECT_EQ(style->toolMode(), ToolMode::Light);
    EXPECT_EQ(style->toolState().fogMode, 0);
}

TEST_F(Settings, ThumbnailsComeBackPixelForPixel) {
    auto grey = Zuv::MakeHandle<VectorThumb<std::uint8_t>>(32, 32);
    // The squares wrap at 256, 17 giving 289 and so 33, which makes a pattern where shifted or
    // lost bytes show.
    for (int i = 0; i < 1024; ++i) grey->pixels[i] = std::uint8_t(i * i);
    // The size here does not matter for writing: what is read back has the width of the thumb, 32,
    // not 1.
    ThumbInfo info{.width = 1, .height = -5, .foreground = {1, 2, 3}};
    ASSERT_TRUE(WriteThumbnail(*style, GrainField, info, grey.get()));
    EXPECT_FALSE(WriteThumbnail(*style, MatteField, info, grey.get()));

    // A shared reference, not a copy: what is set in record below is what read() finds.
    const auto record = style->dictionary()->dictionary(L"thumb_32");
    const auto read = [&] { return ReadThumbnail(info, *style->dictionary(), L"thumb_32"); };
    auto back = read();
    ASSERT_TRUE(back);
    EXPECT_EQ(dynamic_cast<VectorThumb<std::uint8_t>&>(*back).pixels, grey->pixels);
    EXPECT_EQ(info.width, 32);
    EXPECT_EQ(info.foreground, (RgbPixel{1, 2, 3}));
    // From here on the record holds the 1024 plain bytes, and the damage below is tried on those.
    record->set(L"image", grey->pixels);  // not compressed
    EXPECT_TRUE(read());

    // Sizes that are negative or huge, a type that does not fit, and a height that is harmless by
    // itself but asks for 32 times 2, or 64, pixels where there are 1024.
    const std::pair<const wchar_t*, int> damage[] = {{L"width", -32}, {L"width", 70000},     {L"height", 2},
                                                     {L"size", -1},   {L"size", 2000000000}, {L"type", 3}};
    for (const auto& [key, value] : damage) {
        // Copied before set replaces it, and put back below, so that there is one damage at a
        // time.
        const Platform::PropertyValue sound = *record->find(key);
        record->set(key, value);
        EXPECT_FALSE(read()) << value;
        record->set(key, sound);
    }
    // Writing no thumb counts as success and removes the record.
    EXPECT_TRUE(WriteThumbnail(*style, GrainField, info, nullptr));
    EXPECT_FALSE(style->hasKey(L"thumb_32"));
}

TEST_F(Settings, AStyleShowsThePictureBesideItsLibrary) {
    const auto folder = Zuv::PathFromText(library->location()).parent_path();
    std::vector<std::uint8_t> orange;
    for (int i = 0; i < 200 * 100; ++i) orange.insert(orange.end(), {255, 130, 0});
    const auto picture =
        Platform::Image::owning(orange, {.width = 200, .height = 100, .form = Platform::PixelForm::Rgb});
    ASSERT_EQ(Platform::ImageExporter("PNGf"_code, folder / "wood.png").write(picture), Platform::NoError);
    style->setString(L"ThumbFile", L"wood.png");
    // Takes the file name from the dictionary into the style's thumbFile, which setString does not
    // show to have done.
    style->readStyleKeys();

    ThumbInfo info;
    // With false just a stored thumbnail would do, and there is none yet. With true it is made
    // from the picture and kept under thumb_256, as that of GrainField is under thumb_32.
    EXPECT_FALSE(StyleThumbnail(*style, ThumbnailFileField, info, false));
    const auto thumb = StyleThumbnail(*style, ThumbnailFileField, info, true);
    ASSERT_TRUE(thumb);
    EXPECT_EQ(info.width, 48);
    EXPECT_TRUE(style->hasKey(L"thumb_256"));
    EXPECT_EQ(style->thumbFile, L"wood.png");
    const std::vector<std::uint8_t> pixels = thumb->image().pixels(Platform::PixelForm::Rgb);
    const auto pixel = [&](int x, int y) {
        return std::vector(&pixels[(y * 48 + x) * 3], &pixels[(y * 48 + x) * 3] + 3);
    };
    // Twice as wide as high, the picture fills 48 by 24 of the square. Centred, it covers the rows
    // 12 to 35: row 24 is orange and row 2 lies in the white margin.
    EXPECT_EQ(pixel(24, 24), (std::vector<std::uint8_t>{255, 130, 0}));
    EXPECT_EQ(pixel(24, 2), (std::vector<std::uint8_t>{255, 255, 255}));
}

TEST(VectorThumb, ShowsTheBottomRowLast) {
    // The first pixel in memory is the bottom row. The handle owns the thumb; the plain pointer is
    // there to reach its pixels.
    VectorThumb<std::uint16_t>* colour = new VectorThumb<std::uint16_t>(1, 2);
    const Zuv::Handle<Thumb> keeps(colour);
    const std::uint8_t bytes[] = {0xF8, 0x00, 0x07, 0xFF};  // red, then green and blue
    // Copied as bytes, so the high byte comes first on any machine: F8 00 has the five bits of red
    // set, 07 FF the six of green and five of blue.
    std::copy(bytes, bytes + 4, reinterpret_cast<std::uint8_t*>(colour->pixels.data()));
    EXPECT_EQ(colour->image().pixels(Platform::PixelForm::Rgb),
              (std::vector<std::uint8_t>{0, 255, 255, 255, 0, 0}));
}
