#include "tessavel/tools/cutout/setcutout.h"

#include <algorithm>
#include <array>

#include "platform/files.h"
#include "platform/interfacefile.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/import/rasterimportdialog.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/modelstages.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"
#include "zuvtarve/smoothmodel.h"

using namespace Platform;

// ---- The settings

void CSetCutout::apply() {
    if (Toolbox().toolMode != ToolMode::Cutout) return;
    SetCurrentApplicator(Cutout::createFor(source, settings, false));
}

void CSetCutout::reset() {
    settings = {};
    source = {};
}

void CSetCutout::load() {
    const CutoutSettings before = settings;
    LoadCutoutSettings(GlobalSettingsStore(), settings);
    // Whoever reads a file of cutouts loads their pictures himself.
    if (IsLoadingCutoutStyle()) return;
    const bool isSame =
        source && settings.fileName == before.fileName && settings.alphaThreshold == before.alphaThreshold;
    if (isSame) return;
    const VumoView* view = TheApp().frontDocumentView();
    const bool atStart = GlobalSettingsStore().isPreferenceMode();  // a file that has gone since is no news
    source = LoadCutoutSource(settings, view ? &view->document() : nullptr, atStart);
}

void CSetCutout::save() const { SaveCutoutSettings(GlobalSettingsStore(), settings); }

void CSetCutout::setHookType(HookType type) {
    settings.hookType = int(type);
    if (source.model) return hookModel(type);
    if (type == HookType::ByHand || !source.image) return;
    // In the mirrored picture left is right.
    HookType own = type;
    const auto swap = [&](std::initializer_list<std::pair<HookType, HookType>> pairs) {
        for (const auto& [a, b] : pairs)
            if (own == a || own == b) {
                own = own == a ? b : a;
                return;
            }
    };
    using enum HookType;
    if (settings.reflectX) swap({{TopLeft, TopRight}, {BottomLeft, BottomRight}, {Left, Right}});
    if (settings.reflectY) swap({{TopLeft, BottomLeft}, {TopRight, BottomRight}, {Top, Bottom}});
    source.image->hookPoint(own, settings.hookPoint, false);
}

void CSetCutout::setMeasure(int measure) {
    if (measure == settings.measure) return;
    // The sides by which the measures go; a model's unit is a side of length 1.
    std::array<double, 4> sides{};
    if (source.model) {
        const Zuv::Vector<3> box = source.modelBox().max - source.modelBox().min;
        sides = {box.x, box.z, box.y, 1};
    } else if (source.image) {
        sides = {double(source.image->width()), double(source.image->height())};
    }
    const bool wasOwn = settings.measure == CutoutSettings::OwnSize;
    const double before = wasOwn ? (source.model ? 1 : sides[1]) : sides[settings.measure];
    if (measure != CutoutSettings::OwnSize && before > 0 && sides[measure] > 0)
        settings.size = (wasOwn ? settings.sourceInfo.value : settings.size) / before * sides[measure];
    settings.measure = measure;
}

void CSetCutout::hookModel(HookType type) {
    if (type == HookType::ByHand) return;
    using enum HookType;
    const Zuv::Extent<3> box = source.modelBox();
    const auto isOneOf = [type](std::initializer_list<HookType> types) {
        return std::ranges::find(types, type) != types.end();
    };
    const auto place = [](double least, double most, bool atLeast, bool atMost) {
        return atLeast ? least : atMost ? most : (least + most) / 2;
    };
    settings.hookPoint = {place(box.min.x, box.max.x, isOneOf({Left, TopLeft, BottomLeft}),
                                isOneOf({Right, TopRight, BottomRight})),
                          (box.min.y + box.max.y) / 2,
                          place(box.min.z, box.max.z, isOneOf({Bottom, BottomLeft, BottomRight}),
                                isOneOf({Top, TopLeft, TopRight}))};
}

void CSetCutout::installSource(const std::wstring& file, const CutoutSource& itsSource,
                               const CutoutSourceInfo& info) {
    if (file != settings.fileName) {
        settings.name.clear();
        settings.hScale = settings.vScale = settings.dScale = 1;
        if (info.kind != CutoutSourceInfo::Unknown)
            settings.measure = CutoutSettings::OwnSize;
        else if (settings.measure == CutoutSettings::OwnSize || !itsSource.model)
            setMeasure(settings.measure == CutoutSettings::Width ? CutoutSettings::Width
                                                                 : CutoutSettings::Height);
    }
    settings.fileName = file;
    settings.sourceInfo = info;
    settings.twist = {};
    source = itsSource;
    if (source.model) settings.materials = Cutout3dEffect::ItsOwn;
    HookType hook = HookType(settings.hookType);
    if (hook == HookType::ByHand || hook > HookType::Right)
        hook = settings.frontal || source.model ? HookType::Bottom : HookType::Centre;
    setHookType(hook);
}

// ---- The panel

namespace {

using Row = ControlRow<SetCutout>;
using Settings = CutoutSettings;

template <auto Member, class Value>
void change(SetCutout& panel, Value value) {
    panel.settings.settings.*Member = value;
    panel.apply();
}
template <auto Member>
auto valueOf(SetCutout& panel) {
    return panel.settings.settings.*Member;
}

int displayUnit() {
    const VumoView* view = TheApp().frontDocumentView();
    return GetDisplayUnitType(view ? &view->document() : nullptr);
}
std::wstring unitText(SetCutout&) { return Zuv::MessageText(Zuv::UnitSymbolMessage(displayUnit())); }
void showLength(DistanceControl& field, double millimetres) {
    field.setUnit(displayUnit());
    field.setValue(millimetres);
}
template <auto Member>
Row length(int id, double least, double most) {
    return Row::make<DistanceControl, double>(
        id, [] { return std::make_unique<DistanceControl>(); }, showLength, &DistanceControl::getValue,
        valueOf<Member>,
        [=](SetCutout& panel, double value) { change<Member>(panel, std::clamp(value, least, most)); });
}

constexpr double Smallest = 0.01, Longest = 1e9;  // millimetres

bool isModel(SetCutout& panel) { return bool(panel.settings.source.model); }
bool knowsOwnSize(SetCutout& panel) {
    return panel.settings.settings.sourceInfo.kind != CutoutSourceInfo::Unknown;
}

Row measures(int id, int items, bool (*condition)(SetCutout&)) {
    return Row::list(
               id, items, [](SetCutout& p) { return p.settings.settings.measure + 1; },
               [](SetCutout& p, int item) {
                   p.settings.setMeasure(item - 1);
                   p.apply();
               })
        .shownWhen(condition);
}

template <auto Member>
Row scale(int id) {
    return Row::decimal(id, {.minimum = 0.01, .maximum = 100}, valueOf<Member>,
                        [](SetCutout& panel, double value) {
                            Settings& s = panel.settings.settings;
                            const double factor = value / (s.*Member);
                            if (s.linkScales && factor > 0)
                                for (double* linked : {&s.hScale, &s.vScale, &s.dScale})
                                    *linked = std::clamp(*linked * factor, 0.01, 100.0);
                            change<Member>(panel, value);
                        });
}

template <auto Member>
Row degrees(int id) {
    return Row::integer(
        id, {-180, 180},
        [](SetCutout& p) { return Zuv::RoundToPixel((p.settings.settings.*Member).degrees()); },
        [](SetCutout& p, int value) { change<Member>(p, Zuv::Angle::fromDegrees(value)); });
}

template <auto Member>
void reflect(SetCutout& panel, bool on) {
    panel.settings.settings.*Member = on;
    panel.settings.setHookType(HookType(panel.settings.settings.hookType));
    panel.apply();
}

// The list begins with the sides.
constexpr HookType hookItems[] = {HookType::Top,        HookType::Bottom,      HookType::Left,
                                  HookType::Right,      HookType::TopLeft,     HookType::TopRight,
                                  HookType::BottomLeft, HookType::BottomRight, HookType::Centre};

}  // namespace

std::span<const Row> SetCutout::toolbarRows() {
    static const Row rows[] = {
        Row::text(
            201,
            [](SetCutout& p) {
                const std::wstring& file = p.settings.settings.fileName;
                return file.empty() ? std::wstring() : displayName(pathFromText(file));
            },
            [](SetCutout&, const std::wstring&) {}),
        Row::list(
            302, 2, [](SetCutout& p) { return p.settings.settings.frontal ? 1 : 2; },
            [](SetCutout& p, int item) { change<&Settings::frontal>(p, item == 1); }),
        Row::check(312, valueOf<&Settings::vertical>, change<&Settings::vertical, bool>),
        measures(309, 2, [](SetCutout& p) { return !isModel(p); }),
        measures(318, 4, [](SetCutout& p) { return isModel(p) && !knowsOwnSize(p); }),
        measures(319, 5, [](SetCutout& p) { return isModel(p) && knowsOwnSize(p); }),
        length<&Settings::size>(310, Smallest, Longest).enabledWhen([](SetCutout& p) {
            return p.settings.settings.measure != Settings::OwnSize;
        }),
        Row::text(311, unitText, [](SetCutout&, const std::wstring&) {}),
        Row::check(317, valueOf<&Settings::shadows>, change<&Settings::shadows, bool>),
    };
    return rows;
}

std::span<const Row> SetCutout::advancedRows() {
    static const Row rows[] = {
        scale<&Settings::hScale>(303),
        scale<&Settings::vScale>(304),
        Row::plain(323).shownWhen(isModel),
        scale<&Settings::dScale>(306).shownWhen(isModel),
        Row::plain(324).shownWhen(isModel),
        degrees<&Settings::twist>(307).shownWhen(isModel),
        Row::check(305, valueOf<&Settings::linkScales>, change<&Settings::linkScales, bool>),
        degrees<&Settings::angle>(308),
        Row::check(313, valueOf<&Settings::reflectX>, reflect<&Settings::reflectX>),
        Row::check(314, valueOf<&Settings::reflectY>, reflect<&Settings::reflectY>),
        Row::list(
            315, 9,
            [](SetCutout& p) {
                const auto type = HookType(p.settings.settings.hookType);
                return int(std::ranges::find(hookItems, type) - std::begin(hookItems)) + 1;
            },
            [](SetCutout& p, int item) {
                p.settings.setHookType(hookItems[item - 1]);
                p.apply();
            }),
        length<&Settings::offset>(321, -Longest, Longest),
        Row::text(322, unitText, [](SetCutout&, const std::wstring&) {}),
    };
    return rows;
}

SetCutout::~SetCutout() {
    toolbar.dispose();
    advanced.dispose();
}

void SetCutout::apply() {
    settings.apply();
    updateControls();
}

Window SetCutout::createWindows() {
    InterfaceFile file;
    if (InterfaceFile::open("montagesettings", file)) return {};
    file.createWindow("CutoutToolbar", toolbar);
    file.createWindow("CutoutAdvanced", advanced);
    controls.bind(toolbar, toolbarRows());
    controls.bind(advanced, advancedRows());
    updateControls();
    return advanced;
}

Status SetCutout::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        updateControls();
        return NoError;
    }
    if (!event.is(Events::CommandProcess) || event.valueOr(Params::Command, {}).id != "MBro"_code)
        return EventNotHandled;
    chooseFile();
    return NoError;
}

void SetCutout::chooseFile() {
    const auto chosen = Zuv::MakeHandle<RasterImportDialog>("MoRa"_code, ImportPurpose::Cutout);
    if (!chosen->run()) return;
    const CutoutSource source{chosen->makeTexture(TextureKind::Single), chosen->model()};
    if (!source) return;
    settings.installSource(chosen->path(), source, chosen->info());
    apply();
}
