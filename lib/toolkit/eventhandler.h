#pragma once

#include <initializer_list>
#include <iosfwd>
#include <span>
#include <string>

#include "platform/event.h"
#include "platform/eventkinds.h"
#include "platform/toolbar.h"

// The base of everything in the program that hears events: windows, dialogs, views, tool panels, controls and
// the application. One virtual function gets them all.
class EventHandler {
public:
    EventHandler() = default;
    EventHandler(const EventHandler&) = delete;
    EventHandler& operator=(const EventHandler&) = delete;
    virtual ~EventHandler();

    using Kinds = std::span<const Platform::EventKind>;

    // False when the target is gone. The first handler of an object is the one that removeHandler takes away:
    // a window does so before it disposes of its window, so that nothing reaches a half-destroyed object.
    bool installHandler(Platform::EventTarget target, Kinds kinds);
    bool installHandler(Platform::EventTarget target, std::initializer_list<Platform::EventKind> kinds) {
        return installHandler(target, Kinds(kinds.begin(), kinds.size()));
    }
    // For an object that listens in a second place too. It stays as long as the object.
    bool installSecondHandler(Platform::EventTarget target, Kinds kinds);
    bool installSecondHandler(Platform::EventTarget target,
                              std::initializer_list<Platform::EventKind> kinds) {
        return installSecondHandler(target, Kinds(kinds.begin(), kinds.size()));
    }
    void removeHandler();

    // To and from what is installed.
    bool addEventTypes(Kinds kinds);
    bool removeEventTypes(Kinds kinds);

protected:
    // NoError when the event ends here, EventNotHandled to pass it on. call runs the rest of its way first.
    virtual Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) = 0;

private:
    bool install(Platform::Handler& handler, Platform::EventTarget target, Kinds kinds);

    Platform::Handler first, second;
};

// ---- Events of the program's own class (Platform::program().eventClass), which both programs' windows send

enum class ProgramEvent : std::uint32_t {
    ControlUpdated = 4,  // ProgramParams::Control, Clicks and Part: see AnyControl::notifyChanged
    UpdateDisplay = 5,
    ViewChanged = 6,
    UpdateControl = 7,
    UpdateToolbar = 8,  // to every window, when menus and toolbars may look different now
    MenuOpening = 11,
    ListUpdate = 12,
    StatusSettingsChanged = 15,  // what the status bars of documents show
};
Platform::EventKind KindOf(ProgramEvent event);

// Sends it to every window, from front to back.
void BroadcastUpdateEvent();

// ---- Commands

// What a handler of Events::CommandUpdateStatus asks first:
//
//     CommandStatus status(event);
//     if (status.isDisabled) return NoError;
//     if (status.id() == "save"_code) return status.enable(canSave());
//     return EventNotHandled;
//
// Single keys are menu shortcuts too: while somebody types in a text field, or a sheet has the keys, their
// item is disabled here.
class CommandStatus {
public:
    explicit CommandStatus(const Platform::Event& event);

    Platform::Code id() const { return command.id; }  // 0 when the event has no command
    Platform::Status enable(bool on = true) const;    // the menu's item and the toolbar's. NoError

    bool isDisabled = false;
    Platform::Command command;
    Platform::ToolbarItem toolbarItem;
};

// A window whose single-key shortcuts work although something in it has the focus has this property, of any
// value.
inline constexpr Platform::Code KeepsPlainKeys = Platform::operator""_code("pkey", 4);

// ---- For the eye of somebody who looks for a fault

std::wstring FourCharCodeText(Platform::Code code);  // 'save', or a number when it has no signs
std::wstring CommandIdText(const Platform::Event& event);
std::wostream& WriteEventName(std::wostream& out, const Platform::Event& event);
