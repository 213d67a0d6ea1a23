/*
 * Ties the stamp's controls to its brush record and answers its commands. createWindows() loads
 * four windows and binds three tables of rows to them, each table to two windows, and the rows
 * read and write settings.brush through the panel they are given. Commands come in through
 * handleEvent(), which opens the images for editing or passes on to beginPick(); a picked axis
 * returns through the callback set in the constructor.
 */
#include <algorithm>

#include "platform/eventkinds.h"
#include "platform/interfacefile.h"
#include "tessavel/tools/brush/strokerows.h"
#include "tessavel/tools/dynamics/brushdynamics.h"
#include "tessavel/tools/painter/marksdialog.h"
#include "tessavel/tools/stamp/setstamp.h"
#include "tvlmain/brush/marklist.h"
#include "tvlmain/brush/stampstorage.h"

using namespace Platform;

// ---- Controls

namespace {

using Row = ControlRow<SetStamp>;
using Rows = StrokeRows<SetStamp>;

bool isOnSurface(SetStamp& panel) { return IsSurfaceBrush(panel.settings.brush.type); }
bool isFlat(SetStamp& panel) { return !isOnSurface(panel); }

}  // namespace

std::span<const Row> SetStamp::imageRows() {
    // Static, because the span handed out must outlive the call. The rows hold no panel but get it
    // as an argument.
    static const Row rows[] = {
        Row::preview(3, &SetStamp::apply),
        Row::check(12, isOnSurface,
                   [](SetStamp& panel, bool on) {
                       SetBrushType(panel.settings, on ? MultiImageBrush3d : MultiImageBrush);
                   }),
        Rows::useDynamics(15),
    };
    return rows;
}

std::span<const Row> SetStamp::sizeRows() {
    // The count of images is only shown, so its setter does nothing. Rows 13 and 14 have opposite
    // conditions: one is for flat images, the other for those on surfaces.
    static const Row rows[] = {
        Row::text(
            10, [](SetStamp& panel) { return ImageCountText(panel.settings.brush.marks); },
            [](SetStamp&, const std::wstring&) {}),
        Row::decimal(
            11, {LeastMarkScale, LargestMarkScale, 0.1, 2},
            [](SetStamp& panel) { return panel.settings.brush.multiScale; },
            [](SetStamp& panel, double scale) { panel.settings.setScale(scale); }),
        Rows::check<&BrushSettings::follows>(13).shownWhen(isFlat),
        Rows::check<&BrushSettings::vertical>(14).shownWhen(isOnSurface),
    };
    return rows;
}

std::span<const Row> SetStamp::strokeRows() {
    static const Row rows[] = {
        Rows::spacingMode(1), Rows::spacing(2), Rows::spacingLabel(7),
        Rows::constraint(4),  Rows::axis(5),    Rows::pickAxis(6),
    };
    return rows;
}

void SetStamp::showSettings() {
    controls.refresh();
    UpdateBrushDynamics();
}

BrushSettings* StampThumb::brushSettings() {
    SetStamp* panel = StampPanel();
    return panel ? &panel->settings.brush : nullptr;
}

// ---- Windows

void SetStamp::registerViews() { ZuvHIObject::registerSubclass<StampThumb>(StampThumb::ClassId); }

SetStamp::SetStamp()
    : CToolUI(L"Stamp", PanelKind::Tool), axisPicker([this](const std::optional<Zuv::Vector<3>>& axis) {
          // A pick that ends without an axis keeps the old one. The controls are updated in both
          // cases, as their condition depends on isPicking().
          if (axis) SetBrushConstraintAxis(settings, *axis);
          updateControls();
      }) {}

SetStamp::~SetStamp() {
    for (const Window& window : {advanced, toolbar, effectToolbar, effectAdvanced}) window.dispose();
}

bool SetStamp::isStored() const { return CToolUI::isStored() || IsStampAsBrush(GlobalSettingsStore()); }

bool SetStamp::readFilesAgain() { return ReadMarkImagesAgain(settings.brush.marks); }

Window SetStamp::createWindows() {
    // The class of the thumb must be registered before a window that contains such a view can be
    // made from the file.
    registerViews();
    InterfaceFile file;
    if (InterfaceFile::open("stampsettings", file)) return {};
    file.createWindow("StampAdvanced", advanced);
    file.createWindow("StampToolbar", toolbar);
    file.createWindow("StampEffect", effectToolbar);
    file.createWindow("EffectAdvanced", effectAdvanced);
    // The toolbar and the effect's settings each get two tables. This works because no number
    // occurs in more than one table: 3, 12 and 15 here, 10, 11, 13 and 14 for the size, 1 to 7
    // without 3 for the stroke.
    for (const Window& window : {toolbar, effectToolbar}) controls.bind(window, imageRows());
    for (const Window& window : {toolbar, effectAdvanced}) controls.bind(window, sizeRows());
    for (const Window& window : {advanced, effectAdvanced}) controls.bind(window, strokeRows());
    updateControls();
    return advanced;
}

std::optional<StrokeDynamics> SetStamp::dynamics() {
    // Flat images that follow the stroke can't spread; those on surfaces can, even if follows is
    // still set from before.
    return StrokeDynamics{.marks = &settings.brush,
                          .canSpread = !(settings.brush.type == MultiImageBrush && settings.brush.follows),
                          .canShrink = false};  // images neither shrink nor soften with the pressure
}

// ---- Commands

bool SetStamp::canPick(Code command) const {
    return command == "StCo"_code && settings.brush.constraintType == Constraint::Axis;
}

bool SetStamp::beginPick(Code command) {
    if (command != "StCo"_code) return false;
    // A pick that is going on can be stopped even if the constraint is no longer an axis; only
    // starting one needs canPick().
    if (axisPicker.isPicking() || canPick(command)) axisPicker.toggle();
    updateControls();
    // The command counts as handled even when no pick could start.
    return true;
}

Status SetStamp::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::CommandProcess)) {
        const Code command = event.valueOr(Params::Command, {}).id;
        if (command == "StDf"_code) {
            settings.editMarks();
            return NoError;
        }
        return beginPick(command) ? NoError : EventNotHandled;
    }
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        // Sizes that go by the document are others now.
        const auto goesByDocument = [](const MultiMarkSettings& mark) { return mark.docPercent != 0; };
        // apply() works out the sizes again and updates the controls itself, so the other branch
        // is left with the controls alone. One image with a docPercent other than 0 is enough.
        if (isFlat(*this) && std::ranges::any_of(settings.brush.marks, goesByDocument))
            settings.apply();
        else
            updateControls();
    }
    return EventNotHandled;
}
