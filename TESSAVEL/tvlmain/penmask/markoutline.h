#pragma once

#include <cmath>
#include <vector>

#include "tvlmain/texture/rastertexture.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

// Sizes come from files: one that can't be counts as the other.
inline double SoundSize(double size, double otherwise) {
    return std::isfinite(size) && size > 0 ? size : otherwise;
}

// Outlines of marks around the point where they are put, all closed: the last point is the first again.

// An ellipse as Bézier curves through points 0 to 3, 3 to 6, 6 to 9 and 9 to 12.
std::vector<Zuv::Point<2>> EllipseCurve(double halfWidth, double halfHeight, Zuv::Angle angle);

std::vector<Zuv::Point<2>> Rectangle(const Zuv::Point<2>& from, const Zuv::Point<2>& to, Zuv::Angle angle);

// Where the pixels of an image come to lie.
struct ImageLayout {
    Zuv::Point<2> hook;  // the image's point that is put there
    double scale = 1, aspect = 1;
    Zuv::Angle angle;

    Zuv::Point<2> place(const Zuv::Point<2>& image) const;
};

// The image's traced outline or, when the user prefers that, its rectangle.
std::vector<std::vector<Zuv::Point<2>>> ImageOutline(const RasterTexture& image, const ImageLayout& layout);
