#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "zuvcore/handle.h"
#include "zuvcore/plane.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/pixel.h"

class CFloatingCutoutItem;
class VumoDocument;
struct SurfaceFrame;
struct SurfaceFrameOptions;

// As VumoDocument::fittedPlaneAt has it, but of the picture in which the present stroke began: so the
// composite need not be made anew for each row that is painted.
Zuv::Plane FittedPlaneWhenStrokeBegan(VumoDocument& document, int x, int y);
// The same along a row, or those of the base picture: much quicker than one by one. Several threads may ask
// at once, when all of that picture is composed.
void FittedPlanesWhenStrokeBegan(VumoDocument& document, int x, int y, std::span<Zuv::Plane> alongRow,
                                 bool useBase = false);

// As VumoDocument::fittedPlaneAt has them, for who asks for many pixels that lie near each other. The
// composite must be up to date there. Several threads may ask at once, each its own.
class ComposedSurfaces {
public:
    explicit ComposedSurfaces(VumoDocument& document);
    ~ComposedSurfaces();

    std::uint32_t depthAt(int x, int y);
    Zuv::Plane fittedPlaneAt(int x, int y);

private:
    VumoDocument& document;
    const std::unique_ptr<class RowSurfaceReader> reader;
};

// The cutout on whose surface the pixel lies. Null where the picture hides those that stand there.
Zuv::Handle<CFloatingCutoutItem> CutoutShownAt(VumoDocument& document, PixelPoint pixel);

// All the pixels by which VumoDocument::surfacePlaneAt tells the surface at one of them.
FaceRects SurroundingsOf(const VumoDocument& document, PixelPoint pixel);

// Sets the axes that VumoDocument::surfaceFrameAt gives something at the pixel, on a surface with the frame's
// normal.
void TurnFrameOnSurface(SurfaceFrame& frame, const VumoDocument& document, PixelPoint pixel,
                        const SurfaceFrameOptions& options, bool keepVInSurface);

// The pixels beside one of a cube map with faces of s pixels: left, right, upper, lower. Over a face's border
// lies the next face, whose border pixel is the same as this face's and is skipped.
std::array<PixelPoint, 4> CubeNeighbours(int s, PixelPoint pixel);
