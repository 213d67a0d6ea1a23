#pragma once

#include <tuple>

#include "platform/image.h"
#include "tessavel/tools/previewedpicture.h"
#include "toolkit/thumbsettings.h"
#include "tvlmain/grain/grain.h"

// Shows the grain of the settings. That of a picture shows whole, with a cross at the point that lies in the
// corner of what is painted: it can be dragged.
class GrainThumb final : public ThumbSettings {
public:
    static constexpr const char* ClassId = "tessavel.grain.thumb";
    explicit GrainThumb(Platform::Object made) : ThumbSettings(made) {}

    Zuv::Point<2> hookPoint() const override;
    void setHookPoint(const Zuv::Point<2>& hook) override;

private:
    void draw(Platform::Context& context) override;
    int hitTest(Platform::Point where) override;
    bool track(int part, Platform::Point where) override;

    void render(const GrainSettings& grain, const GrainImages& images);
    std::vector<std::uint8_t> renderPicture(const GrainSettings& grain, RasterTexture& picture) const;
    double pictureScale(const RasterTexture& picture) const;  // its pixels for each point of the view
    PreviewedPicture placed(const RasterTexture& picture) const;

    // What the image shows.
    using Shown = std::tuple<int, int, int, float, float, float, bool, double, bool, bool,
                             Zuv::Handle<RasterTexture>, Zuv::Handle<CubeTexture>>;
    Shown shown;
    Platform::Image image;
};
