#include "platform/application.h"

#include <QIcon>
#include <QMessageBox>
#include <QStyleHints>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <span>
#include <string_view>

#include "platform/eventkinds.h"
#include "platform/icon.h"
#include "platform/internal/application.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/input.h"
#include "platform/internal/look.h"
#include "platform/internal/painting.h"
#include "platform/internal/sessionend.h"
#include "platform/internal/singlestart.h"
#include "platform/internal/startid.h"
#include "platform/internal/workspace.h"
#include "platform/internal/x11.h"
#include "platform/locale.h"
#include "platform/program.h"
#include "zuvcore/widestring.h"

namespace Platform {
namespace Internal {

bool QtApplication::notify(QObject* receiver, QEvent* event) {
    // Qt fetches files from the web in a thread of its own, whose events come by here, too.
    if (!onMainThread()) return QApplication::notify(receiver, event);
    if (const auto repeat = asRepeat(*receiver, *event)) {
        const bool done = notify(receiver, repeat.get());
        event->setAccepted(repeat->isAccepted());
        return done;
    }
    bool done = false;
    try {
        if (holdsBack(receiver, event)) return true;
        QWidget* widget = receiver->isWidgetType() ? static_cast<QWidget*>(receiver) : nullptr;
        const Route route(widget ? ViewBody::around(widget) : nullptr);
        const Running running(route);
        done = (widget && takesInput(*widget, *event)) || QApplication::notify(receiver, event);
    } catch (...) {
        const bool isCommand = event->type() == QEvent::KeyPress ||
                               event->type() == QEvent::MouseButtonPress ||
                               event->type() == QEvent::MouseButtonRelease;
        isCommand ? tellException("an event") : reportException("an event");
    }
    return done;
}

bool QtApplication::event(QEvent* event) {
    if (event->type() == QEvent::TabletEnterProximity || event->type() == QEvent::TabletLeaveProximity)
        guarded("a pen", [&] { tellProximity(*static_cast<QTabletEvent*>(event)); });
    return QApplication::event(event);
}

}  // namespace Internal

namespace {

using Arguments = std::span<char* const>;

// Files, and those after "--print". Other options are Qt's, which has taken out what it knows; after "--"
// there are none. The names stay as they are, in whatever encoding.
Internal::FileRequest requested(Arguments arguments) {
    Internal::FileRequest files;
    bool print = false, options = true;
    for (const std::string_view argument : arguments) {
        const bool isOption = options && argument.starts_with('-');
        std::error_code error;
        if (!isOption)
            (print ? files.print : files.open).push_back(std::filesystem::absolute(argument, error));
        print = isOption && argument == "--print";
        options = options && argument != "--";
    }
    return files;
}

// Needs no display.
void answerHelp(Arguments arguments) {
    for (const std::string_view argument : arguments) {
        if (argument == "--") return;
        if (argument != "--help" && argument != "-h") continue;
        const std::string name = std::filesystem::path(arguments[0]).filename().string();
        std::cout << "Usage: " << name << " [FILE…]\n       " << name << " --print FILE\n";
        std::exit(0);
    }
}

// Without a display Qt would crash, with half a page of advice to its developers.
void sayNoDisplay(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    const bool aboutDisplay = QByteArrayView(context.category).startsWith("qt.qpa");
    if (type == QtFatalMsg) {
        std::cerr << Zuv::WideToUtf8(program().name)
                  << " finds no display to open its window on. Start it in a desktop session.\n";
        std::_Exit(1);
    }
    if (!aboutDisplay || type == QtDebugMsg)
        std::cerr << qFormatLogMessage(type, context, message).toStdString() << '\n';
}

// Where nobody looks, the other start could neither show the files nor say that it has them.
[[noreturn]] void refuseSecondScreen() {
    const std::wstring text = program().name + L" is already running on another screen. Quit it there first.";
    std::cerr << Zuv::WideToUtf8(text) << '\n';
    QMessageBox::information(nullptr, QString::fromStdWString(program().name), QString::fromStdWString(text));
    std::_Exit(1);
}

// In the sizes that window managers ask for. Qt alone reads drawings only where a package for it is
// installed.
QIcon programIcon() {
    QIcon icon;
    const Icon drawing = Icon::fromFile(resource(program().icon));
    for (const int side : {16, 32, 48, 64, 128})
        icon.addPixmap(QPixmap::fromImage(Internal::screenImage(drawing.image(side))));
    return icon;
}

// Qt reads these when its application object is made.
struct BeforeQt {
    BeforeQt(Arguments arguments, Starts starts) : handler(qInstallMessageHandler(sayNoDisplay)) {
        answerHelp(arguments);
        std::signal(SIGXFSZ, SIG_IGN);  // a file that may not grow is an error like a full disk
        if (starts == Starts::Unseen) qputenv("QT_QPA_PLATFORM", "offscreen");
        QGuiApplication::setHighDpiScaleFactorRoundingPolicy(
            Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
        // Themes of the desktop would bring their own fonts, menus and dialogs: neither the desktop's usual
        // one nor the one that the user names for Qt's programs.
        QGuiApplication::setDesktopSettingsAware(false);
        qunsetenv(themeName);
        QCoreApplication::setAttribute(Qt::AA_DontShowIconsInMenus, false);
        QCoreApplication::setAttribute(Qt::AA_DontUseNativeMenuBar);
        QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    }
    void done() const {
        qInstallMessageHandler(handler);
        if (!theme.isNull()) qputenv(themeName, theme);  // for the programs that this one starts
    }

    static constexpr const char* themeName = "QT_QPA_PLATFORMTHEME";
    const QtMessageHandler handler;
    const QByteArray theme = qgetenv(themeName);
    const std::string startId = Internal::ownStartId();
};

}  // namespace

struct Application::Parts {
    Parts(int& argc, char** argv, Starts starts)
        : beforeQt(Arguments(argv, std::size_t(argc)), starts), qt(argc, argv) {
        beforeQt.done();
    }

    BeforeQt beforeQt;
    Internal::QtApplication qt;
    Internal::SingleStart singleStart;
    Internal::SessionEnd sessionEnd;
    bool handedOver = false;
};

Application::Application(int& argc, char** argv, Starts starts)
    : parts(std::make_unique<Parts>(argc, argv, starts)) {
    setUpLocale();  // Qt has just taken the user's way to write numbers
    QCoreApplication::setApplicationName(QString::fromStdString(program().identifier));
    QGuiApplication::setApplicationDisplayName(QString::fromStdWString(program().name));
    QGuiApplication::setDesktopFileName(QString::fromStdString(program().identifier));
    QGuiApplication::setWindowIcon(programIcon());
    QGuiApplication::setQuitOnLastWindowClosed(false);
    QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, false);  // until a button is pressed
    Internal::applyLook(parts->qt);
    Internal::askForOneEndOfKeys();

    const Internal::FileRequest files = requested(Arguments(argv, std::size_t(argc)).subspan(1));
    if (starts == Starts::OncePerUser) {
        parts->sessionEnd.watch();  // first: whoever finds this start may end it
        using Outcome = Internal::SingleStart::Outcome;
        const Outcome outcome = parts->singleStart.begin(files, parts->beforeQt.startId);
        if (outcome == Outcome::Elsewhere) refuseSecondScreen();
        parts->handedOver = outcome == Outcome::HandedOver;
    }
    if (!parts->handedOver) Internal::requestFiles(files);
}

Application::~Application() { Internal::closeWorkspace(); }

bool Application::handedOver() const { return parts->handedOver; }

}  // namespace Platform
