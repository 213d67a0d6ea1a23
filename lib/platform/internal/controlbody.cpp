/*
 * Gives controls their common behaviour and makes them from a table of kinds. A hit is sent as an
 * event, which standard() turns into the control's command. Each row of the table pairs a function
 * that makes a widget with one that makes its body. Interface files use them in two steps:
 * makeControlWidget() makes the widget and notes its row in a property, and makeControl() finds
 * the row there later and adds the body. The makeControl() that takes a code does both at once.
 */
#include <QFrame>
#include <QGroupBox>
#include <QPainter>

#include "platform/input.h"
#include "platform/internal/buttons.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/fields.h"
#include "platform/internal/input.h"
#include "platform/internal/pictures.h"
#include "platform/internal/popup.h"
#include "platform/internal/ranges.h"
#include "platform/internal/tabs.h"
#include "platform/internal/webview.h"

namespace Platform::Internal {

ControlBody::ControlBody(QWidget* widget, Code controlKind) : ViewBody(widget, {}), kind(controlKind) {}

Status ControlBody::standard(const Event& event) {
    if (event.is(Events::ControlHit)) {
        // Zero means that the control has no command, so the hit stays unhandled.
        if (!command) return EventNotHandled;
        return sendCommand({.id = command}, 0, reference());
    }
    if (event.is(Events::TextInput)) return typeIntoWidget(event);
    return ViewBody::standard(event);
}

// Uses the accepted flag of Qt's key event as the answer: it is set beforehand, and a widget that
// has no use for the key clears it by ignoring the event. Without a Qt key in the event there is
// nothing to pass on.
Status ControlBody::typeIntoWidget(const Event& event) {
    QKeyEvent* key = event.valueOr(QtKey, nullptr);
    if (!key) return EventNotHandled;
    key->accept();
    // event() is protected in QWidget but public in QObject, hence the cast; the call is virtual
    // and still reaches the widget's own version.
    static_cast<QObject*>(widget())->event(key);  // past the filters, which have had it
    return key->isAccepted() ? NoError : EventNotHandled;
}

void ControlBody::reportHit(int part) {
    // A slot of Qt's can still fire for a control that is disposed of but kept in memory.
    if (isGone()) return;
    guardedCommand("a hit", [&] {
        // The route must come first and outlive the Running, which holds a reference to it.
        // Together they keep this body in memory if a handler disposes of the control.
        const Route route(this);
        const Running running(route);
        Event hit(Events::ControlHit);
        hit.set(Params::View, reference())
            .set(Params::Part, part)
            .set(Params::KeyModifiers, currentModifiers());
        send(hit, reference());
    });
}

// True says that there was an action to run, not that it succeeded. False leaves it to the caller
// to report the hit in another way.
bool ControlBody::runAction(int part) {
    if (!action || isGone()) return false;
    guarded("an action", [&] {
        const Route route(this);
        const Running running(route);
        // Assigning to the member during the call would otherwise destroy the function that is
        // running, with all it captured.
        const Control::Action now = action;  // it may set another
        now(Control(id()), part);
    });
    return true;
}

// A widget without a body, or whose body has no handlers, paints itself directly and is spared the
// detour through an event.
bool drawsByEvent(const QWidget& widget) {
    const ViewBody* body = ViewBody::of(&widget);
    return body && !body->handlers.empty();
}

// Has the widget paint itself into a painter that is already in use, often from within its own
// paint event. Drawn sets ownLook around this call, so the nested paintEvent() goes to Qt's
// painting instead of sending the draw event again.
void renderOwnLook(QWidget& widget, QPainter& painter) {
    painter.save();
    painter.setWorldTransform(painter.worldTransform());  // else Qt forgets where the widget is
    const bool painting = widget.testAttribute(Qt::WA_WState_InPaintEvent);
    widget.setAttribute(Qt::WA_WState_InPaintEvent, false);  // or it warns of painting inside painting
    // The empty region stands for the whole widget. Empty flags leave out the window background
    // and the children, which Qt's default flags would draw as well.
    widget.render(&painter, QPoint(), QRegion(), QWidget::RenderFlags());
    // Puts back the earlier value, not simply true, because the call may also come from outside a
    // paint event.
    widget.setAttribute(Qt::WA_WState_InPaintEvent, painting);
    painter.restore();
}

namespace {

// A container with a look of its own and no value.
class PaneBody : public ControlBody {
public:
    PaneBody(QWidget* pane, Code controlKind) : ControlBody(pane, controlKind) {
        features |= ControlFeature::SupportsEmbedding;
    }
    // Only a group box has a title; the other panes return an empty one and ignore setTitle().
    std::wstring title() const override {
        const auto* box = qobject_cast<const QGroupBox*>(widget());
        return box ? box->title().toStdWString() : std::wstring();
    }
    void setTitle(const std::wstring& title) override {
        if (auto* box = qobject_cast<QGroupBox*>(widget())) box->setTitle(QString::fromStdWString(title));
    }
    int value() const override { return current; }
    void setValue(int value) override { current = value; }

private:
    // Nothing here shows or limits this number; it is merely kept for code that sets and reads it.
    int current = 0;
};

template <class Widget>
QWidget* make(QWidget* parent) {
    return new Widget(parent);
}
// The kind is a template parameter because the table holds plain function pointers, which can't
// carry a value along.
template <Code Kind>
QWidget* makePicture(QWidget* parent) {
    return new PictureWidget(Kind, parent);
}
template <class Slider>
QWidget* makeSlider(QWidget* parent) {
    return new Slider(Qt::Horizontal, parent);
}
QWidget* makeProgress(QWidget* parent) {
    auto* bar = new Drawn<QProgressBar>(parent);
    bar->setTextVisible(false);
    return bar;
}
QWidget* makeLine(QWidget* parent) {
    auto* line = new Drawn<QFrame>(parent);
    line->setFrameShape(QFrame::HLine);
    line->setFrameShadow(QFrame::Sunken);
    return line;
}
// A combo box is the pop-up button's widget made editable; the rows of both share one function for
// the body.
QWidget* makeCombo(QWidget* parent) {
    auto* box = new PopUpWidget(parent);
    box->setEditable(true);
    return box;
}

// The cast is unchecked: the widget must come from the make function of the same row, or be of a
// class that fits it.
template <class Body, class Widget>
ControlBody* body(QWidget* widget) {
    return new Body(static_cast<Widget*>(widget));
}
template <Code Kind>
ControlBody* bodyOfPane(QWidget* widget) {
    return new PaneBody(widget, Kind);
}
ControlBody* bodyOfButton(QWidget* widget) {
    return new ButtonBody(static_cast<QAbstractButton*>(widget), ControlKind::PushButton,
                          ControlPart::Button);
}
ControlBody* bodyOfArrow(QWidget* widget) {
    return new ButtonBody(static_cast<QAbstractButton*>(widget), ControlKind::PopUpArrow,
                          ControlPart::Button);
}
template <Code Kind>
ControlBody* bodyOfRange(QWidget* widget) {
    return new RangeBody(static_cast<QAbstractSlider*>(widget), Kind);
}

// Each kind of control, with its class in interface files: Qt's own, or one promoted from a plain widget.
struct KindOfControl {
    Code kind;
    const char* className;
    QWidget* (*make)(QWidget* parent);
    ControlBody* (*body)(QWidget* widget);
};
// Searches run from the top and take the first row that matches. In a new row both functions must
// agree on the class of the widget, as the second casts what the first made.
const KindOfControl Kinds[] = {
    {ControlKind::StaticText, "QLabel", make<Drawn<QLabel>>, body<StaticTextBody, QLabel>},
    {ControlKind::UnicodeEditText, "QLineEdit", make<Drawn<LineField>>,
     [](QWidget* w) -> ControlBody* { return new LineBody(static_cast<QLineEdit*>(w)); }},
    {ControlKind::EditText, "", make<Drawn<LineField>>,
     [](QWidget* w) -> ControlBody* {
         return new LineBody(static_cast<QLineEdit*>(w), nullptr, ControlKind::EditText);
     }},
    {ControlKind::MultiLineText, "QPlainTextEdit", make<QPlainTextEdit>, body<LinesBody, QPlainTextEdit>},
    {ControlKind::CheckBox, "QCheckBox", make<CheckBoxWidget>, body<CheckBoxBody, CheckBoxWidget>},
    {ControlKind::PushButton, "QPushButton", make<Drawn<QPushButton>>, bodyOfButton},
    {ControlKind::BevelButton, "QToolButton", make<BevelWidget>, body<BevelBody, BevelWidget>},
    {ControlKind::RadioGroup, "RadioGroup", make<ViewWidget>, body<RadioGroupBody, ViewWidget>},
    {ControlKind::Slider, "QSlider", makeSlider<Drawn<QSlider>>, bodyOfRange<ControlKind::Slider>},
    {ControlKind::ScrollBar, "QScrollBar", makeSlider<Drawn<QScrollBar>>,
     bodyOfRange<ControlKind::ScrollBar>},
    {ControlKind::ProgressBar, "QProgressBar", makeProgress, body<ProgressBody, QProgressBar>},
    {ControlKind::IconView, "IconView", makePicture<ControlKind::IconView>, body<PictureBody, PictureWidget>},
    {ControlKind::ImageWell, "ImageWell", makePicture<ControlKind::ImageWell>,
     body<PictureBody, PictureWidget>},
    {ControlKind::Placard, "Placard", makePicture<ControlKind::Placard>, body<PictureBody, PictureWidget>},
    {ControlKind::UserPane, "QWidget", make<ViewWidget>, bodyOfPane<ControlKind::UserPane>},
    {ControlKind::GroupBox, "QGroupBox", make<Drawn<QGroupBox>>, bodyOfPane<ControlKind::GroupBox>},
    {ControlKind::PopUpButton, "QComboBox", make<PopUpWidget>, bodyOfComboBox},
    {ControlKind::ComboBox, "ComboBox", makeCombo, bodyOfComboBox},
    {ControlKind::PopUpArrow, "PopUpArrow", make<ArrowWidget>, bodyOfArrow},
    {ControlKind::Tabs, "Tabs", make<TabsWidget>, body<TabsBody, TabsWidget>},
    {ControlKind::WebView, "QTextBrowser", make<QTextBrowser>, body<WebViewBody, QTextBrowser>},
    {ControlKind::Separator, "Line", makeLine, bodyOfPane<ControlKind::Separator>},
};

constexpr char KindProperty[] = "platformKind";

const KindOfControl* kindOf(const QWidget& widget) {
    // Tests whether the property is there, not its number, since 0 is a proper row: that of static
    // text. Widgets that makeWidget() didn't make have no such property and give null.
    const QVariant place = widget.property(KindProperty);
    return place.isValid() ? &Kinds[place.toInt()] : nullptr;
}

QWidget* makeWidget(const KindOfControl& kind, QWidget* parent) {
    QWidget* widget = kind.make(parent);
    // The row number is the distance from the start of the table, 4 for the check box. So kind
    // must refer to the row itself; a copy would give a meaningless number.
    widget->setProperty(KindProperty, int(&kind - Kinds));
    return widget;
}

}  // namespace

// The first character ends up in the highest byte: "abcd" gives 0x61626364.
Code codeOf(const QString& text) {
    const QByteArray bytes = text.toLatin1();
    if (bytes.size() != 4) return 0;
    Code code = 0;
    // Without the cast a character above 0x7F could be negative and, widened, would overwrite the
    // bytes before it with ones.
    for (const char byte : bytes) code = code << 8 | static_cast<unsigned char>(byte);
    return code;
}

QWidget* makeControlWidget(const QString& className, QWidget* parent) {
    for (const KindOfControl& kind : Kinds)
        if (className == QLatin1String(kind.className)) return makeWidget(kind, parent);
    return nullptr;
}

ControlBody* makeControl(QWidget& widget) {
    const KindOfControl* kind = kindOf(widget);
    return kind ? kind->body(&widget) : nullptr;
}

ControlBody* makeControl(Code code, const std::wstring& title) {
    for (const KindOfControl& kind : Kinds)
        if (code == kind.kind) {
            QWidget* widget = makeWidget(kind, &outsideWindows());
            ControlBody* control = kind.body(widget);
            // Qt keeps a child hidden when it is added to a parent that is already visible, so it
            // has to be shown explicitly.
            widget->show();
            // An empty title leaves the widget as its row made it.
            if (!title.empty()) control->setTitle(title);
            return control;
        }
    return nullptr;
}

}  // namespace Platform::Internal
