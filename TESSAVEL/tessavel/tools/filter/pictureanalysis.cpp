/*
 * Finds things in a whole picture for the filter panel: regions for the classifying filter, and a
 * palette that can be copied to the colour picker. For regions, pickRegions() starts a pick, and
 * ended() computes them for the picture that was hit and stores them with its serial number and
 * the settings used. Both are compared before regions are exported, so those of another picture or
 * of other settings don't count.
 */
#include "tessavel/tools/filter/pictureanalysis.h"

#include "tessavel/colourpicker/pickerpalette.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/exportdialog/exportdialog.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "tvlmain/document/document.h"
#include "tvlmain/filters/filters.h"
#include "tvlmain/rastexpo/rasterexport.h"
#include "tvlmain/segment/regionclassifier.h"
#include "zuvcore/messages.h"

// ---- Regions

void SetFilter::RegionPicker::start() {
    constexpr int regionCursor = 780;
    EndPointPick(0);
    if (begin(regionCursor)) ShowStatusMessage(10691);
}

void SetFilter::RegionPicker::ended(const PickPlace& place, Pick how) {
    HideProgressWindow();
    if (how != Pick::Cancelled && place.hit && place.document) {
        VumoDocument& document = *place.document;
        const int serialNumber = document.serialNumber;
        EnsureDocumentBuffers(document.paintingState);
        FilterSettings& filter = panel.settings.filter;
        // Taken once and stored with the result, since CSetFilter::apply() drops regions whose
        // settings differ from the wanted ones.
        const ClassifySettings wanted = RegionsWantedBy(filter);
        // If nothing is found, the earlier regions stay.
        if (const auto regions = ComputeClassification(document, wanted))
            filter.classification = {regions, serialNumber, wanted};
    }
    panel.apply();
}

void SetFilter::pickRegions() {
    // The same button starts a pick and, while one is going on, cancels it.
    if (regionPicker->isPicking())
        regionPicker->cancel();
    else
        regionPicker->start();
    updateControls();
}

bool SetFilter::hasRegionsOfFrontDocument() const {
    const VumoDocument* const document = FrontDocument();
    const FilterSettings& filter = settings.filter;
    return document && !regionPicker->isPicking() &&
           filter.classification.isOf(document->serialNumber, RegionsWantedBy(filter));
}

void SetFilter::exportRegions() {
    // This also makes sure that there is a front document, which is dereferenced below.
    if (!hasRegionsOfFrontDocument()) return;
    const auto regions = settings.filter.classification.regions;
    const VumoDocument& document = *FrontDocument();
    ExportPicture([&](RasterExport& exporter) { return exporter.exportImage(regions, document); });
}

// ---- Palettes

void SetFilter::copyPaletteToPicker() {
    constexpr std::uint32_t ReplaceColours = 10427, AddThem = 15025;
    VumoDocument* const document = FrontDocument();
    if (!document) return;
    EnsureDocumentBuffers(document->paintingState);
    PrecomputeSegmentationPalette(*document, PaletteWantedBy(settings.filter));
    // Copied before the alert is shown, so the answer applies to the palette found just now.
    const ColourPalette found = SharedColourPalette();
    if (found.entries.empty()) return;

    enum Answer { Replace = 1, Add = 3 };
    const int answer = ShowAlert(Zuv::MessageText(ReplaceColours), {}, AlertKind::CautionWithCancel,
                                 Zuv::MessageText(AddThem));
    // Any other answer leaves the picker's colours untouched.
    if (answer != Replace && answer != Add) return;
    PickerPalette& kept = TheApp().lasting<PickerPalette>();
    if (answer == Replace) kept.colours.clear();
    for (const PaletteEntry& entry : found.entries) kept.colours.add(entry.colour, entry.name);
    kept.colours.modified = true;
    kept.noteChange();
}
