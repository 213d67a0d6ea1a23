/*
 * Shows the front document's materials in a palette and lets the user rename, recolour, merge and
 * link the selected ones. Each action finds the document behind the list, changes it and reports
 * that through edited. Changes come back through materialsChanged, which puts off the refresh of
 * the list with a timer. When another document comes to the front, the view event switches the
 * list over, and updateControls then fits the buttons and the name field to the selection.
 */
#include "tessavel/materials/materialswindow.h"

#include "platform/colourdialog.h"
#include "platform/interfacefile.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/documentwindow/cutoutsof.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/materials/hotspotlink.h"
#include "tessavel/palettes.h"
#include "toolkit/alerts.h"
#include "toolkit/tabwindows.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/channel.h"

using namespace Platform;

namespace {

// In characters, after blanks at the ends are gone: 31 are accepted, 32 refused.
constexpr std::size_t LongestName = 31;

}  // namespace

void UpdateMaterialsWindow(const VumoDocument& document) {
    // Asks just for a palette that exists already, so a change of a document doesn't make one.
    if (CWndMatInfo* materials = TheApp().ifMade<CWndMatInfo>()) materials->materialsChanged(document);
}

CWndMatInfo::CWndMatInfo() {
    InterfaceFile file;
    Window made;
    // On failure the object stays without a window; saveState checks for that.
    if (InterfaceFile::open("materials", file) || file.createWindow("MatWindow", made)) return;
    materials.attach(made, 1);
    nameLabel.attach(made, 2);
    name.attach(made, 3);
    colourButton.attach(made, 4);
    mergeButton.attach(made, 5);
    linkButton.attach(made, 6);
    name.whenChanged([this](int) { rename(); });
    installHandler(made, {Events::WindowClose, Events::WindowConstrain, Events::CommandProcess,
                          KindOf(ProgramEvent::ListUpdate), KindOf(ProgramEvent::ViewChanged)});
    setWindow(made);
    setTab(MaterialsTab);
    PlaceAsStored(*this, GetPrefMaterialsPosition);
    // The list gets its document before the controls are set, since they follow its selection.
    materials.setDocument(FrontDocument());
    updateControls();
}

CWndMatInfo::~CWndMatInfo() {
    removeHandler();
    window().dispose();
}

// Goes below the cutout window when that one is visible, otherwise below the layers.
void CWndMatInfo::place() {
    const auto* cutouts = TheApp().ifMade<CutoutManager>();
    if (!cutouts || !cutouts->isVisible()) return PlaceBelowLayers(*this);
    // Opened before it is measured, so that the sizes below are those of the whole window.
    setCollapsed(false, false);
    const Bounds above = TabWindows::shownWindow(cutouts->window()).bounds(WindowPart::Structure);
    // The difference between content and frame is added because the content's corner is what gets
    // moved. With a title bar 20 high and the window above ending at 300, the content goes to 321
    // and the frame to 301.
    const Bounds content = window().bounds(WindowPart::Content),
                 frame = window().bounds(WindowPart::Structure);
    window().move(above.left + content.left - frame.left, above.bottom + 1 + content.top - frame.top);
    window().constrain();
}

void CWndMatInfo::saveState() {
    // Without a window the stored position and visibility stay as they were.
    if (!window().exists()) return;
    SetPrefMaterialsVisible(CountsAsVisible(window()));
    SetPrefMaterialsPosition(ContentCorner(window()));
}

// ---- In step with the document

void CWndMatInfo::materialsChanged(const VumoDocument& document) {
    if (&document == materials.document()) refreshSoon.fireIn(0);
}

void CWndMatInfo::refreshNow() {
    // A refresh still waiting on the timer would only repeat this one when merge calls here
    // directly.
    refreshSoon.stop();
    materials.refresh(false);
    updateControls();
}

void CWndMatInfo::forget(const VumoDocument& document) {
    // The list holds a plain pointer, so it must let go of the document before that is destroyed.
    if (materials.document() != &document) return;
    materials.setDocument(nullptr);
    updateControls();
}

void CWndMatInfo::updateControls() {
    const auto selected = materials.selectedMaterials();
    const VumoDocument* document = materials.document();
    // A selection means that there is a document, as the list has no rows without one. The checks
    // of the selection's size therefore also guard the uses of document below, and must stay in
    // front of them.
    const bool isOne = selected.size() == 1;
    nameLabel.setEnabled(isOne);
    name.setEnabled(isOne);
    name.setText(isOne ? document->materialNameCopy(selected[0]) : L" ");
    colourButton.setEnabled(!selected.empty());
    mergeButton.setEnabled(selected.size() > 1 && CutoutsOf(*document).empty());
    linkButton.setVisible(document && document->isCubeMap());
    linkButton.setEnabled(!selected.empty());
}

// ---- What the user does to the selected materials

Zuv::Handle<MacVumoDocument> CWndMatInfo::shownDocument() const {
    // The list knows its document only as const; the program's own list gives the handle through
    // which it can be changed.
    for (const auto& document : TheApp().documents())
        if (document.get() == materials.document()) return document;
    return {};
}

// The last step of each change here. It marks the document as changed in a way that undo doesn't
// take back, then tells the rest of the program which parts are affected.
void CWndMatInfo::edited(MacVumoDocument& document) {
    NoteLastingChange(document);
    DocumentChanged(document, CompositeMaterial | BaseMaterial | Changed::Materials);
}

void CWndMatInfo::rename() {
    const auto document = shownDocument();
    const auto selected = materials.selectedMaterials();
    if (!document || selected.empty()) return;
    const std::uint16_t id = selected[0];
    // Blanks around the name don't count: " Zebra wood " becomes "Zebra wood", and a name of
    // blanks alone is empty and refused.
    const std::wstring before = document->materialNameCopy(id), typed = name.getText(),
                       wanted = Zuv::TrimWhiteSpace(typed);
    // The id is passed along with the name to the search for another material that has it. Besides
    // a wall, "WALL" is refused too.
    if (wanted == before || wanted.empty() || wanted.size() > LongestName ||
        document->findMaterialByName(wanted, id)) {
        name.setText(typed);  // a field shows its text again only in place of another one
        return name.setText(before);
    }
    document->setMaterial(id, wanted, document->materialColour(id));
    edited(*document);
}

void CWndMatInfo::recolour() {
    const auto document = shownDocument();
    const auto selected = materials.selectedMaterials();
    if (!document || selected.empty()) return;
    const RgbPixel now = document->materialColour(selected[0]);
    // The choice arrives in a callback, so the document and the ids are captured now: the colour
    // goes to the materials that were selected when the dialog was opened, whatever is selected by
    // then.
    showColourDialog(TabWindows::shownWindow(window()), {now.red, now.green, now.blue},
                     [this, document, selected](ChosenColour chosen) {
                         // The palette may have moved on to another document in the meantime; the
                         // choice is then dropped.
                         if (document.get() != materials.document()) return;
                         for (const std::uint16_t id : selected)
                             document->setMaterial(id, document->materialNameCopy(id),
                                                   {chosen.red, chosen.green, chosen.blue});
                         edited(*document);
                     });
}

void CWndMatInfo::merge() {
    constexpr std::uint32_t question = 90140;
    const auto document = shownDocument();
    const auto selected = materials.selectedMaterials();
    // The same conditions as for the button in updateControls, so a command that arrives while it
    // is disabled does nothing.
    if (!document || selected.size() < 2 || !CutoutsOf(*document).empty()) return;
    if (!AlertMessage(question, AlertKind::CautionWithCancel)) return;
    // The picture is changed first, and the materials go only when that has worked. The other way
    // round, a failure would leave pixels with ids that the document no longer has.
    if (DoDocumentOperation(document->paintingState, DocumentOperation::MergeMaterials, selected) != 0)
        return;
    // The first in the order of the rows survives: of Oak and wall it is Oak, with its name and
    // colour.
    for (std::size_t i = 1; i < selected.size(); ++i) document->removeMaterial(selected[i]);
    edited(*document);
    // Not left to the timer: the number of rows has changed, so refreshing drops the selection,
    // and the one set next would be lost if the refresh came after it.
    refreshNow();
    materials.selectItem(selected[0], true);
    updateControls();
}

void CWndMatInfo::editLink() {
    const auto document = shownDocument();
    const auto selected = materials.selectedMaterials();
    if (!document || !document->isCubeMap() || selected.empty()) return;
    // The dialog starts with the link of the first material, but the agreed one replaces those of
    // all the selected materials.
    MaterialLink link = document->materialLink(selected[0]);
    if (!RunMaterialHotspotLink(link, *document)) return;
    for (const std::uint16_t id : selected) document->setMaterialTexts(id, link);
    edited(*document);
}

// ---- Events

bool CWndMatInfo::doCommand(Code command) {
    // False lets handleEvent pass the command on to the window's general handling.
    switch (command) {
        case "mCol"_code:
            return recolour(), true;
        case "mMrg"_code:
            return merge(), true;
        case "mLnk"_code:
            return editLink(), true;
        default:
            return false;
    }
}

Status CWndMatInfo::handleEvent(HandlerCall&, const Event& event) {
    // Reported as not handled even when the palette has switched to another document.
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        const VumoDocument* document = FrontDocument();
        if (document == materials.document()) return EventNotHandled;
        // Must happen before setDocument, since rename writes to the document that the list shows
        // at that moment.
        window().clearFocus();  // what is being typed is for the document before
        materials.setDocument(document);
        updateControls();
        return EventNotHandled;
    }
    if (event.is(KindOf(ProgramEvent::ListUpdate))) {
        // Updates of other lists are left alone.
        if (event.valueOr(ListParams::List, nullptr) != &materials) return EventNotHandled;
        updateControls();
        return NoError;
    }
    if (event.is(Events::CommandProcess) && doCommand(event.valueOr(Params::Command, {}).id)) return NoError;
    if (event.is(Events::WindowClose)) {
        // Closing only hides the palette; its window lasts until the destructor.
        hide();
        return NoError;
    }
    if (event.is(Events::WindowConstrain)) return window().constrain(Window::Fit::Partial);
    return handleWindowEvent(event);
}
