/*
 * Keeps the items of a toolbar, shows them in a strip of its window and lets the user choose among
 * them. The delegate is asked by events which items are allowed, which are usual, and to make each
 * one; the preferences hold the user's choice. chosen picks the list, fill makes the items and
 * gives them to the strip, and the sheet of customize ends in choose, which saves and fills again.
 * The public methods find the bodies by reference and only on the main thread. attachTo asks the
 * delegate at once, so setDelegate belongs before it.
 */
#include "platform/toolbar.h"

#include <algorithm>

#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/toolbarstrip.h"
#include "platform/internal/window.h"
#include "platform/preferences.h"
#include "zuvcore/pathtext.h"

namespace Platform {

using Internal::ToolbarItemBody;
using Internal::ToolbarStrip;
using Identifiers = std::vector<std::string>;

namespace {

class ToolbarBody : public Internal::ObjectBody {
public:
    explicit ToolbarBody(const std::string& itsIdentifier)
        : ObjectBody("platform.toolbar"), identifier(itsIdentifier) {}

    Toolbar reference() const { return Toolbar(id()); }
    Identifiers ask(EventKind what) const;
    Identifiers chosen() const;                   // what the preferences say, else the default
    void choose(const Identifiers& identifiers);  // and keeps it in the preferences
    void fill(const Identifiers& identifiers);
    void customize();
    // The items and the strip belong to the toolbar and go with it.
    void vanish() override {
        for (const ToolbarItem& item : items) item.dispose();
        View(strip).dispose();
    }

    const std::string identifier;
    Object delegate;
    Window window;
    std::vector<ToolbarItem> items;
    std::uint64_t strip = 0;  // the view that shows them

private:
    std::wstring preferenceName() const { return L"Toolbar " + Zuv::TextFromPath(identifier); }
    ToolbarItem makeItem(const std::string& itemIdentifier) const;
    ToolbarStrip* stripWidget() const;
};

bool contains(const Identifiers& list, const std::string& identifier) {
    return std::find(list.begin(), list.end(), identifier) != list.end();
}

// These divide or space the others. makeItem can make them without the delegate, and the sheet has
// no box for them.
bool isGap(const std::string& identifier) {
    return identifier == ToolbarItems::Separator || identifier == ToolbarItems::Space ||
           identifier == ToolbarItems::FlexibleSpace;
}

Identifiers ToolbarBody::ask(EventKind what) const {
    Identifiers list;
    Event event(what);
    // The handler writes through the pointer while send runs, so the list needs to live no longer
    // than this call. Without an answer it stays empty.
    event.set(Params::Toolbar, reference()).set(Params::Identifiers, &list);
    send(event, delegate);
    return list;
}

Identifiers ToolbarBody::chosen() const {
    // A saved list that is empty still counts as a choice and gives an empty toolbar; only a
    // missing one leads to the default.
    const auto* saved = preferences().get<PropertyArrayRef>(preferenceName());
    if (!saved) return ask(Events::ToolbarGetDefaultIdentifiers);
    const Identifiers allowed = ask(Events::ToolbarGetAllowedIdentifiers);
    Identifiers list;
    // Values that aren't text, and items that the delegate doesn't allow now, are passed over. The
    // others keep their saved order.
    for (const PropertyValue& value : (*saved)->items)
        if (const auto* text = std::get_if<std::wstring>(&value))
            if (const std::string item = Zuv::PathFromText(*text).string(); contains(allowed, item))
                list.push_back(item);
    return list;
}

void ToolbarBody::choose(const Identifiers& identifiers) {
    const auto saved = std::make_shared<PropertyArray>();
    for (const std::string& item : identifiers) saved->items.emplace_back(Zuv::TextFromPath(item));
    preferences().set(preferenceName(), saved);
    fill(identifiers);
}

ToolbarItem ToolbarBody::makeItem(const std::string& itemIdentifier) const {
    Event event(Events::ToolbarCreateItem);
    event.set(Params::Toolbar, reference()).set(Params::Identifier, itemIdentifier);
    send(event, delegate);
    // The delegate comes first, so it can supply its own separators or Customize item. When it
    // makes nothing, only those get a plain item; another identifier gives an empty reference,
    // which fill and customize skip.
    if (const ToolbarItem made = event.valueOr(Params::ToolbarItem, {}); made.exists()) return made;
    if (!isGap(itemIdentifier) && itemIdentifier != ToolbarItems::Customize) return {};
    const ToolbarItem item = ToolbarItem::create(itemIdentifier);
    if (itemIdentifier == ToolbarItems::Customize) {
        item.setLabel(L"Customise");
        item.setIcon(Icon::stock("cust"_code));
    }
    return item;
}

// Looked up afresh at each use through the view's id, so that a strip that can't be found gives
// null.
ToolbarStrip* ToolbarBody::stripWidget() const {
    const auto* view = Internal::find<Internal::ViewBody>(View(strip));
    return view ? static_cast<ToolbarStrip*>(view->widget()) : nullptr;
}

void ToolbarBody::fill(const Identifiers& identifiers) {
    // The list is emptied before the first item is disposed of, so nothing that runs meanwhile
    // finds in it an item about to go.
    for (const ToolbarItem& item : std::exchange(items, {})) item.dispose();
    for (const std::string& item : identifiers)
        if (const ToolbarItem made = makeItem(item)) items.push_back(made);
    ToolbarStrip* widget = stripWidget();
    // Without a strip the items are still made and kept, just not shown.
    if (!widget) return;
    widget->items.clear();
    for (const ToolbarItem& item : items) {
        // The strip gets ids, and each item's body the strip, through which change repaints it
        // when a label or icon is set.
        widget->items.push_back(item.id());
        if (auto* body = Internal::find<ToolbarItemBody>(item)) body->strip = widget;
    }
    widget->update();
}

// A sheet with a check box for each item that the toolbar can hold.
void ToolbarBody::customize() {
    const Identifiers standard = ask(Events::ToolbarGetDefaultIdentifiers);
    const Identifiers allowed = ask(Events::ToolbarGetAllowedIdentifiers);
    const Identifiers now = chosen();

    std::vector<std::pair<std::string, Control>> boxes;
    double width = 240, top = 46;
    for (const std::string& item : allowed) {
        if (isGap(item) || item == ToolbarItems::Customize) continue;
        // Made only for its label and disposed of at once. An item that can't be made gets no box.
        const ToolbarItem sample = makeItem(item);
        if (!sample) continue;
        const Control box = Control::create(ControlKind::CheckBox, {20, top, 0, 20}, sample.label());
        sample.dispose();
        box.setValue(contains(now, item));
        // The boxes are created without a width, as the widest title decides it for all of them;
        // the loop below sets their frames. A title 200 wide gives a sheet of 270, a short one the
        // least width, 240.
        width = std::max(width, measureText(box.title(), SystemFont::System).width + 70);
        boxes.emplace_back(item, box);
        top += 24;
    }
    // Three boxes take top from 46 to 118, which puts the button at 130 and makes the sheet 170
    // high.
    const double buttonTop = top + 12;
    const Window sheet = Window::create(WindowClass::Sheet, {}, {0, 0, int(width), int(buttonTop + 40)});
    sheet.setTitle(L"Customise Toolbar");
    const View content = sheet.contentView();
    const Control title =
        Control::create(ControlKind::StaticText, {20, 16, width - 40, 20}, L"Show in the toolbar:");
    const Control done = Control::create(ControlKind::PushButton, {width - 104, buttonTop, 84, 26}, L"Done");
    for (const auto& [item, box] : boxes) {
        box.setFrame({20, box.frame().y, width - 40, 20});
        content.addSubview(box);
    }
    content.addSubview(title);
    content.addSubview(done);
    sheet.setDefaultButton(done);
    // One button serves as both, since each click on a box takes effect at once and leaves nothing
    // to cancel.
    sheet.setCancelButton(done);

    const Toolbar self = reference();
    // The handler holds copies of the boxes, the usual list and the references, because it runs
    // after customize has returned.
    Handler::install(sheet, {Events::ControlHit}, [=](HandlerCall&, const Event& event) {
        if (event.valueOr(Params::View, {}) == done) {
            sheet.hideSheet();
            sheet.dispose();
            return NoError;
        }
        // Found again by reference, as the toolbar may be gone while the sheet is still open.
        auto* body = Internal::find<ToolbarBody>(self);
        if (!body) return EventNotHandled;
        // The usual order, less what is off; what isn't usual comes before the first flexible space.
        Identifiers wanted = standard;
        // Each click starts again from the usual list, so the result depends on which boxes are on
        // and not on the order of the clicks. If the list is A, FlexibleSpace, B, turning on C
        // gives A, C, FlexibleSpace, B. Without a flexible space C goes to the end.
        for (const auto& [item, box] : boxes) {
            if (!box.value())
                std::erase(wanted, item);
            else if (!contains(wanted, item))
                wanted.insert(std::find(wanted.begin(), wanted.end(), ToolbarItems::FlexibleSpace), item);
        }
        // No separator beside another, or at an end.
        Identifiers tidy;
        for (const std::string& item : wanted)
            if (item != ToolbarItems::Separator || (!tidy.empty() && !isGap(tidy.back())))
                tidy.push_back(item);
        body->choose(tidy);
        return NoError;
    });
    sheet.showSheet(window);
}

// Null on any other thread, as well as for a toolbar that can't be found, so callers treat both
// alike.
ToolbarBody* bodyOf(Toolbar toolbar) {
    return Internal::onMainThread() ? Internal::find<ToolbarBody>(toolbar) : nullptr;
}

ToolbarItemBody* bodyOf(ToolbarItem item) {
    return Internal::onMainThread() ? Internal::find<ToolbarItemBody>(item) : nullptr;
}

// The setters of an item all go through here, so that a strip showing it is repainted. An item
// that no toolbar has filled in, such as a sample for the sheet, has no strip and is only changed.
template <class Function>
Status change(ToolbarItem item, Function&& function) {
    ToolbarItemBody* body = bodyOf(item);
    if (!body) return InvalidObject;
    function(*body);
    if (body->strip) body->strip->update();
    return NoError;
}

}  // namespace

ToolbarItem ToolbarItem::create(const std::string& identifier) {
    if (!Internal::onMainThread()) return {};
    // Only the id leaves here; the other methods get back to the body through bodyOf.
    return ToolbarItem((new ToolbarItemBody(identifier))->id());
}

std::string ToolbarItem::identifier() const {
    const ToolbarItemBody* body = bodyOf(*this);
    return body ? body->identifier : std::string();
}

std::wstring ToolbarItem::label() const {
    const ToolbarItemBody* body = bodyOf(*this);
    return body ? body->label : std::wstring();
}

Status ToolbarItem::setLabel(const std::wstring& label) const {
    return change(*this, [&](ToolbarItemBody& body) { body.label = label; });
}

Status ToolbarItem::setHelp(const std::wstring& text) const {
    return change(*this, [&](ToolbarItemBody& body) { body.help = text; });
}

Status ToolbarItem::setIcon(const Icon& icon) const {
    return change(*this, [&](ToolbarItemBody& body) { body.icon = icon; });
}

Code ToolbarItem::command() const {
    const ToolbarItemBody* body = bodyOf(*this);
    return body ? body->command : 0;
}

Status ToolbarItem::setCommand(Code command) const {
    return change(*this, [&](ToolbarItemBody& body) { body.command = command; });
}

bool ToolbarItem::isEnabled() const {
    const ToolbarItemBody* body = bodyOf(*this);
    return body && body->enabled;
}

Status ToolbarItem::setEnabled(bool enabled) const {
    return change(*this, [&](ToolbarItemBody& body) { body.enabled = enabled; });
}

Toolbar Toolbar::create(const std::string& identifier) {
    if (!Internal::onMainThread()) return {};
    return (new ToolbarBody(identifier))->reference();
}

Status Toolbar::setDelegate(Object delegate) const {
    ToolbarBody* body = bodyOf(*this);
    if (!body) return InvalidObject;
    // The items already made stay as they are; the new delegate is asked when the toolbar is next
    // filled or customised.
    body->delegate = delegate;
    return NoError;
}

std::vector<ToolbarItem> Toolbar::items() const {
    const ToolbarBody* body = bodyOf(*this);
    return body ? body->items : std::vector<ToolbarItem>();
}

Status Toolbar::attachTo(Window window) const {
    ToolbarBody* body = bodyOf(*this);
    auto* owner = body ? Internal::find<Internal::WindowBody>(window) : nullptr;
    if (!owner) return InvalidWindow;
    auto* strip = new ToolbarStrip(owner->root().widget());
    auto* view = new Internal::ToolbarStripBody(strip, PlainViewClass);
    // Window and strip must be set before fill below, which finds the widget through the strip's
    // id and would otherwise show nothing.
    body->window = window;
    body->strip = view->id();
    owner->setStrip(*view, ToolbarStrip::Height);
    // Captures the reference and not the body, so a click after the toolbar has gone finds null
    // and does nothing.
    strip->chosen = [self = *this](const ToolbarItemBody& item) {
        Internal::guardedCommand("a toolbar's item", [&] {
            ToolbarBody* toolbar = bodyOf(self);
            if (!toolbar) return;
            const Internal::Route route(toolbar);
            const Internal::Running running(route);
            // Customize is dealt with here and sends no command. Any other item sends its own to
            // the window, with the item along so that handlers can tell where it came from.
            if (item.identifier == ToolbarItems::Customize) {
                toolbar->customize();
                return;
            }
            Event event(Events::CommandProcess);
            event.set(Params::Command, {.id = item.command}).set(Params::ToolbarItem, ToolbarItem(item.id()));
            send(event, toolbar->window);
        });
    };
    body->fill(body->chosen());
    return NoError;
}

bool Toolbar::isVisible() const {
    const ToolbarBody* body = bodyOf(*this);
    return body && View(body->strip).isLatentlyVisible();
}

Status Toolbar::setVisible(bool visible) const {
    const ToolbarBody* body = bodyOf(*this);
    auto* owner = body ? Internal::find<Internal::WindowBody>(body->window) : nullptr;
    auto* view = body ? Internal::find<Internal::ViewBody>(View(body->strip)) : nullptr;
    if (!owner || !view) return InvalidWindow;
    // Without this a second call with the same value would move the content once more.
    if (visible == isVisible()) return NoError;
    // Read before setStrip changes the room for the strip. The content then keeps its size and
    // moves by the strip's height, down when it appears and up when it goes.
    const Bounds content = owner->bounds(WindowPart::Content);
    owner->setStrip(*view, visible ? ToolbarStrip::Height : 0);
    owner->changeContent(content.offset(0, visible ? ToolbarStrip::Height : -ToolbarStrip::Height));
    return NoError;
}

}  // namespace Platform
