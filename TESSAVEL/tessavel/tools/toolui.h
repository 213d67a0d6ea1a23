#pragma once

#include <optional>
#include <vector>

#include "platform/code.h"
#include "platform/view.h"
#include "platform/window.h"
#include "tessavel/tools/dynamics/strokedynamics.h"
#include "tessavel/tools/toolstyle.h"
#include "toolkit/draggablewindow.h"
#include "tvlmain/tools.h"
#include "zuvcore/handle.h"

class RasterTexture;

// What a panel sets up. The numbers are those of the fields in which styles keep it, but that of fog, which
// is the eighth.
enum class PanelKind : int { Tool = 1, Matte = 2, Effect = 3, Texture = 5, Grain = 6, Fog = 7 };

// The base of each tool's panel (SetFill, SetBrush, …). The panel has the tool's settings object as a member
// and passes apply, reset, load and save on to it; its controls are the rows of a table
// (toolkit/controltable.h), whose changes call the settings' setters. A tool defines what it has; apply alone
// is a must.
//
// Most panels have no window of their own: those that createWindows makes are containers, whose contents move
// into the settings windows (settingswindows.h) and the toolbar container. Panels are made by the registry
// (toolpanels.h) long before their windows, and live to the end of the program.
class CToolUI : public DraggableWindow, public CToolStyle {
public:
    CToolUI(const std::wstring& toolName, PanelKind itsKind) : CToolStyle(toolName), kind(itsKind) {}
    ~CToolUI() override;

    const PanelKind kind;

    // ---- The settings

    virtual void apply() = 0;            // has the engine work with them, and shows them
    virtual void reset(bool /*all*/) {}  // all: also what selects the tool's type or mode
    virtual void load() {}               // from the global settings store; apply comes after it
    virtual void save() {}               // into it
    void updateControls();               // shows them; while the toolbox is quiet, at the end of that
    void catchUp() {                     // has it been quiet?
        if (isOutdated) updateControls();
    }
    // Of all settings, for tools that use others (ToolsKept): CopyOf(the records). Nothing without any.
    virtual std::function<void()> copySettings() { return {}; }
    virtual Zuv::Handle<RasterTexture> image();  // that they have loaded, or null
    // Those that were written since they were loaded, also if they aren't in use now. Whether there is
    // something to apply.
    virtual bool readFilesAgain() { return false; }

    // The tool that an effect is painted with: brush, fill, pen or stamp.
    virtual void setMode(ToolMode) {}
    virtual ToolMode getMode() { return ToolMode::Brush; }

    // What the dynamics window sets. A tool whose marks can differ answers with its record.
    virtual std::optional<StrokeDynamics> dynamics() { return {}; }
    virtual void resetDynamics() {}  // ResetDynamics(its record)

    // ---- What the user does in the document

    virtual void modifiersChanged() {}
    virtual void sizeUp() {}  // these four by keys
    virtual void sizeDown() {}
    virtual void rotateUp() {}
    virtual void rotateDown() {}
    // A command by which a button or a key asks for a point of the document ("BrCo"): begins the pick when
    // the settings have use for it. False for a command that isn't this tool's.
    virtual bool beginPick(Platform::Code /*command*/) { return false; }
    virtual bool canPick(Platform::Code /*command*/) const { return false; }  // has it use for that point?

    // ---- Windows

    // Has createWindows make them when they are first asked for. Returns the one for the settings window.
    Platform::Window settingsWindow();
    // Makes them and binds their controls. Returns the one for the settings window, or none.
    virtual Platform::Window createWindows() { return {}; }
    virtual Platform::Window toolbarWindow() { return {}; }  // for the toolbar container
    // What stands there, and in the settings window, while the tool paints an effect.
    virtual Platform::Window effectToolbarWindow() { return {}; }
    virtual Platform::Window effectAdvancedWindow() { return {}; }

    // The view that now holds the contents of the settings window, and that of the toolbar: the panel hears
    // the commands of their buttons, files that are dropped there, and ProgramEvent::ViewChanged.
    virtual void attachAdvancedPane(Platform::View pane);
    virtual void attachToolbar(Platform::View toolbar);
    // The same for those that show while the tool paints an effect.
    void attachEffectPane(Platform::View pane);

protected:
    virtual void showSettings() {}  // by the controls; without windows it does nothing
    // Makes what shows in the settings window so high, and that window with it.
    void setPaneHeight(double height);
    // For dialogs to hang on: the settings window, or the toolbar while that is closed.
    Platform::Window paneWindow() const { return (pane.isVisible() || !toolbar ? pane : toolbar).window(); }

    Platform::Status handleEvent(Platform::HandlerCall&, const Platform::Event&) override {
        return Platform::EventNotHandled;
    }

private:
    bool hasWindows = false, isOutdated = false;
    Platform::Window ownSettingsWindow;
    Platform::View pane, toolbar;
    std::vector<Platform::Handler> effectHandlers;
};
