#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/runloop.h"
#include "platform/toolbar.h"
#include "toolkit/zuvhiobject.h"

// A button of a toolbar. Its icon has the same number as its text: "label", or "label|explained at length".
struct ToolbarRow {
    std::string_view identifier;
    Platform::Code command;
    int number;
    Platform::Code stockIcon = 0;  // in place of an icon of the program's own
};

// Makes the items of a window's toolbar and keeps them grey or not. A moment after the program's state has
// changed, the window is asked for the status of each item's command (CommandStatus in eventhandler.h).
//
//     class TripToolbar final : public CommandToolbar {
//     public:
//         static constexpr const char* ClassId = "trips.toolbar";
//         explicit TripToolbar(Platform::Object made) : CommandToolbar(made, ClassId, rows) {}
//     …
//     CommandToolbar::create<TripToolbar>(window);
class CommandToolbar : public ZuvHIObject {
public:
    ~CommandToolbar() override;

    // For a window, which disposes of the object after itself. Null when it can't be made.
    template <class Subclass>
    static Subclass* create(Platform::Window window) {
        registerSubclass<Subclass>(Subclass::ClassId, {});
        Platform::Object made;
        if (Platform::createObject(Subclass::ClassId, made)) return nullptr;
        auto* toolbar = of<Subclass>(made, Subclass::ClassId);
        if (!toolbar->attachTo(window)) return toolbar;
        made.dispose();
        return nullptr;
    }

    Platform::Toolbar toolbar() const { return ownToolbar; }

protected:
    CommandToolbar(Platform::Object made, const std::string& identifier, std::span<const ToolbarRow> itsRows);

    // As the user finds it. It can hold all rows.
    virtual void getDefaultIdentifiers(std::vector<std::string>& identifiers) const = 0;

    const std::span<const ToolbarRow> rows;

private:
    // What the user chooses of it is kept in the preferences.
    Platform::Status attachTo(Platform::Window window);
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    const ToolbarRow* find(const std::string& identifier) const;
    Platform::ToolbarItem createItem(const std::string& identifier) const;
    void refreshStatus() const;

    const Platform::Toolbar ownToolbar;
    Platform::Window window;
    Platform::Timer timer;
};
