#include "tessavel/tools/filter/setfilter.h"

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/filter/histogramdialog.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/filters/filters.h"

using namespace Platform;

using Filter = FilterSettings;

void CSetFilter::apply() {
    mode.choose();
    Zuv::Handle<EffectTool> effect = MakeFilter(filter);
    // A style may ask for a filter that the program doesn't have: the picture stays as it is.
    if (!effect) effect = MakeFilter({.kind = Filter::Custom, .restore = filter.restore});
    SetCurrentEffectTool(effect);
    SetFilterAmount(filter.amount);
}

void CSetFilter::reset(bool all) {
    const int kind = filter.kind;
    filter = {};
    if (all)
        mode = EffectMode();
    else
        filter.kind = kind;
}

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
            return heights[filter.halfType];
        }
        case Filter::Edges:
            return filter.edgeType == EdgeSettings::Depth    ? 140
                   : filter.edgeType == EdgeSettings::Colour ? 104
                                                             : amountAlone;
        default:
            return amountAlone;
    }
}

void SetFilter::updateControls() {
    controls.refresh();
    setPaneHeight(advancedHeight());
}

Window SetFilter::createWindows() {
    InterfaceFile file;
    if (InterfaceFile::open("filtersettings", file)) return {};
    file.createWindow("FilterToolbar", toolbar);
    file.createWindow("FilterAdvanced", advanced);
    controls.bind(toolbar, toolbarRows());
    controls.bind(advanced, advancedRows());
    const auto disable = [&](int listId, int item) {
        const Control list(toolbar.findControl({program().signature, listId}));
        list.menu().item(item + 1).setEnabled(false);
    };
    disable(1, Filter::Classify);
    for (const int type : {Filter::PickerPalette, Filter::PaletteOfSize, Filter::PaletteOfError})
        disable(1304, type);
    updateControls();
    return advanced;
}

Status SetFilter::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        updateControls();
        return NoError;
    }
    if (event.valueOr(Params::Command, {}).id != "fHis"_code) return EventNotHandled;
    paneWindow().clearFocus();  // what is being typed counts
    setByHistogram();
    return NoError;
}

void SetFilter::setByHistogram() {
    VumoView* view = TheApp().frontDocumentView();
    if (!view) return;
    Filter& filter = settings.filter;
    HistogramDialog dialog(view->document().lightnessHistogram(filter.restore), filter.restore,
                           {filter.contrast, filter.brightness});
    if (!dialog.run()) return;
    filter.contrast = dialog.line().contrast;
    filter.brightness = dialog.line().brightness;
    apply();
}
