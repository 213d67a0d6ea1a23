/*
 * Keeps the settings by which paint fades with its place, installs them as the current fog tool,
 * and runs the panel that edits them. The panel's controls come from one static table of rows, and
 * the type of the fade decides which of them show. SetFog::apply() picks the type by the toolbox's
 * family, hands on to CSetFog::apply(), which builds a new Fog, and then refreshes the controls.
 * The Fog calls back into followBrush(), so the settings can also change without the panel.
 * Loading goes the other way and sets the toolbox's family from the stored type.
 */
#include "tessavel/tools/fade/setfade.h"

#include <cmath>

#include "platform/colourdialog.h"
#include "platform/interfacefile.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/light/setlight.h"
#include "tessavel/tools/recordrows.h"
#include "tessavel/tools/scenerows.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/fog/fog.h"
#include "tvlmain/styles/settingsstore.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

using namespace Platform;

using Fade = FogSettings;

// ---- The settings

CSetFog::CSetFog() : CToolStyle(L"Fog") {}
// What is set outlives the object through the settings store, from where load() of the next one
// fetches it.
CSetFog::~CSetFog() { save(); }

void CSetFog::apply() {
    // While the fog panel is not active no tool is installed, so callers such as chooseColour()
    // need not ask first.
    if (!IsToolPanelActive(PanelIndex::Fog)) return;
    SetCurrentFogTool(Zuv::MakeHandle<Fog>(
        fog, [this](const Zuv::Point<3>& point, PixelPoint pixel) { followBrush(point, pixel); }));
}

void CSetFog::reset(bool all) {
    const Fade before = fog;
    // All goes back to the defaults first. Unless all is set, the two remembered types then
    // return, and selectFamily() comes last because it takes the type in use from what the family
    // remembers.
    fog = {};
    if (all) return;
    fog.linearMode = before.linearMode;
    fog.twoD = before.twoD;
    fog.selectFamily(before.isCentred());
}

void CSetFog::load() {
    LoadFogSettings(GlobalSettingsStore(), fog, FrontDocument());
    SetLight* panel = LightPanel();
    // The light is asked for only if there is a light panel to take it. When one is found, the
    // tool changes to Light unless that is in use already; otherwise only the fog settings have
    // been loaded.
    if (!panel || !LoadLightOfFog(GlobalSettingsStore(), panel->settings.light)) return;
    ForgetLastLight();
    if (Toolbox().toolMode != ToolMode::Light) SetToolState(ToolMode::Light);
}
void CSetFog::save() const { SaveFogSettings(GlobalSettingsStore(), fog); }

// Each type has its ends in fields of its own, so only the pair in use is exchanged: with full at
// 0 and none at 500, FogDepth ends with full at 500 and none at 0. The other pairs keep their
// values.
void CSetFog::swapEnds() {
    switch (fog.fogType) {
        case Fade::FogPoints:
            return std::swap(fog.fullPoint, fog.nonePoint);
        case Fade::FogElevation:
            return std::swap(fog.fullElev, fog.noneElev);
        case Fade::FogImageGradient:
            return std::swap(fog.full2D, fog.none2D);
        default:
            return std::swap(fog.full, fog.none);
    }
}

void CSetFog::followBrush(const Zuv::Point<3>& point, PixelPoint pixel) {
    if (!fog.dynamicCentre) return;
    if (fog.fogType == Fade::FogCentre) fog.centre = point;
    if (fog.fogType == Fade::FogImageCentre) fog.centre2D = pixel;
    VumoView* view = TheApp().frontDocumentView();
    // A line is moved as a whole, by the way from its middle to the brush. With ends at x 100 and
    // 200 the middle is 150, so a brush at 180 takes them to 130 and 230. The pixel middle needs
    // the document, so a line stays put when no view is in front, whereas a centre still follows.
    if (view && (fog.fogType == Fade::FogLine || fog.fogType == Fade::FogImageLine)) {
        const FogPlace middle{.pixel = MiddleOfFogLine(fog, view->document()),
                              .surface = Zuv::Point<3>::midPoint(fog.fullPoint, fog.nonePoint)},
            brush{.pixel = pixel, .surface = point};
        PlaceFog(fog, FogPart::Line, view->document(), middle, &brush);
    }
    // Only the controls are refreshed. Calling apply() here would install another tool while the
    // present one is still in its callback.
    if (SetFog* panel = FogPanel()) panel->updateControls();
}

// ---- The panel

namespace {

using Row = ControlRow<SetFog>;
using Rows = RecordRows<SetFog>;

// The types are template arguments, so each condition is a plain function without captures, which
// rows, sections and isNot can take.
template <int... types>
bool isOneOf(SetFog& panel) {
    return ((panel.settings.fog.fogType == types) || ...);
}
constexpr auto isPoints = isOneOf<Fade::FogPoints>;
constexpr auto isElevation = isOneOf<Fade::FogElevation>;
constexpr auto isGradient = isOneOf<Fade::FogImageGradient>;
constexpr auto isAroundPlace = isOneOf<Fade::FogCentre, Fade::FogLine>;
constexpr auto isLine = isOneOf<Fade::FogLine, Fade::FogImageLine>;
bool isOnScreen(SetFog& panel) { return panel.settings.fog.isOnScreen(); }
// FogElevation belongs here although its numbers are in other fields; number() picks the field by
// the type.
constexpr auto goesByNumber = isOneOf<Fade::FogDepth, Fade::FogHeight, Fade::FogElevation>;
bool isCentred(SetFog& panel) { return panel.settings.fog.isCentred(); }
bool isLinear(SetFog& panel) { return !isCentred(panel); }
bool isIdle(SetFog& panel) { return !panel.isPicking(); }
template <bool (*condition)(SetFog&)>
bool isNot(SetFog& panel) {
    return !condition(panel);
}

// Below the controls that all types have.
constexpr PaneSection<SetFog> sectionRows[] = {
    {300, 54, isLinear},
    {330, 27, isOneOf<Fade::FogPoints, Fade::FogElevation>},
    {110, 27, isOneOf<Fade::FogCentre, Fade::FogImageCentre>},
    {150, 54, isLine},
    {120, 27, isCentred},
    {100, 24, isCentred},
    {160, 24, isOneOf<Fade::FogCentre, Fade::FogLine, Fade::FogImageLine>},
    {140, 27, isAroundPlace},
};

// Edits the type that one family remembers, linearMode or twoD, and not fogType, which follows
// from it in selectFamily(). Only the list of the family in use shows.
template <bool centred, int Fade::*Chosen>
Row typeList(int id) {
    // Being static, this can be used in the lambdas below without a capture. There is one for each
    // family.
    static const auto types = Fade::typesOf(centred);
    return Row::list(
               id,
               [](SetFog& p) {
                   // Items count from 1 and the array from 0, so the first type is item 1 and the
                   // setter takes 1 off again. A type that is not in the list gives the number
                   // after the last item.
                   return int(std::ranges::find(types, p.settings.fog.*Chosen) - types.begin()) + 1;
               },
               [](SetFog& p, int item) { change<Chosen>(p, types[std::size_t(item - 1)]); })
        .shownWhen([](SetFog& p) { return isCentred(p) == centred; });
}

struct Number {
    double value;
    int unit;
};
// One field on the panel can stand for two in the settings: with Direction given, FogElevation
// reads and writes that one, without a length unit, and the other types use Length in the display
// unit.
template <float Fade::*Length, float Fade::*Direction = nullptr>
Row number(int id) {
    constexpr int plain = 2;
    return Row::make<DistanceControl, Number>(
        id, [] { return std::make_unique<DistanceControl>(); },
        [](DistanceControl& field, const Number& number) {
            field.setUnit(number.unit);
            field.setValue(number.value);
        },
        [](DistanceControl& field) {
            // The unit is left at 0 because the setter below looks at the value alone.
            return Number{field.getValue(), 0};
        },
        [](SetFog& p) {
            if constexpr (Direction != nullptr)
                if (isElevation(p)) return Number{valueOf<Direction>(p), plain};
            return Number{valueOf<Length>(p), FrontDisplayUnit()};
        },
        [](SetFog& p, const Number& number) {
            if constexpr (Direction != nullptr)
                if (isElevation(p))
                    return change<Direction>(
                        p, std::clamp(number.value, -Fade::MostElevation, Fade::MostElevation));
            // The ends of a fade may lie on either side of zero, but a range or an offset may not:
            // -5 typed for range becomes 0.
            constexpr double least = Direction != nullptr ? -Fade::Farthest : 0;
            change<Length>(p, std::clamp(number.value, least, Fade::Farthest));
        });
}

template <Zuv::Point<3> Fade::*Member>
Row point(int id) {
    return PointRow<SetFog>(id, valueOf<Member>, change<Member>);
}

template <PixelPoint Fade::*Member>
Row pixel(int id) {
    return Row::make<IPoint2Control, PixelPoint>(
        id, [] { return std::make_unique<IPoint2Control>(); }, &IPoint2Control::setValue,
        &IPoint2Control::getValue, valueOf<Member>, change<Member>);
}

// The setter is empty since the user cannot edit a label. It is hidden for FogElevation, whose
// numbers are not lengths.
Row unitLabel(int id) {
    return Row::text(
               id,
               [](SetFog& p) {
                   constexpr std::uint32_t pixels = 10136;
                   return isOnScreen(p) ? Zuv::MessageText(pixels) : FrontLengthSymbol();
               },
               [](SetFog&, const std::wstring&) {})
        .shownWhen(isNot<isElevation>);
}

template <FogPart part>
Row pickButton(int id) {
    // The button's state comes from the picker, and the new value is ignored, so it also springs
    // back when a pick ends by itself.
    return Row::check(
               id, [](SetFog& p) { return p.isPicking(part); }, [](SetFog& p, bool) { p.togglePick(part); })
        .enabledWhen([](SetFog&) { return FrontDocument() != nullptr; });
}

// FogElevation has an axis apart from that of the other types, so this and setAxis() must choose
// alike.
Zuv::Vector<3> shownAxis(SetFog& panel) {
    return isElevation(panel) ? panel.settings.fog.elevAxis : panel.settings.fog.axis;
}
void setAxis(SetFog& panel, const Zuv::Vector<3>& axis) {
    const Zuv::Vector<3> direction = axis.unit();
    // Only the direction counts: (0, 0, 5) is kept as (0, 0, 1). Written as a negation, the test
    // also turns away a length that is not a number, and the old axis stays.
    if (!(direction.length() > 0)) return;
    (isElevation(panel) ? panel.settings.fog.elevAxis : panel.settings.fog.axis) = direction;
    panel.apply();
}

}  // namespace

std::span<const Row> SetFog::controlRows() {
    // Static, because the span that is returned points into it. The same field may have several
    // rows, such as fullPoint under 311 for points and under 151 for lines.
    static const Row rows[] = {
        typeList<false, &Fade::linearMode>(301),
        typeList<true, &Fade::twoD>(201),
        Row::plain(308).shownWhen(isLinear).enabledWhen(isIdle),

        Row::radio(
            403, [](SetFog& p) { return p.settings.fog.transparent ? 1 : 2; },
            [](SetFog& p, int item) { change<&Fade::transparent>(p, item == 1); }),
        Row::colour(404, valueOf<&Fade::colour>, &SetFog::chooseColour),
        Rows::percentSlider<&Fade::amount>(401),
        Row::text(
            402,
            [](SetFog& p) { return std::to_wstring(Zuv::RoundToPixel(p.settings.fog.amount * 100)) + L'%'; },
            [](SetFog&, const std::wstring&) {}),

        number<&Fade::none, &Fade::noneElev>(305).shownWhen(goesByNumber),
        pixel<&Fade::none2D>(310).shownWhen(isGradient),
        point<&Fade::nonePoint>(312).shownWhen(isPoints),
        unitLabel(306),
        pickButton<FogPart::None>(307),
        number<&Fade::full, &Fade::fullElev>(302).shownWhen(goesByNumber),
        pixel<&Fade::full2D>(309).shownWhen(isGradient),
        point<&Fade::fullPoint>(311).shownWhen(isPoints),
        unitLabel(303),
        pickButton<FogPart::Full>(304),

        Rows::check<&Fade::fixed>(331).shownWhen(isPoints),
        Row::plain(334).shownWhen(isElevation),
        Row::vector(332, true, shownAxis, setAxis).enabledWhen([](SetFog& p) {
            // While something is being picked the axis cannot be typed, but the button for picking
            // it stays enabled so that it can end its own pick.
            return isIdle(p) && p.hasAxis();
        }),
        Row::check(333, &SetFog::isPickingAxis, [](SetFog& p, bool) { p.toggleAxisPick(); })
            .enabledWhen([](SetFog& p) { return FrontDocument() && p.hasAxis(); }),

        point<&Fade::centre>(111).shownWhen(isNot<isOnScreen>),
        pixel<&Fade::centre2D>(114).shownWhen(isOnScreen),
        unitLabel(112),
        pickButton<FogPart::Centre>(113),

        point<&Fade::fullPoint>(151).shownWhen(isNot<isOnScreen>),
        pixel<&Fade::full2D>(157).shownWhen(isOnScreen),
        unitLabel(152),
        pickButton<FogPart::Full>(153),
        point<&Fade::nonePoint>(154).shownWhen(isNot<isOnScreen>),
        pixel<&Fade::none2D>(158).shownWhen(isOnScreen),
        unitLabel(155),
        pickButton<FogPart::None>(156),

        number<&Fade::range>(121).shownWhen(isNot<isOnScreen>),
        // A field for whole numbers goes no farther.
        Rows::whole<&Fade::range2D>(125, {0, 1e9, 0, 1000}).shownWhen(isOnScreen),
        unitLabel(122),
        pickButton<FogPart::Range>(123),

        Row::check(
            202, [](SetFog& p) { return !p.settings.fog.dense; },
            [](SetFog& p, bool clear) { change<&Fade::dense>(p, !clear); }),
        Rows::check<&Fade::dynamicCentre>(124),
        Row::check(102, &SetFog::showsHandles, [](SetFog& p, bool) { p.toggleHandles(); })
            .shownWhen(isCentred)
            .enabledWhen([](SetFog& p) { return FrontDocument() && !p.settings.fog.dynamicCentre; }),
        Rows::check<&Fade::atmospheric>(203).shownWhen(isAroundPlace),
        Rows::check<&Fade::infiniteLine>(101).shownWhen(isLine),
        number<&Fade::centrePickOffset>(141),
        unitLabel(142),
    };
    return rows;
}

SetFog::SetFog()
    : CToolUI(L"Fog", PanelKind::Fog),
      axisPicker([this](const std::optional<Zuv::Vector<3>>& axis) { takeAxis(axis); },
                 AxisPicker::Drag::FromPress, 721) {}
// This runs before the members are destroyed, so the bound controls and sections still exist while
// their window goes.
SetFog::~SetFog() { window.dispose(); }

// FogPoints has an axis only while fixed is on; without it the axis controls are disabled.
bool SetFog::hasAxis() const {
    const Fade& fog = settings.fog;
    return fog.fogType == Fade::FogElevation || (fog.fogType == Fade::FogPoints && fog.fixed);
}

void SetFog::apply() {
    // The toolbox has a switch for each family, and each remembers its type.
    settings.fog.selectFamily(Toolbox().fogGroup);
    // The family must be settled by now, since the tool is built from these settings.
    settings.apply();
    updateControls();
}

void SetFog::chooseColour() {
    EndPointPick(0);
    const RgbPixel now = settings.fog.colour;
    showColourDialog(paneWindow(), {now.red, now.green, now.blue}, [this](ChosenColour chosen) {
        settings.fog.colour = {chosen.red, chosen.green, chosen.blue};
        // Choosing a colour also ends fading to transparent, or the choice would have no effect
        // until the radio button was changed. This happens only once the dialog reports a colour.
        settings.fog.transparent = false;
        apply();
    });
}

void SetFog::load() {
    settings.load();
    // apply() takes the family from the toolbox, so without this the next one could replace the
    // type just loaded. The family is 1 for centred types and 0 for linear ones.
    Toolbox().fogGroup = settings.fog.isCentred();
}

void SetFog::showSettings() {
    // Settings may change before the panel has windows; there is nothing to lay out until
    // createWindows() has attached the sections.
    if (!sections.areAttached()) return;
    controls.refresh();
    setPaneHeight(sections.arrange(*this, 110) + 4);
}

Window SetFog::createWindows() {
    InterfaceFile file;
    // Either call reports failure with a status other than zero, and the window is created only if
    // the file could be opened. On failure the caller gets an empty window and nothing is bound.
    if (InterfaceFile::open("fadesettings", file) || file.createWindow("FadeSettings", window)) return {};
    controls.bind(window, controlRows());
    sections.attach(window, sectionRows);
    updateControls();
    return window;
}

Status SetFog::handleEvent(HandlerCall&, const Event& event) {
    // Which controls are enabled, and the unit they show, depends on the document in front.
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        updateControls();
        return NoError;
    }
    // An event without a command falls back to an empty one, and so is passed on as not handled.
    if (event.valueOr(Params::Command, {}).id != "Swap"_code) return EventNotHandled;
    settings.swapEnds();
    apply();
    return NoError;
}
