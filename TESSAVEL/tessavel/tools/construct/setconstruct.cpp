/*
 * Keeps the settings of the construct effect, ties them to the controls of its panel and lets the
 * user take a plane or a material from the picture. A change in a control or a finished pick
 * writes to the settings record, which apply() then hands to the engine as the current effect
 * tool. Lengths are held in millimetres, and the plane's are converted on their way to and from
 * its control. The row tables decide what is shown and enabled, largely by whether a pick is
 * running, so the controls must be refreshed whenever a pick starts or ends.
 */
#include "tessavel/tools/construct/setconstruct.h"

#include <cwchar>

#include "platform/interfacefile.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/tools/construct/constructpick.h"
#include "tessavel/tools/recordrows.h"
#include "tvlmain/construct/construct.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/styles/settingsstore.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

using namespace Platform;

// ---- The settings

namespace {

using Settings = ConstructSettings;

// The limit in both directions for the offset and for the distance of a plane that is typed or
// loaded.
constexpr double Farthest = 1e9;  // millimetres

// Settings stored one to one under these names. Mode, include, channel and plane are missing here
// because load() and save() treat them separately.
constexpr Setting<Settings> table[] = {
    {L"Fixed", &Settings::fixed},
    {L"Offset", &Settings::offset, -Farthest, Farthest},
    {L"MaterialAtMouse", &Settings::materialAtMouse},
    {L"NewMaterial", &Settings::newMaterial},
    {L"MaterialName", &Settings::materialName},
    {L"MaterialBaseName", &Settings::materialBaseName},
};

// The position of a name is the number that the setting holds, so the order must follow the enum.
// The names themselves stand in stored styles, and a renamed one would no longer be found.
constexpr const wchar_t* modeNames[] = {L"Near", L"Far", L"All"};
constexpr const wchar_t* channelNames[] = {L"Both", L"Depth", L"Material"};
static_assert(std::size(modeNames) == Settings::ModeCount &&
              std::size(channelNames) == Settings::ChannelCount);

// An unknown name leaves the value as it was.
template <std::size_t count>
void readName(const wchar_t* const (&names)[count], const std::wstring& stored, int& value) {
    if (const auto found = std::ranges::find(names, stored); found != std::end(names))
        value = int(found - std::begin(names));
}

std::wstring standardName() { return Zuv::MessageText(4106); }

// The offset is measured from the origin along the unit normal, whatever the length of the normal
// passed in.
Zuv::Plane planeOf(const Zuv::Vector<3>& normal, double offset) {
    const Zuv::Vector<3> unit = normal.unit();
    return {unit, Zuv::Point<3>() + unit * offset};
}

// Four numbers: a direction of any length, and what it gives with each point of the plane.
void readPlane(const std::wstring& text, Zuv::Plane& plane) {
    float a, b, c, d;
    if (std::swscanf(text.c_str(), L"%f/%f/%f/%f", &a, &b, &c, &d) != 4) return;
    const Zuv::Vector<3> normal{a, b, c};
    const double length = std::sqrt(dot(normal, normal));
    // Both parts are divided by the length, so the plane stays where it was: 0/0/2/10 has length 2
    // and becomes the normal 0/0/1 with offset 5. A zero direction such as 0/0/0/3, or a number
    // that isn't finite, fails the test and leaves the old plane.
    if (length > 0 && std::isfinite(length) && std::abs(d / length) <= Farthest)
        plane = planeOf(normal, d / length);
}

}  // namespace

void CSetConstruct::apply() {
    mode.choose();
    SetCurrentEffectTool(Zuv::MakeHandle<Construct>(construct));
}

void CSetConstruct::reset(bool all) {
    // All other fields fall back to their defaults. The base name comes from the message table and
    // so has to be set here.
    construct = {.materialBaseName = standardName()};
    if (all) mode = EffectMode();
}

// Reads over the present values, so what the store can't supply keeps them. The version of the
// style decides how much is read: version 1 takes mode, include and plane, version 2 takes
// everything but the base name, and later ones take it all.
void CSetConstruct::load() {
    const int version = GlobalSettingsStore().settingsVersion();
    readName(modeNames, getString(L"Mode", L""), construct.mode);
    construct.include = getInt(L"Include", construct.include) != 0;
    if (version == 1) {  // knew no more than these and the plane
        // Naming just these fields puts the others back to their defaults, so nothing of an
        // earlier style stays behind.
        construct = {.mode = construct.mode,
                     .include = construct.include,
                     .plane = construct.plane,
                     .materialBaseName = construct.materialBaseName};
    } else {
        loadTable(table, construct);
        // The table has just read a base name, which doesn't count in version 2. Clearing it lets
        // the next line put in the standard one: a stored "Brick" is dropped here but kept in
        // version 4.
        if (version == 2) construct.materialBaseName.clear();
        if (construct.materialBaseName.empty()) construct.materialBaseName = standardName();
        readName(channelNames, getString(L"SetChannel", L""), construct.channel);
    }
    readPlane(getString(L"Plane", L""), construct.plane);
}

void CSetConstruct::save() const {
    // The mode is used as an index and must be one of the named ones.
    putString(L"Mode", modeNames[construct.mode]);
    putInt(L"Include", construct.include);
    const Zuv::Vector<3>& normal = construct.plane.normal();
    wchar_t plane[200];
    // The normal is written before the offset, in the order that readPlane() expects.
    std::swprintf(plane, std::size(plane), L"%f/%f/%f/%f", normal.x, normal.y, normal.z,
                  construct.plane.offset());
    putString(L"Plane", plane);
    saveTable(table, construct);
    putString(L"SetChannel", channelNames[construct.channel]);
}

// ---- The panel

namespace {

using Row = ControlRow<SetConstruct>;
using Rows = RecordRows<SetConstruct>;
using Sample = SetConstruct::Sample;

std::wstring unitText(SetConstruct&) { return FrontDocument() ? FrontLengthSymbol() : std::wstring(); }

bool isIdle(SetConstruct& panel) { return !panel.isPicking(); }
bool isFixed(SetConstruct& panel) { return panel.settings.construct.fixed; }
bool buildsEverywhere(SetConstruct& panel) { return panel.settings.construct.mode == Settings::All; }

// Shows and reads lengths in the unit in which the document's are shown.
Zuv::Plane shownPlane(SetConstruct& panel) {
    // Only the distance depends on the unit. With 10 millimetres to the unit, an offset of 50 is
    // shown as 5, and setPlane() turns 5 into 50 again.
    const Zuv::Plane& plane = panel.settings.construct.plane;
    return planeOf(plane.normal(), plane.offset() / Zuv::MillimetresPerUnit(FrontDisplayUnit()));
}
void setPlane(SetConstruct& panel, const Zuv::Plane& shown) {
    // Clamped after the conversion, because the limit is in millimetres.
    const double offset = shown.offset() * Zuv::MillimetresPerUnit(FrontDisplayUnit());
    change<&Settings::plane>(panel, planeOf(shown.normal(), std::clamp(offset, -Farthest, Farthest)));
}
void showOffset(DistanceControl& field, double millimetres) {
    // The field gets its unit first and then plain millimetres; unlike for the plane, nothing is
    // converted here.
    field.setUnit(FrontDisplayUnit());
    field.setValue(millimetres);
}
void setOffset(SetConstruct& panel, double millimetres) {
    change<&Settings::offset>(panel, float(std::clamp(millimetres, -Farthest, Farthest)));
}

// The radio items are 1 for the material at the mouse, 2 for a new one and 3 for a named one. The
// first wins whatever newMaterial says.
int materialChoice(SetConstruct& panel) {
    const Settings& s = panel.settings.construct;
    return s.materialAtMouse ? 1 : s.newMaterial ? 2 : 3;
}
void chooseMaterial(SetConstruct& panel, int item) {
    panel.settings.construct.materialAtMouse = item == 1;
    // Item 1 leaves newMaterial alone, so the earlier choice between new and named is still in the
    // record.
    if (item != 1) panel.settings.construct.newMaterial = item == 2;
    panel.apply();
}
// Who names a material wants to build with it.
void setMaterialName(SetConstruct& panel, const std::wstring& name) {
    // Stored before the choice is made, so that the one apply() in chooseMaterial() covers both.
    panel.settings.construct.materialName = name;
    chooseMaterial(panel, 3);
}
void setBaseName(SetConstruct& panel, const std::wstring& name) {
    panel.settings.construct.materialBaseName = name;
    chooseMaterial(panel, 2);
}

// A button that starts a pick, shows as checked while it runs and stops it at the next click.
template <Sample what>
Row pickButton(int id, bool (*isUseful)(SetConstruct&)) {
    return Row::check(
               id, [](SetConstruct& p) { return p.isPicking(what); },
               [](SetConstruct& p, bool) { p.togglePick(what); })
        .enabledWhen([isUseful](SetConstruct& p) {
            // Other picks disable the button, but its own must not, or the user couldn't click it
            // again to stop.
            return FrontDocument() && isUseful(p) && (isIdle(p) || p.isPicking(what));
        });
}

}  // namespace

std::span<const Row> SetConstruct::toolbarRows() {
    // Static, because the span returned points into it.
    static const Row rows[] = {
        Rows::list<&Settings::channel>(4).enabledWhen(isIdle),
        Rows::list<&Settings::mode>(5).enabledWhen(isIdle),
    };
    return rows;
}

std::span<const Row> SetConstruct::advancedRows() {
    // Stands in where a pick button has no condition of its own.
    const auto always = [](SetConstruct&) { return true; };
    // For rows that only show a text: the unit can't be edited.
    const auto ignored = [](SetConstruct&, const std::wstring&) {};
    static const Row rows[] = {
        Rows::check<&Settings::fixed>(104).enabledWhen(isIdle),
        Row::make<PlaneControl, Zuv::Plane>(
            107, [] { return std::make_unique<PlaneControl>(); }, &PlaneControl::setValue,
            &PlaneControl::getValue, shownPlane, setPlane)
            .enabledWhen([](SetConstruct& p) { return isFixed(p) && isIdle(p); }),
        Row::text(108, unitText, ignored),
        pickButton<Sample::Plane>(105, isFixed),
        Row::make<DistanceControl, double>(
            109, [] { return std::make_unique<DistanceControl>(); }, showOffset, &DistanceControl::getValue,
            valueOf<&Settings::offset>, setOffset)
            .enabledWhen(isIdle),
        Row::text(101, unitText, ignored),
        Row::check(
            103, [](SetConstruct& p) { return buildsEverywhere(p) || p.settings.construct.include; },
            change<&Settings::include>)
            .enabledWhen([](SetConstruct& p) { return !buildsEverywhere(p) && isIdle(p); }),
        Row::plain(200).shownWhen(
            [](SetConstruct& p) { return p.settings.construct.channel != Settings::DepthOnly; }),
        Row::radio(201, materialChoice, chooseMaterial).enabledWhen(isIdle),
        Row::text(203, valueOf<&Settings::materialBaseName>, setBaseName).enabledWhen(isIdle),
        pickButton<Sample::BaseMaterial>(204, always),
        Row::text(206, valueOf<&Settings::materialName>, setMaterialName).enabledWhen(isIdle),
        pickButton<Sample::Material>(207, always),
    };
    return rows;
}

// Goes through the settings first, so that the controls show what is now in force.
void SetConstruct::apply() {
    settings.apply();
    updateControls();
}

void SetConstruct::showSettings() {
    controls.refresh();
    constexpr double withoutMaterial = 110, withMaterial = 216;
    // Must agree with row 200, which is hidden for the same channel; the pane shrinks by the space
    // of the material controls.
    setPaneHeight(settings.construct.channel == Settings::DepthOnly ? withoutMaterial : withMaterial);
}

Window SetConstruct::createWindows() {
    InterfaceFile file;
    // A true result means that the file couldn't be opened, and the panel then has no window.
    if (InterfaceFile::open("constructsettings", file)) return {};
    file.createWindow("ConstructToolbar", toolbar);
    file.createWindow("ConstructAdvanced", advanced);
    controls.bind(toolbar, toolbarRows());
    controls.bind(advanced, advancedRows());
    updateControls();
    return advanced;
}

Status SetConstruct::handleEvent(HandlerCall&, const Event& event) {
    // Another view may bring another unit or no document at all, and both change what the rows
    // show and enable.
    if (!event.is(KindOf(ProgramEvent::ViewChanged))) return EventNotHandled;
    updateControls();
    return NoError;
}

// ---- Taking planes and materials from the picture

SetConstruct::SetConstruct()
    : CToolUI(L"Construct", PanelKind::Effect),
      planePicker(725, [this](const std::optional<Zuv::Plane>& plane) { takePlane(plane); }),
      materialPicker(std::make_unique<MaterialPicker>(*this, Sample::Material)),
      basePicker(std::make_unique<MaterialPicker>(*this, Sample::BaseMaterial)) {}

SetConstruct::~SetConstruct() {
    toolbar.dispose();
    advanced.dispose();
}

bool SetConstruct::isPicking(Sample what) const {
    if (what == Sample::Plane) return planePicker.isPicking();
    return (what == Sample::Material ? materialPicker : basePicker)->isPicking();
}
bool SetConstruct::isPicking() const {
    return isPicking(Sample::Plane) || isPicking(Sample::Material) || isPicking(Sample::BaseMaterial);
}

void SetConstruct::togglePick(Sample what) {
    // Read before the next line ends any pick. Afterwards it would be false, and a click meant to
    // stop a pick would start it again.
    const bool wasPicking = isPicking(what);
    EndPointPick(0);
    if (!wasPicking && FrontDocument()) {
        if (what == Sample::Plane)
            planePicker.start();
        else
            (what == Sample::Material ? materialPicker : basePicker)->start();
    }
    updateControls();
}

// Without a plane the old one stays, but the controls are still refreshed so that the button comes
// up.
void SetConstruct::takePlane(const std::optional<Zuv::Plane>& plane) {
    if (plane) {
        settings.construct.plane = *plane;
        settings.apply();
    }
    updateControls();
}

// Follows the panel: a plane can be picked only when it is fixed, a material only when the channel
// builds with one.
bool SetConstruct::canPick(Code command) const {
    if (command == "PlPk"_code) return settings.construct.fixed;
    const bool isMaterial = command == "MtPk"_code || command == "BaPk"_code;
    return isMaterial && settings.construct.channel != Settings::DepthOnly;
}

bool SetConstruct::beginPick(Code command) {
    if (!canPick(command)) return false;
    togglePick(command == "PlPk"_code   ? Sample::Plane
               : command == "MtPk"_code ? Sample::Material
                                        : Sample::BaseMaterial);
    // True means that the command was accepted. It may just as well have stopped a running pick,
    // or found no document to start one in.
    return true;
}
