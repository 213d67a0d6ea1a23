#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "platform/control.h"
#include "platform/menu.h"
#include "toolkit/eventhandler.h"

class CSliderButton;

// A control of an interface file, as its window talks to it. Each has a number there, by which attach finds
// it. When the user has changed it, the window hears ProgramEvent::ControlUpdated and reads the new value
// from the wrapper.
//
// Wrappers are members of the object that owns the window, and live as long as it.
class AnyControl : public EventHandler {
public:
    ~AnyControl() override;

    // An error leaves the wrapper without a control: it then does nothing.
    virtual Platform::Status attach(Platform::Window window, int controlId);
    void setControl(Platform::View view);
    Platform::Control control() const { return wrapped; }
    explicit operator bool() const { return wrapped.exists(); }

    virtual void setEnabled(bool enabled);
    virtual void setVisible(bool visible);
    void setSmallSize();  // for palettes
    bool isEnabled() const { return wrapped.isEnabled() && wrapped.isActive(); }

    bool isOn() const { return wrapped.value() != 0; }
    int getValue() const { return wrapped.value(); }

    // The slider that pops up beside the field, if it has one: arrow keys step it.
    virtual CSliderButton* slider() { return nullptr; }

    // Tells the window, after the wrapper holds the new value. A double click is told as such.
    void notifyChanged(int clicks = 1, int part = 0);
    // Calls the function instead, with how often a button was clicked.
    void whenChanged(std::function<void(int clicks)> action) { changed = std::move(action); }

    // When the user changes this control, another one that has the focus first reports what was typed there.
    void endTypingElsewhere();

protected:
    // How often a button was pressed: by a click of the left mouse button, the second of a double click, or
    // the space key. 0 for all other events.
    static int pressesOf(const Platform::Event& event);

    // A click somewhere else ends what is being typed, so that a field reports its change before the clicked
    // control.
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

private:
    void letGo();

    Platform::Control wrapped;
    std::function<void(int clicks)> changed;
};

// The wrapper of a control, or null.
AnyControl* GetControlObject(Platform::View control);

namespace ProgramParams {
using namespace Platform;  // for the codes below
inline constexpr Platform::Param<AnyControl*> Control{"Ctrl"_code};
inline constexpr Platform::Param<std::uint32_t> Clicks{"ccnt"_code};  // only with a double click: 2
inline constexpr Platform::Param<int> Part{"cprt"_code};
}  // namespace ProgramParams

// Tags of the properties that controls have for the toolkit, under the program's signature.
namespace ControlProperty {
using namespace Platform;
inline constexpr Code Wrapper = "obj "_code;       // AnyControl*
inline constexpr Code ChangeWindow = "wSli"_code;  // Window: hears of changes in place of the control's own
inline constexpr Code Size = "size"_code;          // data of the program's own views, an int: 1 is small
}  // namespace ControlProperty

// The contents of a pane that several windows share: drawn once in the interface file, put where each needs
// them.
class UserPaneControlSet {
public:
    // Takes what the pane holds out of it, and the pane away.
    void extract(Platform::Window window, int paneId);
    // The same, and moves it so that the pane's corner comes to that of the place.
    void extractAt(Platform::Window window, int paneId, int placeId);

    void setVisible(bool visible);
    void setEnabled(bool enabled);

private:
    void extractTo(const Platform::Rect& place, Platform::View pane, Platform::View before);

    std::vector<Platform::View> views;
};

// Moves what a window holds into a view at the parent's corner, and ends the window. Interface files draw
// panes as windows of their own.
Platform::View EmbedWindowContent(Platform::Window source, Platform::View parent);

// Puts each control directly in front of the one before it.
void SetControlsZOrder(std::initializer_list<Platform::View> controls);

void EnableView(Platform::View view, bool enabled);  // active and enabled, or neither
