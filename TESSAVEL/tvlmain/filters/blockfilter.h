#pragma once

#include <array>
#include <memory>
#include <vector>

#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/stages/surroundings.h"

// Names the undo step of every filter.
inline constexpr int FilterUndoMessage = 1205;

// The picture that filters read: as it was loaded, or as it was when the stroke began.
Zuv::Handle<RgbaBitmap> FilterSource(VumoDocument& document, bool restore);

// Where only the current layer shows, the picture is as opaque as the layer lets it be. What filters make of
// it goes into that layer, which must hold as much as if it were shown in full.
class ShownInFull {
public:
    ShownInFull() { make(1); }
    ShownInFull(VumoDocument& document, bool restore);  // for that source

    std::uint8_t operator()(std::uint8_t alpha) const { return alphas[alpha]; }
    RgbaPixel operator()(RgbaPixel p) const { return {p.red, p.green, p.blue, alphas[p.alpha]}; }
    bool changes() const { return alphas[254] != 254; }

private:
    void make(float opacity);
    std::array<std::uint8_t, 256> alphas;
};

// A filter that looks around each pixel. It works on whole blocks, each when the stroke first comes there,
// and keeps them until the stroke ends: so no pixel is filtered twice.
class BlockFilter : public EffectTool {
public:
    void beginStroke(int x, int y, VumoDocument& document) override;
    void endStroke() override;
    void processRow(StageRow& row, int first, int end) override;
    void processRows(const StageRows& rows, const StageRows::Work& toProcessRow) override;
    int undoMessage() const override { return FilterUndoMessage; }
    bool replacesPaint() const override { return true; }

protected:
    struct Traits {
        int reach = 0;  // how far around a pixel the filter looks
        int blockSize = 64;
    };
    BlockFilter(bool restore, const Traits& itsTraits) : traits(itsTraits), fromBase(restore) {}

    // A part of the picture, and what lies around it.
    struct Area {
        PixelPoint at;
        int width, height;
        const RgbaPixel* source;  // the pixel before the first one by the reach, to the left and above
        int sourceWidth;          // width + 2 · reach
        Surroundings<RgbaPixel>& picture;
        const ShownInFull& inFull;  // of its pixels; the source is so already

        const RgbaPixel* sourceRow(int y) const { return source + std::ptrdiff_t(y) * sourceWidth; }
    };
    // Writes the filtered pixels, whose rows are blockSize apart. Several threads may work on blocks at once.
    static constexpr RgbaPixel Untouched{255, 255, 255, 0};  // nothing is painted there
    virtual void filter(const Area& area, RgbaPixel* to) const = 0;

    const Traits traits;

private:
    using Block = std::unique_ptr<RgbaPixel[]>;
    std::size_t blockAt(PixelPoint p) const {
        return std::size_t(p.y / traits.blockSize) * blocksAcross + p.x / traits.blockSize;
    }
    Block makeBlock(std::size_t index) const;
    template <class Work>
    void forEachStretch(const StageRow& row, int first, int end, Work work) const;

    const bool fromBase;
    Surroundings<RgbaPixel> source;
    ShownInFull inFull;
    int blocksAcross = 0;
    std::vector<Block> blocks;  // null until a stroke comes there
};

// Where the colour of a pixel depends on that pixel alone.
class PointFilter : public EffectTool {
public:
    void beginStroke(int x, int y, VumoDocument& document) override;
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }
    bool replacesPaint() const override { return true; }
    int undoMessage() const override { return FilterUndoMessage; }

protected:
    explicit PointFilter(bool restore) : fromBase(restore) {}
    virtual void filter(const RgbaPixel* from, RgbPixel* to, int count) = 0;

private:
    const bool fromBase;
    ShownInFull inFull;
};
