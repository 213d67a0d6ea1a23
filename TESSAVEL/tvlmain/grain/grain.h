#pragma once

#include "tvlmain/grain/grainsettings.h"
#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/texture/cubetexture.h"
#include "tvlmain/texture/rastertexture.h"

class RasterArray;
class RasterImport;

// The pictures that grains are made of. Whoever changes settings often keeps them.
struct GrainImages {
    Zuv::Handle<RasterTexture> raster;
    Zuv::Handle<CubeTexture> cube;
};
// Those that the settings name and their type needs. Says nothing of files that can't be read.
GrainImages LoadGrainImages(const GrainSettings& settings);
// If its file was written since. Whether there is another image now.
bool ReadGrainImagesAgain(const GrainSettings& settings, GrainImages& images);
Zuv::Handle<RasterTexture> GrainRasterOf(RasterImport& import);
Zuv::Handle<CubeTexture> GrainCubeOf(RasterImport& import);  // null without a picture
// Of a panorama. Without alpha, dark places make a strong grain.
Zuv::Handle<CubeTexture> MakeGrainCube(const RasterArray& panorama);

// The grain that the settings describe. Null for a type whose image is missing.
Zuv::Handle<GrainTool> MakeGrain(const GrainSettings& settings, const GrainImages& images = {});

// A grain that shows itself in small pictures.
class PatternGrain : public GrainTool {
public:
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) override;
    Zuv::Handle<Thumb> thumbnail(ThumbInfo& info) override;

protected:
    // What it leaves of a mark at a place in such a picture: 0 to 1.
    virtual float patternAt(int column, int row, int width, int height) const = 0;
};
