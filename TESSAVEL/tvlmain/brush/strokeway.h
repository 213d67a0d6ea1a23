#pragma once

#include "tvlmain/document/pixel.h"
#include "tvlmain/document/strokepoint.h"
#include "zuvcore/geometry.h"

class VumoDocument;

inline PixelPoint PixelOf(const StrokePoint& point) { return {point.x, point.y}; }
inline void MoveTo(StrokePoint& point, PixelPoint pixel) { point.x = pixel.x, point.y = pixel.y; }

// The straight way over a picture from one point of a stroke to the next, pixel by pixel. In a cube map that
// is the shortest way around the eye, over the faces' edges.
class StrokeWay {
public:
    StrokeWay(const VumoDocument& document, const StrokePoint& from, const StrokePoint& to);

    double length() const { return length_; }  // in pixels; in a cube map, in those of a face's middle
    int steps() const { return steps_; }       // at least 1
    StrokePoint at(int step) const;            // 0 is the first point, steps() the second

private:
    PixelPoint pixelAt(int step) const;

    StrokePoint from_, to_;
    double length_;
    int steps_;

    // Cube maps.
    int faceSize_ = 0;
    double angle_ = 0;
    Zuv::Vector<3> ahead_, aside_;  // towards the start, and square to that towards the end
};
