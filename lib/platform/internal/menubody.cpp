/*
 * Builds Qt menus from menu bodies and turns what the user picks, by mouse or by key, into command
 * events. A widget is made on first demand; whenever it is about to show, the program's handlers
 * may fill and adjust the entries, and the actions are then brought into line with them. A choice
 * from the menu bar is sent from Qt's signal, while one made during a pop-up is parked and sent
 * once the menu has closed. Shortcut keys bypass Qt's actions and search the entries of the bar's
 * menus directly. Since handlers may dispose of a menu, the code holds a reference and asks
 * whether it still exists before it goes on.
 */
#include <QAction>
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QKeySequence>
#include <QMenuBar>
#include <QTimer>

#include "platform/input.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/focus.h"
#include "platform/internal/input.h"
#include "platform/internal/look.h"
#include "platform/internal/menu.h"
#include "platform/internal/painting.h"
#include "platform/internal/popup.h"
#include "platform/internal/workspace.h"

// Menus as the user meets them: opening, choosing, keys.
namespace Platform::Internal {
namespace {

// Kept as an id rather than a pointer, so that looking up a bar that has been disposed of gives
// null.
std::uint64_t barId = 0;

// While a menu pops up, what was chosen waits until it has closed.
struct PopUp {
    EventTarget origin;  // also of commands in submenus
    Menu menu;
    // Counted from 1, so 0 means that nothing was chosen.
    int item = 0;
};
// Points to a local variable of the innermost popUp that is running. Null means that an opened
// menu belongs to the menu bar.
PopUp* openPopUp = nullptr;

// Qt reads a single ampersand as the mark of a key, so "Cut & Paste" must be handed over as "Cut
// && Paste".
QString labelOf(const std::wstring& text) {
    return QString::fromStdWString(text).replace(QLatin1Char('&'), QLatin1String("&&"));
}

// Qt's menu bar keeps the keys when a menu is left with Esc.
void leaveMenuBar() {
    QMenuBar& bar = menuBar();
    // Another menu is open already, as when the user moves along the bar, so the keys must stay
    // where they are.
    if (QApplication::activePopupWidget()) return;
    if (bar.hasFocus()) {
        bar.setActiveAction(nullptr);
        workspaceArea().setFocus();
        if (const auto* window = find<WindowBody>(Window::userFocus())) showFocus(*window);
    }
    showGuestFocus();  // a click on the bar, too, has taken it
}

// The menu of a drop-down list: what is typed in quick succession leads to the first entry that begins with
// it.
class ListMenu final : public QMenu {
public:
    using QMenu::QMenu;

protected:
    void keyPressEvent(QKeyEvent* event) override {
        constexpr int pause = 1000;  // milliseconds after which another word begins
        // "n" and then "e" within a second looks for "ne"; after a longer pause "e" stands alone.
        // The timer is invalid until the first key, which therefore starts a word as well.
        if (!sinceLast.isValid() || sinceLast.hasExpired(pause)) typed.clear();
        const QString text = event->text();
        // A space belongs to a word only when one has begun. As the first key it goes to QMenu,
        // like the arrows and Return.
        const bool writes = !text.isEmpty() && text[0].isPrint() && (!text[0].isSpace() || !typed.empty());
        if (!writes) {
            typed.clear();
            return QMenu::keyPressEvent(event);
        }
        typed += text.toStdWString();
        sinceLast.start();
        // fill has doubled the ampersands in the entries' texts, so the typed word needs the same
        // treatment to match. When nothing matches, the highlight stays where it is and the word
        // goes on growing.
        const QString label = labelOf(typed);
        for (QAction* entry : actions())
            if (entry->isEnabled() && entry->isVisible() &&
                entry->text().trimmed().startsWith(label, Qt::CaseInsensitive))
                return setActiveAction(entry);
    }

private:
    std::wstring typed;
    QElapsedTimer sinceLast;
};

}  // namespace

MenuBody::MenuBody(int itsMenuId, std::wstring itsTitle)
    : ObjectBody("platform.menu"), menuId(itsMenuId), title(std::move(itsTitle)) {}

MenuBody::~MenuBody() { delete ownWidget; }

void MenuBody::vanish() {
    if (ownWidget) ownWidget->close();
    // The menu owns its submenus and ends them with itself. The entries are emptied before the
    // first disposal, so that whatever runs meanwhile finds none that lead to a submenu already
    // gone.
    for (const MenuEntry& entry : std::exchange(entries, {}))
        if (auto* submenu = find<MenuBody>(Menu(entry.submenu))) disposeOf(*submenu);
    if (id() == barId) menuBar().clear();
}

// Items count from 1: index 1 is entries[0], while 0 and anything past the end give null. The
// pointer goes stale as soon as the entries change, so it must be fetched again after handlers
// have run.
MenuEntry* MenuBody::entry(int index) {
    return index >= 1 && index <= int(entries.size()) ? &entries[std::size_t(index) - 1] : nullptr;
}

QMenu& MenuBody::widget() {
    if (!ownWidget) {
        const bool isList = find<PopUpBody>(View(owner));
        ownWidget = isList ? new ListMenu(&workspaceArea()) : new QMenu(&workspaceArea());
        ownWidget->setToolTipsVisible(true);
        // The slots hold a reference instead of the body's address, so a signal that comes after
        // the body's end finds nothing and does nothing. Exceptions from handlers stop at guarded
        // and don't pass through Qt.
        const auto connect = [&](auto signal, const char* what, auto function) {
            QObject::connect(ownWidget, signal, ownWidget,
                             [self = reference(), what, function](auto... values) {
                                 guarded(what, [&] {
                                     if (auto* body = find<MenuBody>(self)) function(*body, values...);
                                 });
                             });
        };
        // Runs before Qt shows the menu, so what prepare changes is visible at once. The flag
        // obliges endTracking to report the end later.
        connect(&QMenu::aboutToShow, "a menu that opens", [](MenuBody& body) {
            body.tracking = true;
            body.prepare(openPopUp ? PopUpTracking : MenuBarTracking);
        });
        connect(&QMenu::triggered, "a chosen menu item", [](MenuBody& body, QAction* action) {
            if (!body.ownWidget->actions().contains(action))
                return;  // it is a submenu's, which hears of it, too
            const int item = action->data().toInt();
            // popUp is still inside exec here. It sends the command itself after exec has
            // returned, and the menu noted may be a submenu of the one it opened.
            if (openPopUp) {
                openPopUp->menu = body.reference();
                openPopUp->item = item;
                return;
            }
            const Menu self = body.reference();
            // Comes before the command, so handlers hear that the menu has ended first. It also
            // clears the flag, which keeps the pending closing function from reporting a dismissal
            // without a choice.
            body.endTracking(true);
            if (self.exists())
                guardedCommand("a command", [&] { body.choose(item, MenuBarTracking, body.origin()); });
        });
        // Qt tells of the end before it tells of the choice.
        connect(&QMenu::aboutToHide, "a menu that closes", [](MenuBody& body) {
            if (openPopUp) return;
            // The zero delay puts this behind the triggered signal. After a choice the tracking
            // flag is already clear and endTracking(false) sends nothing; after Esc it is still
            // set and the dismissal is reported.
            QTimer::singleShot(0, body.ownWidget, [self = body.reference()] {
                guarded("a menu that has closed", [&] {
                    leaveMenuBar();
                    if (auto* closed = find<MenuBody>(self)) closed->endTracking(false);
                });
            });
        });
        // popUp looks for its starting item among the actions before the menu is shown, so a new
        // widget needs them right away.
        fill();
    }
    return *ownWidget;
}

// A closed menu needs no work here, because prepare refills its widget at the next opening. The
// bar shows its titles all the time and is rebuilt at once.
void MenuBody::changed() {
    if (id() == barId) setMenuBar(*this);
    if (ownWidget && ownWidget->isVisible()) fill();
}

// Reuses the actions that are there: Qt may be showing them.
void MenuBody::fill() {
    QMenu& menu = *ownWidget;
    menu.setTitle(labelOf(title));
    menu.setFont(fontFor(small ? SystemFont::SmallSystem : SystemFont::System));
    const auto* button = find<PopUpBody>(View(owner));
    // The value counts items from 1, so 0 leaves every item without this mark.
    const int chosen = button ? button->value() : 0;
    const QList<QAction*> old = menu.actions();
    // With 5 old actions and 3 entries, old[3] and old[4] go. The list is a copy, so removing
    // actions doesn't shift its indices, and deleteLater spares an action that Qt is still using.
    for (int i = int(entries.size()); i < old.size(); i++) old[i]->deleteLater(), menu.removeAction(old[i]);
    for (int i = 0; i < int(entries.size()); i++) {
        const MenuEntry& entry = entries[std::size_t(i)];
        QAction* action = i < old.size() ? old[i] : menu.addAction(QString());
        QString text = labelOf(entry.text);
        // "Save" becomes "&Save" and can be chosen by its letter. Items of a drop-down list stay
        // without the mark, since ListMenu compares the start of their text with what was typed.
        const bool hasKey = !button && entry.enabled && !text.isEmpty() && text[0].isLetterOrNumber();
        if (hasKey) text.prepend(QLatin1Char('&'));
        // Qt isn't given the key itself: the program's handlers see keys before the menus do.
        if (const std::wstring key = MenuShortcut{entry.key, entry.modifiers}.text(); !key.empty())
            text += QLatin1Char('\t') + QString::fromStdWString(key);
        action->setText(text);
        action->setSeparator(entry.separator);
        action->setEnabled(entry.enabled);
        action->setVisible(!entry.hidden);
        const bool checked = entry.checked || i + 1 == chosen;
        // An unchecked item isn't even checkable, so no style draws an empty box beside it.
        action->setCheckable(checked);
        action->setChecked(checked);
        action->setIcon(entry.icon ? QIcon(QPixmap::fromImage(screenImage(entry.icon))) : QIcon());
        action->setIconVisibleInMenu(true);
        action->setToolTip(QString::fromStdWString(entry.help.text));
        // The slot for triggered reads this number back; it counts from 1, as entry does.
        action->setData(i + 1);
        auto* submenu = find<MenuBody>(Menu(entry.submenu));
        // Asking for the submenu's widget creates and fills it if need be, so the whole tree below
        // comes into being here. One that exists already is refreshed when it opens itself.
        action->setMenu(submenu ? &submenu->widget() : nullptr);
    }
}

void MenuBody::populate(std::uint32_t context) {
    if (populating) return;  // whoever fills the menu may look for an item in it
    populating = true;
    Event event(Events::MenuPopulate);
    event.set(Params::Menu, reference()).set(Params::MenuContext, context);
    try {
        send(event, reference());
    } catch (...) {
        // Were the flag left set after an exception, the menu would never be populated again.
        populating = false;
        throw;
    }
    populating = false;
}

// The order matters: populating may add the items, the opening event may change them, then each
// command's status is asked, and only the result goes to the widget.
void MenuBody::prepare(std::uint32_t context) {
    const Menu self = reference();
    populate(context);
    if (!self.exists()) return;
    Event opening(Events::MenuOpening);
    opening.set(Params::Menu, self).set(Params::MenuContext, context);
    send(opening, self);
    // Both conditions are tested anew each round, since a status handler may dispose of the menu
    // or change the number of its items.
    for (int i = 1; self.exists() && i <= int(entries.size()); i++) updateStatus(i, context);
    if (self.exists() && ownWidget) fill();
}

// Answers whether the item can be chosen now. An item without a command is judged by its enabled
// flag alone, and separators never qualify.
bool MenuBody::updateStatus(int index, std::uint32_t context) {
    const Menu self = reference();
    const MenuEntry* item = entry(index);
    if (!item || item->separator) return false;
    if (item->command) {
        Event event(Events::CommandUpdateStatus);
        event.set(Params::Command, {.id = item->command, .menu = self, .item = index, .fromMenu = true});
        event.set(Params::MenuContext, context);
        // A submenu without an owner asks the target of the pop-up it belongs to, and not whatever
        // has the focus by now.
        send(event, owner || !openPopUp ? origin() : openPopUp->origin);
        if (!self.exists()) return false;
        // The handler may have altered the entries, which leaves the earlier pointer invalid.
        item = entry(index);
    }
    return item && item->enabled;
}

EventTarget MenuBody::origin() const {
    return owner ? EventTarget(Object(View(owner))) : EventTarget::userFocus();
}

void MenuBody::choose(int index, std::uint32_t context, EventTarget from) {
    const MenuEntry* item = entry(index);
    if (!item) return;
    sendCommand({.id = item->command, .menu = reference(), .item = index, .fromMenu = true}, context, from);
}

void MenuBody::endTracking(bool hasChosen) {
    // Clearing the flag while testing it makes sure that each opening is reported as ended once,
    // whichever path gets here first.
    if (!std::exchange(tracking, false)) return;
    Event event(Events::MenuEndTracking);
    event.set(Params::Menu, reference()).set(Params::MenuDismissed, hasChosen ? 1 : 0);
    send(event, reference());
}

// Shows the menu and waits until it closes. The result is the item chosen in this very menu; 0
// stands for no choice, a choice in a submenu, or a menu disposed of while open.
int MenuBody::popUp(QPoint where, int over) {
    const Menu self = reference();
    const Route route(this);
    const Running running(route);
    // Settled once for the whole pop-up: a command chosen in a submenu goes to this target, too.
    PopUp chosen{.origin = origin()};
    PopUp* const outer = std::exchange(openPopUp, &chosen);
    QMenu& menu = widget();
    const QList<QAction*> actions = menu.actions();
    // With over at 3, actions[2] is placed at the given point. Out of range it is null, and the
    // menu simply opens there.
    QAction* const first = over >= 1 && over <= actions.size() ? actions[over - 1] : nullptr;
    if (first) menu.setActiveAction(first);  // from which the arrow keys go on
    menu.exec(where, first);
    // Restored before any handler hears of the end, so menus opened by the command don't write
    // into a finished pop-up.
    openPopUp = outer;
    if (!self.exists()) return 0;
    endTracking(chosen.item != 0);
    if (auto* body = find<MenuBody>(chosen.menu)) body->choose(chosen.item, PopUpTracking, chosen.origin);
    return chosen.menu == self ? chosen.item : 0;
}

namespace {

// Hidden items still answer their keys.
bool chooseIn(MenuBody& menu, char32_t character, std::uint32_t modifiers, std::uint32_t keyCode) {
    const Menu self = menu.reference();
    // The program may build its menus only on request, so a key could miss an item that isn't
    // there yet.
    menu.populate(KeyMatching);
    for (int i = 1; self.exists() && menu.entry(i); i++) {
        // A copy, because the status handlers called below may change the entries.
        const MenuEntry item = *menu.entry(i);
        // An entry with a submenu is only searched, depth first; its own key is not looked at.
        if (auto* submenu = find<MenuBody>(Menu(item.submenu))) {
            if (chooseIn(*submenu, character, modifiers, keyCode)) return true;
        } else if (!item.separator &&
                   MenuShortcut{item.key, item.modifiers}.matches(character, modifiers, keyCode) &&
                   menu.updateStatus(i, KeyMatching)) {
            // Reached only for an enabled item. A disabled one with the same key is passed over,
            // and the search goes on to later items.
            menu.choose(i, KeyMatching, menu.origin());
            return true;
        }
    }
    return false;
}

}  // namespace

bool chooseByKey(char32_t character, std::uint32_t modifiers, std::uint32_t keyCode) {
    auto* bar = find<MenuBody>(Menu(barId));
    return character && bar && chooseIn(*bar, character, modifiers, keyCode);
}

bool openMenuByKey(char32_t character, std::uint32_t modifiers) {
    QMenuBar& bar = menuBar();
    const bool isAltAlone = modifiers & OptionKey && !(modifiers & (CommandKey | ShiftKey | ControlKey));
    if (!isAltAlone || !bar.isVisible() || !QChar::isLetter(character)) return false;
    // Alt+F opens "File". If several titles begin with the same letter, the first enabled one in
    // the bar wins. The texts carry no leading ampersand, because setMenuBar doesn't add one.
    for (QAction* menu : bar.actions())
        if (menu->isEnabled() && menu->text().startsWith(QChar(char16_t(character)), Qt::CaseInsensitive)) {
            bar.setActiveAction(menu);
            noteModifiers(Qt::NoModifier);  // the key's end goes to the menu
            return true;
        }
    return false;
}

MenuBody* menuBarBody() { return find<MenuBody>(Menu(barId)); }

void setMenuBar(MenuBody& body) {
    barId = body.id();
    QMenuBar& bar = menuBar();
    // Removes only the bar's actions; the menus themselves belong to the submenus' bodies and are
    // added again below.
    bar.clear();
    for (const MenuEntry& entry : body.entries)
        if (auto* submenu = find<MenuBody>(Menu(entry.submenu)); submenu && !entry.hidden) {
            QMenu& menu = submenu->widget();
            QAction* action = bar.addMenu(&menu);
            action->setText(labelOf(entry.text.empty() ? submenu->title : entry.text));
            action->setEnabled(entry.enabled);
        }
    placeMenuBar();
}

}  // namespace Platform::Internal

namespace Platform {

namespace {

bool isDigit(char32_t c) { return QChar::isDigit(c); }
// Digits count as signs here, not being letters; matches and clashesWith treat them apart where
// Shift matters.
bool isSign(char32_t c) { return !QChar::isLetter(c) && c > KeyChar::Space && c < KeyChar::F1; }

}  // namespace

std::wstring MenuShortcut::text() const {
    if (!character) return {};
    int key = Internal::qtKeyOf(character);
    // The layer's Command is Qt's Ctrl and its Control is Qt's Meta. Command is implied unless
    // NoCommand is set, so modifiers of 0 give Ctrl with the key.
    if (!(modifiers & MenuKey::NoCommand)) key |= Qt::CTRL;
    if (modifiers & MenuKey::Shift) key |= Qt::SHIFT;
    if (modifiers & MenuKey::Option) key |= Qt::ALT;
    if (modifiers & MenuKey::Control) key |= Qt::META;
    return QKeySequence(key).toString(QKeySequence::NativeText).toStdWString();
}

bool MenuShortcut::matches(char32_t pressed, std::uint32_t held, std::uint32_t keyCode) const {
    // Compares whether any of the held keys is down with whether the shortcut wants it, so left
    // and right keys count alike. For Command the flag is inverted, hence equality there means a
    // mismatch.
    const auto same = [&](std::uint32_t keys, std::uint8_t wanted) {
        return bool(held & keys) == bool(modifiers & wanted);
    };
    const auto writes = [&](char32_t key) { return QChar::toLower(key) == QChar::toLower(character); };
    if (!character || !same(OptionKey | RightOptionKey, MenuKey::Option) ||
        !same(ControlKey | RightControlKey, MenuKey::Control) || same(CommandKey, MenuKey::NoCommand))
        return false;
    const bool sameShift = same(ShiftKey | RightShiftKey, MenuKey::Shift);
    // A letter needs exactly the Shift state of the shortcut. A sign may need Shift merely to be
    // written, as "+" does on a US keyboard, so a differing state is forgiven, except for a digit
    // whose shortcut asks for Shift.
    if (writes(pressed))
        return sameShift || (isSign(character) && !(modifiers & MenuKey::Shift && isDigit(character)));
    // Shift+5 on a US keyboard writes "%", which isn't the shortcut's "5". The key is therefore
    // translated once more without modifiers and compared again.
    return isSign(character) && sameShift && modifiers & MenuKey::Shift && keyCode &&
           writes(translateKey(keyCode, 0));
}

bool MenuShortcut::clashesWith(const MenuShortcut& other) const {
    // Follows matches, which overlooks Shift for signs: "+" with and without Shift clash, while
    // "5" and Shift+5, or "S" and Shift+S, can live side by side.
    const int ignored = isSign(character) && !isDigit(character) ? MenuKey::Shift : 0;
    return character && QChar::toLower(character) == QChar::toLower(other.character) &&
           !((modifiers ^ other.modifiers) & ~ignored);
}

}  // namespace Platform
