/*
 * Drives many kinds of control on one sheet with mouse and keys and compares what the window is
 * told. The fixture attaches its members to the controls of the sheet by number, gives them values
 * and empties the report; a test then acts, reads reports() as numbers of controls and codes of
 * commands, and asks the members for their values. Reading the report empties it, so the order of
 * acts and readings matters. Menus and sliders hold up the call that opens them, and what is to
 * happen inside has to be arranged beforehand.
 */
#include <cstdlib>

#include "platform/context.h"
#include "platform/helptag.h"
#include "platform/input.h"
#include "platform/runloop.h"
#include "platform/workspace.h"
#include "toolkit/adjustbuttons.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/comboboxcontrol.h"
#include "toolkit/droplistcontrol.h"
#include "toolkit/iconcontrols.h"
#include "toolkit/imagecontrols.h"
#include "toolkit/measurefields.h"
#include "toolkit/numberfields.h"
#include "toolkit/rangecontrols.h"
#include "toolkit/swatchbuttons.h"
#include "toolkit/tests/sheet.h"

// To look at the sheet:
//
//     GALLERY=/some/folder tools/run-test build/check/bin/toolkit_tests --gtest_filter='Controls*'
using namespace Platform;
using namespace Platform::Testing;

namespace {

struct Controls : ControlSheet {
    TextControl name, key, notes;
    IntegerControl size{1, 100, 1, 100};
    DoubleControl strength{SliderScale::Logarithmic, 0.1, 10, 2};
    DistanceControl distance;
    VectorControl direction{true};
    DropListControl channel;
    ComboBoxControl preset;
    CheckControl surface, visible, locked;
    IconButtonControl pick;
    IconControl icon;
    RadioControl shape;
    IntSliderControl opacity{0, 100};
    ProgressControl progress;
    ColourButton colour;
    ImageControl picture;
    ImageAndTagControl tagged;
    AdjustLevelsButton levels;
    AdjustHueButton hue;
    AdjustSaturationButton saturation;
    AdjustContrastButton contrast;

    Controls() {
        // The place in this list is the control's number less one, and the reports speak in these
        // numbers: notes is 9 here, though declared third.
        AnyControl* const all[] = {&name,    &key,    &size,   &strength, &distance,   &direction,
                                   &channel, &preset, &notes,  &surface,  &visible,    &locked,
                                   &pick,    &icon,   &shape,  &opacity,  &progress,   &colour,
                                   &picture, &tagged, &levels, &hue,      &saturation, &contrast};
        for (int i = 0; i < int(std::size(all)); i++) EXPECT_EQ(all[i]->attach(window, i + 1), NoError) << i;
        key.setSingleCharacter();
        notes.setMultiLine();
        size.setValue(48);
        strength.setValue(2.5);
        distance.setValue(120);
        direction.setValue({0, 3, 4});
        notes.setText(L"Works best on rough ground.");
        visible.setChecked(true);
        shape.setValue(2);
        opacity.setValue(70);
        progress.setPercent(62);
        colour.setColour(216, 116, 62);
        tagged.setIcon(Icon::numbered(101), L"Shown");
        levels.setLevels(5);
        hue.setHue(120);
        saturation.setSaturation(-50);
        contrast.setContrast(60, 0);
        std::vector<std::uint8_t> sky;
        for (int y = 0; y < 50; y++)
            for (int x = 0; x < 100; x++)
                sky.insert(sky.end(),
                           {std::uint8_t(90 + y), std::uint8_t(140 + y), std::uint8_t(230 - x / 2)});
        picture.setImageBytes(sky, 100, 50);
        settle();
        reports();
    }

    static void look(const char* name) {
        const char* const folder = std::getenv("GALLERY");
        if (folder) savePicture(std::filesystem::path(folder) / (std::string(name) + ".png"));
    }
};

TEST_F(Controls, ReportWhatTheMouseDoesAfterTheTextThatWasBeingTyped) {
    look("controls");
    click(name.control(), 2);
    type(L"Coarse");
    EXPECT_EQ(reports(), L"");
    // Typing is reported only once something else is clicked, and then before that click, so the
    // window sees the new text when it acts on 10.
    click(surface.control());
    EXPECT_EQ(reports(), L"1, 10") << "the field first";
    EXPECT_EQ(name.getText(), L"Soft Coarse");
    EXPECT_TRUE(surface.isOn());

    click(visible.control(), 2);
    EXPECT_EQ(reports(), L"11, 11 twice");
    // It began checked, and the two clicks of a double click each toggle it, so it ends as it
    // began.
    EXPECT_TRUE(visible.isOn());
    visible.setEnabled(false);
    click(visible.control());
    EXPECT_EQ(reports(), L"");

    click(at(shape, 170, 11));
    EXPECT_EQ(shape.getValue(), 3);
    EXPECT_EQ(reports(), L"15");
    click(pick.control());
    EXPECT_EQ(reports(), L"'pick'");
    click(colour.control(), 2);
    EXPECT_EQ(reports(), L"18, 18 twice");

    press(at(opacity, 84, 12));
    moveTo(at(opacity, 100, 12));
    moveTo(at(opacity, 120, 12));
    // The press and both moves count once each, so the release has nothing to add.
    EXPECT_EQ(reports(), L"16, 16, 16") << "each step";
    release(at(opacity, 120, 12));
    EXPECT_EQ(reports(), L"");
}

TEST_F(Controls, AreReachedAndChangedByKeysAlone) {
    click(name.control());
    std::vector<int> order{1};
    for (int i = 0; i < 20; i++) {
        Testing::key(KeyChar::Tab);
        order.push_back(View(window.focus()).controlId().id);
    }
    // Icon 14, progress 17 and the pictures and adjust buttons from 19 on are passed over. After
    // 31 and 30 it starts again at 1.
    EXPECT_EQ(order, (std::vector{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 15, 16, 18, 31, 30, 1, 2, 3}));
    reports();

    // Moving the focus can itself report the field that is left, so that is read away before the
    // key.
    const auto press = [&](const AnyControl& control, char32_t character) {
        window.setFocus(control.control());
        settle();
        reports();
        Testing::key(character);
        return reports();
    };
    EXPECT_EQ(press(surface, KeyChar::Space), L"10");
    EXPECT_TRUE(surface.isOn());
    EXPECT_EQ(press(locked, KeyChar::Space), L"12");
    EXPECT_TRUE(locked.isOn());
    EXPECT_EQ(press(pick, KeyChar::Space), L"'pick'");
    EXPECT_EQ(press(colour, KeyChar::Space), L"18");
    EXPECT_EQ(press(opacity, KeyChar::Right), L"16");
    EXPECT_EQ(opacity.getValue(), 71);
    EXPECT_EQ(press(shape, KeyChar::Right), L"15");
    EXPECT_EQ(shape.getValue(), 3);
    look("focus");
    // Both keys open the list. Inside, Down moves on by one and Return takes it, so two rounds
    // lead from 1 to 3.
    for (const char32_t opener : {KeyChar::Space, KeyChar::Down}) {
        whenAsked([] {
            Testing::key(KeyChar::Down);
            Testing::key(KeyChar::Return);
        });
        EXPECT_EQ(press(channel, opener), L"7");
    }
    EXPECT_EQ(channel.getValue(), 3);
    press(preset, KeyChar::Down);
    EXPECT_NE(preset.getText(), L"");
    reports();

    window.setFocus(name.control());
    reports();
    Testing::key(KeyChar::Return);
    // Return reports the field even though nothing was typed, then the command; Escape sends its
    // command alone.
    EXPECT_EQ(reports(), L"1, 'ok  '");
    Testing::key(KeyChar::Escape);
    EXPECT_EQ(reports(), L"'not!'");
}

TEST_F(Controls, ListsTakeTheSameItemAgainOnlyWhenItMeansSomethingElse) {
    const auto choose = [&](const DropListControl& list, const wchar_t* item) {
        whenAsked([=] { EXPECT_TRUE(chooseFromOpenMenu(item)); });
        click(list.control());
        return reports();
    };
    EXPECT_EQ(choose(channel, L"Both"), L"7");
    EXPECT_EQ(choose(channel, L"Both"), L"");
    channel.setValue(9);
    EXPECT_EQ(channel.getValue(), 3);
    channel.setValue(0);
    EXPECT_EQ(channel.getValue(), 1);

    // The window decides what holds.
    changed = [&](AnyControl&) { channel.setValue(1); };
    // The callback sets 1 while the choice is being reported. That adds no second report, and the
    // list must not put its own choice back afterwards.
    EXPECT_EQ(choose(channel, L"Both"), L"7");
    EXPECT_EQ(channel.getValue(), 1);
    changed = {};

    std::vector<std::wstring> items{L"Walls"};
    DropListControl filled([&](Menu menu) {
        menu.removeItems(1, menu.itemCount());
        for (const std::wstring& item : items) menu.append(item);
    });
    filled.attach(window, 7);
    filled.rebuildMenu();
    items = {L"Brick", L"Walls"};
    // The items are filled in afresh on opening. Brick now has number 1, which Walls had, so
    // comparing numbers alone would miss the change.
    EXPECT_EQ(choose(filled, L"Brick"), L"7");
    EXPECT_EQ(choose(filled, L"Walls"), L"7");
    EXPECT_EQ(filled.getValue(), 2);

    // The keys of other menus' items pass by while the list has the focus.
    window.setFocus(filled.control());
    const Menu other = Menu::create(0);
    Event event(Events::CommandProcess);
    // Item 1 here belongs to another menu. A list that looked at the number alone would jump from
    // 2 to 1.
    send(event.set(Params::Command, {.id = "open"_code, .menu = other, .item = 1}), EventTarget::userFocus());
    EXPECT_EQ(filled.getValue(), 2);
    other.dispose();
}

TEST_F(Controls, ShowPicturesWholeAndNeverLarger) {
    const auto colourAt = [&](const AnyControl& control, double x, double y) {
        settle();
        const Colour shown = Workspace::colourAt(at(control, x, y));
        std::uint8_t r, g, b;
        shown.toBGR(b, g, r);
        return std::array{r, g, b};
    };
    using Rgb = std::array<std::uint8_t, 3>;
    const Rgb red{255, 0, 0}, white{255, 255, 255};
    const auto redPixels = [](int count) {
        std::vector<std::uint8_t> bytes;
        for (int i = 0; i < count; i++) bytes.insert(bytes.end(), {255, 0, 0});
        return bytes;
    };
    // 60 by 60 with an edge of 3: 100 by 50 becomes 54 by 27.
    picture.setImageBytes(redPixels(5000), 100, 50);
    // The picture spans 3 to 57 across and, with (54 - 27) / 2 = 13.5 free above, 16.5 to 43.5
    // down. So 17 and 42 lie just inside, 14 and 45 outside.
    EXPECT_EQ(colourAt(picture, 4, 17), red);
    EXPECT_EQ(colourAt(picture, 55, 42), red);
    EXPECT_EQ(colourAt(picture, 30, 14), white);
    EXPECT_EQ(colourAt(picture, 30, 45), white);
    // Seven pixels can't fill 20 by 20, which takes 400, so the old picture stays.
    picture.setImageBytes(redPixels(7), 20, 20);
    EXPECT_EQ(colourAt(picture, 4, 17), red) << "nonsense changes nothing";
    picture.setImageBytes(redPixels(400), 20, 20);
    // Not enlarged, 20 by 20 sits centred from 20 to 40: 18 is outside, 21 inside.
    EXPECT_EQ(colourAt(picture, 18, 30), white);
    EXPECT_EQ(colourAt(picture, 21, 30), red);
    picture.setImageBytes({}, 0, 0);
    picture.setBackgroundColour(255, 0, 0);
    EXPECT_EQ(colourAt(picture, 30, 30), red);
    tagged.setColour(255, 0, 0, L"Red");
    EXPECT_EQ(colourAt(tagged, 30, 30), red);

    levels.setLevels(1);
    EXPECT_EQ(colourAt(levels, 50, 25), (Rgb{0, 0, 0}));
    EXPECT_EQ(colourAt(levels, 60, 25), white);
    saturation.setSaturation(-100);
    EXPECT_EQ(colourAt(saturation, 100, 25), (Rgb{128, 128, 128}));
    contrast.setContrast(100, 0);
    EXPECT_EQ(colourAt(contrast, 52, 25), (Rgb{0, 0, 0}));
    EXPECT_EQ(colourAt(contrast, 60, 25), white);
}

TEST_F(Controls, SwatchesAddTheirColourToThePaletteOnce) {
    std::vector<int> added;
    userPalette() = {.has = [&](int red, int, int) { return std::ranges::count(added, red) > 0; },
                     .add = [&](int red, int, int) { added.push_back(red); }};
    colour.enablePaletteMenu();
    for (int i = 0; i < 2; i++) {
        whenAsked([=] {
            // The second time the palette has the colour and the item can't be chosen, so the menu
            // stays open until Escape.
            EXPECT_EQ(chooseFromOpenMenu(L"Add to Palette"), i == 0);
            if (i) Testing::key(KeyChar::Escape);
        });
        click(colour.control(), 1, 0, 2);
    }
    EXPECT_EQ(added, std::vector{216});
    // The callbacks refer to the local list and must not outlive it.
    userPalette() = {};
}

// The arrow stands outside the field, 14 past its right edge and 12 down; the result is in
// workspace coordinates, as the mouse needs it.
Point arrowOf(const AnyControl& field) {
    const Control control = field.control();
    return control.convert(Point{control.frame().width + 14, 12}, Coordinates::View, Coordinates::Workspace);
}

// Where they open away from the mouse.
TEST_F(Controls, SlidersAtTheEdgeOfTheWorkspaceWaitForTheMouse) {
    // Shifts the document from 60 across by what brings the arrow to 30 from the right edge; the
    // assertion below makes sure that it got there.
    document.move(int(Workspace::bounds().right - 30 - arrowOf(size).x) + 60, 60);
    settle();
    const Point arrow = arrowOf(size);
    ASSERT_GT(arrow.x, Workspace::bounds().right - 40);
    size.setValue(10);
    drag(arrow, {arrow.x - 6, arrow.y + 6});
    EXPECT_EQ(size.getValue(), 10);
    drag(arrow, {arrow.x + 20, arrow.y});
    EXPECT_EQ(size.getValue(), 10);
    // Here the mouse passes the thumb, which it then carries to the left end. The short drags
    // before didn't reach it and changed nothing.
    drag(arrow, {arrow.x - 200, arrow.y});  // in steps that pass the thumb
    EXPECT_EQ(size.getValue(), 1);
    size.setValue(50);
    drag(arrow, {arrow.x - 70, arrow.y});
    EXPECT_NEAR(size.getValue(), 25, 8) << "from the thumb on it follows";
}

// Goes on once the slider shows and the mouse button is up.
class WhenSliderStays {
public:
    // Looks again every hundredth of a second from within the click or drag that opened the
    // slider. It must be a live named object when that starts.
    explicit WhenSliderStays(std::function<void(Rect slider)> act)
        : timer([this, act] {
              const Window slider = Window::firstOfClass(WindowClass::Plain);
              if (!slider || isButtonDown()) return;
              // Acting handles events, too, during which the timer could fire again and act twice.
              timer.stop();
              act(slider.bounds(WindowPart::Structure).rect());
          }) {
        timer.fireEvery(0.01);
    }

private:
    Timer timer;
};

TEST_F(Controls, SlidersPopUpBesideFieldsForNumbers) {
    click(size.control());
    reports();
    // Held down, the arrow opens the slider, the drag carries on in it, and letting go closes it.
    // Far to the right the value stops at 100.
    drag(arrowOf(size), {900, 300});
    EXPECT_EQ(size.getValue(), 100);
    EXPECT_FALSE(Window::firstOfClass(WindowClass::Plain));
    EXPECT_EQ(window.focus(), size.control()) << "typing goes on";
    type(L"50");
    EXPECT_EQ(size.getText(), L"50");

    // After a mere click the slider stays until the next one beside it.
    const WhenSliderStays use([&](Rect slider) {
        look("slider");
        const double y = slider.y + slider.height / 2;
        drag({slider.x + 20, y}, {slider.x + slider.width / 2, y});
        EXPECT_TRUE(Window::firstOfClass(WindowClass::Plain));
        click(at(name, 5, 5));
    });
    click(arrowOf(strength));
    EXPECT_FALSE(Window::firstOfClass(WindowClass::Plain));
    // The scale is logarithmic, so halfway is the square root of 0.1 * 10, not 5.05.
    EXPECT_DOUBLE_EQ(strength.getValue(), 1) << "the middle of 0.1 to 10";
    EXPECT_EQ(window.focus(), name.control()) << "that click counts there";
    {
        const WhenSliderStays closeByItsArrow([&](Rect) { click(arrowOf(strength)); });
        click(arrowOf(strength));
    }
    EXPECT_FALSE(Window::firstOfClass(WindowClass::Plain));

    // A pen moves a little in every click. A key ends the slider, too, and does what it is for.
    click(size.control());
    {
        const WhenSliderStays endByKey([&](Rect) { type(L"7"); });
        const Point arrow = arrowOf(size);
        // Two across and one down still count as a click, so the slider stays, which endByKey
        // waits for.
        drag(arrow, {arrow.x + 2, arrow.y + 1});
    }
    EXPECT_FALSE(Window::firstOfClass(WindowClass::Plain));
    EXPECT_EQ(size.getText(), L"7");

    reports();
    size.setEnabled(false);
    click(arrowOf(size));
    EXPECT_EQ(reports(), L"");
}

}  // namespace
