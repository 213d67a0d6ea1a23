#pragma once

#include <array>
#include <span>

#include "zuvcore/plane.h"
#include "zuvvumo/pixel.h"

class VumoDocument;
struct SurfaceFrame;
struct SurfaceFrameOptions;

// As VumoDocument::fittedPlaneAt has it, but of the picture in which the present stroke began: so the
// composite need not be made anew for each row that is painted.
Zuv::Plane FittedPlaneWhenStrokeBegan(VumoDocument& document, int x, int y);
void FittedPlanesWhenStrokeBegan(VumoDocument& document, int x, int y, std::span<Zuv::Plane> alongRow);

// Sets the axes that VumoDocument::surfaceFrameAt gives something at the pixel, on a surface with the frame's
// normal.
void TurnFrameOnSurface(SurfaceFrame& frame, const VumoDocument& document, PixelPoint pixel,
                        const SurfaceFrameOptions& options, bool keepVInSurface);

// The pixels beside one of a cube map with faces of s pixels: left, right, upper, lower. Over a face's border
// lies the next face, whose border pixel is the same as this face's and is skipped.
std::array<PixelPoint, 4> CubeNeighbours(int s, PixelPoint pixel);
