/*
 * Drives the dialogs about a document through simulated clicks, keys and drags, and then checks
 * the document or the margins returned. Sheets are worked step by step after command(), whereas a
 * dialog that blocks the program needs its answers queued with whenAsked() before it opens. The
 * helpers share the member dialog, which find() sets and the control lookups use, so find() has to
 * come first. Expected numbers mostly follow from the 160 by 120 picture that the fixture opens.
 */
#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/input.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/testing/driver.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/properties/extentdialog.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "zuvvumo/tilebitmapaccess.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// The session is a base class and the document a member with an initializer, so both exist before
// the constructor's body runs. The destructor goes the other way: windows, document, session.
class Properties : public testing::Test, protected ::Testing::Session {
protected:
    Properties() {
        ResetToolPipeline();
        settle();
    }
    ~Properties() override {
        document->closeWindows();
        document = nullptr;
        endSession();
    }

    void command(Code id) {
        send(Event(Events::CommandProcess).set(Params::Command, {.id = id}), view().window());
        settle();
    }
    // Chooses the command, and works the modal dialog that comes.
    void choose(Code id, const std::wstring& title, std::function<void()> answers) {
        // Queued first, because command() doesn't get past a blocking dialog until these answers
        // have closed it.
        whenAsked([this, title, answers = std::move(answers)] {
            find(title);
            ASSERT_TRUE(dialog);
            answers();
        });
        command(id);
    }
    // Leaves dialog null when no visible window has the title, which is how a test sees that a
    // dialog has closed.
    void find(const std::wstring& title) {
        dialog = Window::first();
        while (dialog && (dialog.title() != title || !dialog.isVisible())) dialog = dialog.next();
    }
    Control control(int id) const { return Control(dialog.findControl({program().signature, id})); }
    Control button(Code id) const { return buttonIn(dialog.contentView(), id); }
    // Searches depth first, the view itself before its subviews, and gives an empty control when
    // nothing has the command.
    static Control buttonIn(View view, Code id) {
        if (Control(view).command() == id) return Control(view);
        for (const View inner : view.subviews())
            if (const Control found = buttonIn(inner, id)) return found;
        return {};
    }
    // Selecting everything first makes the text replace what was there, and Tab leaves the field
    // so that the dialog takes the value.
    void enter(int id, const std::wstring& text) {
        click(control(id));
        key('a', CommandKey);
        type(text);
        key(KeyChar::Tab);
    }
    // Presses the button, and then drags between two pixels of the picture.
    void dragInPicture(Code pick, PixelPoint from, PixelPoint to) {
        const Point a = ::Testing::onWorkspace(view(), from.x, from.y),
                    b = ::Testing::onWorkspace(view(), to.x, to.y);
        // The button's click starts a pick that waits for the mouse, so the drag has to come from
        // a timer that is set beforehand. The points are captured by value.
        Timer hand([=] { drag(a, b); });
        hand.fireIn(0.05);
        click(button(pick));
        settle();
    }
    VumoView& view() const { return *document->views()[0]; }

    Zuv::Handle<MacVumoDocument> document = ::Testing::openRoom({CameraKind::Perspective, 160, 120});
    Window dialog;
};

TEST_F(Properties, TypedPropertiesAreTheDocuments) {
    document->camera.lengthScale = 1;
    command("pRop"_code);
    find(L"Document Properties");
    ASSERT_TRUE(dialog);
    EXPECT_EQ(dialog.sheetParent(), view().window());
    enter(4, L"© Nobody");
    enter(7, L"300");
    // apply() passes over a scale of 0, so the 1 set above must survive.
    enter(9, L"0");  // no scale
    click(button("ok  "_code));
    settle();
    find(L"Document Properties");
    EXPECT_FALSE(dialog);
    EXPECT_EQ(document->texts.copyright, L"© Nobody");
    // 300 pixels per inch divided by 0.0254 metres.
    EXPECT_NEAR(document->xResolution, 11811.02, 0.01);
    EXPECT_EQ(document->xResolution, document->yResolution);
    EXPECT_EQ(document->camera.lengthScale, 1);
    EXPECT_TRUE(document->isModified());
    EXPECT_TRUE(document->changedBeyondUndo) << "closing must ask, whatever is undone";

    command("pRop"_code);
    find(L"Document Properties");
    // The open menu waits for a choice, so that is queued before the click. Index 1 is the list's
    // value 2, which makes the field per centimetre visible.
    whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(1)); });
    click(control(8));  // per centimetre
    enter(23, L"100");
    click(button("ok  "_code));
    settle();
    // 100 per centimetre times 100, exact in float.
    EXPECT_EQ(document->xResolution, 10000);
}

// Agreeing to untouched values must not mark the document as modified, so whatever a dialog shows
// rounded must not be written back.
TEST_F(Properties, NothingTypedChangesNothing) {
    for (const Code id : {"pRop"_code, "vPar"_code}) {
        const ProjectionParams before = document->camera;
        command(id);
        find(id == "pRop"_code ? L"Document Properties" : L"Camera");
        ASSERT_TRUE(dialog);
        click(button("ok  "_code));
        settle();
        EXPECT_FALSE(document->isModified());
        EXPECT_EQ(document->camera.eye, before.eye);
    }
}

TEST_F(Properties, TheCameraTakesLengthsInTheUnitThatShows) {
    document->camera.lengthScale = 10;
    document->camera.lengthUnit = 2;
    command("vPar"_code);
    find(L"Camera");
    enter(10, L"5000");
    click(button("ok  "_code));
    settle();
    // The typed 5000 is divided by the scale of 10.
    EXPECT_NEAR(document->camera.farDepth, 500, 1e-9);

    document->camera.lengthScale = 0;
    command("vPar"_code);
    find(L"Camera");
    EXPECT_FALSE(control(10).isEnabled()) << "without a scale there are no lengths";
    // Agreeing while the field is disabled must leave the depth of 500 alone.
    click(button("ok  "_code));
    settle();
    EXPECT_NEAR(document->camera.farDepth, 500, 1e-9);
}

// And so it does when the file is opened again, with the size that it has now.
TEST_F(Properties, APlacedCutoutStaysAsItStandsInAnotherUnit) {
    const auto image = Zuv::MakeHandle<RasterTexture>(Zuv::MakeHandle<MipMap>(
        std::vector<RgbPixel>(100), std::vector<std::uint8_t>(), false, 10, 10, false));
    SetCurrentApplicator(Cutout::createForImage(image, {}, false));
    click(::Testing::onWorkspace(view(), 80, 100));
    CutoutSet placed;
    document->floatingCutouts->visibleCutouts(placed);
    // An ASSERT, since the next line dereferences the first element.
    ASSERT_EQ(placed.size(), 1u);
    const CFloatingCutoutItemImp& cutout = *PlacedItem(placed.begin()->get());
    // Computes the placement afresh at each call, from the cutout's current data and the
    // document's current unit. It is where the image's origin lands in the world.
    const auto corner = [&] {
        return cutout.source.placement(*document, cutout.data().frame, cutout.settings)
            .preMultiply(Zuv::Point<3>{});
    };
    const Zuv::Point<3> before = corner();
    command("pRop"_code);
    find(L"Document Properties");
    // The control's values are one more than the unit's number.
    control(10).setValue(Zuv::Metre + 1);
    click(button("ok  "_code));
    settle();
    EXPECT_EQ(document->camera.lengthUnit, Zuv::Metre);
    EXPECT_LT(corner().distance(before), 1e-6);
}

// With two windows the dialog blocks the program.
TEST_F(Properties, AskForADocumentWithSeveralWindows) {
    // A second view makes ShowDocumentDialog() pass no parent, hence the blocking dialog and the
    // use of choose().
    document->openView();
    choose("pRop"_code, L"Document Properties", [this] {
        EXPECT_FALSE(dialog.sheetParent());
        enter(2, L"Somebody");
        key(KeyChar::Return);
    });
    EXPECT_EQ(document->texts.artist, L"Somebody");
}

TEST_F(Properties, ATypedLengthGivesTheModelItsSize) {
    const PixelPoint from{40, 60}, to{100, 60};
    const auto world = [&](PixelPoint p) {
        return document->pixelToWorld(p.x, p.y, document->baseDepthAt(p.x, p.y));
    };
    // The expected length comes from the depths under the two pixels, independently of the picker.
    // The 2 percent allowed below leaves room for the simulated mouse.
    const double distance = (world(to) - world(from)).length();
    document->camera.lengthScale = 1;
    document->camera.lengthUnit = 2;
    moveTo(::Testing::onWorkspace(view(), 40, 60));
    SetPseudoCursor(DragLinePC::create({0, 0}));
    EXPECT_TRUE(Views().showsPseudoCursor(view()));
    choose("mSiz"_code, L"Size of the Model", [&] {
        // Nothing has been measured yet, so OK starts disabled.
        EXPECT_FALSE(control(8).isEnabled());
        dragInPicture("pMod"_code, from, to);
        EXPECT_FALSE(Views().showsPseudoCursor(view())) << "the mouse can't move it now";
        EXPECT_TRUE(control(8).isEnabled());
        enter(1, L"5");  // after measuring
        key(KeyChar::Return);
    });
    const double scale = document->camera.lengthScale;
    EXPECT_NEAR(scale, 5 / distance, 0.02 * 5 / distance);
    EXPECT_TRUE(document->changedBeyondUndo);

    struct : PointPicker {
    } handles;  // of a cutout, say
    // Leaves a pick under way when the dialog is opened. RunModelSizeDialog() has to end it so
    // that the dialog's own can begin.
    ASSERT_TRUE(handles.begin(523));
    choose("mSiz"_code, L"Size of the Model", [&] {
        // Needed even though no length is typed: accept() refuses as long as nothing was measured.
        dragInPicture("pMod"_code, from, to);
        enter(1, L"0");
        control(2).setValue(Zuv::Metre + 1);
        key(KeyChar::Return);
    });
    EXPECT_EQ(document->camera.lengthUnit, Zuv::Metre);
    // From millimetres to metres the number shrinks by 1000 while the model keeps its size.
    EXPECT_NEAR(document->camera.lengthScale, scale / 1000, scale * 1e-9)
        << "no length leaves all sizes alone";
}

// Such as the sky, or the paper of a plan.
TEST_F(Properties, WhereThereIsNoDepthOnlyPlansAreMeasured) {
    for (const CameraKind camera : {CameraKind::Perspective, CameraKind::Parallel}) {
        SCOPED_TRACE(int(camera));
        document->closeWindows();
        document = ::Testing::openRoom({camera, 160, 120});
        {
            TileBitmapAccess<std::uint32_t> depths(document->baseDepth);
            // Clears the depth in row 60 from x 90 on. The drags stay in that row: 40 and 70 have
            // depth, 100 and 130 have none.
            for (int x = 90; x < 160; ++x) depths.write(x, 60, NoDepth);
        }
        document->layers.clear();
        document->prepareForEditing();
        const PixelPoint wall{40, 60}, wallBeside{70, 60}, sky{100, 60}, skyBeside{130, 60};
        choose("mSiz"_code, L"Size of the Model", [&] {
            dragInPicture("pMod"_code, wall, wallBeside);
            EXPECT_TRUE(control(8).isEnabled());
            // Follows a successful measurement, so this also shows that the earlier length is
            // dropped and not kept.
            dragInPicture("pMod"_code, wall, sky);
            EXPECT_FALSE(control(8).isEnabled());
            dragInPicture("pMod"_code, sky, wall);
            EXPECT_FALSE(control(8).isEnabled());
            dragInPicture("pMod"_code, sky, skyBeside);
            EXPECT_EQ(control(8).isEnabled(), camera == CameraKind::Parallel);
            // Leaves without agreeing, so accept() isn't involved and OK may be in either state.
            key(KeyChar::Escape);
        });
    }
}

TEST_F(Properties, MarginsAreThoseOfTheRectangleThatWasDrawn) {
    bool agreed = false;
    CanvasMargins margins;
    whenAsked([&] {
        find(L"Canvas Size");
        ASSERT_TRUE(dialog);
        // Drawn from bottom right to top left. It gives left -20, right 120 - 160 = -40, top -10
        // and bottom 90 - 120 = -30.
        dragInPicture("exPk"_code, {120, 90}, {20, 10});
        EXPECT_EQ(control(4).text(), L"-40");
        // With the bottom at -30, 120 - 85 - 30 leaves 5 rows.
        enter(1, L"-85");
        EXPECT_FALSE(control(7).isEnabled()) << "fewer than 10 rows";
        enter(1, L"30");
        EXPECT_TRUE(Views().showsPseudoCursor(view()));
        // Once the dialog is gone the tool's pseudo cursor is back, and it must not show while the
        // mouse is outside the picture.
        moveTo(::Testing::onWorkspace(view(), 700, 600));  // beside the window
        key(KeyChar::Return);
    });
    SetPseudoCursor(DragLinePC::create({0, 0}));
    // Called directly instead of through a command, so that the margins themselves can be read.
    // The answers above were queued because this doesn't return before the dialog closes.
    agreed = RunImageExtentDialog(*document, margins);
    EXPECT_FALSE(Views().showsPseudoCursor(view())) << "the tool's only shows under the mouse";
    EXPECT_TRUE(agreed);
    EXPECT_EQ(margins.left, -20);
    EXPECT_EQ(margins.right, -40);
    // The typed value replaced the -10 of the drag, while the other three sides kept theirs.
    EXPECT_EQ(margins.top, 30);
    EXPECT_EQ(margins.bottom, -30);
}

}  // namespace
