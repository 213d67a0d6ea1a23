#pragma once

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "zuvcore/random.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/strokepoint.h"

class VumoDocument;

inline PixelPoint PixelOf(const StrokePoint& point) { return {point.x, point.y}; }
inline void MoveTo(StrokePoint& point, PixelPoint pixel) { point.x = pixel.x, point.y = pixel.y; }

// Moves the point so many pixels in any direction, in a cube map over the faces' edges.
void Scatter(const VumoDocument& document, StrokePoint& point, double distance, Zuv::QuickRandom& chance);

// Where a stroke goes, for marks that turn with it. The mouse moves from pixel to pixel, and between
// neighbours there are but eight directions: it counts from where the mouse was some way back.
class StrokeHeading {
public:
    StrokeHeading() = default;
    explicit StrokeHeading(double wayBack) : reach_(wayBack) {}  // in pixels

    bool moveTo(const VumoDocument& document, PixelPoint mouse);  // false when it is there already
    bool isKnown() const { return isKnown_; }                     // not until it has gone so far
    void settle();                                                // it won't: what there is counts
    void restart() { *this = StrokeHeading(reach_); }
    // By which a mark there is turned, in radians.
    double at(const VumoDocument& document, PixelPoint mark) const;

private:
    double reach_ = 0;
    std::vector<PixelPoint> way_;  // of the mouse, as far as it may still count
    PixelPoint from_, to_;
    bool isKnown_ = false;
};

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
    int steps_ = 0;
    // Straight over the picture. Those of a cube map lie on one face each; one begins where another ends, on
    // the edge that they share.
    struct Piece {
        PixelPoint from, to;
        int steps() const { return std::max(std::abs(to.x - from.x), std::abs(to.y - from.y)); }
    };
    std::vector<Piece> pieces_;
};
