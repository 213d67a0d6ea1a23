#pragma once

#include <memory>
#include <span>
#include <vector>

#include "tvlmain/compositing/depthtolerance.h"
#include "tvlmain/program.h"
#include "zuvvumo/tilebitmap.h"
#include "zuvvumo/viewproj.h"

// The view's own bounds count its edges, and so one pixel more.
Zuv::IntExtent PixelsInWindow(const VumoViewBase& view);

// The document's pixels in the columns and rows of a flat view's part.
struct ShownPixels {
    ShownPixels(const VumoViewBase& view, const Zuv::IntExtent& part);
    std::vector<double> across, down;  // exactly in the middle of the view's own pixels
    std::vector<int> columns, rows;
};

// The surface of a document as a flat window shows it: how far it is at each point of the view. What is drawn
// over the view hides behind it. A panorama has a window for each face (panoramainwindow.h).
class ShownSurface {
public:
    // It is kept, since between two moves of the mouse it mostly stays the same: the last one, or as many as
    // a panorama has faces. The reference is good until the next call.
    static const ShownSurface& of(const VumoViewBase& view, const VumoViewBase::Camera& camera);
    static void forget(const VumoDocument& document);

    // The depth there of what is endlessly far away. In between, how much is missing to it halves with twice
    // the distance. Without perspective there is none: 0.
    double endless(double lower, double upper) const;
    // Row by row from the top, the depths in the window of a part of the view, of which those from lower to
    // upper become 0 to 1. What is nearer is at 0, what is farther at 1.
    void readDepths(std::vector<float>& to, const Zuv::IntExtent& of, double lower, double upper) const;

private:
    // All that it depends on. Nobody writes into a tile that is held here: the document takes another one.
    struct Origin {
        int document;
        Zuv::Handle<ViewProj> projection;
        std::vector<TileHandle> tiles;
        std::vector<double> view;

        Origin(const VumoViewBase& from, const VumoViewBase::Camera& camera);
        bool operator==(const Origin&) const = default;
    };
    static std::vector<std::unique_ptr<const ShownSurface>>& kept();
    ShownSurface(const VumoViewBase& view, const VumoViewBase::Camera& camera, Origin from);

    template <class Work>
    void eachBand(Work work) const;
    void read(const VumoViewBase& view);
    void readRows(VumoDocument& document, const std::vector<int>& columns, std::span<const int> rows,
                  float* to) const;
    void measure(float* codes, int count) const;
    struct Place;
    static std::vector<Place> placesAt(const std::vector<double>& points, const std::vector<int>& pixels,
                                       int step);
    void lean(const std::vector<Place>& columns, const std::vector<Place>& rows);

    const Origin origin;
    const Zuv::IntExtent part;  // all of the view
    const bool isPerspective;
    const DepthTolerance tolerance;
    double perStep = 0, atStart = 0;  // from what is kept of a point to its depth in the window
    float depthOffset = 0, depthUnit = 1;
    std::vector<float> places;  // -1 / distance or, without perspective, the part of the way to the farthest
};
