/*
 * Makes the applicator that paints with a brush or a stamp, and lets its size change during a
 * stroke. Brush adds to BrushStroke the replay of recorded points, the cursors, the undo message
 * and the picture of its mark. If its settings lack images it paints with a plain square, but
 * remembers that it has no mark of its own.
 */
#include "tvlmain/brush/brushapplicator.h"

#include <algorithm>
#include <cmath>

#include "toolkit/progress.h"
#include "tvlmain/brush/brushstroke.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/thumb.h"

namespace {

constexpr int BrushMessage = 1100, StampMessage = 1123;

// Which of them depends on whether the toolbox confines painting.
struct ToolCursors {
    int free, confined;
};
constexpr ToolCursors BrushCursors{512, 525}, StampCursors{531, 532};

// What stands in for images that are missing: a square of about their size.
BrushSettings withoutImages(BrushSettings settings) {
    // The size is taken as a diagonal, and a square's side is its diagonal divided by the root of
    // 2: a modelSize of 100 becomes 71.
    settings.type = IsSurfaceBrush(settings.type) ? RectangularBrush3d : RectangularBrush;
    settings.size = Zuv::RoundToPixel(settings.size / std::sqrt(2));
    settings.modelSize = std::round(settings.modelSize / std::sqrt(2));
    settings.sizeDocPercent /= std::sqrt(2);
    settings.aspect = 1;
    settings.profileType = BrushSettings::Plateau;
    settings.hardness = 100;
    settings.rect2Way = settings.ramp = settings.soften = false;
    return settings;
}

bool lacksImages(const BrushSettings& settings) {
    if (IsImageBrush(settings.type)) return !settings.image;
    // One image among the marks is enough; an empty list of marks counts as lacking them.
    const auto& marks = settings.marks;
    return IsMultiImageBrush(settings.type) &&
           std::none_of(marks.begin(), marks.end(),
                        [](const MultiMarkSettings& mark) { return bool(mark.image); });
}

class Brush final : public BrushStroke {
public:
    // Both flags come from the settings as given, since withoutImages changes the type: a stamp
    // without images keeps the stamp's cursors and undo message.
    explicit Brush(const BrushSettings& from)
        : BrushStroke(lacksImages(from) ? withoutImages(from) : from),
          isStamp(IsMultiImageBrush(from.type)),
          hasMark(!lacksImages(from)) {}

    void applyStroke(VumoDocument& document, VumoViewBase& view,
                     const std::vector<StrokePoint>& points) override {
        if (points.empty()) return;
        beginStroke(document, view, points.front());
        FaceRects region(document);
        // The first point went to beginStroke, so the loop starts with the second. After a stop or
        // a cancel, what has been painted is still shown and the stroke properly ended.
        for (std::size_t i = 1; i < points.size() && !hasStopped() && !PollUserCancel(); ++i)
            region.unite(processPoint(document, points[i]));
        if (!region.isEmpty()) view.invalidate(region, false);
        endStroke(document, view);
    }

    int undoMessage() const override {
        const int own = effect ? effect->undoMessage() : 0;
        // The effect's own message, unless it is 0, goes before those of stamp and brush.
        return own != 0 ? own : isStamp ? StampMessage : BrushMessage;
    }

    void activate() override {
        const ToolCursors& cursors = isStamp ? StampCursors : BrushCursors;
        SetToolCursor(Toolbox().lockMask ? cursors.confined : cursors.free);
        SetPseudoCursor(tip.mask()->outline());
    }

    Zuv::Handle<Thumb> makeMark(ThumbInfo& info) override {
        // The square that stands in is not passed off as the brush's picture.
        if (!hasMark) return {};
        info.size = 0;
        return tip.markWithin(std::max(info.width, info.height) - 1)
            ->makeThumb(info.width, info.height, info.colourType);
    }

    // hasMark stays as it was at creation, so a brush that began as a square remains one, and its
    // new size is converted in the same way.
    void resize(const BrushSettings& to) { tip.resize(hasMark ? to : withoutImages(to)); }

private:
    const bool isStamp, hasMark;
};

}  // namespace

Zuv::Handle<Applicator> BrushApplicator::create(const BrushSettings& settings) {
    // Relies on the order of the types, with RoundBrush first and MultiImageBrush3d last.
    if (settings.type < RoundBrush || settings.type > MultiImageBrush3d) return {};
    return Zuv::MakeHandle<Brush>(settings.withinLimits());
}

void BrushApplicator::updateFromSettings(const BrushSettings& settings,
                                         const Zuv::Handle<Applicator>& applicator) {
    if (auto* brush = dynamic_cast<Brush*>(applicator.get())) brush->resize(settings.withinLimits());
}
