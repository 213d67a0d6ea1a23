/*
 * Tries control objects against controls on the sheet that ControlSheet opens. A test adds plain
 * controls under numbers, attaches objects or pane sets to them by number, and then looks at the
 * views themselves: parent, frame, focus, order, or the data they were sent. The last two tests
 * turn to event handlers and menu keys, which need no control object but use the same window and
 * document.
 */
#include "toolkit/anycontrol.h"

#include "platform/input.h"
#include "toolkit/tests/sheet.h"
#include "toolkit/viewcontrols.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

struct AnyControls : ControlSheet {
    // The frame counts from the parent's corner. The signature belongs to the id: a lookup by
    // findControl, as for 110 below, has to give both.
    Control add(View parent, int id, const Rect& frame, Code kind = ControlKind::UserPane) const {
        const Control control = Control::create(kind, frame);
        control.setControlId({program().signature, id});
        parent.addSubview(control);
        return control;
    }
};

TEST_F(AnyControls, ThatArentThereDoNothing) {
    AnyControl control;
    EXPECT_EQ(control.attach(window, 999), InvalidControl);
    EXPECT_FALSE(control);
    control.setEnabled(true);
    control.notifyChanged();
    EXPECT_EQ(reports(), L"");
    EXPECT_EQ(GetControlObject(window.contentView()), nullptr);
    {
        AnyControl bound;
        EXPECT_EQ(bound.attach(window, 1), NoError);
        EXPECT_EQ(GetControlObject(bound.control()), &bound);
        // Control 1 now belongs to the second object while the first still lives. When bound goes
        // at the end of the block, it must not cut the newer tie.
        control.setControl(bound.control());
    }
    EXPECT_EQ(GetControlObject(control.control()), &control) << "the one bound last";
}

TEST_F(AnyControls, OfASharedPaneGoWhereTheyAreNeeded) {
    const View content = window.contentView();
    const View pane = add(content, 100, {10, 20, 100, 50});
    add(content, 101, {50, 20, 100, 50});
    const View first = add(pane, 102, {1, 2, 20, 20}), second = add(pane, 103, {30, 2, 20, 20});
    UserPaneControlSet set;
    set.extractAt(window, 100, 101);
    EXPECT_FALSE(pane.exists());
    EXPECT_EQ(first.parent(), content);
    // Children keep their place within the pane, which moves to the corner of 101 at 50, 20: 1 +
    // 50 and 2 + 20 give 51, 22, and 30 + 50 gives 80.
    EXPECT_EQ(first.frame(), (Rect{51, 22, 20, 20}));
    EXPECT_EQ(second.frame(), (Rect{80, 22, 20, 20}));
    set.setVisible(false);
    EXPECT_FALSE(second.isVisible());

    // Tab goes on from there, though they were elsewhere before.
    add(content, 110, {10, 400, 50, 20}, ControlKind::EditText);
    add(content, 111, {10, 430, 50, 20});
    const View after = add(content, 112, {10, 460, 50, 20}, ControlKind::EditText);
    const View shared = add(content, 113, {400, 400, 100, 100});
    const View one = add(shared, 114, {0, 0, 50, 20}, ControlKind::EditText),
               two = add(shared, 115, {0, 30, 50, 20}, ControlKind::EditText);
    UserPaneControlSet fields;
    // The two fields were added after 112, so by age Tab would reach them last. Taking the place
    // of 111 puts them between 110 and 112.
    fields.extractAt(window, 113, 111);
    window.setFocus(window.findControl({program().signature, 110}));
    for (const View& next : {one, two, after}) {
        key(KeyChar::Tab);
        EXPECT_EQ(window.focus(), next);
    }

    SetControlsZOrder({second, first});
    const std::vector<View> order = content.subviews();
    EXPECT_EQ(std::ranges::find(order, second) + 1, std::ranges::find(order, first));
}

// A view of the program's own, which keeps what it is told.
TEST_F(AnyControls, TellSplittersWhichPaneIsWhich) {
    const View splitter = add(window.contentView(), 100, {0, 0, 600, 50});
    // The right pane comes first by age and number, so only its position can tell that it is the
    // second. The ratio is 150 of 600, or 0.25.
    const View right = add(splitter, 101, {150, 0, 450, 50}), left = add(splitter, 102, {0, 0, 150, 50});
    std::map<Code, std::any> data;
    Handler::install(splitter, {Events::ControlSetData, Events::ControlGetData},
                     [&](HandlerCall&, const Event& event) {
                         // One map serves both directions, keyed by tag, so the splitter's and the
                         // file control's values can lie side by side for the same view.
                         std::any& value = data[event.valueOr(Params::DataTag, 0)];
                         if (event.is(Events::ControlSetData))
                             event.get(Params::Data, value);
                         else
                             event.set(Params::Data, value);
                         return NoError;
                     });
    SplitterControl control(SplitterControl::Keeps::First);
    ASSERT_EQ(control.attach(window, 100), NoError);
    EXPECT_EQ(control.getRatio(), 0.25f);
    EXPECT_EQ(std::any_cast<View>(data[SplitterControl::FirstPane]), left);
    EXPECT_EQ(std::any_cast<View>(data[SplitterControl::SecondPane]), right);
    EXPECT_EQ(std::any_cast<int>(data[SplitterControl::Type]), 1);

    FilenameControl file;
    ASSERT_EQ(file.attach(window, 100), NoError);
    file.setPath(L"https://example.org/a.png");
    EXPECT_TRUE(file.isUrl());
    file.setPath(L"/home/me/a.png");
    EXPECT_FALSE(file.isUrl());
    EXPECT_EQ(std::any_cast<std::wstring>(data[FilenameControl::Path]), L"/home/me/a.png");
}

struct Listener : EventHandler {
    int heard = 0;
    Status handleEvent(HandlerCall&, const Event&) override {
        heard++;
        return EventNotHandled;
    }
};

TEST_F(AnyControls, HandlersListenInUpToTwoPlaces) {
    Listener listener;
    const EventKind wanted[] = {Events::KeyUp};
    EXPECT_TRUE(listener.addEventTypes(wanted)) << "nowhere";
    EXPECT_TRUE(listener.installHandler(window, {Events::KeyDown}));
    EXPECT_TRUE(listener.installSecondHandler(document, {Events::KeyDown}));
    listener.removeHandler();
    // The second call finds nothing left on the window and must leave the document's handler
    // alone. The types added afterwards therefore reach the document only.
    listener.removeHandler();
    EXPECT_TRUE(listener.addEventTypes(wanted));
    sendOnlyTo(Event(Events::KeyUp), window);
    EXPECT_EQ(listener.heard, 0);
    sendOnlyTo(Event(Events::KeyUp), document);
    EXPECT_EQ(listener.heard, 1);
    EXPECT_FALSE(listener.installHandler(Window(), {Events::KeyDown}));
}

// Single keys are shortcuts, too, unless somebody types.
TEST_F(AnyControls, PlainKeysAreTypedNotChosen) {
    window.hideSheet();
    const Menu bar = Menu::create(0), menu = Menu::create(0);
    menu.append(L"Brush", "brsh"_code).setKey('b', MenuKey::NoCommand);
    menu.append(L"Save", "save"_code).setKey('s', 0);
    bar.append(L"Tools").setSubmenu(menu);
    Menu::setBar(bar);
    std::vector<Code> chosen;
    const Handler handler =
        Handler::install(EventTarget::application(), {Events::CommandUpdateStatus, Events::CommandProcess},
                         [&](HandlerCall&, const Event& event) {
                             if (event.is(Events::CommandProcess)) {
                                 chosen.push_back(event.valueOr(Params::Command, {}).id);
                                 return NoError;
                             }
                             const CommandStatus status(event);
                             return status.isDisabled ? NoError : status.enable();
                         });
    const Control field = add(document.contentView(), 50, {10, 10, 100, 24}, ControlKind::UnicodeEditText);
    key('b');
    EXPECT_EQ(chosen, std::vector{"brsh"_code});
    click(field);
    key('b');
    key('s', CommandKey);
    EXPECT_EQ(field.text(), L"b");
    EXPECT_EQ(chosen, (std::vector{"brsh"_code, "save"_code}));
    // Installed on the application, the handler would outlast the test, and it refers to the local
    // list chosen.
    Handler(handler).remove();
    bar.dispose();

    EXPECT_EQ(FourCharCodeText("TSVL"_code), L"'TSVL'");
    EXPECT_EQ(FourCharCodeText(8), L"8");
    // Codes that aren't readable text come out as a decimal number without sign: the top bit is
    // set here, and as a signed value it would be negative.
    EXPECT_EQ(FourCharCodeText(0x80414141), L"2151760193");
}

}  // namespace
