#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <random>

#include "platform/clock.h"
#include "platform/input.h"
#include "platform/testing/anything.h"
#include "platform/testing/driver.h"
#include "tessavel/palettes.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/testing/waystopaint.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer.h"

// Hours of work in minutes: see README.md.

using namespace Platform;
using namespace Platform::Testing;

namespace {

int numberFrom(const char* variable, int otherwise) {
    const char* value = std::getenv(variable);
    return value ? std::atoi(value) : otherwise;
}

double megabytesInUse() {
    std::size_t whole = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> whole >> resident;
    return double(resident) * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

class LongDay : public testing::Test, protected ::Testing::Session {
public:
    int upTo(int count) { return int(random() % unsigned(count)); }  // less than count
    VumoDocument& document() { return *app.documents().front(); }
    VumoView& view() { return *app.documents().front()->views().front(); }
    UndoBuffer& history() { return *document().paintingState.undoBuffer(); }

    Point anywhere() {
        const Rect room = view().contentView().bounds();
        return View::convert({4.0 + upTo(int(room.width) - 8), 4.0 + upTo(int(room.height) - 8)},
                             view().contentView(), {});
    }

    void open(const std::filesystem::path& from) {
        if (!app.openDocumentFile(from)) throw std::runtime_error("can't open what was saved");
        place();
    }
    void place() {
        view().window().move(700, 60);
        view().window().resize(800, 700);
        view().zoomToFit(false);
    }

    // ---- What can be done

    void stroke() {
        view().window().select();
        for (int i = upTo(3); i >= 0; --i) drag(anywhere(), anywhere());
    }
    void chooseTool() {
        static const auto ways = ::Testing::waysToPaint();
        const auto& way = ways[std::size_t(upTo(int(ways.size())))];
        said = way.name;
        way.choose();
    }
    void workPalette(const PaletteWindow& palette) {
        palette.show();
        Window window = Window::first();
        while (!window.isVisible() || !DraggableWindow::of(window)) window = window.next();
        window.move(0, 60);
        if (const std::vector<View> views = viewsToWork(window); !views.empty()) {
            const View chosen = views[std::size_t(upTo(int(views.size())))];
            const std::vector<Deed> deeds = deedsWith(chosen, picture);
            const Deed& deed = deeds[std::size_t(upTo(int(deeds.size())))];
            said = describe(chosen) + ": " + deed.name;
            answers.item = upTo(12) - 1;
            deed.act();
        }
        palette.hide();
    }
    void workSetting() { workPalette(upTo(2) ? PaletteOf<CToolbarContainer> : PaletteOf<AdvancedSettings>); }
    void workAnyPalette() {
        const auto all = Palettes();
        workPalette(all[std::size_t(upTo(int(all.size())))].window);
    }
    void undo() {
        const ::Testing::KeptPicture before(document());
        int steps = 0;
        for (const int wanted = 1 + upTo(8); steps < wanted && history().canUndo(); ++steps)
            key('z', CommandKey);
        said = std::to_string(steps) + (history().canRedo() ? " redoable" : "");
        if (!upTo(4)) return;  // goes on from there
        while (steps--) key('z', CommandKey | ShiftKey);
        before.expectIn(document());
    }
    void zoom() { wheel(anywhere(), upTo(2) ? 1 : -1); }
    void saveAndOpen() {
        answers.patience = 1e9;  // cutouts for which nobody waits stay away
        ASSERT_EQ(app.documents().front()->saveTo(file), 0);
        const ::Testing::KeptPicture saved(document());
        app.documents().front()->closeWindows();
        settle();
        open(file);
        saved.expectIn(document());
        answers.patience = 2;
    }

    // The same line each time, with the tools as they are at first.
    double secondsForStroke() {
        const auto begun = [&] { return history().canUndo(); };
        key(KeyChar::Escape);
        ResetAllTools();
        view().zoomToFit(false);
        const Point middle = middleOf(view().contentView());
        double best = 1e9;
        for (int i = 0; i < 3; ++i) {
            const double start = eventTime();
            drag({middle.x - 200, middle.y}, {middle.x + 200, middle.y + 100});
            best = std::min(best, eventTime() - start);
            if (begun()) key('z', CommandKey);
        }
        return best;
    }

    std::minstd_rand random;
    AnyAnswer answers;
    std::string said;  // of the step under way
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "day.vmx";
    const std::filesystem::path picture = std::filesystem::temp_directory_path() / "dropped.png";
};

TEST_F(LongDay, WithoutAFault) {
    const int seed = numberFrom("SEED", int(std::random_device()() % 100000));
    const double end = eventTime() + 60 * numberFrom("MINUTES", 10);
    printf("SEED=%d\n", seed);
    random.seed(unsigned(seed));
    setenv("PATH", "/nowhere", 1);  // no web browser opens

    const struct {
        const char* name;
        int share;
        void (LongDay::*act)();
    } deeds[] = {{"stroke", 40, &LongDay::stroke},
                 {"tool", 12, &LongDay::chooseTool},
                 {"setting", 20, &LongDay::workSetting},
                 {"palette", 6, &LongDay::workAnyPalette},
                 {"undo", 12, &LongDay::undo},
                 {"zoom", 4, &LongDay::zoom},
                 {"save and open", 1, &LongDay::saveAndOpen}};
    runProgram([&] {
        resizeWorkspace(1600, 1000);
        savePicture(picture);
        for (const Palette& palette : Palettes()) palette.window.hide();
        ::Testing::openRoom({.width = numberFrom("WIDTH", 4000), .height = numberFrom("HEIGHT", 3000)});
        place();
        for (int step = 0; eventTime() < end && !HasFailure(); ++step) {
            if (step % 200 == 0)
                printf("== step %d: %.0f s, %.0f MB in use, a stroke takes %.0f ms\n", step, eventTime(),
                       megabytesInUse(), 1000 * secondsForStroke());
            int share = upTo(95);
            const auto* deed = deeds;
            while (share >= deed->share) share -= (deed++)->share;
            said.clear();
            const double start = eventTime();
            SCOPED_TRACE("step " + std::to_string(step) + " of SEED=" + std::to_string(seed));
            (this->*deed->act)();
            answers.leaveDialogs();
            printf("%d %s %s: %.0f ms\n", step, deed->name, said.c_str(), 1000 * (eventTime() - start));
            fflush(stdout);
            if (app.documents().empty()) open(file);
        }
        for (const auto& document : CTessavelApp::Documents(app.documents())) document->closeWindows();
    });
}

}  // namespace
