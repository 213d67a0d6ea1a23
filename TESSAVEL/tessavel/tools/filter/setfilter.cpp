/*
 * Runs the filter panel: makes its windows, carries out its buttons and turns the settings into
 * the effect tool in use. SetFilter::apply() is the way for a change to take effect: it has
 * CSetFilter::apply() make a new filter from the settings and set it as the current tool, then
 * updates the controls. What can be enabled depends on the front document too, so the controls are
 * also updated when the view changes.
 */
#include "tessavel/tools/filter/setfilter.h"

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/filter/histogramdialog.h"
#include "tessavel/tools/filter/pictureanalysis.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/filters/filters.h"

using namespace Platform;

using Filter = FilterSettings;

void CSetFilter::apply() {
    mode.choose();
    // Regions found with other settings are dropped before the filter is made, or it would be
    // given regions that no longer fit.
    if (filter.classification.settings != RegionsWantedBy(filter)) filter.classification = {};
    Zuv::Handle<EffectTool> effect = MakeFilter(filter);
    // A style may ask for a filter that the program doesn't have: the picture stays as it is.
    if (!effect) effect = MakeFilter({.kind = Filter::Custom, .restore = filter.restore});
    SetCurrentEffectTool(effect);
    SetFilterAmount(filter.amount);
}

void CSetFilter::reset(bool all) {
    // Saved first, because the next line resets every field. Unless all is set, the kind and the
    // mode outlast a reset, while found regions go in either case.
    const int kind = filter.kind;
    filter = {};
    if (all)
        mode = EffectMode();
    else
        filter.kind = kind;
}

SetFilter::SetFilter()
    : CToolUI(L"Filter", PanelKind::Effect), regionPicker(std::make_unique<RegionPicker>(*this)) {}

// Stands here because RegionPicker is a complete type in this file, which deleting the picker
// needs.
SetFilter::~SetFilter() {
    toolbar.dispose();
    advanced.dispose();
}

void SetFilter::apply() {
    settings.apply();
    updateControls();
}

// The pane is as high as what the filter has in it.
double SetFilter::advancedHeight() const {
    constexpr double amountAlone = 32;
    const Filter& filter = settings.filter;
    switch (filter.kind) {
        case Filter::Custom:
            return 196;
        case Filter::Noise:
        case Filter::Brightness:
            return 64;
        case Filter::Halftone: {
            constexpr double heights[] = {126, 60, 88, 88, 190};  // by the screen
            // The heights are looked up by halfType, so a new screen must get its entry at the
            // same position; without one this doesn't compile.
            static_assert(std::size(heights) == Filter::HalftoneCount);
            return heights[filter.halfType];
        }
        case Filter::Posterise:
            // Matches findsPalette() in the rows: the extra height is for the pane shown with the
            // palette types.
            return filter.posteriseType >= Filter::PaletteOfSize ? 62 : amountAlone;
        case Filter::Classify:
            return 164;
        case Filter::Edges:
            return filter.edgeType == EdgeSettings::Depth    ? 140
                   : filter.edgeType == EdgeSettings::Colour ? 104
                                                             : amountAlone;
        default:
            return amountAlone;
    }
}

void SetFilter::showSettings() {
    controls.refresh();
    setPaneHeight(advancedHeight());
}

Window SetFilter::createWindows() {
    InterfaceFile file;
    // A result other than 0 is a failure: no window is made then, no row is bound, and an empty
    // window is returned.
    if (InterfaceFile::open("filtersettings", file)) return {};
    file.createWindow("FilterToolbar", toolbar);
    file.createWindow("FilterAdvanced", advanced);
    controls.bind(toolbar, toolbarRows());
    controls.bind(advanced, advancedRows());
    updateControls();
    return advanced;
}

Status SetFilter::handleEvent(HandlerCall&, const Event& event) {
    // Some rows are enabled only while there is a front document or while it has regions, so they
    // are looked at again.
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        updateControls();
        return NoError;
    }
    constexpr std::pair<Code, void (SetFilter::*)()> buttons[] = {
        {"fHis"_code, &SetFilter::setByHistogram},
        {"ClSt"_code, &SetFilter::pickRegions},
        {"ClSv"_code, &SetFilter::exportRegions},
        {"RCCp"_code, &SetFilter::copyPaletteToPicker},
    };
    const auto* const button = std::ranges::find(buttons, event.valueOr(Params::Command, {}).id,
                                                 &std::pair<Code, void (SetFilter::*)()>::first);
    // Commands that aren't in the list are left to other handlers.
    if (button == std::end(buttons)) return EventNotHandled;
    paneWindow().clearFocus();  // what is being typed counts
    (this->*button->second)();
    return NoError;
}

void SetFilter::setByHistogram() {
    VumoView* view = TheApp().frontDocumentView();
    if (!view) return;
    Filter& filter = settings.filter;
    // The restore flag chooses the histogram and, passed a second time, the caption that goes with
    // it.
    HistogramDialog dialog(view->document().lightnessHistogram(filter.restore), filter.restore,
                           {filter.contrast, filter.brightness});
    // A cancelled dialog leaves the settings as they were, without a call of apply().
    if (!dialog.run()) return;
    filter.contrast = dialog.line().contrast;
    filter.brightness = dialog.line().brightness;
    apply();
}
