#pragma once

#include <any>
#include <functional>
#include <optional>
#include <span>
#include <type_traits>
#include <utility>

#include "platform/code.h"
#include "platform/status.h"

// Events, and the handlers that hang on their targets. The classes and kinds that the layer itself sends are
// listed in eventkinds.h.
namespace Platform {

class Object;

// The name of an event's parameter together with its type: Param<int> Steps{"step"_code};
template <class T>
struct Param {
    Code name;
};

struct EventKind {
    Code eventClass;
    std::uint32_t kind;

    friend bool operator==(const EventKind&, const EventKind&) = default;
};

// A counted reference to an event: copies are the same event, and a handler's answers reach the sender.
class Event {
public:
    Event() = default;  // no event
    Event(Code eventClass, std::uint32_t kind);
    explicit Event(EventKind kind) : Event(kind.eventClass, kind.kind) {}
    Event(const Event& other) noexcept;
    Event(Event&& other) noexcept : body(std::exchange(other.body, nullptr)) {}
    Event& operator=(Event other) noexcept {
        std::swap(body, other.body);
        return *this;
    }
    ~Event();

    explicit operator bool() const { return body != nullptr; }
    friend bool operator==(const Event& a, const Event& b) { return a.body == b.body; }  // the same event
    Code eventClass() const;
    std::uint32_t kind() const;
    bool is(EventKind what) const { return eventClass() == what.eventClass && kind() == what.kind; }
    double time() const;  // eventTime() of when it was made

    // ParameterNotFound when the parameter is missing or of another type; value is then left alone.
    template <class T>
    Status get(Param<T> param, std::type_identity_t<T>& value) const {
        const T* found = std::any_cast<T>(find(param.name));
        if (!found) return ParameterNotFound;
        value = *found;
        return NoError;
    }
    template <class T>
    T valueOr(Param<T> param, std::type_identity_t<T> otherwise) const {
        get(param, otherwise);
        return otherwise;
    }
    template <class T>
    const Event& set(Param<T> param, std::type_identity_t<T> value) const {
        store(param.name, std::any(std::in_place_type<T>, std::move(value)));
        return *this;
    }
    bool has(Code name) const { return find(name) != nullptr; }

private:
    struct Body;
    const std::any* find(Code name) const;
    void store(Code name, std::any value) const;

    Body* body = nullptr;
};

// Where events go: a window, view, control or menu, or one of the program's own targets. Once its object is
// gone, sending to it gives an error and does nothing.
class EventTarget {
public:
    EventTarget() = default;  // nowhere
    EventTarget(const Object& object);

    static EventTarget application();
    static EventTarget userFocus();  // sees keys and commands before the window that has the focus

    std::uint64_t id() const { return number; }
    friend bool operator==(const EventTarget&, const EventTarget&) = default;

private:
    explicit EventTarget(std::uint64_t id) : number(id) {}
    std::uint64_t number = 0;
};

// Sends the event at once and returns what its handlers answered: EventNotHandled when nobody took it. After
// the target's own handlers come those of the views around it, its window, the application, and then the
// layer's standard behaviour. An exception of a handler passes through to the sender.
Status send(const Event& event, EventTarget target);
// Only the handlers of the target itself see it, not those around it, nor the layer's standard behaviour.
Status sendOnlyTo(const Event& event, EventTarget target);

// Puts the event on the main thread's queue, from any thread. Its parameter PostTarget (eventkinds.h) names
// where it goes; without one it goes to the application. Low priority comes after files waiting to be opened.
enum class Priority { Low, Standard, High };
Status post(const Event& event, Priority priority = Priority::Standard);

// What a running handler can ask for: the rest of the event's way, from the next older handler down to the
// layer's standard behaviour.
class HandlerCall {
public:
    virtual Status callNext(const Event& event) = 0;

protected:
    ~HandlerCall() = default;
};

// Answers NoError when the event ends here, EventNotHandled to pass it on, anything else to stop with an
// error.
using HandlerFunction = std::function<Status(HandlerCall& call, const Event& event)>;

// An installed handler. It stays until it is removed or its target goes; forgetting the reference changes
// nothing. Every call may come from inside the handler itself.
class Handler {
public:
    Handler() = default;  // none
    // None when the target is gone. The newest handler of a target sees an event first.
    static Handler install(EventTarget target, std::span<const EventKind> kinds, HandlerFunction function);
    static Handler install(EventTarget target, std::initializer_list<EventKind> kinds,
                           HandlerFunction function) {
        return install(target, std::span(kinds.begin(), kinds.size()), std::move(function));
    }

    Status addKinds(std::span<const EventKind> kinds) const;
    Status removeKinds(std::span<const EventKind> kinds) const;
    Status remove();

    explicit operator bool() const { return number != 0; }
    friend bool operator==(const Handler&, const Handler&) = default;

private:
    std::uint64_t number = 0;
};

}  // namespace Platform
