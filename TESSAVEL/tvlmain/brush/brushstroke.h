#pragma once

#include <optional>
#include <vector>

#include "tvlmain/brush/applicator.h"
#include "tvlmain/brush/brushsettings.h"
#include "tvlmain/brush/brushtip.h"
#include "tvlmain/brush/constraint.h"
#include "tvlmain/brush/dab.h"
#include "tvlmain/brush/strokeway.h"
#include "zuvcore/random.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/strokepoint.h"
#include "zuvvumo/worldplane.h"

// A brush at work: follows the mouse, decides where marks fall and what each is like, and lays them.
class BrushStroke : public Applicator {
public:
    void beginStroke(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    bool addPoint(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    void endStroke(VumoDocument&, VumoViewBase&) override;
    void setRecolourTool(const Zuv::Handle<RecolourTool>& tool) override;

protected:
    explicit BrushStroke(const BrushSettings& settings);

    FaceRects processPoint(VumoDocument&, StrokePoint);  // returns what it has changed
    void setStrokePlane(const WorldPlane& plane) override { strokePlane = plane; }

    BrushTip tip;

private:
    void constrain(const VumoDocument&, StrokePoint&);

    // What marks are like.
    void varyNextMark(VumoDocument&, PixelPoint at);  // by chance
    int pixelsAlike(VumoDocument&, PixelPoint at);
    void turnNextMark(const VumoDocument&, PixelPoint at);
    void scatter(VumoDocument&, StrokePoint&);
    float opacityAt(const VumoDocument&, const StrokePoint&);

    // Where they fall.
    void followMouse(VumoDocument&, const StrokePoint&);
    void followWaiting(VumoDocument&);
    bool canPaintAt(const VumoDocument&, PixelPoint) const;
    bool clipToSurface(const VumoDocument&, StrokePoint&) const;
    void addDab(VumoDocument&, StrokePoint, int times = 1);
    void addDabsUpTo(VumoDocument&, StrokePoint);
    void addSpacedDabs(VumoDocument&, const StrokeWay&);
    void addDabsEverywhere(VumoDocument&, const StrokeWay&);
    int pixelsForOneMark(VumoDocument&, const StrokeWay&, int step);
    double distanceFromLast(VumoDocument&, PixelPoint to);
    double sizesBetween(VumoDocument&, const PenMask&, double direction, PixelPoint from,
                        PixelPoint to) const;

    // Laying them.
    bool variesColour() const { return settings.colourSpread > 0 && recolour; }
    bool laysEachByItself() const;
    void layDabs(VumoDocument&);
    void pauseAfterLongWork(VumoDocument&);
    FaceRects takeChanged(VumoDocument&);

    const BrushSettings settings;
    const bool shrinksOrSoftens, varies;

    std::optional<WorldPlane> strokePlane;
    Zuv::Handle<Constraint> constraint;
    struct {
        std::optional<StrokePoint> mouse;  // where it was; none when it wasn't painting there
        std::vector<StrokePoint> waiting;  // until marks know how to turn
        StrokeHeading heading;
        StrokePoint last;  // the last mark,
        Zuv::Handle<PenMask> lastMask;
        double lastDirection = 0;     // and where the stroke went there
        double direction = 0;         // by which the next mark is turned, in radians,
        double twist = 0;             // besides what chance does to it
        Zuv::QuickRandom opacity{0};  // the chance that it fades by
        int alike = 0;                // for so many pixels of the way
        bool isVaried = false;        // not yet laid like that
        double due = 0;               // spaced: from the last mark to the next, in their sizes
        StrokePoint fadedAt;
        double travelled = 0;  // until there, in pixels
        double work = 0;       // since the program last looked at anything else
        double nextView = 0;   // not before then does the picture show a long move's marks
    } stroke;

    std::vector<Dab> dabs;            // to be laid
    FaceRects changed;                // by those that have been, as far as that isn't shown yet
    Zuv::Handle<PenMask> layingMask;  // of those that are being laid
};
