#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/stages/stagerow.h"
#include "tvlmain/stages/surroundings.h"

class VumoDocument;

// Finds the edges in a picture where a stroke comes, and draws them as lines: marks cover only these. Each
// pixel is tested once a stroke. How an edge is told, those say who derive from it.
class EdgeCache {
public:
    struct Lines {
        int width = 1;  // pixels
        // Instead of being drawn, the picture is smoothed along them. The balance tells which ones count: 0
        // the level, 1 the upright, 0.5 all.
        bool smoothing = false;
        float balance = 0.5f;
        bool fromBase = true;  // painted in the colours of the picture as it was loaded; else as it is
    };

    explicit EdgeCache(const Lines& lines);
    virtual ~EdgeCache() = default;
    EdgeCache(const EdgeCache&) = delete;
    EdgeCache& operator=(const EdgeCache&) = delete;

    void begin(VumoDocument& document);
    void end();
    void processRow(StageRow& row, int first, int end);
    bool smooths() const { return style.smoothing; }

protected:
    // The strengths, 0 to 1, of the edges through pixels (x, y), (x + 1, y) and so on. All lie on one face.
    virtual void detectRow(int x, int y, std::span<float> strengths) = 0;

private:
    void detect(const Zuv::IntExtent& area);
    void markFound(int x, int y);
    void markRun(int x, int y, std::span<const float> strengths);
    void markOverFaces(int x, int y, float strength);
    void raise(int x, int y, float strength);
    PixelPoint placeOf(int x, int y) const;
    float strengthAt(int x, int y);
    RgbaPixel smooth(const StageRow& row, int i, std::uint8_t alpha);

    const Lines style;
    const int half;          // of the width
    std::vector<int> spans;  // how far the disc reaches to the side, by row
    VumoDocument* picture = nullptr;
    Surroundings<RgbaPixel> colours;
    ShownInFull inFull;
    int faceSize = 0;  // 0: not a cube map
    // Pixels that several faces show have one place here.
    TileBitmapAccess<float> edges;
    TileBitmapAccess<std::uint8_t> visited;
    std::vector<float> found, strongest;
};
