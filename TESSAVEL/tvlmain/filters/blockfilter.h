#pragma once

#include <memory>
#include <vector>

#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/stages/surroundings.h"

// Names the undo step of every filter.
inline constexpr int FilterUndoMessage = 1205;

// A filter that looks around each pixel. It works on whole blocks, each when the stroke first comes there,
// and keeps them until the stroke ends: so no pixel is filtered twice.
class BlockFilter : public EffectTool {
public:
    void beginStroke(int x, int y, VumoDocument& document) override;
    void endStroke() override;
    void processRow(StageRow& row, int first, int end) override;
    void processRows(const StageRows& rows, const StageRows::Work& toProcessRow) override;
    int undoMessage() const override { return FilterUndoMessage; }

protected:
    struct Traits {
        int reach = 0;  // how far around a pixel the filter looks
        int blockSize = 64;
        bool repeatsBorder = true;  // else all is transparent beyond it
    };
    BlockFilter(bool restore, const Traits& itsTraits) : traits(itsTraits), fromBase(restore) {}

    // A part of the picture, and what lies around it.
    struct Area {
        PixelPoint at;
        int width, height;
        const RgbaPixel* source;  // the pixel before the first one by the reach, to the left and above
        int sourceWidth;          // width + 2 · reach
        Surroundings<RgbaPixel>& picture;

        const RgbaPixel* sourceRow(int y) const { return source + std::ptrdiff_t(y) * sourceWidth; }
    };
    // Writes the filtered pixels, whose rows are blockSize apart. Their alpha tells how much of the mark's
    // coverage stays. Several threads may work on blocks at once.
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
    int blocksAcross = 0;
    std::vector<Block> blocks;  // null until a stroke comes there
};

// Where the colour of a pixel depends on that pixel alone.
class PointFilter : public EffectTool {
public:
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }
    int undoMessage() const override { return FilterUndoMessage; }

protected:
    explicit PointFilter(bool restore) : fromBase(restore) {}
    virtual void filter(const RgbaPixel* from, RgbPixel* to, int count) = 0;

private:
    const bool fromBase;
};

// The picture that filters read: as it was loaded, or as it was when the stroke began.
Zuv::Handle<RgbaBitmap> FilterSource(VumoDocument& document, bool restore);
