/*
 * Loads, saves and applies the settings of the edge effect and builds the panel that shows them.
 * One table ties stored keys to fields, limits and the sort of edges that has a use for them;
 * loading and saving go through it, and several controls take their limits from it. The type is
 * stored apart, because the conditions in the table ask for it and need it settled first.
 */
#include "tessavel/tools/edge/setedge.h"

#include <cmath>

#include "platform/interfacefile.h"
#include "tessavel/tools/recordrows.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/edges/edges.h"
#include "tvlmain/styles/settingsstore.h"
#include "zuvcore/rounding.h"

using namespace Platform;

// ---- The settings

namespace {

constexpr double Least = 1e-6, Most = 1e6;  // of the factors
constexpr int WidestLine = 25;

bool hasDepth(const EdgeSettings& edge) { return edge.type == EdgeSettings::Depth; }
bool hasColour(const EdgeSettings& edge) { return edge.type == EdgeSettings::Colour; }

constexpr Setting<EdgeSettings> table[] = {
    {L"Order", &EdgeSettings::order, 0, 1, hasDepth},
    {L"K", &EdgeSettings::k, Least, Most, hasDepth},
    {L"Kg", &EdgeSettings::kg, Least, Most, hasDepth},
    {L"Kl", &EdgeSettings::kl, Least, Most, hasDepth},
    Setting<EdgeSettings>{L"RGBstep", &EdgeSettings::colourStep, 1, 256, hasColour}.ifMissing(25),
    Setting<EdgeSettings>{L"UseRestore", &EdgeSettings::useRestore, hasColour}.ifMissing(0),
    Setting<EdgeSettings>{L"Contours", &EdgeSettings::contours, hasColour}.ifMissing(0),
};

constexpr int LatestVersion = 4;

}  // namespace

void CSetEdge::apply() {
    mode.choose();
    SetCurrentEffectTool(MakeEdgeEffect(edge));
}

void CSetEdge::reset(bool all) {
    // Kept aside, as the next line puts the whole record back to its defaults. With all, the
    // remembered tool becomes the brush, but the toolbox follows no sooner than the next apply.
    const int type = edge.type;
    edge = {};
    if (all)
        mode = EffectMode();
    else
        edge.type = type;
}

void CSetEdge::load() {
    const int version = GlobalSettingsStore().settingsVersion();
    const int type = getInt(L"Type", -1);
    // A stored type within range is taken as it is. Otherwise, as with 7 or no key, the Depth key
    // decides between two sorts. Where that is missing too, version 1 means depth edges, while
    // later versions keep depth edges if they were set before the load and turn anything else into
    // Material.
    if (type >= EdgeSettings::Depth && type < EdgeSettings::TypeCount)
        edge.type = type;
    else  // older settings only knew whether the depth counts
        edge.type = getInt(L"Depth", version == 1 ? 1 : edge.type == EdgeSettings::Depth)
                        ? EdgeSettings::Depth
                        : EdgeSettings::Material;
    // Before version 4 the width is 1, even if another is stored. From then on a stored 99 becomes
    // 25.
    edge.lineWidth =
        version < LatestVersion ? 1 : std::clamp(getInt(L"LWidth", edge.lineWidth), 1, WidestLine);
    if (version == 1 && hasDepth(edge)) {
        if (const int slider = getInt(L"SliderPos", -1); slider != -1) {
            edge.k = 1;
            // At the middle of the slider, 50, kl and kg are both 1. At 100, kl is 10 to the power
            // of (100 - 50) / 50, so 10, and kg is 0.1; at 0 they change places.
            edge.kl = float(std::pow(10, (std::clamp(slider, 0, 100) - 50) / 50.0));
            edge.kg = 1 / edge.kl;
        }
    }
    // Comes last: its conditions need the type, and factors got from the slider stay where the
    // store has no keys for them.
    loadTable(table, edge);
}

void CSetEdge::save() const {
    putInt(L"Type", edge.type);
    putInt(L"LWidth", edge.lineWidth);
    saveTable(table, edge);
}

// ---- The panel

namespace {

// 0 may be typed, and changes nothing.
template <auto Member>
ControlRow<SetEdge> factor(int id) {
    constexpr FieldRange limits = LimitsOf<Member>(table);
    return ControlRow<SetEdge>::decimal(id, {0, limits.maximum, 0.1, 10, SliderScale::Logarithmic, 2},
                                        valueOf<Member>, [](SetEdge& panel, double value) {
                                            if (value > 0) change<Member>(panel, value);
                                        });
}
bool hasOutlines(SetEdge& panel) { return panel.settings.edge.order < 1; }
bool hasBends(SetEdge& panel) { return panel.settings.edge.order > 0; }

}  // namespace

std::span<const ControlRow<SetEdge>> SetEdge::toolbarRows() {
    using Row = ControlRow<SetEdge>;
    using Rows = RecordRows<SetEdge>;
    static const Row rows[] = {
        Rows::list<&EdgeSettings::type>(1),
        Rows::whole<&EdgeSettings::lineWidth>(2, {1, WidestLine}),
        Rows::percentSlider<&EdgeSettings::order>(101),
        factor<&EdgeSettings::k>(104),
        Rows::whole<&EdgeSettings::colourStep>(201, table),
        Rows::check<&EdgeSettings::useRestore>(202),
        Rows::check<&EdgeSettings::contours>(203),
    };
    return rows;
}

std::span<const ControlRow<SetEdge>> SetEdge::advancedRows() {
    using Row = ControlRow<SetEdge>;
    const auto isDepth = [](SetEdge& p) { return hasDepth(p.settings.edge); };
    static const Row rows[] = {
        Row::plain(102).shownWhen(isDepth).enabledWhen(hasOutlines),
        factor<&EdgeSettings::kg>(105).shownWhen(isDepth).enabledWhen(hasOutlines),
        Row::plain(103).shownWhen(isDepth).enabledWhen(hasBends),
        factor<&EdgeSettings::kl>(106).shownWhen(isDepth).enabledWhen(hasBends),
    };
    return rows;
}

SetEdge::~SetEdge() {
    // The windows go while the controls and groups tied to them still exist: members are destroyed
    // after this body.
    toolbar.dispose();
    advanced.dispose();
}

void SetEdge::apply() {
    settings.apply();
    updateControls();
}

void SetEdge::showSettings() {
    depthGroup.setVisible(hasDepth(settings.edge));
    colourGroup.setVisible(hasColour(settings.edge));
    controls.refresh();
}

Window SetEdge::createWindows() {
    InterfaceFile file;
    if (InterfaceFile::open("edgesettings", file)) return {};
    file.createWindow("EdgeToolbar", toolbar);
    file.createWindow("EdgeAdvanced", advanced);
    controls.bind(toolbar, toolbarRows());
    controls.bind(advanced, advancedRows());
    depthGroup.extract(toolbar, 100);
    colourGroup.extract(toolbar, 200);
    updateControls();
    return advanced;
}
