#pragma once

#include <string>
#include <vector>

#include "platform/geometry.h"
#include "platform/object.h"

namespace Platform {

class Window;

// How a view or control of an interface file is found in its window.
struct ControlId {
    Code signature = 0;
    int id = 0;

    friend bool operator==(const ControlId&, const ControlId&) = default;
};

enum class Coordinates { View, Window, Workspace };  // a window's start at its frame's corner

// A rectangle inside a window that draws itself and takes clicks; every control is one too (control.h).
// A view belongs to its parent and is disposed of with it. Outside any parent it lasts until dispose.
class View : public Object {
public:
    constexpr View() = default;
    constexpr explicit View(std::uint64_t id) : Object(id) {}
    constexpr explicit View(Object object) : Object(object) {}
    // Of a class registered with registerClass, or PlainViewClass. Hidden until setVisible.
    static Status create(const std::string& classId, View& view);

    // The tree. Subviews are listed from back to front; the newest is in front.
    Window window() const;
    View parent() const;
    std::vector<View> subviews() const;
    Status addSubview(View view) const;  // takes it from the parent that it has
    Status removeFromParent() const;
    Status placeInFrontOf(View sibling) const;  // in front of all when there is none
    Status placeBehind(View sibling) const;
    Status followInTabOrder(View sibling) const;  // Tab comes to it right after that one

    Rect frame() const;   // in the parent's coordinates
    Rect bounds() const;  // in its own: the origin is (0, 0)
    Status setFrame(const Rect& frame) const;
    Status moveBy(double dx, double dy) const;

    static Point convert(Point p, View from, View to);  // no view means the workspace
    Point convert(Point p, Coordinates from, Coordinates to) const;
    Rect convert(const Rect& r, Coordinates from, Coordinates to) const;

    bool isVisible() const;          // together with everything around it
    bool isLatentlyVisible() const;  // by itself
    Status setVisible(bool visible) const;

    // What is marked is drawn soon; draw does it at once, also in the middle of long work.
    Status invalidate() const;
    Status invalidate(const Rect& part) const;
    Status draw() const;
    Status draw(const Rect& part) const;
    // Moves what is shown and marks only the strip laid bare. A view that says it is opaque (its region of
    // the part OpaquePart) and has nothing over it redraws no more than that.
    Status scrollPixels(const Rect& part, double dx, double dy) const;
    static constexpr int OpaquePart = -3;

    // An area in which the view hears the mouse enter and leave. None: the whole view, also when that
    // changes.
    std::uint64_t addTrackingArea() const;
    std::uint64_t addTrackingArea(const Rect& part) const;
    Status removeTrackingArea(std::uint64_t area) const;

    ControlId controlId() const;
    Status setControlId(ControlId id) const;

    // A disabled view is grey and takes no clicks. An inactive one looks so because its window or the program
    // says so.
    bool isEnabled() const;
    Status setEnabled(bool enabled) const;
    bool isActive() const;
    Status setActive(bool active) const;

    // Copied from one view to another: how it follows its parent's size.
    struct Layout {
        bool left = false, top = false, right = false, bottom = false;  // edges that keep their distance
    };
    Layout layout() const;
    Status setLayout(Layout layout) const;
};

}  // namespace Platform

template <>
struct std::hash<Platform::View> : std::hash<Platform::Object> {};
