#pragma once

#include <vector>

#include "tvlmain/brush/dab.h"
#include "tvlmain/painter/dabmasks.h"
#include "tvlmain/painter/markgeometry.h"
#include "tvlmain/painter/painter.h"
#include "tvlmain/painter/waitingmarks.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/strokepoint.h"

// The painter at work.
class PainterImp final : public Painter {
public:
    explicit PainterImp(const PainterSettings& settings);

    void beginStroke(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    bool addPoint(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    void endStroke(VumoDocument&, VumoViewBase&) override;
    void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>&) override;
    void activate() override;
    int undoMessage() const override;

    // ---- Pictures of a mark (painterpreview.cpp)
    Zuv::Handle<Thumb> makeMark(ThumbInfo&) override;
    Preview previewGeometry(int width, int height, Zuv::Angle angle) const override;
    Zuv::Handle<Thumb> renderPreview(int width, int height) override;

private:
    bool hasImages() const { return settings_.shape == PainterSettings::Images; }
    bool keepsColoursOfEffect() const { return effect && effect->producesColour(); }
    // The bars of a rectangular pen lie unevenly close: united they would show as stripes.
    DabOverlap overlap() const {
        return settings_.shape == PainterSettings::RectangularPen ? DabOverlap::Highest : DabOverlap::Unite;
    }

    // ---- The stroke (painter.cpp)
    bool isBetweenMarks(const StrokePoint&) const;
    void addMarkNear(VumoDocument&, const StrokePoint&);
    void splatter(VumoDocument&, VumoViewBase&);

    // ---- A mark (paintermark.cpp). Marks cover each other; the dabs of one are united.
    void addMark(VumoDocument&, const StrokePoint&);
    bool takeColour(VumoDocument&, const StrokePoint&);  // false when the mark can't be laid there
    bool matteAdmits(VumoDocument&, PixelPoint);
    void addLine(VumoDocument&, PixelPoint, Zuv::Angle, double size);
    void addDab(VumoDocument&, PixelPoint, const Zuv::Handle<PenMask2d>&);
    bool marksCanWait(const VumoDocument&) const;
    void layMark(VumoDocument&, PixelPoint);  // that of parts_
    void layWaitingMarks(VumoDocument&);
    void layDabs(VumoDocument&);
    FaceRects takeChanged(VumoDocument&);  // by all marks since the last call

    void runMatte(StageRow&, int first, int end) override;
    void runEffect(StageRow&, int first, int end) override;
    void runTexture(StageRow&, int, int) override {}  // these two have made the mark's colour
    void runRecolour(StageRow&, int, int) override {}
    void layColour(StageRow&, int first, int end, const MarkPaint&);

    const PainterSettings settings_;
    DabMasks masks_;
    std::vector<Zuv::Handle<PseudoCursor>> cursors_;  // of each image, or that of the pen
    std::size_t next_ = 0;                            // of the images

    struct {
        MarkFrame frame;
        LineSizes line{};
        double spread = 0;        // how far marks stray, in pixels
        StrokePoint first, last;  // of the mouse
        double travelled = 0;     // until the last, in pixels
        bool marksWait = false;
        FaceRects lastMark;  // when they don't
        FaceRects changed;
    } stroke_;

    MarkPaint mark_;
    std::vector<PenMask2d::Part> parts_;  // the mark's dabs, when they are united on a flat sheet
    std::vector<Dab> dabs_;               // the others
    std::shared_ptr<WholeMark> whole_;    // the last one
    WaitingMarks waiting_;
};
