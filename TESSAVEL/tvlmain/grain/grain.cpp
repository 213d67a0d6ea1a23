/*
 * Makes grain tools from settings, and the images that some of them need. Loading is apart from
 * making: LoadGrainImages reads the file for the current type, ReadGrainImagesAgain refreshes it
 * later, and MakeGrain takes the result without touching files itself. Both ways of reading share
 * GrainRasterOf and GrainCubeOf, so a refreshed image is built like the first. PatternGrain draws
 * its swatches and thumbnails from the patternAt of its subclasses.
 */
#include "tvlmain/grain/grain.h"

#include <algorithm>

#include "tvlmain/brush/paint.h"
#include "tvlmain/grain/graintable.h"
#include "tvlmain/grain/imagegrains.h"
#include "tvlmain/grain/plaingrains.h"
#include "tvlmain/grain/stylegrain.h"
#include "tvlmain/import/rasterimport.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/thumb.h"

// Fills width * height pixels without gaps between the rows, so the buffer must have room for that
// many.
void PatternGrain::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) {
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column)
            *pixels++ = ColourTowards(a, b, patternAt(column, row, width, height));
}

// Asks for the pattern from row 0 on but stores the rows in reverse: at a height of 3, row 0
// begins at pixels[2 * width]. The caller's info is changed too, to tell of a grey picture.
Zuv::Handle<Thumb> PatternGrain::thumbnail(ThumbInfo& info) {
    const auto thumb = Zuv::MakeHandle<VectorThumb<std::uint8_t>>(info.width, info.height);
    for (int row = 0; row < info.height; ++row)  // the bottom one is stored first
        for (int column = 0; column < info.width; ++column)
            thumb->pixels[std::size_t(info.height - 1 - row) * info.width + column] =
                Zuv::RoundToByte(255 * patternAt(column, row, info.width, info.height));
    info.size = 0;
    info.colourType = ThumbInfo::Grey;
    return thumb;
}

// At most one of the two images gets loaded. An empty name or a failed load leaves its handle
// null, for which MakeGrain then returns null.
GrainImages LoadGrainImages(const GrainSettings& s) {
    GrainImages images;
    constexpr bool reportFailures = false;
    if (s.type == GrainSettings::Raster && !s.filename.empty()) {
        RasterImport import(ImportPurpose::Grain, reportFailures);
        if (import.load(s.filename)) images.raster = GrainRasterOf(import);
    }
    if (s.type == GrainSettings::Cube && !s.cubeFilename.empty()) {
        RasterImport import(ImportPurpose::CubeGrain, reportFailures);
        if (import.load(s.cubeFilename)) images.cube = GrainCubeOf(import);
    }
    return images;
}

// False for the types that have no image of their own.
bool ReadGrainImagesAgain(const GrainSettings& s, GrainImages& images) {
    if (s.type == GrainSettings::Raster)
        return ReadAgainIfNewer(images.raster, s.filename, ImportPurpose::Grain, GrainRasterOf);
    return s.type == GrainSettings::Cube &&
           ReadAgainIfNewer(images.cube, s.cubeFilename, ImportPurpose::CubeGrain, GrainCubeOf);
}

Zuv::Handle<RasterTexture> GrainRasterOf(RasterImport& import) {
    return import.makeTexture(TextureKind::TiledMask);
}

Zuv::Handle<CubeTexture> GrainCubeOf(RasterImport& import) {
    return import.raster() ? MakeGrainCube(*import.raster()) : nullptr;
}

Zuv::Handle<CubeTexture> MakeGrainCube(const RasterArray& panorama) {
    // A copy, since the panorama is const and the cube takes the vector over.
    std::vector<std::uint8_t> alpha = panorama.alpha;
    if (alpha.empty())
        for (const RgbPixel p : panorama.colour)
            alpha.push_back(Zuv::RoundToByte((1 - (p.red + p.green + p.blue) / 765.0) * 255));
    // The list of colours stays empty: the grain needs nothing but alpha. Where that came from the
    // colours, black gives 255, white 0 and a sum of 382 gives 128.
    const auto cube = Zuv::MakeHandle<CubeTexture>(std::vector<RgbPixel>(), std::move(alpha), false,
                                                   panorama.width, panorama.height, panorama.xResolution);
    // Not among the constructor's arguments; without this line the cube would lack the stamp of
    // its file.
    cube->fileStamp = panorama.fileStamp;
    return cube;
}

Zuv::Handle<GrainTool> MakeGrain(const GrainSettings& s, const GrainImages& images) {
    switch (s.type) {
        case GrainSettings::Noise:
            // The scale is first drawn to the nearest one in the table and then inverted: 4, if
            // the table has it, is handed on as 0.25.
            return Zuv::MakeHandle<NoiseGrain>(Zuv::MakeHandle<SimpleNoise>(
                s.fractality, 1 / float(RowOf<&GrainSettings::scale>(GrainTable).nearest(s.scale)), s.bias,
                s.invert));
        case GrainSettings::Raster:
            if (!images.raster) return nullptr;
            return Zuv::MakeHandle<RasterGrain>(images.raster, s);
        case GrainSettings::Cube:
            if (!images.cube) return nullptr;
            return Zuv::MakeHandle<CubeGrain>(images.cube, s.invert, s.bias);
        case GrainSettings::Rgb:
            return Zuv::MakeHandle<RgbGrain>(s.invert, s.restore, s.bias);
        case GrainSettings::Style:
            return Zuv::MakeHandle<StyleGrain>(s.library, s.category);
        default:
            return nullptr;
    }
}
