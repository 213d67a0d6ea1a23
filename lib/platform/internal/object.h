#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/object.h"

// What stands behind the layer's references, and how events find their way among it.
namespace Platform::Internal {

struct HandlerBody;

// The body of a window, view, menu or other object. It is known by its id from its construction until it is
// disposed of. Only disposeOf ends it; its memory goes later, see there.
class ObjectBody {
public:
    explicit ObjectBody(std::string classId = {});
    virtual ~ObjectBody();
    ObjectBody(const ObjectBody&) = delete;
    ObjectBody& operator=(const ObjectBody&) = delete;

    std::uint64_t id() const { return ownId; }
    const std::string& classId() const { return ownClass; }
    bool isGone() const { return gone; }

    // Whose handlers come after the object's own: the parent of a view, the window of a root view. Null where
    // the application comes next.
    virtual ObjectBody* container() const { return nullptr; }
    // What the object itself wants of an event that its handlers left, before those around it hear of it: a
    // text field its editing commands, a focused view the Tab key.
    virtual Status claim(const Event&) { return EventNotHandled; }
    // What happens to an event that no handler took, and what the end of a handler's callNext reaches.
    virtual Status standard(const Event&) { return EventNotHandled; }

    // What the layer's own base class does for an instance that has just been constructed.
    virtual Status initialise() { return NoError; }
    // Called once, when the object is disposed of and callers don't find it any more: leave the screen,
    // dispose of what it holds.
    virtual void vanish() {}
    // Called when no handler of the object or of its contents runs any more.
    virtual void destroy() { delete this; }

    std::map<std::pair<Code, Code>, std::any> properties;
    std::vector<std::shared_ptr<HandlerBody>> handlers;  // oldest first
    void* instance = nullptr;                            // of a class that the program registered

private:
    friend void disposeOf(ObjectBody&);
    std::uint64_t ownId;
    std::string ownClass;
    bool gone = false;
};

ObjectBody* findObject(std::uint64_t id);  // null when it is gone
Object referenceTo(const ObjectBody& body);
template <class Body>
Body* find(const Object& reference) {
    return dynamic_cast<Body*>(findObject(reference.id()));
}

void disposeOf(ObjectBody& body);
void forgetHandlers(ObjectBody& body);

// For an object of a class that the program registered: lets the class make its instance (construct, then
// initialise), and tells it the end.
Status beginInstance(ObjectBody& body);
void endInstance(ObjectBody& body);

// Calls the function and keeps its exceptions from Qt: they are reported, and the program goes on. Every call
// from Qt into the layer that can reach a handler goes through it.
void reportException(const char* where) noexcept;
// The same for what a user's command has ended with: he is told.
void tellException(const char* where) noexcept;
template <class Function>
void guarded(const char* where, Function&& function) noexcept {
    try {
        function();
    } catch (...) {
        reportException(where);
    }
}
template <class Function>
void guardedCommand(const char* where, Function&& function) noexcept {
    try {
        function();
    } catch (...) {
        tellException(where);
    }
}

}  // namespace Platform::Internal
