#pragma once

#include <algorithm>
#include <functional>
#include <limits>
#include <memory>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "toolkit/checkcontrol.h"
#include "toolkit/droplistcontrol.h"
#include "toolkit/measurefields.h"
#include "toolkit/numberfields.h"
#include "toolkit/rangecontrols.h"
#include "toolkit/swatchbuttons.h"
#include "toolkit/thumbsettings.h"
#include "toolkit/viewcontrols.h"
#include "zuvcore/rounding.h"

// The controls of a panel as a table: a row for each, with its number in the interface file, the value that
// it shows and what a change calls.
//
//     std::span<const ControlRow<SetGrain>> SetGrain::controlRows() {
//         using Row = ControlRow<SetGrain>;
//         static const Row rows[] = {
//             Row::check(3, &SetGrain::isInverted, &SetGrain::setInverted),
//             Row::integer(4, {1, 100}, &SetGrain::strength,
//             &SetGrain::setStrength).enabledWhen(&SetGrain::hasImage),
//             Row::plain(5).shownWhen(&SetGrain::hasImage),  // a label
//         };
//         return rows;
//     }
//
// Value and change are anything that can be called with the panel: a member, or a function without captures.

// What a number field takes, and where its slider goes from and to.
struct FieldRange {
    double minimum, maximum;
    double sliderMinimum = minimum, sliderMaximum = maximum;
    SliderScale scale = SliderScale::Linear;  // these two for fields with decimals
    int sliderDecimals = 2;
    int decimals = 3;  // that the field shows
};

// A number or, with a percent sign, a part of something.
struct Amount {
    int number = 0;
    double percent = 0;                          // 0: the number counts
    int most = std::numeric_limits<int>::max();  // that the slider gives for now, as a number

    bool looksLike(const Amount& other) const {
        if (percent == 0 || other.percent == 0) return percent == other.percent && number == other.number;
        return Zuv::RoundToPixel(percent) == Zuv::RoundToPixel(other.percent);
    }
};

// What a field that shows a rounded number means: one that stands there as before keeps its decimals.
inline double Unrounded(int typed, double now) { return typed == Zuv::RoundToPixel(now) ? now : typed; }

template <class Panel>
class ControlRow {
public:
    template <class Get, class Set>
    static ControlRow check(int id, Get get, Set set) {
        return make<CheckControl, bool>(
            id, [] { return std::make_unique<CheckControl>(); }, &CheckControl::setChecked,
            &CheckControl::isOn, get, set);
    }
    template <class Get, class Set>
    static ControlRow integer(int id, FieldRange range, Get get, Set set) {
        // What shows as before may be a rounded 33.4°, and stays.
        const auto setOther = [=](Panel& panel, int number) {
            if (number != int(std::invoke(get, panel))) std::invoke(set, panel, number);
        };
        return make<IntegerControl, int>(id, integerField(range), &IntegerControl::setValue,
                                         &IntegerControl::getValue, get, setOther);
    }
    template <class Get, class Set>
    static ControlRow decimal(int id, FieldRange range, Get get, Set set) {
        const auto create = [range] {
            auto field = std::make_unique<DoubleControl>(range.scale, range.minimum, range.maximum,
                                                         range.sliderMinimum, range.sliderMaximum,
                                                         range.sliderDecimals);
            field->setDecimals(range.decimals);
            return field;
        };
        return make<DoubleControl, double>(id, create, &DoubleControl::setValue, &DoubleControl::getValue,
                                           get, set);
    }
    // The range is that of the number; percentages go from 0.01 to 100.
    template <class Get, class Set>
    static ControlRow amount(int id, FieldRange range, Get get, Set set) {
        const auto show = [range](IntegerControl& field, const Amount& amount) {
            if (amount.percent != 0) {
                field.setSliderRange(1, 100);
                field.setPercent(Zuv::RoundToPixel(amount.percent));
            } else {
                field.setSliderRange(int(range.sliderMinimum),
                                     std::min(int(range.sliderMaximum), amount.most));
                field.setValue(amount.number);
            }
        };
        const auto read = [](const IntegerControl& field) {
            bool isPercent = false;
            const double value = field.getPercent(isPercent);
            return isPercent ? Amount{.percent = std::clamp(value, 0.01, 100.0)}
                             : Amount{.number = int(value)};
        };
        const auto setOther = [=](Panel& panel, const Amount& amount) {
            if (!amount.looksLike(std::invoke(get, panel))) std::invoke(set, panel, amount);
        };
        return make<IntegerControl, Amount>(id, integerField(range), show, read, get, setOther);
    }
    template <class Get, class Set>
    static ControlRow vector(int id, bool isDirection, Get get, Set set) {
        return make<VectorControl, Zuv::Vector<3>>(
            id, [isDirection] { return std::make_unique<VectorControl>(isDirection); },
            &VectorControl::setValue, &VectorControl::getValue, get, set);
    }
    // Values are the list's items, from 1; those of radio buttons too.
    template <class Get, class Set>
    static ControlRow list(int id, Get get, Set set) {
        return make<DropListControl, int>(
            id, [] { return std::make_unique<DropListControl>(); }, &DropListControl::setValue,
            &DropListControl::getValue, get, set);
    }
    template <class Get, class Set>
    static ControlRow radio(int id, Get get, Set set) {
        return make<RadioControl, int>(
            id, [] { return std::make_unique<RadioControl>(); }, &RadioControl::setValue,
            &RadioControl::getValue, get, set);
    }
    template <class Get, class Set>
    static ControlRow text(int id, Get get, Set set) {
        // Fields are left unchanged, too, as with Tab.
        const auto setOther = [=](Panel& panel, const std::wstring& text) {
            if (text != std::wstring(std::invoke(get, panel))) std::invoke(set, panel, text);
        };
        return make<TextControl, std::wstring>(
            id, [] { return std::make_unique<TextControl>(); }, &TextControl::setText, &TextControl::getText,
            get, setOther);
    }
    // The name of a file, which the user changes elsewhere.
    template <class Get>
    static ControlRow fileName(int id, Get get) {
        ControlRow row;
        row.id = id;
        row.create = [] { return std::make_unique<FilenameControl>(); };
        row.show = [=](AnyControl& control, Panel& panel) {
            auto& name = static_cast<FilenameControl&>(control);
            name.setSmallSize();
            name.setPath(std::invoke(get, panel));
        };
        row.changed = [](AnyControl&, Panel&, int) {};
        return row;
    }
    // A colour, which a click asks for.
    template <class Get, class Choose>
    static ControlRow colour(int id, Get get, Choose choose) {
        ControlRow row;
        row.id = id;
        row.create = [] { return std::make_unique<ColourButton>(); };
        row.show = [=](AnyControl& control, Panel& panel) {
            const auto now = std::invoke(get, panel);
            static_cast<ColourButton&>(control).setColour(now.red, now.green, now.blue);
        };
        row.changed = [=](AnyControl&, Panel& panel, int) { std::invoke(choose, panel); };
        return row;
    }
    // A thumbnail in which the user drags settings: all controls follow, and at the end they are applied.
    template <class Apply>
    static ControlRow preview(int id, Apply apply) {
        ControlRow row;
        row.id = id;
        row.create = [] { return std::make_unique<ThumbControl>(); };
        row.show = [](AnyControl& control, Panel&) { static_cast<ThumbControl&>(control).update(); };
        row.changed = [=](AnyControl& control, Panel& panel, int) {
            if (!static_cast<ThumbControl&>(control).isDragging()) std::invoke(apply, panel);
        };
        return row;
    }
    // Labels, and buttons that send commands.
    static ControlRow plain(int id) {
        ControlRow row;
        row.id = id;
        row.create = [] { return std::make_unique<AnyControl>(); };
        return row;
    }
    // For any other kind of control: setValue, getValue and the value's type are those of the control.
    template <class Control, class Value, class Create, class Show, class Read, class Get, class Set>
    static ControlRow make(int id, Create create, Show showValue, Read readValue, Get get, Set set) {
        ControlRow row;
        row.id = id;
        row.create = create;
        row.show = [=](AnyControl& control, Panel& panel) {
            std::invoke(showValue, static_cast<Control&>(control),
                        static_cast<Value>(std::invoke(get, panel)));
        };
        row.changed = [=](AnyControl& control, Panel& panel, [[maybe_unused]] int clicks) {
            const Value value = std::invoke(readValue, static_cast<Control&>(control));
            if constexpr (std::is_invocable_v<Set, Panel&, Value, int>)
                std::invoke(set, panel, value, clicks);
            else
                std::invoke(set, panel, value);
        };
        return row;
    }

    ControlRow&& shownWhen(std::function<bool(Panel&)> condition) && {
        visible = std::move(condition);
        return std::move(*this);
    }
    ControlRow&& enabledWhen(std::function<bool(Panel&)> condition) && {
        enabled = std::move(condition);
        return std::move(*this);
    }

    int id = 0;

private:
    template <class>
    friend class BoundControls;

    static auto integerField(FieldRange range) {
        return [range] {
            return std::make_unique<IntegerControl>(int(range.minimum), int(range.maximum),
                                                    int(range.sliderMinimum), int(range.sliderMaximum));
        };
    }

    std::function<std::unique_ptr<AnyControl>()> create;
    std::function<void(AnyControl&, Panel&)> show;
    std::function<void(AnyControl&, Panel&, int clicks)> changed;  // clicks: 2 is a double click
    std::function<bool(Panel&)> visible, enabled;
};

// The rows' controls in the windows of a panel, of which it is a member. A setting that several windows show
// has a control in each.
template <class Panel>
class BoundControls {
public:
    // Settings whose row doesn't say when they can be changed go by the panel's own rule, if it has one.
    explicit BoundControls(Panel& itsPanel, bool (*itsRule)(Panel&) = nullptr)
        : panel(itsPanel), rule(itsRule) {}

    // Of those rows whose number the window has. What a change calls needs no event: the controls may move to
    // another window.
    void bind(Platform::Window window, std::span<const ControlRow<Panel>> rows) {
        for (const ControlRow<Panel>& row : rows) {
            auto control = row.create();
            if (control->attach(window, row.id)) continue;
            if (row.changed)
                control->whenChanged([this, &row, changed = control.get()](int clicks) {
                    row.changed(*changed, panel, clicks);
                    refresh();
                });
            bound.push_back({&row, std::move(control)});
        }
    }

    // Shows the settings as they are now.
    void refresh() {
        for (const auto& [row, control] : bound) {
            if (row->show) row->show(*control, panel);
            if (row->visible) control->setVisible(row->visible(panel));
            if (row->enabled)
                control->setEnabled(row->enabled(panel));
            else if (rule && row->changed)
                control->setEnabled(rule(panel));
        }
    }

private:
    struct Bound {
        const ControlRow<Panel>* row;  // of a table that lasts
        std::unique_ptr<AnyControl> control;
    };
    Panel& panel;
    bool (*const rule)(Panel&);
    std::vector<Bound> bound;
};

template <class Panel>
std::vector<int> ControlIds(std::span<const ControlRow<Panel>> rows) {
    std::vector<int> ids;
    for (const ControlRow<Panel>& row : rows) ids.push_back(row.id);
    return ids;
}
