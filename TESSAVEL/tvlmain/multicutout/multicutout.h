#pragma once

#include <optional>

#include "tvlmain/brush/applicator.h"
#include "tvlmain/multicutout/cutoutsources.h"
#include "tvlmain/pseudocursor/cutoutpc.h"

// The applicator that places many cutouts. The mouse is pressed where the last one is to stand, and let go
// where the first one is; with Control the drag begins only where that key is released, and with Shift it
// follows the surface under the mouse. Each cutout is then placed as the cutout tool would.
class MultiCutout final : public Applicator {
public:
    explicit MultiCutout(MultiCutoutSettings settings) : settings_(std::move(settings)) {}

    const MultiCutoutSettings& settings() const { return settings_; }
    bool setSettings(const MultiCutoutSettings& settings);  // false while a stroke runs, which keeps its own

    void beginStroke(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    bool addPoint(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    void endStroke(VumoDocument&, VumoViewBase&) override;
    void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>&) override;

    bool placesCutouts() const override { return false; }  // not one that could be placed anew
    void activate() override;
    int undoMessage() const override;
    std::uint32_t whyNothingShows() const override { return lostBecause; }
    Zuv::Handle<Thumb> makeMark(ThumbInfo&) override { return {}; }

    // ---- For showing what a click would do (multicutoutpc.cpp)

    struct Target {
        Zuv::Point<3> point;
        Zuv::Vector<3> normal;
    };
    std::optional<Target> targetAt(VumoDocument& document, PixelPoint pixel) const;  // none in the sky

    // The drag, while there is one.
    struct Drag {
        CutoutSources sources;
        PixelPoint start;
        SurfaceFrame reference;  // there, of the cutout that shows
        PixelPoint planeStart;   // where the plane was taken on which the mouse goes
        WorldPlane plane;
        bool hasDepth = false;
        bool followsSurface = false;  // Shift was down at the last point
        std::optional<Target> anchor;
        PixelPoint anchorPixel, current;
    };
    const std::optional<Drag>& drag() const { return drag_; }

    // A cutout as it is placed next: its settings with what is overridden. The last one is kept.
    struct Loaded {
        Zuv::Handle<Zuv::Handlable> from;
        StyledCutout cutout;
        CutoutShape shape;
    };
    const Loaded& load(const CutoutSources& sources, std::size_t index, const VumoDocument& document);
    // The index of the one whose turn it is. Strokes go on where the last one ended.
    static std::size_t nextSource(const CutoutSources& sources) {
        return sources.isEmpty() ? 0 : turn % sources.count();
    }

private:
    void takePlane(VumoDocument& document, PixelPoint pixel);
    void showPosition(const VumoDocument& document, const std::optional<Target>& at) const;
    bool isClick(const VumoViewBase& view) const;
    CutoutSet placeAll(VumoDocument& document, VumoViewBase& view, const Target& end);
    SurfaceFrame frameFor(const VumoDocument& document, const SurfaceFrame& own, double offset,
                          const Target& at) const;
    std::wstring groupFor(const VumoDocument& document) const;
    class Placing;
    static inline std::uint32_t turn = 0;
    static inline std::uint32_t lostBecause = 0;

    MultiCutoutSettings settings_;
    std::optional<Drag> drag_;
    Loaded loaded_;
};

// Shows what a click or a drag would do.
Zuv::Handle<PseudoCursor> NewMultiCutoutCursor(const Zuv::Handle<MultiCutout>& tool);
