#include "platform/application.h"

#include <QDir>
#include <QStyleHints>

#include "platform/eventkinds.h"
#include "platform/internal/application.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/input.h"
#include "platform/internal/look.h"
#include "platform/internal/sessionend.h"
#include "platform/internal/singlestart.h"
#include "platform/internal/workspace.h"
#include "platform/locale.h"
#include "platform/program.h"

namespace Platform {
namespace Internal {

bool QtApplication::notify(QObject* receiver, QEvent* event) {
    bool done = false;
    try {
        if (holdsBack(receiver, event)) return true;
        QWidget* widget = receiver->isWidgetType() ? static_cast<QWidget*>(receiver) : nullptr;
        const Route route(widget ? ViewBody::around(widget) : nullptr);
        const Running running(route);
        done = (widget && takesInput(*widget, *event)) || QApplication::notify(receiver, event);
    } catch (...) {
        reportException("an event");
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

// Qt reads these when its application object is made.
struct BeforeQt {
    BeforeQt() {
        QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::Round);
        QCoreApplication::setAttribute(Qt::AA_DontShowIconsInMenus, false);
        QCoreApplication::setAttribute(Qt::AA_DontUseNativeMenuBar);
        QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    }
};

// Files, and those after "--print". Other options are Qt's, which has taken out what it knows.
Internal::FileRequest requested(const QStringList& arguments) {
    Internal::FileRequest files;
    bool print = false;
    for (const QString& argument : arguments) {
        if (!argument.startsWith(QLatin1Char('-')))
            (print ? files.print : files.open)
                .emplace_back(QDir::current().absoluteFilePath(argument).toStdString());
        print = argument == QLatin1String("--print");
    }
    return files;
}

}  // namespace

struct Application::Parts {
    Parts(int& argc, char** argv) : qt(argc, argv) {}

    BeforeQt beforeQt;
    Internal::QtApplication qt;
    Internal::SingleStart singleStart;
    Internal::SessionEnd sessionEnd;
    Internal::FileRequest files;
    bool handedOver = false;
};

Application::Application(int& argc, char** argv, Starts starts) : parts(std::make_unique<Parts>(argc, argv)) {
    setUpLocale();  // Qt has just taken the user's way to write numbers
    QCoreApplication::setApplicationName(QString::fromStdString(program().identifier));
    QGuiApplication::setApplicationDisplayName(QString::fromStdWString(program().name));
    QGuiApplication::setDesktopFileName(QString::fromStdString(program().identifier));
    QGuiApplication::setQuitOnLastWindowClosed(false);
    Internal::applyLook(parts->qt);

    parts->files = requested(QCoreApplication::arguments().mid(1));
    if (starts == Starts::OncePerUser) {
        parts->handedOver = !parts->singleStart.begin(parts->files);
        parts->sessionEnd.watch();
    }
    if (!parts->handedOver) Internal::requestFiles(parts->files);
}

Application::~Application() { Internal::closeWorkspace(); }

bool Application::handedOver() const { return parts->handedOver; }
const std::vector<std::filesystem::path>& Application::files() const { return parts->files.open; }

}  // namespace Platform
