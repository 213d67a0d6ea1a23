/*
 * Turns the desktop's end of session and the signals SIGTERM and SIGHUP into the program's quit
 * command. The desktop's request sends it at once and then looks at isQuitting; a signal only
 * writes a byte to a pipe, whose notifier posts the command from the main loop.
 */
#include "platform/internal/sessionend.h"

#include <fcntl.h>
#include <unistd.h>

#include <QGuiApplication>
#include <QSessionManager>
#include <QSocketNotifier>
#include <cerrno>
#include <csignal>

#include "platform/internal/input.h"
#include "platform/internal/window.h"
#include "platform/runloop.h"

namespace Platform::Internal {
namespace {

int ends[2] = {-1, -1};  // of a pipe: almost nothing else may be done in a signal handler

void passOn(int) {
    // The signal may interrupt code between a failed call and its look at errno, which write could
    // change.
    const int before = errno;
    [[maybe_unused]] const auto written = write(ends[1], "q", 1);
    errno = before;
}

void askToQuit() {
    guarded("the end of the session", [] { sendCommand({.id = "quit"_code}); });
}

}  // namespace

SessionEnd::SessionEnd() = default;
SessionEnd::~SessionEnd() = default;

void SessionEnd::watch() {
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, qApp, [](QSessionManager& manager) {
        manager.setRestartHint(QSessionManager::RestartNever);
        const bool mayAsk = manager.allowsInteraction();
        askToQuit();
        // If the command has not led to quitting, the session's end is called off, where the
        // manager allows interaction.
        if (mayAsk && !isQuitting()) manager.cancel();
        if (mayAsk) manager.release();
    });

    // Without blocking, a full pipe can't hang the handler, and the read loop below ends once the
    // pipe is empty.
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0) return;
    signalled = std::make_unique<QSocketNotifier>(ends[0], QSocketNotifier::Read);
    QObject::connect(signalled.get(), &QSocketNotifier::activated, signalled.get(), [] {
        char byte;
        while (read(ends[0], &byte, 1) > 0) {
        }
        // Once the present work is done, and what was asked for before.
        post(Event(Events::CommandProcess)
                 .set(Params::Command, {.id = "quit"_code})
                 .set(Params::PostTarget, EventTarget::userFocus()),
             Priority::Low);
    });
    struct sigaction action = {};
    action.sa_handler = passOn;
    action.sa_flags = SA_RESTART;
    for (const int signal : {SIGTERM, SIGHUP}) sigaction(signal, &action, nullptr);
}

}  // namespace Platform::Internal
