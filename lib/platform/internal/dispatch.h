#pragma once

#include <array>
#include <vector>

#include "platform/internal/object.h"

namespace Platform::Internal {

// The objects that an event meets, in this order.
class Route {
public:
    // The object and everything around it, up to its window.
    explicit Route(ObjectBody* from) { addWithContainers(from); }
    // The way of an event that was sent to the target.
    Route(ObjectBody& target, const Event& event);

    ObjectBody& operator[](std::size_t i) const { return i < near.size() ? *near[i] : *far[i - near.size()]; }
    // How many of them the event is offered to. Beyond them are those around a view that keeps it to itself.
    std::size_t stops() const { return stopCount; }
    bool has(const ObjectBody& body) const;  // beyond the stops, too
    // Where the front document window stands that is offered a palette's command; no stop when it isn't.
    std::size_t documentPlace() const { return document; }

private:
    void add(ObjectBody& body);
    void addWithContainers(ObjectBody* body);

    std::size_t count = 0, stopCount = 0, document = ~std::size_t{0};
    std::array<ObjectBody*, 8> near;  // enough for nearly all: no allocation for them
    std::vector<ObjectBody*> far;
};

// While one lives, code that belongs to the objects of the route is on the stack: handlers, or an event of
// Qt's to one of their widgets. What is disposed of meanwhile stays in memory until then.
class Running {
public:
    explicit Running(const Route& itsRoute);
    ~Running();
    Running(const Running&) = delete;
    Running& operator=(const Running&) = delete;

private:
    friend void disposeOf(ObjectBody&);
    const Route& route;
    Running* const outer;
    const int depth;
};

bool onMainThread();

// The two targets that aren't windows, views or menus. They are never disposed of.
ObjectBody& applicationBody();
ObjectBody& userFocusBody();

// The layer's standard behaviour for what nobody took: commands such as closing and quitting; a key, which
// goes to the menus and is then typed.
Status standardOfApplication(const Event& event);
Status standardOfKey(const Event& event);

// The focused view, else its window; null when no window has the user focus.
ObjectBody* focusedBody();
// The document window that gets a command which this window didn't take; null for none.
ObjectBody* documentAfter(const ObjectBody& window);

}  // namespace Platform::Internal
