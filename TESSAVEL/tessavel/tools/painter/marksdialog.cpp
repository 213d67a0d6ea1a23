/*
 * Runs the modal dialog in which a list of image marks is put together. It works on a copy of the
 * caller's list and shows one mark of it at a time: select loads that mark into a brush, which the
 * controls and the thumbnail change, and keep writes the brush back into the list. Whatever moves
 * to another mark has to call keep first, or the latest changes are lost. Only when the user
 * agrees are marks without an image dropped and the copy handed back.
 */
#include "tessavel/tools/painter/marksdialog.h"

#include <algorithm>
#include <filesystem>

#include "platform/eventkinds.h"
#include "platform/filedialog.h"
#include "platform/interfacefile.h"
#include "platform/runloop.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/recordrows.h"
#include "tessavel/tools/urldialog.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/program.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rounding.h"
#include "zuvcore/units.h"

using namespace Platform;

bool EditMultipleMarks(std::vector<MultiMarkSettings>& marks, MarksOf kind) {
    return TheApp().lasting<SetMultiMark>().run(marks, kind);
}

// None and one have texts of their own; from two on the number is put into the text.
std::wstring ImageCountText(const std::vector<MultiMarkSettings>& marks) {
    constexpr std::uint32_t none = 12048, one = 12049, several = 12045;
    if (marks.size() > 1) return Zuv::FormatWideString(Zuv::MessageText(several), int(marks.size()));
    return Zuv::MessageText(marks.empty() ? none : one);
}

// The thumbnail works directly on the dialog's shown mark, so an image put there reaches the list
// with the next keep.
BrushSettings* MultiMarkThumb::brushSettings() { return &TheApp().lasting<SetMultiMark>().shown; }

// ---- Controls

namespace {

using Row = ControlRow<SetMultiMark>;

// Asked anew at each use, so the shown sizes follow the front document's unit.
double millimetresPerShownUnit() { return Zuv::MillimetresPerUnit(FrontDisplayUnit()); }

}  // namespace

std::span<const Row> SetMultiMark::controlRows() {
    // Built once and shared. The callbacks get the dialog as an argument and must not hold on to
    // one.
    static const std::vector<Row> rows = [] {
        const auto hasMark = [](SetMultiMark& d) { return !d.marks.empty(); };
        const auto isOnSurface = [](SetMultiMark& d) { return d.kind == MarksOf::SurfaceStamp; };
        const auto isFlat = [](SetMultiMark& d) { return d.kind != MarksOf::SurfaceStamp; };
        std::vector<Row> all;
        constexpr int firstTab = 701;
        // One tab for each possible mark, visible only as far as the list reaches: the third tab,
        // 703, needs at least three marks.
        for (int i = 0; i < MostMarks; ++i)
            all.push_back(Row::check(
                              firstTab + i, [i](SetMultiMark& d) { return d.current == i; },
                              [i](SetMultiMark& d, bool) {
                                  // The changes to the old mark must be stored before select
                                  // overwrites them with the new one.
                                  d.keep();
                                  d.select(i);
                              })
                              .shownWhen([i](SetMultiMark& d) { return i < int(d.marks.size()); }));
        all.push_back(
            Row::plain(4).enabledWhen([](SetMultiMark& d) { return int(d.marks.size()) < MostMarks; }));
        // This condition and the next match the bounds in move: the first mark can't go further
        // forward, the last not further back.
        all.push_back(Row::plain(5).enabledWhen([](SetMultiMark& d) { return d.current > 0; }));
        all.push_back(
            Row::plain(6).enabledWhen([](SetMultiMark& d) { return d.current + 1 < int(d.marks.size()); }));
        for (const int remove : {2, 3}) all.push_back(Row::plain(remove).enabledWhen(hasMark));
        for (const int choose : {102, 103}) all.push_back(Row::plain(choose).enabledWhen(hasMark));
        all.push_back(Row::preview(101, [](SetMultiMark&) {}));
        // Shows just the last part of the path; the field can't change the name.
        all.push_back(Row::text(
            109,
            [](SetMultiMark& d) { return Zuv::TextFromPath(Zuv::PathFromText(d.shown.filename).filename()); },
            [](SetMultiMark&, const std::wstring&) {}));
        all.push_back(Row::amount(
                          106, {1, LargestMark, 1, 255},
                          [](SetMultiMark& d) {
                              return Amount{d.shown.size, d.shown.sizeDocPercent};
                          },
                          [](SetMultiMark& d, const Amount& size) {
                              // A percentage other than 0 means that the size depends on the
                              // document. The size in pixels then keeps its old value, so it is
                              // still there when the user goes back to pixels.
                              d.shown.sizeDocPercent = size.percent;
                              if (size.percent == 0) d.shown.size = std::clamp(size.number, 1, LargestMark);
                          })
                          .shownWhen(isFlat)
                          .enabledWhen(hasMark));
        // The size is held in millimetres and shown in the document's unit. With centimetres, 25
        // mm shows as 2.5, and 3 typed in is stored as 30. The clamp works on the millimetres,
        // after the conversion.
        all.push_back(Row::decimal(
                          110, {0.001, LargestModelSize, 0.001, 1000, SliderScale::Logarithmic, 3},
                          [](SetMultiMark& d) { return d.shown.modelSize / millimetresPerShownUnit(); },
                          [](SetMultiMark& d, double size) {
                              d.shown.modelSize = std::clamp(size * millimetresPerShownUnit(), LeastModelSize,
                                                             LargestModelSize);
                          })
                          .shownWhen(isOnSurface)
                          .enabledWhen(hasMark));
        all.push_back(Row::text(
            107,
            [](SetMultiMark& d) {
                // Surface stamps show the unit of length; flat marks show a unit only when the
                // size isn't a percentage.
                if (d.kind == MarksOf::SurfaceStamp) return FrontLengthSymbol();
                return d.shown.sizeDocPercent == 0 ? Zuv::MessageText(10136) : std::wstring();
            },
            [](SetMultiMark&, const std::wstring&) {}));
        all.push_back(
            Row::make<IVector2Control, Zuv::IntPoint>(
                108, [] { return std::make_unique<IVector2Control>(); }, &IVector2Control::setValue,
                &IVector2Control::getValue,
                [](SetMultiMark& d) {
                    // The hook is held with fractions but shown in whole pixels, so the setter
                    // below passes the old value along with the new one.
                    return Zuv::IntPoint{Zuv::RoundToPixel(d.shown.hookX), Zuv::RoundToPixel(d.shown.hookY)};
                },
                [](SetMultiMark& d, Zuv::IntPoint hook) {
                    d.shown.hookX = std::clamp(Unrounded(hook.x, d.shown.hookX), -FarthestHook, FarthestHook);
                    d.shown.hookY = std::clamp(Unrounded(hook.y, d.shown.hookY), -FarthestHook, FarthestHook);
                })
                .enabledWhen(hasMark));
        // Read from the list and not from the shown brush, because keep and select don't carry
        // this flag. The test for an empty list must come first, as current is 0 even then.
        all.push_back(Row::check(
                          112,
                          [](SetMultiMark& d) { return !d.marks.empty() && d.marks[d.current].forceAlpha; },
                          &SetMultiMark::setForceAlpha)
                          .shownWhen([](SetMultiMark& d) { return d.kind != MarksOf::Painter; })
                          .enabledWhen(hasMark));
        all.push_back(
            Row::integer(
                105, Turning(), [](SetMultiMark& d) { return Zuv::RoundToPixel(d.shown.angle.degrees()); },
                [](SetMultiMark& d, int degrees) { d.shown.angle = Zuv::Angle::fromDegrees(degrees); })
                .enabledWhen(hasMark));
        // The aspect is a factor shown in percent: 250 in the field is stored as 2.5.
        all.push_back(Row::decimal(
                          111,
                          {LeastMarkAspect * 100, LargestMarkAspect * 100, LeastMarkAspect * 100,
                           LargestMarkAspect * 100, SliderScale::Logarithmic, 0, 0},
                          [](SetMultiMark& d) { return d.shown.rasterAspect * 100; },
                          [](SetMultiMark& d, double percent) { d.shown.rasterAspect = percent / 100; })
                          .enabledWhen(hasMark));
        return all;
    }();
    return rows;
}

void SetMultiMark::registerViews() { ZuvHIObject::registerSubclass<MultiMarkThumb>(MultiMarkThumb::ClassId); }

// ---- The dialog

SetMultiMark::~SetMultiMark() {
    // The handler goes before the window whose events it receives.
    removeHandler();
    window.dispose();
}

bool SetMultiMark::makeWindow() {
    // The window is made once and only hidden between runs.
    if (window.exists()) return true;
    // The class of the thumbnail must be known before the interface file creates a window that
    // contains one.
    registerViews();
    InterfaceFile file;
    // Both calls return a status in which anything but zero is a failure.
    if (InterfaceFile::open("multiplemarks", file) || file.createWindow("MultipleMarks", window))
        return false;
    controls.bind(window, controlRows());
    return installHandler(window, {Events::WindowClose, Events::CommandProcess, Events::ControlDragEnter,
                                   Events::ControlDragReceive});
}

bool SetMultiMark::run(std::vector<MultiMarkSettings>& itsMarks, MarksOf itsKind) {
    if (!makeWindow()) return false;
    // From here on only the copy changes, so cancelling needs nothing undone.
    marks = itsMarks;
    kind = itsKind;
    agreed = false;
    // An empty list starts with one blank mark, so that the controls have something to work on. If
    // it gets no image, it is dropped again below.
    if (marks.empty()) marks.push_back(newMark());
    select(0);
    controls.refresh();
    window.show();
    window.select();
    window.clearFocus();
    // Comes back once a command or the closing of the window has quit the loop.
    runModalLoop(window);
    window.hide();
    if (agreed) {
        // The last changes are still only in the shown brush, so they are stored before marks
        // without a file are removed.
        keep();
        std::erase_if(marks, [](const MultiMarkSettings& mark) { return mark.filename.empty(); });
        itsMarks = marks;
    }
    // This object outlives the run, so list and brush are emptied; otherwise they would hold on to
    // the images.
    marks.clear();
    shown = {};
    return agreed;
}

Status SetMultiMark::handleEvent(HandlerCall&, const Event& event) {
    // Closing the window leaves agreed false and so counts as cancelling.
    if (event.is(Events::WindowClose)) {
        quitModalLoop(window);
        return NoError;
    }
    if (event.is(Events::CommandProcess))
        return processCommand(event.valueOr(Params::Command, {}).id) ? NoError : EventNotHandled;
    // Only the two drag events are left here. Both are refused unless the files can be imported as
    // marks.
    const auto files = event.valueOr(Params::Files, {});
    if (files.empty() || !CanImportDrag(files, true, ImportPurpose::Mark)) return EventNotHandled;
    if (event.is(Events::ControlDragEnter)) {
        event.set(Params::AcceptsDrop, true);
        return NoError;
    }
    window.clearFocus();
    // A mark that already has an image is not replaced by a drop: the first file goes into a new
    // mark behind it. A blank mark is filled instead.
    if (!shown.filename.empty()) {
        if (int(marks.size()) >= MostMarks) return NoError;  // no room: the image that shows stays
        add();
    }
    takeImages(files);
    controls.refresh();
    return NoError;
}

bool SetMultiMark::processCommand(Code command) {
    window.clearFocus();  // what is being typed belongs to the mark that shows now
    switch (command) {
        case "ok  "_code:
            // Differs from cancelling only by this flag. Both return at once, without the refresh
            // that the other commands need.
            agreed = true;
            [[fallthrough]];
        case "not!"_code:
            quitModalLoop(window);
            return true;
        case "mmAd"_code:
            add();
            break;
        case "mmRe"_code:
            remove();
            break;
        case "mmRa"_code:
            // With the list empty, select(0) also clears the shown brush, and the controls that
            // need a mark are disabled by the refresh.
            marks.clear();
            select(0);
            break;
        case "mmPr"_code:
            move(-1);
            break;
        case "mmNe"_code:
            move(1);
            break;
        case "mmBr"_code:
            chooseImages();
            break;
        case "mmUr"_code:
            fetchImage();
            break;
        default:
            return false;
    }
    controls.refresh();
    return true;
}

// ---- The list

void SetMultiMark::keep() {
    // With no marks, current is 0 but points at nothing.
    if (marks.empty()) return;
    MultiMarkSettings& mark = marks[current];
    // Field by field the counterpart of select; a new field has to be added to both. The
    // forceAlpha flag is left out because it is written straight into the list.
    mark.filename = shown.filename;
    mark.image = shown.image;
    mark.angle = shown.angle;
    mark.hookX = shown.hookX;
    mark.hookY = shown.hookY;
    mark.size = shown.size;
    mark.docPercent = shown.sizeDocPercent;
    mark.modelSize = shown.modelSize;
    mark.aspect = shown.rasterAspect;
}

void SetMultiMark::select(int mark) {
    // Any number may be passed. After the last of three marks is removed, 2 becomes 1. The inner
    // max keeps the upper bound at 0 for an empty list, where it would be -1 and below the lower
    // one.
    current = std::clamp(mark, 0, std::max(int(marks.size()) - 1, 0));
    // Starts from a fresh brush, so nothing of the mark shown before stays behind.
    shown = {};
    shown.type = ImageBrush;
    if (marks.empty()) return;
    const MultiMarkSettings& from = marks[current];
    shown.filename = from.filename;
    shown.image = from.image;
    shown.angle = from.angle;
    shown.hookX = from.hookX;
    shown.hookY = from.hookY;
    shown.size = from.size;
    shown.sizeDocPercent = from.docPercent;
    shown.modelSize = from.modelSize;
    shown.rasterAspect = from.aspect;
}

// Stamps bring their own colours along.
MultiMarkSettings SetMultiMark::newMark() const {
    MultiMarkSettings mark;
    // Only the painter's marks begin with the flag set.
    mark.forceAlpha = kind == MarksOf::Painter;
    return mark;
}

void SetMultiMark::setForceAlpha(bool on) {
    marks[current].forceAlpha = on;
    // The flag affects how the image is read, so the image is loaded again. A copy does the
    // loading and only its image is taken over, which leaves the hook and size set by the user
    // alone.
    MultiMarkSettings loaded = marks[current];
    loaded.image = nullptr;
    LoadMarkImage(loaded, shown.filename, true);
    shown.image = loaded.image;
}

void SetMultiMark::add() {
    if (int(marks.size()) >= MostMarks) return;
    // Must precede the insertion: afterwards current could point at a different mark.
    keep();
    // The new mark goes right behind the current one. With three marks and current 1 it becomes
    // number 2, and the old number 2 moves to 3.
    const int at = marks.empty() ? 0 : current + 1;
    marks.insert(marks.begin() + at, newMark());
    select(at);
}

void SetMultiMark::remove() {
    if (marks.empty()) return;
    // No keep here, as the shown changes belong to the mark that goes. select then shows the one
    // that moved up into its place, or the new last one.
    marks.erase(marks.begin() + current);
    select(current);
}

void SetMultiMark::move(int by) {
    const int to = current + by;
    if (to < 0 || to >= int(marks.size())) return;
    // Stored before the swap, so the changes travel with their mark; select(to) then follows it to
    // its new place.
    keep();
    std::swap(marks[current], marks[to]);
    select(to);
}

void SetMultiMark::chooseImages() {
    // Gives the chosen image a mark to go to. If the dialog is cancelled, the mark stays blank and
    // run drops it at the end.
    if (marks.empty()) add();
    FileDialogOptions options;
    options.preferenceKey = "BrMm"_code;
    options.multiple = true;
    options.filter = [](const std::filesystem::path& file) { return CanImport(file, ImportPurpose::Mark); };
    FileDialog dialog = FileDialog::chooseFiles(options);
    // run gives zero on success; files are taken only if the user also chose to open them.
    if (!dialog.run() && dialog.action() == FileAction::Open) takeImages(dialog.files());
}

void SetMultiMark::fetchImage() {
    // The address field starts with the current mark's file name. The image then replaces that of
    // the current mark, and takeImage adds a mark if there is none.
    std::wstring address = shown.filename;
    if (AskForURL(address)) takeImage(address, false);
}

// The first for the current mark; others follow it.
void SetMultiMark::takeImages(const std::vector<std::filesystem::path>& files) {
    // Stays true until a file has really loaded, so an unreadable one doesn't use up the current
    // mark. Of an unreadable file and two good ones, the first good one fills the current mark and
    // the second gets a new one.
    bool isFirst = true;
    for (const std::filesystem::path& file : files) {
        // The limit matters only for further marks, since the first file needs no new place.
        if (!isFirst && int(marks.size()) >= MostMarks) break;
        if (takeImage(Zuv::TextFromPath(file), !isFirst)) isFirst = false;
    }
}

bool SetMultiMark::takeImage(const std::wstring& pathOrUrl, bool asNewMark) {
    MultiMarkSettings loaded = newMark();
    // Loaded before the list is touched, so a failure leaves no blank mark behind.
    if (!LoadMarkImage(loaded, pathOrUrl, false)) return false;
    // add does nothing when the list is full, so takeImages checks for room before it asks for a
    // new mark.
    if (asNewMark || marks.empty()) add();
    // The flag goes straight into the list, the rest into the shown brush, from where keep stores
    // it. Angle, size and aspect stay as they were for this mark.
    marks[current].forceAlpha = loaded.forceAlpha;
    shown.filename = loaded.filename;
    shown.image = loaded.image;
    shown.hookX = loaded.hookX;
    shown.hookY = loaded.hookY;
    return true;
}
