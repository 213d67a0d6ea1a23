/*
 * Turns the light's settings into the applicator that strokes use, and ties them to the controls
 * of a toolbar and an advanced pane. A change by the user goes through changed(), which forgets
 * the last light and makes a new applicator. In the other direction, the applicator reports where
 * a stroke put the light, and follow() takes that into the same record. The control tables decide
 * from this record what is shown and what can be typed, so the controls must be updated after it
 * changes.
 */
#include "tessavel/tools/light/setlight.h"

#include "platform/interfacefile.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/recordrows.h"
#include "tessavel/tools/scenerows.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/light/lightapplicator.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/rounding.h"

using namespace Platform;

using Light = LightParameters;

// ---- The settings

void CSetLight::apply() const {
    // With another tool in use its applicator is left alone. The function that is handed over
    // looks the panel up at each call and holds no pointer to it, so it does nothing once there is
    // no panel.
    if (Toolbox().toolMode != ToolMode::Light) return;
    SetCurrentApplicator(LightApplicator::create(light, [](const Light& placed) {
        if (SetLight* panel = LightPanel()) panel->settings.follow(placed);
    }));
}

// The kind is saved before the record is overwritten. The new settings don't reach the applicator
// until apply() is called.
void CSetLight::reset(bool all) {
    const int kind = light.dirMode;
    light = {};
    if (!all) light.dirMode = kind;
    ForgetLastLight();
}

void CSetLight::load() {
    LoadLightParameters(GlobalSettingsStore(), light);
    ForgetLastLight();
}

void CSetLight::save() const { SaveLightParameters(GlobalSettingsStore(), light); }

void CSetLight::changed() const {
    ForgetLastLight();
    apply();
}

// Takes only what a stroke or the handles can move. Brightness, kind and the flags stay the
// user's. It must not go through changed(), which would forget the very light that was just
// placed.
void CSetLight::follow(const Light& placed) {
    light.dirCentre = placed.dirCentre;
    light.fullPoint = placed.fullPoint;
    light.nonePoint = placed.nonePoint;
    light.dirRange = placed.dirRange;
    light.normal = placed.normal;
    light.coneAngle = placed.coneAngle;
}

// ---- The panel

namespace {

using Row = ControlRow<SetLight>;
using Rows = RecordRows<SetLight>;

// What is typed is kept within 0 and the farthest distance, so -5 becomes 0.
template <auto Member>
Row length(int id) {
    return LengthRow<SetLight>(id, valueOf<Member>, [](SetLight& p, double millimetres) {
        change<Member>(p, std::clamp(millimetres, 0.0, Light::Farthest));
    });
}
template <auto Member>
Row point(int id) {
    return PointRow<SetLight>(id, valueOf<Member>, change<Member>);
}

// Makes a plain function of the panel from a question to the light, as the tables of rows and
// sections need one.
template <bool (Light::*condition)() const>
bool when(SetLight& panel) {
    return (panel.settings.light.*condition)();
}
constexpr auto hasPlace = when<&Light::hasPlace>;
template <int kind>
bool isKind(SetLight& panel) {
    return panel.settings.light.dirMode == kind;
}

// What strokes set can't be typed.
template <bool Light::*Member, bool wanted>
bool isFixed(SetLight& panel) {
    return panel.settings.light.*Member == wanted;
}
// This flag has the opposite sense of the next two: the place is the user's when dynamicPosition
// is false, the range and direction when their flags are true.
constexpr auto hasFixedPlace = isFixed<&Light::dynamicPosition, false>;
constexpr auto hasFixedRange = isFixed<&Light::fixedRange, true>;
constexpr auto hasFixedDirection = isFixed<&Light::fixedDirection, true>;
// Nothing can be typed while a pick or the handles are at work, since they write the same values.
template <bool (*condition)(SetLight&)>
bool isIdleAnd(SetLight& panel) {
    return panel.isIdle() && condition(panel);
}

// Doesn't ask for an idle panel as the number fields do: the button of the running pick must stay
// usable, because pressing it again ends the pick.
template <LightPart part>
Row pickButton(int id, bool (*condition)(SetLight&)) {
    return Row::check(
               id, [](SetLight& p) { return p.isPicking(part); },
               [](SetLight& p, bool) { p.togglePick(part); })
        .enabledWhen([condition](SetLight& p) { return FrontDocument() && condition(p); });
}

// The first number is the control that holds the section, and the condition says whether it shows.
// Going from a directional light to a point brings in 100 and takes away 500.
constexpr PaneSection<SetLight> sectionRows[] = {
    {10, 26, hasPlace},  {100, 27, when<&Light::hasCentre>},    {200, 80, isKind<Light::Line>},
    {300, 27, hasPlace}, {500, 27, when<&Light::hasDirection>}, {400, 27, isKind<Light::Cone>},
};

}  // namespace

// The rows are static because the span that is returned only refers to them. The button for the
// handles stays enabled while they are in use, even if the light can't be moved any more, so that
// it can be switched off.
std::span<const Row> SetLight::toolbarRows() {
    constexpr int brightest = 10000;
    static const Row rows[] = {
        Rows::list<&Light::dirMode>(4),
        Rows::whole<&Light::intensity>(5, {1, brightest, 1, 100}),
        Row::check(11, &SetLight::isTweaking, [](SetLight& p, bool) { p.toggleTweak(); })
            .shownWhen(hasPlace)
            .enabledWhen([](SetLight& p) { return p.isTweaking() || p.canTweak(); }),
        Row::plain(300).shownWhen(hasPlace),
        Rows::whole<&Light::rangeIntensity>(301, {0, 100}),
        Row::plain(600).shownWhen(hasPlace),
        length<&Light::centrePickOffset>(601),
        UnitRow<SetLight>(602),
    };
    return rows;
}

// Each part has a flag for who sets it, fields to type in and a button to pick it. Fields and
// button follow the same flag, but only the fields also wait for an idle panel.
std::span<const Row> SetLight::advancedRows() {
    static const Row rows[] = {
        Rows::check<&Light::dynamicPosition>(1),
        point<&Light::dirCentre>(101).enabledWhen(isIdleAnd<hasFixedPlace>),
        UnitRow<SetLight>(102),
        pickButton<LightPart::Centre>(103, hasFixedPlace),
        point<&Light::fullPoint>(201).enabledWhen(isIdleAnd<hasFixedPlace>),
        UnitRow<SetLight>(202),
        pickButton<LightPart::FullPoint>(203, hasFixedPlace),
        point<&Light::nonePoint>(204).enabledWhen(isIdleAnd<hasFixedPlace>),
        UnitRow<SetLight>(205),
        pickButton<LightPart::NonePoint>(206, hasFixedPlace),
        Rows::check<&Light::infiniteLine>(2),
        Rows::check<&Light::fixedRange>(301),
        length<&Light::dirRange>(302).enabledWhen(isIdleAnd<hasFixedRange>),
        UnitRow<SetLight>(303),
        pickButton<LightPart::Range>(304, hasFixedRange),
        Rows::degrees<&Light::coneAngle>(401, {1, 180}),  // one of 0° lights nothing
        Rows::check<&Light::fixedDirection>(501),
        Row::vector(502, true, valueOf<&Light::normal>,
                    [](SetLight& p, const Zuv::Vector<3>& direction) {
                        // The present direction is the fallback for numbers that give none, such
                        // as 0, 0, 0.
                        change<&Light::normal>(p, DirectionOr(direction, p.settings.light.normal));
                    })
            .enabledWhen(isIdleAnd<hasFixedDirection>),
        pickButton<LightPart::Direction>(503, hasFixedDirection),
    };
    return rows;
}

SetLight::~SetLight() {
    toolbar.dispose();
    advanced.dispose();
}

void SetLight::apply() {
    settings.apply();
    updateControls();
}

// Can be called before the windows are made, and then does nothing. The pane gets its height from
// the sections that show for this kind of light.
void SetLight::showSettings() {
    if (!sections.areAttached()) return;
    controls.refresh();
    setPaneHeight(sections.arrange(*this, 6) + 4);
}

// A status other than zero ends it with an empty window. Rows and sections must be tied to the
// windows before the controls are updated for the first time. Only the advanced pane is returned,
// as the toolbar has its own getter.
Window SetLight::createWindows() {
    InterfaceFile file;
    if (InterfaceFile::open("lightsettings", file)) return {};
    if (file.createWindow("LightToolbar", toolbar) || file.createWindow("LightAdvanced", advanced)) return {};
    controls.bind(toolbar, toolbarRows());
    controls.bind(advanced, advancedRows());
    sections.attach(advanced, sectionRows);
    updateControls();
    return advanced;
}

// Which view is in front decides whether parts can be picked and whether the last light can be
// moved.
Status SetLight::handleEvent(HandlerCall&, const Event& event) {
    if (!event.is(KindOf(ProgramEvent::ViewChanged))) return EventNotHandled;
    updateControls();
    return NoError;
}
