#pragma once

#include <optional>

#include "tvlmain/texture/texturesettings.h"

class VumoDocument;

// Textures that are taken from a document's picture. Both show their progress, and need a document with a
// camera.

// What the surface at the pixel would reflect if it were a mirror. The settings say how uneven the mirror is.
// Empty when nothing is reflected there, or when the user cancels.
//
//     settings.type = TextureSettings::Captured;
//     tool = MakeTextureTool(settings, {.captured = CaptureTexture(document, pixel, settings)});
TextureCapture CaptureTexture(VumoDocument& document, PixelPoint mirror, const TextureSettings& settings);

// A rectangle of the surface at a pixel, seen from straight ahead.
struct TextureClone {
    Zuv::Handle<RasterTexture> image;
    double size;  // of its width in the scene, in millimetres
};
// The rectangle's sides are level and upright, and the two pixels lie in opposite corners. None when it is
// empty, or when the surface can't be seen at the second pixel.
std::optional<TextureClone> CloneTexture(VumoDocument& document, PixelPoint first, PixelPoint second);
