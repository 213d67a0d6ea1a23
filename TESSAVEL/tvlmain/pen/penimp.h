#pragma once

#include <array>
#include <optional>
#include <vector>

#include "tvlmain/pen/edgecoverage.h"
#include "tvlmain/pen/pen.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/strokepoint.h"
#include "zuvvumo/viewproj.h"
#include "zuvvumo/worldplane.h"

// The pen at work. A run holds a polyline's vertices; each mouse-up that is far enough from the last one adds
// a segment, painted as a band whose joint with the band before is filled. The view and the document of the
// run are the engine's: after they have closed, the pen has no run.
class PenImp final : public Pen {
public:
    explicit PenImp(const PenSettings& settings) : settings_(settings) {}

    void beginStroke(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    bool addPoint(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    void endStroke(VumoDocument&, VumoViewBase&) override;
    void stop() override;
    void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>&) override;

    bool handleEnterKey() override;

private:
    // One end of a band: its middle, and the way from there to its left rim. In the world or, for lines on a
    // flat picture, in pixels with z = 0.
    struct BandEnd {
        Zuv::Point<3> middle;
        Zuv::Vector<3> side;
    };
    struct Band {
        BandEnd start, end;
    };

    void setStrokePlane(const WorldPlane& plane) override { plane_ = plane; }

    // ---- The run (pen.cpp)
    void takeVertex(VumoDocument&, VumoViewBase&, bool mayBeNear);
    void holdFromLastVertex(VumoDocument&);
    void showRubberBand();
    void endRun(VumoDocument&, VumoViewBase&);

    // ---- Segments (pensegment.cpp)
    bool isOnFlatPicture() const { return !settings_.threed && !(projection_ && projection_->isCubeMap()); }
    bool isHairline() const { return !settings_.threed && !settings_.antiAlias && settings_.thickness < 2; }
    // To the latest point; false when there is none to draw.
    bool drawSegment(VumoDocument&, FaceRects& changed);
    bool findSegment(VumoDocument&, PixelPoint& from, PixelPoint& to, Band&) const;
    bool findSides(VumoDocument&, Band&) const;
    Zuv::Point<3> surfacePoint(VumoDocument&, PixelPoint) const;
    void drawHairline(VumoDocument&, PixelPoint from, PixelPoint to, FaceRects& changed);
    void drawBand(VumoDocument&, const Band&, FaceRects& changed);

    // ---- Pixels (penfill.cpp)
    // A hard line on a flat picture takes the pixels whose middles it covers. It lies so far below or right
    // of its ends: where its rims run through the middles of pixels, only one of them gets its own.
    static constexpr double HardAside = 0.001;
    using Corner = Zuv::Point<3>;  // in the document's projection space
    using Corners = std::array<Corner, 4>;
    Corners cornersOf(const BandEnd& a, const BandEnd& b) const;
    void fillBand(VumoDocument&, const Band&, FaceRects& changed);
    void fillJoint(VumoDocument&, const Band&, const Band& next, FaceRects& changed);
    void fillShape(VumoDocument&, const Corners&, const std::vector<ShapeSide>&, FaceRects& changed);
    // Fills the joint at which a polyline closes, and its inside. With a view it shows the work as it goes
    // on.
    void closePolygon(VumoDocument&, VumoViewBase* progressive, FaceRects& changed);

    const PenSettings settings_;

    Zuv::Handle<ViewProj> projection_;
    std::optional<WorldPlane> plane_;     // to which the stroke is confined
    Zuv::Handle<Constraint> constraint_;  // stays until the next stroke: rubber bands refer to it

    StrokePoint received_, current_;  // the latest point, as it came and as the constraint holds it
    bool isHeld_ = false;             // by the constraint

    PixelPoint anchor_;                 // where the next segment begins
    std::vector<PixelPoint> vertices_;  // empty until there is a segment
    Band first_, last_;                 // valid when there is a segment
};
