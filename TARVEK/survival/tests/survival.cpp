/*
 * Drives the running program as a user would and checks that it stays consistent. One test works
 * the controls of the palette and of the model's window, then walks the view's history back and
 * forth. The other runs the menu commands and two buttons of the palette, cancelling or confirming
 * the dialogs that open, and checks that cancelling changes nothing and that each interface file
 * but the menu bar's was met in some window. Both go through three situations: no model, a model
 * already drawn and one still being drawn.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <set>

#include "platform/control.h"
#include "platform/files.h"
#include "platform/testing/anything.h"
#include "platform/testing/driver.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/palette/planthumb.h"
#include "tarvek/palette/rollupwindow.h"
#include "tarvek/palette/viewparampanel.h"
#include "tarvek/testing/session.h"
#include "zuvcore/widestring.h"

// What a user may do at any time, in any order, without the program falling over.

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

class Survival : public ::Testing::Session {
protected:
    Survival() {
        setWorkspaceSize(1280, 1000);
        // What an earlier run saved must go, since state() looks at the files in this folder.
        fs::remove_all(folder);
        fs::create_directories(folder);
        for (const char* file : {"room.dxf", "room.tvp"}) fs::copy(sample(file), folder);
        fs::current_path(folder);       // where file dialogs begin
        setenv("PATH", "/nowhere", 1);  // no web browser opens
        answers.patience = 60;
    }

    enum class Model { None, Drawn, BeingDrawn };
    static constexpr Model models[] = {Model::None, Model::Drawn, Model::BeingDrawn};

    // Leaves room null for Model::None. The busy case gets a larger window with shadows, smoothing
    // and parallel projection; the drawn case has all three off.
    void open(Model which) {
        room = which == Model::None ? nullptr : app->openDocumentFile(folder / "room.dxf");
        if (!room) return;
        isBusy = which == Model::BeingDrawn;
        room->window.setBounds(WindowPart::Structure, {20, 40, isBusy ? 620 : 320, isBusy ? 540 : 300});
        room->view.shadows = room->view.smooth = room->view.parallel = isBusy;
        room->showNewView();
        // Taken once the new view is shown: goBackAndForth() returns to exactly this one.
        start = room->view;
    }
    // Closes whatever documents are open, including those that a command opened, and clears the
    // pointer, which would otherwise refer to a closed document.
    void closeModels() {
        while (const Window window = Window::activeDocument()) window.close();
        room = nullptr;
    }
    RollupWindowImp& palette() { return app->lasting<RollupWindowImp>(); }

    const fs::path folder = fs::temp_directory_path() / "survival";
    AnyAnswer answers;
    CTarvekDoc* room = nullptr;
    ViewParameters start;
    bool isBusy = false;  // a picture is on its way all the time
};

// ---- Each control, and after it the mouse in the picture, and the way back to the first view

class EveryControl : public Survival {
protected:
    // Tries each deed of the control, then ends any pick or plan tool that it switched on. Only
    // after that is the history walked, so the next control starts from the first view with
    // nothing left on.
    void work(View view) {
        SCOPED_TRACE(describe(view));
        for (const Deed& deed : deedsWith(view, folder / "room.tvp")) {
            SCOPED_TRACE(deed.name);
            answers.tryAllItems(deed);
        }
        if (!room) return;
        usePick();
        goBackAndForth();
    }

    void usePick() {
        // A finished picture is needed for the click to pick something. In the busy case there is
        // no use in waiting, so a pick may still be on after the click and is ended by its own
        // button.
        if (!isBusy) app->renderQueue().waitIdle();
        settle();
        click(room->window.contentView());
        answers.leaveDialogs();
        if (isBusy && ViewParamPickMode() != PickMode::None)  // it waits for the picture
            click(named(ViewParamPickMode() == PickMode::Eye ? L"Pick the eye in the picture"
                                                             : L"Pick the target in the picture"));
        // A plan tool is used up by a click in the small plan, not in the model's window.
        if (CurrentPlanTool() != PlanTool::None) click(plan());
        EXPECT_EQ(ViewParamPickMode(), PickMode::None);
        EXPECT_EQ(CurrentPlanTool(), PlanTool::None);
    }
    // Control 3 is the plan in the thumbnails section but the projection list in the view section,
    // hence the test that the pane is visible. Gives an empty view when nothing fits.
    View plan() {
        for (const View pane : palette().window.contentView().subviews())
            for (const View view : pane.subviews())
                if (pane.isVisible() && view.controlId().id == 3) return view;
        return {};
    }

    void goBackAndForth() {
        const auto steps = [&](const ViewParameters& to, char32_t bracket) {
            int count = 0;
            // Stops as soon as the view looks like the wanted one. The limit of 100 keeps a broken
            // history from looping for ever and shows up as a count of 100.
            for (; !room->view.looksLike(to) && count < 100; ++count) key(bracket, CommandKey);
            return count;
        };
        // A copy, because the steps change room->view.
        const ViewParameters last = room->view;
        const int back = steps(start, '[');
        EXPECT_LT(back, 100);
        // If the way back took 3 steps, the way forward must take 3 as well, so no step is lost or
        // added.
        EXPECT_EQ(steps(last, ']'), back);
        steps(start, '[');
    }
};

TEST_F(EveryControl, LeavesTheWayBackToWhatWasSeen) {
    runProgram([&] {
        for (const Model model : models) {
            SCOPED_TRACE(int(model));
            open(model);
            for (int section = 0; section < 5; ++section) {
                const auto unfold = [&] {
                    // Opens the section under test and folds the other four.
                    for (int i = 0; i < 5; ++i) palette().expand(PaletteSection(i), i == section);
                };
                // Needed before the views are collected, and again before each one is worked,
                // because an earlier deed may have folded the section.
                unfold();
                const Window window = palette().window;
                for (const View view : viewsToWork(window)) {
                    // Direct children of the content view are the titles. They are the same for
                    // each section, so they are worked only in the first round.
                    const bool isTitle = view.parent() == window.contentView();
                    if (isTitle && section > 0) continue;
                    unfold();
                    work(view);
                }
            }
            if (room)
                for (const View view : viewsToWork(room->window)) work(view);
            closeModels();
        }
    });
}

// ---- Each command, and the dialogs that it opens

class EveryCommand : public Survival {
protected:
    EveryCommand() {
        // Called for a dialog while it is open. Its controls are worked only the first time its
        // title turns up, but it is noted each time, because the test counts dialogs by the size
        // of seen.
        answers.inDialog = [this](Window dialog) {
            note(dialog);
            if (worked.insert(dialog.title()).second) work(dialog);
            if (agrees) agree(dialog);
        };
    }

    void work(Window dialog) {
        for (const View view : viewsToWork(dialog))
            for (const Deed& deed : deedsWith(view)) {
                SCOPED_TRACE(describe(view) + ": " + deed.name);
                answers.tryAllItems(deed);
            }
    }
    void agree(Window dialog) {
        const std::wstring title = dialog.title();
        // Separates the export dialogs that have a list to choose from, confirmed by their default
        // button, from the file dialogs, which need a path.
        const View all = named(L"Select All");
        if (title == L"Open") {
            EXPECT_TRUE(answer({folder / "room.dxf"}));
        } else if (title == L"Load View") {
            EXPECT_TRUE(answer({folder / "room.tvp"}));
        } else if (!all && (title.starts_with(L"Save") || title.starts_with(L"Export"))) {
            // No extension is given: state() finds these files by their stem and collects the
            // extensions they ended up with.
            EXPECT_TRUE(answer({folder / "saved"}));
        } else {
            if (all) click(all);
            click(dialog.defaultButton());
        }
    }

    // What dialogs change only when the user agrees.
    auto state() const {
        std::vector<bool> hidden;
        if (room)
            for (const auto& [name, entry] : room->model->materials())
                hidden.push_back(entry.material->hidden);
        std::set<std::string> saved;
        for (const auto& file : fs::directory_iterator(folder))
            if (file.path().stem() == "saved") saved.insert(file.path().extension());
        return std::tuple(Preferences(), hidden, room && room->hasGroundPlane(), saved);
    }

    // ---- Whether a window was forgotten

    // What has a name in the window; in the palette, what of it is unfolded.
    void note(Window window) {
        std::set<std::string> names;
        for (const View view : window.contentView().subviews())
            if (view.isLatentlyVisible() || view.subviews().empty()) names.merge(namesIn(view));
        seen.emplace_back(Zuv::WideToUtf8(window.title()), std::move(names));
    }
    bool hasSeen(const fs::path& interfaceFile) {
        std::string text;
        // readFile gives a status, which is false when all went well.
        EXPECT_FALSE(readFile(interfaceFile, text));
        std::set<std::string> names;
        for (std::size_t at = 0; (at = text.find("<widget ", at)) != text.npos; ++at) {
            // The 7 is the length of the text searched for, so name points at the first letter of
            // the value: from name="ok" the set gets ok.
            const std::size_t name = text.find(" name=\"", at) + 7;
            names.insert(text.substr(name, text.find('"', name) - name));
        }
        // The outermost widget bears the name of its file and is not looked for in the window.
        names.erase(interfaceFile.stem());
        names.erase("list");  // the program's own takes its place
        // One window must hold all the names of the file. It is a candidate if its title occurs in
        // the file as a string; the palette, titled Settings, is a candidate for each file. Both
        // sets are sorted, as includes needs.
        return std::ranges::any_of(seen, [&](const auto& window) {
            const auto& [title, known] = window;
            return (title == "Settings" || text.find("<string>" + title + "</string>") != text.npos) &&
                   std::ranges::includes(known, names);
        });
    }

    bool agrees = false;
    std::set<std::wstring> worked;
    std::vector<std::pair<std::string, std::set<std::string>>> seen;
};

TEST_F(EveryCommand, ChangesNothingUntilTheUserAgrees) {
    runProgram([&] {
        app->setRenderSize({120, 90});
        app->setPanoramaSize(100);
        // The two buttons below are in this section and can be found by name only while it is
        // unfolded.
        palette().expand(PaletteSection::ViewParams, true);
        std::vector<Deed> deeds;
        // Quit is left out, as it would end the program in the middle of the test.
        for (const Code command : menuBarCommands())
            if (command != "quit"_code)
                deeds.push_back({Zuv::WideToUtf8(Menu::bar().findCommand(command).text()),
                                 [=] { chooseFromMenuBar(command); }});
        for (const wchar_t* button : {L"Load View…", L"Save View…"})
            deeds.push_back({Zuv::WideToUtf8(button), [=] {
                                 if (const View view = named(button)) click(view);
                             }});
        for (const Model model : models)
            for (const bool yes : {false, true}) {
                agrees = yes;
                for (const Deed& deed : deeds) {
                    SCOPED_TRACE(deed.name + ", " + std::to_string(int(model)) + (yes ? ", OK" : ", Cancel"));
                    // A command may have closed the model, so it is opened again when needed, and
                    // before the state is recorded.
                    if (!Window::activeDocument()) open(model);
                    const auto before = state();
                    const std::size_t dialogs = seen.size();
                    deed.act();
                    answers.leaveDialogs();
                    // Only commands that opened a dialog are held to this; others may act at once.
                    // What was tried on the dialog's controls must be without effect too.
                    if (!agrees && seen.size() > dialogs) {
                        EXPECT_TRUE(state() == before);
                    }
                    // A command may have opened a document; the next one must again find none.
                    if (model == Model::None) closeModels();
                }
                closeModels();
            }
        // The rounds that agreed must have saved exactly these four kinds of file.
        EXPECT_EQ(std::get<3>(state()), (std::set<std::string>{".tvp", ".vmp", ".vmx", ".xml"}));

        // All sections are unfolded so that note() takes in the names of the whole palette before
        // the interface files are compared.
        for (int i = 0; i < 5; ++i) palette().expand(PaletteSection(i), true);
        note(palette().window);
        for (const auto& file : fs::directory_iterator(resource("interface") / "tarvek"))
            if (file.path().stem() != "MenuBar") {
                EXPECT_TRUE(hasSeen(file)) << file;
            }
    });
}

}  // namespace
