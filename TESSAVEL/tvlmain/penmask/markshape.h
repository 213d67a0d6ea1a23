#pragma once

#include <array>

#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

class Brush3DTexture;
class MaskProfile;

// What a generated mark is like, whatever its size.
struct MarkStyle {
    bool round = true;  // an ellipse, else a rectangle
    double aspect = 1;  // height by width
    bool ramp = false;  // the profile runs from the left edge to the right one, not from the middle outwards
    bool twoWay = false;  // rectangles: it also runs up and down

    friend bool operator==(const MarkStyle&, const MarkStyle&) = default;
};

// A generated mark, drawn on cells: the pixels of a flat mask or a texture's texels.
class MarkShape {
public:
    // Half its size, in cells.
    MarkShape(const MaskProfile& profile, const MarkStyle& style, double halfWidth, double halfHeight);

    // How much it covers of cells side by side. The middle of the first lies there, from the mark's centre
    // along its own axes, and each next one a step on.
    void coverageRow(Zuv::Point<2> at, const Zuv::Vector<2>& step, float* row, int count) const;

private:
    float coverageAt(double x, double y) const;
    float profileAt(double distance) const;

    static constexpr int Steps = 1024;
    std::array<float, Steps + 1> profile_;  // sampled, since real ones are slow
    MarkStyle style_;
    double halfWidth_, halfHeight_;
    double wholeWithin_;  // cells of a round mark that lie so near to its centre aren't cut by its edge
};

// The mark as a texture, 254 texels wide, which serves a brush of any size. hook becomes its centre.
Zuv::Handle<Brush3DTexture> MarkTexture(const MaskProfile& profile, const MarkStyle& style,
                                        Zuv::Point<2>& hook);
constexpr double MarkTextureWidth = 254;
