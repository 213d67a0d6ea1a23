#pragma once

#include <cstdint>
#include <memory>

#include "tvlmain/pseudocursor/pseudocursor.h"
#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/thumb.h"

class PenMaskTransform;
class ViewProj;
class VumoDocument;
class WorldPlane;

// What becomes of a pixel that several dabs cover.
enum class DabOverlap {
    Unite,   // they lie on each other
    Highest  // the one that covers most hides the others
};

// The shape of a mark. For a dab on a document's pixel it knows which pixels the dab touches, how much of
// each it covers and, for coloured images, in which colour.
//
//     mask->attachDocument(normal, document);               a stroke begins
//     mask->setPlane(plane);                                  when it is to stay on one
//     if (mask->stepLength(last, here, document) >= spacing)  a dab is due
//         for (each rectangle of mask->dabRegion(here, document))
//             for (each of its rows) mask->coverageRow(...);
//     mask->detach();                                         the stroke has ended
class PenMask : public Zuv::Handlable {
public:
    // ---- A stroke ----

    // The normal is that of the surface under the stroke; flat masks don't need it.
    virtual void attachDocument(const Zuv::Vector<3>& normal, VumoDocument& document) = 0;
    virtual void setPlane(const WorldPlane&) {}  // surface masks: all dabs lie on this plane until detach
    virtual void detach() {}

    // ---- A dab ----

    // From one pixel to the other, in sizes of the mask.
    virtual double stepLength(PixelPoint from, PixelPoint to, VumoDocument& document) const = 0;
    // Places a dab. Nothing where it can't lie: outside the document or, for surface masks, where there is no
    // surface.
    virtual FaceRects dabRegion(PixelPoint at, VumoDocument& document) = 0;
    // Goes back to a dab whose region is known already.
    virtual void placeAt(PixelPoint at, VumoDocument& document) = 0;

    // For the dab last placed. Index i of the rows is pixel (x + i, y); only [first, end) is touched.
    virtual void coverageRow(int x, int y, float* row, int first, int end) const = 0;   // multiplies into it
    virtual void colourRow(int x, int y, RgbPixel* row, int first, int end) const = 0;  // black: no colour
    virtual bool isColoured() const { return false; }
    virtual std::unique_ptr<PenMaskTransform> makeTransform() const = 0;

    // ---- What the user sees of it ----

    const Zuv::Handle<PseudoCursor>& outline() const { return outline_; }
    // The pixels that a dab there would reach, counted from that pixel. On a cube map its face is thought to
    // go on beyond its edges.
    virtual Zuv::IntExtent outlineExtent(VumoDocument& document, PixelPoint at) const = 0;

    // Pictures of the mask, in its middle, bottom row first.
    virtual void renderGrey(std::uint8_t* pixels, int width, int height) const = 0;  // 255: fully covered
    virtual void renderColour(RgbPixel* pixels, int width, int height) const = 0;    // over white
    // One of them as a thumb. colourType becomes that of ThumbInfo.
    Zuv::Handle<Thumb> makeThumb(int width, int height, int& colourType) const;

protected:
    static RgbPixel overWhite(RgbPixel colour, float coverage);
    // For outlineExtent: a point of projection space in pixels from at.
    static PixelPoint offsetFrom(PixelPoint at, const Zuv::Point<3>& point, const ViewProj& projection);

    Zuv::Handle<PseudoCursor> outline_;
};

// Where a dab lies: between document pixels and the pixels of its mask. It stays right when the mask has gone
// on to the next dab.
class PenMaskTransform {
public:
    virtual ~PenMaskTransform() = default;

    virtual PixelPoint toMask(PixelPoint document) const = 0;
    virtual PixelPoint toDocument(PixelPoint mask) const = 0;
    virtual void size(int& width, int& height) const = 0;
};
