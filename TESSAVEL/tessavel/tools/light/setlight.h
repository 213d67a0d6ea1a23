#pragma once

#include <optional>

#include "tessavel/documentwindow/pointpick.h"
#include "tessavel/tools/panesections.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/light/lastlight.h"
#include "tvlmain/light/lightplacing.h"
#include "tvlmain/light/tweaklight.h"

class PaintingState;

// The lamp that the light tool sets.
class CSetLight final : public CToolStyle {
public:
    CSetLight() : CToolStyle(L"Light") {}
    ~CSetLight() override { save(); }

    void apply() const;
    void reset(bool all);  // all: also which kind of light it is
    void load();
    void save() const;

    void changed() const;                        // by the user: the last light was another one
    void follow(const LightParameters& placed);  // to where it was put in the picture

    LightParameters light;
};

class SetLight final : public CToolUI, public LastLightWatcher {
public:
    SetLight() : CToolUI(L"Light", PanelKind::Tool) { LastLightWatcher::install(); }
    ~SetLight() override;

    void apply() override;
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return CopyOf(settings.light); }
    void showSettings() override;
    bool beginPick(Platform::Code command) override;
    bool canPick(Platform::Code command) const override;
    void lastLightChanged() override { updateControls(); }

    LightParameters& record() { return settings.light; }
    void recordChanged() {
        settings.changed();
        updateControls();  // other kinds of light have other settings
    }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }

    static std::span<const ControlRow<SetLight>> toolbarRows();
    static std::span<const ControlRow<SetLight>> advancedRows();

    // What the user shows in the picture (lightpicks.cpp). The same again ends it, another takes its place.
    void togglePick(LightPart part);
    void toggleTweak();  // by the handles of the light that was set last
    bool canTweak() const;
    // For what repeats or records the last stroke: if its light was moved since, it stays there.
    void keepMoved(PaintingState& state, const std::function<void()>& work);
    void noteMoved(PaintingState& state) const;  // that the last stroke's light hangs as the settings tell
    bool isPicking(LightPart part) const { return picker.isPicking() && picker.part == part; }
    bool isTweaking() const { return handles.isPicking(); }
    bool isIdle() const { return !picker.isPicking() && !isTweaking(); }

    CSetLight settings;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void relight(const LightParameters& tweaked);

    class Picker final : public PointPicker {
    public:
        explicit Picker(SetLight& itsPanel) : panel(itsPanel) {}
        void start(LightPart what);

        LightPart part = LightPart::Centre;

    private:
        void pressed(const PickPlace& place) override;
        void moved(const PickPlace& at) override;
        void ended(const PickPlace& at, Pick how) override;
        LightParameters lightAt(const PickPlace& at, bool isDrag) const;

        SetLight& panel;
        std::optional<LitPlace> from;  // where the mouse was pressed
    };

    // Goes on from drag to drag until the user ends it.
    class Handles final : public PointPicker {
    public:
        explicit Handles(SetLight& itsPanel) : panel(itsPanel) {}
        void start();

    private:
        void pressed(const PickPlace& place) override;
        void moved(const PickPlace& at) override;
        void ended(const PickPlace& at, Pick how) override;

        SetLight& panel;
        Zuv::Handle<TweakLightPC> outline;
        bool isPressed = false, hasChanged = false;
    };

    Picker picker{*this};
    Handles handles{*this};
    BoundControls<SetLight> controls{*this, [](SetLight& panel) { return panel.isIdle(); }};
    PaneSections<SetLight> sections;
    Platform::Window toolbar, advanced;
};

inline SetLight* LightPanel() { return PanelAs<SetLight>(PanelIndex::Light); }
