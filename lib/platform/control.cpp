/*
 * Carries out calls on a Control, which is only a reference, by finding its body and working on
 * the Qt widget behind it. Getters and setters look the body up anew, as the control may be gone
 * by then. Without a fitting body, getters return 0 or something empty, and setters return a
 * status that tells a missing control from one of the wrong kind. sendData and askData instead
 * send events to the control's handlers. Tabs and list entries count from 1 here and from 0 in the
 * containers below.
 */
#include "platform/control.h"

#include <QApplication>
#include <QStyle>

#include "platform/eventkinds.h"
#include "platform/internal/buttons.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/fields.h"
#include "platform/internal/look.h"
#include "platform/internal/pictures.h"
#include "platform/internal/popup.h"
#include "platform/internal/ranges.h"
#include "platform/internal/tabs.h"

namespace Platform {

using Internal::ControlBody;

namespace {

template <class Body = ControlBody>
Body* bodyOf(Control control) {
    // Null away from the main thread too, so there a setter reports InvalidControl and a getter
    // its empty value, without touching a widget.
    return Internal::onMainThread() ? Internal::find<Body>(control) : nullptr;
}

// Calls the function with the control's body. InvalidControl when it is gone, DataNotSupported for a kind
// that has no such thing.
template <class Body, class Function>
Status with(Control control, Function&& function) {
    // The general lookup comes first, because a failed lookup for one kind can't tell whether the
    // control is gone or merely of another kind.
    if (!bodyOf(control)) return InvalidControl;
    Body* body = bodyOf<Body>(control);
    if (!body) return DataNotSupported;
    function(*body);
    return NoError;
}

QColor toQt(const Colour& colour) {
    return QColor::fromRgbF(float(colour.red()), float(colour.green()), float(colour.blue()));
}

Status setColour(Control control, const Colour& colour, std::initializer_list<QPalette::ColorRole> roles) {
    return with<ControlBody>(control, [&](ControlBody& body) {
        // Starts from the palette in use, so that the other roles stay: setting the background
        // keeps a text colour set earlier.
        QPalette palette = body.widget()->palette();
        for (const QPalette::ColorRole role : roles) palette.setColor(role, toQt(colour));
        body.widget()->setPalette(palette);
    });
}

// Content lives in the body of a picture but in the widget of a bevel button. Null means that the
// control has none. The pointer leads into the control and is good only as long as that exists.
ControlContent* contentOf(ControlBody& body) {
    if (auto* picture = dynamic_cast<Internal::PictureBody*>(&body)) return &picture->picture.content;
    auto* button = dynamic_cast<Internal::BevelWidget*>(body.widget());
    return button ? &button->content : nullptr;
}

}  // namespace

Control Control::create(Code kind, const Rect& frame, const std::wstring& title) {
    if (!Internal::onMainThread()) return {};
    ControlBody* body = Internal::makeControl(kind, title);
    // No body was made for this kind, and the caller gets an empty Control.
    if (!body) return {};
    // The direction follows from the shape of the frame: 16 wide and 200 high is vertical, a
    // square is horizontal.
    if (auto* range = dynamic_cast<Internal::RangeBody*>(body))
        range->slider.setOrientation(frame.height > frame.width ? Qt::Vertical : Qt::Horizontal);
    body->setFrame(frame);
    return Control(body->id());
}

Code Control::kind() const {
    const ControlBody* body = bodyOf(*this);
    return body ? body->kind : 0;
}

std::uint32_t Control::features() const {
    const auto* body = bodyOf<Internal::ViewBody>(*this);
    if (!body) return 0;
    // Whether the control takes the focus is asked at each call and added to the stored bits, so
    // the answer follows the body's present behaviour.
    const bool focuses = body->focusing() != Internal::ViewBody::Focusing::Never;
    return body->features | (focuses ? ControlFeature::SupportsFocus : 0);
}

std::wstring Control::title() const {
    const ControlBody* body = bodyOf(*this);
    return body ? body->title() : std::wstring();
}

Status Control::setTitle(const std::wstring& title) const {
    return with<ControlBody>(*this, [&](ControlBody& body) { body.setTitle(title); });
}

Code Control::command() const {
    const ControlBody* body = bodyOf(*this);
    return body ? body->command : 0;
}

Status Control::setCommand(Code command) const {
    return with<ControlBody>(*this, [&](ControlBody& body) { body.command = command; });
}

int Control::value() const {
    const ControlBody* body = bodyOf(*this);
    return body ? body->value() : 0;
}

int Control::minimum() const {
    const ControlBody* body = bodyOf(*this);
    return body ? body->minimum() : 0;
}

int Control::maximum() const {
    const ControlBody* body = bodyOf(*this);
    return body ? body->maximum() : 0;
}

Status Control::setValue(int value) const {
    return with<ControlBody>(*this, [&](ControlBody& body) { body.setValue(value); });
}

Status Control::setAutoToggle(bool on) const {
    return with<ControlBody>(*this, [&](ControlBody& body) { body.autoToggle = on; });
}

Status Control::setRange(int minimum, int maximum) const {
    return with<ControlBody>(*this, [&](ControlBody& body) { body.setRange(minimum, maximum); });
}

int Control::viewSize() const {
    const auto* body = bodyOf<Internal::RangeBody>(*this);
    // The slider's page step serves as the view size, here and in setViewSize.
    return body ? body->slider.pageStep() : 0;
}

Status Control::setViewSize(int size) const {
    return with<Internal::RangeBody>(
        *this, [&](Internal::RangeBody& body) { body.slider.setPageStep(std::max(0, size)); });
}

Status Control::setAction(Action action) const {
    // The action is moved only once a body is found; otherwise it is dropped with the parameter.
    return with<ControlBody>(*this, [&](ControlBody& body) { body.action = std::move(action); });
}

std::wstring Control::text() const {
    const auto* body = bodyOf<Internal::TextBody>(*this);
    return body ? body->text() : std::wstring();
}

Status Control::setText(const std::wstring& text) const {
    return with<Internal::TextBody>(*this, [&](Internal::TextBody& body) { body.setText(text); });
}

Status Control::selectText(int from, int to) const {
    return with<Internal::TextBody>(*this, [&](Internal::TextBody& body) { body.select(from, to); });
}

Status Control::setFont(SystemFont font) const {
    return with<ControlBody>(*this,
                             [&](ControlBody& body) { body.widget()->setFont(Internal::fontFor(font)); });
}

Status Control::setWrapping(bool wrapping) const {
    return with<Internal::StaticTextBody>(
        *this, [&](Internal::StaticTextBody& body) { body.setWrapping(wrapping); });
}

Status Control::setTextColour(const Colour& colour) const {
    // Widgets take their text colour from different roles: entry fields from Text, labels from
    // WindowText, buttons from ButtonText. Setting all three spares a choice by kind.
    return setColour(*this, colour, {QPalette::Text, QPalette::WindowText, QPalette::ButtonText});
}

Status Control::setBackgroundColour(const Colour& colour) const {
    // Base lies behind the text of entry fields, Window behind other widgets.
    return setColour(*this, colour, {QPalette::Base, QPalette::Window});
}

ControlContent Control::content() const {
    ControlBody* body = bodyOf(*this);
    const ControlContent* content = body ? contentOf(*body) : nullptr;
    // A copy: changing it has no effect on the control until it is given to setContent.
    return content ? *content : ControlContent{};
}

// Doesn't go through with(), since content isn't tied to one type of body and contentOf has to
// decide.
Status Control::setContent(const ControlContent& content) const {
    ControlBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    ControlContent* own = contentOf(*body);
    if (!own) return DataNotSupported;
    *own = content;
    // The assignment alone changes nothing on the screen; this asks Qt to paint the widget again.
    body->widget()->update();
    return NoError;
}

Menu Control::menu() const {
    const auto* body = bodyOf<Internal::PopUpBody>(*this);
    return body ? body->menu : Menu();
}

std::wstring Control::tabTitle(int tab) const {
    const auto* body = bodyOf<Internal::TabsBody>(*this);
    // The maximum serves as the number of tabs. With three tabs, 1 to 3 read entries 0 to 2, while
    // 0 and 4 give an empty title.
    return body && tab >= 1 && tab <= body->maximum() ? body->tabs.tabs[tab - 1].title.toStdWString()
                                                      : std::wstring();
}

Status Control::setTabTitle(int tab, const std::wstring& title) const {
    auto* body = bodyOf<Internal::TabsBody>(*this);
    // Tells the two failures apart as with() does, which can't be used here because it has no way
    // to return BadParameter from its function.
    if (!body) return bodyOf(*this) ? DataNotSupported : InvalidControl;
    if (tab < 1 || tab > body->maximum()) return BadParameter;
    body->tabs.tabs[tab - 1].title = QString::fromStdWString(title);
    body->tabs.update();
    return NoError;
}

Rect Control::tabContent() const {
    const auto* body = bodyOf<Internal::TabsBody>(*this);
    if (!body) return {};
    const QRect r = body->tabs.pageRect();
    return {double(r.x()), double(r.y()), double(r.width()), double(r.height())};
}

Status Control::setSorted(bool sorted) const {
    return with<Internal::ComboBody>(*this, [&](Internal::ComboBody& body) { body.setSorted(sorted); });
}

Status Control::setCompleting(bool completing) const {
    return with<Internal::ComboBody>(*this,
                                     [&](Internal::ComboBody& body) { body.setCompleting(completing); });
}

int Control::listCount() const {
    const auto* body = bodyOf<Internal::ComboBody>(*this);
    return body ? body->box.count() : 0;
}

Status Control::appendToList(const std::wstring& text) const {
    return with<Internal::ComboBody>(*this, [&](Internal::ComboBody& body) { body.append(text); });
}

Status Control::removeFromList(int index) const {
    auto* body = bodyOf<Internal::ComboBody>(*this);
    if (!body) return bodyOf(*this) ? DataNotSupported : InvalidControl;
    if (index < 1 || index > body->box.count()) return BadParameter;
    // Lasts to the end of the function, so that neither the removal nor putting the text back is
    // reported as a change.
    const QSignalBlocker silent(body->box);
    // Removing the current entry changes the text in the field. What stood there is kept and put
    // back, even when it was the removed entry.
    const QString typed = body->box.currentText();
    body->box.removeItem(index - 1);
    body->box.setEditText(typed);
    return NoError;
}

Status Control::sendData(int part, Code tag, std::any value) const {
    Event event(Events::ControlSetData);
    event.set(Params::View, *this).set(Params::Part, part).set(Params::DataTag, tag);
    event.set(Params::Data, std::move(value));
    // A gone control is reported without sending anything. When no handler takes the event, the
    // tag counts as unknown and the caller gets DataNotSupported; other results pass through
    // unchanged.
    const Status status = exists() ? send(event, *this) : InvalidControl;
    return status == EventNotHandled ? DataNotSupported : status;
}

Status Control::askData(int part, Code tag, std::any& value) const {
    Event event(Events::ControlGetData);
    event.set(Params::View, *this).set(Params::Part, part).set(Params::DataTag, tag);
    const Status status = exists() ? send(event, *this) : InvalidControl;
    if (status) return status == EventNotHandled ? DataNotSupported : status;
    // A handler may take the event and still leave no data in it. That too becomes
    // DataNotSupported, so NoError means that the value was filled in.
    return event.get(Params::Data, value) ? DataNotSupported : NoError;
}

int themeMetric(Metric metric) {
    // Has no default case, which lets compilers warn when a new Metric isn't handled; such a value
    // gives 0.
    switch (metric) {
        case Metric::TabOverlap:
            return 1;
        case Metric::TabCaps:
            return 10;
        case Metric::TabFrame:
        case Metric::ImageWellThickness:
            return 3;
        case Metric::SmallTabHeight:
            return 19;
        case Metric::SliderHandleLength:
            // Asked from the style at each call, unlike the fixed sizes above, because Qt's style
            // draws the handle and decides its length.
            return QApplication::style()->pixelMetric(QStyle::PM_SliderLength);
    }
    return 0;
}

}  // namespace Platform
