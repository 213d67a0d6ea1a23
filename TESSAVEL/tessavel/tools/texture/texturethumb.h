#pragma once

#include <tuple>

#include "platform/image.h"
#include "tessavel/tools/previewedpicture.h"
#include "toolkit/thumbsettings.h"
#include "tvlmain/texture/texturesettings.h"

// Shows the texture of the settings. An image shows whole, with a cross at the point that lies where the
// texture is placed: it can be dragged.
class TextureThumb final : public ThumbSettings {
public:
    static constexpr const char* ClassId = "tessavel.texture.thumb";
    explicit TextureThumb(Platform::Object made) : ThumbSettings(made) {}

    Zuv::Point<2> hookPoint() const override;
    void setHookPoint(const Zuv::Point<2>& hook) override;

private:
    void draw(Platform::Context& context) override;
    int hitTest(Platform::Point where) override;
    bool track(int part, Platform::Point where) override;

    void render(const TextureSettings& texture, const TextureImages& images);
    double imageScale(const RasterTexture& image) const;  // its pixels for each point of the view
    PreviewedPicture placed(const RasterTexture& image) const;

    // What the image shows.
    using Noise = std::tuple<float, float, bool, float, float, bool, float, double, double, double, float>;
    using Threshold = std::tuple<bool, float, float, float>;
    using Shown = std::tuple<int, int, int, Noise, Threshold, double, bool, bool, bool, bool, bool,
                             Zuv::Handle<RasterTexture>, Zuv::Handle<CubeTexture>, Zuv::Handle<RasterTexture>,
                             Zuv::Handle<CubeTexture>>;
    Shown shown;
    Platform::Image picture;
};
