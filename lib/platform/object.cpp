/*
 * Keeps the table of living objects by number, works out which bodies an event passes, and puts
 * off destroying a body while calls may still use it. Disposing takes the number out of the table
 * at once and lays the body in a grave with a depth. Calls in progress form a chain of Running
 * objects, and as each one ends it destroys the bodies whose depth has been reached. All of it
 * belongs to the main thread and has no locks.
 */
#include "platform/object.h"

#include <algorithm>
#include <cstdio>
#include <thread>
#include <unordered_map>

#include "platform/eventkinds.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/window.h"

namespace Platform::Internal {
namespace {

// Before main there is only the one thread.
const std::thread::id mainThread = std::this_thread::get_id();

// Bodies that wait in a grave are no longer in here, so a lookup by number can't bring them back.
auto& objects() {
    static auto& all = *new std::unordered_map<std::uint64_t, ObjectBody*>;
    return all;
}

// Head of the chain of calls in progress, linked through outer; null when none runs.
Running* innermost = nullptr;

// Disposed of, but code of theirs may still run: until the stack is down to that depth.
struct Grave {
    ObjectBody* body;
    int depth;
};
auto& graves() {
    static auto& all = *new std::vector<Grave>;
    return all;
}

void empty(int depth) {
    // The search starts over after each body, as destroying one may add or remove graves. With
    // graves at depths 1 and 3, empty(2) destroys only the second.
    for (;;) {
        const auto grave =
            std::find_if(graves().begin(), graves().end(), [=](Grave g) { return g.depth >= depth; });
        if (grave == graves().end()) return;
        ObjectBody* body = grave->body;
        graves().erase(grave);  // before its destructor, which may change the list
        body->destroy();
    }
}

// Only the view itself is told: its parents' handlers would take them for their own.
bool isOwnAffair(const Event& event) {
    if (event.eventClass() == Events::ScrollableClass || event.eventClass() == Events::ObjectClass)
        return true;
    if (event.eventClass() != Events::ControlClass) return false;
    constexpr EventKind shared[] = {
        Events::ControlHit,       Events::ControlClick,     Events::ControlContextualClick,
        Events::ControlDragEnter, Events::ControlDragLeave, Events::ControlDragReceive};
    return std::none_of(std::begin(shared), std::end(shared), [&](EventKind kind) { return event.is(kind); });
}

class ApplicationBody final : public ObjectBody {
    Status standard(const Event& event) override { return standardOfApplication(event); }
};

// Stands in for whatever has the focus. Keys have a standard behaviour of their own; other events
// get that of the focused body, or stay unhandled when there is none.
class UserFocusBody final : public ObjectBody {
    Status standard(const Event& event) override {
        if (event.eventClass() == Events::KeyboardClass) return standardOfKey(event);
        ObjectBody* focused = focusedBody();
        return focused ? focused->standard(event) : EventNotHandled;
    }
};

}  // namespace

bool onMainThread() { return std::this_thread::get_id() == mainThread; }

// The first bodies go into a fixed array and only longer routes need the vector; count runs on
// over both.
void Route::add(ObjectBody& body) {
    if (count < near.size())
        near[count] = &body;
    else
        far.push_back(&body);
    count++;
}

void Route::addWithContainers(ObjectBody* body) {
    for (; body; body = body->container()) add(*body);
}

Route::Route(ObjectBody& target, const Event& event) {
    if (isOwnAffair(event)) {
        // The containers are listed although the route stops after the first body: disposeOf looks
        // at the whole list, so they too outlive the event.
        addWithContainers(&target);
        stopCount = 1;
        return;
    }
    if (&target == &userFocusBody()) {
        add(target);
        addWithContainers(focusedBody());
    } else {
        addWithContainers(&target);
    }
    // Refers to the body, not to its place in the list, so it still means the end of the
    // containers after the document's window is added.
    const ObjectBody& last = (*this)[count - 1];
    if (event.eventClass() == Events::CommandClass)
        if (ObjectBody* window = documentAfter(last)) {
            // The index that the window is about to get, hence before add raises the count.
            document = count;
            add(*window);
        }
    // A control in a window gives control, window, application. A route that already ended at the
    // application doesn't get it twice.
    if (&last != &applicationBody()) add(applicationBody());
    stopCount = count;
}

bool Route::has(const ObjectBody& body) const {
    for (std::size_t i = 0; i < count; i++)
        if (&(*this)[i] == &body) return true;
    return false;
}

// The outermost call has depth 1, each inner one a depth more. They must end in reverse order, as
// locals on the stack do.
Running::Running(const Route& itsRoute)
    : route(itsRoute), outer(innermost), depth(innermost ? innermost->depth + 1 : 1) {
    innermost = this;
}

Running::~Running() {
    // Before the graves are emptied: destructors that dispose of more must see the outer call as
    // the innermost, not this one.
    innermost = outer;
    if (!graves().empty()) empty(depth);
}

ObjectBody::ObjectBody(std::string classId) : ownClass(std::move(classId)) {
    static std::uint64_t last = 0;
    // Numbers start at 1 and aren't given out again, so an old reference finds nothing rather than
    // a stranger.
    ownId = ++last;
    objects()[ownId] = this;
}

ObjectBody::~ObjectBody() {
    endInstance(*this);
    // Also serves bodies that are destroyed without disposeOf, which would otherwise have done
    // this already.
    if (!gone) {
        objects().erase(ownId);
        forgetHandlers(*this);
    }
    std::erase_if(graves(), [this](Grave grave) { return grave.body == this; });
}

ObjectBody* findObject(std::uint64_t id) {
    const auto found = objects().find(id);
    return found == objects().end() ? nullptr : found->second;
}

ObjectBody& applicationBody() {
    static auto& body = *new ApplicationBody;
    return body;
}

ObjectBody& userFocusBody() {
    static auto& body = *new UserFocusBody;
    return body;
}

Object referenceTo(const ObjectBody& body) { return Object(body.id()); }

void disposeOf(ObjectBody& body) {
    if (body.gone) return;
    // Set before anything else runs, so that disposing of the same body again on the way returns
    // at once.
    body.gone = true;
    objects().erase(body.ownId);
    forgetHandlers(body);
    // Not before the innermost call is done, whosever it is: it may be walking over the object's neighbours.
    int depth = innermost ? innermost->depth : 0;
    // Goes outwards, so the outermost call that has the body on its route wins: with it on the
    // routes at depths 1 and 3, it waits for 1. On none of them, it waits for the innermost.
    for (const Running* running = innermost; running; running = running->outer)
        if (running->route.has(body)) depth = running->depth;
    // Outside all calls the depth is 0. Calls that vanish sets off start at 1 and so leave this
    // body alone when they end.
    graves().push_back({&body, depth});
    static int vanishing = 0;  // what one disposes of on the way must not empty the other's grave
    vanishing++;
    guarded("the end of an object", [&] { body.vanish(); });
    vanishing--;
    // Nested disposals leave their bodies to the outermost one, which then destroys all that wait.
    if (!innermost && !vanishing) empty(0);
}

void reportException(const char* where) noexcept {
    try {
        // Throws the present exception again to learn its type, so this may be called only while
        // one is being handled; otherwise the program ends.
        throw;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s: %s\n", where, error.what());
    } catch (...) {
        std::fprintf(stderr, "%s: unknown exception\n", where);
    }
}

}  // namespace Platform::Internal

namespace Platform {

bool Object::exists() const { return Internal::onMainThread() && Internal::findObject(number); }

Status Object::dispose() const {
    if (!Internal::onMainThread()) return WrongThread;
    Internal::ObjectBody* body = Internal::findObject(number);
    if (!body) return InvalidObject;
    Internal::disposeOf(*body);
    return NoError;
}

// The pointer leads into the object's own store and is good only until the property is removed or
// the object destroyed.
const std::any* Object::findProperty(Code creator, Code tag) const {
    const Internal::ObjectBody* body = Internal::onMainThread() ? Internal::findObject(number) : nullptr;
    if (!body) return nullptr;
    const auto found = body->properties.find({creator, tag});
    return found == body->properties.end() ? nullptr : &found->second;
}

Status Object::storeProperty(Code creator, Code tag, std::any value) const {
    Internal::ObjectBody* body = Internal::onMainThread() ? Internal::findObject(number) : nullptr;
    if (!body) return InvalidObject;
    // Replaces an earlier value with the same creator and tag.
    body->properties[{creator, tag}] = std::move(value);
    return NoError;
}

Status Object::removeProperty(Code creator, Code tag) const {
    Internal::ObjectBody* body = Internal::onMainThread() ? Internal::findObject(number) : nullptr;
    if (!body) return InvalidObject;
    return body->properties.erase({creator, tag}) ? NoError : PropertyNotFound;
}

}  // namespace Platform
