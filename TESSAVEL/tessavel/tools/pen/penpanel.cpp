/*
 * Builds the pen tool's panel from static tables of rows, each tying a control id to a getter and
 * a setter of the pen's settings. createWindows binds the tables to three windows. A change in a
 * control runs one of the SetPen functions, which stores the value and applies it. Changes that
 * come another way, such as a picked axis or a turn by keys, end in updateControls so that the
 * controls follow.
 */
#include "platform/eventkinds.h"
#include "platform/interfacefile.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/tools/pen/pentable.h"
#include "tessavel/tools/pen/setpen.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/program.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"
#include "zuvcore/units.h"

using namespace Platform;

namespace {

using Row = ControlRow<SetPen>;

// Number of the message that unitText shows beside a thickness on the picture.
constexpr std::uint32_t Pixels = 10136;

bool drawsShapes(SetPen& panel) { return panel.settings.drawsShapes; }
bool drawsLines(SetPen& panel) { return !panel.settings.drawsShapes; }
bool isInScene(SetPen& panel) { return panel.settings.pen.threed; }
bool isOnPicture(SetPen& panel) { return !panel.settings.pen.threed; }
bool hasAxis(SetPen& panel) { return panel.settings.pen.constraintType == Constraint::Axis; }
// Only a filled shape counts as having no edge; a filled polygon keeps its thickness or width
// control enabled, because filledPoly is not asked.
bool hasEdge(SetPen& panel) { return !(panel.settings.drawsShapes && panel.settings.shape.filled); }

// The setter is a template argument, so the lambda captures nothing, and the auto parameter lets
// one template serve switches, numbers and vectors.
template <auto Set>
constexpr auto change = [](SetPen& panel, auto value) { Set(panel.settings, value); };

// The new state of the button is ignored: clicking the type already in use sets it again instead
// of leaving no type chosen. Both lambdas copy the type, as they outlive this call.
Row typeButton(int id, int type) {
    return Row::check(
        id, [=](SetPen& panel) { return panel.settings.type() == type; },
        [=](SetPen& panel, bool) { SetPenType(panel.settings, type); });
}

std::wstring unitText(SetPen& panel) {
    if (isOnPicture(panel)) return Zuv::MessageText(Pixels);
    // Without a document in front there is no unit to name, so the text is empty.
    return FrontDocumentView() ? FrontLengthSymbol() : std::wstring();
}

// List items count from 1 and places from 0. The axis constraint has place 2 and so is item 3; the
// row's setter takes the 1 off again.
int constraintItem(SetPen& panel) { return PlaceOfConstraint(panel.settings.pen.constraintType) + 1; }

}  // namespace

std::span<const Row> SetPen::typeRows() {
    // Static, because the returned span points into this array and must stay valid after the call.
    static const Row rows[] = {
        Row::check(10, isInScene, change<SetPenThreed>).enabledWhen(isIdle),
        typeButton(20, PenLines),
        typeButton(21, PenPolyline),
        typeButton(22, PenRectangle),
        typeButton(23, PenEllipse),
    };
    return rows;
}

std::span<const Row> SetPen::detailRows() {
    // The control takes its limits from the same table row as SetPenThickness, so the two can't
    // drift apart.
    constexpr const auto& thickness = RowOf<&PenSettings::thickness>(PenLineTable);
    // Rows 301 and 302 exclude each other: pixels on the picture, a length in the scene. The width
    // is held in millimetres, so with a unit of 10 mm a width of 25 shows as 2.5, and the setter
    // multiplies back. Row 303 only shows text, hence its empty setter. Row 101 stands for two
    // fields, the shape's or the polygon's filling, by what is drawn.
    static const Row rows[] = {
        Row::check(
            11, [](SetPen& p) { return p.settings.pen.antiAlias; }, change<SetPenAntiAlias>)
            .enabledWhen(isIdle),
        Row::integer(
            301, {thickness.least(), thickness.most()}, [](SetPen& p) { return p.settings.pen.thickness; },
            change<SetPenThickness>)
            .shownWhen(isOnPicture)
            .enabledWhen([](SetPen& p) { return isIdle(p) && hasEdge(p); }),
        Row::decimal(
            // In the unit that is shown; the setter knows the limits.
            302, {0, 1e15, 0.001, 1000, SliderScale::Logarithmic, 3},
            [](SetPen& p) { return p.settings.pen.width / Zuv::MillimetresPerUnit(FrontDisplayUnit()); },
            change<SetPenWidth>)
            .shownWhen(isInScene)
            .enabledWhen([](SetPen& p) { return isIdle(p) && hasEdge(p); }),
        Row::text(303, unitText, [](SetPen&, const std::wstring&) {}),
        Row::check(
            101,
            [](SetPen& p) { return drawsShapes(p) ? p.settings.shape.filled : p.settings.pen.filledPoly; },
            change<SetPenFilled>)
            .shownWhen([](SetPen& p) { return p.settings.type() != PenLines; })
            .enabledWhen(isIdle),
        Row::integer(
            102, {-360, 360, -180, 180},
            [](SetPen& p) { return Zuv::RoundToPixel(p.settings.shape.angle.degrees()); },
            [](SetPen& p, int degrees) { SetPenAngle(p.settings, Zuv::Angle::fromDegrees(degrees)); })
            .shownWhen(drawsShapes)
            .enabledWhen(isIdle),
        Row::list(203, constraintItem,
                  [](SetPen& p, int item) { SetPenConstraintType(p.settings, item - 1); })
            .shownWhen(drawsLines)
            .enabledWhen(isIdle),
        Row::vector(
            202, true, [](SetPen& p) { return p.settings.pen.constraintAxis; }, change<SetPenConstraintAxis>)
            .shownWhen(drawsLines)
            .enabledWhen([](SetPen& p) { return isIdle(p) && hasAxis(p); }),
        Row::plain(201).shownWhen(drawsLines).enabledWhen([](SetPen& p) {
            // Doesn't ask isIdle, unlike its neighbours: the button stays enabled during a pick,
            // so that beginPick can toggle the picker again.
            return hasAxis(p) && FrontDocumentView();
        }),
    };
    return rows;
}

std::span<const Row> SetPen::labelRows() {
    static const Row rows[] = {Row::plain(110).shownWhen(drawsShapes), Row::plain(210).shownWhen(drawsLines)};
    return rows;
}

SetPen::SetPen()
    : CToolUI(L"Pen", PanelKind::Tool), axisPicker([this](const std::optional<Zuv::Vector<3>>& axis) {
          // No axis means that the old one stays. The controls are updated in both cases, since
          // the rows that ask isIdle change when a pick ends.
          if (axis) SetPenConstraintAxis(settings, *axis);
          updateControls();
      }) {}

SetPen::~SetPen() {
    toolbar.dispose();
    effectToolbar.dispose();
    effectAdvanced.dispose();
}

void SetPen::apply() {
    settings.apply();
    updateControls();
}

// Shift makes the sides of a shape equal: its outline tells so before the mouse moves again.
void SetPen::modifiersChanged() {
    // Whether the applicator took the change is ignored here; turn, in contrast, makes a new
    // applicator when it did not.
    if (settings.drawsShapes) Shape::updateSettings(settings.shape, GetActiveApplicator());
}

void SetPen::turn(int degrees) {
    settings.turn(degrees);
    updateControls();
}

bool SetPen::canPick(Code command) const {
    return command == "PnPk"_code && !settings.drawsShapes && settings.pen.constraintType == Constraint::Axis;
}

bool SetPen::beginPick(Code command) {
    // The result says whose command it is, not whether a pick began: the pen's own command counts
    // as handled even when canPick refuses it.
    if (command != "PnPk"_code) return false;
    if (canPick(command)) axisPicker.toggle();
    updateControls();
    return true;
}

Status SetPen::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::CommandProcess))
        return beginPick(event.valueOr(Params::Command, {}).id) ? NoError : EventNotHandled;
    // Falls through to the result "not handled", so the event isn't used up here.
    if (event.is(KindOf(ProgramEvent::ViewChanged))) updateControls();  // another unit, perhaps
    return EventNotHandled;
}

Window SetPen::createWindows() {
    InterfaceFile file;
    if (InterfaceFile::open("pensettings", file)) return {};
    file.createWindow("PenToolbar", toolbar);
    file.createWindow("PenEffect", effectToolbar);
    file.createWindow("EffectAdvanced", effectAdvanced);
    for (const Window window : {toolbar, effectToolbar, effectAdvanced})
        for (const auto rows : {typeRows(), detailRows(), labelRows()}) controls.bind(window, rows);
    updateControls();
    // The result is empty on success too; callers get the windows from toolbarWindow and its
    // siblings.
    return {};
}
