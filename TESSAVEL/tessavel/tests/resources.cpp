/*
 * Checks that the resources fit the code that uses them. The first test walks through the
 * interface files, builds each menu bar or window and looks up the controls that the table of
 * windows lists for it. The second scans the program's sources for numbers of texts and asks for
 * each of those texts, and the third asks for the icons of tools, effects and styles. Most
 * failures are only recorded, so that one run reports as many gaps as possible.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <span>

#include "platform/files.h"
#include "platform/interfacefile.h"
#include "tessavel/aboutwindow.h"
#include "tessavel/colourpicker/colourpickerwindow.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutrename.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/exportdialog/exportdialog.h"
#include "tessavel/helpassistant/helpassistant.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/layers/layerproperties.h"
#include "tessavel/librarybuilder/libbuilder.h"
#include "tessavel/librarybuilder/libbuilderprogress.h"
#include "tessavel/materials/hotspotlink.h"
#include "tessavel/materials/materialswindow.h"
#include "tessavel/navigator/navigator.h"
#include "tessavel/newdocument/newvumofile.h"
#include "tessavel/preferences/preferencesdialog.h"
#include "tessavel/properties/extentdialog.h"
#include "tessavel/properties/fileproperties.h"
#include "tessavel/properties/modelsizedialog.h"
#include "tessavel/properties/viewparameters.h"
#include "tessavel/shortcuts/shortcutsdialog.h"
#include "tessavel/splashwindow.h"
#include "tessavel/stereo/stereopairdialog.h"
#include "tessavel/stylebrowser/newitemdialogs.h"
#include "tessavel/stylebrowser/propertiesdialogs.h"
#include "tessavel/stylebrowser/stylebrowserimp.h"
#include "tessavel/stylebrowser/stylepictures.h"
#include "tessavel/stylebrowser/styleselector.h"
#include "tessavel/stylerecorder/saverecordedstyles.h"
#include "tessavel/stylerecorder/stylerecorderimp.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/construct/setconstruct.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/dynamics/brushdynamics.h"
#include "tessavel/tools/edge/setedge.h"
#include "tessavel/tools/fade/setfade.h"
#include "tessavel/tools/fill/setfill.h"
#include "tessavel/tools/filter/histogramdialog.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/grain/grainthumb.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/light/setlight.h"
#include "tessavel/tools/matte/lockpalette.h"
#include "tessavel/tools/multicutout/setmulticutout.h"
#include "tessavel/tools/multifill/setmultifill.h"
#include "tessavel/tools/painter/marksdialog.h"
#include "tessavel/tools/painter/setpainter.h"
#include "tessavel/tools/pen/setpen.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/stamp/setstamp.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/texture/texturethumb.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbarcontainer2.h"
#include "tessavel/tools/toolboxwindows.h"
#include "tessavel/tools/urldialog.h"
#include "tessavel/tools/water/setwater.h"
#include "tessavel/web/downloadprogress.h"
#include "toolkit/filenameview.h"
#include "tvlmain/styles/stylethumb.h"
#include "zuvcore/messages.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

// Every window of the interface files, with the numbers by which its class finds its controls. Windows that
// show views of the program's own have a function that registers their classes.
struct WindowRow {
    // Takes arrays and vectors alike, as it needs only begin and end. The numbers are copied
    // because many rows pass a temporary vector that is gone once the row is built.
    template <class Ids>
    WindowRow(const char* itsFile, const char* itsWindow, const Ids& ids, void (*views)() = nullptr)
        : file(itsFile),
          window(itsWindow),
          controlIds(std::begin(ids), std::end(ids)),
          registerViews(views) {}

    // Compared with the name of the folder that holds the interface file, upper and lower case
    // included.
    const char* file;
    // Compared with the file's name without its extension, and also the name under which the
    // window is created.
    const char* window;
    // May be empty; the test then checks only that the window can be created.
    std::vector<int> controlIds;
    // Null if the window needs no classes registered. Several rows can share one function, as
    // three of the brush windows do, so it has to bear being called repeatedly.
    void (*registerViews)();
};
// A row has room for one function only, so this one joins the two registrations that the grain
// window needs.
void registerGrainViews() {
    ZuvHIObject::registerSubclass<GrainThumb>(GrainThumb::ClassId);
    RegisterFilenameView();
}
void registerTextureViews() {
    ZuvHIObject::registerSubclass<TextureThumb>(TextureThumb::ClassId);
    RegisterFilenameView();
}

// For windows that show two groups of controls. Panel is deduced from the arguments, so both have
// to be spans over rows of the same panel. Numbers that occur in both groups stay in twice, which
// merely means looking up the same control again.
template <class Panel>
std::vector<int> controlsOfBoth(std::span<const ControlRow<Panel>> a, std::span<const ControlRow<Panel>> b) {
    std::vector<int> ids = ControlIds(a);
    for (const int id : ControlIds(b)) ids.push_back(id);
    return ids;
}
// A row is found by file and window together, since window names repeat: EffectAdvanced exists for
// the brush, the pen and the stamp. The first match counts, so each pair should occur once. A new
// window needs a row here, or the test fails for its file.
const WindowRow windows[] = {
    {"about", "AboutWindow", AboutWindow::controlIds},
    {"brushsettings", "BrushAdvanced", ControlIds(SetBrush::advancedRows())},
    {"brushsettings", "BrushEffect", ControlIds(SetBrush::sizeRows()), SetBrush::registerViews},
    {"brushsettings", "BrushToolbar", controlsOfBoth(SetBrush::sizeRows(), SetBrush::shapeRows()),
     SetBrush::registerViews},
    {"brushsettings", "EffectAdvanced", controlsOfBoth(SetBrush::shapeRows(), SetBrush::advancedRows()),
     SetBrush::registerViews},
    {"colourmanagement", "ColourManagement", std::vector<int>()},  // the toolkit's, and tested there
    {"colourpicker", "colourpicker", ColourPickerWindow::controlIds, ColourPickerWindow::registerViews},
    {"constructsettings", "ConstructAdvanced", ControlIds(SetConstruct::advancedRows())},
    {"constructsettings", "ConstructToolbar", ControlIds(SetConstruct::toolbarRows())},
    {"cutoutmanager", "Cutoutmanager", CutoutManager::controlIds()},
    {"cutoutmanager", "Rename", CutoutRename::controlIds},
    {"dynamicsettings", "DynamicSettings", ControlIds(CSetBrushDynamics::controlRows())},
    {"edgesettings", "EdgeAdvanced", ControlIds(SetEdge::advancedRows())},
    {"edgesettings", "EdgeToolbar", ControlIds(SetEdge::toolbarRows())},
    {"fadesettings", "FadeSettings", ControlIds(SetFog::controlRows())},
    {"fileproperties", "FileProperties", FileProperties::controlIds, [] { RegisterFilenameView(); }},
    {"fileproperties", "SetModelSize", ModelSizeDialog::controlIds},
    {"fileproperties", "ViewParam", ViewParameters::controlIds},
    {"fillsettings", "FillEffect", ControlIds(SetFill::controlRows())},
    {"fillsettings", "FillToolbar", ControlIds(SetFill::controlRows())},
    {"filtersettings", "FilterAdvanced", ControlIds(SetFilter::advancedRows())},
    {"filtersettings", "FilterToolbar", ControlIds(SetFilter::toolbarRows())},
    {"filtersettings", "Histogram", HistogramDialog::controlIds, HistogramDialog::registerViews},
    {"grain", "GrainSettings", ControlIds(SetGrain::controlRows()), registerGrainViews},
    {"helpassistant", "HelpAssistant", HelpAssistant::controlIds},
    {"imageextent", "ImageExtent", CExtentDlg::controlIds},
    {"layermanager", "Layermanager", LayerManager::controlIds},
    {"layermanager", "Layerproperties", LayerPropertiesDialog::controlIds},
    {"libbuilder", "LibraryBuilder", LibBuilder::controlIds, LibBuilder::registerViews},
    {"libbuilder", "Progress", LibBuilderProgress::controlIds},
    {"lightsettings", "LightAdvanced", ControlIds(SetLight::advancedRows())},
    {"lightsettings", "LightToolbar", ControlIds(SetLight::toolbarRows())},
    {"materials", "MatHotspotLink", CDlgMatHotLink::controlIds},
    {"materials", "MatWindow", CWndMatInfo::controlIds},
    {"mattesettings", "MatteSettings", LockPalette::controlIds()},
    {"montagesettings", "CutoutAdvanced", ControlIds(SetCutout::advancedRows()), SetCutout::registerViews},
    {"montagesettings", "CutoutToolbar", ControlIds(SetCutout::toolbarRows()), SetCutout::registerViews},
    {"multifillsettings", "MultiFillToolbar", ControlIds(SetMultiFill::controlRows())},
    {"multicutout", "MultiCutoutAdvanced", ControlIds(SetMultiCutout::advancedRows())},
    {"multicutout", "MultiCutoutToolbar", ControlIds(SetMultiCutout::toolbarRows())},
    {"multiplemarks", "MultipleMarks", ControlIds(SetMultiMark::controlRows()), SetMultiMark::registerViews},
    {"navigator", "NavigateAdvanced", Navigator::controlIds(), Navigator::registerViews},
    {"navigator", "NavigateToolbar", Navigator::toolbarIds},
    {"newfile", "NewFile", NewVumoFile::controlIds},
    {"paintersettings", "PainterAdvanced", ControlIds(SetPainter::advancedRows())},
    {"paintersettings", "PainterToolbar", ControlIds(SetPainter::toolbarRows()), SetPainter::registerViews},
    {"pensettings", "EffectAdvanced", ControlIds(SetPen::detailRows())},
    {"pensettings", "PenEffect", ControlIds(SetPen::typeRows())},
    {"pensettings", "PenToolbar", ControlIds(SetPen::detailRows())},
    {"preferences", "Preferences", DlgPreferences::controlIds},
    {"preferences", "Shortcuts", DlgShortcuts::controlIds},
    {"restoresettings", "RestoreToolbar", std::vector<int>()},
    {"settings", "AdvancedSettings", DualViewDialog::controlIds},
    {"settings", "ColourAndTexture", DualViewDialog::controlIds},
    {"settings", "GrainAndFade", DualViewDialog::controlIds},
    {"settings", "EnterURL", UrlDialogControlIds},
    {"smudgesettings", "SmudgeAdvanced", ControlIds(SetWater::advancedRows())},
    {"smudgesettings", "SmudgeToolbar", ControlIds(SetWater::toolbarRows())},
    {"splash", "SplashWindow", SplashWindow::controlIds},
    {"stampsettings", "EffectAdvanced", controlsOfBoth(SetStamp::sizeRows(), SetStamp::strokeRows())},
    {"stampsettings", "StampAdvanced", ControlIds(SetStamp::strokeRows())},
    {"stampsettings", "StampEffect", ControlIds(SetStamp::imageRows()), SetStamp::registerViews},
    {"stampsettings", "StampToolbar", controlsOfBoth(SetStamp::imageRows(), SetStamp::sizeRows()),
     SetStamp::registerViews},
    {"stereo", "StereoPair", StereoPairDialog::controlIds},
    {"stylebrowser", "CategoryProperties", CatPropertiesDialogImp::controlIds},
    {"stylebrowser", "LibraryProperties", LibPropertiesDialogImp::controlIds,
     LibPropertiesDialogImp::registerViews},
    {"stylebrowser", "NewCategory", AddCategoryDialogImp::controlIds},
    {"stylebrowser", "NewStyle", AddStyleDialogImp::controlIds()},
    {"stylebrowser", "StyleProperties", StylePropertiesDialogImp::controlIds()},
    {"stylerecorder", "SaveRecordedStyles", SaveRecordedStylesDialogImp::controlIds},
    {"stylerecorder", "StyleRecorder", StyleRecorderImp::controlIds},
    {"stylebrowser", "BrowserWindow", StyleBrowserImp::controlIds(), StyleBrowserImp::registerViews},
    {"stylebrowser", "UpdatingBitmaps", UpdateThumbnailsProgressImp::controlIds},
    {"styleselector", "StyleSelector", StyleSelector::controlIds()},
    {"tessavel", "RasterExport", ExportDialogControlIds},
    {"tessavel", "VumoWindow", VumoView::controlIds},
    {"texturesettings", "TextureSettings", ControlIds(SetTexture::controlRows()), registerTextureViews},
    {"toolbarcontainer", "toolbarcontainer", CToolbarContainer::controlIds, CToolbarContainer::registerViews},
    {"toolbarcontainer", "toolbarcontainer2", ControlIds(CToolbarContainer2::controlRows())},
    {"toolbox", "Locks", CWndToolboxLocks::controlIds()},
    {"toolbox", "Toolbox", CWndToolbox::controlIds()},
    {"urldownload", "Progress", URLDownloadProgress::controlIds},
};

// A file that can't be read is recorded as a failure, but the caller carries on with whatever was
// read. ASSERT_EQ wouldn't compile here, as it returns without a value.
std::string contentsOf(const fs::path& file) {
    std::string contents;
    EXPECT_EQ(readFile(file, contents), NoError) << file;
    return contents;
}

// The point belongs to a word so that 1.5 stays in one piece and isn't taken for the whole numbers
// 1 and 5. Without the cast, bytes above 127 could reach isalnum as negative values, for which it
// is undefined.
bool isWordSign(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '.'; }

// Numbers in the code that must be those of texts: they are as large as only those are, or given to a
// function that takes nothing else.
std::vector<std::uint32_t> textNumbers(const std::string& code) {
    static constexpr std::string_view functions[] = {"MessageText",   "GetResourceString", "AlertMessage",
                                                     "BeginProgress", "ShowStatusMessage", "ErrorMessage"};
    std::vector<std::uint32_t> found;
    // In "MessageText(120)" the bracket leaves the word alone, so 120 is judged with MessageText
    // before it. Any other sign, even a space or a comma, clears it: in "MessageText(a, 120)" the
    // number stands alone and is too small to count.
    std::string word;  // the last one, up to an opening bracket
    for (std::size_t i = 0; i < code.size();) {
        // Numbers in line comments don't count. A comment on the last line may have no line break
        // after it; find then returns npos, which min brings back to the end of the code.
        if (code.compare(i, 2, "//") == 0) i = std::min(code.find('\n', i), code.size());
        const std::size_t from = i;
        while (i < code.size() && isWordSign(code[i])) ++i;
        if (i == from) {
            // The check of i is needed because skipping a comment can have led to the very end.
            if (i < code.size() && code[i] != '(') word.clear();
            ++i;
            continue;
        }
        const std::string token = code.substr(from, i - from);
        // Only plain decimal digits pass, so 0x10 or 12u is no number here. At most six digits
        // keep the value within 32 bits and stoul from throwing.
        if (token.find_first_not_of("0123456789") == token.npos && token.size() < 7) {
            const auto number = static_cast<std::uint32_t>(std::stoul(token));
            // Counts 10000 to 33999 and 90000 to 99999. A number such as 34000 is picked up only
            // as the first argument of one of the functions above.
            const bool isLarge = (number >= 10000 && number < 34000) || (number >= 90000 && number < 100000);
            if ((isLarge && word != "create") || std::ranges::count(functions, word))  // menus have ids, too
                found.push_back(number);
        }
        // Set only after the number was judged, which thus sees the word before it and not itself.
        word = token;
    }
    return found;
}

class Resources : public testing::Test, protected Testing::Session {};

TEST_F(Resources, EveryInterfaceFileHoldsWhatItsWindowLooksFor) {
    for (const auto& entry : fs::recursive_directory_iterator(resource("interface"))) {
        if (!entry.is_regular_file()) continue;
        // The layout is one folder per interface file, with one file per window or menu bar in it:
        // BrushToolbar in brushsettings gives the pair that the table is searched for.
        const std::string folder = entry.path().parent_path().filename(), name = entry.path().stem();
        SCOPED_TRACE(folder + "/" + name);
        const std::string contents = contentsOf(entry.path());
        // Stepping on by one leaves the match just handled, or find would return the same place
        // forever.
        for (std::size_t at = 0; (at = contents.find("iconNumber", at)) != contents.npos; ++at) {
            // "<number>" has 8 characters, so the text starts at the first digit, and stoi stops
            // at the tag that follows. This relies on every iconNumber having its number after it.
            const int number = std::stoi(contents.substr(contents.find("<number>", at) + 8));
            EXPECT_TRUE(Icon::numbered(number)) << "no icon " << number;
        }

        InterfaceFile file;
        // Unlike the expectations, a failed ASSERT leaves the whole test, and the remaining files
        // go unchecked.
        ASSERT_EQ(InterfaceFile::open(folder, file), NoError);
        // Menu bars have no row in the table; it is enough that they can be created.
        if (contents.find("QMenuBar") != contents.npos) {
            Menu menu;
            EXPECT_EQ(file.createMenu(name, menu), NoError);
            menu.dispose();
            continue;
        }
        const auto* row = std::ranges::find_if(
            windows, [&](const WindowRow& r) { return folder == r.file && name == r.window; });
        if (row == std::end(windows)) {
            // Goes on with the next file, so that one run names all windows that lack a row.
            ADD_FAILURE() << "has no row in the table above";
            continue;
        }
        // Has to come before createWindow, which needs the classes of the program's own views to
        // build them.
        if (row->registerViews) row->registerViews();
        Window window;
        ASSERT_EQ(file.createWindow(name, window), NoError);
        // A control is identified by the program's signature together with its number, so one with
        // the right number but another signature isn't found.
        for (const int id : row->controlIds)
            EXPECT_TRUE(window.findControl({program().signature, id})) << "no control " << id;
        window.dispose();
    }
}

TEST_F(Resources, EveryTextThatTheSourcesAskForIsThere) {
    // The sources are read from the source tree when the test runs, three levels above the test
    // data.
    const fs::path root = fs::path(TEST_DATA) / "../../..";
    std::size_t found = 0;
    for (const char* folder : {"TESSAVEL/tessavel", "TESSAVEL/tvlmain", "lib/toolkit"})
        for (const auto& entry : fs::recursive_directory_iterator(root / folder)) {
            const std::string path = entry.path(), extension = entry.path().extension();
            // The search for "/tests/" starts behind the root, because the path of the root may
            // contain it as well and would then exclude every file.
            if ((extension != ".cpp" && extension != ".h") ||
                path.find("/tests/", root.string().size()) != path.npos)
                continue;
            const std::string code = contentsOf(path);
            // Leaving out the first letter finds both Message and message. Files with neither word
            // are skipped as a whole, so that their large numbers aren't taken for those of texts.
            if (code.find("essage") == code.npos && code.find("ProgressLevel") == code.npos) continue;
            for (const std::uint32_t number : textNumbers(code)) {
                std::wstring text;
                EXPECT_TRUE(Zuv::GetResourceString(number, text)) << path << " asks for text " << number;
                ++found;
            }
        }
    // Without this the test would also pass if the scan recognised no numbers at all. A text that
    // is asked for in several places counts each time.
    EXPECT_GT(found, 50u);
}

TEST_F(Resources, StylesHaveAnIconForEachTool) {
    // Shared by all calls below; only what they return is checked, not what they leave in here.
    ThumbInfo info;
    // A tool whose row has no icon passes without being asked for one. The mode is printed as a
    // number to tell which row failed.
    for (const ToolRow& tool : Tools())
        EXPECT_TRUE(!tool.icon || ToolIcon(tool.mode, info)) << int(tool.mode);
    for (const EffectRow& effect : Effects())
        EXPECT_TRUE(!effect.icon || EffectIcon(effect.type, info)) << int(effect.type);
    // These are functions, called without a condition as there is no row that could exempt them.
    // The list compiles only while all three have the same type.
    for (const auto icon : {StyleIcon, DefaultStyleThumb, SecondDefaultThumb}) EXPECT_TRUE(icon(info));
}

}  // namespace
