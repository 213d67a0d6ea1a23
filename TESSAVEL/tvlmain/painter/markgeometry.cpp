/*
 * Places the painter's marks on flat pictures and cube maps, turns them to follow the surface and
 * works out their sizes. A MarkSheet has its points in pixels on a plane or, for a cube map, on a
 * sphere around the viewer, and brings them back to pixels at the end. MarkFrame turns an angle by
 * the surface's normal and the projection. The free functions derive widths, lengths and scales
 * from settings, document width and depth.
 */
#include "tvlmain/painter/markgeometry.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/brush/brushimage.h"
#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

// ---- MarkSheet

MarkSheet::MarkSheet(const VumoDocument& document, PixelPoint middle) : middle_(middle) {
    // Leaves faceSize_ at its initial value; the other methods take 0 for a flat sheet.
    if (!document.isCubeMap()) return;
    faceSize_ = document.projection()->faceSize();
    facing_ = FacingPlane(faceSize_, middle);
}

Point<3> MarkSheet::ontoSphere(const Vector<3>& towards) const {
    // Only the direction counts, not its length. A face of 513 pixels gives a radius of 256.
    return Zuv::ToPoint(towards.unit() * ((faceSize_ - 1) / 2.0));
}

Point<3> MarkSheet::at(double right, double down) const {
    if (faceSize_ == 0) return {middle_.x + right, middle_.y + down, 0};
    // The offsets are steps on the plane that faces the middle, then drawn in to the sphere.
    return ontoSphere(facing_.ahead + facing_.right * right + facing_.down * down);
}

Point<3> MarkSheet::between(const Point<3>& a, const Point<3>& b, double aside) const {
    const Point<3> middle = Point<3>::midPoint(a, b);
    const Vector<3> way = b - a;
    // The shift is at right angles to the line and in proportion to it: from (0, 0) to (10, 0)
    // with 0.2 gives (5, 2).
    if (faceSize_ == 0) return middle + Vector<3>{-way.y, way.x, 0} * aside;
    // For two points on the sphere the line is at right angles to the middle's direction, so the
    // cross product is as long as the line and aside means the same as on a flat sheet.
    return ontoSphere(Zuv::ToVector(middle) + way.cross(Zuv::ToVector(middle).unit()) * aside);
}

PixelPoint MarkSheet::pixelAt(const Point<3>& point) const {
    if (faceSize_ != 0) return CubeDirectionToFacePixel(faceSize_, point);
    return {Zuv::RoundToPixel(point.x), Zuv::RoundToPixel(point.y)};
}

Zuv::Angle MarkSheet::angleAt(PixelPoint pixel, Zuv::Angle angle) const {
    if (faceSize_ == 0) return angle;
    // Makes a direction in space from the angle at the sheet's middle, then measures it against
    // the axes at the other pixel, which are turned differently.
    const Vector<3> way = facing_.right * angle.cos() + facing_.down * angle.sin();
    const FacingPlane there(faceSize_, pixel);
    return Zuv::Angle::fromXY(dot(way, there.right), dot(way, there.down));
}

// ---- MarkFrame

Zuv::Angle MarkFrame::turned(VumoDocument& document, PixelPoint at, Zuv::Angle angle) const {
    // Wherever no direction on the surface can be found, the angle comes back unchanged, so a mark
    // is drawn in any case.
    const auto projection = document.projection();
    if (kind == PainterSettings::PicturePlane || !projection) return angle;
    bool noDepth = false;
    const Vector<3> normal = document.surfacePlaneAt(at.x, at.y, &noDepth).normal();
    if (noDepth) return angle;

    Vector<3> towards = reference;
    if (kind == PainterSettings::FacingViewer)
        towards = projection->isCubeMap() ? -projection->viewingRay(at.x, at.y).unit()
                                          : -document.backgroundPlaneAt(at.x).normal();
    const Vector<3> across = towards.cross(normal);
    // The surface lies square to the direction, so no turn is defined. Written with ! so that a
    // NaN ends here too.
    if (!(across.length() > 0.001)) return angle;
    // Takes away the part along the normal: with normal (0, 0, 1), (0, 1, 1) leaves (0, 1, 0). For
    // a unit normal this is as long as across, so the angle isn't distorted.
    const Vector<3> along = towards - normal * dot(normal, towards);
    const Vector<3> way = -(across * angle.cos() + along * angle.sin()).unit();

    Vector<2> seen;
    if (projection->isCubeMap()) {
        const FacingPlane facing(projection->faceSize(), at);
        const Vector<3> inView = projection->toProjection().preMultiply(way);
        seen = {dot(inView, facing.right), dot(inView, facing.down)};
    } else {
        // A perspective has no single direction for the whole picture, so a step of length 1 from
        // the surface point is projected and its two ends compared.
        const Point<3> foot = document.pixelToWorld(at.x, at.y, document.compositeDepthAt(at.x, at.y));
        Point<3> from, to;
        if (projection->projectSegment(from, to, foot, foot + way, false) == SegmentClip::Nothing)
            return angle;
        seen = {to.x - from.x, to.y - from.y};
    }
    // A way that points almost along the line of sight shrinks to a dot, which has no usable
    // angle.
    return seen.length() >= 1e-8 ? Zuv::Angle::fromXY(seen.x, seen.y) : angle;
}

// ---- Sizes

double DepthFactor(VumoDocument& document, PixelPoint at, double depthScale) {
    if (depthScale == 1 || !document.tiles.contains(at.x, at.y)) return 1;
    const double depth =
        document.projection()->seamlessDepth(at.x, at.y, document.compositeDepthAt(at.x, at.y));
    // Goes evenly from 1 at depth 0 to depthScale at NoDepth and stays there: 0.2 gives 0.6
    // halfway.
    return 1 + (depthScale - 1) * std::min(depth / NoDepth, 1.0);
}

LineSizes LineSizesIn(const PainterSettings& settings, int documentWidth) {
    LineSizes sizes{settings.length, settings.start, settings.end};
    // Must come before the widths, which may be percentages of this length: 2 percent of 1500 is
    // 30, and a relative width of 10 is then 3.
    if (settings.lengthDocPercent != 0)
        sizes.length = Zuv::RoundToPixel(documentWidth * settings.lengthDocPercent / 100);
    for (int* width : {&sizes.start, &sizes.end}) {
        if (settings.relative) *width = Zuv::RoundToPixel(sizes.length * *width / 100.0);
        *width = std::max(*width, 1);
    }
    return sizes;
}

double ImageSizeIn(const MultiMarkSettings& mark, double multiScale, int documentWidth) {
    // A percentage other than 0 replaces the mark's own size; multiScale applies to both.
    return (mark.docPercent != 0 ? documentWidth * mark.docPercent / 100 : mark.size) * multiScale;
}

double ImageScale(const MultiMarkSettings& mark, double size) {
    // The size stands for the diagonal, 500 for an image of 300 by 400. The mark's aspect isn't
    // counted here.
    return ImageScale(size, std::hypot(mark.image->width(), mark.image->height()));
}
