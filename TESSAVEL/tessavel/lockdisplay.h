#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>

#include "platform/image.h"
#include "tvlmain/filler/localfill.h"
#include "zuvcore/extent.h"
#include "zuvvumo/pixel.h"

class VumoView;

// Shows where the locks would let a stroke paint that begins at the pixel under the mouse. It is worked out
// while the view draws, and given up as soon as the mouse moves on.
class LockDisplay final : private LocalFill::FillProcessor {
public:
    // Marks nothing when the mouse isn't at that pixel any more, nothing is locked, or the display is off.
    LockDisplay(PixelPoint pixel, const VumoView& view);

    // Of the marked pixels; the image is as large as the document. In a panorama both are of the view.
    Zuv::IntExtent extent() const { return marked; }
    Platform::Image image() const;

private:
    // Pages that nobody marks cost no memory.
    struct Free {
        void operator()(void* memory) const { std::free(memory); }
    };
    using Pixels = std::shared_ptr<std::uint32_t>;
    static Pixels makePixels(int width, int height);

    bool process(int first, int end, int y, VumoDocument& document) override;
    bool scan(VumoDocument& document, MattingTool& matte, const Zuv::IntExtent& part);
    void showInPanorama(const VumoView& view);
    bool mouseMoved(int row) const;

    Zuv::IntExtent marked;
    Pixels pixels;
    int width = 0, height = 0;
    Zuv::Point<2> mouse;
    std::uint32_t mark = 0;  // alpha, red, green and blue in memory
};
