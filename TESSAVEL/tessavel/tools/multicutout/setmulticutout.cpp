/*
 * Holds the tool's settings and passes them to the applicator that works in the document. Controls
 * change the record first; the panel's apply then hands it on and updates the controls. A picked
 * colour takes the same path, only later, from the dialog's callback.
 */
#include "tessavel/tools/multicutout/setmulticutout.h"

#include "platform/colourdialog.h"
#include "platform/interfacefile.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/cutoutscene/imagecutoutcursor.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/multicutout/multicutout.h"
#include "tvlmain/styles/stylepath.h"
#include "tvlmain/toolboxstate.h"

using namespace Platform;

// ---- Settings

void CSetMultiCutout::apply() const {
    // Settings may change while another tool is in use, whose applicator must not be replaced.
    if (Toolbox().toolMode != ToolMode::MultiCutout) return;
    TheApp().lasting<PreparedCutoutCursors>();
    auto* const now = dynamic_cast<MultiCutout*>(GetCurrentApplicator().get());
    // The applicator in use is asked to take the settings first. A new one replaces it only if it
    // is of another kind or setSettings returns false.
    if (!now || !now->setSettings(record)) SetCurrentApplicator(Zuv::MakeHandle<MultiCutout>(record));
}

void CSetMultiCutout::load() {
    LoadMultiCutoutSettings(GlobalSettingsStore(), record);
    CheckCutoutStyle(record);
}

void CSetMultiCutout::save() const { SaveMultiCutoutSettings(GlobalSettingsStore(), record); }

void CSetMultiCutout::selectLibraryItem(const StyleItem* item) {
    const auto* const category = dynamic_cast<const StyleCat*>(item);
    const StyleItem* const library = category ? category->library() : item;
    record.library = library ? library->name() : L"";
    record.category = category ? JoinStylePath(category->categoryPath(), category->name()) : L"";
    // A style's name means something only within its category.
    record.style.clear();
}

void CSetMultiCutout::selectStyle(const std::wstring& style) {
    record.style = style;
    CheckCutoutStyle(record);
}

// ---- Panel

SetMultiCutout::~SetMultiCutout() {
    toolbar.dispose();
    advanced.dispose();
}

void SetMultiCutout::apply() {
    settings.apply();
    updateControls();
}

void SetMultiCutout::showSettings() {
    // Before createWindows has attached the sections there is nothing to arrange.
    if (!sections.areAttached()) return;
    controls.refresh();
    setPaneHeight(sections.arrange(*this, 6) + 4);
}

Window SetMultiCutout::createWindows() {
    InterfaceFile file;
    if (InterfaceFile::open("multicutout", file)) return {};
    file.createWindow("MultiCutoutToolbar", toolbar);
    file.createWindow("MultiCutoutAdvanced", advanced);
    controls.bind(toolbar, toolbarRows());
    controls.bind(advanced, advancedRows());
    sections.attach(advanced, sectionRows());
    updateControls();
    return advanced;
}

void SetMultiCutout::pickColour(RgbPixel MultiCutoutSettings::*colour) {
    const RgbPixel now = settings.record.*colour;
    showColourDialog(paneWindow(), {now.red, now.green, now.blue}, [this, colour](ChosenColour chosen) {
        settings.record.*colour = {chosen.red, chosen.green, chosen.blue};
        apply();
    });
}
