#pragma once

#include <optional>

#include "platform/geometry.h"
#include "zuvcore/angle.h"

namespace Platform {
class Context;
}

// The outline of an image that is used as a mark, with handles that turn and stretch it: a second base of
// thumbnails that show such a mark.
class RasterAngleThumb {
public:
    struct Mark {
        std::optional<Platform::Size> image;  // in pixels. None: handles alone
        Platform::Point hook;                 // its pixel that lies on the stroke
        Zuv::Angle angle;
        double aspect = 1;  // how much it is stretched upwards
    };
    // Around the hook, as large as fits.
    double drawHandles(Platform::Context& context, Platform::Point centre, const Mark& mark);
    // Around the image's middle, scaled. Both return how far the handle that turns it is from the centre.
    double drawHandles(Platform::Context& context, Platform::Point centre, const Mark& mark, double scale);

    // Where they were drawn last.
    Platform::Rect rotationHandle, aspectHandles[2];
    Zuv::Angle drawnAngle;
    double drawnAspect = 0;

protected:
    // Draws the handles at the places above.
    void drawHandleMarks(Platform::Context& context) const;
    static void drawRoundHandle(Platform::Context& context, const Platform::Rect& handle);
    static Platform::Rect handleAt(Platform::Point p) { return {p.x - 4, p.y - 4, 8, 8}; }

private:
    double draw(Platform::Context& context, Platform::Point centre, const Mark& mark,
                std::optional<double> scale);
};
