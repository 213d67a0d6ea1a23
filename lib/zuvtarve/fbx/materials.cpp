/*
 * Gives each pair of material and texture from the scene its own material in the model, with a
 * unique name, a colour and a picture. The pair is looked up first; on a miss the colour comes
 * from the material's properties and the picture from the given texture or else from the
 * material's parts. Surfaces, loaded pictures and the numbers used in names are kept in the
 * reader, so later calls build on earlier ones. Faces without a material get one too, named after
 * their node or one above it.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/srgb.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/fbx/reader.h"

namespace Zuv::Fbx {

namespace {

constexpr std::wstring_view ProxyPrefix = L"ProxyObject_";

// Parts outside 0 to 1 are cut to that range: 1.5 becomes 1 and -0.2 becomes 0. ColourOf does this
// before forScreen converts the result.
Rgb ToColour(const Vector<3>& v) {
    const auto channel = [](double value) { return std::clamp(value, 0.0, 1.0); };
    return {channel(v.x), channel(v.y), channel(v.z)};
}

// Compares the square of the distance, which itself must be below 0.0001. So a 0.8 stored in
// single precision, off by about 0.00000001, still counts as 0.8.
bool Near(const Vector<3>& a, const Vector<3>& b) { return dot(a - b, a - b) < 1e-8; }

// What the colour of a surface is called, and where its picture belongs, in classic materials and in those
// that newer renderers brought.
constexpr struct {
    std::string_view colour, picture;
} SurfaceColours[] = {
    {"DiffuseColor", "DiffuseColor"},
    {"Maya|baseColor", "Maya|baseColor"},
    {"Maya|base_color", "Maya|TEX_color_map"},
    {"3dsMax|Parameters|base_color", "3dsMax|Parameters|base_color_map"},
};

// As programs write it who know of no colour.
bool IsUntouched(const Object& material, const Vector<3>& diffuse) {
    // The defaults passed here equal the values compared with, so a property that the material
    // lacks counts as untouched.
    return Near(diffuse, {0.8, 0.8, 0.8}) && Near(material.vector("EmissiveColor", {}), {}) &&
           Near(material.vector("AmbientColor", {0.2, 0.2, 0.2}), {0.2, 0.2, 0.2}) &&
           material.real("EmissiveFactor", 1) == 1 && material.real("AmbientFactor", 1) == 1 &&
           material.real("DiffuseFactor", 1) == 1;
}

// Known names come first, in the table's order; only then does the first property of a colour type
// count. Null when there is neither.
const Element* SurfaceColour(const Object& material) {
    for (const auto& known : SurfaceColours)
        if (const Element* const property = material.property(known.colour)) return property;
    for (const Element& list : material.element->children) {
        if (!list.name.starts_with("Properties")) continue;
        for (const Element& property : list.children) {
            const std::string_view type = property.value(1).text();
            if (type == "Color" || type == "ColorRGB" || type == "ColorRGBA" || type == "ColorAndAlpha")
                return &property;
        }
    }
    return nullptr;
}

// An empty result makes surfaceFor leave the colour of the new material as addMaterial set it.
std::optional<Rgb> ColourOf(const Object& material, bool isProxy) {
    if (IsClassicMaterial(*material.element)) {
        const Vector<3> diffuse =
            material.vector("DiffuseColor", material.vector("Diffuse", {0.8, 0.8, 0.8}));
        if (isProxy && IsUntouched(material, diffuse)) return {};
        return ToColour(diffuse);
    }
    const Element* const property = SurfaceColour(material);
    if (!property) return {};
    const std::size_t first = FirstPropertyValue(*property);
    return ToColour({property->value(first).real(), property->value(first + 1).real(),
                     property->value(first + 2).real()});
}

// Works in two rounds: first pictures linked to a property of the table, in the table's order and
// not that of the links, then the rest. A link that leads to no texture is passed over, so a later
// one still gets its chance.
const Object* SurfaceTexture(const Object& material) {
    // Of several pictures on top of each other the lowest counts.
    const auto textureOf = [](const Link& part) {
        const Object* const texture =
            part.object->kind == "LayeredTexture" ? part.object->firstPart("Texture") : part.object;
        return texture && texture->kind == "Texture" ? texture : nullptr;
    };
    for (const auto& known : SurfaceColours)
        for (const Link& part : material.parts)
            if (part.property == known.picture)
                if (const Object* const texture = textureOf(part)) return texture;
    // Where the colour has a place of its own, pictures elsewhere show bumps, gloss or the like.
    const bool isKnown = IsClassicMaterial(*material.element) || material.property("DiffuseColor");
    for (const Link& part : material.parts)
        if (!isKnown || part.property.empty())
            if (const Object* const texture = textureOf(part)) return texture;
    return nullptr;
}

// The names of a picture's file, the most exact one first.
std::vector<std::string_view> FileNames(const Element& picture) {
    std::vector<std::string_view> names;
    for (const char* child : {"FileName", "Filename", "RelativeFilename"})
        if (const Element* const name = picture.find(child)) names.push_back(name->value(0).text());
    // The type may stand in the second or the third entry of a property, so both are tested. These
    // names come last and are tried last by loadTexture.
    for (const Element& list : picture.children)
        if (list.name.starts_with("Properties"))
            for (const Element& property : list.children)
                if (property.value(1).text() == "XRefUrl" || property.value(2).text() == "XRefUrl")
                    names.push_back(property.value(FirstPropertyValue(property)).text());
    return names;
}

// Of a file that lies in the model's own: as it is, or in letters for every six bits of it.
std::string EmbeddedFile(const Element& content) {
    std::string file;
    for (const Value& value : content.values) {
        if (value.kind() == Value::Bytes) file += value.bytes();
        // Bits gather here until there are eight. For "TW" the digits are 19 and 22, so bits is 19
        // * 64 + 22 = 1238 and count is 12; 1238 >> 4 is 77, the letter M, and 4 bits wait for the
        // next letter. Bits already written stay above the others, and the cast to char drops
        // them.
        std::uint32_t bits = 0;
        int count = 0;
        for (char letter : value.text()) {
            constexpr std::string_view digits =
                "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
            const auto digit = digits.find(letter);
            // Line breaks and the = signs at the end carry no bits.
            if (digit == digits.npos) continue;
            bits = bits << 6 | static_cast<std::uint32_t>(digit);
            count += 6;
            if (count < 8) continue;
            count -= 8;
            file += static_cast<char>(bits >> count);
        }
    }
    return file;
}

}  // namespace

// The key is the pair as given, even when the texture is then found through the material. So a
// material asked for both with and without a texture becomes two in the model, say Wood and Wood
// 1.
const FbxReader::Surface& FbxReader::surfaceFor(const Object* material, const Object* texture,
                                                const std::wstring& otherName) {
    const auto [place, isNew] = surfaces_.try_emplace({material, texture});
    Surface& surface = place->second;
    if (!isNew) return surface;

    std::wstring name = otherName;
    std::optional<Rgb> colour;
    if (material) {
        name = Utf8ToWide(material->name());
        const bool isProxy = name.starts_with(ProxyPrefix);
        if (isProxy) name.erase(0, ProxyPrefix.size());
        colour = ColourOf(*material, isProxy);
        if (!texture) texture = SurfaceTexture(*material);
    }
    if (texture) {
        // A picture that failed to load is kept as an empty handle, so it is neither searched for
        // nor reported again.
        const auto [loaded, isFirst] = textures_.try_emplace(texture);
        if (isFirst) loaded->second = loadTexture(*texture);
        surface.texture = loaded->second;
        surface.onTexture = mappingOf(*texture);
    }
    // The material has to be added before unusedName is called again, since that looks only at
    // what the model already holds.
    surface.name = unusedName(name);
    Material& added = model_->addMaterial(surface.name);
    if (colour) added.colour = forScreen(*colour);
    added.texture = surface.texture;
    return surface;
}

// As Blender's Mapping nodes do it to points, which is how one gets them: larger, then turned, then moved.
// The file has the size the other way round, and the angle too, in radians.
Placement FbxReader::mappingOf(const Object& texture) const {
    if (!scene_.isByBlender()) return {};
    const Vector<3> size = texture.vector("Scaling", {1, 1, 1});
    // A size of 2 scales by 0.5; a size of 0 has no reciprocal and leaves the scale at 1.
    const auto times = [](double part) { return part != 0 ? 1 / part : 1; };
    // A quarter turn, pi / 2 in the file, becomes -90 degrees.
    const double angle = -texture.vector("Rotation", {}).z * 180 / std::numbers::pi;
    const Vector<3> move = texture.vector("Translation", {});
    // The order matters: if the move came first, it would be scaled and turned as well.
    return Placement::scale({times(size.x), times(size.y), 1}) * Placement::turn({0, 0, angle}) *
           Placement::move({move.x, move.y, 0});
}

// Blender's are the strength of light.
Rgb FbxReader::forScreen(const Rgb& colour) const {
    if (!scene_.isByBlender()) return colour;
    return {SrgbFromLight(colour.red), SrgbFromLight(colour.green), SrgbFromLight(colour.blue)};
}

// If Wood is taken, this tries Wood 1, then Wood 2. The last number is remembered for each name,
// so a long row of equal names doesn't count from 1 again each time.
std::wstring FbxReader::unusedName(const std::wstring& name) {
    std::wstring result = name;
    for (int& number = lastNumbers_[name]; model_->materials().count(result);)
        result = FormatWideString(L"%ls %d", name, ++number);
    return result;
}

// For faces whose material the node doesn't have.
const std::wstring& FbxReader::nameForMissing(const Object& node, int index) {
    const std::wstring base = baseName(node);
    // Nodes with the same base name share one material for each index.
    const auto [place, isNew] = missing_.try_emplace({base, index});
    if (isNew) {
        place->second = unusedName(FormatWideString(MessageText(15999), base, index));
        model_->addMaterial(place->second);
    }
    return place->second;
}

// That of the part of the scene to which the node belongs.
std::wstring FbxReader::baseName(const Object& node) const {
    const auto parentOf = [](const Object& child) -> const Object* {
        for (const Link& owner : child.owners)
            if (owner.object->kind == "Model" && owner.property.empty()) return owner.object;
        return nullptr;
    };
    const Object* top = &node;
    std::wstring endings;
    // Climbs until the parent is itself at the top. In a chain A, B, C from the top down, C gives
    // B's name with one ending, while B and A give their own names without any. The limit ends the
    // climb even if owners form a ring.
    for (int level = 0; level < DeepestLevel; ++level) {
        const Object* const parent = parentOf(*top);
        if (!parent || !parentOf(*parent)) break;
        top = parent;
        endings += MessageText(15998);
    }
    std::wstring name = Utf8ToWide(top->name());
    // Cuts at the last bracket, so Head[2] becomes Head. Names with the beginning tested here keep
    // theirs.
    if (const auto bracket = name.rfind(L'['); bracket != name.npos && !name.starts_with(L"Subregion  ["))
        name.erase(bracket);
    return name + endings;
}

// Tries the picture embedded in the video first, then the file names, the texture's own before the
// video's. If nothing loads, the first name that isn't empty is noted in leftOut_.
Handle<ImageTexture> FbxReader::loadTexture(const Object& texture) {
    checkpoint_();
    const Object* const video = texture.firstPart("Video");
    if (video)
        if (const Element* content = video->element->find("Content"))
            if (auto embedded = ImageTexture::load(EmbeddedFile(*content))) return embedded;
    std::wstring firstName;
    for (const Object* named : {&texture, video}) {
        if (!named) continue;
        for (std::string_view utf8 : FileNames(*named->element)) {
            const std::wstring name = Utf8ToWide(utf8);
            // Both folders are tried for one name before a less exact name gets its turn.
            for (const std::filesystem::path& folder : {folder_, media_})
                if (auto loaded = ImageTexture::load(FindTextureFile(folder, name))) return loaded;
            if (firstName.empty()) firstName = name;
        }
    }
    leftOut_.addPicture(firstName);
    return {};
}

}  // namespace Zuv::Fbx
