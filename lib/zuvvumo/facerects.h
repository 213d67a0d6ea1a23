#pragma once

#include <array>
#include <vector>

#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

class DocumentFrame;

// Points in projection space (viewproj.h).
using ViewPolygon = std::vector<Zuv::Point<3>>;

// The part of a document that something touches: one rectangle of pixels or, in a cube map, one for each
// face. It never reaches beyond the document.
class FaceRects {
public:
    FaceRects() = default;  // of no document: stays empty
    explicit FaceRects(const DocumentFrame& document);

    int count() const { return count_; }  // 6, 1 or 0
    const Zuv::IntExtent& operator[](int face) const { return rects_[face]; }
    bool isEmpty() const;

    FaceRects& addRect(const Zuv::IntExtent& rect);
    void addPoint(PixelPoint pixel);                             // and its copies on other faces
    void addPolygon(const ViewPolygon& polygon, double margin);  // with a margin in pixels around it
    FaceRects plus(const Zuv::IntExtent& rect) const { return FaceRects(*this).addRect(rect); }

    void clip(const Zuv::IntExtent& rect);
    // Both for regions of the same document.
    void unite(const FaceRects& other);
    void intersect(const FaceRects& other);

private:
    Zuv::IntExtent faceArea(int face) const;
    void addBounds(int face, const Zuv::Extent<2>& bounds, double margin);

    int count_ = 0, width_ = 0, height_ = 0, faceSize_ = 0;
    bool parallel_ = false;
    std::array<Zuv::IntExtent, 6> rects_;
};

// The part of the polygon on the plane's positive or negative side.
ViewPolygon ClipPolygonToPlane(const ViewPolygon& polygon, const Zuv::Plane& plane, bool negative);

// The parts of a cube map's polygon that show on each face of s pixels, or within the margin around it.
std::array<ViewPolygon, 6> SplitCubePolygon(int s, const ViewPolygon& polygon, double margin);
