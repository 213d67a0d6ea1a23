#pragma once

#include "tvlmain/document/pixel.h"
#include "zuvcore/geometry.h"

class VumoDocument;

// The straight way over a picture from one pixel to another. In a cube map that is the shortest way around
// the eye, over the faces' edges.
class StrokeWay {
public:
    StrokeWay(const VumoDocument& document, PixelPoint from, PixelPoint to);

    double length() const { return length_; }  // in pixels; in a cube map, in those of a face's middle
    int steps() const;                         // of a pixel at most; at least 1
    PixelPoint at(int step) const;             // from 0 to steps()

private:
    PixelPoint from_, to_;
    double length_;

    // Cube maps.
    int faceSize_ = 0;
    double angle_ = 0;
    Zuv::Vector<3> ahead_, aside_;  // towards the start, and square to that towards the end
};
