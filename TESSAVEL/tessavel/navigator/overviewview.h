#pragma once

#include <memory>

#include "platform/runloop.h"
#include "tessavel/navigator/overview.h"
#include "toolkit/thumbsettings.h"

// Shows the front document small, with a frame around what its view shows. Dragging moves the view there; the
// right button draws a rectangle to zoom to, and the wheel zooms.
class OverviewView final : public ThumbSettings {
public:
    static constexpr const char* ClassId = "tessavel.navigator.overview";
    explicit OverviewView(Platform::Object made);

    void changed();   // the document, or what its view shows: drawn anew once the hand rests
    int channel = 0;  // a Channel; 0: the one that the view shows

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void draw(Platform::Context& context) override;
    int hitTest(Platform::Point where) override;
    void beginTracking(Platform::Point where) override;
    bool track(int part, Platform::Point where) override;
    void endTracking(Platform::Point where, bool cancelled) override;
    std::function<void()> keepSettings() override;

    void waitForRest();
    void drawSome();
    VumoView* shownView() const;  // the front one, if the overview is of its document
    Platform::Rect place() const;
    Zuv::Point<2> pixelAt(Platform::Point where) const;

    std::unique_ptr<Overview> shown, coming;
    bool isStale = true, waits = false;
    int drawnWidth = 0, drawnHeight = 0;  // of the view, when the last overview was begun
    Platform::Timer timer{[this] { drawSome(); }};

    bool isDragging = false, drawsRectangle = false;
    Platform::Point corner, opposite;
    Zuv::Vector<2> grabbed;    // from where the view's middle shows to the mouse
    Platform::Point turnedAt;  // by the wheel's last notch,
    Zuv::Point<2> turnedTo;    // which brought this pixel to the view's middle
};
