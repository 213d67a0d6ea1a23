/*
 * Ties the picker view, the sliders and number fields, and the palette to the colour the toolbox
 * recolours with. The picker view holds the current colour: what the user chooses here goes
 * through pick, which shows it and passes it on, while a change from the toolbox comes in through
 * showColour. The palette, its layout and the colour model are in kept(), which belongs to the
 * application and not to the window. Menu commands meet in doCommand, and edits of the palette end
 * with noteChange.
 */
#include "tessavel/colourpicker/colourpickerwindow.h"

#include <utility>

#include "platform/eventkinds.h"
#include "platform/filedialog.h"
#include "platform/files.h"
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"

using namespace Platform;

namespace {

PickerPalette& kept() { return TheApp().lasting<PickerPalette>(); }

// Stands in a palette without colours.
const ColourEx placeholder = ColourEx::fromRgb(1, 1, 1);
// Compares bytes, and wants an empty name: the same colour with a name counts as one of the
// user's.
bool isPlaceholder(const PaletteEntry& entry) {
    return entry.name.empty() && ColourEx::toRgbBytes(entry.colour) == ColourEx::toRgbBytes(placeholder);
}

// Sizes without the grid, in the order of the size menu, whose items count from 1: item 2 is 16 by
// 16.
constexpr struct { int width, height; } swatchSizes[] = {{8, 8}, {16, 16}, {24, 24}, {32, 32}, {16, 32}};

enum SubmenuId { SizeMenu = 11, SortMenu = 12, ViewMenu = 13 };  // of the interface file

// Asks when there are colours that no file holds.
bool mayLoseColours() {
    constexpr std::uint32_t clearPalette = 10426;
    const ColourPalette& colours = kept().colours;
    // Nothing is asked for a lone placeholder, or for an unmodified palette with a file. One
    // without a path leads to the question even when modified is false.
    const bool isEmpty = colours.entries.size() == 1 && isPlaceholder(colours.entries.front());
    return isEmpty || (!colours.path.empty() && !colours.modified) ||
           AlertMessage(clearPalette, AlertKind::CautionWithCancel);
}

// Finds the submenu by its id, so its position in the menu doesn't matter. Items count from 1, and
// without such a submenu nothing is marked.
void mark(Menu menu, int menuId, int item) {
    for (int i = 1; i <= menu.itemCount(); ++i)
        if (const Menu inner = menu.item(i).submenu(); inner && inner.menuId() == menuId)
            inner.item(item).setChecked(true);
}

}  // namespace

void ColourPickerWindow::registerViews() {
    ZuvHIObject::registerSubclass<ColourPickerObject>(ColourPickerObject::ClassId);
}

ColourPickerWindow::ColourPickerWindow() {
    registerViews();
    InterfaceFile file;
    // Both calls answer true on failure. picker then stays null, which showColour tests before it
    // uses it.
    if (InterfaceFile::open("colourpicker", file) || file.createWindow("colourpicker", made)) return;
    pickerControl.attach(made, 1);
    picker = ZuvHIObject::of<ColourPickerObject>(pickerControl.control(), ColourPickerObject::ClassId);
    pickerControl.whenChanged([this](int) { pick(picker->colour()); });
    swatch.attach(made, 2);
    swatch.dropped = [this](Point where, bool click) { drop(where, click); };
    model.attach(made, 3);
    model.whenChanged([this](int) { setModel(model.getValue()); });
    for (int i = 0; i < 3; ++i) {
        Component& component = components[std::size_t(i)];
        // Each component has three ids in a row: for i = 2 they are 10, 11 and 12, so the next
        // control is 13.
        component.label.attach(made, 4 + 3 * i);
        component.slider.attach(made, 5 + 3 * i);
        component.number.attach(made, 6 + 3 * i);
        // Takes i by value, because the callbacks run after the loop has ended. Slider and field
        // both lead to pick, which then sets the two of them to the same number.
        const auto change = [this, i](int value) {
            pick(ColourWithNumber(picker->colour(), kept().model, i, value));
        };
        component.slider.whenChanged(
            [=, this](int) { change(components[std::size_t(i)].slider.getValue()); });
        component.number.whenChanged(
            [=, this](int) { change(components[std::size_t(i)].number.getValue()); });
    }
    gamutWarning.attach(made, 13);
    menuButton.attach(made, 14);
    palette.attach(made, 15);
    if (palette.object)
        palette.object->picked = [this](std::size_t entry) { pick(kept().colours.colourAt(entry)); };
    kept().changed = [this] { paletteChanged(); };
    showColour(Toolbox().recolourColour);
    // Comes after the colour, which it reads from the picker. It shows the numbers again once the
    // sliders have the model's ranges instead of their first 0 to 255.
    setModel(kept().model);
}

ColourPickerWindow::~ColourPickerWindow() {
    // The palette stays when the window goes, and its callback holds a pointer to this window.
    kept().changed = {};
    made.dispose();
}

void ColourPickerWindow::attachToHost(View pane) {
    installHandler(pane, {Events::CommandProcess, Events::ControlContextualClick});
    menuButton.control().setCommand("cpMn"_code);
}

void ColourPickerWindow::setPaletteHeight(double height) {
    View list = palette.control(), pane = list.parent();
    Rect frame = list.frame(), around = pane.frame();
    // The pane grows by as much as the list: if the list goes from 100 to 150, a pane of 160
    // becomes 210. The difference must be taken before frame.height is overwritten.
    around.height += height - frame.height;
    frame.height = height;
    list.setFrame(frame);
    pane.setFrame(around);
}

// ---- The colour

void ColourPickerWindow::showColour(RgbPixel colour) {
    // While pick runs, the toolbox may tell of the same colour, but as bytes. Setting the picker
    // from those would lose the finer values of the ColourEx.
    if (picking || !picker) return;
    picker->setColour(ColourEx(colour));
    showNumbers();
}

void ColourPickerWindow::pick(const ColourEx& colour) {
    // Restores the former value at the end instead of false, so that a pick within a pick doesn't
    // lift the guard too early.
    const bool before = std::exchange(picking, true);
    picker->setColour(colour);
    showNumbers();
    SetRecolourColour(ColourEx::toRgbBytes(colour));
    picking = before;
}

void ColourPickerWindow::showNumbers() {
    const ColourEx& colour = picker->colour();
    swatch.setColour(colour);
    gamutWarning.setVisible(!colour.inGamut());
    const ColourNumbers numbers = NumbersOf(colour, kept().model);
    for (std::size_t i = 0; i < 3; ++i) {
        components[i].slider.setValue(numbers.values[i]);
        components[i].number.setValue(numbers.values[i]);
    }
}

void ColourPickerWindow::setModel(int chosen) {
    kept().model = chosen;
    // The constructor calls this with the kept model, so the list has to be set here too.
    model.setValue(chosen);
    const ColourNumbers numbers = NumbersOf(picker->colour(), chosen);
    for (std::size_t i = 0; i < 3; ++i) {
        components[i].label.setText(Zuv::MessageText(numbers.labels[i]));
        components[i].slider.setRange(numbers.minimum[i], numbers.maximum[i]);
    }
    // Only now, since these values are counted in the new model's ranges.
    showNumbers();
    palette.refresh();
}

// ---- The palette

void ColourPickerWindow::paletteChanged() {
    // Gives the list an entry to show. mayLoseColours still takes such a palette for empty and
    // doesn't ask about it.
    if (kept().colours.entries.empty()) kept().colours.add(placeholder);
    palette.refresh();
}

void ColourPickerWindow::drop(Point where, bool click) {
    const ColourEx colour = picker->colour();
    // A click, or a drag that ends on the swatch where it began, picks the colour and leaves the
    // palette as it is.
    if (click || swatch.control().bounds().contains(View::convert(where, {}, swatch.control())))
        return pick(colour);
    const int entry =
        palette.object ? palette.object->entryAt(View::convert(where, {}, palette.object->view())) : -1;
    // -1 stands for a place without an entry, or for no palette view; the colour is then added
    // instead of replacing one.
    if (entry >= 0) {
        kept().colours.setColour(colour, std::size_t(entry));
        // The old name belonged to the colour that has just been replaced.
        kept().colours.setName({}, std::size_t(entry));
    } else {
        kept().colours.add(colour);
    }
    kept().noteChange();
}

void ColourPickerWindow::showMenu(Point where) {
    const PickerPalette& p = kept();
    InterfaceFile file;
    Menu menu;
    if (InterfaceFile::open("colourpicker", file) || file.createMenu("rightbuttonmenu", menu)) return;
    menu.setOwner(menuButton.control());
    menu.findCommand("cpGr"_code).setChecked(p.grid);
    // Cells include the grid: with a grid of 1, cells of 17 by 17 mark the 16 by 16 item. If no
    // size fits, none is marked.
    for (int i = 0; i < int(std::size(swatchSizes)); ++i)
        if (p.cellWidth == p.grid + swatchSizes[i].width && p.cellHeight == p.grid + swatchSizes[i].height)
            mark(menu, SizeMenu, i + 1);
    if (p.colours.sortOrder < PaletteSortOrder::Unsorted) mark(menu, SortMenu, int(p.colours.sortOrder) + 1);
    mark(menu, ViewMenu, p.isList ? 2 : 1);
    menu.popUp(where);
    menu.dispose();
}

Status ColourPickerWindow::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::ControlContextualClick)) {
        showMenu(View::convert(event.valueOr(Params::ViewPoint, {}), event.valueOr(Params::View, {}), {}));
        return NoError;
    }
    const Command command = event.valueOr(Params::Command, {});
    if (command.id == "cpMn"_code) {
        const Rect button = menuButton.control().bounds();
        showMenu(View::convert({0, button.bottom()}, menuButton.control(), {}));
        return NoError;
    }
    return doCommand(command) ? NoError : EventNotHandled;
}

bool ColourPickerWindow::doCommand(const Command& command) {
    PickerPalette& p = kept();
    switch (command.id) {
        case "cpAd"_code:
            p.colours.add(picker->colour());
            break;
        case "cpOp"_code:
        case "cpAp"_code:
            // Returns without the noteChange below: the palette changes only if the user goes
            // through with the dialog, and openPalette and savePalette then note it themselves.
            openPalette(command.id == "cpAp"_code);
            return true;
        case "cpSa"_code:
            savePalette();
            return true;
        case "cpCl"_code:
            // Also true when the user declines, since the command has been dealt with.
            if (!mayLoseColours()) return true;
            p.colours.clear();
            break;
        case "cpGr"_code: {
            // The cells grow or shrink with the grid, so that the swatches keep their size: 16 by
            // 16 without a grid becomes cells of 17 by 17 with it.
            const int step = p.grid ? -1 : 1;
            p.grid += step;
            p.cellWidth += step;
            p.cellHeight += step;
            break;
        }
        case "cpPa"_code: {
            // The clamp keeps the index within the table: item 0 is taken as 1, and 9 as 5.
            const auto& size = swatchSizes[std::clamp(command.item, 1, int(std::size(swatchSizes))) - 1];
            p.cellWidth = p.grid + size.width;
            p.cellHeight = p.grid + size.height;
            break;
        }
        case "cpSo"_code:
            p.colours.sort(PaletteSortOrder(std::clamp(command.item, 1, 5) - 1));
            break;
        case "cpVw"_code:
            p.isList = command.item == 2;
            break;
        default:
            return false;
    }
    p.noteChange();
    return true;
}

void ColourPickerWindow::openPalette(bool append) {
    constexpr std::uint32_t cantRead = 15022;
    FileDialogOptions options;
    options.preferenceKey = "CPld"_code;
    options.multiple = true;
    options.sheetParent = menuButton.control().window();
    options.filter = [](const std::filesystem::path& file) {
        PaletteFileFormat format;
        return ColourPalette::formatOf(Zuv::TextFromPath(file), format);
    };
    options.callback = [this, append](FileDialog& dialog, FileDialogStep step) {
        if (step != FileDialogStep::UserAction || dialog.action() != FileAction::Open) return;
        // Asked after the files are chosen, so that leaving the dialog costs no question.
        // Appending loses nothing and doesn't ask.
        if (!append && !mayLoseColours()) return;
        for (const auto& file : dialog.files()) {
            const std::wstring path = Zuv::TextFromPath(file);
            PaletteFileFormat format;
            // A file of unknown format or one that can't be read is reported, and the loop goes on
            // to the next.
            if (!ColourPalette::formatOf(path, format) ||
                !kept().colours.ReadPaletteFile(path, format, append))
                AlertText(Zuv::FormatWideString(Zuv::MessageText(cantRead), displayName(file)), {},
                          AlertKind::Caution);
        }
        kept().noteChange();
    };
    FileDialog::chooseFiles(options).run();
}

void ColourPickerWindow::savePalette() {
    constexpr std::uint32_t cantSave = 90016, usualName = 15021;
    FileDialogOptions options;
    options.preferenceKey = "CPSa"_code;
    options.fileName = Zuv::MessageText(usualName);
    options.extensions = {L".palette"};
    FileDialog dialog = FileDialog::saveFile(options);
    if (dialog.run() || dialog.action() != FileAction::Save || dialog.files().empty()) return;
    const std::filesystem::path file = dialog.files().front();
    ColourPalette& colours = kept().colours;
    if (!colours.WritePaletteFile(Zuv::TextFromPath(file))) {
        AlertText(Zuv::FormatWideString(Zuv::MessageText(cantSave), displayName(file)), {},
                  AlertKind::Caution);
        return;
    }
    // Set only once the file is written. After a failure both stay as they were, so mayLoseColours
    // still asks about unsaved colours.
    colours.path = Zuv::TextFromPath(file);
    colours.modified = false;
    kept().noteChange();
}
