/*
 * Runs the palette where the user sets what the locks compare and which materials the material
 * lock admits. The settings live in the record of the Matte panel; the controls read and change it
 * there, and updateControls brings the window back in line with it. A table of rows decides when a
 * control is shown or enabled, from the lock mask, the colour mode and the picker. Commands pass
 * from handleEvent to doCommand, which changes the record, applies it and tells the toolbox's
 * watchers. Picking is a chain: each finished pick starts the next until one is cancelled or
 * misses.
 */
#include "tessavel/tools/matte/lockpalette.h"

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/palettes.h"
#include "tessavel/tools/matte/mattetable.h"
#include "tessavel/tools/recordrows.h"
#include "tessavel/tools/toolboxwindows.h"
#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

constexpr int PickCursor = 783;
constexpr std::uint32_t AskForMaterial = 10281, MaterialThere = 10282, BackgroundThere = 10283;

// Needs a panel: the constructor makes no window without one, and updateControls then stops before
// it gets here.
MatteSettings& matte() { return MattePanel()->settings.matte; }
using Row = ControlRow<LockPalette>;
using Rows = RecordRows<LockPalette>;

// One common bit is enough, so isLocked<AnyLock> holds as soon as a single lock is on. The palette
// goes unused; the parameter fits the conditions of the rows.
template <int Locks>
bool isLocked(LockPalette&) {
    return (Toolbox().lockMask & Locks) != 0;
}
// Whether its settings can be changed: while materials are picked they stay.
template <int Locks>
bool isOpen(LockPalette& palette) {
    return isLocked<Locks>(palette) && !palette.isPicking();
}
constexpr int AnyLock = PlaneLock | MaterialLock | ColourLock | OrientationLock;

template <int Mode>
bool hasMode(LockPalette&) {
    return matte().colourMode == Mode;
}

// What the colour lock compares in one of its modes.
template <int Mode>
Row ofMode(Row row) {
    // The mode alone decides whether a row shows, the lock whether it can be used: with the colour
    // lock off, the rows of the current mode stay visible but disabled.
    return std::move(row).shownWhen(hasMode<Mode>).enabledWhen(isOpen<ColourLock>);
}

// Zero means no sample or a pixel without a material; the callers take both for background.
std::uint16_t pickedMaterial() {
    const auto sample = GetPickedSample(true);
    return sample ? sample->material : 0;
}

}  // namespace

// ---- The list

void MatteMaterialList::refresh() { setRowCount(int(matte().materialPatterns.size()), true); }

// Collects the names that stay instead of erasing in place, where each erasure would shift the
// indexes still to come. From A, B, C, D with rows 1 and 2 selected, A and D are left, in order.
// Applying the change is left to doCommand.
void MatteMaterialList::removeSelected() {
    const Items selected = getSelectedItems();
    if (selected.empty()) return;
    std::vector<std::wstring> left;
    for (int i = 0; i < int(matte().materialPatterns.size()); ++i)
        if (!std::ranges::count(selected, i)) left.push_back(matte().materialPatterns[std::size_t(i)]);
    matte().materialPatterns = std::move(left);
    refresh();
}

// Loading settings can shorten the record before the list learns of it, so a row past the end
// gives an empty text.
std::wstring MatteMaterialList::rowText(int item) {
    const auto& names = matte().materialPatterns;
    return item < int(names.size()) ? names[std::size_t(item)] : std::wstring();
}

// Row n must stay name n: removeSelected takes the selected items for indexes into the record.
void MatteMaterialList::rebuildRows(Items& items) {
    items.resize(matte().materialPatterns.size());
    for (int i = 0; i < int(items.size()); ++i) items[std::size_t(i)] = i;
}

// ---- The palette

std::span<const Row> LockPalette::controlRows() {
    using Settings = MatteSettings;
    using OneChannel = Settings::Channel;
    constexpr auto one = Settings::OneTolerance, each = Settings::EachChannel,
                   hue = Settings::HueLightnessSaturation;
    // Built once and kept, so the returned span stays valid. The conditions get the palette as an
    // argument and hold no state of their own.
    static const Row rows[] = {
        Row::plain(1).enabledWhen(isOpen<PlaneLock>),
        Rows::whole<&Settings::planeTolerance>(2, MatteTable).enabledWhen(isOpen<PlaneLock>),
        Row::plain(3).enabledWhen(isOpen<OrientationLock>),
        Rows::whole<&Settings::angle>(4, MatteTable).enabledWhen(isOpen<OrientationLock>),
        Row::plain(5).enabledWhen(isOpen<ColourLock>),
        Rows::list<&Settings::colourMode>(6).enabledWhen(isOpen<ColourLock>),

        ofMode<one>(Row::plain(22)),
        ofMode<one>(Rows::whole<&Settings::colourTolerance>(23, {0, 255})),

        ofMode<each>(Rows::check<&Settings::red, &OneChannel::enabled>(7)),
        ofMode<each>(Rows::whole<&Settings::red, &OneChannel::tolerance>(8, {0, 255})),
        ofMode<each>(Rows::check<&Settings::green, &OneChannel::enabled>(9)),
        ofMode<each>(Rows::whole<&Settings::green, &OneChannel::tolerance>(10, {0, 255})),
        ofMode<each>(Rows::check<&Settings::blue, &OneChannel::enabled>(11)),
        ofMode<each>(Rows::whole<&Settings::blue, &OneChannel::tolerance>(12, {0, 255})),

        ofMode<hue>(Rows::check<&Settings::hueEnabled>(24)),
        ofMode<hue>(Rows::whole<&Settings::hueTolerance>(25, MatteColourTable)),
        ofMode<hue>(Rows::check<&Settings::lightnessEnabled>(26)),
        ofMode<hue>(Rows::whole<&Settings::lightnessTolerance>(27, MatteColourTable)),
        ofMode<hue>(Rows::check<&Settings::saturationEnabled>(28)),
        ofMode<hue>(Rows::whole<&Settings::saturationTolerance>(29, MatteColourTable)),

        Row::check(14, valueOf<&Settings::useMaterialList>,
                   [](LockPalette& p, bool on) {
                       // The record changes before the watchers are told, because they read it.
                       // This palette is one of them, and its updateControls then opens or closes
                       // the list.
                       change<&Settings::useMaterialList>(p, on);
                       NotifyToolboxWatchers();  // the lock's button tells it
                   })
            .enabledWhen(isOpen<MaterialLock>),
        Rows::check<&Settings::includeBackground>(15).enabledWhen(
            [](LockPalette& p) { return isOpen<MaterialLock>(p) && matte().useMaterialList; }),
        Rows::check<&Settings::useRestore>(13).enabledWhen(isOpen<AnyLock>),
        Rows::check<&Settings::invert>(30).enabledWhen(isOpen<AnyLock>),
    };
    return rows;
}

// The ids added by hand are those that the constructor attaches outside the table; the two places
// must agree.
std::vector<int> LockPalette::controlIds() {
    std::vector<int> ids = ControlIds(controlRows());
    ids.insert(ids.end(), {16, 17, 18, 19, 20});  // the list of materials, and what belongs to it
    return ids;
}

LockPalette::LockPalette() {
    InterfaceFile file;
    Window made;
    if (!MattePanel() || InterfaceFile::open("mattesettings", file) ||
        file.createWindow("MatteSettings", made))
        return;
    controls.bind(made, controlRows());
    materials.attach(made, 16);
    add.attach(made, 17);
    remove.attach(made, 18);
    pick.attach(made, 19);
    name.attach(made, 20);
    name.whenChanged([this](int) { fillMaterialMenu(); });
    installHandler(made, {Events::WindowClose, Events::CommandProcess, KindOf(ProgramEvent::ViewChanged),
                          KindOf(ProgramEvent::ListUpdate)});
    setWindow(made);
    setTab(LockSettingsTab);
    PlaceAsStored(*this, GetPrefLockSettingsPosition);
    // Comes after setWindow, since updateControls does nothing while the palette has no window.
    updateControls();
}

LockPalette::~LockPalette() {
    // A cancelled pick ends in updateControls, so it has to happen while the window and its
    // controls still stand.
    picker.cancel();
    removeHandler();
    window().dispose();
}

void LockPalette::place() {
    setCollapsed(false, false);
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window().bounds(WindowPart::Structure),
                 content = window().bounds(WindowPart::Content);
    // The position is that of the content, so the top is lowered by the height of the title: with
    // a usable top of 25, a frame at 100 and content at 122, it becomes 47. If the window of the
    // locks exists, its right edge plus 10 counts instead.
    int left = usable.left + 50, top = usable.top + (content.top - frame.top);
    if (const auto* locks = TheApp().ifMade<CWndToolboxLocks>(); locks && locks->window().exists()) {
        const Bounds beside = locks->window().bounds(WindowPart::Content);
        left = beside.right + 10;
        top = beside.top;
    }
    window().move(left, top);
    window().constrain();
}

void LockPalette::saveState() {
    if (!window().exists()) return;
    SetPrefLockSettingsVisible(CountsAsVisible(window()));
    SetPrefLockSettingsPosition(ContentCorner(window()));
}

void LockPalette::updateControls() {
    if (!window().exists()) return;
    controls.refresh();
    // Another number of names needs new rows; if only the names differ, updateRows is enough.
    if (materials.rowCount() != int(matte().materialPatterns.size())) materials.refresh();
    materials.updateRows();
    enableList();
}

void LockPalette::enableList() {
    const bool hasList = isLocked<MaterialLock>(*this) && matte().useMaterialList;
    materials.listView().setEnabled(hasList);
    // Adding by name is closed during a pick, but the pick button stays open, as it also ends the
    // pick.
    add.setEnabled(hasList && !isPicking());
    remove.setEnabled(hasList && materials.selectedCount() > 0);
    pick.setEnabled(hasList && FrontDocumentView());
    name.setEnabled(hasList);
}

void LockPalette::materialsChanged(const VumoDocument& document) {
    if (&document == FrontDocument()) isMenuStale = true;
}

void LockPalette::fillMaterialMenu() {
    // Taking the flag clears it, so the document's names are walked once for each time the menu
    // became stale.
    if (!std::exchange(isMenuStale, false)) return;
    name.removeAllItems();
    const VumoDocument* document = FrontDocument();
    // Id 0 stands for no material. The counter is an int because a 16-bit one could not pass a
    // highest id of 65535 and would start again at 0.
    for (int id = 1; document && id <= document->highestMaterialId(); ++id)
        if (const auto each = document->materialNameCopy(std::uint16_t(id)); !each.empty())
            name.appendItem(each);
}

// ---- Events

Status LockPalette::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::CommandProcess)) {
        const Code command = event.valueOr(Params::Command, {}).id;
        if (command != "Add "_code && command != "Remv"_code && command != "Pick"_code &&
            command != "SeRe"_code)
            return handleWindowEvent(event);
        window().clearFocus();  // what is being typed counts
        doCommand(command);
        return NoError;
    }
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        isMenuStale = true;
        const VumoDocument* document = FrontDocument();
        // A typed name survives a change of view only if the document now in front has a material
        // of that name.
        if (!document || !document->findMaterialByName(name.getText())) name.setText({});
        updateControls();
        return EventNotHandled;
    }
    if (event.is(KindOf(ProgramEvent::ListUpdate))) {
        if (event.valueOr(ListParams::List, nullptr) != &materials) return EventNotHandled;
        enableList();
        return NoError;
    }
    if (event.is(Events::WindowClose)) {
        hide();
        return NoError;
    }
    return handleWindowEvent(event);
}

void LockPalette::doCommand(Code command) {
    CSetMatte& settings = MattePanel()->settings;
    if (command == "Pick"_code) return togglePick();
    // An empty name or one already listed changes nothing, so there is nothing to apply either.
    if (command == "Add "_code && !settings.addMaterial(name.getText())) return;
    if (command == "Remv"_code) materials.removeSelected();
    if (command == "SeRe"_code) {
        picker.cancel();
        settings.reset();
        materials.refresh();
    }
    MattePanel()->apply();
    NotifyToolboxWatchers();
}

// ---- Materials from the picture

void LockPalette::togglePick() {
    if (picker.isPicking()) return picker.cancel();
    EndPointPick(0);
    // These are the conditions under which enableList opens the button; change them together.
    if (isLocked<MaterialLock>(*this) && matte().useMaterialList && FrontDocumentView()) picker.start();
}

void LockPalette::MaterialPicker::start() {
    if (!begin(PickCursor)) return;
    ShowStatusMessage(AskForMaterial);
    // Only after begin does isPicking hold, which closes the rows while the pick runs.
    palette.updateControls();
}

void LockPalette::MaterialPicker::pressed(const PickPlace& place) {
    if (!place.hit) cancel();
}

void LockPalette::MaterialPicker::moved(const PickPlace& place) {
    if (!place.hit || !place.document) return ShowStatusMessage(AskForMaterial);
    const std::uint16_t material = pickedMaterial();
    if (!material) return ShowStatusMessage(BackgroundThere);
    Views().showStatusMessage(
        Zuv::FormatWideString(Zuv::MessageText(MaterialThere), place.document->materialNameCopy(material)));
}

void LockPalette::MaterialPicker::ended(const PickPlace& place, Pick how) {
    if (how == Pick::Cancelled || !place.hit || !place.document) {
        HideProgressWindow();
        return palette.updateControls();
    }
    // A name already in the list is not added twice. Background has no name to add, so a click
    // there sets its check box instead.
    if (const std::uint16_t material = pickedMaterial())
        MattePanel()->settings.addMaterial(place.document->materialNameCopy(material));
    else
        matte().includeBackground = true;
    MattePanel()->apply();
    // Starting again from the end of a pick is what makes the chain; it also updates the controls,
    // so a new name appears in the list.
    start();
}
