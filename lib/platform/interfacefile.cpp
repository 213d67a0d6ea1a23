/*
 * Turns Qt Designer files into the layer's own windows, menus and menu bars. An InterfaceFile
 * holds no more than a folder name; each create call loads one .ui file into a temporary widget
 * tree, reads the dynamic properties from it and lets the tree go on return. For a window, the
 * design's children move into the content of a new Window, and Builder then walks them, giving
 * each a body or putting a view or tabs in its place. Menus are copied item by item instead, so no
 * QMenu outlives the call.
 */
#include "platform/interfacefile.h"

#include <QAction>
#include <QBuffer>
#include <QLayout>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QPushButton>
#include <QTabWidget>
#include <QUiLoader>

#include "platform/files.h"
#include "platform/internal/control.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/focus.h"
#include "platform/internal/input.h"
#include "platform/internal/look.h"
#include "platform/internal/tabs.h"
#include "platform/internal/window.h"
#include "platform/program.h"
#include "platform/workspace.h"

namespace Platform {

using Internal::ControlBody;
using Internal::ViewBody;

namespace {

// QUiLoader asks createWidget for the widgets that a file names. Classes that the layer has a
// widget for are made by makeControlWidget; a null from there hands the class on to Qt.
class Loader : public QUiLoader {
public:
    QWidget* createWidget(const QString& className, QWidget* parent, const QString& name) override {
        QWidget* widget = Internal::makeControlWidget(className, parent);
        if (!widget) return QUiLoader::createWidget(className, parent, name);
        // QUiLoader names the widgets that it makes itself, so the layer's own have to get their
        // name here.
        widget->setObjectName(name);
        return widget;
    }
};

// The outermost widget of a file, or null.
std::unique_ptr<QWidget> load(const std::string& folder, const std::string& name) {
    std::string contents;
    // An InterfaceFile that was never opened has an empty folder and ends here, as does a failed
    // read: a status other than zero counts as true.
    if (folder.empty() || readFile(resource("interface") / folder / (name + ".ui"), contents)) return nullptr;
    // fromRawData doesn't copy, so contents must stay alive and unchanged until the loader is
    // done. Being declared first, it is destroyed last.
    QByteArray bytes = QByteArray::fromRawData(contents.data(), qsizetype(contents.size()));
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    Loader loader;
    return std::unique_ptr<QWidget>(loader.load(&buffer));
}

// Qt marks keys in texts with &, which the layer doesn't use.
std::wstring plainText(QString text) {
    // The doubled && is parked as character 1 while the single marks are removed, then comes back
    // as one &: "Cut && &Paste" becomes "Cut & Paste".
    text.replace(QLatin1String("&&"), QString(QChar(1))).remove('&').replace(QChar(1), '&');
    return text.toStdWString();
}

HelpContent helpOf(const QObject& object) {
    // Only the first | divides: "Bold|Makes a|b bold" gives "Bold" and "Makes a|b bold". Without a
    // | the long text is empty. A keyOf that is set wins over command, even when it is empty.
    const QString tag = object.property("helpTag").toString();
    const QVariant keyOf = object.property("keyOf");
    return {tag.section('|', 0, 0).toStdWString(), tag.section('|', 1).toStdWString(),
            Internal::codeOf((keyOf.isValid() ? keyOf : object.property("command")).toString())};
}

View::Layout layoutOf(const QWidget& widget) {
    // The words are compared whole and must be parted by single spaces or at least stand free
    // between them. A missing property gives one empty word, so no edge is followed.
    const QStringList edges = widget.property("follows").toString().split(' ');
    return {edges.contains("left"), edges.contains("top"), edges.contains("right"), edges.contains("bottom")};
}

// Walks a widget tree and ties each widget it adopts to a body. The caller reads status and the
// two buttons when the walk is over.
class Builder {
public:
    // Makes views of the widgets in this one, which may itself be anything.
    void adoptChildren(QWidget& parent) {
        // Works on a copy of the list, because adopting a child may delete it and put another
        // widget among its siblings.
        for (QObject* child : QObjectList(parent.children()))
            if (auto* widget = qobject_cast<QWidget*>(child)) adopt(*widget);
    }

    // The first failure to create a view. Later ones don't overwrite it, and the walk goes on to
    // the remaining widgets.
    Status status = NoError;
    View defaultButton, cancelButton;

private:
    // A viewClass goes before everything else that the widget might be. Its children are adopted
    // first, so that they have bodies by the time replaceByView gathers them.
    void adopt(QWidget& widget) {
        const QVariant viewClass = widget.property("viewClass");
        if (viewClass.isValid()) {
            adoptChildren(widget);
            replaceByView(widget, viewClass.toString().toStdString());
        } else if (auto* tabs = qobject_cast<QTabWidget*>(&widget)) {
            replaceByTabs(*tabs);
        } else {
            // A widget that makes no control still gets a plain ViewBody, so describe has a view
            // to fill in either case.
            ControlBody* control = Internal::makeControl(widget);
            describe(control ? *control : *new ViewBody(&widget, {}, true), widget);
            // Only user panes and group boxes are entered. What lies inside other controls, such
            // as the buttons of a radio group, gets no body of its own here.
            const Code kind = control ? control->kind : 0;
            if (kind == ControlKind::UserPane || kind == ControlKind::GroupBox) adoptChildren(widget);
        }
    }

    // What the file says of a widget, for the view that stands there now.
    void describe(ViewBody& view, const QWidget& widget) {
        // Called with the widget's own body from adopt, or with the body that replaces the widget
        // from takePlace, so properties are read from the widget and written to the view. A
        // controlSignature without a controlId has no effect.
        const QVariant id = widget.property("controlId"), signature = widget.property("controlSignature");
        if (id.isValid())
            view.controlId = {
                signature.isValid() ? Internal::codeOf(signature.toString()) : program().signature,
                id.toInt()};
        view.help = helpOf(widget);
        view.layout = layoutOf(widget);
        if (widget.property("small").toBool())
            view.widget()->setFont(Internal::fontFor(SystemFont::SmallSystem));
        // The references are only noted here and given to the window at the end. If several
        // buttons qualify, the last one visited stays.
        if (auto* button = qobject_cast<const QPushButton*>(&widget)) {
            if (button->isDefault()) defaultButton = view.reference();
            if (widget.property("command").toString() == QLatin1String("not!"))
                cancelButton = view.reference();
        }
        if (auto* control = dynamic_cast<ControlBody*>(&view)) {
            control->command = Internal::codeOf(widget.property("command").toString());
            // The text property fills in only a title that is still empty; a title that the
            // control already has is left alone.
            if (const QVariant text = widget.property("text"); text.isValid() && control->title().empty())
                control->setTitle(text.toString().toStdWString());
            const QVariant toggles = widget.property("autoToggle");
            // When the property isn't set, the control keeps the autoToggle that it was made with.
            if (toggles.isValid()) control->autoToggle = toggles.toBool();
            if (const QVariant icon = widget.property("iconNumber"); icon.isValid())
                Control(view.id()).setContent(
                    {.type = ControlContent::Type::IconResource, .resource = icon.toInt()});
        }
    }

    // Puts the view in the widget's place and deletes the widget.
    void takePlace(ViewBody& view, QWidget& widget) {
        // The newcomer takes over name, size rules, parent, stacking, tab position, frame and
        // layout cell while the old widget still exists. Deleting the widget must stay the last
        // step, since everything before it, describe included, reads from it.
        QWidget& own = *view.widget();
        QWidget* parent = widget.parentWidget();
        own.setObjectName(widget.objectName());
        own.setSizePolicy(widget.sizePolicy());
        own.setMinimumSize(widget.minimumSize());
        own.setMaximumSize(widget.maximumSize());
        own.setParent(parent);
        // Only siblings can be stacked under each other, so this has to follow setParent, which
        // puts the newcomer on top.
        own.stackUnder(&widget);
        Internal::placeInTabOrder(widget, own);
        view.setFrame(
            {double(widget.x()), double(widget.y()), double(widget.width()), double(widget.height())});
        // replaceWidget hands back the layout item of the old widget, which then belongs to the
        // caller. It is null when the layout doesn't hold the widget, and deleting null does
        // nothing.
        if (QLayout* layout = parent->layout()) delete layout->replaceWidget(&widget, &own);
        // setParent hides a widget. isHidden is also true of one that was simply never shown, so
        // only a widget that was hidden explicitly leaves its successor hidden.
        own.setVisible(!widget.isHidden() || !widget.testAttribute(Qt::WA_WState_ExplicitShowHide));
        describe(view, widget);
        delete &widget;
    }

    void replaceByView(QWidget& widget, const std::string& classId) {
        View view;
        // On failure the widget stays where it is; createWindow sees the status and disposes of
        // the whole window.
        if (const Status failed = View::create(classId, view)) {
            if (!status) status = failed;
            return;
        }
        // The bodies are gathered first and moved afterwards, so that the walk over children()
        // never meets a changing list.
        std::vector<ViewBody*> inner;
        for (QObject* child : widget.children())
            if (auto* childWidget = qobject_cast<QWidget*>(child))
                if (ViewBody* body = ViewBody::of(childWidget)) inner.push_back(body);
        auto* body = Internal::find<ViewBody>(view);
        // Sized before the children come in, so that they join a view with the widget's
        // dimensions. takePlace sets the frame once more under the final parent.
        body->setFrame(
            {double(widget.x()), double(widget.y()), double(widget.width()), double(widget.height())});
        for (ViewBody* child : inner) view.addSubview(child->reference());
        // Looked up anew, since the view may have gone while the subviews were added. In that case
        // nothing takes the widget's place.
        if ((body = Internal::find<ViewBody>(view))) takePlace(*body, widget);
    }

    void replaceByTabs(QTabWidget& widget) {
        auto* tabs = static_cast<Internal::TabsWidget*>(
            Internal::makeControlWidget(QStringLiteral("Tabs"), widget.parentWidget()));
        auto* body = static_cast<Internal::TabsBody*>(Internal::makeControl(*tabs));
        tabs->setGeometry(widget.geometry());
        // Has to be read before the loop, because removing tabs changes the current index.
        const int current = widget.currentIndex();
        // Takes the first tab until none is left. removeTab doesn't delete the page, so it can be
        // given to the new tabs; changing its parent hides it, hence the show.
        while (widget.count() > 0) {
            const QString title = widget.tabText(0);
            QWidget* page = widget.widget(0);
            widget.removeTab(0);
            page->setParent(tabs);
            page->show();
            adopt(*page);
            if (ViewBody* pane = ViewBody::of(page)) body->addPage(*pane, title);
        }
        // Qt counts tabs from 0 and the control from 1: index 2 becomes value 3, and the -1 of an
        // empty tab widget becomes 0.
        body->setValue(current + 1);
        takePlace(*body, widget);
    }
};

// The names must match exactly, case included. A missing or unknown windowClass makes a document
// window.
WindowClass classOf(const QWidget& widget) {
    static const std::pair<const char*, WindowClass> names[] = {
        {"alert", WindowClass::MovableAlert}, {"modal", WindowClass::MovableModal},
        {"floating", WindowClass::Floating},  {"document", WindowClass::Document},
        {"utility", WindowClass::Utility},    {"help", WindowClass::Help},
        {"sheet", WindowClass::Sheet},        {"toolbar", WindowClass::Toolbar},
        {"plain", WindowClass::Plain},        {"overlay", WindowClass::Overlay}};
    const QString wanted = widget.property("windowClass").toString();
    for (const auto& [name, windowClass] : names)
        if (wanted == QLatin1String(name)) return windowClass;
    return WindowClass::Document;
}

// The key of a menu item, as the layer writes it.
void setKey(MenuItem item, const QKeySequence& keys) {
    if (keys.isEmpty()) return;
    // A sequence may hold several key strokes, of which only the first is used.
    const QKeyCombination key = keys[0];
    const Qt::KeyboardModifiers with = key.keyboardModifiers();
    std::uint8_t modifiers = 0;
    if (with & Qt::ShiftModifier) modifiers |= MenuKey::Shift;
    if (with & Qt::AltModifier) modifiers |= MenuKey::Option;
    if (with & Qt::MetaModifier) modifiers |= MenuKey::Control;
    // The layer takes the command key for granted and marks its absence, so the test is the
    // reverse of the others: Ctrl+Shift+S gives Shift alone, while a bare F5 gives NoCommand.
    if (!(with & Qt::ControlModifier)) modifiers |= MenuKey::NoCommand;
    const char32_t special = Internal::specialCharacter(key.key());
    // Qt's codes for letters are those of the capitals, so Key_S (0x53) is turned into "s" unless
    // the key has a special character.
    item.setKey(special ? special : QChar::toLower(char32_t(key.key())), modifiers);
}

// Copies the menu with its items and calls itself for submenus, so the depth is that of the
// design.
Menu menuOf(const QMenu& from) {
    const Menu menu = Menu::create(from.property("menuId").toInt(), plainText(from.title()));
    for (const QAction* action : from.actions()) {
        if (action->isSeparator()) {
            menu.appendSeparator();
            continue;
        }
        // Designer keeps the properties of an item with a submenu at the submenu.
        const QObject& about = action->menu() ? static_cast<const QObject&>(*action->menu()) : *action;
        const MenuItem item =
            menu.append(plainText(action->text()), Internal::codeOf(about.property("command").toString()));
        item.setEnabled(action->isEnabled());
        item.setHidden(!action->isVisible());
        item.setChecked(action->isChecked());
        setKey(item, action->shortcut());
        if (const HelpContent help = helpOf(*action); !help.empty()) setHelp(item, help);
        if (action->menu()) item.setSubmenu(menuOf(*action->menu()));
    }
    return menu;
}

// findChild searches the whole tree below the widget. Taking null lets callers pass on a failed
// load without a check of their own.
QMenuBar* menuBarOf(QWidget* widget) { return widget ? widget->findChild<QMenuBar*>() : nullptr; }

}  // namespace

Status InterfaceFile::open(const std::string& name, InterfaceFile& file) {
    // The error code makes is_directory answer false instead of throwing when the path can't be
    // examined. The file is changed only on success.
    std::error_code error;
    if (name.empty() || !std::filesystem::is_directory(resource("interface") / name, error))
        return InterfaceNotFound;
    file.folder = name;
    return NoError;
}

Status InterfaceFile::createWindow(const std::string& name, Window& window) const {
    if (!Internal::onMainThread()) return WrongThread;
    // The design is deleted on every return, so whatever is to live on must have been moved out of
    // it by then.
    const std::unique_ptr<QWidget> design = load(folder, name);
    if (!design) return InterfaceObjectNotFound;

    const WindowClass windowClass = classOf(*design);
    // A property in the file beats the default of the window class: a floating window has a close
    // box but no zoom box unless the file says otherwise.
    const auto wants = [&](const char* property, bool otherwise) {
        const QVariant value = design->property(property);
        return value.isValid() ? value.toBool() : otherwise;
    };
    const bool isDocument = windowClass == WindowClass::Document;
    const bool isPalette = windowClass == WindowClass::Floating || windowClass == WindowClass::Utility;
    WindowOptions options;
    options.closeBox = wants("closeBox", isDocument || isPalette);
    options.collapseBox = wants("collapseBox", isDocument);
    options.zoomBox = wants("zoomBox", isDocument);
    options.resizable = wants("resizable", isDocument);
    options.titleBar = wants("titleBar", true);

    const Bounds room = Workspace::usableBounds();
    const int width = design->width(), height = design->height();
    // Centred across, and with a third of the spare height above. In a room of 1440 by 900 at 0,
    // 0, a design of 400 by 300 lands at left 520, top 200. The max keeps a design larger than the
    // room from starting outside it.
    const int left = room.left + std::max(0, (room.width() - width) / 2);
    const int top = room.top + std::max(0, (room.height() - height) / 3);
    const Window made = Window::create(windowClass, options, {left, top, left + width, top + height});
    auto* body = Internal::find<Internal::WindowBody>(made);
    if (!body) return InvalidWindow;
    made.setTitle(plainText(design->windowTitle()));

    QWidget& content = *body->content().widget();
    if (design->property("small").toBool()) content.setFont(Internal::fontFor(SystemFont::SmallSystem));
    // setLayout takes the layout off the design and brings the widgets in it along. The loop below
    // moves the children that are still there.
    if (design->layout()) content.setLayout(design->layout());
    // Again a copy, since setParent takes each child out of the list.
    for (QObject* child : QObjectList(design->children()))
        if (auto* widget = qobject_cast<QWidget*>(child)) {
            widget->setParent(&content);
            // Changing the parent hides a widget, so those whose visibility was never set
            // explicitly must be shown again.
            widget->setVisible(!widget->testAttribute(Qt::WA_WState_ExplicitShowHide));
        }
    // Runs only after the move, so that replaced widgets find their successors placed under the
    // window's content and not under the design.
    Builder builder;
    builder.adoptChildren(content);
    if (builder.status) {
        made.dispose();
        return builder.status;
    }
    made.setDefaultButton(builder.defaultButton);
    made.setCancelButton(builder.cancelButton);
    // isEmpty is true if either side is zero, so a design with only a minimum width sets no
    // limits.
    if (options.resizable && !design->minimumSize().isEmpty())
        made.setSizeLimits({double(design->minimumWidth()), double(design->minimumHeight())}, {1e5, 1e5});
    window = made;
    return NoError;
}

Status InterfaceFile::createMenu(const std::string& name, Menu& menu) const {
    if (!Internal::onMainThread()) return WrongThread;
    const std::unique_ptr<QWidget> design = load(folder, name);
    const QMenuBar* bar = menuBarOf(design.get());
    // A file that can't be loaded and one without a menu bar both end up with a null bar. Only the
    // first entry of the bar is used, and it must have a menu.
    if (!bar || bar->actions().isEmpty() || !bar->actions().first()->menu()) return InterfaceObjectNotFound;
    menu = menuOf(*bar->actions().first()->menu());
    return NoError;
}

Status InterfaceFile::createMenuBar(const std::string& name) const {
    if (!Internal::onMainThread()) return WrongThread;
    const std::unique_ptr<QWidget> design = load(folder, name);
    const QMenuBar* bar = menuBarOf(design.get());
    if (!bar) return InterfaceObjectNotFound;
    // The bar is itself a Menu, with one item for each menu. Entries of the design's bar that have
    // no menu are passed over.
    const Menu menu = Menu::create(0);
    for (const QAction* action : bar->actions())
        if (action->menu()) menu.append(plainText(action->text())).setSubmenu(menuOf(*action->menu()));
    return Menu::setBar(menu);
}

}  // namespace Platform
