/*
 * Plays what a user does with mouse, pen and keyboard as a script of steps that send Qt events,
 * and finds, answers and pictures what the program shows. The functions for input build steps and
 * hand them to play, which runs them and then lets the program settle. A step may not return until
 * later ones have come, as with a menu that waits in its own loop, so the script goes on from a
 * timer there. The pressed buttons, held modifiers, event time and pen outlive a call and go into
 * the events that follow. Points are in workspace coordinates.
 */
#include "platform/testing/driver.h"

#include <unistd.h>

#include <QApplication>
#include <QDragEnterEvent>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QPainter>
#include <QPixmap>
#include <QPointer>
#include <QPointingDevice>
#include <QScreen>
#include <QTimer>
#include <QUrl>
#include <QWheelEvent>
#include <QWindow>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <thread>

#include "platform/clock.h"
#include "platform/control.h"
#include "platform/helptag.h"
#include "platform/internal/alertwindow.h"
#include "platform/internal/filepanel.h"
#include "platform/internal/input.h"
#include "platform/internal/menu.h"
#include "platform/internal/painting.h"
#include "platform/internal/singlestart.h"
#include "platform/internal/workspace.h"
#include "zuvcore/widestring.h"

// Qt's own way in for tests: from there on everything is as with a real mouse and keyboard.
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global,
                                      Qt::MouseButtons state, Qt::MouseButton button, QEvent::Type type,
                                      Qt::KeyboardModifiers modifiers, int timestamp);
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key,
                                    Qt::KeyboardModifiers modifiers, const QString& text, bool repeated,
                                    ushort count);

namespace Platform::Testing {
namespace {

using namespace Internal;

using Step = std::function<void()>;
// What is still to be played, shared by all nested calls of play. New steps go to the front.
std::deque<Step> script;
int played = 0;  // steps of all scripts

// A step can wait for the next one, as a menu does that has popped up. The rest of the script then comes from
// a timer inside its loop.
void playNext() {
    // Without a window manager nobody gives the workspace its place back after a menu. It has it again when
    // the event that says so has come.
    const QWidget* active = QApplication::activeWindow();
    // Handling events here may play steps through a timer already set, which is why the script is
    // looked at again below.
    if (!script.empty() && (!active || !active->isVisible())) {
        workspaceArea().activateWindow();
        QCoreApplication::processEvents();
    }
    if (script.empty()) return;
    // Taken out before it runs, since a step can come back here through a nested loop and would
    // otherwise be played twice.
    const Step step = std::move(script.front());
    script.pop_front();
    ++played;
    // Set before the step, because the step may wait for the next one. A timer that comes when the
    // script is empty does nothing.
    QTimer::singleShot(0, qApp, playNext);
    step();
}

int questions();
std::string textsOf(View view);

// A question that nobody has reckoned with would keep the test waiting for ever: it ends the program instead.
void watchForQuestions() {
    // The pointer clears itself when the timer goes with its application, so a new application
    // gets a watch again.
    static QPointer<QTimer> watch;
    if (watch) return;
    constexpr int patience = 60;  // seconds in which the program waits, however busy the machine is
    watch = new QTimer(qApp);
    QObject::connect(watch, &QTimer::timeout, watch, [seen = 0, waited = 0]() mutable {
        // Counts seconds in a row in which a question was open and no step was played. One step,
        // or a moment without a question when it looks, starts the count again at 0.
        const bool waits = questions() > 0 && seen == played;
        seen = played;
        waited = waits ? waited + 1 : 0;
        if (waited < patience) return;
        std::fprintf(stderr, "Nobody answers:%s\n", textsOf(Window::first().rootView()).c_str());
        std::abort();
    });
    watch->start(1000);
}

// Steps go before those that are still waiting, so an answer given in the middle of a script comes
// before its rest. With 3 waiting and 2 added, it plays until 3 are left.
void play(std::vector<Step> steps) {
    showWorkspace();
    const std::size_t rest = script.size();
    script.insert(script.begin(), std::make_move_iterator(steps.begin()),
                  std::make_move_iterator(steps.end()));
    while (script.size() > rest) playNext();
    settle();
}

// Modifiers set by holdModifiers. Mouse and key steps add them when they run, not when they are
// made.
std::uint32_t held = 0;
// The buttons that are down now. They stay so between calls, so a moveTo after press is a drag.
Qt::MouseButtons buttons;
int clock = 1000;  // milliseconds, as the events tell them

// Command becomes Qt's Control, and Control becomes Qt's Meta: CommandKey with RightShiftKey gives
// Control and Shift.
Qt::KeyboardModifiers qtModifiers(std::uint32_t modifiers) {
    Qt::KeyboardModifiers result;
    if (modifiers & CommandKey) result |= Qt::ControlModifier;
    if (modifiers & (ShiftKey | RightShiftKey)) result |= Qt::ShiftModifier;
    if (modifiers & OptionKey) result |= Qt::AltModifier;  // the right one is AltGr, which Qt doesn't tell of
    if (modifiers & (ControlKey | RightControlKey)) result |= Qt::MetaModifier;
    return result;
}

// 2 is the right button and 3 the middle one; any other number, 0 too, is the left.
Qt::MouseButton qtButton(int button) {
    return button == 2 ? Qt::RightButton : button == 3 ? Qt::MiddleButton : Qt::LeftButton;
}

QPoint globalOf(Point where) { return workspaceArea().mapToGlobal(QPointF(where.x, where.y).toPoint()); }

// The window of the desktop's that has the point, menus and dialogs before the workspace.
QWidget& topLevelAt(QPoint global) {
    // While something has popped up, the mouse belongs to it: a point outside all pop-ups still
    // goes to the active one.
    if (QWidget* popUp = QApplication::activePopupWidget()) {
        for (QWidget* widget : QApplication::topLevelWidgets())
            if (widget->isVisible() && widget->windowType() == Qt::Popup &&
                widget->frameGeometry().contains(global))
                return *widget;
        return *popUp;
    }
    for (QWidget* widget : QApplication::topLevelWidgets())
        if (widget != &workspaceArea() && widget->isVisible() && widget->windowType() == Qt::Dialog &&
            widget->frameGeometry().contains(global))
            return *widget;
    return workspaceArea();
}

// Has a value while a pen is held; mouse steps then send pen events instead. holdPen sets it
// together with the device.
std::optional<double> penPressure;
QPointingDevice* pen = nullptr;

// As Qt does it: an event of the tablet, and a mouse event of the same device since nobody wants the first.
void sendPen(QWindow& window, QEvent::Type type, QPoint local, QPoint global, Qt::MouseButton button,
             Qt::KeyboardModifiers modifiers) {
    const QEvent::Type tabletType = type == QEvent::MouseButtonPress     ? QEvent::TabletPress
                                    : type == QEvent::MouseButtonRelease ? QEvent::TabletRelease
                                                                         : QEvent::TabletMove;
    QTabletEvent tablet(tabletType, pen, local, global, *penPressure, 0, 0, 0, 0, 0, modifiers, button,
                        buttons);
    QCoreApplication::sendEvent(&window, &tablet);
    QMouseEvent mouse(type, local, global, button, buttons, modifiers, pen);
    QCoreApplication::sendEvent(&window, &mouse);
}

// Nothing happens until the step runs. Only then are the point mapped and the window under it
// looked up, so a menu opened by an earlier step gets the click meant for it.
Step mouseStep(QEvent::Type type, Point where, std::uint32_t modifiers, int button, int wait = 10) {
    return [=] {
        // Only the time the events tell moves on; nobody really waits.
        clock += wait;
        const QPoint global = globalOf(where);
        setTestMouse(global);
        const Qt::MouseButton changed = type == QEvent::MouseMove ? Qt::NoButton : qtButton(button);
        // Changed before the event is sent, as Qt expects: the state has the button in it at a
        // press, and no longer at a release.
        if (type == QEvent::MouseButtonPress) buttons |= changed;
        if (type == QEvent::MouseButtonRelease) buttons &= ~changed;
        QWidget& window = topLevelAt(global);
        if (penPressure) {
            sendPen(*window.windowHandle(), type, window.mapFromGlobal(global), global, changed,
                    qtModifiers(modifiers | held));
            return;
        }
        qt_handleMouseEvent(window.windowHandle(), window.mapFromGlobal(global), global, buttons, changed,
                            type, qtModifiers(modifiers | held), clock);
    };
}

// Put before a new click or drag so that it doesn't join the last click to a double one. From
// 1000, the move comes at 3000, the press at 3010 and the release at 3020.
constexpr int longPause = 2000;

Step keyStep(QEvent::Type type, int key, std::uint32_t modifiers, const QString& text, bool repeats = false) {
    return [=] {
        // Keys go to an open pop-up first, then to the window with the focus, and to the workspace
        // when there is no such window or it is hidden.
        QWidget* popUp = QApplication::activePopupWidget();
        QWindow* window = popUp ? popUp->windowHandle() : QGuiApplication::focusWindow();
        if (!window || !window->isVisible()) window = workspaceArea().windowHandle();
        qt_handleKeyEvent(window, type, key, qtModifiers(modifiers | held), text, repeats, 1);
    };
}

// Menus that chooseFromMenuBar has opened: nobody else is asked to answer them.
std::vector<const QWidget*> menusOnTheWay;

// A menu that runs a loop may count as a window and as a loop. Callers only ask if the number is
// above 0 or has grown.
int questions() {
    int count = 0;
    for (const QWidget* widget : QApplication::topLevelWidgets())
        count += widget->isVisible() && std::ranges::count(menusOnTheWay, widget) == 0 &&
                 (widget->windowType() == Qt::Popup || widget->windowType() == Qt::Dialog);
    return count + modalLoopCount();
}

// click takes workspace coordinates, and a menu may lie outside the workspace, so the place goes
// by way of the screen.
void clickAction(QWidget& in, QRect place) {
    const QPoint at = workspaceArea().mapFromGlobal(in.mapToGlobal(place.center()));
    click(Point{double(at.x()), double(at.y())});
}

// The index counts from 1 and includes separators. The range is checked before the action is
// touched. True means that the item was clicked, not that something came of it.
bool clickItem(QMenu& menu, int index) {
    const QList<QAction*> actions = menu.actions();
    if (index < 1 || index > actions.size() || !actions[index - 1]->isEnabled() ||
        !actions[index - 1]->isVisible())
        return false;
    clickAction(menu, menu.actionGeometry(actions[index - 1]));
    return true;
}

// Of the menu that is open: the places of the items that can be chosen, from 1.
std::vector<int> openItems() {
    std::vector<int> places;
    if (const auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())) {
        const QList<QAction*> actions = menu->actions();
        for (int i = 0; i < actions.size(); ++i)
            if (actions[i]->isEnabled() && actions[i]->isVisible() && !actions[i]->isSeparator())
                places.push_back(i + 1);
    }
    return places;
}

// Which items lead to the command, from the menu bar on.
bool findPath(MenuBody& menu, Code command, std::vector<std::pair<MenuBody*, int>>& path) {
    for (int i = 1; i <= int(menu.entries.size()); i++) {
        const MenuEntry& entry = *menu.entry(i);
        path.emplace_back(&menu, i);
        if (!entry.separator && entry.command == command) return true;
        if (auto* submenu = find<MenuBody>(Menu(entry.submenu)))
            if (findPath(*submenu, command, path)) return true;
        path.pop_back();
    }
    return false;
}

View findNamed(View in, const std::wstring& name) {
    // A hidden or disabled view rules out all that is inside it.
    if (!in.isVisible() || !in.isEnabled()) return {};
    const Control control(in);
    HelpContent help;
    getHelp(in, help);
    // Static text is passed over, so a label that reads like the field beside it isn't taken for
    // the field. Either the help text or the title may match.
    if (control.kind() != ControlKind::StaticText && (help.text == name || control.title() == name))
        return in;
    for (const View view : in.subviews())
        if (const View found = findNamed(view, name)) return found;
    return {};
}

// What can be read there.
std::string textsOf(View view) {
    if (!view.isVisible()) return {};
    std::string texts = Zuv::WideToUtf8(Control(view).title());
    if (!texts.empty()) texts = " \"" + texts + "\"";
    for (const View inner : view.subviews()) texts += textsOf(inner);
    return texts;
}

}  // namespace

void click(Point where, int count, std::uint32_t modifiers, int button) {
    // The mouse comes first and rests there, and the pause keeps this click apart from the one
    // before.
    std::vector<Step> steps{mouseStep(QEvent::MouseMove, where, modifiers, button, longPause)};
    for (int i = 0; i < count; i++) {
        steps.push_back(mouseStep(QEvent::MouseButtonPress, where, modifiers, button));
        // From the second press on the mouse moves by a point before it is let go, so a double
        // click has a slight motion in it.
        if (i) steps.push_back(mouseStep(QEvent::MouseMove, {where.x + 1, where.y}, modifiers, button));
        steps.push_back(mouseStep(QEvent::MouseButtonRelease, where, modifiers, button));
    }
    play(std::move(steps));
}

void drag(Point from, Point to, std::uint32_t modifiers, int button) {
    std::vector<Step> steps{mouseStep(QEvent::MouseMove, from, modifiers, button, longPause),
                            mouseStep(QEvent::MouseButtonPress, from, modifiers, button)};
    // Eight even parts: from 0 to 80 the moves go to 10, 20 and so on, and the last is exactly at
    // the end, where the button is let go.
    for (int i = 1; i <= 8; i++) {
        const Point at{from.x + (to.x - from.x) * i / 8, from.y + (to.y - from.y) * i / 8};
        steps.push_back(mouseStep(QEvent::MouseMove, at, modifiers, button));
    }
    steps.push_back(mouseStep(QEvent::MouseButtonRelease, to, modifiers, button));
    play(std::move(steps));
}

void moveTo(Point where, std::uint32_t modifiers) {
    play({mouseStep(QEvent::MouseMove, where, modifiers, 0)});
}

void moveInARow(const std::vector<Point>& way) {
    play({[=] {
        // All moves run within a single step and with the same event time, so no other step comes
        // between them.
        for (const Point where : way) mouseStep(QEvent::MouseMove, where, 0, 0, 0)();
    }});
}

// The button stays down for what follows until release is called with the same number.
void press(Point where, std::uint32_t modifiers, int button) {
    play({mouseStep(QEvent::MouseMove, where, modifiers, button, longPause),
          mouseStep(QEvent::MouseButtonPress, where, modifiers, button)});
}

void release(Point where, std::uint32_t modifiers, int button) {
    play({mouseStep(QEvent::MouseButtonRelease, where, modifiers, button)});
}

void wheel(Point where, int notches, std::uint32_t modifiers) {
    play({mouseStep(QEvent::MouseMove, where, modifiers, 0), [=] {
              const QPoint global = globalOf(where);
              QWidget& window = topLevelAt(global);
              // Qt counts 120 for one notch, so 3 notches give 360; positive turns the wheel away
              // from the user.
              QWheelEvent event(window.mapFromGlobal(global), global, {}, QPoint(0, notches * 120), buttons,
                                qtModifiers(modifiers | held), Qt::NoScrollPhase, false);
              QCoreApplication::sendEvent(window.windowHandle(), &event);
          }});
}

Point middleOf(View view) {
    const Rect bounds = view.bounds();
    return view.convert(Point{bounds.width / 2, bounds.height / 2}, Coordinates::View,
                        Coordinates::Workspace);
}

// Windows are searched in their order and the first match wins. Gives an empty View when nothing
// has the name.
View named(const std::wstring& name) {
    for (Window window = Window::first(); window; window = window.next())
        if (window.isVisible() && !window.isCollapsed())
            if (const View view = findNamed(window.rootView(), name)) return view;
    return {};
}

std::set<std::string> namesIn(View view) {
    const auto* body = find<ViewBody>(view);
    if (!body) return {};
    // The view's own widget and all widgets below it. As it is a set, those without a name add one
    // empty string between them.
    std::set<std::string> names{body->widget()->objectName().toStdString()};
    for (const QWidget* inner : body->widget()->findChildren<QWidget*>())
        names.insert(inner->objectName().toStdString());
    return names;
}

void holdPen(std::optional<double> pressure, bool eraser, bool isTold) {
    const auto tellProximity = [=](QEvent::Type type) {
        if (!isTold) return;
        QTabletEvent event(type, pen, {}, {}, 0, 0, 0, 0, 0, 0, {}, Qt::NoButton, Qt::NoButton);
        QCoreApplication::sendEvent(qApp, &event);
    };
    using Device = QInputDevice;
    // The old pen has to leave before its device is deleted below, since the event refers to it.
    if (penPressure) tellProximity(QEvent::TabletLeaveProximity);
    penPressure = pressure;
    // Without a pressure the pen is put away and steps send mouse events again. The device stays
    // until the next pen replaces it.
    if (!pressure) return;
    delete pen;
    pen =
        new QPointingDevice(QStringLiteral("pen"), 1, Device::DeviceType::Stylus,
                            eraser ? QPointingDevice::PointerType::Eraser : QPointingDevice::PointerType::Pen,
                            Device::Capability::Position | Device::Capability::Pressure, 1, 3);
    tellProximity(QEvent::TabletEnterProximity);
}

void setWorkspaceSize(int width, int height) {
    watchForQuestions();  // from the start on: it is called first
    setFirstSize({width, height});
}

void resizeWorkspace(int width, int height) {
    workspaceArea().resize(width, height);
    settle();
}

void click(View view, int count, std::uint32_t modifiers, int button) {
    click(middleOf(view), count, modifiers, button);
}

void key(char32_t character, std::uint32_t modifiers, int repeats) {
    const int code = qtKeyOf(character);
    QString text;
    // Both keys send a carriage return as text. Printable characters send themselves, but not
    // together with Command, and the rest, like Tab, have no text.
    if (character == KeyChar::Return || character == KeyChar::Enter)
        text = QStringLiteral("\r");
    else if (character >= KeyChar::Space && character < KeyChar::F1 && !(modifiers & CommandKey))
        text = QString::fromUcs4(&character, 1);
    // One press, then as many repeated presses as asked for, and a single release.
    std::vector<Step> steps{keyStep(QEvent::KeyPress, code, modifiers, text)};
    steps.insert(steps.end(), std::size_t(repeats), keyStep(QEvent::KeyPress, code, modifiers, text, true));
    steps.push_back(keyStep(QEvent::KeyRelease, code, modifiers, text));
    play(steps);
}

// Only puts the events into Qt's queue and returns, so the program finds them when it next looks.
// Posting is allowed from another thread, which AnyAnswer relies on. Modifiers that are held
// aren't added.
void keyAhead(char32_t character, std::uint32_t modifiers) {
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
        QCoreApplication::postEvent(workspaceArea().windowHandle(),
                                    new QKeyEvent(type, qtKeyOf(character), qtModifiers(modifiers)));
}

// Posted like the keys above, straight to the workspace's window even when a menu is open. The
// list of pressed buttons isn't touched.
void clickAhead(Point where) {
    const QPoint global = globalOf(where);
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
        QCoreApplication::postEvent(
            workspaceArea().windowHandle(),
            new QMouseEvent(type, workspaceArea().mapFromGlobal(global), global, Qt::LeftButton,
                            type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton,
                            Qt::NoModifier));
}

bool mergesMoves() { return QCoreApplication::testAttribute(Qt::AA_CompressHighFrequencyEvents); }

void type(const std::wstring& text) {
    // Each character is a script of its own, with time to settle after it. "aB" is a plain key and
    // then one with Shift.
    for (const wchar_t character : text)
        key(char32_t(character), std::iswupper(wint_t(character)) ? ShiftKey : 0);
}

void holdModifiers(std::uint32_t modifiers) {
    constexpr std::pair<std::uint32_t, int> keys[] = {{CommandKey, Qt::Key_Control},
                                                      {ShiftKey, Qt::Key_Shift},
                                                      {OptionKey, Qt::Key_Alt},
                                                      {RightOptionKey, Qt::Key_AltGr},
                                                      {ControlKey, Qt::Key_Meta}};
    // Cleared while the steps play, because keyStep would add the held keys to the modifiers given
    // here.
    const std::uint32_t before = std::exchange(held, 0);
    std::uint32_t now = before;
    std::vector<Step> steps;
    for (const auto& [modifier, code] : keys) {
        if ((before & modifier) == (modifiers & modifier)) continue;
        const bool down = modifiers & modifier;
        // An event carries the modifiers from before its own change. From Command to Shift,
        // Command is let go with Command still set, and then Shift is pressed with none. Keys that
        // stay as they are send nothing.
        steps.push_back(keyStep(down ? QEvent::KeyPress : QEvent::KeyRelease, code, now, {}));
        now ^= modifier;
    }
    play(std::move(steps));
    held = modifiers;
}

bool isAsking() { return questions() > 0; }

// Waits until there are more questions than now: called with one dialog open, it answers when the
// second comes. The timer also fires in the loop of the question itself, which is how the answer
// gets in.
void whenAsked(std::function<void()> answer) {
    auto* timer = new QTimer(qApp);
    QObject::connect(timer, &QTimer::timeout, timer,
                     [timer, answer = std::move(answer), before = questions()] {
                         if (questions() <= before) return;
                         // Stopped before the answer, whose own event loops would otherwise fire
                         // it again. It is deleted later because the function that is running
                         // belongs to it.
                         timer->stop();
                         timer->deleteLater();
                         answer();
                     });
    timer->start(0);
}

bool answer(int button) {
    for (Window window = Window::first(); window; window = window.next()) {
        // Answer buttons are known by their signature and number, whatever their title. Hidden
        // windows are passed over.
        const View view = window.findControl({AnswerSignature, button});
        if (!view || !window.isVisible()) continue;
        click(view);
        return true;
    }
    return false;
}

bool answer(const std::vector<std::filesystem::path>& files) {
    for (const WindowBody* window : WindowBody::all()) {
        auto* dialog = window->root().widget()->findChild<QFileDialog*>();
        auto* panel = dynamic_cast<FilePanel*>(dialog);
        if (!panel || !window->isVisible() || files.empty()) continue;
        // Only the folder of the first file is set, so all the files have to lie in it.
        panel->setDirectory(QString::fromStdString(files.front().parent_path().string()));
        std::wstring names = files.front().filename().wstring();
        if (files.size() > 1) {
            names.clear();
            // Several names are put in quotes with a space between, as in "a.txt" "b.txt"; a
            // single one goes in as it is.
            for (const auto& file : files) names += L'"' + file.filename().wstring() + L"\" ";
        }
        panel->setName(names);
        return answer(1);
    }
    return false;
}

std::vector<Code> menuBarCommands() {
    std::vector<Code> commands;
    // An item with a submenu gives the commands inside it, not its own. Items whose command is 0
    // are left out.
    const std::function<void(Menu)> collect = [&](Menu menu) {
        for (int i = 1; i <= menu.itemCount(); ++i) {
            const MenuItem item = menu.item(i);
            if (item.submenu())
                collect(item.submenu());
            else if (item.command())
                commands.push_back(item.command());
        }
    };
    collect(Menu::bar());
    return commands;
}

bool chooseFromMenuBar(Code command) {
    MenuBody* bar = menuBarBody();
    std::vector<std::pair<MenuBody*, int>> path;
    // A command needs at least a menu of the bar and an item in it, so one right on the bar isn't
    // chosen.
    if (!bar || !findPath(*bar, command, path) || path.size() < 2) return false;
    const Menu first = Menu(path[0].first->entry(path[0].second)->submenu);
    // Listed before the first one opens, so that whenAsked and AnyAnswer don't take these menus
    // for questions.
    for (std::size_t i = 1; i < path.size(); i++) menusOnTheWay.push_back(&path[i].first->widget());
    for (QAction* action : menuBar().actions())
        if (action->menu() == &find<MenuBody>(first)->widget())
            clickAction(menuBar(), menuBar().actionGeometry(action));
    bool chosen = true;
    // One click for each menu on the way: it opens the next one, or at the end chooses the
    // command.
    for (std::size_t i = 1; chosen && i < path.size(); i++) {
        MenuBody& menu = *path[i].first;
        std::vector<std::pair<MenuBody*, int>> rest;  // opening it may have filled it
        // The path is searched anew from this menu, and only its first place is used, since the
        // items may have moved.
        chosen = findPath(menu, command, rest) && clickItem(menu.widget(), rest[0].second);
    }
    // After a failure the menus already open are closed, or they would wait for an answer.
    if (!chosen)
        while (QWidget* open = QApplication::activePopupWidget()) open->close();
    // Has to be emptied, or the same menus would later be overlooked when they do ask.
    menusOnTheWay.clear();
    return chosen;
}

bool chooseFromOpenMenu(const std::wstring& text) {
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    if (!menu) return false;
    const QList<QAction*> actions = menu->actions();
    for (int i = 0; i < actions.size(); i++) {
        // The shortcut after the tab is cut off.
        QString label = actions[i]->text().section(QLatin1Char('\t'), 0, 0);
        // Doubled ampersands are set aside while the single ones, which mark the access key, are
        // removed: "&Cut && Paste" is compared as "Cut & Paste".
        label.replace(QLatin1String("&&"), QString(QChar(1))).remove('&').replace(QChar(1), '&');
        // The first item with this label decides; when it is disabled, no other is tried.
        if (label.toStdWString() == text) return clickItem(*menu, i + 1);
    }
    return false;
}

// Counts from 0 and only items that can be chosen: with places 1 and 4, item 1 clicks the fourth.
// The range is checked first, and places exist only when a QMenu is open, so the cast finds one.
bool chooseFromOpenMenu(int item) {
    const std::vector<int> places = openItems();
    return item >= 0 && item < int(places.size()) &&
           clickItem(*qobject_cast<QMenu*>(QApplication::activePopupWidget()), places[std::size_t(item)]);
}

int openMenuItems() { return int(openItems().size()); }

void dropFiles(Point where, const std::vector<std::filesystem::path>& files) {
    play({[=] {
        QMimeData data;
        QList<QUrl> urls;
        for (const auto& file : files) urls << QUrl::fromLocalFile(QString::fromStdString(file.string()));
        data.setUrls(urls);
        const QPoint global = globalOf(where);
        setTestMouse(global);
        // From the innermost widget at the point outwards, the first that accepts drops is the
        // target. Without one nothing is sent.
        QWidget* target = workspaceArea().childAt(workspaceArea().mapFromGlobal(global));
        while (target && !target->acceptDrops()) target = target->parentWidget();
        if (!target) return;
        // As from another program: by way of the target's edge.
        const QPoint edge, here = target->mapFromGlobal(global);
        QDragEnterEvent enter(edge, Qt::CopyAction, &data, Qt::LeftButton, qtModifiers(held));
        QCoreApplication::sendEvent(target, &enter);
        // A target that refuses the files on entering hears no more of them.
        if (!enter.isAccepted()) return;
        QDragMoveEvent move(here, Qt::CopyAction, &data, Qt::LeftButton, qtModifiers(held));
        QCoreApplication::sendEvent(target, &move);
        // The drop comes only where the last move was accepted; otherwise the files leave again,
        // so the target can clear what it has shown for them.
        if (move.isAccepted()) {
            QDropEvent drop(here, Qt::CopyAction, &data, Qt::LeftButton, qtModifiers(held));
            QCoreApplication::sendEvent(target, &drop);
        } else {
            QDragLeaveEvent leave;
            QCoreApplication::sendEvent(target, &leave);
        }
    }});
}

bool startAgain(const std::vector<std::filesystem::path>& files,
                const std::vector<std::filesystem::path>& print) {
    // Begun by the first call and kept for later ones, so that there is someone to hand the files
    // to.
    static SingleStart running;
    static const bool listens = running.begin({}) == SingleStart::Outcome::Runs;
    std::atomic<bool> done = false, taken = false;
    // The second start runs in a thread because this one has to go on handling events until it is
    // over.
    std::thread second([&] {
        taken = SingleStart().begin({files, print}) == SingleStart::Outcome::HandedOver;
        done = true;
    });
    while (!done) QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
    second.join();
    settle();
    // True only when this program runs as the first and the second start has handed over to it.
    return listens && taken;
}

void settle() {
    // What is done may cause more: a few rounds reach the end of every ordinary chain. Long work leaves as
    // many events waiting as came in its time, and what the user does next comes after them.
    for (int i = 0; i < 12 || releasesEvents(); i++) {
        QCoreApplication::processEvents();
        // processEvents leaves objects waiting that were given to deleteLater, so they are deleted
        // here. Inside a modal loop that is put off, since code further out may still use them.
        if (!modalLoopCount()) QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

void pass(double seconds) {
    const double end = eventTime() + seconds;
    // With 0 seconds or fewer the loop is skipped, and the events are handled once at the end.
    while (eventTime() < end) {
        QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
        usleep(1000);  // others need the processor, too
    }
    QCoreApplication::processEvents();  // what was due while they had it
}

bool savePicture(const std::filesystem::path& file) {
    settle();
    // The widgets draw themselves into the picture, so it doesn't matter what covers them on the
    // screen.
    QPixmap picture = workspaceArea().grab();
    QPainter painter(&picture);
    // Open menus and dialogs are separate windows and not part of the workspace's own picture.
    // They are drawn over it at their places, and cut off where they reach beyond it.
    for (QWidget* widget : QApplication::topLevelWidgets())
        if (widget != &workspaceArea() && widget->isVisible())
            painter.drawPixmap(workspaceArea().mapFromGlobal(widget->pos()), widget->grab());
    painter.end();
    return picture.save(QString::fromStdString(file.string()), "PNG");
}

Image screen() {
    settle();
    const QWidget& workspace = workspaceArea();
    // Taken from the screen itself, unlike savePicture, which has the widgets draw anew.
    return fromQImage(workspace.screen()->grabWindow(workspace.winId()).toImage());
}

}  // namespace Platform::Testing
