#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "platform/image.h"
#include "tvlmain/cutout/floatingcutoutitem.h"
#include "tvlmain/cutoutscene/blurredcutout.h"
#include "tvlmain/cutoutscene/cutoutlook.h"
#include "tvlmain/program.h"
#include "zuvtarve/directxmodel.h"

namespace Platform {
class OffscreenGL;
}
// Draws something small the same way. Drivers prepare at the first time what all others need.
void TryCutoutDrawing(const Platform::OffscreenGL& gl);

// A picture or a model that is drawn over a view as it would stand in the picture. Throws Zuv::ZuvError where
// OpenGL fails. Main thread only.
class CutoutScene : public Zuv::Handlable {
public:
    explicit CutoutScene(const CutoutSource& source);
    ~CutoutScene() override;

    bool isFor(const CutoutSource& other) const;
    bool isEmpty() const { return !source.image && !mesh; }  // a model may have nothing to draw

    struct Placing {
        Zuv::NonUniformTransform<3> toWorld;  // from the cutout's own coordinates
        Zuv::Extent<3> shown;                 // as in a SurfaceFrame
        CutoutTools tools;                    // with which it is placed
    };
    // The part of the view in which it can be seen.
    Zuv::IntExtent footprint(const VumoViewBase& view, const Placing& placing,
                             const CutoutSettings& settings) const;
    // That part of the view: clear where there is nothing of the cutout.
    Platform::Image render(const VumoViewBase& view, const Zuv::IntExtent& part, const Placing& placing,
                           const CutoutSettings& settings);

private:
    // In points of a window, to each side. Over a panorama's faces it may go to one point: then in steps.
    struct Blur {
        Zuv::Vector<2> toEachSide;
        std::vector<BlurStep> steps;
    };
    std::array<Zuv::Point<3>, 8> cornersInWorld(const Placing& placing) const;
    Zuv::IntExtent footprintIn(const VumoViewBase& window, const Placing& placing,
                               const Zuv::Vector<2>& around) const;
    void draw(const VumoViewBase& view, const Zuv::IntExtent& part, const Placing& placing,
              const CutoutSettings& settings, const Blur& blur, RgbaPixel* pixels);
    void drawOnFaces(const VumoViewBase& view, const Zuv::IntExtent& part, const Placing& placing,
                     const CutoutSettings& settings, RgbaPixel* pixels);
    CutoutLook lookOf(const Placing& placing, const CutoutSettings& settings) const;
    void usePicture(const CutoutLook& look);
    void drawPicture(const Zuv::Extent<3>& shown) const;
    void drawPlaneAround() const;
    void drawModel(const CutoutLook& look, const Placing& placing);
    void light(const Zuv::NonUniformTransform<3>& toWorld, const Zuv::Vector<3>& towards) const;
    bool repeats(const Zuv::RasterData& image) const;
    unsigned textureOf(const Zuv::RasterData& image);

    const CutoutSource source;
    const Zuv::Extent<3> box;  // in its own coordinates; a picture's is flat
    const std::unique_ptr<const Zuv::DirectXModel> mesh;

    unsigned picture = 0, tint = 0;  // textures, 0 for none
    std::optional<CutoutLook> pictureLook, tintLook;
    double pictureRight = 1, pictureBottom = 1;  // the part of its texture that the picture takes
    std::map<const Zuv::RasterData*, unsigned> materialTextures;

    // For one drawing, and then for the next: fresh memory would take longer than to work in it.
    DrawnCutout drawn;                                 // for its blur or its line
    std::vector<float> before;                         // what hides it
    std::array<std::vector<RgbaPixel>, 6> facePixels;  // of a panorama
};
