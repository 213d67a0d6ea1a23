/*
 * Makes materials of the model from those on faces, groups, instances, definitions and images. For
 * a textured object the writer first gives a handle, then the texture is written to a private
 * folder, and then the material is made; the order matters, because making it loads the written
 * file. Materials are remembered by SketchUp's name and the handle, so objects that agree in both
 * share one. Pictures go by their path instead, in a table that all models share.
 */
#include "zuvtarve/sketchup/materials.h"

#include <sys/stat.h>

#include <cerrno>
#include <mutex>

#include "platform/folders.h"
#include "zuvcore/pathtext.h"
#include "zuvtarve/imagetexture.h"
#include "zuvtarve/sketchup/calls.h"

namespace Zuv {

namespace {

std::wstring Numbered(const wchar_t* format, const std::wstring& base, int n) {
    return FormatWideString(format, base, n);
}

// Pictures keep the names they once got, in whatever model they appear.
std::wstring ImageMaterialName(const std::wstring& path) {
    static std::mutex oneAtATime;
    // Not destroyed at exit, so it stays usable while other static objects are torn down. The lock
    // is needed because readers in several threads share it.
    static auto& paths = *new std::map<std::wstring, std::wstring>;  // by name
    const std::lock_guard lock(oneAtATime);
    const std::wstring base = L"* " + path.substr(path.find_last_of(L"/\\") + 1);
    std::wstring name = base;
    // Stops at a name that is free or already belongs to this path. If a/wood.jpg has "*
    // wood.jpg", b/wood.jpg gets "* wood.jpg_1", and both get the same again next time.
    for (int n = 1; paths.try_emplace(name, path).first->second != path; ++n)
        name = Numbered(L"%ls_%d", base, n);
    return name;
}

}  // namespace

SkpTextureFolder::SkpTextureFolder() {
    const std::filesystem::path parent = Platform::folderPath(Platform::Folder::Temporary);
    const std::string name = "skpTextures";
    std::filesystem::path candidate = parent / name;
    // mkdir fails if the name exists, so a folder of someone else is not taken over. The names
    // tried are skpTextures, skpTextures0, skpTextures1 and so on.
    for (int n = 0; ::mkdir(candidate.c_str(), 0700) != 0; ++n) {
        // On other failures the path stays empty, and the model is read without textures.
        if (errno != EEXIST) return;
        candidate = parent / (name + std::to_string(n));
    }
    path_ = candidate;
}

SkpTextureFolder::~SkpTextureFolder() {
    std::error_code nobodyAsks;
    // The overload with an error code reports failure without throwing, as a destructor must not
    // throw.
    if (!path_.empty()) std::filesystem::remove_all(path_, nobodyAsks);
}

// ---- Textures

// Once for each handle.
template <class Write>
void SkpMaterials::writeTexture(long handle, const std::wstring& originalName, const wchar_t* call,
                                Write write) {
    // The entry starts with an empty path, which stays if writing fails, so a texture that can't
    // be written is not tried again.
    const auto [place, isNew] = textureFiles.try_emplace(handle);
    if (!isNew || folder.path().empty()) return;
    // The folders go first, so that a dot in one of them isn't taken for an extension. With handle
    // 7, maps.old/brick.jpg becomes 7.jpg.
    const std::wstring lastPart = originalName.substr(originalName.find_last_of(L"/\\") + 1);
    const std::size_t dot = lastPart.rfind(L'.');
    const std::wstring extension = dot == std::wstring::npos ? L"" : lastPart.substr(dot);
    const std::filesystem::path file = folder.path() / PathFromText(std::to_wstring(handle) + extension);
    const bool written = Checked(file_, call, [&] {
        try {
            write(file);
            return true;
        } catch (const SkpError& error) {
            // These two results cost just the texture. Others go on to Checked, which turns them
            // into a BadFile that names the call.
            if (error.result != SkpError::NotExported && error.result != SkpError::Unspecified) throw;
            return false;
        }
    });
    if (written) place->second = file;
}

std::wstring SkpMaterials::textureName(const ISkpMaterial& material) const {
    // Called for handles other than 0, where a texture must exist. The handle is copied, since
    // Needed returns a reference to a temporary.
    const auto texture = Needed(Checked(file_, L"get_Texture", [&] { return material.get_Texture(); }));
    return Checked(file_, L"get_Filename", [&] { return texture->get_Filename(); });
}

Handle<TextureData> SkpMaterials::texture(long handle) const {
    const auto file = textureFiles.find(handle);
    return handle == 0 || file == textureFiles.end() || file->second.empty()
               ? nullptr
               : ImageTexture::load(file->second);
}

// ---- Materials

SkpMaterials::OfFace SkpMaterials::ofFace(const ISkpFace& face) {
    // The front wins; the back is asked when the front has no material. Geometry uses fromBack to
    // pick the matching texture coordinates.
    for (const bool front : {true, false}) {
        const auto material = front ? face.get_FrontMaterial() : face.get_BackMaterial();
        if (!material) continue;
        const long handle = Checked(file_, L"LoadFace", [&] { return writer_.LoadFace(face, front); });
        if (handle != 0)
            writeTexture(handle, textureName(*material), L"WriteTextureFileFromFace",
                         [&](const auto& file) { writer_.WriteTextureFileFromFace(face, front, file); });
        return {modelMaterial(*material, handle), !front};
    }
    return {};
}

Quark SkpMaterials::ofGroup(const ISkpGroup& group) {
    if (!group.get_HasMaterial()) return {};
    const auto material = Needed(group.get_Material());
    const long handle = Checked(file_, L"LoadGroup", [&] { return writer_.LoadGroup(group); });
    if (handle != 0)
        writeTexture(handle, textureName(*material), L"WriteTextureFileFromGroup",
                     [&](const auto& file) { writer_.WriteTextureFileFromGroup(group, file); });
    return modelMaterial(*material, handle);
}

Quark SkpMaterials::ofInstance(const ISkpComponentInstance& instance) {
    if (!instance.get_HasMaterial()) return {};
    const auto material = Needed(instance.get_Material());
    const long handle =
        Checked(file_, L"LoadComponentInstance", [&] { return writer_.LoadComponentInstance(instance); });
    if (handle != 0)
        writeTexture(
            handle, textureName(*material), L"WriteTextureFileFromComponentInstance",
            [&](const auto& file) { writer_.WriteTextureFileFromComponentInstance(instance, file); });
    return modelMaterial(*material, handle);
}

Quark SkpMaterials::ofDefinition(const ISkpComponentDefinition& definition) {
    if (!Tried([&] { return definition.get_HasMaterial(); }).value_or(false)) return {};
    // The writer has no call for definitions, so the handle is 0 and the material gets its colour
    // alone.
    return modelMaterial(*Needed(definition.get_Material()), 0);
}

Quark SkpMaterials::modelMaterial(const ISkpMaterial& material, long handle) {
    const std::wstring original = Tried([&] { return material.get_Name(); }).value_or(L"");
    if (original.empty()) return {};
    // A reference into the map, filled at the end. One SketchUp material with two textures has two
    // handles here and becomes two materials.
    Quark& result = made[original][handle];
    if (result) return result;

    // A leading star gives way to the model's name: "*3" in the model Chair becomes "Chair3".
    const std::wstring base = original[0] == L'*' ? modelName_ + original.substr(1) : original;
    std::wstring name = base;
    // If "Brick" is taken, "Brick 1" is tried, then "Brick 2".
    for (int n = 1; model_.materials().contains(name); ++n) name = Numbered(L"%ls %d", base, n);
    const std::uint32_t packed = material.get_Color();
    // For 0x0080FF red is 255 / 255 = 1, green 128 / 255, about 0.5, and blue 0.
    const auto channel = [&](int shift) { return (packed >> shift & 0xFF) / 255.0; };
    model_.addMaterial(name, {channel(0), channel(8), channel(16)}, false, true, texture(handle));
    return result = Quark(name);
}

Quark SkpMaterials::ofImage(const ISkpImage& image) {
    const long handle = Checked(file_, L"LoadImage", [&] { return writer_.LoadImage(image); });
    const std::wstring path = Checked(file_, L"get_Path", [&] { return image.get_Path(); });
    if (handle != 0)
        writeTexture(handle, path, L"WriteTextureFileFromImage",
                     [&](const auto& file) { writer_.WriteTextureFileFromImage(image, file); });
    const std::wstring name = ImageMaterialName(path);
    // A picture that appears again in this model keeps the material and texture of its first use.
    if (!model_.materials().contains(name)) model_.addMaterial(name).texture = texture(handle);
    return Quark(name);
}

}  // namespace Zuv
