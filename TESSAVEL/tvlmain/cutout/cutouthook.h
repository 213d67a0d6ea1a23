#pragma once

#include "tvlmain/cutout/floatingcutoutitem.h"

// The point by which a cutout is held, and what its size measures. Each goes by its source: places of
// pictures are a HookType, of their mirrored image if they are mirrored; places of models follow here.
enum ModelHook : int {
    TopFace = 10,
    BottomFace = 11,
    LeftFace = 12,
    RightFace = 13,
    FrontFace = 14,
    BackFace = 15,
    BoxCentre = 16,
    HookTypeCount,  // with those of pictures
};

// Holds it there. A place that its source hasn't leaves the point in the corner of the source.
void SetHookType(CutoutSettings& settings, const CutoutSource& source, bool isText, int type);
// The place where the hook point lies; 0 when it is none of them.
int MatchHookType(const CutoutSettings& settings, const CutoutSource& source, bool isText);
// After a picture was followed by a model, or the other way round: the place that corresponds.
void ConvertHookTypeForSource(CutoutSettings& settings, const CutoutSource& source, bool isText);

// The size then says the same by another measure. One that this source can't have changes nothing.
void SetCutoutMeasure(CutoutSettings& settings, const CutoutSource& source, int measure);
// Another file's source takes on the size of the one before.
void CarryCutoutSizeOver(CutoutSettings& settings, const CutoutSource& source,
                         const CutoutSourceInfo& infoBefore, const Zuv::Extent<3>& boxBefore);
// The size alone then tells how long the side is that it measures, where a scale had its part in that. A text
// with a thickness keeps its scales: it is made anew from its size, and would come out thinner.
void TakeScaleIntoSize(CutoutSettings& settings);
// In a document whose unit of length has grown by the factor, the cutout stays as it stands.
void FollowWorldUnit(CutoutSettings& settings, double factor);

// Millimetres for one unit of the model, by which the panel shows its hook point; 1 without a size.
double MillimetresPerModelUnit(const CutoutSettings& settings, const Zuv::Extent<3>& box);
