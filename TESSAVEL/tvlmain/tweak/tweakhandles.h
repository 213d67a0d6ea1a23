#pragma once

#include <array>
#include <vector>

#include "tvlmain/pseudocursor/pseudocursor.h"
#include "tvlmain/tweak/tweakdrag.h"

// The colours of the lines through a cutout's hook: across, up and away.
constexpr RgbPixel TweakAxisColours[3] = {{255, 0, 0}, {0, 0, 255}, {0, 255, 0}};

// A line from a world point in a direction, as far as the picture can show it. False when its start doesn't
// show.
bool ProjectAxis(const VumoDocument& document, const Zuv::Point<3>& from, const Zuv::Vector<3>& direction,
                 PixelPoint& start, PixelPoint& end);

// A cutout's box with its handles, the lines through its hook, and a mark for each other cutout that is
// changed with it.
class CutoutAxesPC final : public PseudoCursor {
public:
    CutoutAxesPC(const TweakedCutout& cutout, const std::vector<Zuv::Point<3>>& others);

    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

    // The handle under the mouse, which then counts as on its middle; -1 for the first other cutout, -2 for
    // the next. Also finds its cursor.
    int hitTest(PixelPoint& mouse, const VumoViewBase& view, int& cursor) const;

private:
    struct Handle {
        PixelPoint pixel;
        int number;
        Zuv::Point<3> opposite;  // in the world, as the next; where a drag scales to
        Zuv::Point<3> place;
    };
    void addSide(const TweakedCutout& cutout, int first, int second, int side);
    void addHandle(const TweakedCutout& cutout, int number);
    void dropCrowdedHandles();
    int cursorOf(const Handle& handle, const VumoViewBase& view) const;
    bool isOnLine(PixelPoint mouse, PixelPoint from, PixelPoint to, int reach) const;

    const VumoDocument* document_;  // only compared
    const int faceSize_;            // of a cube map, else 0
    std::vector<std::pair<PixelPoint, PixelPoint>> sides_;
    std::vector<Handle> handles_;
    bool showsAxes_ = false;
    PixelPoint hook_;
    std::array<PixelPoint, 3> axisEnds_;
    std::vector<std::pair<PixelPoint, int>> others_;  // those that show, with their place among all
};

// The cursor over one of the lines, which tells how a drag would turn the cutout.
int TweakAxisCursor(int handle, const TweakKeys& keys);
