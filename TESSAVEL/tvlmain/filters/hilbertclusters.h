#pragma once

#include <vector>

#include "tvlmain/filters/halftonefilter.h"

// Walks a Hilbert curve over a large block, and lays the paper of so many pixels in a row together. The whole
// block is done when the stroke first comes there.
class HilbertClusters final : public HalftoneScreen {
public:
    HilbertClusters(const ToneCurve& tone, int interval, VumoDocument& document, bool restore);

    void screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t* depths,
                std::int16_t* levels) override;
    bool sharesRows() const override { return false; }

private:
    // What a cluster that isn't complete hands on to the next block.
    struct Block {
        float error = 0, carry = 0;
        int position = 0;
        std::vector<std::uint8_t> levels;  // row by row; empty until the block is done
    };
    Block* blockAt(int x, int y);  // null outside the picture
    void work(Block& block, int x, int y);
    class Cell;
    void readTones(const Cell& cell, PixelPoint block, float* tones) const;
    void layClusters(Block& block, std::span<float> tones, std::uint8_t* levels) const;

    const ToneCurve tone;
    const int clusterLength, blockSize, blocksAcross;
    std::vector<Block> blocks;
    const Zuv::Handle<RgbaBitmap> source;
    const ShownInFull inFull;
};
