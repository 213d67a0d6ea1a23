#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "tvlmain/brush/uniteddabs.h"
#include "tvlmain/stages/pipelinetool.h"
#include "zuvcore/handle.h"

class FaceRects;
class VumoDocument;
class VumoViewBase;
enum class DabOverlap;
struct Dab;
struct PaintSpan;

// The painting object of a tool. It gets the points of a run (mouse down, drags, up), decides where marks
// fall, and passes each mark row by row through its seven stages into the current layer.
class Applicator : public Zuv::Handlable {
public:
    ~Applicator() override;

    // The run, as the engine drives it.
    // Overriders call the base first.
    virtual void beginStroke(VumoDocument&, VumoViewBase&, const StrokePoint&);
    virtual bool addPoint(VumoDocument&, VumoViewBase&, const StrokePoint&) = 0;  // true: record the point
    virtual void endStroke(VumoDocument&, VumoViewBase&);
    virtual void stop();
    // Replays a run.
    virtual void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>&) = 0;

    virtual bool stopsOnReselect() const { return false; }  // selecting another applicator ends the run
    virtual bool handleEnterKey() { return false; }         // true: the key was used
    virtual bool placesCutouts() const { return false; }
    virtual void activate() = 0;  // shows the tool's cursor and outline
    virtual int undoMessage() const = 0;
    // A text for the user, when little or nothing shows of what the last run was to place; else 0.
    virtual std::uint32_t whyNothingShows() const { return 0; }
    virtual Zuv::Handle<Thumb> makeMark(ThumbInfo&) = 0;  // a picture of its mark, for styles; may be empty

    virtual void setMatteTool(const Zuv::Handle<MattingTool>& tool) { matte = tool; }
    virtual void setEffectTool(const Zuv::Handle<EffectTool>& tool) { effect = tool; }
    virtual void setFogTool(const Zuv::Handle<FogTool>& tool) { fog = tool; }
    virtual void setTextureTool(const Zuv::Handle<TextureTool>& tool) { texture = tool; }
    virtual void setRecolourTool(const Zuv::Handle<RecolourTool>& tool) { recolour = tool; }
    virtual void setGrainTool(const Zuv::Handle<GrainTool>& tool) { grain = tool; }
    virtual void setBlendTool(const Zuv::Handle<BlendTool>& tool) { blend = tool; }

    // Paints document pixels (x0 + i, y) with coverage[i], i in [first, end). Returns what has changed.
    virtual FaceRects applyCoverageRow(VumoDocument&, int x0, int y, int first, int end,
                                       const float* coverage);

    // Paints all pixels of the area's first rows, on all cores as far as the stages allow it. Adds what has
    // changed, and returns how many rows are done. They lie in one row of tiles.
    int coverRows(VumoDocument&, const Zuv::IntExtent& area, FaceRects& changed);

    bool hasStopped() const { return stopped; }
    bool hasStrokeEnded() const { return strokeEnded; }
    // Whether the stroke's marks were still strong enough to be seen when they came to the layer.
    bool hasLaidPaint() const { return laidPaint; }

protected:
    // Lays dabs that have the same colours. They are united first, so that each pixel takes the way through
    // the stages once.
    FaceRects applyDabs(VumoDocument&, std::span<const Dab>, DabOverlap = {});

    // The record with which stages work on the pixels from (x, y) on. The caller adds colour and coverage.
    StageRow stageRow(VumoDocument&, int x, int y, int count, const PaintSpan&) const;

    // The steps of applyCoverageRow; a step whose stage is missing does nothing.
    virtual void runMatte(StageRow&, int first, int end);
    virtual void runEffect(StageRow&, int first, int end);
    virtual void runFog(StageRow&, int first, int end);
    virtual void runTexture(StageRow&, int first, int end);
    virtual void runRecolour(StageRow&, int first, int end);
    virtual void runGrain(StageRow&, int first, int end);
    virtual void runBlend(StageRow&, int first, int end);
    virtual void runEffectFinish(StageRow&, int first, int end);
    virtual void runFogSecondPass(StageRow&, int first, int end);

    void runColourStages(StageRow&, int first, int end);  // effect to grain, in their order

    // Whether a stage looks at what the document shows, which must be composed for it.
    virtual bool looksAtPicture() const { return true; }

    // Called when the stroke works on another plane than the document's own surface at its start.
    virtual void setStrokePlane(const WorldPlane&) {}

    Zuv::Handle<MattingTool> matte;
    Zuv::Handle<EffectTool> effect;
    Zuv::Handle<FogTool> fog;
    Zuv::Handle<TextureTool> texture;
    Zuv::Handle<RecolourTool> recolour;
    Zuv::Handle<GrainTool> grain;
    Zuv::Handle<BlendTool> blend;

    bool usesCache = false;      // a pixel's colour is made once a run, by the first mark that touches it
    bool reprocessDabs = false;  // marks work on every pixel they cover, not only where coverage grows
    bool mixesMarks = false;     // then: each lies over the earlier ones only as much as it covers itself
    bool replacesPaint = false;  // marks have alphas (StageRow::alpha)
    bool stopped = false;
    bool strokeEnded = false;
    std::uint8_t requirements = 0;  // of all stages together

private:
    // The way of marks to the stages: a row, its part in one tile, and there the pixels that are new to the
    // run.
    class OpenTiles;
    void layRow(VumoDocument&, OpenTiles&, PixelPoint at, int first, int end, const float* coverage,
                FaceRects& changed);
    Zuv::IntExtent layPart(StageRow, const PaintSpan&, int count, const float* given);  // what it paints
    bool uniteMark(const StageRow& row, const float* covered, const float* given, float* mark, int& low,
                   int& high);
    void makeNewColours(StageRow& cacheRow, const float* covered, int from, int to);
    void mixMark(StageRow& row, const PaintSpan& span, const float* mark, int from, int to);
    UnitedDabs unitedDabs;
    std::atomic<bool> laidPaint = false;  // by any thread

    class RowsInWork;
    void runColourStages(const StageRows& rows);
    std::shared_ptr<RowsInWork> rowsInWork;  // kept during a stroke
};
