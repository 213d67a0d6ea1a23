#pragma once

#include <string>
#include <vector>

#include "platform/runloop.h"
#include "platform/toolbar.h"
#include "toolkit/zuvhiobject.h"

// Makes the items of a window's toolbar and keeps them grey or not. A moment after the program's state has
// changed, the window is asked for the status of each item's command (CommandStatus in eventhandler.h).
class TessavelToolbar : public ZuvHIObject {
public:
    ~TessavelToolbar() override;

    // What the user chooses of it is kept in the preferences.
    Platform::Status attachTo(Platform::Window window);
    Platform::Toolbar toolbar() const { return ownToolbar; }

protected:
    TessavelToolbar(Platform::Object made, const std::string& identifier);

    // As the user finds it, and all that it can hold.
    virtual void getDefaultIdentifiers(std::vector<std::string>& identifiers) const = 0;
    virtual void getAllowedIdentifiers(std::vector<std::string>& identifiers) const = 0;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void refreshStatus() const;

    const Platform::Toolbar ownToolbar;
    Platform::Window window;
    Platform::Timer timer;
};

// That of the style browser.
class TessavelBrowserToolbar final : public TessavelToolbar {
public:
    explicit TessavelBrowserToolbar(Platform::Object made);

    // For a window, which disposes of the object after itself. Null when it can't be made.
    static TessavelBrowserToolbar* create(Platform::Window window);

private:
    void getDefaultIdentifiers(std::vector<std::string>& identifiers) const override;
    void getAllowedIdentifiers(std::vector<std::string>& identifiers) const override;
};
