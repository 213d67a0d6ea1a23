/*
 * Makes and keeps a model's materials, and gives the answers of a model that doesn't override the
 * optional methods.
 */
#include "zuvtarve/model.h"

#include <atomic>
#include <cmath>

#include "zuvtarve/directxmodel.h"

namespace Zuv {

namespace {

// Round the circle of hues in golden steps: three of them lie between two colours of one channel at its full.
Rgb LightColour(std::size_t number) {
    constexpr double GoldenStep = 1.8541019662496845;
    const double hue = std::fmod(double(number) * GoldenStep, 3.0), rest = hue - std::floor(hue);
    const double rising = (1 + rest) / 2, falling = (2 - rest) / 2;
    return hue < 1 ? Rgb{1, rising, falling} : hue < 2 ? Rgb{falling, 1, rising} : Rgb{rising, falling, 1};
}

}  // namespace

Material::Material(std::wstring itsName, const Rgb& itsColour) : name(std::move(itsName)), colour(itsColour) {
    static std::atomic<std::uint32_t> made{0};
    // Gives 1 to 65535, then 1 again. The counter serves all models, and is atomic as they may be
    // read in different threads.
    id = static_cast<std::uint16_t>(made++ % 0xFFFF + 1);
}

Model::~Model() = default;

Material& Model::addMaterial(const std::wstring& name) {
    // Counts this model's materials rather than using the id, which depends on what was read
    // before.
    const Rgb colour = LightColour(everyMaterial.size() + 1);
    Material& material = *everyMaterial.emplace_back(std::make_unique<Material>(name, colour));
    // A material replaced here stays in everyMaterial, so references to it remain valid.
    materials_[material.name] = {&material, {material.name}};
    return material;
}

Material& Model::addMaterial(const std::wstring& name, const Rgb& colour, bool hidden, bool castsShadows,
                             Handle<TextureData> texture) {
    Material& material = addMaterial(name);
    material.colour = colour;
    material.hidden = hidden;
    material.castsShadows = castsShadows;
    material.texture = std::move(texture);
    return material;
}

Material& Model::findOrAddMaterial(const std::wstring& name) {
    const auto found = materials_.find(name);
    return found != materials_.end() ? *found->second.material : addMaterial(name);
}

// By default nothing is merged, shadowed or exported.
void Model::mergeMaterials(Material&, std::span<Material* const>) {}
void Model::buildShadows(const Lighting&, Reporter&, const Extent<3>&, bool) {}
bool Model::shadowed(const Point<3>&, int) const { return false; }
bool Model::exportFaces(std::span<const Material* const>, const std::filesystem::path&) const {
    return false;
}
std::unique_ptr<DirectXModel> Model::DxModel() const { return nullptr; }

}  // namespace Zuv
