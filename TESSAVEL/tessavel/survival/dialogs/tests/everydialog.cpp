/*
 * Opens the program's dialogs from a table of rows, works the controls in each and leaves it by
 * Cancel, Escape or agreement. The tests call walkAll, which hands each fitting row to walk; that
 * one calls the row's open, and the dialog that appears comes back through answers.inDialog to
 * use. There the state and the pixels are kept before anything is touched, and walk compares them
 * once the dialog is gone. The members row, way, left, current and nextReply link walk with use,
 * so they hold good for one walk at a time.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <map>
#include <optional>
#include <set>

#include "platform/control.h"
#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/input.h"
#include "platform/preferences.h"
#include "platform/program.h"
#include "platform/testing/anything.h"
#include "platform/testing/driver.h"
#include "platform/testing/webserver.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/materials/materialswindow.h"
#include "tessavel/palettes.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/stylebrowserimp.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/stylerecorder/stylerecorder.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/testing/waystopaint.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/painter/setpainter.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/styles/toolskept.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

// Each dialog and sheet, opened as a user does it. Whatever he does there, everything is as it was when he
// doesn't agree in the end; and when he does, undo takes the picture back.

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

// Bits, so that a row can name several places while walkAll is given just one of them: Documents
// is 2 | 4 = 6, and Always adds the 1 of NoDocument.
enum Where : unsigned { NoDocument = 1, Flat = 2, Panorama = 4, Documents = Flat | Panorama, Always = 7 };

// A dialog, or one page of it.
struct DialogRow {
    std::string name;  // that of its interface file, if it has one
    unsigned where;    // it can be opened
    // Runs before the dialog exists, whereas begin and end get the open window from use.
    std::function<void()> open;
    std::function<void(Window)> begin = {};  // turns to the page
    std::function<void(Window)> end = {};    // enters what OK needs
    bool actsAtOnce = false;                 // has no Cancel
    bool isKnown = false;                    // from the row before: only what OK does is another thing
};

// Texts by what they are about.
using State = std::map<std::string, std::string>;

// Flattens nested dictionaries into one entry for each leaf, so that expectSame can name the
// single value that changed: an item Left in a dictionary Window under "preference" is kept as
// preference/Window/Left. Whatever isn't a dictionary, an array for instance, is a leaf and
// becomes one text.
void add(State& state, const std::string& name, const PropertyValue& value) {
    if (const auto* dictionary = std::get_if<PropertyDictionaryRef>(&value)) {
        for (const auto& [key, item] : (*dictionary)->items)
            add(state, name + '/' + Zuv::WideToUtf8(key), item);
    } else {
        std::string xml;
        writePropertyList(value, xml);
        // Leaves out what comes ahead of the plist element, which says nothing about the value.
        state[name] = xml.substr(xml.find("<plist"));
    }
}

// Items are numbered from 1. One without a command isn't noted itself, but its submenu is gone
// through, and everything ends up in the same flat state. A shortcut changed in a dialog thus
// shows as another text under that command's number.
void addKeys(State& state, Menu menu) {
    for (int i = 1; i <= menu.itemCount(); ++i) {
        const MenuItem item = menu.item(i);
        if (item.command())
            state["key of " + std::to_string(item.command())] = Zuv::WideToUtf8(item.keyText());
        if (item.submenu()) addKeys(state, item.submenu());
    }
}

// Some of the menus' commands are hidden otherwise.
struct WithAllMenus {
    WithAllMenus() { setenv("TESSAVELDEBUG", "1", 1); }
    ~WithAllMenus() { unsetenv("TESSAVELDEBUG"); }
};

// WithAllMenus stands ahead of Session among the bases, so it is constructed before it and
// destroyed after it. The variable is therefore set for as long as the session lives.
class EveryDialog : public testing::Test, private WithAllMenus, protected ::Testing::Session {
protected:
    EveryDialog() {
        // This creates folder too, as the parent of the pictures' directory, which has to be done
        // before it can become the current one.
        fs::create_directories(picture.parent_path());
        fs::copy_file(fs::path(TEST_DATA) / "../../../../../samples/styles/leaf.png", picture);
        fs::current_path(folder);       // where file dialogs begin
        setenv("PATH", "/nowhere", 1);  // no web browser opens
        server.answers["/slow.png"] = {.isSilent = true};
        answers.inDialog = [this](Window dialog) { use(dialog); };
        answers.patience = 20;
        for (const auto& file : fs::recursive_directory_iterator(resource("interface")))
            if (file.is_regular_file()) readInterfaceFile(file.path());
    }

    // Palettes and documents have walks of their own.
    void readInterfaceFile(const fs::path& file) {
        // Title and control ids are found by searching the text, without parsing it. A file
        // without a window class, or with that of a palette or a document, is left out. The key is
        // made of directory and file name, such as about/AboutWindow, which is the form in which
        // the rows name their dialogs.
        std::string text;
        EXPECT_EQ(readFile(file, text), NoError);
        // Goes to the quoted name of the property, then past the ends of two tags, the property's
        // and the value's, and takes the text up to the next tag. A property that isn't there
        // gives an empty text.
        const auto valueOf = [&](const char* property, std::size_t from = 0) {  // "<property …><kind>value</"
            std::size_t at = text.find('"' + std::string(property) + '"', from);
            for (int i = 0; i < 2 && at != text.npos; ++i) at = text.find('>', at) + 1;
            return at == text.npos ? std::string() : text.substr(at, text.find('<', at) - at);
        };
        const std::string kind = valueOf("windowClass");
        if (kind.empty() || kind == "floating" || kind == "document") return;
        std::set<int> ids;
        // Moving on by one keeps the next search from finding the same control again. valueOf
        // starts from this very place, so it reads the id of just this control.
        for (std::size_t at = 0; (at = text.find("\"controlId\"", at)) != text.npos; ++at)
            ids.insert(std::stoi(valueOf("controlId", at)));
        interfaceFiles[file.parent_path().filename().string() + '/' + file.stem().string()] = {
            valueOf("windowTitle"), ids};
    }

    // ---- What is open

    static View buttonIn(View in, Code command) {
        // A hidden or disabled view ends the search in all that is inside it, so a button is found
        // only where a user could click it. An empty View means that there is none.
        if (!in.isVisible() || !in.isEnabled()) return {};
        if (Control(in).command() == command) return in;
        for (const View view : in.subviews())
            if (const View found = buttonIn(view, command)) return found;
        return {};
    }
    static void press(Code command) {
        // The first window in which the button shows is taken. That is why rows call show before
        // this: it hides the other palettes, which might have a button with the same command.
        for (Window window = Window::first(); window; window = window.next())
            if (window.isVisible())
                if (const View button = buttonIn(window.contentView(), command)) return click(button);
        ADD_FAILURE() << "no button for it shows";
    }
    static void show(const PaletteWindow& palette) {
        for (const Palette& other : Palettes()) other.window.hide();
        palette.show();
        settle();
    }
    static void pressInToolbar(Window window, const std::string& name) {
        // The toolbar is taken to be the first view to work in the window, and its buttons are
        // known by the names of their deeds, such as "press New Style".
        for (const Deed& deed : deedsWith(viewsToWork(window).front()))
            if (deed.name == "press " + name) return deed.act();
        ADD_FAILURE() << "no " << name << " in the toolbar";
    }
    void chooseFromMenuOf(View view, Point at, const std::wstring& item) {
        // The name must be there before the click, since the menu is answered while the click is
        // still being handled. It is cleared afterwards, or it would apply to later menus too.
        answers.itemNamed = item;
        click(View::convert(at, view, {}), 1, 0, 2);
        answers.itemNamed.clear();
    }

    // With something in it for each of them.
    void openPicture(const RoomCamera& camera) {
        // Supplies what some rows rely on: a material for the hotspot link, a placed cutout for
        // the renaming, and a stroke painted while recording for the saving of recorded styles.
        room = ::Testing::openRoom(camera);
        VumoView* view = room->views().front().get();
        view->window().setBounds(WindowPart::Structure, {700, 60, 1150, 400});
        room->addMaterial(3, L"Oak", {120, 80, 40}, false);
        room->paintingState.undoBuffer()->keepExistingMaterials();
        ResetAllTools();
        ChooseTool(ToolMode::Cutout);
        CutoutSettings settings;
        settings.fileName = Zuv::TextFromPath(picture);
        const CutoutSource source = LoadCutoutSource(settings, nullptr, false);
        CutoutPanel()->settings.installSource(settings.fileName, source, settings.sourceInfo);
        CutoutPanel()->apply();
        click(view->contentView());
        ASSERT_EQ(PlacedCutouts(*room)->cutoutCount(), 1);
        SetStyleRecording(true);
        ChooseTool(ToolMode::Brush);
        const Point middle = middleOf(view->contentView());
        drag({middle.x - 20, middle.y}, {middle.x + 10, middle.y + 5});
        SetStyleRecording(false);
        room->setModified(false);
    }

    StyleLib& library() {
        // Rows share one library: it is looked for by its path and created only if it isn't open.
        StyleLib* open = FindOpenStyleLibrary(folder / "walk.xml");
        return open ? *open : *app.lasting<StyleLibraries>().create(folder / "walk.xml");
    }
    StyleBrowserImp& browser() { return app.lasting<StyleBrowserImp>(); }

    // ---- What it is like

    State state() {
        // Collects what a cancelled dialog must leave alone, as named texts: preferences, tool
        // settings, style libraries, menu keys, documents, windows and the flags of the document.
        // use calls this before the dialog is worked, and walk after it is gone. Pixels are kept
        // apart, in pixelsBefore.
        State now;
        std::string xml;
        PropertyValue preferencesNow;
        // The preferences are read from their file below, so the file has to be up to date first.
        EXPECT_EQ(preferences().synchronise(), NoError);
        if (!readFile(preferences().file(), xml) && !readPropertyList(xml, preferencesNow))
            add(now, "preference", preferencesNow);
        // What file dialogs keep there for themselves doesn't count as a change.
        std::erase_if(now, [](const auto& each) { return each.first.starts_with("preference/FileDialog"); });
        // The tools' settings can be had as a dictionary by saving them into a style. It belongs
        // to a library made just for this, so the open ones aren't touched.
        StyleLib kept(L"kept");
        TsvStyle* style = kept.addCategory(nullptr, L"kept")->addStyle(L"kept");
        SaveToolsWithoutPictures(*style);
        add(now, "tools", style->dictionary());
        for (StyleLib* open : StyleBrowser::current().openLibraries())
            now["library " + Zuv::WideToUtf8(open->location())] = open->xmlData({});
        addKeys(now, Menu::bar());
        now["documents"] = std::to_string(app.documents().size());
        // The dialog being walked is left out of the state taken while it is open. use has emptied
        // current by the time walk takes the other state, so a dialog that stays open shows up as
        // a change.
        for (Window window = Window::first(); window; window = window.next())
            if (window.isVisible() && window != current)
                now["windows"] += Zuv::WideToUtf8(window.title()) + '\n';
        if (room) {
            const UndoBuffer& history = *room->paintingState.undoBuffer();
            now["document"] = std::to_string(room->isModified()) + std::to_string(room->changedBeyondUndo) +
                              std::to_string(history.canUndo()) + std::to_string(history.canRedo());
        }
        return now;
    }
    static void expectSame(const State& before, const State& after) {
        // Entries that went, changed or came are gathered in one text, so that a single failure
        // lists them together.
        std::string changes;
        for (const auto& [name, text] : before) {
            const auto found = after.find(name);
            if (found == after.end())
                changes += name + " is gone\n";
            else if (found->second != text)
                changes += name + " was " + text + " and is " + found->second + '\n';
        }
        for (const auto& [name, text] : after)
            if (!before.contains(name)) changes += name + " is new: " + text + '\n';
        EXPECT_EQ(changes, "");
    }

    // ---- What is done in a dialog

    enum class Way { Cancel, Escape, Agree };

    void use(Window dialog) {
        // A waiting nextReply gets the dialog first and is spent by that, so the reply itself may
        // set the next one. A dialog that comes up inside the walked one, after it or outside a
        // walk is worked once for its title in the whole test, as asked isn't emptied between
        // walks. What remains is the dialog of the row itself.
        if (const auto reply = std::exchange(nextReply, nullptr)) return reply(dialog);
        if (!row || current || left) {  // asked by that dialog, or after it
            note(dialog);
            std::string kind = Zuv::WideToUtf8(dialog.title());
            if (!asked.insert(kind).second) return;
            return workAll(dialog);
        }
        current = dialog;
        // State and pixels are taken before begin, so what is done to reach the page has to be
        // taken back by Cancel as well.
        before = state();
        if (room) pixelsBefore.emplace(*room);
        if (row->begin) row->begin(dialog);
        note(dialog);
        workAll(dialog);
        // This is false if one of the deeds has closed the dialog. walk then opens it again, and
        // workAll passes over that deed.
        left = dialog.isVisible();
        if (way == Way::Agree && row->end) row->end(dialog);
        if (dialog.isVisible()) {
            // To agree, the default button is clicked up to four times, as it may lead to another
            // page before it closes the dialog. On the other ways, a dialog without a Cancel
            // button is left by Escape.
            const View wayOut = dialog.cancelButton();
            if (way == Way::Agree)  // from page to page
                for (int page = 0; page < 4 && dialog.isVisible(); ++page) click(dialog.defaultButton());
            else
                way == Way::Escape || !wayOut ? key(KeyChar::Escape) : click(wayOut);
        }
        current = {};
    }

    // Controls may bring others.
    void workAll(Window dialog) {
        std::vector<View> worked;
        // Goes over the controls until a pass finds no new one. known starts at 1 so that the
        // first pass runs although worked is still empty. With five controls, and two more that
        // these bring up, there are three passes: worked grows to 5, then to 7, and then stays at
        // 7.
        for (std::size_t known = 1; std::exchange(known, worked.size()) != worked.size();)
            for (const View view : viewsToWork(dialog)) {
                if (std::ranges::count(worked, view)) continue;
                worked.push_back(view);
                std::vector<Deed> deeds = deedsWith(view, picture);
                // A walk that isn't thorough keeps just the last deed of each control.
                if (!thorough && deeds.size() > 1) deeds.erase(deeds.begin(), deeds.end() - 1);
                for (const Deed& deed : deeds) {
                    const std::string name = describe(view) + ": " + deed.name;
                    if (endings.contains(name)) continue;
                    SCOPED_TRACE(name);
                    answers.tryAllItems(deed);
                    if (dialog.isVisible()) continue;
                    // Only the row's own dialog is opened again by walk, so only its endings are
                    // worth keeping. Either way there is nothing left to work, and the method
                    // returns.
                    if (dialog == current) endings.insert(name);
                    return;
                }
            }
    }

    // Which of the interface files shows.
    void note(Window dialog) {
        // A file is recognised by its exact set of control ids, and by its title if it gives one.
        // One control more or less in the window, and the file doesn't count as seen.
        std::set<int> ids;
        collectIds(dialog.contentView(), ids);
        const std::string title = Zuv::WideToUtf8(dialog.title());
        for (const auto& [name, known] : interfaceFiles)
            if ((known.first.empty() || known.first == title) && known.second == ids) seen.insert(name);
    }
    static void collectIds(View view, std::set<int>& ids) {
        // Only ids under the program's own signature are collected; any other would keep the two
        // sets from being equal.
        if (view.controlId().signature == program().signature) ids.insert(view.controlId().id);
        for (const View inner : view.subviews()) collectIds(inner, ids);
    }

    // How many there are.
    int undoSteps() const {
        // Everything is undone to count the steps and as many are redone, so the picture ends as
        // it was.
        UndoBuffer& history = *room->paintingState.undoBuffer();
        int steps = 0;
        for (; history.canUndo(); ++steps) history.undo();
        for (int i = 0; i < steps; ++i) history.redo();
        return steps;
    }
    void expectUndone(int steps) {
        // Only what the dialog has added is to be taken back: with three steps before it and five
        // after, walk passes 2. If something was changed beyond undo, the old pixels can't be
        // expected, but redo has to bring back the agreed picture even then.
        UndoBuffer& history = *room->paintingState.undoBuffer();
        const ::Testing::KeptPicture agreed(*room);
        for (int i = 0; i < steps; ++i) history.undo();
        if (!room->changedBeyondUndo) pixelsBefore->expectIn(*room);
        for (int i = 0; i < steps; ++i) history.redo();
        agreed.expectIn(*room);
    }

    void walk(const DialogRow& each, Way out) {
        SCOPED_TRACE(each.name + " left by way " + std::to_string(int(out)));
        SetUndoBufferLimit(std::uint64_t{1} << 28);  // whatever the preferences' dialog has made of it
        // Both flags are part of the state and are cleared here, so that they tell only of this
        // dialog.
        if (room) {
            room->changedBeyondUndo = false;
            room->setModified(false);
        }
        const int stepsBefore = room ? undoSteps() : 0;
        row = &each;
        way = out;
        left = false;
        // Some things end it at once: it is opened again for the others.
        for (std::size_t known = 1; !left && std::exchange(known, endings.size()) != endings.size();) {
            // Another round follows only if this one has found a further deed that closes the
            // dialog. If two deeds do so, the third round passes over both, and left becomes true.
            // If the dialog never opens, no ending is added, the loop stops after one round and
            // the assertion below fails.
            each.open();
            answers.leaveDialogs();
        }
        // Without a row, use doesn't take later dialogs for the one that is walked. A reply that
        // no dialog has asked for mustn't wait for the next walk either: export sets one for a
        // format's settings, which not every format has.
        row = nullptr;
        nextReply = nullptr;
        endings.clear();
        ASSERT_TRUE(left) << "it didn't open";
        // After Cancel or Escape everything has to be the same. After agreement, or in a dialog
        // that acts at once, settings may differ, and only the picture is checked, by undoing the
        // steps that are new.
        if (out != Way::Agree && !each.actsAtOnce) {
            expectSame(before, state());
            if (room) pixelsBefore->expectIn(*room);
        } else if (room) {
            expectUndone(undoSteps() - stepsBefore);
        }
        // The loop goes over a copy, since closing windows can change the program's own list.
        // Without a room, all documents are closed.
        for (const auto& document : CTessavelApp::Documents(app.documents()))
            if (document != room) document->closeWindows();
    }

    void walkAll(Where where) {
        library();
        const char* only = std::getenv("ONLY");  // the rows with that in their name
        // where is a single bit here, while a row may have several. walk keeps a pointer to the
        // row, which stays valid because the vector from rows() lives until the loop ends.
        for (const DialogRow& each : rows()) {
            if (!(each.where & where) || (only && each.name.find(only) == std::string::npos)) continue;
            for (const Way out : {Way::Cancel, Way::Escape, Way::Agree}) {
                if (each.isKnown && out != Way::Agree) continue;
                // All that can be done with each control once, and then a part of it.
                const bool isNew = out == Way::Cancel && (each.where & (where - 1)) == 0;
                // where - 1 has the bits of the places that come before this one. For Panorama it
                // is 4 - 1 = 3, so a row that also opens without a document or over a flat picture
                // isn't new there and gets the shorter treatment. For NoDocument it is 0, and each
                // row is new.
                thorough = isNew || std::getenv("THOROUGH");
                walk(each, out);
            }
            if (interfaceFiles.contains(each.name)) {
                // note fills seen, so the window must have matched its interface file in this walk
                // or an earlier one of the same test.
                EXPECT_TRUE(seen.contains(each.name)) << each.name;
            }
        }
    }
    void walkAllOver(const RoomCamera& camera, Where where) {
        runProgram([&] {
            openPicture(camera);
            walkAll(where);
            room->closeWindows();
        });
    }
    std::size_t exportedFiles() const {
        // The export rows all answer with the name "exported", so files are told apart here only
        // by the extension they end up with.
        std::set<fs::path> files;
        for (const auto& file : fs::directory_iterator(folder))
            if (file.path().stem() == "exported") files.insert(file.path());
        return files.size();
    }

    std::vector<DialogRow> rows();

    // Each test has its own: the program opens the libraries of the one before again.
    const fs::path folder =
        fs::temp_directory_path() / testing::UnitTest::GetInstance()->current_test_info()->name();
    // This must stay after folder, as members are initialised in the order of their declaration.
    const fs::path picture = folder / "pictures/leaf.png";
    WebServer server;
    AnyAnswer answers;
    Zuv::Handle<MacVumoDocument> room;

    const DialogRow* row = nullptr;
    Way way = Way::Cancel;
    bool thorough = true;
    bool left = false;
    std::set<std::string> endings;  // that did so before
    Window current;
    State before;
    std::optional<::Testing::KeptPicture> pixelsBefore;
    // Set just before the step that brings up a dialog; use then hands that dialog over to it
    // instead of working it.
    std::function<void(Window)> nextReply;
    std::set<std::string> asked;                                                  // by a dialog
    std::map<std::string, std::pair<std::string, std::set<int>>> interfaceFiles;  // title, controls
    std::set<std::string> seen;                                                   // of those
};

// Builds the table without opening anything: the actions are functions that walk and use call
// later. So the first test can also call this for the names alone.
std::vector<DialogRow> EveryDialog::rows() {
    const auto menu = [](Code command) { return [command] { EXPECT_TRUE(chooseFromMenuBar(command)); }; };
    const auto answerWith = [](const fs::path& file) {
        return [file](Window) { EXPECT_TRUE(answer({file})); };
    };
    // What its button opens, in the panel of that tool.
    const auto tool = [](ToolMode mode, const PaletteWindow& palette, Code command) {
        return [=] {
            ChooseTool(mode);
            show(palette);
            press(command);
        };
    };
    // With the library, its category or the style in it selected.
    const auto inBrowser = [this](StyleItem::Kind selected, const std::string& button) {
        return [=, this] {
            show(FindPalette("sbOn"_code)->window);
            if (!browser().isToolbarVisible()) browser().toggleToolbar();
            StyleCat& category = *library().categories().front();
            if (category.styles().empty()) category.addStyle(L"Style");
            if (selected == StyleItem::Library) browser().showContainer(&library());
            if (selected == StyleItem::Category) browser().showContainer(&category);
            if (selected == StyleItem::Style) browser().reveal(*category.styles().front());
            browser().window().setBounds(WindowPart::Structure, {0, 450, 1150, 780});
            pass(0.2);  // the toolbar follows a bit later
            pressInToolbar(browser().window(), button);
        };
    };
    std::vector<DialogRow> all{
        {"about/AboutWindow", Always, menu("abou"_code)},
        {"colourmanagement/ColourManagement", Always, menu("cMan"_code)},
        {"preferences/Preferences", Always, menu("pref"_code)},
        {"preferences/Shortcuts", Always, menu("kbSh"_code)},
        {"fileproperties/FileProperties", Documents, menu("pRop"_code)},
        {"fileproperties/SetModelSize", Documents, menu("mSiz"_code)},
        {"fileproperties/ViewParam", Documents, menu("vPar"_code)},
        {"stereo/StereoPair", Documents, menu("stIm"_code)},
        {"page setup", Documents, menu("page"_code)},
        {"print", Documents, menu("prnt"_code)},
        {"open", Always, menu("open"_code)},
        {"save as", Documents, menu("svas"_code), {}, answerWith(folder / "saved.vmx")},
        {"import", Documents, menu("iMpo"_code)},
        {"run a script", Always, menu("rCom"_code)},
        {"run a script on a folder", Always, menu("rCmf"_code)},

        {"cutoutmanager/Rename", Documents,
         [this] {
             show(PaletteOf<CutoutManager>);
             const auto& list = app.lasting<CutoutManager>().list();
             const Rect first = list.rowRect(1);
             chooseFromMenuOf(list.listView(), {120, first.y + first.height / 2}, L"Rename…");
         }},
        {"layermanager/Layerproperties", Documents,
         [] {
             show(PaletteOf<LayerManager>);
             press("lPro"_code);
         }},
        {"materials/MatHotspotLink", Panorama,
         [this] {
             show(PaletteOf<CWndMatInfo>);
             auto& list = app.lasting<CWndMatInfo>().list();
             const Rect first = list.rowRect(1);
             click(View::convert({60, first.y + first.height / 2}, list.listView(), {}));
             press("mLnk"_code);
         }},
        {"filtersettings/Histogram", Documents,
         [] {
             ChooseEffect(EffectType::Filter);
             FilterPanel()->settings.filter.kind = FilterSettings::Brightness;
             FilterPanel()->apply();
             show(PaletteOf<AdvancedSettings>);
             press("fHis"_code);
         }},
        {"multiplemarks/MultipleMarks", Always,
         [open = tool(ToolMode::Painter, PaletteOf<CToolbarContainer>, "PaDf"_code)] {
             PainterPanel()->settings.change(&PainterSettings::shape, +PainterSettings::Images);
             PainterPanel()->apply();
             open();
         }},
        {"marks of the stamp", Always, tool(ToolMode::Stamp, PaletteOf<CToolbarContainer>, "StDf"_code)},
        {"settings/EnterURL",
         Always,
         [open = tool(ToolMode::Brush, PaletteOf<GrainFade>, "GrUr"_code)] {
             // The grain is set to a raster and enabled before open presses the button, since
             // press passes over buttons that are hidden or disabled.
             GrainPanel()->settings.grain.type = GrainSettings::Raster;
             GrainPanel()->apply();
             EnableGrain();
             open();
         },
         {},
         [this](Window dialog) {
             click(Control(dialog.findControl({program().signature, 1})), 3);
             // The address is on the test's own server, so nothing outside is asked for.
             type(server.address("/slow.png"));
         }},
        {"styleselector/StyleSelector", Always, menu("sSel"_code), {}, {}, true},
        {"stylebrowser/NewCategory", Always, inBrowser(StyleItem::Library, "New Category")},
        {"stylebrowser/NewStyle", Always, inBrowser(StyleItem::Category, "New Style")},
        {"stylebrowser/LibraryProperties", Always, inBrowser(StyleItem::Library, "Properties")},
        {"stylebrowser/CategoryProperties", Always, inBrowser(StyleItem::Category, "Properties")},
        {"stylebrowser/StyleProperties", Always, inBrowser(StyleItem::Style, "Properties")},
        {"stylerecorder/SaveRecordedStyles", Documents,
         [] {
             show(FindPalette("sSre"_code)->window);
             press("srSa"_code);
         }},
    };
    for (int kind = 0; kind < 3; ++kind)
        all.push_back({"newfile/NewFile", Always, menu("new "_code), [=](Window dialog) {
                           // Chooses the kind and goes on to the next page. note comes after
                           // begin, so it is this page that is compared with the interface file.
                           const View kinds = dialog.findControl({program().signature, 101});
                           deedsWith(kinds).at(std::size_t(kind)).act();
                           click(dialog.defaultButton());
                       }});
    for (int kind = 1; kind <= 4; ++kind)
        all.push_back({"libbuilder/LibraryBuilder", kind == 1 ? Always : NoDocument,
                       [this] {
                           show(FindPalette("sbOn"_code)->window);
                           const View tree = browser().window().findControl({program().signature, 1});
                           chooseFromMenuOf(tree, {60, 10}, L"New Library from Folder…");
                       },
                       [=, this](Window dialog) {
                           // The reply has to be in place before the press, which brings up the
                           // file dialog.
                           nextReply = answerWith(picture.parent_path());
                           press("BrIm"_code);
                           Control(dialog.findControl({program().signature, 102})).setValue(kind);
                           click(dialog.defaultButton());
                       },
                       [=, this](Window dialog) {
                           while (!buttonIn(dialog.contentView(), "BrLb"_code)) click(dialog.defaultButton());
                           // Each kind writes a file of its own, from made1.xml to made4.xml.
                           // Kinds 3 and 4 are walked only to agree, as they count as known.
                           nextReply = answerWith(folder / ("made" + std::to_string(kind) + ".xml"));
                           press("BrLb"_code);
                       },
                       false, kind > 2});
    // With ten formats there would be 13 rows, 0 to 12, and the last is for panoramas only. A flat
    // picture then gets 12 and a panorama 13, which is what the tests expect to find as files.
    const int formats =
        int(exportFormats().size()) + 3;  // with layers, with depth, and the last as a panorama
    for (int format = 0; format < formats; ++format) {
        const auto choose = [=, this](Window dialog) {
            for (const View view : dialog.contentView().subviews())
                if (Control(view).kind() == ControlKind::PopUpButton) {
                    // item says which entry to take from the list that the click opens. It goes
                    // back to -1 at once, so that other lists aren't answered with it.
                    answers.item = format;
                    click(view);
                    answers.item = -1;
                }
        };
        all.push_back({"tessavel/RasterExport", format + 1 < formats ? Documents : Panorama,
                       menu("eXpo"_code), choose,
                       [=, this](Window dialog) {
                           choose(dialog);                        // its list has been worked as well
                           nextReply = [this](Window settings) {  // some formats have
                               workAll(settings);
                               click(settings.defaultButton());
                           };
                           EXPECT_TRUE(answer({folder / "exported"}));
                       },
                       false, format > 0});
    }
    // These come last: there may be no cutouts, and buttons go that open others.
    all.push_back({"imageextent/ImageExtent",
                   Flat,
                   [this] {
                       // This also takes back what openPicture has done to the picture, so rows
                       // that need any of it have to come earlier.
                       UndoBuffer& history = *room->paintingState.undoBuffer();
                       while (history.canUndo()) history.undo();
                       EXPECT_TRUE(chooseFromMenuBar("imEx"_code));
                   },
                   {},
                   [this](Window) { nextReply = [](Window question) { click(question.defaultButton()); }; }});
    all.push_back({"toolbar", Panorama, inBrowser(StyleItem::Library, "Customise"), {}, {}, true});
    return all;
}

// Apart, so that they can run side by side.

TEST_F(EveryDialog, ChangesNothingWithoutAgreement) {
    runProgram([&] { walkAll(NoDocument); });
    // If only some rows were walked, seen would lack dialogs that come up in the others, and their
    // files would be reported as forgotten.
    if (std::getenv("ONLY")) return;
    std::set<std::string> known = {"splash/SplashWindow", "stylebrowser/UpdatingBitmaps"};  // take no input
    for (const DialogRow& each : rows()) known.insert(each.name);
    for (const auto& [name, controls] : interfaceFiles)
        EXPECT_TRUE(known.contains(name) || seen.contains(name)) << name << " was forgotten";
}

TEST_F(EveryDialog, ChangesNoPictureWithoutAgreement) {
    walkAllOver({.width = 320, .height = 240}, Flat);
    if (!std::getenv("ONLY")) {
        EXPECT_EQ(exportedFiles(), exportFormats().size() + 2);
    }
}

TEST_F(EveryDialog, ChangesNoPanoramaWithoutAgreement) {
    walkAllOver({.kind = CameraKind::CubeMap, .height = 96}, Panorama);
    if (!std::getenv("ONLY")) {
        EXPECT_EQ(exportedFiles(), exportFormats().size() + 3);
    }
}

}  // namespace
