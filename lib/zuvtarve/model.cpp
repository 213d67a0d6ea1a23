#include "zuvtarve/model.h"

#include <atomic>
#include <cmath>

#include "zuvtarve/directxmodel.h"

namespace Zuv {

// Round the circle of hues in golden steps: three of them lie between two colours of one channel at its full.
Material::Material(std::wstring itsName) : name(std::move(itsName)) {
    static std::atomic<std::uint32_t> made{0};
    const std::uint32_t number = ++made;
    id = static_cast<std::uint16_t>((number - 1) % 0xFFFF + 1);

    constexpr double GoldenStep = 1.8541019662496845;
    const double hue = std::fmod(number * GoldenStep, 3.0), rest = hue - std::floor(hue);
    const double rising = (1 + rest) / 2, falling = (2 - rest) / 2;
    colour = hue < 1 ? Rgb{1, rising, falling} : hue < 2 ? Rgb{falling, 1, rising} : Rgb{rising, falling, 1};
}

Model::~Model() = default;

Material& Model::enter(std::unique_ptr<Material> material) {
    Material& entered = *everyMaterial.emplace_back(std::move(material));
    materials_[entered.name] = {&entered, {entered.name}};
    return entered;
}

Material& Model::addMaterial(const std::wstring& name, const Rgb& colour, bool hidden, bool castsShadows,
                             Handle<TextureData> texture) {
    auto material = std::make_unique<Material>(name);
    material->colour = colour;
    material->hidden = hidden;
    material->castsShadows = castsShadows;
    material->texture = std::move(texture);
    return enter(std::move(material));
}

Material& Model::findOrAddMaterial(const std::wstring& name) {
    const auto found = materials_.find(name);
    return found != materials_.end() ? *found->second.material : enter(std::make_unique<Material>(name));
}

void Model::mergeMaterials(Material&, std::span<Material* const>) {}
void Model::buildShadows(const Lighting&, Reporter&, const Extent<3>&) {}
bool Model::shadowed(const Point<3>&, int) const { return false; }
bool Model::exportFaces(std::span<const Material* const>, const std::filesystem::path&) const {
    return false;
}
std::unique_ptr<DirectXModel> Model::DxModel() const { return nullptr; }

}  // namespace Zuv
