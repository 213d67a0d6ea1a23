#pragma once

#include "toolkit/rasteranglethumb.h"
#include "toolkit/thumbsettings.h"
#include "tvlmain/brush/brushpicture.h"

// The mark that the brush makes. Under the mouse it has handles that turn and stretch it; an image can be
// dragged to another point of it that lies on the stroke.
class BrushThumb : public ThumbSettings, private RasterAngleThumb {
public:
    static constexpr const char* ClassId = "tessavel.brush.thumb";
    explicit BrushThumb(Platform::Object made);

protected:
    virtual BrushSettings* brushSettings();  // that it shows and changes, or null

private:
    enum Part : int { Nothing, Rotation, AspectAlong, AspectAcross, Hook };

    void draw(Platform::Context& context) override;
    void update() override;
    int hitTest(Platform::Point where) override;
    bool track(int part, Platform::Point where) override;
    void mouseEntered() override { hover(true); }
    void mouseExited() override { hover(false); }
    void beginTracking(Platform::Point where) override;
    void endTracking(Platform::Point where, bool) override { hover(view().bounds().contains(where)); }
    std::function<void()> keepSettings() override;

    void hover(bool on);
    void drawHandles(Platform::Context& context, const BrushSettings& brush);
    bool turn(BrushSettings& brush, Platform::Point from);
    bool stretch(BrushSettings& brush, int part, Platform::Point from) const;
    bool moveHook(BrushSettings& brush, Platform::Point from) const;
    Platform::Point centre() const;
    Platform::Point fromCentre(Platform::Point where) const;

    BrushPicture picture;
    BrushSettings drawn;  // as the picture shows it
    bool hovered = false;
    double handleRadius = 0;  // from the centre to the mark's edge along its axis
    struct {
        Platform::Point from;  // the centre
        double aspect = 1;
    } pressed;
};
