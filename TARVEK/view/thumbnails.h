#pragma once

#include "platform/geometry.h"
#include "tarvek/view/imagebuffer.h"
#include "zuvcore/point.h"

// The small pictures of a model from above and from the side, in which the user moves eye, target and lights.
enum class ThumbnailKind { Plan, Elevation };

struct ThumbnailPicture {
    Zuv::Handle<ImageBuffer> shown, pending;  // pending is being drawn
    double scale = 0;                         // pixels for each normalised unit
    Platform::Point origin;                   // the pixel where the offset point (0, 0, 0) lies
};

// Points are normalised, as in ViewParameters. Nothing here has any effect before the first pictures.
class Thumbnails {
public:
    ThumbnailPicture plan, elevation;
    ThumbnailPicture& of(ThumbnailKind kind) { return kind == ThumbnailKind::Plan ? plan : elevation; }
    const ThumbnailPicture& of(ThumbnailKind kind) const {
        return kind == ThumbnailKind::Plan ? plan : elevation;
    }

    // From where they look; 0 before the first picture.
    int planSense = 0;        // 1 from above, 2 from below
    int orientationCode = 0;  // the elevation's direction: 3 and 4 along x, 5 and 6 along y
    Zuv::Vector<3> offset;    // added to a point before it is drawn

    Platform::Point toPixel(ThumbnailKind kind, const Zuv::Point<3>& point) const;
    // Changes the two coordinates that the picture shows.
    Zuv::Point<3> toModel(ThumbnailKind kind, Platform::Point pixel, const Zuv::Point<3>& point) const;

    void zoom(bool in);
    void centre(ThumbnailKind kind, Platform::Point pixel);
    // What lies between the corners fills the picture, which is so wide.
    void zoomToSquare(ThumbnailKind kind, Platform::Point corner, Platform::Point opposite, double width);
    void dropPictures();   // they are drawn anew when next asked for
    void forgetPending();  // only what isn't finished

    // The drawing has ended: the pending picture is the one to show, or is given up.
    void drawingEnded(ThumbnailKind kind, const ImageBuffer& buffer, bool finished);
};
