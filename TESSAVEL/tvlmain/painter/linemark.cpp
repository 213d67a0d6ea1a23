#include "tvlmain/painter/linemark.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/rounding.h"

namespace {

using Node = LineMark::Node;

// Splits a line until its pieces are as short as a dab may be off, and bends it at each cut.
class LineDrawer {
public:
    LineDrawer(const MarkSheet& onto, const PainterSettings& settings, const LineMark::Dab& with)
        : sheet(onto),
          isRound(settings.shape == PainterSettings::RoundPen),
          wobble(settings.wobble / 100.0),
          dab(with) {}

    bool draw(const Node& a, const Node& b) const {
        const double length = (b.at - a.at).length();
        // The thick end of a short piece hides the rest of it.
        const double reach = isRound ? std::max(std::abs(a.width - b.width) / 2, 1.0) : 1;
        if (length < reach) return isRound ? put(a.width < b.width ? b : a) : put(middle(a, b, 0));
        const Node cut = middle(a, b, (Painter::random.unit() - 0.5) * wobble);
        return draw(a, cut) && draw(cut, b);
    }

private:
    Node middle(const Node& a, const Node& b, double aside) const {
        return {sheet.between(a.at, b.at, aside), (a.width + b.width) / 2};
    }
    bool put(const Node& node) const {
        return dab(sheet.pixelAt(node.at), std::max(Zuv::RoundToPixel(node.width), 1));
    }

    const MarkSheet& sheet;
    const bool isRound;
    const double wobble;
    const LineMark::Dab& dab;
};

}  // namespace

void LineMark::draw(const MarkSheet& sheet, const PainterSettings& settings, const Dab& dab) const {
    const LineDrawer drawer(sheet, settings, dab);
    if (settings.hook > 0) drawer.draw(hook, start);
    if (settings.hook < 100) drawer.draw(hook, end);
}
