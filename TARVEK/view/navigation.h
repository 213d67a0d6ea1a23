#pragma once

#include "tarvek/view/scene.h"

// Steps through a model: each changes the view as one action of the user does. Points are normalised.

// What a parallel view shows doesn't depend on its eye: it becomes narrower or wider instead.

// A tenth of the way from eye to target, or half of it; back as far.
void StepAlong(ViewParameters& view, bool forward, bool large);
// Along the line of sight to where the whole model just fits the picture.
void AdvanceToModel(ViewParameters& view, PictureSize output);
// Turns to the point; a parallel view moves there.
void LookAt(ViewParameters& view, const Zuv::Point<3>& point);
// A factor below 1 brings things nearer. What lies in the middle of the picture stays there.
void ZoomBy(ViewParameters& view, double factor, const ModelPlace& place, PictureSize output);
