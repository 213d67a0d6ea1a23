/*
 * Shows the model's centre, size and units as rows bound to getters and setters. These look up the
 * active document whenever they run, so the section keeps no copy of the model's values. Without a
 * document the lengths read 0, the units are default ones, and the setters do nothing.
 */
#include <cmath>

#include "tarvek/document/tarvekdoc.h"
#include "tarvek/palette/sections.h"
#include "tarvek/palette/settingspalette.h"
#include "tarvek/palette/viewparampanel.h"
#include "toolkit/controltable.h"
#include "toolkit/lengthunitcontrol.h"

using namespace Platform;

namespace {

// Where the model lies, how large it is, and the unit of its lengths.
class MacInfo final : public SettingsSection {
public:
    MacInfo() : SettingsSection("Information"), controls(*this) { controls.bind(window, controlRows()); }
    void refresh() override { controls.refresh(); }

private:
    using Row = ControlRow<MacInfo>;

    static bool hasModel(MacInfo&) { return ActiveDocument(); }

    // In the model's unit, and only for reading.
    template <class Get>
    static Row length(int id, Get get) {
        // The row is disabled and its setter is empty, so a shown length never flows back into the
        // model. The getter scales the stored length by the unit's factor: a centre at 2.5 with a
        // factor of 1000 shows as 2500.
        return Row::make<DoubleControl, double>(
                   id,
                   [] {
                       auto field = std::make_unique<DoubleControl>();
                       field->setDecimals(2);
                       return field;
                   },
                   &DoubleControl::setValue, &DoubleControl::getValue,
                   [=](MacInfo&) {
                       const CTarvekDoc* document = ActiveDocument();
                       return document ? get(document->place) * document->model->units().factor : 0;
                   },
                   [](MacInfo&, double) {})
            .enabledWhen([](MacInfo&) { return false; });
    }

    static std::span<const Row> controlRows() {
        // The table is static and shared, so its functions get the section as an argument and
        // capture none.
        static const Row rows[] = {
            Row::plain(100).shownWhen(hasModel),
            length(1, [](const ModelPlace& place) { return place.centre.x; }),
            length(2, [](const ModelPlace& place) { return place.centre.y; }),
            length(3, [](const ModelPlace& place) { return place.centre.z; }),
            length(4, [](const ModelPlace& place) { return place.size; }),
            Row::make<LengthUnitControl, std::int32_t>(
                5, [] { return std::make_unique<LengthUnitControl>(); }, &LengthUnitControl::setValue,
                &LengthUnitControl::getValue, &MacInfo::unit, &MacInfo::setUnit),
            Row::make<DoubleControl, double>(
                6, [] { return std::make_unique<DoubleControl>(); }, &DoubleControl::setValue,
                &DoubleControl::getValue, &MacInfo::factor, &MacInfo::setFactor),
        };
        return rows;
    }

    static Zuv::ModelUnits units() {
        const CTarvekDoc* document = ActiveDocument();
        return document ? document->model->units() : Zuv::ModelUnits{};
    }
    std::int32_t unit() const { return units().unit; }
    void setUnit(std::int32_t unit) {
        // Unit and factor are set as a pair, so the current factor is handed back unchanged;
        // setFactor does the same with the unit.
        if (CTarvekDoc* document = ActiveDocument()) document->model->setUnits({units().factor, unit});
    }
    double factor() const { return units().factor; }
    void setFactor(double value) {
        CTarvekDoc* document = ActiveDocument();
        // The test for finite numbers is needed beside the comparison, because NaN <= 0 is false.
        // Entering 0, -3 or infinity leaves the old factor in place.
        if (!document || !std::isfinite(value) || value <= 0) return;  // lengths are divided by it
        document->model->setUnits({value, units().unit});
        // This comes after the model has the new factor, so the panel isn't refreshed from the old
        // one.
        RefreshViewParamPanel();
    }

    BoundControls<MacInfo> controls;
};

}  // namespace

std::unique_ptr<SettingsSection> MakeInfoSection() { return std::make_unique<MacInfo>(); }
