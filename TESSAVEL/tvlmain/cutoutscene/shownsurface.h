#pragma once

#include <span>
#include <vector>

#include "tvlmain/program.h"

// The surface of a document as a window shows it: how far it is at each point of a part of the view. What is
// drawn over the view hides behind it.
class ShownSurface {
public:
    ShownSurface(const VumoViewBase& view, const VumoViewBase::Camera& camera, const Zuv::IntExtent& part);

    // Row by row from the top, the part's depths in the window, of which those from lower to upper become 0
    // to 1. What is nearer is at 0, what is farther at 1.
    std::vector<float> depths(double lower, double upper) const;

private:
    template <class Work>
    void eachBand(Work work) const;
    void readFlat(const VumoViewBase& view);
    void readRows(VumoDocument& document, const std::vector<int>& columns, std::span<const int> rows,
                  float* to) const;
    void readPanorama(const VumoViewBase& view, const VumoViewBase::Camera& camera);
    void measure(float* codes, int count, float distance) const;
    void giveWay(int pixel);

    const Zuv::IntExtent part;
    const bool isPerspective;
    double perStep = 0, atStart = 0;  // from what is kept of a point to its depth in the window
    float depthOffset = 0, depthUnit = 1;
    std::vector<float> places;  // -1 / distance or, without perspective, the part of the way to the farthest
};
