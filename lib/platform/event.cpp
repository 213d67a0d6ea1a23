/*
 * Carries events to the handlers on their targets, and keeps those handlers. A send finds its
 * target by id and walks a route stop by stop: matching handlers from newest to oldest, then the
 * stop's own claim, and last the standard behaviour of target and application. Through callNext a
 * handler runs the remainder of that walk itself. Handlers are stored in the object they hang on,
 * while a table from handler id to target id lets a Handler find them again, so both must change
 * together. Sending and installing are refused off the main thread.
 */
#include "platform/event.h"

#include <algorithm>
#include <atomic>
#include <unordered_map>
#include <vector>

#include "platform/clock.h"
#include "platform/eventkinds.h"
#include "platform/internal/dispatch.h"

namespace Platform {

struct Event::Body {
    // Starts at 1 for the Event that makes the body. Only this count is atomic; the parameters
    // have no lock.
    std::atomic<int> references{1};
    Code eventClass;
    std::uint32_t kind;
    double time;
    std::vector<std::pair<Code, std::any>> params;
};

Event::Event(Code eventClass, std::uint32_t kind) : body(new Body{{1}, eventClass, kind, eventTime(), {}}) {}

Event::Event(const Event& other) noexcept : body(other.body) {
    // Relaxed order is enough here, as the reference being copied keeps the body alive. Giving one
    // up needs acq_rel, so that whoever deletes the body sees what was written through the other
    // references.
    if (body) body->references.fetch_add(1, std::memory_order_relaxed);
}

Event::~Event() {
    if (body && body->references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete body;
}

Code Event::eventClass() const { return body ? body->eventClass : 0; }
std::uint32_t Event::kind() const { return body ? body->kind : 0; }
double Event::time() const { return body ? body->time : 0; }

const std::any* Event::find(Code name) const {
    if (!body) return nullptr;
    for (const auto& [key, value] : body->params)
        if (key == name) return &value;
    return nullptr;
}

// Const because it changes the shared body, not the reference: this is how an answer set by a
// handler reaches the sender. A value already under the name is replaced, even one of another
// type, so a name stands in the list once.
void Event::store(Code name, std::any value) const {
    if (!body) return;
    for (auto& [key, old] : body->params)
        if (key == name) {
            old = std::move(value);
            return;
        }
    body->params.emplace_back(name, std::move(value));
}

EventTarget::EventTarget(const Object& object) : number(object.id()) {}
EventTarget EventTarget::application() { return EventTarget(Internal::applicationBody().id()); }
EventTarget EventTarget::userFocus() { return EventTarget(Internal::userFocusBody().id()); }

namespace Internal {

struct HandlerBody {
    std::uint64_t id;  // grows: the newer handler has the greater one
    std::uint64_t target;
    std::vector<EventKind> kinds;
    HandlerFunction function;

    bool wants(EventKind what) const { return std::find(kinds.begin(), kinds.end(), what) != kinds.end(); }
};

namespace {

// The targets of the handlers, for their references.
auto& targetsOfHandlers() {
    // Never deleted, so the table can still be used while static objects are destroyed at exit.
    static auto& all = *new std::unordered_map<std::uint64_t, std::uint64_t>;
    return all;
}

// Remembers which windows have had a command, while it is on its way. Handlers send commands on to the front
// document themselves: it isn't to get them twice.
class CommandTrip {
public:
    explicit CommandTrip(const Event& itsEvent) : event(itsEvent), outer(innermost) {
        if (event.eventClass() == Events::CommandClass) innermost = this;
    }
    // Hands the objects seen to the nearest outer trip of the same event. If a handler sends its
    // command on to document 7 and a handler there runs, the inner trip notes 7; the outer walk
    // then finds 7 at its document stop and skips it.
    ~CommandTrip() {
        if (innermost != this) return;
        innermost = outer;
        for (CommandTrip* trip = outer; trip; trip = trip->outer)
            if (trip->event == event) {
                trip->seen.insert(trip->seen.end(), seen.begin(), seen.end());
                break;
            }
    }
    void passes(const ObjectBody& body) {
        if (innermost == this) seen.push_back(body.id());
    }
    bool has(const ObjectBody& body) const {
        return std::find(seen.begin(), seen.end(), body.id()) != seen.end();
    }

private:
    // Only a reference: the trip lives in the frame of sendAlong, whose caller holds the event.
    const Event& event;
    std::vector<std::uint64_t> seen;
    CommandTrip* const outer;
    static inline CommandTrip* innermost = nullptr;
};

// An event on its way.
struct Delivery {
    const Route& route;
    ObjectBody& target;
    const bool targetOnly;
    CommandTrip& trip;

    // What is left of the way when a handler runs.
    class Rest final : public HandlerCall {
    public:
        Rest(Delivery& itsDelivery, std::size_t itsPlace, std::uint64_t itsHandler)
            : delivery(itsDelivery), place(itsPlace), handler(itsHandler) {}
        Status callNext(const Event& event) override { return delivery.run(event, place, handler); }

    private:
        Delivery& delivery;
        const std::size_t place;
        const std::uint64_t handler;
    };

    // Starts with the newest handler older than `below` at this place of the route.
    Status run(const Event& event, std::size_t place = 0, std::uint64_t below = ~std::uint64_t{0}) {
        const EventKind what{event.eventClass(), event.kind()};
        const std::size_t end = targetOnly ? 1 : route.stops();
        // The limit counts for the first stop alone; each later one starts again with its newest
        // handler.
        for (; place < end; place++, below = ~std::uint64_t{0}) {
            const ObjectBody& body = route[place];
            if (place == route.documentPlace() && trip.has(body)) continue;
            while (const std::shared_ptr<HandlerBody> handler = next(body, what, below)) {
                // Lowered before the call, so that no handler gets a second turn in this loop.
                // With handlers 3, 5 and 8 the order is 8, 5, 3; a handler 9 that 8 installs here
                // has to wait for the next event.
                below = handler->id;
                trip.passes(body);
                Rest rest(*this, place, below);
                const Status status = handler->function(rest, event);
                if (status != EventNotHandled) return status;
            }
            // Asked after the handlers have run, since one of them may have disposed of the
            // object.
            if (targetOnly || route[place].isGone()) continue;
            if (const Status status = route[place].claim(event); status != EventNotHandled) return status;
        }
        if (targetOnly) return EventNotHandled;
        // A target that went on the way is passed over, but the application is still asked. When
        // the application is the target, the second test keeps it from being asked twice.
        const Status status = target.isGone() ? EventNotHandled : target.standard(event);
        return status == EventNotHandled && &target != &applicationBody() ? applicationBody().standard(event)
                                                                          : status;
    }

    // Handlers may come and go between any two calls: only their ids tell which have had their turn.
    static std::shared_ptr<HandlerBody> next(const ObjectBody& body, EventKind what, std::uint64_t below) {
        // New handlers are added at the back with a greater id, so from the end the first match is
        // the newest one below the limit.
        for (auto handler = body.handlers.rbegin(); handler != body.handlers.rend(); ++handler)
            if ((*handler)->id < below && (*handler)->wants(what)) return *handler;
        return nullptr;
    }
};

Status sendAlong(const Event& event, EventTarget target, bool targetOnly) {
    if (!onMainThread()) return WrongThread;
    if (!event) return BadParameter;
    ObjectBody* body = findObject(target.id());
    if (!body) return InvalidObject;
    const Route route(*body, event);
    const Running running(route);
    CommandTrip trip(event);
    return Delivery{route, *body, targetOnly, trip}.run(event);
}

// Gives null for an id that isn't in the table, such as the 0 of an empty Handler or one already
// removed, and for a target that is gone.
std::shared_ptr<HandlerBody> findHandler(std::uint64_t id) {
    const auto target = targetsOfHandlers().find(id);
    const ObjectBody* body = target == targetsOfHandlers().end() ? nullptr : findObject(target->second);
    if (!body) return nullptr;
    for (const auto& handler : body->handlers)
        if (handler->id == id) return handler;
    return nullptr;
}

}  // namespace

void forgetHandlers(ObjectBody& body) {
    for (const auto& handler : body.handlers) targetsOfHandlers().erase(handler->id);
    const auto last = std::move(body.handlers);  // their functions may call back in when they go
    body.handlers.clear();
}

}  // namespace Internal

Status send(const Event& event, EventTarget target) { return Internal::sendAlong(event, target, false); }
Status sendOnlyTo(const Event& event, EventTarget target) { return Internal::sendAlong(event, target, true); }

Handler Handler::install(EventTarget target, std::span<const EventKind> kinds, HandlerFunction function) {
    Handler handler;
    Internal::ObjectBody* body = Internal::onMainThread() ? Internal::findObject(target.id()) : nullptr;
    if (!body || !function) return handler;
    // Counted up before use, so 0 stays free to mean no handler.
    static std::uint64_t last = 0;
    handler.number = ++last;
    body->handlers.push_back(std::make_shared<Internal::HandlerBody>(
        Internal::HandlerBody{last, target.id(), {kinds.begin(), kinds.end()}, std::move(function)}));
    Internal::targetsOfHandlers()[last] = target.id();
    return handler;
}

Status Handler::addKinds(std::span<const EventKind> kinds) const {
    const auto handler = Internal::findHandler(number);
    if (!handler) return HandlerNotFound;
    for (const EventKind what : kinds)
        if (!handler->wants(what)) handler->kinds.push_back(what);
    return NoError;
}

Status Handler::removeKinds(std::span<const EventKind> kinds) const {
    const auto handler = Internal::findHandler(number);
    if (!handler) return HandlerNotFound;
    std::erase_if(handler->kinds,
                  [&](EventKind what) { return std::find(kinds.begin(), kinds.end(), what) != kinds.end(); });
    return NoError;
}

Status Handler::remove() {
    // The number is cleared even when nothing is found. The local pointer, like the one held by a
    // running delivery, keeps the function alive until after the erase, so a handler can remove
    // itself.
    const auto handler = Internal::findHandler(std::exchange(number, 0));
    if (!handler) return HandlerNotFound;
    Internal::targetsOfHandlers().erase(handler->id);
    // The object needs no test: findHandler has just reached the handler through it.
    std::erase(Internal::findObject(handler->target)->handlers, handler);
    return NoError;
}

}  // namespace Platform
