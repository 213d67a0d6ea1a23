#pragma once

#include <functional>
#include <optional>

#include "tvlmain/brush/applicator.h"
#include "tvlmain/light/lighteffect.h"

// The light tool: a stroke says where the light is, as far as its settings let it, and its end lights the
// whole picture.
class LightApplicator final : public Applicator {
public:
    using Report = std::function<void(const LightParameters&)>;  // told where a stroke has put the light

    explicit LightApplicator(const LightParameters& light, Report report = {});
    static Zuv::Handle<LightApplicator> create(const LightParameters& light, Report report = {});

    void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>&) override;
    void beginStroke(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    bool addPoint(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    void endStroke(VumoDocument&, VumoViewBase&) override;

    void activate() override;
    int undoMessage() const override;
    Zuv::Handle<Thumb> makeMark(ThumbInfo&) override;
    void setEffectTool(const Zuv::Handle<EffectTool>&) override { effect = lighting; }  // always its own

    // What a stroke to there would do, or a click while there is no stroke.
    struct Preview {
        PixelPoint first;
        LightParameters light;
    };
    std::optional<Preview> previewAt(const VumoViewBase& view, PixelPoint mouse) const;

private:
    void explainDrag() const;

    const Zuv::Handle<LightEffect> lighting;
    const Report report;
    PixelPoint first, last;  // of the stroke, the last one within the picture
    bool isActive = false;
};
