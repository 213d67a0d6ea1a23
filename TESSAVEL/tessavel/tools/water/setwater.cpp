/*
 * Loads, saves and installs the settings of the water effect, and binds them to their controls.
 * One table joins each stored key to its field in WaterSettings, for loading and saving alike; the
 * rows further down join control numbers of the interface file to the same fields. The panel
 * leaves the work to its settings object and then refreshes what shows.
 */
#include "tessavel/tools/water/setwater.h"

#include "platform/interfacefile.h"
#include "tessavel/tools/recordrows.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/styles/settingstable.h"
#include "tvlmain/water/water.h"

using namespace Platform;

namespace {

constexpr double Most = 1e6;  // styles may ask for more than the controls give

// The two numbers are the limits of a loaded value: a Pigment of 1e300 arrives as 1e6, which still
// fits a float.
constexpr Setting<WaterSettings> table[] = {
    {L"Restore", &WaterSettings::restore},
    {L"PigmentRestore", &WaterSettings::pigmentRestore},
    {L"Wetness", &WaterSettings::wetness, -Most, Most},
    {L"Smear", &WaterSettings::smear, -Most, Most},
    {L"Pigment", &WaterSettings::pigment, -Most, Most},
};

}  // namespace

void CSetWater::apply() {
    mode.choose();
    SetCurrentEffectTool(Zuv::MakeHandle<Water>(water));
}

void CSetWater::reset(bool all) {
    water = {};
    if (all) mode = EffectMode(EffectMode::Fills::No);
}

// A distance of 9 gives 900 / 10 = 90, and larger ones come near 100. Zero is a real distance,
// which is why -1 stands for a missing key.
void CSetWater::load() {
    // Once it was told how many marks far paint is dragged.
    if (const int distance = getInt(L"Distance", -1); distance >= 0)
        water.smear = float(distance) * 100 / (float(distance) + 1);
    // Comes second, so that a stored Smear wins over the converted distance.
    loadTable(table, water);
}

void CSetWater::save() const { saveTable(table, water); }

SetWater::~SetWater() {
    toolbar.dispose();
    advanced.dispose();
}

void SetWater::apply() {
    settings.apply();
    updateControls();
}

using Row = ControlRow<SetWater>;
using Rows = RecordRows<SetWater>;

std::span<const Row> SetWater::toolbarRows() {
    static const Row rows[] = {
        Rows::whole<&WaterSettings::smear>(2, {0, 100}),
        Rows::whole<&WaterSettings::pigment>(4, {0, 100}),
        Rows::whole<&WaterSettings::wetness>(5, {0, 100}),
    };
    return rows;
}
std::span<const Row> SetWater::advancedRows() {
    static const Row rows[] = {Rows::check<&WaterSettings::restore>(1),
                               Rows::check<&WaterSettings::pigmentRestore>(3)};
    return rows;
}

Window SetWater::createWindows() {
    InterfaceFile file;
    // open returns a true value when it fails; the panel then has no windows.
    if (InterfaceFile::open("smudgesettings", file)) return {};
    file.createWindow("SmudgeToolbar", toolbar);
    file.createWindow("SmudgeAdvanced", advanced);
    controls.bind(toolbar, toolbarRows());
    controls.bind(advanced, advancedRows());
    controls.refresh();
    return advanced;
}
