#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <random>
#include <utility>
#include <vector>

#include "platform/clock.h"
#include "platform/input.h"
#include "platform/testing/anything.h"
#include "platform/testing/driver.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/palettes.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/testing/waystopaint.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/enginecontext.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/tilememory.h"

// Hours of work in minutes: see README.md.

using namespace Platform;
using namespace Platform::Testing;

namespace {

int numberFrom(const char* variable, int otherwise) {
    const char* value = std::getenv(variable);
    return value ? std::atoi(value) : otherwise;
}

// Without the holes in the heap, which the system gets back but for parts of pages.
double megabytesInUse() {
    const auto heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd) / 1e6;
}

// How the program is doing.
struct Sample {
    double picture, program;     // megabytes: of the picture with its history, and all the rest
    double stroke, strokeInNew;  // processor time in milliseconds, in the picture and in a new one
};

// The least of what was found between two parts of the day, each from 0 to 1: others are busy, too.
double leastBetween(const std::vector<Sample>& samples, double from, double to, double Sample::*value) {
    double found = 1e9;
    for (std::size_t i = 0; i < samples.size(); ++i)
        if (const double at = double(i) / double(samples.size()); at >= from && at < to)
            found = std::min(found, samples[i].*value);
    return found;
}

// What the picture takes grows with all that is in it. The rest is the same early and late in the day, but
// for what tools and OpenGL keep from their first use on.
void expectLevel(const std::vector<Sample>& samples) {
    if (samples.size() < 8) return;
    constexpr double kept = 100, slower = 1.5;
    const auto early = [&](double Sample::*value) { return leastBetween(samples, 0.25, 0.5, value); };
    const auto late = [&](double Sample::*value) { return leastBetween(samples, 0.75, 1, value); };
    EXPECT_LT(late(&Sample::program), early(&Sample::program) + kept);
    EXPECT_LT(late(&Sample::strokeInNew), early(&Sample::strokeInNew) * slower);
}

class LongDay : public testing::Test, protected ::Testing::Session {
public:
    int upTo(int count) { return int(random() % unsigned(count)); }  // less than count
    MacVumoDocument& document() { return *app.documents().front(); }
    VumoView& view() { return *document().views().front(); }
    UndoBuffer& history() { return *document().paintingState.undoBuffer(); }

    Point anywhere() {
        const Rect room = view().contentView().bounds();
        return View::convert({4.0 + upTo(int(room.width) - 8), 4.0 + upTo(int(room.height) - 8)},
                             view().contentView(), {});
    }

    void open(const std::filesystem::path& from) {
        if (!app.openDocumentFile(from)) throw std::runtime_error("can't open what was saved");
        place(view());
    }
    VumoView& openNew() {
        const int width = numberFrom("WIDTH", 4000), height = numberFrom("HEIGHT", 3000);
        RoomCamera camera{.width = width, .height = height};
        if (numberFrom("PANORAMA", 0))  // of as many pixels
            camera = {.kind = CameraKind::CubeMap, .height = int(std::sqrt(width * height / 6.0))};
        VumoView& opened = *::Testing::openRoom(camera)->views().front();
        place(opened);
        return opened;
    }
    static void place(VumoView& view) {
        view.window().move(700, 60);
        view.window().resize(800, 700);
        view.zoomToFit(false);
    }

    static void hidePalettes() {
        for (const Palette& palette : Palettes()) palette.window.hide();
    }

    // What has been composed bit by bit is what the layers make.
    void expectComposed() {
        SCOPED_TRACE("composed anew");
        const ::Testing::KeptPicture before(document());
        for (int tile = 0; tile < document().tiles.tileCount(); ++tile) document().markTileDirty(tile);
        before.expectIn(document());
    }

    // After undo or redo. When it isn't, the whole picture composed anew tells which of the two was out of
    // date.
    void expectAgain(const ::Testing::KeptPicture& before) {
        before.expectIn(document());
        if (!HasFailure()) return;
        const ::Testing::KeptPicture after(document());
        for (int tile = 0; tile < document().tiles.tileCount(); ++tile) document().markTileDirty(tile);
        {
            SCOPED_TRACE("before, and composed anew");
            before.expectIn(document());
        }
        SCOPED_TRACE("afterwards, and composed anew");
        after.expectIn(document());
    }

    // What has been drawn bit by bit is what would be drawn now.
    void expectShown() {
        moveTo({1, 1});
        const auto whole = screen();
        const auto before = whole.pixels(PixelForm::Rgb);
        view().discardBackingStore();
        view().invalidateAll();
        settle();
        const auto after = screen().pixels(PixelForm::Rgb);
        const Point corner = View::convert({0, 0}, view().contentView(), {});
        const Rect room = view().contentView().bounds();
        int differing = 0;
        for (int y = 0; y < int(room.height); ++y)
            for (int x = 0; x < int(room.width); ++x) {
                const std::size_t at =
                    3 * (std::size_t(corner.y + y) * std::size_t(whole.width()) + std::size_t(corner.x + x));
                differing += !std::equal(&before[at], &before[at + 3], &after[at]);
            }
        EXPECT_LE(differing, room.width * room.height / 10000);  // single pixels, where two parts met
    }

    // ---- What can be done

    void stroke() {
        view().window().select();
        // Where the user doesn't wait for a cutout, it stays as far as it was drawn, and is whole when it is
        // opened again.
        const auto applicator = GetCurrentApplicator();
        if (applicator && applicator->placesCutouts()) answers.patience = 1e9;
        for (int i = upTo(3); i >= 0; --i) drag(anywhere(), anywhere());
        answers.patience = 2;
    }
    void strokeAndTakeBack() {
        hidePalettes();  // what is clicked in them isn't always a step
        view().window().select();
        key(KeyChar::Escape);
        answers.leaveDialogs();
        finishShadows();
        const ::Testing::KeptPicture before(document());
        history().markSavedState();
        drag(anywhere(), anywhere());
        key(KeyChar::Escape);  // ends what takes several clicks
        int steps = 0;
        for (; !history().isAtSavedState() && history().canUndo(); ++steps) key('z', CommandKey);
        said = std::to_string(steps) + " steps";
        EXPECT_TRUE(history().isAtSavedState());
        finishShadows();
        expectAgain(before);
        expectShown();
    }
    void chooseTool() {
        const auto& way = ways[std::size_t(upTo(int(ways.size())))];
        said = way.name;
        way.choose();
    }
    // So that what a tool keeps from its first use on doesn't count as growth later.
    void useEachToolOnce() {
        ways = ::Testing::waysToPaint();
        for (const auto& way : ways) {
            way.choose();
            stroke();
            answers.leaveDialogs();
        }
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
        finishShadows();
        const ::Testing::KeptPicture before(document());
        int steps = 0;
        for (const int wanted = 1 + upTo(8); steps < wanted && history().canUndo(); ++steps)
            key('z', CommandKey);
        said = std::to_string(steps) + (history().canRedo() ? " redoable" : "");
        if (!upTo(4)) return;  // goes on from there
        while (steps--) key('z', CommandKey | ShiftKey);
        finishShadows();
        expectAgain(before);
    }
    void zoom() { wheel(anywhere(), upTo(2) ? 1 : -1); }
    // Those that the user didn't wait for. On opening they are all there.
    void finishShadows() {
        const double before = answers.patience.exchange(1e9);
        for (const auto& cutout : cutouts())
            if (std::exchange(cutout->data().shadowLeftUndone, 0)) cutout->data().shadowCast = 0;
        document().floatingCutouts->renewShadows();
        answers.patience = before;
    }
    std::vector<Zuv::Handle<CFloatingCutoutItemImp>> cutouts() {
        std::vector<Zuv::Handle<CFloatingCutoutItemImp>> all;
        PlacedCutouts(document())->root().forEachCutout([&](CFloatingCutoutItem& cutout) {
            all.push_back(dynamic_cast<CFloatingCutoutItemImp*>(&cutout));
        });
        return all;
    }
    // With all other settings as they happen to be.
    void placeCutout() {
        said = "comes";
        ChooseTool(ToolMode::Cutout);
        SetCutoutKind(false);
        CSetCutout& tool = CutoutPanel()->settings;
        CutoutSettings now = tool.imageSettings;
        now.fileName = Zuv::TextFromPath(picture);
        const CutoutSource source = LoadCutoutSource(now, nullptr, false);
        tool.installSource(now.fileName, source, now.sourceInfo);
        tool.imageSettings.size = 300 + upTo(1500);
        tool.imageSettings.shadows = true;
        CutoutPanel()->apply();
        stroke();
    }
    void workCutout() {
        view().window().select();
        key(KeyChar::Escape);
        answers.leaveDialogs();
        const auto all = cutouts();
        if (all.empty() || (all.size() < 12 && !upTo(3))) return placeCutout();
        const auto& one = all[std::size_t(upTo(int(all.size())))];
        CCutoutManager& manager = TheCutoutManager();
        const struct {
            const char* name;
            std::function<void()> act;
        } deeds[] = {
            {"hides or shows", [&] { manager.setCutoutVisible(one, !one->isVisible()); }},
            {"loses or gets its shadow", [&] { manager.toggleCutoutShadows(one); }},
            {"moves",
             [&] {
                 TheCutoutTweaker().startWith(*one);
                 for (int i = upTo(3); i >= 0; --i) key(upTo(2) ? KeyChar::Left : KeyChar::Up, ShiftKey);
                 TheCutoutTweaker().finish();
             }},
            {"goes", [&] { manager.deleteCutout(one); }},
            {"has another light",
             [&] {
                 manager.setShadowDirection({upTo(9) - 4.0, upTo(9) - 4.0, 1.0 + upTo(4)});
             }},
            {"is brought up to date", [&] { manager.regenerateAll(); }},
        };
        const auto& deed = deeds[std::size_t(upTo(int(std::size(deeds))))];
        said = deed.name;
        deed.act();
    }
    void saveAndOpen() {
        answers.patience = 1e9;  // cutouts for which nobody waits stay away
        settle();                // an Escape may wait
        finishShadows();
        ASSERT_EQ(document().saveTo(file), 0);
        expectComposed();
        ::Testing::KeptPicture saved(document());
        document().closeWindows();
        settle();
        open(file);
        SCOPED_TRACE("opened again");
        saved.numberMaterialsAsIn(document());
        saved.expectIn(document());
        answers.patience = 2;
    }

    // The same line each time. The least of several: others are busy, too.
    static double strokeTime(VumoView& in) {
        in.window().select();
        in.zoomToFit(false);
        const Point middle = middleOf(in.contentView());
        UndoBuffer& history = *in.document().paintingState.undoBuffer();
        double best = 1e9;
        for (int i = 0; i < 5; ++i) {
            history.markSavedState();
            const std::clock_t start = std::clock();
            drag(middle, {middle.x + 200, middle.y + 100});  // begins in the picture, however narrow
            best = std::min(best, 1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC);
            EXPECT_FALSE(history.isAtSavedState()) << "nothing was painted";
            key('z', CommandKey);
        }
        return best;
    }
    Sample takeSample() {
        key(KeyChar::Escape);
        ResetAllTools();
        hidePalettes();
        Sample sample;
        sample.stroke = strokeTime(view());
        VumoView& blank = openNew();
        sample.strokeInNew = strokeTime(blank);
        blank.macDocument().closeWindows();
        settle();
        // After a small stroke, which holds less than a large one, and as when the user pauses.
        FreeTileMemoryPools(false);
        sample.picture = double(document().memoryUse()) / 1e6;
        sample.program = megabytesInUse() - sample.picture;
        return sample;
    }

    std::vector<::Testing::WayToPaint> ways;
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
                 {"cutout", 8, &LongDay::workCutout},
                 {"undo", 8, &LongDay::undo},
                 {"stroke and back", 4, &LongDay::strokeAndTakeBack},
                 {"zoom", 4, &LongDay::zoom},
                 {"save and open", 1, &LongDay::saveAndOpen}};
    std::vector<Sample> samples;
    runProgram([&] {
        resizeWorkspace(1600, 1000);
        savePicture(picture);
        hidePalettes();
        openNew();
        useEachToolOnce();
        for (int step = 0; eventTime() < end && !HasFailure(); ++step) {
            if (step % 200 == 0) {
                const Sample& now = samples.emplace_back(takeSample());
                printf("== step %d: %.0f s, %.0f MB and %.0f for the picture; ", step, eventTime(),
                       now.program, now.picture);
                printf("a stroke takes %.0f ms, in a new picture %.0f ms\n", now.stroke, now.strokeInNew);
            }
            int share = upTo(103);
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
            EXPECT_TRUE(GetActiveView() || !history().hasNews()) << "what was done can't be undone";
        }
        expectLevel(samples);
        for (const auto& document : CTessavelApp::Documents(app.documents())) document->closeWindows();
    });
    EXPECT_FALSE(samples.empty()) << "the program didn't start";
}

}  // namespace
