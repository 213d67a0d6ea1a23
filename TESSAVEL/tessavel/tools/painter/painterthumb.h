#pragma once

#include "toolkit/rasteranglethumb.h"
#include "toolkit/thumbsettings.h"
#include "tvlmain/painter/painter.h"

// One of the painter's marks. Under the mouse it has handles: a round one that turns it and, on a line,
// square ones that set how wide it is at either end.
class PainterThumb final : public ThumbSettings, private RasterAngleThumb {
public:
    static constexpr const char* ClassId = "tessavel.painter.thumb";
    explicit PainterThumb(Platform::Object made) : ThumbSettings(made) { watchMouse(); }

private:
    enum Part : int { Nothing, Rotation, StartWidth, EndWidth };

    void draw(Platform::Context& context) override;
    int hitTest(Platform::Point where) override;
    bool track(int part, Platform::Point where) override;
    void mouseEntered() override { hover(true); }
    void mouseExited() override { hover(false); }
    void endTracking(Platform::Point where, bool) override { hover(view().bounds().contains(where)); }
    std::function<void()> keepSettings() override;

    void hover(bool on);
    void drawHandles(Platform::Context& context, int degrees);

    bool hovered = false;
    Painter::Preview layout;  // as it was drawn last
    Platform::Rect startHandles[2], endHandles[2];
};
