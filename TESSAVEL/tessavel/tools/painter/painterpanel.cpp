/*
 * Fills the painter's panel and answers its events. Two tables of rows tie control ids to fields
 * of the painter's settings, and createWindows binds them to the toolbar and the settings pane.
 * What a control changes goes through the settings' change, setters or apply, which ends in
 * refreshed controls and, while the painter is the chosen tool, a new applicator. Events bring
 * commands, dropped image files and changes of the front view, whose document width can decide the
 * sizes.
 */
#include <algorithm>

#include "platform/eventkinds.h"
#include "platform/interfacefile.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/dynamics/brushdynamics.h"
#include "tessavel/tools/painter/marksdialog.h"
#include "tessavel/tools/painter/painterthumb.h"
#include "tessavel/tools/painter/setpainter.h"
#include "tessavel/tools/recordrows.h"
#include "tvlmain/brush/marklist.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/painter/paintertable.h"
#include "tvlmain/program.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

using Row = ControlRow<SetPainter>;
using Rows = RecordRows<SetPainter>;
using Record = PainterSettings;

PainterSettings& painterOf(SetPainter& panel) { return panel.settings.painter; }
bool laysImages(SetPainter& panel) { return painterOf(panel).shape == Record::Images; }
bool laysLines(SetPainter& panel) { return !laysImages(panel); }
bool isRelative(SetPainter& panel) { return painterOf(panel).relative; }
bool isSkewed(SetPainter& panel) { return painterOf(panel).shape == Record::RectangularPen; }
bool splatters(SetPainter& panel) { return painterOf(panel).splatter; }
// Only what the present shape uses counts: a percentage left on the length says nothing while
// images are laid, and an empty list of images gives false.
bool sizesGoByDocument(const PainterSettings& painter) {
    if (painter.shape != Record::Images) return painter.lengthDocPercent != 0;
    return std::ranges::any_of(painter.multiMarks, [](const auto& mark) { return mark.docPercent != 0; });
}
bool hasDirection(SetPainter& panel) { return painterOf(panel).markFrame == Record::FixedDirection; }

std::wstring imageCount(SetPainter& panel) { return ImageCountText(painterOf(panel).multiMarks); }

// The list has the surface that is met first before the one that faces the viewer.
constexpr int exchanged(int frame) { return frame == 1 ? 2 : frame == 2 ? 1 : frame; }

}  // namespace

// The rows hold no panel; each function is handed the one it works on. The table is static because
// the span that is returned only points to it.
std::span<const Row> SetPainter::toolbarRows() {
    static const Row rows[] = {
        Row::preview(3, &SetPainter::apply),
        Rows::list<&Record::shape>(10),
        Row::plain(100).shownWhen(laysLines),
        Row::amount(
            101, LimitsOf<&Record::length>(PainterTable, 0, 200),
            [](SetPainter& panel) {
                return Amount{painterOf(panel).length, painterOf(panel).lengthDocPercent};
            },
            [](SetPainter& panel, const Amount& length) {
                // A percentage is stored as such, and apply works out the pixels from it. For a
                // plain number the old percentage has to be cleared first: with 10% left in a
                // document 300 wide, apply would turn a typed 80 back into 30.
                if (length.percent != 0) return panel.settings.setLengthPercent(length.percent);
                painterOf(panel).lengthDocPercent = 0;
                panel.settings.change(&Record::length, length.number);
            }),
        Rows::whole<&Record::softness>(102, PainterTable),
        Row::plain(200).shownWhen(laysImages),
        Rows::decimal<&Record::multiScale>(201, {Record::LeastScale, Record::LargestScale, Record::LeastScale,
                                                 Record::LargestScale, SliderScale::Linear, 2, 2}),
        Row::text(202, imageCount, [](SetPainter&, const std::wstring&) {}).shownWhen(laysImages),
        Row::integer(
            11, Turning(), [](SetPainter& panel) { return panel.settings.angle(); },
            [](SetPainter& panel, int degrees) { panel.settings.setAngle(degrees); })
            .enabledWhen([](SetPainter& panel) {
                // Without images there is nothing to turn: angle gives 0 and setAngle changes no
                // mark.
                return !panel.isPicking() && (laysLines(panel) || !painterOf(panel).multiMarks.empty());
            }),
        Rows::check<&Record::splatter>(15),
        Row::check(
            16, [](SetPainter& panel) { return painterOf(panel).useDynamics; },
            [](SetPainter& panel, bool use) { panel.settings.setUseDynamics(use); }),
    };
    return rows;
}

// These rows go to the settings pane. The row for the reference asks for isPicking itself besides
// its own condition, whereas 503 asks only for a fixed direction and a front document.
std::span<const Row> SetPainter::advancedRows() {
    static const Row rows[] = {
        Row::list(
            501, [](SetPainter& panel) { return exchanged(painterOf(panel).markFrame) + 1; },
            [](SetPainter& panel, int item) {
                // List items count from 1 and frames from 0. As exchanged undoes itself, it serves
                // both ways: frame 1 shows as item 3, and item 3 gives exchanged(2), which is
                // frame 1 again.
                panel.settings.change(&Record::markFrame, exchanged(item - 1));
            }),
        Row::vector(
            502, true, [](SetPainter& panel) { return painterOf(panel).reference; },
            [](SetPainter& panel, const Zuv::Vector<3>& axis) { panel.settings.setReference(axis); })
            .enabledWhen([](SetPainter& panel) { return !panel.isPicking() && hasDirection(panel); }),
        Row::plain(503).enabledWhen(
            [](SetPainter& panel) { return hasDirection(panel) && FrontDocumentView(); }),
        Rows::decimal<&Record::depthScale>(601, {LaterPainterTable, 1, 5, SliderScale::Linear, 1, 1}),
        Rows::whole<&Record::delay>(602, PainterTable).enabledWhen([](SetPainter& panel) {
            return !panel.isPicking() && !splatters(panel);
        }),
        Rows::check<&Record::reset>(13),
        Rows::check<&Record::strict>(14),

        Row::plain(300),
        Row::list(
            301, [](SetPainter& panel) { return isRelative(panel) ? 2 : 1; },
            [](SetPainter& panel, int item) { panel.settings.change(&Record::relative, item == 2); }),
        Rows::whole<&Record::start>(302, PainterTable),
        Row::plain(303).shownWhen(isRelative),
        Rows::whole<&Record::end>(304, PainterTable),
        Row::plain(305).shownWhen(isRelative),
        Rows::whole<&Record::hook>(306, PainterTable),
        Rows::whole<&Record::wobble>(103, PainterTable),
        Rows::whole<&Record::skew>(307, PainterTable).shownWhen(isSkewed),
        Row::plain(308).shownWhen(isSkewed),

        Row::plain(400),
        Rows::whole<&Record::cellSize>(401, PainterTable),
        Rows::whole<&Record::cellSizeY>(402, LimitsOf<&Record::cellSize>(PainterTable)),
        Rows::check<&Record::splatRandom>(403),
        Rows::check<&Record::depthSort>(404),
    };
    return rows;
}

// Of the settings pane, below what all marks have.
static constexpr PaneSection<SetPainter> sectionRows[] = {{300, 104, laysLines}, {400, 54, splatters}};

// The sections start at 108, below the rows that are there for any shape. Lines that splatter put
// section 300 at 108 and 400 at 212, and the pane gets 108 + 104 + 54 + 4 = 270. Images that
// splatter have 400 move up to 108, for a height of 166. Before the sections are attached the
// height stays as it is.
void SetPainter::showSettings() {
    controls.refresh();
    if (sections.areAttached()) setPaneHeight(sections.arrange(*this, 108) + 4);
    UpdateBrushDynamics();
}

// ---- Windows

void SetPainter::registerViews() { ZuvHIObject::registerSubclass<PainterThumb>(PainterThumb::ClassId); }

SetPainter::SetPainter()
    : CToolUI(L"Painter", PanelKind::Tool),
      referencePicker(
          [this](const auto& direction) {
              // A pick may end without a direction, and the reference then stays. The controls are
              // refreshed in either case, since what is enabled depends on isPicking.
              if (direction) settings.setReference(*direction);
              updateControls();
          },
          AxisPicker::Drag::ToPress) {}

bool SetPainter::readFilesAgain() { return ReadMarkImagesAgain(settings.painter.multiMarks); }

// Members are destroyed after this body, so the settings save themselves when both windows are
// already disposed of.
SetPainter::~SetPainter() {
    advanced.dispose();
    toolbar.dispose();
}

// The thumbnail's class is registered before the windows that may hold it are made. updateControls
// comes last, as it needs bound rows and attached sections to have something to show.
Window SetPainter::createWindows() {
    registerViews();
    InterfaceFile file;
    // Any status but zero is a failure; the caller then gets an empty window and nothing is bound.
    if (InterfaceFile::open("paintersettings", file)) return {};
    file.createWindow("PainterAdvanced", advanced);
    file.createWindow("PainterToolbar", toolbar);
    controls.bind(advanced, advancedRows());
    controls.bind(toolbar, toolbarRows());
    sections.attach(advanced, sectionRows);
    updateControls();
    return advanced;
}

bool SetPainter::canPick(Code command) const {
    return command == "PaPk"_code && settings.painter.markFrame == Record::FixedDirection;
}

// True means that the command was the painter's, not that a pick began: with another mark frame it
// is still taken, so handleEvent doesn't pass it on. The picker is toggled, so the same command
// also ends a pick.
bool SetPainter::beginPick(Code command) {
    if (command != "PaPk"_code) return false;
    if (canPick(command)) referencePicker.toggle();
    updateControls();
    return true;
}

Status SetPainter::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::CommandProcess)) {
        const Code command = event.valueOr(Params::Command, {}).id;
        if (command == "PaDf"_code) {
            editImages();
            return NoError;
        }
        return beginPick(command) ? NoError : EventNotHandled;
    }
    if (event.is(Events::ControlDragEnter) || event.is(Events::ControlDragReceive)) {
        const auto files = event.valueOr(Params::Files, {});
        // Entering and dropping go through the same test, so a drop is taken on the same terms as
        // the drag was accepted.
        if (files.empty() || !CanImportDrag(files, true, ImportPurpose::Mark)) return EventNotHandled;
        if (event.is(Events::ControlDragEnter))
            event.set(Params::AcceptsDrop, true);
        else
            takeImages(files);
        return NoError;
    }
    // Another document may have another width, so sizes in percent are worked out again: 10% is 30
    // pixels at a width of 300 and 80 at 800. Otherwise refreshing is enough, for rows that depend
    // on there being a front document. The event is passed on either way.
    if (event.is(KindOf(ProgramEvent::ViewChanged)))
        sizesGoByDocument(painterOf(*this)) ? settings.apply() : updateControls();
    return EventNotHandled;
}

// ---- Its images

void SetPainter::editImages() {
    if (EditMultipleMarks(settings.painter.multiMarks, MarksOf::Painter)) settings.apply();
}

// In place of those before, unless none of them can be read.
void SetPainter::takeImages(const std::vector<std::filesystem::path>& files) {
    // Collected apart from the present images, which therefore survive if no file can be read.
    // Unreadable files are skipped and take up none of the MostMarks places.
    std::vector<MultiMarkSettings> marks;
    for (const std::filesystem::path& file : files) {
        if (int(marks.size()) == MostMarks) break;
        if (MultiMarkSettings mark; LoadMarkImage(mark, Zuv::TextFromPath(file), false))
            marks.push_back(mark);
    }
    if (marks.empty()) return;
    settings.painter.multiMarks = std::move(marks);
    // The images are in place before this call because its apply builds the painter from them. The
    // cast is needed: change deduces Value from both arguments, and the member is an int.
    settings.change(&Record::shape, int(Record::Images));
}
