#pragma once

#include <functional>

#include "platform/geometry.h"
#include "toolkit/anycontrol.h"
#include "toolkit/zuvhiobject.h"
#include "zuvcore/angle.h"

namespace Platform {
class Context;
}

// The base of the small previews in tool panels (a grain, a brush's mark, a texture), in which the user drags
// what they show: a point, an angle, a shape. The subclass reads and writes the settings themselves; the
// panel hears of it through its ThumbControl.
//
//     class GrainThumb final : public ThumbSettings {
//     public:
//         static constexpr const char* ClassId = "tessavel.grain.thumb";  // in the interface file
//         explicit GrainThumb(Platform::Object made) : ThumbSettings(made) {}
//     …
//     ZuvHIObject::registerSubclass<GrainThumb>(GrainThumb::ClassId);  // before the window is made
//
// When the user cancels a drag, what it changed is put back: override the pairs that belong to your drags, or
// keepSettings for a whole record.
class ThumbSettings : public ZuvHIObject {
public:
    explicit ThumbSettings(Platform::Object made);

    virtual Zuv::Point<2> hookPoint() const { return {}; }
    virtual void setHookPoint(const Zuv::Point<2>&) {}
    virtual Zuv::Angle angle() const { return {}; }
    virtual void setAngle(Zuv::Angle) {}
    virtual double aspect() const { return 1; }
    virtual void setAspect(double) {}
    // What puts the settings back as they are now.
    virtual std::function<void()> keepSettings();

protected:
    virtual void draw(Platform::Context& context) = 0;
    // The settings may have changed: marks the view when it shows something else now.
    virtual void update() { view().invalidate(); }

    // What can be dragged there; 0: nothing. Points are the view's, and may lie outside it during a drag.
    virtual int hitTest(Platform::Point) { return 0; }
    // A step of a drag, the press too. True when it has changed a setting.
    virtual bool track(int /*part*/, Platform::Point) { return false; }
    virtual void beginTracking(Platform::Point) {}
    virtual void endTracking(Platform::Point, bool /*cancelled*/) {}
    // Of the drag: 1, or 2 also for a click with Control. The middle one, 3, only where the subclass has
    // added Events::ControlClick.
    int mouseButton() const { return button; }

    // Only after watchMouse, and while the view shows.
    virtual void mouseEntered() {}
    virtual void mouseExited() {}
    void watchMouse() { view().addTrackingArea(); }

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

private:
    void drag(int part, Platform::Point where);
    void tellPanel(bool dragging);

    int button = 1;
};

// A thumbnail, as its panel talks to it. It tells of a change at each step of a drag, and once at its end:
// only then does the panel apply the settings. In a table of controls it is a row of its own, Row::preview.
class ThumbControl final : public AnyControl {
public:
    void update();  // after the settings have changed elsewhere
    bool isDragging() const { return dragging; }

private:
    friend class ThumbSettings;
    bool dragging = false;
};
