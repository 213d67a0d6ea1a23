#pragma once

#include <map>

#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/cutout/floatingcutoutdata.h"
#include "tvlmain/stages/pipelinetool.h"
#include "zuvtarve/material.h"
#include "zuvvumo/thumb.h"

// The stages with which a model is drawn into the planes of a placed cutout.

namespace Zuv {
struct Triangle;
}

// A row as the renderer has drawn it, with one entry for each pixel from x on.
struct ModelRow {
    int x = 0;
    const std::uint32_t* codes = nullptr;
    const Zuv::Material* const* materials = nullptr;  // null where there is nothing of the model
    const std::uint8_t* colours = nullptr;            // red, green, blue and alpha
    const Zuv::Triangle* const* hits = nullptr;       // also null where several are blurred into one
};

// Starts with the base picture's colour, and keeps the model's depths and materials.
class Cutout3dEffect final : public EffectTool {
public:
    enum Materials : int { OneForAll = 0, ItsOwn = 1, SharedByName = 2, MaterialsCount };
    explicit Cutout3dEffect(int materials) : mode(materials) {}

    // The materials of the one that it replaces are used again.
    void begin(const Zuv::Handle<FloatingCutoutDataImp>& target, const CFloatingCutoutItem* previous);
    void end();

    void processRow(StageRow& row, int first, int end) override;
    void finishRow(StageRow& row, int first, int end) override;

    ModelRow drawn;

private:
    std::uint16_t numberOf(const Zuv::Material& material);

    const int mode;
    Zuv::Handle<FloatingCutoutDataImp> target;
    std::vector<CutoutMaterialEntry> known;
    std::map<const Zuv::Material*, std::uint16_t> numbers;
};

// Lays the model's colours.
class Cutout3dTexture final : public TextureTool {
public:
    // Otherwise they only darken what is there.
    explicit Cutout3dTexture(bool lays) : laysColour(lays) {}

    void processRow(StageRow& row, int first, int end) override;
    int textureFlags() const override { return 1; }
    void drawSwatch(int, int, RgbPixel*, RgbPixel, RgbPixel) override {}
    Zuv::Handle<Thumb> thumbnail(ThumbInfo&) override { return {}; }

    ModelRow drawn;

private:
    const bool laysColour;
};
