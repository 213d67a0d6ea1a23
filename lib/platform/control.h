#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/context.h"
#include "platform/icon.h"
#include "platform/menu.h"
#include "platform/text.h"
#include "platform/view.h"

namespace Platform {

// The kinds that one can ask for, with the toolbox's codes where callers compare them.
namespace ControlKind {
// Fields of many lines are UnicodeEditText as well; they are only made by another name.
inline constexpr Code MultiLineText = "mltx"_code;
inline constexpr Code StaticText = "stxt"_code, EditText = "etxt"_code, UnicodeEditText = "eutx"_code,
                      CheckBox = "cbox"_code, PushButton = "push"_code, BevelButton = "bevl"_code,
                      RadioGroup = "rgrp"_code, Slider = "sldr"_code, ProgressBar = "prgb"_code,
                      IconView = "icon"_code, ImageWell = "well"_code, Placard = "plac"_code,
                      UserPane = "upan"_code, GroupBox = "grpb"_code, PopUpButton = "popb"_code,
                      PopUpArrow = "parr"_code, ComboBox = "cmbx"_code, Tabs = "tabs"_code,
                      ScrollBar = "sbar"_code, Separator = "sepa"_code;
}  // namespace ControlKind

// Parts of controls, as hits and action functions name them.
namespace ControlPart {
inline constexpr int None = 0, EditText = 5, Button = 10, CheckBox = 11, UpArrow = 20, DownArrow = 21,
                     PageUp = 22, PageDown = 23, Indicator = 129;
}

// Bits of a control's features.
namespace ControlFeature {
inline constexpr std::uint32_t SupportsEmbedding = 1 << 1, SupportsFocus = 1 << 2,
                               SupportsLiveFeedback = 1 << 10;
}

// What a bevel button, an icon view or an image well shows, centred and never enlarged.
struct ControlContent {
    enum class Type : std::uint16_t { Text = 0, IconResource = 1, Icon = 132, Image = 134 };
    Type type = Type::Text;
    int resource = 0;  // of IconResource: Icon::numbered
    Platform::Icon icon;
    Platform::Image image;

    friend bool operator==(const ControlContent&, const ControlContent&) = default;
};

// A view with a value. A change from code redraws it and sends nothing; only the user's changes send.
class Control : public View {
public:
    constexpr Control() = default;
    constexpr explicit Control(std::uint64_t id) : View(id) {}
    constexpr explicit Control(View view) : View(view) {}

    // Visible, enabled, outside any window.
    static Control create(Code kind, const Rect& frame, const std::wstring& title = {});

    Code kind() const;  // 0 for a view that isn't a control of the layer
    std::uint32_t features() const;
    std::wstring title() const;
    Status setTitle(const std::wstring& title) const;
    Code command() const;  // sent to the program on a hit
    Status setCommand(Code command) const;

    int value() const;
    int minimum() const;
    int maximum() const;
    Status setValue(int value) const;  // brought into the range
    // Check boxes and bevel buttons that can be on change their value at a click, before the hit. Those whose
    // owner does that turn it off.
    Status setAutoToggle(bool on) const;
    Status setRange(int minimum, int maximum) const;
    int viewSize() const;  // of a scroll bar: how much of the range shows at once
    Status setViewSize(int size) const;

    // Called while a slider or scroll bar is dragged, its value already changed (Indicator), and again and
    // again while one of the other parts is held. Without it the control reports one hit at the end.
    using Action = std::function<void(Control control, int part)>;
    Status setAction(Action action) const;

    // Text fields and combo boxes
    std::wstring text() const;
    Status setText(const std::wstring& text) const;
    Status selectText(int from, int to) const;
    Status setFont(SystemFont font) const;
    Status setWrapping(bool wrapping) const;  // static text: breaks lines at its width
    Status setTextColour(const Colour& colour) const;
    Status setBackgroundColour(const Colour& colour) const;

    // Bevel buttons, icon views, image wells
    ControlContent content() const;
    Status setContent(const ControlContent& content) const;

    // Pop-up buttons: the value is the chosen item's index.
    Menu menu() const;

    // Tabs: the maximum is their number, the value the current one, from 1.
    std::wstring tabTitle(int tab) const;
    Status setTabTitle(int tab, const std::wstring& title) const;
    Rect tabContent() const;  // in the control's own coordinates

    // The list of a combo box
    Status setSorted(bool sorted) const;
    Status setCompleting(bool completing) const;
    int listCount() const;
    Status appendToList(const std::wstring& text) const;
    Status removeFromList(int index) const;

    // What a view of the program's own understands, by tag. Answered by its handlers: WrongDataSize for
    // another type, DataNotSupported for a tag that nobody knows.
    template <class T>
    Status setData(int part, Code tag, T value) const {
        return sendData(part, tag, std::any(std::in_place_type<T>, std::move(value)));
    }
    template <class T>
    Status getData(int part, Code tag, T& value) const {
        std::any data;
        if (const Status status = askData(part, tag, data)) return status;
        const T* typed = std::any_cast<T>(&data);
        if (!typed) return WrongDataSize;
        value = *typed;
        return NoError;
    }

private:
    Status sendData(int part, Code tag, std::any value) const;
    Status askData(int part, Code tag, std::any& value) const;
};

// Sizes of the standard look that callers lay out by.
enum class Metric { TabOverlap, TabCaps, TabFrame, SmallTabHeight, ImageWellThickness, SliderHandleLength };
int themeMetric(Metric metric);

}  // namespace Platform

template <>
struct std::hash<Platform::Control> : std::hash<Platform::Object> {};
