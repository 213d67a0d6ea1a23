/*
 * Fades the covered pixels of a mark, either through their coverage or towards the fog's colour.
 * beginStroke builds the measure for the stroke, the row methods ask it for strengths, and
 * endStroke drops it, after which rows pass unchanged. The transparent setting decides which of
 * the two row methods acts.
 */
#include "tvlmain/fog/fog.h"

#include "tvlmain/brush/paint.h"
#include "tvlmain/document/document.h"
#include "tvlmain/fog/fogmeasure.h"

bool FogSettings::isOnScreen() const {
    return fogType == FogImageGradient || fogType == FogImageCentre || fogType == FogImageLine;
}

bool FogSettings::isCentred() const {
    return fogType == FogCentre || fogType == FogImageCentre || fogType == FogImageLine || fogType == FogLine;
}

void FogSettings::selectFamily(int family) {
    if (family == 0) fogType = linearMode;
    if (family == 1) fogType = twoD;
}

Fog::Fog(const FogSettings& itsSettings, CentreReport itsReport)
    : settings(itsSettings), report(std::move(itsReport)) {}
Fog::~Fog() = default;

int Fog::requirements() const {
    switch (settings.fogType) {
        case FogSettings::FogElevation:
        case FogSettings::FogImageGradient:
        case FogSettings::FogImageCentre:
        case FogSettings::FogImageLine:
            return 0;
        case FogSettings::FogCentre:
        case FogSettings::FogLine:  // the centre lies on the surface where the stroke begins
            return NeedsDepthRow | (settings.dynamicCentre ? GoesByPicture : 0);
        default:
            return NeedsDepthRow;
    }
}

// The centred types need the first pixel, since their centre may follow the stroke; the others go
// by the settings and the document.
void Fog::beginStroke(int x, int y, VumoDocument& document) {
    measure = settings.isCentred() ? MakeCentredFog(settings, {x, y}, document, report)
                                   : MakeLinearFog(settings, document);
}

void Fog::endStroke() { measure = nullptr; }

// Strengths are measured for covered pixels, at the same index as in the row, so callers must
// check the coverage before they use one, and end may not pass 256.
Fog::Strengths Fog::strengths(const StageRow& row, int first, int end) const {
    Strengths strengths;
    measure->measure(row, first, end, strengths.data());
    // Raises the lowest strength to the amount: with 0.2, a strength of 0.5 becomes 0.2 + 0.8 *
    // 0.5 = 0.6, and 1 stays 1.
    if (settings.amount != 0)
        for (int i = first; i < end; ++i)
            strengths[i] = settings.amount + (1 - settings.amount) * strengths[i];
    return strengths;
}

void Fog::processRow(StageRow& row, int first, int end) {
    if (!settings.transparent || !measure) return;
    const Strengths strength = strengths(row, first, end);
    for (int i = first; i < end; ++i)
        if (row.coverage[i] != 0) row.coverage[i] *= strength[i];
}

void Fog::secondPass(StageRow& row, int first, int end) {
    if (settings.transparent || !measure) return;
    const Strengths strength = strengths(row, first, end);
    for (int i = first; i < end; ++i)
        if (row.coverage[i] != 0 && strength[i] != 1)
            row.colour[i] = ColourTowards(settings.colour, row.colour[i], strength[i]);
}
