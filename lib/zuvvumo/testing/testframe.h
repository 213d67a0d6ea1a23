#pragma once

#include "zuvvumo/documentframe.h"

// As much of a document as planes and regions ask for.
class TestFrame final : public DocumentFrame {
public:
    TestFrame(int width, int height) : grid(width, height) {}
    TestFrame(int width, int height, const ProjectionParams& camera)
        : grid(width, height), view(Zuv::MakeHandle<ViewProj>(camera, width, height)) {}

    const TileGeometry& tileGeometry() const override { return grid; }
    Zuv::Handle<ViewProj> projection() const override { return view; }
    RgbPixel materialColour(std::uint16_t id) const override { return {std::uint8_t(id), 1, 2}; }

    TileGeometry grid;
    Zuv::Handle<ViewProj> view;
};

// A camera at (10, 20, 30) that looks along +y, with the world's +z up. Depth codes are world units from 1
// on.
inline ProjectionParams TestCamera(CameraKind kind) {
    ProjectionParams camera;
    camera.kind = kind;
    camera.eye = {10, 20, 30};
    camera.viewXAxis = {2, 0, 0};  // any length will do
    camera.viewYAxis = {0, 0, 1};
    camera.viewDirection = {0, 1, 0};
    camera.projectionDirection = {0, 0, 1};
    camera.windowMinimum = {-1, 1, 1};
    camera.windowMaximum = {1, -1, 1};
    camera.nearDepth = 1;
    camera.farDepth = 1 + 4294967294.0;
    return camera;
}
