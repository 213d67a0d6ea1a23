#pragma once

#include <array>
#include <filesystem>
#include <string>
#include <string_view>

#include "zuvcore/filestamp.h"
#include "zuvtarve/texture.h"

// What the readers' textures have in common: an image, laid on each face by a transform of its own.
namespace Zuv {

class Model;

class ImageTexture : public TextureData {
public:
    // Null when the file holds no picture.
    static Handle<ImageTexture> load(const std::filesystem::path& file);
    static Handle<ImageTexture> load(const std::string& contents);  // of such a file

    RasterData* raster() const { return raster_.get(); }
    bool isOutdated() const;  // somebody has written its file since

    std::uint32_t texelAt(const Point<2>& uv) const override { return raster_->texelAt(uv); }
    Handle<TextureReference> makeReference(const TextureHelper& helper, std::uint32_t tag) const override;
    // As it lies where the transform takes points of the model to texture coordinates.
    Handle<TextureReference> makeReference(const NonUniformTransform<3>& toTexture) const;

private:
    explicit ImageTexture(Handle<RasterData> raster) : raster_(std::move(raster)) {}

    Handle<RasterData> raster_;
    std::filesystem::path file_;  // none when the model has brought it along
    FileStamp fileStamp_;
};

// Whether one of the pictures that the model named is.
bool HasOutdatedPictures(const Model& model);

// The transform for a triangle that was read: it takes points of the model to texture coordinates, and the
// corners to the given ones. The corners are `scale` times as large as the model.
NonUniformTransform<3> TextureTransform(double scale, const std::array<Point<3>, 3>& corners,
                                        const std::array<Vector<3>, 3>& coordinates);

// The picture that a model names, often as it was called on another computer: by the whole name as seen from
// the model's folder, then ignoring case, then by its last part in that folder, then by its last ones in
// those around, then by its last part in folders for pictures there and beside it. Empty when there is none.
std::filesystem::path FindTextureFile(const std::filesystem::path& modelFolder, std::wstring_view name);

}  // namespace Zuv
