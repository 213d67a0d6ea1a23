#pragma once

#include <optional>

#include "tessavel/tools/axispicker.h"
#include "tessavel/tools/fade/fadehandle.h"
#include "tessavel/tools/panesections.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/fog/fogpick.h"

// How paint fades with its place.
class CSetFog final : public CToolStyle {
public:
    CSetFog();
    ~CSetFog() override;

    void apply();
    void reset(bool all);  // all: also what paint fades with
    void load();
    void save() const;

    void swapEnds();
    // Moves the middle of what goes where the strokes begin. The point is in millimetres.
    void followBrush(const Zuv::Point<3>& point, PixelPoint pixel);

    FogSettings fog;
};

class SetFog final : public CToolUI {
public:
    SetFog();
    ~SetFog() override;

    void apply() override;
    void reset(bool all) override { settings.reset(all); }
    void load() override;
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return CopyOf(settings.fog); }
    void showSettings() override;
    bool beginPick(Platform::Code command) override;
    bool canPick(Platform::Code command) const override;

    Platform::Window createWindows() override;

    static std::span<const ControlRow<SetFog>> controlRows();

    // What the user shows in the picture. The same again ends it, another takes its place.
    void togglePick(FogPart part);
    bool hasAxis() const;  // of its own, along which paint fades
    void toggleAxisPick() { axisPicker.toggle(); }
    void toggleHandles();  // the fade's outline, to be dragged
    void chooseColour();
    bool isPicking(FogPart part) const { return picker.isPicking() && picker.part == part; }
    bool isPickingAxis() const { return axisPicker.isPicking(); }
    bool showsHandles() const { return handles.isPicking(); }
    bool isPicking() const { return picker.isPicking() || isPickingAxis() || showsHandles(); }

    CSetFog settings;
    FogSettings& record() { return settings.fog; }

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void takeAxis(const std::optional<Zuv::Vector<3>>& axis);

    class Picker final : public PointPicker {
    public:
        explicit Picker(SetFog& itsPanel) : panel(itsPanel) {}
        void start(FogPart what);

        FogPart part = FogPart::None;

    private:
        void pressed(const PickPlace& place) override;
        void moved(const PickPlace& at) override;
        void ended(const PickPlace& at, Pick how) override;
        bool isUseful(const PickPlace& place) const;
        void explain() const;                                                  // what to click now
        void place(FogSettings& fog, const PickPlace& at, bool isDrag) const;  // as a click there would

        SetFog& panel;
        std::optional<FogPlace> from;  // where the mouse was pressed
    };

    // Goes on from drag to drag until the user ends it.
    class Handles final : public PointPicker {
    public:
        explicit Handles(SetFog& itsPanel) : panel(itsPanel) {}
        void start();

    private:
        void pressed(const PickPlace& place) override;
        void moved(const PickPlace& at) override;
        void ended(const PickPlace& at, Pick how) override;
        bool drag(const PickPlace& at);
        void explain(FogPart part) const;

        SetFog& panel;
        Zuv::Handle<FadeHandle> outline;
        std::optional<FogPart> grabbed;
    };

    Picker picker{*this};
    Handles handles{*this};
    AxisPicker axisPicker;
    BoundControls<SetFog> controls{*this, [](SetFog& panel) { return !panel.isPicking(); }};
    PaneSections<SetFog> sections;
    Platform::Window window;
};

inline SetFog* FogPanel() { return PanelAs<SetFog>(PanelIndex::Fog); }
