/*
 * Works a toolbar in a shown window with simulated clicks and keys and checks which commands come
 * out. The delegate object answers the toolbar's questions: which identifiers it starts with,
 * which are allowed, and what item belongs to an identifier. The commands of the items end in the
 * window's handler, which notes them in commands. The chosen items are kept in the preferences
 * under the toolbar's name, so a later toolbar of that name starts from them.
 */
#include "platform/toolbar.h"

#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/preferences.h"
#include "platform/testing/driver.h"

namespace Platform {
namespace {

using namespace Testing;

struct Toolbars : ::testing::Test {
    Window window = Window::create(WindowClass::Utility, {.closeBox = true}, {100, 100, 600, 400});
    Object delegate;
    std::vector<Code> commands;

    Toolbars() {
        // The fixture is built anew for each test but the class stays registered, so the static
        // lets the registration run once; a second one under the same name would fail.
        static const Status registered =
            registerClass("test.toolbar", {}, [](auto&, const Event&, void*) { return NoError; });
        EXPECT_EQ(registered, NoError);
        EXPECT_EQ(createObject("test.toolbar", delegate), NoError);
        const EventKind kinds[] = {Events::ToolbarGetDefaultIdentifiers, Events::ToolbarGetAllowedIdentifiers,
                                   Events::ToolbarCreateItem};
        Handler::install(delegate, kinds, [](HandlerCall&, const Event& event) {
            // The two questions for identifiers bring a list to fill. The request for an item
            // brings none, so the pointer is null and control goes on below.
            if (auto* list = event.valueOr(Params::Identifiers, nullptr)) {
                using namespace ToolbarItems;
                if (event.is(Events::ToolbarGetDefaultIdentifiers))
                    *list = {"previous", "next", Separator, "new", FlexibleSpace, Customize};
                else
                    *list = {Separator, Space, FlexibleSpace, Customize, "previous", "next", "new", "update"};
                return NoError;
            }
            const std::string identifier = event.valueOr(Params::Identifier, {});
            // Separators, spaces and the like are declined here, which leaves their making to
            // others.
            if (identifier.starts_with("platform.")) return EventNotHandled;
            const ToolbarItem item = ToolbarItem::create(identifier);
            item.setLabel(std::wstring(identifier.begin(), identifier.end()));
            item.setIcon(Icon::stock(identifier == "previous" ? "baro"_code : "faro"_code));
            // One command for next and another for the rest is enough to tell which button was
            // worked.
            item.setCommand(identifier == "next" ? "caNx"_code : "else"_code);
            event.set(Params::ToolbarItem, item);
            return NoError;
        });
        Handler::install(window, {Events::CommandProcess}, [this](HandlerCall&, const Event& event) {
            commands.push_back(event.valueOr(Params::Command, {}).id);
            return NoError;
        });
        window.show();
    }
    ~Toolbars() override {
        window.dispose();
        delegate.dispose();
    }

    Toolbar attach() {
        const Toolbar toolbar = Toolbar::create("test.browser");
        toolbar.setDelegate(delegate);
        EXPECT_EQ(toolbar.attachTo(window), NoError);
        settle();
        return toolbar;
    }
    static std::string identifiers(Toolbar toolbar) {
        std::string all;
        for (const ToolbarItem& item : toolbar.items()) {
            const std::string identifier = item.identifier();
            // Keeps what follows the last dot. Without a dot rfind gives npos, and npos + 1 wraps
            // to 0, so the whole name stays.
            all += identifier.substr(identifier.rfind('.') + 1) + ' ';
        }
        return all;
    }
};

TEST_F(Toolbars, SendTheCommandsOfTheirItemsAndKeepWhatTheUserChose) {
    const Bounds content = window.bounds(WindowPart::Content);
    const Toolbar toolbar = attach();
    EXPECT_EQ(identifiers(toolbar), "previous next separator new flexiblespace customize ");
    EXPECT_EQ(window.bounds(WindowPart::Content), content) << "the content keeps its place";

    // 30 above the content is inside the toolbar, and 85 from the left falls on the second item,
    // next.
    const Point second{content.left + 85.0, content.top - 30.0};
    click(second);
    EXPECT_EQ(commands, std::vector{"caNx"_code});
    toolbar.items()[1].setEnabled(false);
    click(second);
    EXPECT_EQ(commands.size(), 1u);

    // The last button opens the list of what there is.
    click({content.right - 30.0, content.top - 30.0});
    const Window sheet = Window::firstOfClass(WindowClass::Sheet);
    ASSERT_TRUE(sheet);
    if (const char* folder = std::getenv("GALLERY")) savePicture(std::string(folder) + "/toolbar.png");
    // Finds the controls of the sheet by title, so the clicks don't depend on its layout.
    std::map<std::wstring, Control> boxes;
    for (const View& view : sheet.contentView().subviews()) boxes[Control(view).title()] = Control(view);
    click(boxes[L"new"]);
    click(boxes[L"update"]);
    click(boxes[L"Done"]);
    EXPECT_FALSE(sheet.exists());
    // The newly chosen item stands before the flexible space, where the dropped one was, and not
    // at the end.
    EXPECT_EQ(identifiers(toolbar), "previous next separator update flexiblespace customize ");
    toolbar.dispose();

    // Next time, less what has gone from the program meanwhile.
    const auto* saved = preferences().get<PropertyArrayRef>(L"Toolbar test.browser");
    ASSERT_TRUE(saved);
    (*saved)->items.emplace_back(std::wstring(L"removed"));
    // The delegate would make an item for any name without the prefix, so it is the list of
    // allowed identifiers that must keep this one out.
    EXPECT_EQ(identifiers(attach()), "previous next separator update flexiblespace customize ");
}

TEST_F(Toolbars, KeepWhatHasNoRoomInAMenuAndAreWorkedByKeys) {
    // Starts from the default items, whatever another test has saved under this name.
    preferences().remove(L"Toolbar test.browser");
    const Toolbar toolbar = attach();
    window.resize(110, 300);  // for two at most
    const Bounds content = window.bounds(WindowPart::Content);
    // Arranged before the click, because the choice has to be made while the click still has the
    // menu open.
    whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(L"new")); });
    click({content.right - 15.0, content.top - 30.0});
    EXPECT_EQ(commands, std::vector{"else"_code});

    window.resize(500, 300);
    Window::setUserFocus(window);
    window.advanceFocus();
    // From previous, the first item, Right leads to next, and Space works it as a click would.
    key(KeyChar::Right);
    key(KeyChar::Space);
    EXPECT_EQ(commands, (std::vector{"else"_code, "caNx"_code}));
    toolbar.dispose();
}

}  // namespace
}  // namespace Platform
