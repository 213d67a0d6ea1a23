#pragma once

#include <cstdlib>
#include <filesystem>

#include "platform/imagefile.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/testing/coverall.h"
#include "tvlmain/texture/textureplacement.h"

// What the program keeps between strokes.
class KeptPlacements final : public TexturePlacements {
public:
    KeptPlacements() { install(); }
    const VumoDocument* document() override { return document_; }
    TexturePlacement placement() override { return placement_; }
    PixelPoint start() override { return start_; }
    void setPlacement(const TexturePlacement& placement, VumoDocument& document, PixelPoint start) override {
        start_ = start;
        placement_ = placement;
        document_ = &document;
    }

private:
    const VumoDocument* document_ = nullptr;
    TexturePlacement placement_;
    PixelPoint start_;
};

// For people to look at, in the folder GALLERY.
inline void SavePicture(VumoDocument& document, const std::string& name) {
    const char* const folder = std::getenv("GALLERY");
    if (!folder) return;
    std::vector<std::uint8_t> bytes;
    for (int y = 0; y < document.height(); ++y)
        for (int x = 0; x < document.width(); ++x) {
            const RgbaPixel p = document.compositeColourAt(x, y);
            bytes.insert(bytes.end(), {p.red, p.green, p.blue, p.alpha});
        }
    Platform::ImageExporter(Platform::operator""_code("PNGf", 4),
                            std::filesystem::path(folder) / (name + ".png"))
        .write(Platform::Image::owning(std::move(bytes), {document.width(), document.height()}));
}

// Textures painted on the sample pictures.
class TextureTools : public StagesOnPicture {
protected:
    void open(const char* file) {
        ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::Read,
                                      std::filesystem::path(TEST_DATA) / "../../../../samples" / file),
                  0);
        useEmptyLayer();
    }
    void paintAll(const Zuv::Handle<TextureTool>& tool, PixelPoint start) {
        SetCurrentTextureTool(tool);
        paint(Zuv::MakeHandle<CoverAll>(), {{start.x, start.y}});
    }

    KeptPlacements placements;
};
