#pragma once

#include <array>
#include <cstdint>
#include <set>

#include "tvlmain/matte/mattesettings.h"
#include "tvlmain/stages/pipelinetool.h"
#include "zuvcore/angle.h"
#include "zuvvumo/worldplane.h"

class MattePixels;

// The restrictions that a matte can hold, as the toolbox's lock buttons choose them.
struct MatteLocks {
    bool plane = false, orientation = false, material = false, colour = false;
};

// Confines a stroke to pixels that are like its first one: in material, plane, surface direction or colour.
class Matte final : public MattingTool {
public:
    Matte(const MatteSettings& settings, MatteLocks locks);

    int requirements() const override { return locks.colour && !settings.useRestore ? SeesPaint : 0; }
    void beginStroke(int x, int y, VumoDocument& document) override;
    void processRow(StageRow& row, int first, int end) override;
    bool nextSpan(int& first, int& last, int y, unsigned kind, VumoDocument& document) override;
    bool growSpan(int& first, int& last, int y, VumoDocument& document) override;
    bool strokePlane(Zuv::Plane& plane) override;

private:
    bool admits(MattePixels& pixels, int x, int y) const;
    bool admitsMaterial(std::uint16_t material) const;
    bool admitsDepth(int x, int y, std::uint32_t depth) const;
    bool admitsColour(RgbaPixel colour) const;
    bool admitsOrientation(MattePixels& pixels, int x, int y) const;
    bool facesLikePlane(const Zuv::Vector<3>& across, const Zuv::Vector<3>& down) const;
    bool liesInPlane(const Zuv::Vector<3>& v) const;

    const MatteSettings settings;
    const MatteLocks locks;
    const double cosine2, sine2;  // of the orientation's tolerance, squared

    enum { Unrestricted, NothingPasses, Restricted } state = NothingPasses;

    // What the stroke began on.
    std::uint16_t material = 0;
    std::set<std::uint16_t> materials;
    WorldPlane plane;
    bool noDepth = false, noColour = false;
    struct Range {
        std::uint8_t low = 0, high = 255;
        bool holds(std::uint8_t v) const { return low <= v && v <= high; }
    };
    std::array<Range, 3> colourRange;
    Zuv::Angle hue;
    double lightness = 0, saturation = 0;
};
