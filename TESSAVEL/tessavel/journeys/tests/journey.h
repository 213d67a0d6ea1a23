#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>

#include "platform/control.h"
#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/input.h"
#include "platform/testing/driver.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/testing/samepicture.h"
#include "tvlmain/testing/testdocument.h"
#include "zuvcore/widestring.h"

// The program from the outside, as somebody uses it from start to end. What the screen showed after each step
// is left in the build folder, under journey/.

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

constexpr int Agree = 1, Cancel = 2;  // buttons

class Journey : public testing::Test {
protected:
    Journey() {
        // Nothing that a test does can change the samples themselves.
        for (const char* name : {"room.vmx", "room.vmp"})
            fs::copy_file(fs::path(SAMPLES) / name, home / name, fs::copy_options::overwrite_existing);
    }

    struct Program : ::Testing::Session {
        using Session::app, Session::runProgram;
    };
    // From start to end, as often as the test likes.
    void useProgram(const std::function<void(CTessavelApp&)>& user) {
        Program program;
        program.runProgram([&] { user(program.app); });
    }

    void see(const std::string& step) {
        const fs::path folder = fs::path(BUILD_FOLDER) / "journey";
        fs::create_directories(folder);
        const std::string name = testing::UnitTest::GetInstance()->current_test_info()->name();
        const std::string number = std::to_string(++steps);
        EXPECT_TRUE(savePicture(folder / (name + (steps < 10 ? "-0" : "-") + number + "-" + step + ".png")));
    }

    VumoView* openFromMenu(CTessavelApp& app, const fs::path& file) {
        whenAsked([&] {
            see("open-dialog");
            EXPECT_TRUE(answer({file}));
        });
        EXPECT_TRUE(chooseFromMenuBar("open"_code));
        return app.frontDocumentView();
    }

    // A new start finds the picture as it was saved.
    void startAgainAndCompare(const fs::path& file, const VumoDocument& saved) {
        useProgram([&](CTessavelApp& app) {
            VumoView* view = openFromMenu(app, file);
            ASSERT_TRUE(view);
            see("again");
            view->document().flattenAll();
            ExpectSamePicture(view->document(), saved);
            key('q', CommandKey);
        });
    }

    // Nothing is asked about a file that an earlier run has left.
    void saveUnderNewName(const fs::path& file) {
        fs::remove(file);
        EXPECT_TRUE(chooseFromMenuBar("svas"_code));
        type(file.stem().wstring());  // the folder and the extension are those of the old one
        see("save-dialog");
        EXPECT_TRUE(answer(Agree));
    }

    void exportAs(const std::wstring& format, const fs::path& file) {
        fs::remove(file);
        EXPECT_TRUE(chooseFromMenuBar("eXpo"_code));
        for (const View& view : Window::firstOfClass(WindowClass::Sheet).contentView().subviews())
            if (Control(view).kind() == ControlKind::PopUpButton) {
                whenAsked([&] { EXPECT_TRUE(chooseFromOpenMenu(format)); });
                click(view);
            }
        see("export-dialog");
        EXPECT_TRUE(answer({file}));
    }

    static void addLayer(CTessavelApp& app) {
        constexpr int newLayer = 17;
        const Window palette = app.lasting<LayerManager>().window();
        ASSERT_TRUE(palette.isVisible());
        click(palette.findControl({program().signature, newLayer}));
    }

    // A pixel of the picture on the workspace.
    static Point at(const VumoView& view, double x, double y) { return ::Testing::onWorkspace(view, x, y); }

    // All that the document holds now, whatever becomes of it.
    static void keep(VumoDocument& document, TestDocument& copy) {
        document.flattenAll();
        static_cast<DocumentContent&>(copy) = document;
    }

    // ---- What shows under a name

    static void use(const std::wstring& name, int clicks = 1) {
        const View view = named(name);
        ASSERT_TRUE(view) << "nothing to click is called " << Zuv::WideToUtf8(name);
        click(view, clicks);
    }
    static void enter(const std::wstring& field, const std::wstring& text) {
        use(field, 2);
        type(text);
        key(KeyChar::Return);
    }
    static void choose(const std::wstring& button, const std::wstring& item) {
        whenAsked([&] { EXPECT_TRUE(chooseFromOpenMenu(item)) << Zuv::WideToUtf8(item); });
        use(button);
    }

    const fs::path home = std::getenv("HOME");

private:
    int steps = 0;
};
