#include "tvlmain/cutout/modelstages.h"

#include <algorithm>

#include "tvlmain/brush/paint.h"
#include "tvlmain/document/document.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

// ---- Effect

void Cutout3dEffect::begin(const Zuv::Handle<FloatingCutoutDataImp>& data,
                           const CFloatingCutoutItem* previous) {
    target = data;
    numbers.clear();
    known = previous ? previous->data().materials : std::vector<CutoutMaterialEntry>();
}

void Cutout3dEffect::end() {
    target = nullptr;
    drawn = {};
    numbers.clear();
}

void Cutout3dEffect::processRow(StageRow& row, int first, int end) {
    for (int i = first; i < end; ++i) row.colour[i] = OverWhite(row.base[i]);
    if (!(row.requirements & NeedsDepthRow) || !drawn.codes) return;
    for (int i = first; i < end; ++i)
        if (row.coverage[i] != 0) row.depthRow[i] = drawn.codes[row.x + i - drawn.x];
}

void Cutout3dEffect::finishRow(StageRow& row, int first, int end) {
    if (!target || !drawn.codes) return;
    while (first < end && !(row.coverage[first] > 0)) ++first;
    if (first >= end) return;
    TileHandle depthTile, materialTile;
    std::uint32_t* const depth = target->depth()->pixelForWrite(row.x, row.y, depthTile);
    std::uint16_t* const numbersOfRow = target->material()->pixelForWrite(row.x, row.y, materialTile);
    const Zuv::Material* last = nullptr;
    std::uint16_t number = 0;
    for (int i = first; i < end; ++i) {
        const int at = row.x + i - drawn.x;
        const Zuv::Material* const material = drawn.materials[at];
        if (!(row.coverage[i] > 0) || !material) continue;
        if (material != last) number = numberOf(*(last = material));
        depth[i] = drawn.codes[at] + 1;  // 0 is where it isn't
        numbersOfRow[i] = number;
    }
}

std::uint16_t Cutout3dEffect::numberOf(const Zuv::Material& material) {
    const Zuv::Material* const key = mode == OneForAll ? nullptr : &material;
    if (const auto found = numbers.find(key); found != numbers.end()) return found->second;
    constexpr std::uint32_t materialName = 10229;
    const std::wstring name = key ? material.name : Zuv::MessageText(materialName);
    const auto byte = [](double channel) { return Zuv::RoundToByte(channel * 255); };
    const RgbPixel colour =
        key ? RgbPixel{byte(material.colour.red), byte(material.colour.green), byte(material.colour.blue)}
            : Toolbox().recolourColour;

    VumoDocument& document = target->mutableDocument();
    std::uint16_t number = 0;
    if (mode == SharedByName) {
        number = document.findMaterialByName(name);
    } else {
        const auto before = std::ranges::find(known, name, &CutoutMaterialEntry::displayName);
        if (before != known.end()) number = before->id;
    }
    if (number == 0) number = document.createMaterial(name, colour, mode != SharedByName, true);
    target->addMaterial(number);
    return numbers[key] = number;
}

// ---- Texture

void Cutout3dTexture::processRow(StageRow& row, int first, int end) {
    if (!drawn.colours) return;
    const float strength = std::clamp(Toolbox().cutoutOpacityFactor(), 0.0f, 1.0f);
    for (int i = first; i < end; ++i) {
        if (!(row.coverage[i] > 0)) continue;
        const std::uint8_t* const pixel = drawn.colours + std::size_t(4) * (row.x + i - drawn.x);
        const RgbPixel model{pixel[0], pixel[1], pixel[2]};
        row.coverage[i] *= float(pixel[3]) / 255;
        RgbPixel& colour = row.colour[i];
        const auto darkened = [](int a, int b) { return std::uint8_t((a * b + 127) / 255); };
        colour = laysColour ? ColourTowards(colour, model, strength)
                            : RgbPixel{darkened(colour.red, model.red), darkened(colour.green, model.green),
                                       darkened(colour.blue, model.blue)};
    }
}
