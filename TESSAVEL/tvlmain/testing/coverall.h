#pragma once

#include "tvlmain/testing/strokes.h"
#include "zuvvumo/tilebitmapaccess.h"

// Covers an area evenly with each point of a run. Without an area it is the whole picture.
class CoverAll final : public Applicator {
public:
    explicit CoverAll(float byHowMuch = 1, const Zuv::IntExtent& itsArea = {})
        : coverage(byHowMuch), area(itsArea) {}

    bool addPoint(VumoDocument& document, VumoViewBase&, const StrokePoint&) override {
        const Zuv::IntExtent all({0, 0}, {document.width() - 1, document.height() - 1});
        const Zuv::IntExtent covered = area.isEmpty() ? all : area;
        const std::vector<float> row(covered.max.x - covered.min.x + 1, coverage);
        for (int y = covered.min.y; y <= covered.max.y; ++y)
            applyCoverageRow(document, covered.min.x, y, 0, int(row.size()), row.data());
        return true;
    }
    void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>&) override {}
    void activate() override {}
    int undoMessage() const override { return effect ? effect->undoMessage() : 0; }
    Zuv::Handle<Thumb> makeMark(ThumbInfo&) override { return {}; }

private:
    const float coverage;
    const Zuv::IntExtent area;
};

// A picture whose pixels a test makes up, and stages that work on all of it.
class StagesOnPicture : public Strokes {
protected:
    void SetUp() override {
        Strokes::SetUp();
        SetCurrentRecolourTool(nullptr);
    }

    // pixel(x, y) gives each pixel's colour.
    template <class Pixel>
    void makePicture(int width, int height, Pixel pixel, int kind = NewDocumentParams::Plan) {
        if (document.width() != 0) document.reset();
        ASSERT_EQ(document.createNew(BlankParams(width, height, kind)), 0);
        fill(document.baseColour, pixel);
        useEmptyLayer();
    }
    template <class Plane, class Pixel>
    void fill(const Zuv::Handle<Plane>& plane, Pixel pixel) {
        TileBitmapAccess<typename Plane::Pixel> pixels(plane);
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) pixels.write(x, y, pixel(x, y));
    }
    // Makes the base planes the picture that is seen, and paints in a layer above them from now on.
    void useEmptyLayer() {
        document.layers.clear();
        document.prepareForEditing();
        document.layers.emplace_back();
        document.currentLayer = 1;
    }

    void cover(float coverage = 1, const Zuv::IntExtent& area = {}) {
        paint(Zuv::MakeHandle<CoverAll>(coverage, area), {StrokePoint{}});
    }
    // What was painted there, without what lies below.
    RgbaPixel painted(int x, int y) {
        TileHandle tile;
        const DocumentLayer* const layer = document.currentLayerRecord();
        if (!layer || !layer->colour) return {};
        return *layer->colour->pixelForRead(x, y, tile);
    }
};
