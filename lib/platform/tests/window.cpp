/*
 * Sets up two documents and two floating palettes, works them by calls or by simulated clicks and
 * drags, and checks their order, bounds, activity and drawing. listen() writes a name and the kind
 * of event to log, so that whole sequences can be compared, and its answer decides whether the
 * event goes on. The clicks rely on the coordinates given in the fixture. Changes to the workspace
 * itself outlast a test, so a test that makes them also takes them back.
 */
#include "platform/window.h"

#include <gtest/gtest.h>

#include <set>

#include "platform/eventkinds.h"
#include "platform/testing/driver.h"
#include "platform/workspace.h"

namespace Platform {
namespace {

using namespace Testing;

using Log = std::vector<std::string>;

struct Windows : ::testing::Test {
    // Has to stay above the windows: members are initialised in the order of their declaration,
    // and make() reads this one.
    const WindowOptions options{.closeBox = true, .collapseBox = true, .resizable = true};
    // A new window comes before the older ones of its kind, so the order from the front is other,
    // palette, front, back.
    Window back = make(WindowClass::Document, {100, 100, 400, 300});
    Window front = make(WindowClass::Document, {150, 150, 450, 350});
    Window palette = make(WindowClass::Floating, {600, 100, 750, 250});
    Window other = make(WindowClass::Floating, {600, 300, 750, 400});
    Log log;

    // Runs from the initialisers of the windows, before log has been constructed, so it mustn't
    // touch log.
    Window make(WindowClass windowClass, const Bounds& content) {
        const Window window = Window::create(windowClass, options, content);
        window.show();
        return window;
    }

    ~Windows() override {
        // A test may have closed or disposed of one of these already; dispose() then gets a window
        // that is gone.
        for (const Window window : {back, front, palette, other}) window.dispose();
        settle();
    }

    Handler listen(EventTarget window, const std::string& name, std::initializer_list<EventKind> kinds,
                   Status answer = EventNotHandled) {
        // name and answer are copied, since the parameters are gone by the time an event arrives.
        // The returned Handler may be dropped without ending the listening; it is needed just to
        // remove it.
        return Handler::install(window, kinds, [=, this](HandlerCall&, const Event& event) {
            log.push_back(name + std::to_string(event.kind()));
            return answer;
        });
    }

    // Follows next() from the frontmost window to the back, over windows of all classes.
    std::vector<Window> order() const {
        std::vector<Window> all;
        for (Window window = Window::first(); window; window = window.next()) all.push_back(window);
        return all;
    }

    // A point for clicks and drags of the title bar, 40 from its left edge and so clear of the
    // close and zoom boxes at the right end.
    static Point title(Window window) {
        const Bounds bar = window.bounds(WindowPart::TitleBar);
        return {bar.left + 40.0, (bar.top + bar.bottom) / 2.0};
    }
};

TEST_F(Windows, PalettesStayInFrontAndAClickBringsAWindowForward) {
    EXPECT_EQ(order(), (std::vector{other, palette, front, back}));
    EXPECT_TRUE(front.isActive());
    listen(back, "back ", {Events::WindowActivated});
    listen(front, "front ", {Events::WindowDeactivated});
    // back reaches from 100 to 400 and front begins at 150, so at 110 the click meets back.
    click(Point{110, 200});
    EXPECT_EQ(order(), (std::vector{other, palette, back, front}));
    // The window that loses its place is told first (6), then the one that gains it (5).
    EXPECT_EQ(log, (Log{"front 6", "back 5"}));
    // Palettes change places among themselves. The click leaves the active document as it was.
    click(title(palette));
    EXPECT_EQ(order(), (std::vector{palette, other, back, front}));
    EXPECT_TRUE(back.isActive() && palette.isActive());
    EXPECT_EQ(Window::activeDocument(), back);

    front.bringToFront();
    EXPECT_TRUE(front.isActive());
    // The level outranks the order within it: other stays first although palette is brought to the
    // front afterwards.
    other.setLevel(WindowLevel::PopUp);
    palette.bringToFront();
    EXPECT_EQ(order(), (std::vector{other, palette, front, back}));
}

TEST_F(Windows, AClickIntoTheFrontWindowRedrawsNone) {
    // Drawing still due from the making of the windows has to be over before the handlers listen.
    settle();
    for (const Window window : {back, front, palette, other})
        listen(window.contentView(), "draw ", {Events::ControlDraw});
    // Here front covers back, and it is active already, so nothing changes and nothing needs
    // drawing.
    click(Point{300, 300});
    EXPECT_TRUE(log.empty());
    // The counter-check: this click brings back forward, so some content must be drawn, which also
    // shows that the handlers work.
    click(Point{110, 200});
    EXPECT_FALSE(log.empty());
}

TEST_F(Windows, AHandlerDecidesWhereADraggedPaletteGoes) {
    listen(palette, "", {Events::WindowDragStarted, Events::WindowDragCompleted});
    // The handler below holds this by reference and compares OriginalBounds with it, so it has to
    // be set anew before each further move.
    Bounds before = palette.bounds(WindowPart::Content);
    // Snaps to the other palette's left edge.
    Handler::install(palette, {Events::WindowBoundsChanging}, [&, this](HandlerCall&, const Event& event) {
        const std::uint32_t attributes = event.valueOr(Params::BoundsAttributes, 0);
        log.push_back(attributes & UserDrag ? "drag" : "program");
        Bounds wanted = event.valueOr(Params::CurrentBounds, {});
        const int edge = other.bounds(WindowPart::Content).left;
        // Up to 7 from the other palette's edge, the wanted bounds are shifted onto it with their
        // size kept. Farther away they stay as proposed.
        if (std::abs(wanted.left - edge) <= 7)
            event.set(Params::CurrentBounds, wanted.offset(edge - wanted.left, 0));
        EXPECT_EQ(event.valueOr(Params::OriginalBounds, {}), before);
        return NoError;
    });
    const Point from = title(palette);
    // 5 across is within the 7, so the left edge returns to 600. The 24 down isn't touched: 100 +
    // 24 = 124.
    drag(from, {from.x + 5, from.y + 24});
    EXPECT_EQ(palette.bounds(WindowPart::Content), (Bounds{600, 124, 750, 274}));
    // 30 tells the start of the drag and 31 its end; the questions about the bounds lie between
    // them.
    EXPECT_EQ(log.front(), "30");
    EXPECT_EQ(log.back(), "31");
    EXPECT_EQ(log[1], "drag");
    before = palette.bounds(WindowPart::Content);
    // 9 is more than the 7, so there is no snapping: 600 + 9 = 609.
    drag(title(palette), {title(palette).x + 9, title(palette).y - 24});
    EXPECT_EQ(palette.bounds(WindowPart::Content).left, 609);
    log.clear();
    // Pressing and releasing in one place is no drag: neither its start nor its end is told, and
    // no bounds are asked about.
    click(title(palette));
    EXPECT_TRUE(log.empty());
    before = palette.bounds(WindowPart::Content);
    // A move by the program passes the same handler, but without UserDrag among the attributes.
    palette.move(600, 100);
    EXPECT_EQ(log, Log{"program"});
}

TEST_F(Windows, ACollapsedWindowIsItsTitleBar) {
    listen(front, "", {Events::WindowCollapsed, Events::WindowExpanded});
    const Bounds content = front.bounds(WindowPart::Content), bar = front.bounds(WindowPart::TitleBar);
    front.setCollapsed(true);
    EXPECT_EQ(front.bounds(WindowPart::Structure), bar);
    EXPECT_FALSE(front.contentView().isVisible());
    // Moved while collapsed. The content must come back in its full size, shifted by the same 10
    // and 20.
    front.setBounds(WindowPart::Structure, bar.offset(10, 20));
    front.setCollapsed(false);
    EXPECT_EQ(front.bounds(WindowPart::Content), content.offset(10, 20));
    EXPECT_EQ(log, (Log{"67", "70"}));

    front.setCollapsed(true);
    const Window sheet = Window::create(WindowClass::Sheet, {}, {0, 0, 200, 80});
    ASSERT_EQ(sheet.showSheet(front), NoError);
    EXPECT_TRUE(sheet.isActive()) << "on a title bar it would have no keys";

    // A height of 2 is accepted as it is, so no larger minimum applies to this palette.
    palette.resize(150, 2);
    EXPECT_EQ(palette.bounds(WindowPart::Content).height(), 2);
}

TEST_F(Windows, CollapsedDocumentsAreFoundAgain) {
    const Bounds sizes[] = {back.bounds(WindowPart::Content), front.bounds(WindowPart::Content)};
    const auto command = [](Code id) {
        send(Event(Events::CommandProcess).set(Params::Command, {.id = id}), EventTarget::application());
    };
    const Bounds usable = Workspace::usableBounds();
    // The palette takes the left 300 of the workspace from top to bottom. The documents, collapsed
    // and moved to 40 below, then lie under it and on one another.
    palette.setBounds(WindowPart::Structure, {usable.left, usable.top, usable.left + 300, usable.bottom});
    for (const Window window : {back, front}) {
        window.setCollapsed(true);
        window.move(40, 200);
    }
    command("bfrt"_code);
    // Window::at() gives the frontmost window at a point, so this holds only if neither the
    // palette nor the other document covers that place in the title bar.
    for (const Window window : {back, front}) EXPECT_EQ(Window::at(title(window)), window);
    command("frnt"_code);
    for (const Window window : {back, front}) {
        EXPECT_EQ(Window::at(title(window)), window);
        window.setCollapsed(false);
        // The comparison gives 0 for back and 1 for front, matching the order in sizes.
        const Bounds now = window.bounds(WindowPart::Content), before = sizes[window == front];
        // The place may have changed, the size may not: before is shifted to the present corner,
        // so that what remains to compare is width and height.
        EXPECT_EQ(now, before.offset(now.left - before.left, now.top - before.top));
    }
}

TEST_F(Windows, EdgesResizeAndTheTitleBarTellsItsClicks) {
    drag({152, 250}, {120, 250});  // a stroke that begins at the edge of a picture
    EXPECT_EQ(front.bounds(WindowPart::Content), (Bounds{150, 150, 450, 350}));
    // Unlike the document above, the palette can be taken 2 inside its edge. The edge goes with
    // the mouse by 12, from 600 to 588, and the right one stays.
    drag({602, 200}, {590, 200});
    EXPECT_EQ(palette.bounds(WindowPart::Content), (Bounds{588, 100, 750, 250}));
    // Begins on the right edge itself and takes it 40 along.
    drag({450, 250}, {490, 250});
    EXPECT_EQ(front.bounds(WindowPart::Content), (Bounds{150, 150, 490, 350}));
    // 1 inside the corner both edges move: 490 - 20 = 470 and 350 + 40 = 390.
    drag({489, 349}, {469, 389});
    EXPECT_EQ(front.bounds(WindowPart::Content), (Bounds{150, 150, 470, 390}));

    // Installed on the root view, since the title bar lies outside the content view.
    Handler::install(front.rootView(), {Events::ControlClick}, [this](HandlerCall&, const Event& event) {
        log.push_back(std::to_string(event.valueOr(Params::Part, 0)) + " x" +
                      std::to_string(event.valueOr(Params::ClickCount, 0)));
        return EventNotHandled;
    });
    click(title(front), 2);
    // Both clicks of a double click are told, each with its number in the series.
    EXPECT_EQ(log, (Log{"4 x1", "4 x2"}));
}

TEST_F(Windows, OnlyAnUnhandledCloseCloses) {
    const Bounds bar = front.bounds(WindowPart::TitleBar);
    // 14 from the right end of the title bar falls into the close box, which the hit test below
    // confirms before the clicks rely on it.
    const Point box{bar.right - 14.0, (bar.top + bar.bottom) / 2.0};
    HitPart part = HitPart::Nowhere;
    EXPECT_EQ(Window::at(box, &part), front);
    EXPECT_EQ(part, HitPart::Close);

    front.setProperty("Test"_code, "numb"_code, 7);
    listen(front, "", {Events::WindowClosed});
    // While WindowClosed is being told the properties can still be read. After it the same
    // question gives PropertyNotFound.
    Handler::install(front, {Events::WindowClosed}, [this](HandlerCall&, const Event&) {
        int number = 0;
        EXPECT_EQ(front.getProperty("Test"_code, "numb"_code, number), NoError);
        EXPECT_EQ(number, 7);
        return EventNotHandled;
    });
    // The answer NoError counts as handled, and so the window stays open. The Handler is kept so
    // that the second click can do without it.
    Handler keeper = listen(front, "", {Events::WindowClose}, NoError);
    click(box);
    EXPECT_TRUE(front.exists());
    keeper.remove();
    click(box);
    EXPECT_FALSE(front.exists());
    // 72 is the close that keeper held back. By the second click it no longer listens, so the
    // closing itself, 73, is what follows.
    EXPECT_EQ(log, (Log{"72", "73"}));
    EXPECT_TRUE(back.isActive());

    int number = 0;
    EXPECT_EQ(front.getProperty("Test"_code, "numb"_code, number), PropertyNotFound);
    // The handle of a closed window keeps its place in an ordered set and can still be found
    // there.
    EXPECT_EQ(std::set<Window>({front, back}).count(front), 1u);
    for (const Status status :
         {front.show(), front.select(), front.setTitle(L""), front.move(0, 0), front.close()})
        EXPECT_EQ(status, InvalidWindow);
}

TEST_F(Windows, ASheetBlocksItsParentAloneAndGoesWithIt) {
    const Window sheet = Window::create(WindowClass::Sheet, {}, {0, 0, 200, 80});
    ASSERT_EQ(sheet.showSheet(front), NoError);
    EXPECT_EQ(sheet.bounds(WindowPart::Structure).top, front.bounds(WindowPart::Content).top);
    listen(front, "front ", {Events::MouseDown});
    listen(back, "back ", {Events::MouseDown});
    listen(sheet, "sheet ", {Events::MouseDown});
    // Three clicks but two entries. The first meets front beside the sheet and front doesn't hear
    // it, the second meets the sheet, and the third meets back, which the sheet doesn't block.
    click(Point{440, 340});
    click(Point{300, 180});
    click(Point{110, 200});
    EXPECT_EQ(log, (Log{"sheet 1", "back 1"}));

    const Bounds before = sheet.bounds(WindowPart::Content);
    // The content goes from 150 to 200 both ways, so the sheet has to follow by 50.
    front.move(200, 200);
    EXPECT_EQ(sheet.bounds(WindowPart::Content), before.offset(50, 50));
    front.hide();
    EXPECT_FALSE(sheet.isVisible());
    // The sheet is hidden because its parent is, not by its own wish, and the two questions keep
    // these apart.
    EXPECT_TRUE(sheet.isLatentlyVisible());
    front.dispose();
    EXPECT_FALSE(sheet.exists());
}

TEST_F(Windows, AnOverlayKeepsItsPictureWhileTheWindowUnderItRedraws) {
    // Makes a handler that leaves the left 50 of a view clear, so that what lies beneath shows
    // through, and fills the rest with the colour.
    const auto paint = [this](View view, const char* name, Colour colour) {
        Handler::install(view, {Events::ControlDraw}, [=, this](HandlerCall&, const Event& event) {
            log.push_back(name);
            Context& context = *event.valueOr(Params::DrawContext, nullptr);
            context.clearRect({0, 0, 50, 200});
            context.setFillColour(colour);
            context.fillRect({50, 0, 500, 200});
            return NoError;
        });
    };
    const Window overlay = Window::createOverlay(front);
    overlay.show();
    paint(overlay.rootView(), "overlay", {1, 0, 0, 0.5});
    Handler::install(front.contentView(), {Events::ControlDraw}, [this](HandlerCall&, const Event& event) {
        log.push_back("content");
        Context& context = *event.valueOr(Params::DrawContext, nullptr);
        context.setFillColour({0, 0, 1});
        context.fillRect({0, 0, 1000, 1000});
        return NoError;
    });
    overlay.rootView().invalidate();
    settle();
    // The added 0.5 makes the cut to a whole number round to the nearest hundredth.
    const auto blueAt = [](Point where) { return int(Workspace::colourAt(where).blue() * 100 + 0.5); };
    // (160, 160) is 10 into the content, under the clear strip, so the blue is whole. (300, 160)
    // is 150 in, under red of half strength, which lets half the blue through.
    EXPECT_EQ(blueAt({160, 160}), 100);
    EXPECT_EQ(blueAt({300, 160}), 50);
    log.clear();
    front.contentView().invalidate();
    settle();
    // The overlay isn't asked to draw again. Its kept picture is laid over the new content, as the
    // 50 on the next line shows.
    EXPECT_EQ(log, Log{"content"});
    EXPECT_EQ(blueAt({300, 160}), 50);

    // The overlay is in front here, yet the point counts as that of the window under it.
    EXPECT_EQ(Window::at({300, 160}), front);
    listen(overlay, "", {Events::WindowCollapsed});
    log.clear();
    front.setCollapsed(true);
    // The overlay hears of the collapse too, and disappears with the window's content.
    EXPECT_EQ(log.back(), "67");
    EXPECT_FALSE(overlay.isVisible());
}

TEST_F(Windows, TheInvitationStandsInTheWorkspaceWhileNoDocumentShows) {
    Workspace::setInvitation(L"MMMMMMMMMMMMMMMM");
    for (const Window window : {palette, other}) window.hide();
    // Letters make a difference between neighbours in the middle.
    const auto invites = [] {
        settle();
        const Bounds room = Workspace::usableBounds();
        const Point middle{room.left + room.width() / 2.0, room.top + room.height() / 2.0};
        std::set<double> shades;
        for (int x = -20; x < 20; ++x) shades.insert(Workspace::colourAt({middle.x + x, middle.y}).red());
        // A line of 40 points through the middle, from 20 left to 19 right of it. An empty ground
        // has one shade there, letters give more.
        return shades.size() > 1;
    };
    // Moves the documents to the corner, away from the sampled middle, where they could hide the
    // letters or pass for them.
    for (const Window window : {front, back}) window.setBounds(WindowPart::Structure, {0, 30, 100, 100});
    EXPECT_FALSE(invites());
    front.hide();
    EXPECT_FALSE(invites());
    // This was the last document to be seen; front still exists but is hidden, and that is enough
    // for the invitation.
    back.dispose();
    EXPECT_TRUE(invites());
    front.show();
    EXPECT_FALSE(invites());
    Workspace::setInvitation({});
}

TEST_F(Windows, TheZoomBoxFillsTheWorkspaceAndBringsTheOldSizeBack) {
    const Bounds usable = Workspace::usableBounds(), before{100, 100, 400, 300};
    // Stands in the upper right corner, just where the zoom box would come to lie if the window
    // took the full width.
    palette.setBounds(WindowPart::Structure,
                      {usable.right - 150, usable.top, usable.right, usable.top + 200});
    const Window window = Window::create(WindowClass::Document, {.zoomBox = true}, before);
    window.show();
    const auto clickZoomBox = [&] {
        // Asked for on each click, since zooming moves the title bar and the box with it.
        const Bounds bar = window.bounds(WindowPart::TitleBar);
        click({bar.right - 14.0, (bar.top + bar.bottom) / 2.0});
    };
    clickZoomBox();
    EXPECT_EQ(window.bounds(WindowPart::Structure).left, usable.left);
    EXPECT_EQ(window.bounds(WindowPart::Structure).bottom, usable.bottom);
    const Bounds all = window.bounds(WindowPart::Content);
    clickZoomBox();  // no palette hides it
    EXPECT_EQ(window.bounds(WindowPart::Content), before);

    // A double click on the title bar zooms as the box does, to the same bounds.
    click(title(window), 2);
    EXPECT_EQ(window.bounds(WindowPart::Content), all);
    window.setCollapsed(true);
    // On a collapsed window the double click expands and doesn't zoom, or the bounds would go back
    // to the small ones.
    click(title(window), 2);
    EXPECT_FALSE(window.isCollapsed());
    EXPECT_EQ(window.bounds(WindowPart::Content), all);
    window.dispose();
}

TEST_F(Windows, ASmallerWorkspaceLeavesEveryTitleBarInReach) {
    const Bounds usable = Workspace::usableBounds();
    // Leaves 20 of the content's width inside the usable bounds and puts the title bar near their
    // lower edge.
    palette.move(usable.right - 20, usable.bottom - 5);
    EXPECT_EQ(palette.constrain(Window::Fit::Partial), NoError);
    const Bounds partly = palette.bounds(WindowPart::Structure);
    // A partial fit brings back more than 40 of the width but lets the right edge stick out.
    EXPECT_TRUE(partly.left < usable.right - 40 && partly.right > usable.right);
    EXPECT_LE(palette.bounds(WindowPart::TitleBar).bottom, usable.bottom);
    // With no argument the whole window has to fit, and it is moved just as far as needed: flush
    // with the right and lower edges.
    palette.constrain();
    EXPECT_EQ(palette.bounds(WindowPart::Structure).right, usable.right);
    EXPECT_EQ(palette.bounds(WindowPart::Structure).bottom, usable.bottom);
    front.move(100, -50);
    front.constrain();
    EXPECT_EQ(front.bounds(WindowPart::Structure).top, usable.top);

    // back answers the question itself. Hiding and showing the menu bar each ask once, hence the
    // two entries of 83.
    listen(back, "", {Events::WindowConstrain}, NoError);
    Workspace::setMenuBarVisible(false);
    EXPECT_EQ(Workspace::usableBounds(), Workspace::bounds());
    Workspace::setMenuBarVisible(true);
    EXPECT_EQ(log, (Log{"83", "83"}));
}

TEST_F(Windows, PalettesAtTheRightEdgeStayThere) {
    const auto distance = [&] {
        return Workspace::bounds().right - palette.bounds(WindowPart::Structure).right;
    };
    const int width = Workspace::bounds().width();
    // Shifting by the distance itself brings the palette flush with the right edge.
    palette.setBounds(WindowPart::Structure, palette.bounds(WindowPart::Structure).offset(distance(), 0));
    const int left = other.bounds(WindowPart::Structure).left;
    Workspace::setFullScreen(true);
    settle();
    // If the width had stayed the same, the checks after this would prove nothing.
    ASSERT_NE(Workspace::bounds().width(), width);
    EXPECT_EQ(distance(), 0);
    Workspace::setFullScreen(false);
    settle();
    EXPECT_EQ(distance(), 0);
    // This palette doesn't stand at the edge, so both changes leave it in place.
    EXPECT_EQ(other.bounds(WindowPart::Structure).left, left);
}

TEST_F(Windows, PalettesBesideThoseAtTheRightEdgeGoWithThem) {
    const int right = Workspace::bounds().right, height = Workspace::bounds().height();
    // A palette follows through its neighbours. The second ends 1 short of the first, and the
    // third begins 1 below the second. The last ends at right - 360, which is 10 from the nearest
    // one at right - 350, and that is too far to go along.
    const struct {
        Window window;
        Bounds frame;
        bool follows;
    } all[] = {
        {make(WindowClass::Floating, {}), {right - 150, 100, right, 250}, true},
        {make(WindowClass::Floating, {}), {right - 300, 100, right - 151, 200}, true},  // beside it
        {make(WindowClass::Floating, {}), {right - 300, 201, right - 170, 290}, true},  // below that
        {make(WindowClass::Floating, {}), {right - 350, 300, right - 151, 400}, true},  // in its column
        {make(WindowClass::Floating, {}), {0, 100, right - 301, 150}, false},           // at the left edge
        {make(WindowClass::Floating, {}), {right - 500, 300, right - 360, 400}, false},
    };
    for (const auto& each : all) each.window.setBounds(WindowPart::Structure, each.frame);
    // First 120 wider, then the old width. Both rounds compare with the first frames, so the
    // second demands an exact return.
    for (const int wider : {120, 0}) {
        resizeWorkspace(right + wider, height);
        for (const auto& each : all)
            EXPECT_EQ(each.window.bounds(WindowPart::Structure),
                      each.frame.offset(each.follows ? wider : 0, 0));
    }
    // The fixture disposes of its own four windows, not of these.
    for (const auto& each : all) each.window.dispose();
}

TEST_F(Windows, DocumentsStayInASmallerWorkspaceAndBesideItsPalettes) {
    const Bounds all = Workspace::bounds(), usable = Workspace::usableBounds();
    palette.setBounds(WindowPart::Structure, {all.right - 150, usable.top, all.right, usable.top + 200});
    // The fixture's options have no zoom box, which filling needs, so these documents are made
    // separately.
    const auto makeDocument = [](const Bounds& content) {
        const Window window = Window::create(WindowClass::Document, {.zoomBox = true}, content);
        window.show();
        return window;
    };
    const Window filling = makeDocument({100, 100, 400, 300});
    const Bounds bar = filling.bounds(WindowPart::TitleBar);
    click({bar.right - 14.0, (bar.top + bar.bottom) / 2.0});
    const Window small = makeDocument({all.right - 500, all.bottom - 300, all.right - 200, all.bottom - 50});
    const Window wide = makeDocument({50, 100, all.right - 200, 300});
    const Window aside = makeDocument({all.right - 100, 100, all.right + 200, 300});  // as the user wanted it
    const Bounds full = filling.bounds(WindowPart::Content);

    resizeWorkspace(all.right - 300, all.bottom - 200);
    // The palette is 150 wide and stays at the right edge: all.right - 300 - 150 = all.right -
    // 450.
    const int free = palette.bounds(WindowPart::Structure).left;
    EXPECT_EQ(free, all.right - 450);
    // aside reached past the palette's left edge from the start, so it isn't asked to keep clear
    // of it; further down its width alone is checked.
    for (const Window window : {filling, small, wide}) {
        const Bounds frame = window.bounds(WindowPart::Structure);
        EXPECT_LT(frame.right, free);
        EXPECT_LE(frame.bottom, Workspace::bounds().bottom);
    }
    // small ended at all.right - 200, beyond the new limit. It gives way by moving and keeps its
    // 300 by 250, while wide keeps its left edge and gives up width.
    EXPECT_EQ(small.bounds(WindowPart::Content).width(), 300);
    EXPECT_EQ(small.bounds(WindowPart::Content).height(), 250);
    EXPECT_EQ(wide.bounds(WindowPart::Content).left, 50);
    EXPECT_EQ(aside.bounds(WindowPart::Content).width(), 300);
    resizeWorkspace(all.right, all.bottom);
    // The zoomed window fills the workspace again once there is room.
    EXPECT_EQ(filling.bounds(WindowPart::Content), full);
    for (const Window window : {filling, small, wide, aside}) window.dispose();
}

TEST_F(Windows, TheMouseEntersAViewBeforeItMovesInIt) {
    const View content = front.contentView();
    content.addTrackingArea();
    Handler::install(content, {Events::ControlTrackingAreaEntered, Events::ControlTrackingAreaExited},
                     [this](HandlerCall&, const Event& event) {
                         log.push_back(std::to_string(event.kind()));
                         return NoError;
                     });
    listen(front, "move ", {Events::MouseMoved});
    moveTo({50, 600});
    moveTo({200, 200});
    moveTo({210, 200});
    moveTo({50, 600});
    // Entering (23) comes before the first move in the window, the second move adds no entry of
    // its own, and leaving tells just 24, since the mouse is then outside front.
    EXPECT_EQ(log, (Log{"23", "move 5", "move 5", "24"}));
}

}  // namespace
}  // namespace Platform
