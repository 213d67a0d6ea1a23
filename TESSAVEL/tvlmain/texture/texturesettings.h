#pragma once

#include <string>

#include "tvlmain/import/rasterarray.h"
#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/texture/cubetexture.h"
#include "tvlmain/texture/rastertexture.h"
#include "tvlmain/texture/texturepaint.h"
#include "zuvcore/angle.h"
#include "zuvcore/plane.h"

class SettingsStore;

// What paint is made of instead of plain colour, and how it lies in the picture. Lengths are in millimetres.
struct TextureSettings {
    enum Type : int { Noise, Image, PlaneNoise, Captured, CubeMap, TypeCount };
    enum Mode : int { TwoD, StretchedTwoD, Tangent, Front, Wrapped, Autowrapped, Autoplane, ModeCount };
    enum Measure : int { Width, Height, MeasureCount };

    int type = Noise;

    bool threshold = false, threshCurrent = false;
    float dark = 0, light = 1, thresholdSoft = 0;

    // Image
    std::wstring filename;
    int mode = Tangent;
    Zuv::Angle angle;
    bool repeatX = true, repeatY = true;
    bool reflectX = false, reflectY = false;
    bool tiled = false;  // with its mirror images, which doubles its width and height
    bool linkScales = true;
    float hScale = 1, vScale = 1;
    float hookX = 0, hookY = 0;  // the image's pixel that lies where the texture is placed
    bool hookFloat = false;      // which is where a stroke begins
    float size = 1000;           // on surfaces: of the image, by the measure
    int measure = Width;

    // Both noises
    float scale = 1, bias = 0.5f, complexity = 0.5f;
    bool invert = false;
    // Plane noise
    float frequency = 1, amplitude = 1;
    Zuv::Vector<3> planeNormal{0, 0, 1};
    float planeOffset = 0;
    bool symmetric = false;

    // What a surface reflects
    float captureDist = 0.125f;  // how uneven it is, from 0
    float captureNoise = 2.5f;   // the size of its ripples, in pixels

    std::wstring cubeFilename;
    Zuv::Angle cubeAngle;
    Zuv::Vector<3> cubeAxis{0, 1, 0};  // right, up and ahead

    bool isFlat() const { return mode == TwoD || mode == StretchedTwoD; }
    bool isNoise() const { return type == Noise || type == PlaneNoise; }
    TextureThreshold thresholdValues() const;
};

// From the preferences or a style, which holds only what its type of texture needs. Files that it doesn't
// name stay.
void LoadTextureSettings(const SettingsStore& store, TextureSettings& settings);
void SaveTextureSettings(const SettingsStore& store, const TextureSettings& settings);

// What CaptureTexture (capturetexture.h) took of a document: of a panorama a cube map, else an image. Either
// is as large as the document.
struct TextureCapture {
    Zuv::Handle<CubeTexture> cube;
    Zuv::Handle<RasterTexture> image;

    bool isEmpty() const { return !cube && !image; }
};

// The pictures that the settings name.
struct TextureImages {
    Zuv::Handle<RasterTexture> raster;
    Zuv::Handle<CubeTexture> cube;
    TextureCapture captured;
};
Zuv::Handle<CubeTexture> MakeCubeTexture(const RasterArray& panorama);

// The noise of the settings, in units of ten millimetres times their scale.
Zuv::Handle<Texture3d> MakeNoiseTexture(const TextureSettings& settings);
// Has the image mirrored, repeated and tiled as the settings want it.
void PrepareImage(const TextureSettings& settings, RasterTexture& image);
// How big a pixel of the image lies there: on surfaces in millimetres, flat in pixels of the document.
struct TexelSize {
    double width, height;
};
TexelSize TexelSizeOf(const TextureSettings& settings, const RasterTexture& image, int documentWidth,
                      int documentHeight);
// What strokes are laid with. Null for a type whose image is missing.
Zuv::Handle<TextureTool> MakeTextureTool(const TextureSettings& settings, const TextureImages& images);
