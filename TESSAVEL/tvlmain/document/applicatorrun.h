#pragma once

#include <vector>

#include "tvlmain/document/paintingstate.h"

class Applicator;
class VumoViewBase;

// A run of the current applicator in a view: mouse down, drags, up, perhaps several strokes. All return 0, or
// -13 when there is no document, no run, or the applicator stopped at once.
int BeginApplicatorRun(PaintingState& state, const StrokePoint& first, VumoViewBase& view);
int AddStrokePoint(PaintingState& state, const StrokePoint& point);
// Ends the run too when the applicator has.
int FinishApplicatorStroke(PaintingState& state, bool recordUndo);
int EndApplicatorRun(PaintingState& state, bool recordUndo);

// For a run that has other applicators do strokes: this one lies on what the picture is by now.
void PrepareStroke(PaintingState& state, Applicator& applicator);

// Before a document closes or becomes another, or the view closes in which a run is under way: what was
// painted is finished and can be undone. Runs in other documents go on.
int CloseApplicatorRun(PaintingState& state);

// Does a whole run again with the current tools.
int ReportReapply(PaintingState& state, std::vector<StrokePoint> points, VumoViewBase& view);
