/*
 * Ties the controls of the brush panel to the settings of its brush. Three tables pair control ids
 * with functions that read and change a setting, and createWindows binds each table to two of the
 * four windows, so one setting can be changed in more than one place. Groups of views come and go
 * with the type of the brush. The rest answers commands and changes of the view, takes in a loaded
 * image, and lets the user pick the axis that strokes are held to.
 */
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/tools/brush/brushthumb.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/brush/strokerows.h"
#include "tessavel/tools/dynamics/brushdynamics.h"
#include "toolkit/filenameview.h"
#include "tvlmain/brush/brushimage.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"
#include "zuvcore/units.h"

using namespace Platform;

// ---- Controls

namespace {

using Row = ControlRow<SetBrush>;

BrushSettings& brushOf(SetBrush& panel) { return panel.settings.brush; }
bool isImage(int kind) { return IsImageBrush(kind); }
bool isDrawn(int kind) { return !IsImageBrush(kind); }
bool isBristle(int kind) { return kind == BristleBrush; }
bool isSurface(SetBrush& panel) { return IsSurfaceBrush(brushOf(panel).type); }
bool isFlat(SetBrush& panel) { return !isSurface(panel); }

// One of the buttons for the shape of the mark.
Row shape(int id, int flat, int onSurface) {
    // The button is on for both types of its shape, and a click keeps the brush flat or on a
    // surface as it was. Bristles have one type only, which is why their button passes it twice.
    return Row::check(
        id, [=](SetBrush& panel) { return brushOf(panel).type == flat || brushOf(panel).type == onSurface; },
        [=](SetBrush& panel, bool) { SetBrushType(panel.settings, isSurface(panel) ? onSurface : flat); });
}

using Rows = StrokeRows<SetBrush>;

}  // namespace

// The rows are handed out as a span, so the table has to outlive the call. Its functions get the
// panel as an argument instead of capturing it, so one static table serves whichever panel is
// bound to it.
std::span<const ControlRow<SetBrush>> SetBrush::sizeRows() {
    static const Row rows[] = {
        Row::preview(3, &SetBrush::apply),
        Row::amount(
            301, LimitsOf<&BrushSettings::size>(BrushTable, 1, 255),
            [](SetBrush& panel) {
                return Amount{brushOf(panel).size, brushOf(panel).sizeDocPercent};
            },
            [](SetBrush& panel, const Amount& size) {
                // A percentage other than 0 makes the size go by the document; with 0 the plain
                // number counts.
                if (size.percent != 0)
                    SetBrushDocPercent(panel.settings, size.percent);
                else
                    SetBrushSize(panel.settings, size.number);
            })
            .shownWhen(isFlat),
        Row::decimal(
            // In the unit that is shown; the setter knows the limits.
            304, {0.001, LargestModelSize, 0.001, 1000, SliderScale::Logarithmic, 3},
            [](SetBrush& panel) {
                // The size is kept in millimetres: 50.8 shows as 2 when the unit is the inch of
                // 25.4.
                return brushOf(panel).modelSize / Zuv::MillimetresPerUnit(FrontDisplayUnit());
            },
            [](SetBrush& panel, double size) { SetBrushModelSize(panel.settings, size); })
            .shownWhen(isSurface),
        Row::text(
            302,
            [](SetBrush& panel) {
                if (isFlat(panel)) return Zuv::MessageText(10136);
                // Without a document in front there is no unit to name, so the label stays empty.
                return FrontDocumentView() ? FrontLengthSymbol() : std::wstring();
            },
            [](SetBrush&, const std::wstring&) {})
            .shownWhen(
                [](SetBrush& panel) { return isSurface(panel) || brushOf(panel).sizeDocPercent == 0; }),
        Rows::useDynamics(9),
    };
    return rows;
}

// Control 201 shows softness while the brush keeps hardness, its complement to 100: a hardness of
// 80 shows as 20.
std::span<const ControlRow<SetBrush>> SetBrush::shapeRows() {
    static const Row rows[] = {
        shape(20, RoundBrush, RoundBrush3d),
        shape(21, RectangularBrush, RectangularBrush3d),
        shape(22, ImageBrush, ImageBrush3d),
        shape(23, BristleBrush, BristleBrush),
        Row::check(10, isSurface,
                   [](SetBrush& panel, bool onSurface) {
                       // Relies on each surface type being as far from its flat one as
                       // RoundBrush3d is from RoundBrush. A new pair of types has to keep that
                       // distance. Bristles have no such partner, so this control is hidden for
                       // them.
                       constexpr int apart = RoundBrush3d - RoundBrush;
                       const int kind = brushOf(panel).type;
                       // Without this test, ticking the box for a brush that is already on a
                       // surface would add the distance twice and end at some other type.
                       if (onSurface != IsSurfaceBrush(kind))
                           SetBrushType(panel.settings, onSurface ? kind + apart : kind - apart);
                   })
            .shownWhen([](SetBrush& panel) { return brushOf(panel).type != BristleBrush; }),
        Row::integer(
            303, Turning(), [](SetBrush& panel) { return Zuv::RoundToPixel(brushOf(panel).angle.degrees()); },
            [](SetBrush& panel, int degrees) { SetBrushAngle(panel.settings, degrees); }),
        Row::integer(
            201, LimitsOf<&BrushSettings::hardness>(BrushTable),
            [](SetBrush& panel) { return 100 - brushOf(panel).hardness; },
            [](SetBrush& panel, int percent) { SetBrushSoftness(panel.settings, percent); }),
        Row::fileName(103, [](SetBrush& panel) { return brushOf(panel).filename; }),
        Row::amount(
            501, LimitsOf<&BrushSettings::bristles>(BrushTable, 1, 5000),
            [](SetBrush& panel) {
                // The most bristles depend on the brush itself, so that number is asked for at
                // each reading, unlike the fixed 1 and 5000 above.
                return Amount{brushOf(panel).bristles, brushOf(panel).bristlesPercent,
                              MostBristles(brushOf(panel))};
            },
            [](SetBrush& panel, const Amount& bristles) {
                if (bristles.percent != 0)
                    SetBrushBristlesPercent(panel.settings, bristles.percent);
                else
                    SetBrushBristles(panel.settings, bristles.number);
            }),
    };
    return rows;
}

std::span<const ControlRow<SetBrush>> SetBrush::advancedRows() {
    static const Row rows[] = {
        Rows::spacingMode(4),
        Rows::spacing(5),
        Rows::spacingLabel(12),
        Rows::constraint(6),
        Rows::axis(7),
        Rows::pickAxis(8),
        Rows::check<&BrushSettings::vertical>(13).shownWhen(isSurface),
        Rows::check<&BrushSettings::follows>(102).shownWhen(
            [](SetBrush& panel) { return brushOf(panel).type == ImageBrush; }),
        Row::integer(
            14, {NarrowestMark * 100, 100},
            [](SetBrush& panel) { return Zuv::RoundToPixel(brushOf(panel).aspect * 100); },
            [](SetBrush& panel, int percent) { SetBrushAspect(panel.settings, percent / 100.0); }),
        Row::integer(
            104, InPercent(LimitsOf<&BrushSettings::rasterAspect>(BrushImageTable)),
            [](SetBrush& panel) { return Zuv::RoundToPixel(brushOf(panel).rasterAspect * 100); },
            [](SetBrush& panel, int percent) { SetBrushAspect(panel.settings, percent / 100.0); }),
        Row::make<IVector2Control, Zuv::IntPoint>(
            101, [] { return std::make_unique<IVector2Control>(); }, &IVector2Control::setValue,
            &IVector2Control::getValue,
            [](SetBrush& panel) {
                return Zuv::IntPoint{Zuv::RoundToPixel(brushOf(panel).hookX),
                                     Zuv::RoundToPixel(brushOf(panel).hookY)};
            },
            [](SetBrush& panel, Zuv::IntPoint hook) {
                const BrushSettings& brush = brushOf(panel);
                // The control holds whole numbers, such as 12 for 12.3, and always gives both.
                // Passing them on as they are would round the second coordinate when only the
                // first was changed, so each goes through Unrounded with its stored value.
                SetBrushHook(panel.settings, Unrounded(hook.x, brush.hookX), Unrounded(hook.y, brush.hookY));
            }),
        Rows::list<&BrushSettings::profileType>(202),
        Rows::check<&BrushSettings::ramp>(204),
        Rows::check<&BrushSettings::rect2Way>(205).shownWhen(
            [](SetBrush& panel) { return IsRectangularBrush(brushOf(panel).type); }),
    };
    return rows;
}

void SetBrush::showSettings() {
    // The type decides which groups are seen, and then the controls in them read their values. The
    // dynamics come last, as what dynamics() returns depends on the same settings.
    for (Group& group : groups) group.views.setVisible(group.isShown(settings.brush.type));
    controls.refresh();
    UpdateBrushDynamics();
}

// ---- Windows

void SetBrush::registerViews() {
    // Has to happen before the windows are made from the interface file, since a view can only be
    // created once its class is registered.
    ZuvHIObject::registerSubclass<BrushThumb>(BrushThumb::ClassId);
    RegisterFilenameView();
}

SetBrush::SetBrush()
    : ImagePanel(L"Brush", PanelKind::Tool), axisPicker([this](const std::optional<Zuv::Vector<3>>& axis) {
          // A pick that ends without an axis changes no setting, so the controls have to be
          // updated here.
          if (axis)
              SetBrushConstraintAxis(settings, *axis);
          else
              updateControls();
      }) {}

SetBrush::~SetBrush() {
    // Includes the advanced window, which createWindows also returns: whoever got it must not use
    // it after the panel is gone.
    for (const Window& window : {advanced, toolbar, effectToolbar, effectAdvanced}) window.dispose();
}

bool SetBrush::readFilesAgain() { return ReadBrushImageAgain(settings.brush); }

Window SetBrush::createWindows() {
    registerViews();
    InterfaceFile file;
    // A value other than zero is an error. The caller then gets an empty window, and no controls
    // are bound.
    if (InterfaceFile::open("brushsettings", file)) return {};
    file.createWindow("BrushAdvanced", advanced);
    file.createWindow("BrushToolbar", toolbar);
    file.createWindow("BrushEffect", effectToolbar);
    file.createWindow("EffectAdvanced", effectAdvanced);
    // The brush has its size and shape in the toolbar and the rest in the advanced window. For
    // effects the toolbar has the size alone, and shape and the rest share one window.
    for (const Window& window : {toolbar, effectToolbar}) controls.bind(window, sizeRows());
    for (const Window& window : {toolbar, effectAdvanced}) controls.bind(window, shapeRows());
    for (const Window& window : {advanced, effectAdvanced}) controls.bind(window, advancedRows());

    // Panes 100 and 200 exclude each other, as one test is the opposite of the other. Pane 500 is
    // decided separately and can be seen along with one of them.
    constexpr struct {
        int id;
        bool (*isShown)(int kind);
    } panes[] = {{100, isImage}, {200, isDrawn}, {500, isBristle}};
    for (const Window& window : {advanced, toolbar, effectAdvanced})
        for (const auto& [id, isShown] : panes) {
            // A window may lack some of the panes; those are skipped, so that showSettings only
            // deals with groups that exist.
            if (!window.findControl({Platform::program().signature, id})) continue;
            groups.push_back({{}, isShown});
            groups.back().views.extract(window, id);
        }
    return advanced;
}

std::optional<StrokeDynamics> SetBrush::dynamics() {
    const int type = settings.brush.type;
    // The result points to the panel's own brush, so it follows later changes and mustn't be kept
    // longer than the panel. An image that follows the stroke can't spread, and only the flat
    // round and rectangular brushes and bristles can shrink.
    return StrokeDynamics{
        .marks = &settings.brush,
        .canSpread = !(type == ImageBrush && settings.brush.follows),
        .canShrink = type == RoundBrush || type == RectangularBrush || type == BristleBrush};
}

Status SetBrush::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::CommandProcess)) {
        const Code command = event.valueOr(Params::Command, {}).id;
        if (command == "BrFi"_code) {
            chooseImage("BrRa"_code);
            return NoError;
        }
        if (command == "BrUr"_code) {
            fetchImage(settings.brush.filename);
            return NoError;
        }
        // Each command is settled in this block, so none gets to the base class below. One that
        // isn't known here is reported as not handled, which lets other handlers have it.
        return beginPick(command) ? NoError : EventNotHandled;
    }
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        // Sizes that go by the document are others now.
        const BrushSettings& brush = settings.brush;
        // A size of 10 percent is another number in another document, so the brush has to be
        // applied again. With a fixed size or a brush on a surface only the controls need to
        // follow. Either way the event then goes on to the base class.
        if (!IsSurfaceBrush(brush.type) && brush.sizeDocPercent != 0)
            settings.apply();
        else
            updateControls();
    }
    return ImagePanel::handleEvent(call, event);
}

// ---- Its image

void SetBrush::turnToImages() {
    // Keeps a brush on a surface there and a flat one flat, as the shape buttons do.
    SetBrushType(settings, IsSurfaceBrush(settings.brush.type) ? ImageBrush3d : ImageBrush);
}

void SetBrush::takeImage(RasterImport& loaded) {
    const auto image = loaded.makeTexture(TextureKind::SingleMask);
    // When no mask can be made of the file, the brush keeps the image it had.
    if (!image) return;
    SetBrushImage(settings.brush, loaded.path(), image);
    // The call above only gets the brush, not the settings around it, so the change has to be
    // applied separately.
    settings.apply();
}

// ---- The direction of constrained strokes

bool SetBrush::canPick(Code command) const {
    // An axis can only be picked while strokes are constrained to one; other constraints have no
    // use for it.
    return command == "BrCo"_code && settings.brush.constraintType == Constraint::Axis;
}

bool SetBrush::beginPick(Code command) {
    if (command != "BrCo"_code) return false;
    // A pick under way can be ended even if the constraint has changed meanwhile, since isPicking
    // is asked first. When neither holds, nothing starts, but the command still counts as handled.
    if (axisPicker.isPicking() || canPick(command)) axisPicker.toggle();
    updateControls();
    return true;
}
