/*
 * Runs the palette from which recorded styles are applied, painted again, saved and deleted. Its
 * StrokeRecording holds the styles and calls updateControls when they change; commands that delete
 * or save call it themselves afterwards. That method brings the lists, the buttons and the
 * selection in line with the recorded category. Button commands arrive through handleEvent and
 * doCommand, those of the context menu through doContextCommand, and both end in the same few
 * methods.
 */
#include "tessavel/stylerecorder/stylerecorderimp.h"

#include <algorithm>

#include "platform/interfacefile.h"
#include "tessavel/palettes.h"
#include "tessavel/stylebrowser/applystyle.h"
#include "tessavel/stylerecorder/saverecordedstyles.h"
#include "tessavel/stylerecorder/stylerecorder.h"
#include "toolkit/alerts.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"

using namespace Platform;

namespace {

constexpr std::uint32_t DeleteAll = 4775;
constexpr int NameWidth = 120;

// The same codes mean all styles from the palette's buttons, and the selected ones from the menu.
enum RecorderCommand : Code {
    ApplySettings = "srAp"_code,
    Delete = "srCl"_code,
    PaintAgain = "srRe"_code,
    Save = "srSa"_code,
    AsIcons = "ssIv"_code,
    AsList = "ssLv"_code,
};

}  // namespace

void SetStyleRecording(bool on) { TheApp().lasting<StyleRecorderImp>().setRecording(on); }

StyleRecorderImp::StyleRecorderImp() {
    InterfaceFile file;
    Window made;
    // Without its interface file the palette has no window; updateControls and saveState then
    // return at once.
    if (InterfaceFile::open("stylerecorder", file) || file.createWindow("StyleRecorder", made)) return;
    icons.attach(made, 1);
    record.attach(made, 2);
    clearButton.attach(made, 3);
    saveButton.attach(made, 4);
    list.attach(made, 5);
    list.setColumnWidth(StyleColumns::Name, NameWidth);
    toIconsButton.attach(made, 6);
    toListButton.attach(made, 7);
    reapplyButton.attach(made, 8);
    record.whenChanged([this](int) { setRecording(record.isOn()); });
    installHandler(made, {Events::WindowClose, Events::CommandProcess, KindOf(ProgramEvent::ViewChanged)});
    setWindow(made);
    setTab(StyleRecorderTab);
    Zuv::IntExtent frame;
    // A stored frame counts only if it isn't empty; otherwise the palette goes to its usual place.
    if (GetPrefStyleRecorderRect(frame) && !frame.isEmpty()) {
        made.setBounds(WindowPart::Structure, {frame.min.x, frame.min.y, frame.max.x, frame.max.y});
        made.constrain();
    } else {
        place();
    }
    updateControls();
}

StyleRecorderImp::~StyleRecorderImp() {
    // The handler goes first, so that disposing of the window sends no events to an object that is
    // being destroyed.
    removeHandler();
    window().dispose();
}

void StyleRecorderImp::place() { PlaceBelowLayers(*this); }

void StyleRecorderImp::saveState() {
    if (!window().exists()) return;
    SetPrefStyleRecorderVisible(CountsAsVisible(window()));
    SetPrefStyleRecorderRect(ExpandedFrame(window()));
}

// ---- What it shows

StyleItems StyleRecorderImp::allStyles() const {
    const auto& styles = strokes.recorded().styles();
    // A list of handles of its own, so callers can remove styles from the category while they walk
    // through it.
    return {styles.begin(), styles.end()};
}

void StyleRecorderImp::updateControls() {
    if (!window().exists()) return;
    record.setChecked(strokes.isRecording());
    const StyleItems all = allStyles();
    // The selection holds handles, so a deleted style would live on in it and still be painted by
    // the button. If A and B are selected and A is deleted, B stays; once both are gone, the
    // button stands for all styles again.
    std::erase_if(selection, [&](const auto& item) { return std::ranges::count(all, item) == 0; });
    clearButton.setEnabled(!all.empty());
    saveButton.setEnabled(!all.empty());
    // Looks at strokes, not just styles: a style whose strokes were all undone can be saved or
    // deleted, but there is nothing of it to paint.
    reapplyButton.setEnabled(CanReapplyStrokes(all));
    list.setVisible(!iconView);
    icons.setVisible(iconView);
    toIconsButton.setVisible(!iconView);
    toListButton.setVisible(iconView);
    if (iconView)
        icons.show(&strokes.recorded());
    else
        list.show(&strokes.recorded());
}

void StyleRecorderImp::setRecording(bool on) {
    strokes.setRecording(on);
    // Recording can also be switched by SetStyleRecording, without a click on the check box, so
    // the box is set here.
    record.setChecked(on);
}

void StyleRecorderImp::setIconView(bool on) {
    if (iconView == on) return;
    iconView = on;
    // With nothing selected, the button for painting again means all styles until one is picked in
    // the other view.
    selection.clear();
    updateControls();
}

// ---- For its lists

bool StyleRecorderImp::isItemSelected(const StyleItem& item) const {
    // Compares the addresses of the objects, so two styles with equal names are still told apart.
    return std::ranges::find(selection, &item, &Zuv::Handle<StyleItem>::get) != selection.end();
}

void StyleRecorderImp::selectionChanged(const StyleItems& selected, StyleItem*) { selection = selected; }

void StyleRecorderImp::openItem(StyleItem& item) { ApplyChosenStyle(static_cast<TsvStyle&>(item)); }

Menu StyleRecorderImp::buildContextMenu(StyleListMode, const StyleItems& selected) {
    InterfaceFile file;
    Menu menu;
    if (!FrontDocumentView() || selected.empty() || InterfaceFile::open("stylerecorder", file) ||
        file.createMenu("ContextMenu", menu))
        return {};
    // Goes from the last item to the first, because a removal moves up the items behind it: when
    // item 2 goes, the old item 3 becomes item 2, and it has been looked at already.
    for (int i = menu.itemCount(); i >= 1; i--) {
        if (menu.item(i).command() == ApplySettings && selected.size() > 1)
            menu.removeItem(i);
        else if (menu.item(i).command() == PaintAgain)
            menu.item(i).setEnabled(CanReapplyStrokes(selected));
    }
    return menu;
}

void StyleRecorderImp::doContextCommand(const StyleItems& selected, MenuItem chosen) {
    switch (chosen.command()) {
        case ApplySettings:
            // There is a first one, as buildContextMenu gives no menu for an empty selection.
            return openItem(*selected.front());
        case Delete:
            return deleteStyles(selected);
        case PaintAgain:
            return ReapplyRecordedStyles(selected);
        case Save:
            return saveStyles(selected);
    }
}

// ---- Commands

void StyleRecorderImp::deleteStyles(const StyleItems& styles) {
    // The handles in the copy keep the styles alive and the walk intact, whatever a removal does
    // to the list that was passed in.
    const StyleItems going = styles;
    for (const auto& style : going) strokes.recorded().removeStyle(static_cast<TsvStyle&>(*style));
    updateControls();
}

void StyleRecorderImp::saveStyles(const StyleItems& styles) {
    ShowSaveRecordedStylesDialog(styles);
    // The dialog takes saved styles out of the category without telling the palette. This is
    // needed after a cancelled dialog too, since an earlier try in it may have saved some.
    updateControls();
}

bool StyleRecorderImp::doCommand(Code command) {
    switch (command) {
        case Delete:
            if (AlertMessage(DeleteAll, AlertKind::CautionWithCancel)) deleteStyles(allStyles());
            return true;
        case PaintAgain:
            // Unlike the buttons for deleting and saving, this one keeps to the selection if there
            // is one: with one of three styles selected, just that one is painted.
            return ReapplyRecordedStyles(selection.empty() ? allStyles() : selection), true;
        case Save:
            return saveStyles(allStyles()), true;
        case AsIcons:
            return setIconView(true), true;
        case AsList:
            return setIconView(false), true;
        default:
            return false;
    }
}

Status StyleRecorderImp::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        reapplyButton.setEnabled(CanReapplyStrokes(allStyles()));
        // Reported as not handled, so that others who wait for the change of view hear of it too.
        return EventNotHandled;
    }
    if (event.is(Events::CommandProcess)) {
        const Command command = event.valueOr(Params::Command, {});
        // What the menu of the lists sends is told by them.
        if (!command.menu && doCommand(command.id)) return NoError;
    }
    if (event.is(Events::WindowClose)) {
        // Closing hides the palette and keeps the object, and with it the recorded styles.
        hide();
        return NoError;
    }
    return handleWindowEvent(event);
}
