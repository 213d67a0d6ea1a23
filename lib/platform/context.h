#pragma once

#include <functional>
#include <memory>
#include <span>

#include "platform/geometry.h"
#include "platform/image.h"
#include "zuvcore/colour.h"

namespace Platform {

using Colour = Zuv::Colour;

enum class Interpolation { None, High };

// What one draws into: the context of a view's draw event, a bitmap, a printed page. y grows downwards from
// the top left corner, except on pages. Colours are device RGB; a bitmap of another colour space gets them
// converted.
class Context {
public:
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;
    virtual ~Context();

    // The state: transform, clip, colours, line width and dash, interpolation. At first black, 1 wide, solid,
    // high.
    void save();
    void restore();
    void translate(double dx, double dy);
    void scale(double sx, double sy);
    void clip(const Rect& rect);  // to what lies inside this clip and all earlier ones
    void clip(const Area& area);
    void setFillColour(const Colour& colour);
    void setStrokeColour(const Colour& colour);
    void setLineWidth(double width);
    // Drawn, left out, drawn, …; none: solid.
    void setLineDash(double phase, std::span<const double> lengths);
    void setInterpolation(Interpolation interpolation);

    // The current path. It isn't part of the state: it grows over save and restore until it is used up by a
    // stroke or fill. Each point stays where the transform put it when it was added.
    void beginPath();  // drops what there is
    void moveTo(Point p);
    void lineTo(Point p);  // starts the path when it is empty
    void curveTo(Point control1, Point control2, Point end);
    void closePath();
    void addRect(const Rect& rect);
    bool pathEmpty() const;
    Rect pathBounds() const;  // control points included
    void strokePath();
    void fillPath();

    // These leave the current path alone.
    void fillRect(const Rect& rect);
    void strokeRect(const Rect& rect);
    void clearRect(const Rect& rect);                       // to transparent
    void fillRect(const Rect& rect, const Image& pattern);  // tiled from the context's first origin, unscaled
    // Fills the clip between the lines across both ends, and nothing beyond them. The function gets 0 at
    // `from` and 1 at `to`; what it returns is brought into 0 to 1.
    void fillAxialShading(Point from, Point to, const std::function<Colour(double)>& colourAt);

    // Stretches the image over the rectangle, its top row at the smallest y: upright where y grows downwards.
    void drawImage(const Rect& rect, const Image& image);

    struct Canvas;
    explicit Context(std::unique_ptr<Canvas> canvas);
    Canvas& canvas() const { return *canvas_; }

private:
    std::unique_ptr<Canvas> canvas_;
};

// Draws into pixels of its own, all transparent at first; without alpha black, or no ink. Works on any
// thread.
class BitmapContext : public Context {
public:
    // The form is one of RgbaPremultiplied, ArgbPremultiplied, Rgbx and, in a CMYK space, Cmyk. Images of
    // another space are converted with the given intent; Default takes the image's own. Throws std::bad_alloc
    // when there is no memory for so many pixels, std::invalid_argument for a size below 1 or a form that
    // doesn't fit the space.
    BitmapContext(int width, int height, PixelForm form, const ColourSpace& space = {},
                  RenderingIntent intent = RenderingIntent::Default);

    // What was drawn so far. Later drawing doesn't change the image.
    Image image() const;
};

}  // namespace Platform
