#pragma once

#include <optional>

#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/stages/surroundings.h"
#include "tvlmain/texture/cubetexture.h"
#include "tvlmain/texture/texturepaint.h"
#include "zuvcore/transform.h"
#include "zuvvumo/worldplane.h"

// Textures that are looked up by the point of the world that a pixel shows: they are fixed to the surfaces,
// shrink with distance and run around corners.
class SolidTextureTool : public TextureTool {
public:
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }
    void beginStroke(int x, int y, VumoDocument& document) override;
    void setPlane(const WorldPlane& plane) override { onlyPlane = plane; }
    int textureFlags() const override { return int(paint.channels); }
    int requirements() const override { return paint.requirements(); }
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) override;
    Zuv::Handle<Thumb> thumbnail(ThumbInfo& info) override;

protected:
    SolidTextureTool(const Zuv::Handle<Texture3d>& texture, const TextureThreshold& threshold);

    virtual void prepare(const VumoDocument& document) = 0;  // for a stroke
    // Where the texture is looked up for a point of the world.
    virtual Zuv::Point<3> toTexture(const Zuv::Point<3>& world) const = 0;

    // A place in the texture, and how much of it a pixel covers.
    struct Spot {
        Zuv::Point<3> at;
        double footprint;
    };
    virtual Spot swatchSpot(int x, int y, int width, int height) const = 0;

private:
    using Depths = Surroundings<std::uint32_t>;
    std::optional<Zuv::Point<3>> spotAt(Depths& depths, PixelPoint pixel) const;
    std::optional<Zuv::Point<3>> spotBeside(Depths& depths, PixelPoint pixel, int dx, int dy) const;
    TextureSample sample(const Spot& spot) const;

    Zuv::Handle<Texture3d> texture;
    TexturePaint paint;

    // Of the stroke
    Zuv::Handle<ViewProj> projection;
    Depths strokeDepths;
    std::optional<WorldPlane> onlyPlane;  // when the stroke is held to one
};

// A solid texture, such as a noise.
class TextureTool3d final : public SolidTextureTool {
public:
    // The size is the length of one unit of the texture, in millimetres.
    TextureTool3d(const Zuv::Handle<Texture3d>& solid, double itsSize, const TextureThreshold& threshold)
        : SolidTextureTool(solid, threshold), size(itsSize) {}

protected:
    void prepare(const VumoDocument& document) override;
    Zuv::Point<3> toTexture(const Zuv::Point<3>& world) const override;
    Spot swatchSpot(int x, int y, int width, int height) const override;

private:
    double size, worldSize = 1;
};

// A panorama that surrounds the scene, as seen from where the picture's eye is.
class TextureToolCube final : public SolidTextureTool {
public:
    // The axis is where the panorama's upper face lies: to the right, up and ahead in the picture. The angle
    // turns the panorama around it.
    TextureToolCube(const Zuv::Handle<CubeTexture>& panorama, const Zuv::Vector<3>& itsAxis,
                    Zuv::Angle itsAngle, const TextureThreshold& threshold)
        : SolidTextureTool(panorama, threshold), axis(itsAxis), angle(itsAngle) {}

protected:
    void prepare(const VumoDocument& document) override;
    Zuv::Point<3> toTexture(const Zuv::Point<3>& world) const override;
    Spot swatchSpot(int x, int y, int width, int height) const override;

private:
    Zuv::Vector<3> axis;
    Zuv::Angle angle;
    Zuv::UniformTransform<3> toCube;
};
