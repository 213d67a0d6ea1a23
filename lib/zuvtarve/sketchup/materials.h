#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "zuvcore/quark.h"
#include "zuvtarve/sketchup/interfaces.h"
#include "zuvtarve/smoothmodel.h"

namespace Zuv {

// A private folder for the textures that the library writes out. It goes with this object.
class SkpTextureFolder {
public:
    SkpTextureFolder();
    ~SkpTextureFolder();
    SkpTextureFolder(const SkpTextureFolder&) = delete;
    SkpTextureFolder& operator=(const SkpTextureFolder&) = delete;

    const std::filesystem::path& path() const { return path_; }  // empty when there is none

private:
    std::filesystem::path path_;
};

// Makes the model's materials of those in the document, one for each texture that a material has on different
// things. The results are names of the model's materials, or no name.
class SkpMaterials {
public:
    SkpMaterials(const std::filesystem::path& file, std::wstring modelName, SmoothModel& model,
                 ISkpTextureWriter2& writer)
        : file_(file), modelName_(std::move(modelName)), model_(model), writer_(writer) {}

    struct OfFace {
        Quark name;
        bool fromBack = false;
    };
    OfFace ofFace(const ISkpFace& face);
    Quark ofGroup(const ISkpGroup& group);
    Quark ofInstance(const ISkpComponentInstance& instance);
    Quark ofDefinition(const ISkpComponentDefinition& definition);  // without a texture
    Quark ofImage(const ISkpImage& image);

private:
    template <class Write>
    void writeTexture(long handle, const std::wstring& originalName, const wchar_t* call, Write write);
    std::wstring textureName(const ISkpMaterial& material) const;
    Handle<TextureData> texture(long handle) const;
    Quark modelMaterial(const ISkpMaterial& material, long handle);

    const std::filesystem::path& file_;
    const std::wstring modelName_;
    SmoothModel& model_;
    ISkpTextureWriter2& writer_;
    SkpTextureFolder folder;
    std::map<std::wstring, std::map<long, Quark>> made;  // by SketchUp's name, then by the texture's handle
    std::map<long, std::filesystem::path> textureFiles;  // empty for a texture that can't be written
};

}  // namespace Zuv
