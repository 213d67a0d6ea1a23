// The small pictures in which panels and styles show what the painter's marks are like.
#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/painter/linemark.h"
#include "tvlmain/painter/painterimp.h"
#include "tvlmain/program.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/thumb.h"

using Zuv::Angle;
using Zuv::Handle;

namespace {

using GreyThumb = VectorThumb<std::uint8_t>;

// Lays the mask over what is there already.
void addMask(GreyThumb& thumb, const PenMask& mask, PixelPoint at, int reach, DabOverlap overlap) {
    // The centre of the mask falls on the middle pixel of this square, so a reach of 5 gives 11 x
    // 11 values. The parts that fall outside the thumb are left out one by one below, so a mark
    // may overlap its border.
    const int size = 2 * reach + 1;
    std::vector<std::uint8_t> own(std::size_t(size) * size);
    mask.renderGrey(own.data(), size, size);
    for (int i = 0; i < size; ++i) {
        const int y = at.y + reach - i;  // the bottom row comes first, in both
        if (y < 0 || y >= thumb.height) continue;
        for (int j = 0; j < size; ++j) {
            const int x = at.x + j - reach;
            if (x < 0 || x >= thumb.width) continue;
            std::uint8_t& to = thumb.pixels[std::size_t(thumb.height - 1 - y) * thumb.width + x];
            const std::uint8_t added = own[std::size_t(i) * size + j];
            // Highest keeps the larger value, so dabs of one mark do not build up. Otherwise they
            // cover each other like layers: 128 over 128 gives 256 - 64.25, about 192, and the sum
            // cannot pass 255.
            to = overlap == DabOverlap::Highest ? std::max(to, added)
                                                : Zuv::RoundToByte(to + added - to * added / 255.0);
        }
    }
}

}  // namespace

Painter::Preview PainterImp::previewGeometry(int width, int height, Angle angle) const {
    const VumoViewBase* front = FrontDocumentView();
    // Lengths given as a share of the document need a width even when no document is open.
    const int documentWidth = front ? front->document().width() : 100;
    const LineSizes line = LineSizesIn(settings_, documentWidth);
    const double length =
        hasImages() ? ImageSizeIn(settings_.multiMarks[0], settings_.multiScale, documentWidth) : line.length;
    const double hook = hasImages() ? 0.5 : settings_.hook / 100.0;

    Preview result;
    const double room = 0.8 * std::max(std::min(width, height), 1);
    result.scale = std::max(1.0, (line.widest() + length) / room);
    const Zuv::Vector<2> along = Zuv::Vector<2>{angle.cos(), angle.sin()} * (length / result.scale);
    // The hook strays sideways in proportion to its distance from the nearer end: wobble 60 with
    // the hook at 50 gives at most 0.3 of the length, and a hook at either end gives none.
    const double bend = 2 * (random.unit() - 0.5) * settings_.wobble / 100 * std::min(hook, 1 - hook);
    const Zuv::Point<2> centre{double(width / 2), double(height / 2)};
    result.start = centre - along / 2;
    result.end = centre + along / 2;
    result.hook = centre + along * (hook - 0.5) + Zuv::Vector<2>{along.y, -along.x} * bend;
    if (!hasImages()) {
        result.startRadius = line.start / result.scale / 2;
        result.endRadius = line.end / result.scale / 2;
    }
    return result;
}

Handle<Thumb> PainterImp::renderPreview(int width, int height) {
    const Handle<GreyThumb> thumb = new GreyThumb(width, height);
    if (hasImages()) {
        const MultiMarkSettings& mark = settings_.multiMarks[0];
        // The diagonal is fitted to the shorter side, so the image stays inside at any angle. 30 x
        // 30 has a diagonal of 42.4, which becomes 47 in a picture of 48.
        const double stretched = std::hypot(mark.image->width(), mark.image->height() * mark.aspect);
        const double size = (std::min(width, height) - 1) / stretched / ImageScale(mark, 1);
        masks_.ofImage(0, size, mark.angle)->renderGrey(thumb->pixels.data(), width, height);
        return thumb;
    }

    const Angle angle = Angle::fromDegrees(settings_.angle);
    const Preview layout = previewGeometry(width, height, angle);
    const double startWidth = 2 * layout.startRadius, endWidth = 2 * layout.endRadius;
    const auto node = [](const Zuv::Point<2>& at, double wide) {
        // A line that was made much smaller would otherwise become too thin to show.
        return LineMark::Node{{at.x, at.y, 0}, std::max(wide, 1.0)};
    };
    const LineMark line{node(layout.start, startWidth),
                        node(layout.hook, startWidth + settings_.hook / 100.0 * (endWidth - startWidth)),
                        node(layout.end, endWidth)};
    const int widest = std::max(Zuv::RoundToPixel(std::max(startWidth, endWidth)), 1);
    const Angle across = angle + Angle::fromDegrees(90 + settings_.skew);
    line.draw(MarkSheet(PixelPoint{}), settings_, [&](PixelPoint at, int size) {
        if (at.x < 0 || at.x >= width || at.y < 0 || at.y >= height) return false;
        // Half the size and two more pixels leave a margin around the pen: size 7 is rendered into
        // 11 x 11.
        addMask(*thumb, *masks_.ofPen(size, widest, across), at, size / 2 + 2, overlap());
        return true;
    });
    return thumb;
}

Handle<Thumb> PainterImp::makeMark(ThumbInfo& info) {
    info.size = 0;
    info.colourType = ThumbInfo::Grey;
    return renderPreview(info.width, info.height);
}
