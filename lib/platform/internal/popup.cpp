/*
 * Lets a combo box act as a pop-up button whose items live in a menu of the layer. A press, a key
 * or Qt's own request to show the list all lead to the same open function, which runs the menu,
 * takes over the chosen item and then reports a hit. Values count from 1, as the menu's items do.
 */
#include "platform/internal/popup.h"

#include <QStyleOptionComboBox>

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/internal/dispatch.h"

namespace Platform::Internal {

// Null without a body of this class; the callers then fall back on what Qt's combo box does.
PopUpBody* PopUpWidget::body() const { return dynamic_cast<PopUpBody*>(ViewBody::of(this)); }

void PopUpWidget::showPopup() {
    if (PopUpBody* button = body())
        button->open();
    else
        Drawn::showPopup();
}

void PopUpWidget::mousePressEvent(QMouseEvent* event) {
    if (PopUpBody* button = body())
        button->open();
    else
        Drawn::mousePressEvent(event);
}

void PopUpWidget::initStyleOption(QStyleOptionComboBox* option) const {
    Drawn::initStyleOption(option);
    if (const PopUpBody* button = body())
        option->currentText = QString::fromStdWString(button->menu.item(button->value()).text()).trimmed();
}

PopUpBody::PopUpBody(PopUpWidget* button)
    : ControlBody(button, ControlKind::PopUpButton), menu(Menu::create(0)) {
    const QStringList commands = button->property("commands").toStringList();
    for (int i = 0; i < button->count(); i++)
        menu.append(button->itemText(i).toStdWString(), i < commands.size() ? codeOf(commands[i]) : 0);
    menu.setOwner(reference());
    last = menu.itemCount();
    // Qt counts from 0 and has -1 for no choice: index 2 becomes 3, and -1 becomes 1.
    chosen = std::max(1, button->currentIndex() + 1);
}

void PopUpBody::setMenu(Menu itsMenu) {
    // The body owns its menu and disposes of the old one, so setting the same menu again must stop
    // here or it would lose the one it keeps.
    if (menu == itsMenu) return;
    menu.dispose();
    menu = itsMenu;
    menu.setOwner(reference());
    setRange(1, menu.itemCount());
}

Status PopUpBody::standard(const Event& event) {
    const std::wstring typed = event.is(Events::TextInput) ? event.valueOr(Params::Text, {}) : std::wstring();
    const wchar_t key = typed.size() == 1 ? typed[0] : 0;
    if (key != KeyChar::Space && key != KeyChar::Down && key != KeyChar::Up)
        return ControlBody::standard(event);
    open();
    return NoError;
}

void PopUpBody::vanish() {
    menu.dispose();
    ControlBody::vanish();
}

void PopUpBody::setValue(int value) {
    // An empty menu has last 0; the inner max keeps the upper bound at 1, since clamp needs bounds
    // in order.
    chosen = std::clamp(value, 1, std::max(1, last));
    widget()->update();
}

void PopUpBody::setRange(int, int maximum) {
    last = std::max(0, maximum);
    setValue(chosen);
}

void PopUpBody::open() {
    guardedCommand("a pop-up button", [&] {
        const Route route(this);
        const Running running(route);
        // The command of the chosen item arrives while the value is still the old one.
        const int item = menu.popUpOver(
            reference().convert(Point{0, 0}, Coordinates::View, Coordinates::Workspace), chosen);
        // The chosen item's command may have removed this button, so nothing of it may be touched
        // before this test.
        if (!item || isGone()) return;
        // The menu may have grown since the range was set. With last 3 and item 5 chosen, setValue
        // would otherwise cut the choice to 3.
        last = std::max(last, menu.itemCount());
        setValue(item);
        reportHit(ControlPart::Button);
    });
}

ControlBody* bodyOfComboBox(QWidget* widget) {
    auto* box = static_cast<PopUpWidget*>(widget);
    if (box->isEditable()) return new ComboBody(box);
    return new PopUpBody(box);
}

}  // namespace Platform::Internal
