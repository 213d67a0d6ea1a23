/*
 * Makes Qt's buttons behave as controls of the layer, with a number as value and hits passed to
 * reportHit. A click comes in as Qt's clicked signal, and its handler reports the hit; typed keys
 * come to standard, which clicks the button or moves the choice in a radio group. Setting a value
 * from the program reports no hit. Check boxes and bevel buttons ask their body for autoToggle
 * before a click changes them, so widget and body have to be read together.
 */
#include "platform/internal/buttons.h"

#include <QPainter>
#include <QStyleOptionButton>
#include <QVBoxLayout>

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/internal/pictures.h"

namespace Platform::Internal {
namespace {

QStyleOptionButton optionOf(const QAbstractButton& button, bool on) {
    QStyleOptionButton option;
    option.initFrom(&button);
    // Looks sunken while it is pressed as well as when it is on; State_On tells the second case
    // apart.
    option.state |= button.isDown() || on ? QStyle::State_Sunken : QStyle::State_Raised;
    if (on) option.state |= QStyle::State_On;
    return option;
}

}  // namespace

ButtonBody::ButtonBody(QAbstractButton* itsButton, Code controlKind, int itsPart)
    : ControlBody(itsButton, controlKind), button(*itsButton), part(itsPart) {
    // Qt calls nextCheckState before it emits clicked, so whoever handles the hit already sees the
    // new value.
    connect(itsButton, &QAbstractButton::clicked, this, [this] { reportHit(part); });
}

std::wstring ButtonBody::title() const { return button.text().toStdWString(); }
void ButtonBody::setTitle(const std::wstring& title) { button.setText(QString::fromStdWString(title)); }

int ButtonBody::value() const { return button.isChecked(); }

void ButtonBody::setValue(int value) {
    // Keeps setChecked from emitting toggled for a change that the program made itself.
    const QSignalBlocker silent(button);
    button.setChecked(value != 0);
}

// Keys are let go unseen, on which Qt's buttons would wait.
Status ButtonBody::standard(const Event& event) {
    const std::wstring typed = event.is(Events::TextInput) ? event.valueOr(Params::Text, {}) : std::wstring();
    // Text of more than one character counts as no key and goes to ControlBody. Space presses
    // every kind of button, Return and Enter only a push button.
    const wchar_t key = typed.size() == 1 ? typed[0] : 0;
    const bool confirms = key == KeyChar::Return || key == KeyChar::Enter;
    if (key != KeyChar::Space && !(confirms && kind == ControlKind::PushButton))
        return ControlBody::standard(event);
    // Takes the same way as the mouse: it changes the state, emits clicked and so reports the hit.
    // Qt ignores it while the button is disabled.
    button.click();
    return NoError;
}

void markAsDefault(View button, bool isDefault) {
    // Does nothing when the view is gone or isn't a QPushButton.
    const auto* body = find<ViewBody>(button);
    if (auto* widget = body ? qobject_cast<QPushButton*>(body->widget()) : nullptr)
        widget->setDefault(isDefault);
}

void CheckBoxWidget::nextCheckState() {
    // Without autoToggle a click leaves the state as it is, and the program sets it on the hit.
    // With it, off becomes on, and both on and the state between become off.
    const auto* body = dynamic_cast<ControlBody*>(ViewBody::of(this));
    if (!body || body->autoToggle) setChecked(checkState() == Qt::Unchecked);
}

int CheckBoxBody::value() const {
    const Qt::CheckState state = static_cast<CheckBoxWidget&>(button).checkState();
    return state == Qt::PartiallyChecked ? 2 : state == Qt::Checked;
}

void CheckBoxBody::setValue(int value) {
    const QSignalBlocker silent(button);
    auto& box = static_cast<CheckBoxWidget&>(button);
    // Anything above 1 is the state between, 0 is off, and other numbers are on. Qt turns tristate
    // on when it is given the state between, so it has to be turned off afterwards.
    box.setCheckState(value > 1 ? Qt::PartiallyChecked : value ? Qt::Checked : Qt::Unchecked);
    box.setTristate(false);  // a click never leads to the state between
}

QSize BevelWidget::sizeHint() const {
    // Leaves 4 pixels on each side of the image: one of 32 by 32 asks for 40 by 40.
    if (content.image) return {content.image.width() + 8, content.image.height() + 8};
    if (content.type != ControlContent::Type::Text) return {24, 24};
    return fontMetrics().size(Qt::TextShowMnemonic, text()) + QSize(16, 10);
}

void BevelWidget::paintStandard(QPainter& painter) {
    const auto* body = dynamic_cast<ControlBody*>(ViewBody::of(this));
    // The body's number decides, since setValue and toggle don't touch Qt's checked state. That
    // state counts only as long as there is no body.
    const bool on = isCheckable() && (body ? body->value() != 0 : isChecked());
    QStyleOptionButton option = optionOf(*this, on);
    if (on) option.palette.setColor(QPalette::Button, QColor(255, 190, 30));
    style()->drawPrimitive(QStyle::PE_PanelButtonCommand, &option, &painter, this);
    if (content.type != ControlContent::Type::Text) {
        drawContent(painter, content, rect().adjusted(2, 2, -2, -2), isEnabled());
        return;
    }
    option.text = text();
    option.icon = icon();
    option.iconSize = iconSize();
    style()->drawControl(QStyle::CE_PushButtonLabel, &option, &painter, this);
}

void BevelWidget::nextCheckState() {
    auto* body = dynamic_cast<BevelBody*>(ViewBody::of(this));
    // Qt's own version isn't called; the value lives in the body. Toggling a value of 5 gives 0,
    // and the next time 1.
    if (body && isCheckable() && body->autoToggle) body->toggle();
}

BevelBody::BevelBody(BevelWidget* itsButton)
    : ButtonBody(itsButton, ControlKind::BevelButton, ControlPart::Button), current(itsButton->isChecked()) {}

void BevelBody::setValue(int value) {
    // Qt doesn't learn of the change, so the repaint must be asked for.
    current = value;
    button.update();
}

void ArrowWidget::paintStandard(QPainter& painter) {
    QStyleOptionButton option = optionOf(*this, false);
    style()->drawPrimitive(QStyle::PE_PanelButtonCommand, &option, &painter, this);
    // The arrow takes half the shorter side and sits one pixel below the middle: in 18 by 18 it is
    // 9 wide, at 4, 5.
    const int side = std::min(width(), height()) / 2;
    option.rect = QRect((width() - side) / 2, (height() - side) / 2 + 1, side, side);
    style()->drawPrimitive(QStyle::PE_IndicatorArrowDown, &option, &painter, this);
}

RadioGroupBody::RadioGroupBody(ViewWidget* pane) : ControlBody(pane, ControlKind::RadioGroup) { listen(); }

// The order of the children gives the buttons their numbers, on which value, setValue and
// focusChanged rely.
QList<QRadioButton*> RadioGroupBody::buttons() const { return widget()->findChildren<QRadioButton*>(); }

void RadioGroupBody::listen() {
    // Connects the buttons that exist now, so it has to run again whenever setTitle has made new
    // ones.
    for (QRadioButton* button : buttons())
        connect(button, &QAbstractButton::clicked, this, [this] { reportHit(value()); });
}

int RadioGroupBody::value() const {
    const QList<QRadioButton*> all = buttons();
    for (int i = 0; i < all.size(); i++)
        if (all[i]->isChecked()) return i + 1;
    // No button is on: 0, which is below minimum().
    return 0;
}

void RadioGroupBody::setValue(int value) {
    const QList<QRadioButton*> all = buttons();
    for (int i = 0; i < all.size(); i++) {
        const QSignalBlocker silent(all[i]);
        // All buttons are freed before exclusiveness returns, so a value of 0, or one beyond the
        // last button, turns every one off.
        all[i]->setAutoExclusive(false);  // else the last one can't be turned off
        all[i]->setChecked(i + 1 == value);
    }
    for (QRadioButton* button : all) button->setAutoExclusive(true);
}

// The focus shows at the button that is on.
void RadioGroupBody::focusChanged(int part) {
    const QList<QRadioButton*> all = buttons();
    // Falls back to the first button when none is on. The proxy is set before the base class deals
    // with the focus.
    if (!all.isEmpty()) widget()->setFocusProxy(all[std::max(0, value() - 1)]);
    ControlBody::focusChanged(part);
}

Status RadioGroupBody::standard(const Event& event) {
    const std::wstring typed = event.is(Events::TextInput) ? event.valueOr(Params::Text, {}) : std::wstring();
    const wchar_t key = typed.size() == 1 ? typed[0] : 0;
    const int step = key == KeyChar::Right || key == KeyChar::Down ? 1
                     : key == KeyChar::Left || key == KeyChar::Up  ? -1
                                                                   : 0;
    if (!step) return ControlBody::standard(event);
    // The choice stops at both ends instead of going round. With none on, either direction leads
    // to the first button.
    const int next = std::clamp(value() + step, 1, maximum());
    if (next == value()) return NoError;
    // setValue is silent, so the focus has to be moved and the hit reported by hand.
    setValue(next);
    focusChanged(Window::FocusNext);
    reportHit(next);
    return NoError;
}

void RadioGroupBody::setTitle(const std::wstring& title) {
    // The old buttons and layout are deleted at once, so that buttons() finds only the new ones.
    // Empty lines make no button: "A\n\nB" gives two.
    qDeleteAll(buttons());
    delete widget()->layout();
    auto* column = new QVBoxLayout(widget());
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(4);
    for (const QString& line : QString::fromStdWString(title).split('\n', Qt::SkipEmptyParts))
        column->addWidget(new QRadioButton(line, widget()));
    listen();
}

}  // namespace Platform::Internal
