#pragma once

#include <cstdint>
#include <span>

#include "tvlmain/stages/stagerows.h"
#include "zuvcore/handle.h"
#include "zuvcore/plane.h"

class PenMask;
class Thumb;
class WorldPlane;
struct StrokePoint;
struct ThumbInfo;

// One of the seven stages through which an applicator passes every row that it paints, in this order:
// matte, effect, fog, recolour, texture, fog again, grain, effect again, blend.
class PipelineTool : public Zuv::Handlable {
public:
    // Works on the pixels [first, end) of the row.
    virtual void processRow(StageRow& row, int first, int end) = 0;

    // Whether several threads may call processRow at once, each for another row, while a stroke is under way.
    virtual bool sharesRows() const { return false; }
    // One that doesn't gets the rows that are painted together. Before they come to processRow by the given
    // way, it may work out on all cores what they need.
    virtual void processRows(const StageRows& rows, const StageRows::Work& toProcessRow) {
        rows.inOrder(toProcessRow);
    }

    virtual void beginStroke(int /*x*/, int /*y*/, VumoDocument&) {}
    virtual void endStroke() {}
    virtual void setPlane(const WorldPlane&) {}     // the surface that the stroke works on
    virtual int requirements() const { return 0; }  // StageRequirement flags
};

// Decides where a run may paint: sets the coverage of refused pixels to 0. Once its stroke has begun, several
// threads may call processRow at once.
class MattingTool : public PipelineTool {
public:
    // What the fill knows of the pixels that it asks about.
    enum SpanKind : unsigned { SeedSpan = 0, RangeToScan = 1, KnownSpan = 2, KnownSpanBack = 3 };

    // Finds the next run [first, last) of admitted pixels in the row, within the given one. True when there
    // is one.
    virtual bool nextSpan(int& first, int& last, int y, unsigned kind, VumoDocument&) = 0;

    // Widens the run to both sides as far as pixels are admitted. True when it holds any.
    virtual bool growSpan(int& first, int& last, int y, VumoDocument&) = 0;

    // The plane to which painting is confined; false, and nothing written, when there is none.
    virtual bool strokePlane(Zuv::Plane&) { return false; }

    // processRow for pixels from (x, y) on, whichever tiles they lie in. Those outside the picture stay.
    void processAcrossTiles(VumoDocument& document, int x, int y, std::span<float> coverage);
};

// Makes the colour to be laid.
class EffectTool : public PipelineTool {
public:
    int requirements() const override { return SeesPaint; }  // most do

    // A second pass, between grain and blend.
    virtual void finishRow(StageRow&, int /*first*/, int /*end*/) {}
    virtual bool strokePlane(Zuv::Plane&) { return false; }
    virtual void beginMark(const StrokePoint&, PenMask&, VumoDocument&) {}

    // Marks keep the effect's own colours, each laid by itself.
    virtual bool producesColour() const { return false; }
    virtual bool reprocessDabs() const { return false; }  // works again on pixels that are covered already
    // What it makes of the picture is to take the picture's place: see SetAlpha.
    virtual bool replacesPaint() const { return false; }
    // The painter runs it, then lays its own colour over it.
    virtual bool runUnderPainterColour() const { return false; }
    virtual void restart(int /*x*/, int /*y*/, VumoDocument&) {}  // a new stroke begins within the run
    virtual int undoMessage() const { return 0; }  // names the operation; 0 leaves that to the applicator
    // A text for the user, when the last stroke can't have changed anything; else 0.
    virtual std::uint32_t whyNothingIsPainted() const { return 0; }
};

// Mixes the colour with the distance.
class FogTool : public PipelineTool {
public:
    virtual void secondPass(StageRow&, int /*first*/, int /*end*/) {}
};

// Looks up a picture for every pixel.
class TextureTool : public PipelineTool {
public:
    enum Flags { HasAlpha = 4 };
    virtual int textureFlags() const = 0;
    virtual void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) = 0;
    virtual Zuv::Handle<Thumb> thumbnail(ThumbInfo&) = 0;
};

// Moves the effect's colour towards the paint colour.
class RecolourTool : public PipelineTool {
public:
    virtual void jitterColour(int amount, int mode) = 0;  // varies the colour for the rest of the stroke
    virtual float amount() const = 0;
};

// Breaks marks up with a texture: lowers the coverage.
class GrainTool : public PipelineTool {
public:
    virtual void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) = 0;
    virtual Zuv::Handle<Thumb> thumbnail(ThumbInfo&) = 0;
};

// Lays the colour into the current layer.
class BlendTool : public PipelineTool {};
