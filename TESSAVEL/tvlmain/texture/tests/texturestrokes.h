/*
 * Paints textures on documents for tests and keeps in memory the placement that one stroke leaves
 * to the next. TextureTools makes a texture tool current and then paints a stroke from a given
 * pixel; KeptPlacements records document, placement and start together when they are set.
 */
#pragma once

#include <filesystem>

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
    // Placement and start keep their last values, so they mean something only while document()
    // isn't null.
    void forget() { document_ = nullptr; }

private:
    const VumoDocument* document_ = nullptr;
    TexturePlacement placement_;
    PixelPoint start_;
};

// Textures painted on the sample pictures.
class TextureTools : public StagesOnPicture {
protected:
    void open(const char* file) {
        // A failed read leaves only this helper, so the caller goes on, without the empty layer.
        ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::Read,
                                      std::filesystem::path(TEST_DATA) / "../../../../samples" / file),
                  0);
        useEmptyLayer();
    }
    void paintAll(const Zuv::Handle<TextureTool>& tool, PixelPoint start) {
        // The stroke isn't told its texture, so the tool must be current before painting begins.
        SetCurrentTextureTool(tool);
        paint(Zuv::MakeHandle<CoverAll>(), {{start.x, start.y}});
    }

    KeptPlacements placements;
};
