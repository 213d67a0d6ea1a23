/*
 * Checks the toolbox's shared state: how it is read from and written to a style, how tools and
 * effects change each other, and which parts of the painting pipeline result. The fixture puts
 * fakes in place of some panels, and these add their letter to one shared string when they load or
 * save, so a test can see who was called and in what order. The other panels are the real ones.
 * Tests pass a style in through load and out through saved, and the later ones work with
 * documents, windows and the mouse.
 */
#include "tessavel/tools/toolbox.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "platform/testing/driver.h"
#include "tessavel/palettes.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/effectmode.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/matte/setmatte.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolpanels.h"
#include "tessavel/tools/tools.h"
#include "toolkit/textcontrol.h"
#include "tvlmain/brush/paint.h"
#include "tvlmain/construct/restore.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/styles/toolskept.h"
#include "tvlmain/testing/teststyle.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

std::string calls;  // of the panels below, as the letters they are made with

class FakePanel : public CToolUI {
public:
    FakePanel(char itsLetter, PanelKind itsKind) : CToolUI(L"Fake", itsKind), letter(itsLetter) {}
    // Applying an effect brings back the tool that it was last painted with. The test that sets
    // the pen for edges depends on it.
    void apply() override { mode.choose(); }
    void load() override {
        // The letter is noted before the throw, so a load that fails still shows in the string.
        calls += letter;
        if (fails) throw std::runtime_error("cancelled");
    }
    void save() override { calls += letter; }
    bool isStored() const override { return true; }
    void setMode(ToolMode wanted) override { mode.set(wanted); }
    ToolMode getMode() override { return mode.get(); }

    const char letter;
    bool fails = false;
    EffectMode mode;
};
// Unlike an effect, a tool is what gets chosen, so applying it mustn't choose another one through
// mode.
class FakeTool final : public FakePanel {
public:
    explicit FakeTool(char itsLetter) : FakePanel(itsLetter, PanelKind::Tool) {}
    void apply() override {}
};

class ToolboxTest : public testing::Test, protected ::Testing::Session, protected TestStyle {
protected:
    // The real panels have to exist first, and the fakes then take some of their places. The
    // string is emptied last, so that nothing from the preparations counts in a test.
    ToolboxTest() {
        CreateToolPanels();
        for (const auto& [index, letter] :
             {std::pair(PanelIndex::Fill, 'f'), std::pair(PanelIndex::Pen, 'p'),
              std::pair(PanelIndex::MultiFill, 'm'), std::pair(PanelIndex::Light, 'l')})
            InstallToolPanel(index, std::make_unique<FakeTool>(letter));
        for (const auto& [index, letter] :
             {std::pair(PanelIndex::Edge, 'e'), std::pair(PanelIndex::Filter, 't'),
              std::pair(PanelIndex::Water, 'w')})
            InstallToolPanel(index, std::make_unique<FakePanel>(letter, PanelKind::Effect));
        InstallToolPanel(PanelIndex::Fog, std::make_unique<FakePanel>('g', PanelKind::Fog));
        ResetToolbox();
        calls.clear();
    }
    // This body runs before the style and the session, which are bases, are taken down.
    ~ToolboxTest() override { ResetToolPipeline(); }

    // What the toolbox is after it has taken on such a style.
    const ToolboxState& load(const wchar_t* state, std::uint32_t fields = 0xFF) {
        // The fields have to be in the style before the store is made below, since the store keeps
        // those it finds then.
        style->activeFields = fields;
        style->setString(L"Toolbox\\ToolState", state);
        LoadToolboxState(SettingsStore(style));
        return Toolbox();
    }
    // This writes into the same style that load reads, and so replaces the state that was there.
    std::wstring saved() {
        const SettingsStore store(style);
        SaveToolboxState(store);
        return store.getString(L"Toolbox", L"ToolState", L"");
    }
};

// The stored numbers are the tool, the locks, the effect, one that isn't checked here, the grain
// and the blend mode. In the first row 2003 is the fill tool, with locks 5, effect 3 for edges,
// grain on and blend mode 2.
TEST_F(ToolboxTest, TakesFromAStyleWhatMakesSense) {
    // The other rows hold what has to be corrected. Edges don't go with the multi fill and become
    // paint. Locks of 20 are cut to 15 and -7 to 0. A blend mode of 25 falls back to 0 while 17 is
    // kept. The tool 2007 and an empty text both give the brush.
    const struct {
        const wchar_t* stored;
        ToolMode tool;
        EffectType effect;
        int locks, blend;
        bool grain;
    } cases[] = {
        {L"2003,5,3,0,1,2", ToolMode::Fill, EffectType::Edge, 5, 2, true},
        {L"2009,5,3,0,0,2", ToolMode::MultiFill, EffectType::Paint, 5, 2, false},
        {L"2001,20,1,0,0,25", ToolMode::Brush, EffectType::Paint, 15, 0, false},
        {L"2001,-7,8,0,0,17", ToolMode::Brush, EffectType::Water, 0, 17, false},
        {L"2007,0,1,0,0,0", ToolMode::Brush, EffectType::Paint, 0, 0, false},
        {L"", ToolMode::Brush, EffectType::Paint, 0, 0, false},
    };
    for (const auto& c : cases) {
        // Without this a row that expects defaults could pass or fail through what the row before
        // it left.
        ResetToolbox();
        const ToolboxState& now = load(c.stored);
        EXPECT_EQ(now.toolMode, c.tool) << int(now.toolMode);
        EXPECT_EQ(now.effectType, c.effect) << int(now.effectType);
        EXPECT_EQ(now.lockMask, c.locks);
        EXPECT_EQ(now.blendMode, c.blend);
        EXPECT_EQ(now.grainOn, c.grain);
    }
    // The text names tool 2003 and locks 5, but only effect and blend are active, so just the 2 at
    // the end is taken over.
    load(L"2003,5,1,0,0,2", EffectField | BlendField);
    EXPECT_EQ(Toolbox().toolMode, ToolMode::Brush) << "the style doesn't change the tool";
    EXPECT_EQ(Toolbox().lockMask, 0);
    EXPECT_EQ(Toolbox().blendMode, 2);
}

TEST_F(ToolboxTest, OldStylesKnowFogAsAnEffectAndLightAsFog) {
    style->setVersion(1);
    // The mask 0x7F leaves out FogField. Loading the old text has to add it to both the available
    // and the active fields.
    style->availableFields = 0x7F;
    load(L"2001,0,2,0,0,0", 0x7F);
    EXPECT_EQ(Toolbox().effectType, EffectType::Paint);
    EXPECT_TRUE(style->availableFields & style->activeFields & FogField);
    EXPECT_FALSE(Toolbox().fogOn) << "the store's fields were those of before";
    // The same text once more, now with a store that has the fog among its fields from the start.
    load(L"2001,0,2,0,0,0", 0xFF);
    EXPECT_TRUE(Toolbox().fogOn);

    // With fog kind 3 the effect 3, which a newer style would use for edges, becomes the light
    // tool, and both effect and fog stay off.
    style->setInt(L"Toolbox\\Fog", 3);
    load(L"2001,0,3,0,0,0");
    EXPECT_EQ(Toolbox().toolMode, ToolMode::Light);
    EXPECT_EQ(Toolbox().effectType, EffectType::Paint);
    EXPECT_FALSE(Toolbox().fogOn);
}

TEST_F(ToolboxTest, SavesTheToolBehindAColourPick) {
    ChooseEffect(EffectType::Water);
    SetLocks(ColourLock);
    EXPECT_EQ(saved(), L"2001,4,8,0,0,0");
    // While a colour is picked the state is saved with the brush, 2001, and plain paint, 1. A
    // style must not bring back the pick itself. The water returns when the pick ends.
    ToggleColourPick();
    EXPECT_EQ(saved(), L"2001,4,1,0,0,0");
    ToggleColourPick();
    EXPECT_EQ(Toolbox().effectType, EffectType::Water);
}

TEST_F(ToolboxTest, AnEffectTakesPartWithTheToolThatItIsPaintedWith) {
    ChooseEffect(EffectType::Edge);
    ToolPanel(EffectType::Edge)->setMode(ToolMode::Pen);
    // Collects the index of each active panel, with a space after it. Two numbers mean that one
    // tool and one effect take part.
    const auto active = [] {
        std::string all;
        for (int i = 0; i < int(PanelRows().size()); ++i)
            if (IsToolPanelActive(PanelIndex(i))) all += std::to_string(i) + ' ';
        return all;
    };
    EXPECT_EQ(active(), "2 15 ");
    EXPECT_EQ(Toolbox().toolMode, ToolMode::Pen);
    // Edges can't be painted with this tool, so the effect gives way. Its panel still knows the
    // pen, and choosing edges again brings the pen back.
    ChooseTool(ToolMode::MultiFill);
    EXPECT_EQ(active(), "1 16 ");
    ChooseEffect(EffectType::Edge);
    EXPECT_EQ(Toolbox().toolMode, ToolMode::Pen) << "remembered";
}

TEST_F(ToolboxTest, PanelsLoadAndSaveByFieldsAndLeaveThePreferencesBound) {
    ChooseTool(ToolMode::Fill);
    ChooseEffect(EffectType::Edge);
    ToolPanel(EffectType::Edge)->setMode(ToolMode::Fill);
    // Choosing tools and effects may have called panels already, and those letters don't belong to
    // the save below.
    calls.clear();
    style->activeFields = ToolField | EffectField;
    SaveToolPanels(SettingsStore(style));
    // The fill comes before the edges, and panels that aren't in use stay silent. The exchange
    // empties the string for the next check.
    EXPECT_EQ(std::exchange(calls, {}), "fe");
    style->activeFields = EffectField | FogField;
    LoadToolPanels(SettingsStore(style));
    // The tool isn't among the fields this time, so the fill's letter is missing and the fog's has
    // come in.
    EXPECT_EQ(std::exchange(calls, {}), "eg");
    EXPECT_FALSE(GlobalSettingsStore().hasStyle());

    // The cast holds because the fixture has put a FakePanel in this place. The error comes in the
    // middle of loading, while the settings are bound to the style, and the binding has to be
    // undone all the same.
    static_cast<FakePanel*>(ToolPanel(PanelIndex::Edge))->fails = true;
    EXPECT_THROW(LoadToolPanels(SettingsStore(style)), std::runtime_error);
    EXPECT_FALSE(GlobalSettingsStore().hasStyle()) << "later settings would go into the style";
    EXPECT_EQ(GlobalSettingsStore().fieldMask(), AllStyleFields);
}

// A style holds the settings of what was on when it was made.
TEST_F(ToolboxTest, AStyleLeavesAloneWhatItDoesNotUse) {
    MatteSettings& matte = MattePanel()->settings.matte;
    GrainSettings& grain = GrainPanel()->settings.grain;
    for (const int locks : {0, int(PlaneLock), int(MaterialLock)}) {
        ResetAllTools();
        SetLocks(locks);
        // The style is saved with the defaults. The settings are changed after that, so whatever
        // the load overwrites shows as a default value.
        SaveToolsWithoutPictures(*style);
        matte.materialPatterns = {L"Oak", L"Brick"};
        matte.useMaterialList = matte.includeBackground = true;
        grain.type = GrainSettings::Raster;
        grain.mode = 1;
        grain.repeatX = false;
        SettingsStore(style).loadTools();
        EXPECT_EQ(matte.materialPatterns.size(), 2u) << locks;
        EXPECT_TRUE(matte.includeBackground) << locks;
        // With the material lock the style does use the list, so it sets this one back to false.
        // The patterns and the background stay as the user has them even then.
        EXPECT_EQ(matte.useMaterialList, locks != MaterialLock);
        EXPECT_TRUE(grain.mode == 1 && !grain.repeatX) << locks;
    }
    bool& continuous = BrushPanel()->settings.brush.continuous;
    TsvStyle* const unknown = style->parentCategory()->addStyle(L"Of a later version");
    // The style is made with the painter and so holds no settings of the brush.
    ChooseTool(ToolMode::Painter);
    SaveToolsWithoutPictures(*unknown);
    // An unknown tool number may lead back to the brush, but loading mustn't reset the brush with
    // settings that the style doesn't have.
    unknown->setString(L"Toolbox\\ToolState", L"2099,0,0,0,0,0");
    ChooseTool(ToolMode::Brush);
    continuous = true;
    SettingsStore(unknown).loadTools();
    EXPECT_TRUE(continuous);
}

TEST_F(ToolboxTest, TheColourStageFollowsEffectAndPen) {
    const auto amount = [] { return GetCurrentRecolourTool()->amount(); };
    SetRecolourAmount(50);
    EXPECT_FLOAT_EQ(amount(), 0.5f);
    ChooseEffect(EffectType::Filter);
    SetFilterAmount(30);
    // The filter's amount counts the other way round: 30 leaves 1 - 0.3 = 0.7.
    EXPECT_FLOAT_EQ(amount(), 0.7f);
    ChooseEffect(EffectType::Water);
    EXPECT_FLOAT_EQ(amount(), 0);
    // Choosing the brush also ends the water, and the 50 from the beginning is still in force, as
    // the last line shows.
    ChooseTool(ToolMode::Brush);
    SetRecolourSuspended(true);
    EXPECT_FLOAT_EQ(amount(), 0);
    SetRecolourSuspended(false);
    EXPECT_FLOAT_EQ(amount(), 0.5f);
}

TEST_F(ToolboxTest, TheOtherEndOfAPenTakesPaintAwayAsRestoreDoes) {
    // Two stages have to change together, the effect and the blending. A cast that doesn't fit
    // gives null and so counts as false.
    const auto takesAway = [] {
        return dynamic_cast<Restore*>(GetCurrentEffectTool().get()) &&
               dynamic_cast<RestoreBlend*>(GetCurrentBlendTool().get());
    };
    EnableTexture();
    // Whether there is a texture at all is left open here. What counts is that the end of the test
    // finds it as it was.
    const bool hasTexture = bool(GetCurrentTextureTool());
    SetRecolourSuspended(true);
    EXPECT_TRUE(takesAway());
    EXPECT_FALSE(GetCurrentTextureTool());
    // A blend mode chosen by the user mustn't win over the one that takes paint away.
    SetBlendMode(2);
    ChooseTool(ToolMode::Stamp);
    EXPECT_TRUE(takesAway());
    ChooseTool(ToolMode::Light);
    EXPECT_TRUE(dynamic_cast<Blender*>(GetCurrentBlendTool().get())) << "light covers the whole picture";
    ChooseTool(ToolMode::Brush);
    SetRecolourSuspended(false);
    EXPECT_FALSE(takesAway());
    EXPECT_EQ(bool(GetCurrentTextureTool()), hasTexture);
}

TEST_F(ToolboxTest, WindowsFollowOnceForEachChange) {
    // Nothing registers this object by hand. Being a ToolboxWatcher is enough to be told of
    // changes.
    struct Window final : ToolboxWatcher {
        void toolboxChanged() override { ++changes; }
        int changes = 0;
    } window;
    struct Panel final : FakePanel {
        Panel() : FakePanel('t', PanelKind::Tool) {}
        // Updating its controls leads to showSettings, so the letter s counts how often the panel
        // really redraws them.
        void apply() override { updateControls(); }
        void showSettings() override { calls += 's'; }
    };
    InstallToolPanel(PanelIndex::Brush, std::make_unique<Panel>());
    calls.clear();
    ChooseEffect(EffectType::Edge);
    EXPECT_EQ(window.changes, 1);
    {
        // As long as this object lives the changes are held back. The three below are told as one
        // when it goes out of scope, so the count rises from 1 to 2.
        const QuietToolbox quiet;
        ChooseTool(ToolMode::Brush);
        ToolPanel(ToolMode::Brush)->apply();
        SetFade(50);
        EXPECT_EQ(window.changes, 1);
        EXPECT_EQ(calls, "");
    }
    EXPECT_EQ(window.changes, 2);
    EXPECT_EQ(calls, "s");
}

TEST_F(ToolboxTest, TakesAColourFromWhereverTheMouseIs) {
    const auto document = ::Testing::openRoom();
    const Zuv::Handle<VumoView> view = document->views()[0];
    // At this zoom one pixel of the picture is one point on the screen, so the distances below can
    // be read as pixels.
    view->setZoom({1, 1}, nullptr, false, true);
    TileHandle plane;
    *document->layerColourPixel(100, 100, plane) = {10, 200, 30, 255};
    // The tile is let go before the program uses the document again.
    plane = {};
    // The palette covers the point 450, 350, which is clicked further down.
    const Window palette = Window::create(WindowClass::Floating, {}, {400, 300, 500, 400});
    palette.show();
    settle();
    ChooseTool(ToolMode::Fill);

    // The option key alone turns the fill into a colour pick for as long as it is held. The click
    // takes the colour and gives the fill back, and the document counts as unchanged.
    moveTo(::Testing::onWorkspace(*view, 90, 100), OptionKey);
    EXPECT_EQ(Toolbox().toolMode, ToolMode::ColourPick);
    click(::Testing::onWorkspace(*view, 100, 100), 1, OptionKey);
    EXPECT_EQ(Toolbox().recolourColour, (RgbPixel{10, 200, 30}));
    EXPECT_EQ(Toolbox().toolMode, ToolMode::Fill);
    EXPECT_FALSE(document->isModified());

    moveTo(::Testing::onWorkspace(*view, 90, 100));
    ToggleColourPick();
    // This point belongs to no document, so the colour has to come from the window that shows
    // there.
    click({450, 350});
    const RgbPixel window = Toolbox().recolourColour;
    EXPECT_TRUE(window.red == window.green && window.red > 200) << "the palette's grey";
    ToggleColourPick();
    // The mouse now rests on the green pixel, whose colour would be taken by a click. Escape has
    // to leave the palette's grey in place.
    moveTo(::Testing::onWorkspace(*view, 100, 100));
    key(KeyChar::Escape);
    EXPECT_EQ(Toolbox().recolourColour, window);
    EXPECT_EQ(Toolbox().toolMode, ToolMode::Fill);
    palette.dispose();
}

TEST_F(ToolboxTest, LocksConfineWhatTheBrushPaints) {
    const auto document = ::Testing::openRoom();
    const Zuv::Handle<VumoView> view = document->views()[0];
    view->setZoom({1, 1}, nullptr, false, true);
    const std::uint16_t oak = document->createMaterial(L"Oak", {120, 90, 60}, false, false);
    TileHandle plane, mask;
    // The oak covers x from 100 to 149 and y from 80 to 119. Each pixel needs both the number of
    // the material and its alpha.
    for (int y = 80; y < 120; ++y)
        for (int x = 100; x < 150; ++x) {
            *document->layerMaterialPixel(x, y, plane) = oak;
            *document->layerMaterialAlphaPixel(x, y, mask) = 255;
        }
    plane = {}, mask = {};
    settle();
    // White has a high red as well, so the low green is what tells the red paint from a bare page.
    const auto isRed = [&](int x, int y) {
        const RgbaPixel colour = document->compositeColourAt(x, y);
        return colour.red > 200 && colour.green < 128;
    };
    SetLocks(MaterialLock);
    // The stroke starts on the oak at 120 and leaves it at 150. So 130 takes the paint and 170
    // doesn't, until the same stroke is made without the lock.
    drag(::Testing::onWorkspace(*view, 120, 100), ::Testing::onWorkspace(*view, 200, 100));
    EXPECT_TRUE(isRed(130, 100));
    EXPECT_FALSE(isRed(170, 100));
    ClearLocks();
    drag(::Testing::onWorkspace(*view, 120, 100), ::Testing::onWorkspace(*view, 200, 100));
    EXPECT_TRUE(isRed(170, 100));
}

TEST_F(ToolboxTest, KeysChangeTheBrushAlsoWhileSomebodyTypesIntoItsToolbar) {
    const int before = BrushPanel()->settings.brush.size;
    // An empty result means that the key isn't meant for the tool. Otherwise the result is the
    // action itself, which the caller still has to run.
    EXPECT_FALSE(typingRules().toolKey(']', 0)) << "another window has the keys";
    const Window toolbar = TheApp().lasting<CToolbarContainer>().window();
    toolbar.show();
    Window::setUserFocus(toolbar);
    // Digits belong to the text field that somebody types into, even though the bracket keys go to
    // the brush.
    EXPECT_FALSE(typingRules().toolKey('5', 0));
    ASSERT_TRUE(typingRules().toolKey(']', 0));
    typingRules().toolKey(']', 0)();
    EXPECT_GT(BrushPanel()->settings.brush.size, before);
    ChooseTool(ToolMode::Fill);
    EXPECT_FALSE(typingRules().toolKey(']', 0));
}

TEST_F(ToolboxTest, TheListOfCutoutsComesAndGoesWithTheirSettings) {
    ChooseTool(ToolMode::Cutout);
    auto& toolbar = TheApp().lasting<CToolbarContainer>();
    toolbar.show();
    settle();
    for (const bool show : {true, false}) {
        // The same button opens and closes, so the first click has to show both palettes and the
        // second has to hide them.
        click(toolbar.window().findControl({program().signature, 2}));
        for (const Code command : {"sAdv"_code, "cmOn"_code})
            EXPECT_EQ(FindPalette(command)->window.isVisible(), show);
    }
}

TEST_F(ToolboxTest, TheBrushStepsWithinItsLimits) {
    CSetBrush& settings = BrushPanel()->settings;
    // A step is 5 at a size of 6 and grows with the size, to 20 at 400. From 990 it would pass the
    // limit, so it stops at 1000.
    const struct {
        int size;
        void (CSetBrush::*step)();
        int then;
    } cases[] = {{6, &CSetBrush::decreaseSize, 1},
                 {990, &CSetBrush::increaseSize, 1000},
                 {400, &CSetBrush::increaseSize, 420}};
    for (const auto& c : cases) {
        settings.brush.size = c.size;
        (settings.*c.step)();
        EXPECT_EQ(settings.brush.size, c.then);
    }
    // This value is already below the least that a step leads to. Cutting it off at that limit
    // would make the brush larger, so it has to stay.
    settings.brush.sizeDocPercent = 0.5;
    settings.decreaseSize();
    EXPECT_EQ(settings.brush.sizeDocPercent, 0.5) << "smaller isn't larger";
}

}  // namespace
