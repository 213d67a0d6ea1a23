#pragma once

#include <string>
#include <vector>

#include "tvlmain/grain/grain.h"

// The grains of all styles in a category, or in a whole library. With each stroke comes the next one's turn.
class StyleGrain final : public GrainTool {
public:
    // Looks among the open libraries. Without one of that name, or after a cancel, it may hold few grains or
    // none: then it leaves marks alone.
    StyleGrain(const std::wstring& library, const std::wstring& categoryPath);

    bool isEmpty() const { return grains.empty(); }
    bool readImagesAgain();  // if their files were written since; whether there are others now

    int requirements() const override { return GoesByPicture | SeesPaint; }  // or by whose turn it is
    void beginStroke(int x, int y, VumoDocument& document) override;
    void endStroke() override;
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return grains.empty() || current()->sharesRows(); }
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) override;
    Zuv::Handle<Thumb> thumbnail(ThumbInfo& info) override;

private:
    GrainTool* current() const;  // null without any

    struct Grain {
        GrainSettings settings;
        GrainImages images;
        Zuv::Handle<GrainTool> tool;
    };
    std::vector<Grain> grains;
};

// Has all style grains begin with their first style again.
void RestartStyleGrainTurn();
