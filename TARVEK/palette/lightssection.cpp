/*
 * Binds sliders, a radio group, a check box and a colour button to the lighting part of the active
 * document's view. Getters read the view afresh, and changes pass through edit, which alters the
 * view and then has the document apply it. The radio group picks the light that the other light
 * rows read and write; that choice belongs to the section and not to the document. Brightness is
 * kept as a level but shown as a slider step, and two functions convert between them.
 */
#include <algorithm>
#include <cmath>

#include "tarvek/document/tarvekdoc.h"
#include "tarvek/palette/lightcolours.h"
#include "tarvek/palette/sections.h"
#include "tarvek/palette/settingspalette.h"
#include "toolkit/controltable.h"
#include "toolkit/swatchbuttons.h"

using namespace Platform;

namespace {

// A slider's steps for a brightness: ten of them make it ten times as bright, 11 is 1.
constexpr int brightest = 21;
// Step 0 is dark and stands outside the curve. Step 1 gives 0.1, step 11 gives 1 and step 21 gives
// 10.
double levelOf(int step) { return step == 0 ? 0 : std::pow(10, (step - 11) / 10.0); }
int stepOf(double level) {
    // Written as a negation so that NaN also ends at step 0.
    if (!(level >= 0.09)) return 0;
    // The inverse of levelOf, rounded to the nearest step: 11 is the offset and the extra 0.5
    // makes the cut to int round. A level of 2 gives 3.01 + 11.5 = 14.51, so step 14. Levels from
    // 11.22 up would pass the slider's end and are held at 21.
    return level >= 11.22 ? brightest : int(10 * std::log10(level) + 11.5);
}

// The light from all around, and the five lights that stand far away, one at a time.
class MacLight final : public SettingsSection {
public:
    MacLight() : SettingsSection("Lights"), controls(*this) { controls.bind(window, controlRows()); }
    void refresh() override { controls.refresh(); }

private:
    using Row = ControlRow<MacLight>;

    static bool hasModel(MacLight&) { return ActiveDocument(); }

    const ViewParameters& view() const {
        // Static, because a reference to it is returned when there is no document.
        static const ViewParameters none;
        return ActiveDocument() ? ActiveDocument()->view : none;
    }
    ViewLight light() const {
        const auto& lights = view().lights;
        // A view may hold fewer lights than the chosen number; the rows then show a light of
        // zeros.
        return current < lights.size() ? lights[current] : ViewLight{0, 0, 0};
    }

    template <class Change>
    void edit(Change change) {
        CTarvekDoc* document = ActiveDocument();
        if (!document) return;
        change(document->view);
        document->applySetting();
    }
    template <class Change>
    void editLight(Change change) {
        edit([&](ViewParameters& changed) {
            // The same bound as in light(), so a light that the view doesn't have is not written.
            if (current < changed.lights.size()) change(changed.lights[current]);
        });
    }

    static Row slider(int id, int minimum, int maximum, std::function<int(MacLight&)> get,
                      std::function<void(MacLight&, int)> set) {
        return Row::make<IntSliderControl, int>(
                   id, [=] { return std::make_unique<IntSliderControl>(minimum, maximum); },
                   &IntSliderControl::setValue, &IntSliderControl::getValue, get, set)
            .enabledWhen(hasModel);
    }
    // The pointer to member lets one function serve both ambient levels.
    static Row ambient(int id, double ViewParameters::*level) {
        return slider(
            id, 0, brightest, [=](MacLight& self) { return stepOf(self.view().*level); },
            [=](MacLight& self, int step) {
                self.edit([=](ViewParameters& changed) { changed.*level = levelOf(step); });
            });
    }
    static std::span<const Row> controlRows();

    // Counts from 0, while the radio group counts from 1. Its setter raises the number to at least
    // 1 before subtracting, as a 0 would wrap round to a huge unsigned index.
    std::size_t current = 0;  // the light that the controls show
    BoundControls<MacLight> controls;
};

std::span<const ControlRow<MacLight>> MacLight::controlRows() {
    static const Row rows[] = {
        ambient(6, &ViewParameters::ambientUp),
        ambient(7, &ViewParameters::ambientDown),
        Row::radio(
            1, [](MacLight& self) { return int(self.current) + 1; },
            [](MacLight& self, int number) { self.current = std::size_t(std::max(number, 1) - 1); }),
        slider(
            101, 0, brightest, [](MacLight& self) { return stepOf(self.light().intensity); },
            [](MacLight& self, int step) {
                self.editLight([=](ViewLight& light) { light.intensity = levelOf(step); });
            }),
        slider(
            102, 0, 359,
            [](MacLight& self) {
                // Rounding comes first, so that 359.7 becomes 360 and then 0, which the slider can
                // show. fmod keeps the sign, so -30 needs the 360 added to become 330.
                const double azimuth = std::fmod(std::round(self.light().azimuth), 360);
                return int(azimuth < 0 ? azimuth + 360 : azimuth);
            },
            [](MacLight& self, int azimuth) {
                self.editLight([=](ViewLight& light) { light.azimuth = azimuth; });
            }),
        slider(
            103, -90, 90, [](MacLight& self) { return int(std::lround(self.light().elevation)); },
            [](MacLight& self, int elevation) {
                self.editLight([=](ViewLight& light) { light.elevation = elevation; });
            }),
        Row::check(
            104, [](MacLight& self) { return self.light().castsShadows; },
            [](MacLight& self, bool casts) {
                self.editLight([=](ViewLight& light) { light.castsShadows = casts; });
            })
            .enabledWhen(hasModel),
        Row::make<ColourButton, int>(
            105, [] { return std::make_unique<ColourButton>(); },
            [](ColourButton& button, int light) {
                // The button's value is the number of the light, and its colour is looked up here.
                // It only displays: its getter gives 0 and its setter drops the value.
                const auto [red, green, blue] = LightColour(light);
                button.setColour(red, green, blue);
            },
            [](ColourButton&) { return 0; }, [](MacLight& self) { return int(self.current); },
            [](MacLight&, int) {})
            .shownWhen([](MacLight& self) {
                // The colour is of use only beside the open chart, and for a light that isn't at
                // step 0, which includes levels below 0.09.
                return ActiveDocument() && IsStereogramSectionExpanded() &&
                       stepOf(self.light().intensity) > 0;
            }),
    };
    return rows;
}

}  // namespace

std::unique_ptr<SettingsSection> MakeLightsSection() { return std::make_unique<MacLight>(); }
