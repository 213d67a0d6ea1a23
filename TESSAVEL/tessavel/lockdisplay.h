#pragma once

#include <cstdint>
#include <cstdlib>
#include <limits>
#include <memory>

#include "platform/image.h"
#include "tvlmain/filler/localfill.h"
#include "zuvcore/extent.h"
#include "zuvvumo/pixel.h"

class VumoView;

// Shows where the locks would let a stroke paint that begins at the pixel under the mouse. It is given up as
// soon as the mouse moves on, or the user does something else.
class LockDisplay final : private LocalFill::FillProcessor {
public:
    LockDisplay() = default;  // marks nothing
    // Nor when the mouse isn't at that pixel any more, nothing is locked, or the display is off. What the
    // view doesn't show stays unmarked. It is given up after so many seconds, or when the user does something
    // else than moving the mouse: tookTooLong.
    LockDisplay(PixelPoint pixel, const VumoView& view,
                double mostSeconds = std::numeric_limits<double>::infinity());
    bool tookTooLong() const { return isLate; }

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
    bool compose(VumoDocument& document);
    bool scan(VumoDocument& document, MattingTool& matte, const Zuv::IntExtent& part);
    Zuv::IntExtent markRun(int first, int end, int y) const;
    void showInPanorama(const VumoView& view);
    bool mustStop();

    Zuv::IntExtent inSight, marked;
    Pixels pixels;
    int width = 0, height = 0;
    Zuv::Point<2> mouse;
    double deadline = 0, nextLook = 0;
    bool isLate = false;
    std::uint32_t mark = 0;  // alpha, red, green and blue in memory
};
