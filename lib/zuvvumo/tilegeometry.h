#pragma once

#include <algorithm>

#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"

// A tile's part of the image, in pixels.
struct TileArea {
    int x = 0, y = 0, width = 0, height = 0;
};

// An image's size and the grid of tiles that all its planes are stored on. Made as a whole from width and
// height. Tiles are 64, 128 or 256 pixels wide, by the image's width alone; their height goes by the image's
// height. Those of the last column and row hold only what is left of the image.
struct TileGeometry {
    TileGeometry() = default;
    TileGeometry(int width, int height);  // throws std::bad_alloc when no grid can hold such an image

    int tileCount() const { return tilesAcross * tilesDown; }
    bool contains(int x, int y) const {
        return unsigned(x) < unsigned(width) && unsigned(y) < unsigned(height);
    }
    // The tile that holds the pixel, counted row by row; -1 outside the image.
    int tileAt(int x, int y) const {
        return contains(x, y) ? (y >> tileShiftY) * tilesAcross + (x >> tileShiftX) : -1;
    }
    TileArea area(int tile) const;
    Zuv::IntExtent extent(int tile) const;  // the same, corners included
    TileArea areaAt(int x, int y) const {   // of the tile that holds a pixel of the image
        return {x & ~maskX, y & ~maskY, rowLengthAt(x), y < lastRowStart ? tileHeight : lastRowHeight};
    }
    // How many pixels one row of the tile has; the same for tiles that hold column x.
    int rowLength(int tile) const { return (tile + 1) % tilesAcross == 0 ? lastColumnWidth : tileWidth; }
    int rowLengthAt(int x) const { return x < lastColumnStart ? tileWidth : lastColumnWidth; }

    // Calls run(tile, index of its first pixel there, count) for each tile that the row crosses between (x,
    // y) and the count-th pixel or the image's right edge.
    template <class Run>
    void forEachRun(int x, int y, int count, Run run) const {
        if (!contains(x, y)) return;
        const int end = x + std::min(count, width - x);
        for (int tile = tileAt(x, y), length; x < end; x += length, ++tile) {
            const int first = (y & maskY) * rowLengthAt(x) + (x & maskX);
            length = std::min((x | maskX) + 1, end) - x;
            run(tile, first, length);
        }
    }

    friend bool operator==(const TileGeometry& a, const TileGeometry& b) {
        return a.width == b.width && a.height == b.height;
    }

    int width = 0, height = 0;
    int tileShiftX = 0, tileShiftY = 0;
    int tileWidth = 0, tileHeight = 0;
    int maskX = 0, maskY = 0;
    int lastColumnWidth = 0, lastColumnStart = 0;
    int lastRowHeight = 0, lastRowStart = 0;
    int tilesAcross = 0, tilesDown = 0;
};

// The camera kinds as files store them. A file may hold any other number: that camera projects nothing.
enum class CameraKind : int { Perspective = 0, Parallel = 1, CubeMap = 3 };

// The camera record of a document: what its projection (viewproj.h) is built from and what files store.
// The camera frame has its origin at the eye and its axes along viewXAxis, viewYAxis and viewDirection.
struct ProjectionParams {
    int reserved = 0;
    CameraKind kind = CameraKind::Perspective;
    Zuv::Point<3> eye;
    Zuv::Vector<3> viewXAxis, viewYAxis;  // along which columns advance; along which the window's y grows
    Zuv::Vector<3> viewDirection;         // into the image
    Zuv::Vector<3> projectionDirection;   // parallel cameras: where the rays go, in the camera frame
    Zuv::Point<3> windowMinimum, windowMaximum;  // the first and the last pixel, in the camera frame
    Zuv::Point<3> viewTarget;                    // cube maps: what the panorama view turns towards
    Zuv::Angle viewAngle;                        // cube maps: goes with the target
    double nearDepth = 0, farDepth = 0;          // of the smallest and the largest depth code, in world units
    double lengthScale = 1;                      // from world lengths to the document's length unit
    int lengthUnit = 0;                          // 1 to 8, 0 for none
};
