/*
 * Keeps a table of the registered classes and runs an event through an object's line of them, from
 * its own class towards the base. Each procedure gets a BaseCall that stands for the classes
 * beneath it, and callNext goes one step further until an id isn't registered, where the layer
 * answers. createObject follows the same line to choose the body, then beginInstance sends
 * construct and initialise; endInstance sends destruct.
 */
#include <map>

#include "platform/eventkinds.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/view.h"

// Classes of objects that the program registers.
namespace Platform {
namespace {

struct ObjectClass {
    std::string base;
    ClassProcedure procedure;
};

auto& classes() {
    // Never destroyed, so that objects which end late in the program's exit still find their
    // classes.
    static auto& all = *new std::map<std::string, ObjectClass>;
    return all;
}

// The pointer stays good: a map's entries don't move when others are added, and nothing here
// erases one.
const ObjectClass* findClass(const std::string& id) {
    const auto found = classes().find(id);
    return found == classes().end() ? nullptr : &found->second;
}

// What is left of an event for a class when its procedure runs: the classes below it.
class BaseCall final : public HandlerCall {
public:
    BaseCall(const std::string& itsBase, void* itsInstance) : base(itsBase), instance(itsInstance) {}
    Status callNext(const Event& event) override { return callClass(base, event, instance); }

    // With B registered on A and A on PlainViewClass, B's procedure runs first, its callNext runs
    // A's, and A's callNext finds no entry and ends in ofLayer.
    static Status callClass(const std::string& id, const Event& event, void* instance) {
        const ObjectClass* found = findClass(id);
        if (!found) return ofLayer(event);
        BaseCall rest(found->base, instance);
        return found->procedure(rest, event, instance);
    }

private:
    // The layer's own base class.
    static Status ofLayer(const Event& event) {
        if (!event.is(Events::ObjectInitialize)) return EventNotHandled;
        auto* body = Internal::findObject(event.valueOr(Params::ConstructedObject, {}).id());
        return body ? body->initialise() : InvalidObject;
    }

    // Refers to the string in the class's table entry, which outlives the call.
    const std::string& base;
    void* const instance;
};

}  // namespace

Status registerClass(const std::string& classId, const std::string& baseId, ClassProcedure procedure) {
    if (!Internal::onMainThread()) return WrongThread;
    if (classId.empty() || classId == PlainViewClass || !procedure) return BadParameter;
    if (findClass(classId)) return ClassExists;
    // A base must be there already, and a class can't name itself, so the line of bases can't form
    // a loop.
    if (!baseId.empty() && baseId != PlainViewClass && !findClass(baseId)) return ClassNotFound;
    classes()[classId] = {baseId, std::move(procedure)};
    return NoError;
}

Status createObject(const std::string& classId, Object& object) {
    if (!Internal::onMainThread()) return WrongThread;
    std::string base = classId;
    while (const ObjectClass* found = findClass(base)) base = found->base;
    // The loop above stops at the first id that isn't registered. If that is classId itself, there
    // is no such class, except for PlainViewClass, which needs no registration.
    if (base == classId && base != PlainViewClass) return ClassNotFound;

    Internal::ObjectBody& body =
        base == PlainViewClass ? Internal::makePlainView(classId) : *new Internal::ObjectBody(classId);
    const Object made = Internal::referenceTo(body);
    if (const Status status = Internal::beginInstance(body)) {
        made.dispose();
        return status;
    }
    object = made;
    return NoError;
}

void* Object::instance(const std::string& classId) const {
    const Internal::ObjectBody* body = Internal::onMainThread() ? Internal::findObject(number) : nullptr;
    if (!body) return nullptr;
    std::string id = body->classId();
    // All classes in the line share one instance, so asking for a base class gives the same
    // pointer as asking for the object's own.
    while (id != classId) {
        const ObjectClass* found = findClass(id);
        if (!found) return nullptr;
        id = found->base;
    }
    return body->instance;
}

namespace Internal {

Status beginInstance(ObjectBody& body) {
    const ObjectClass* own = findClass(body.classId());
    if (!own) return NoError;
    const Route route(&body);
    const Running running(route);
    Event construct(Events::ObjectConstruct);
    construct.set(Params::ConstructedObject, referenceTo(body));
    if (const Status status = BaseCall::callClass(body.classId(), construct, nullptr)) return status;
    // The answer travels back in the event. Without one the instance is null, and endInstance then
    // sends no destruct.
    body.instance = construct.valueOr(Params::Instance, nullptr);
    // The procedure may have disposed of the object during construct.
    if (body.isGone()) return InvalidObject;
    Event initialise(Events::ObjectInitialize);
    initialise.set(Params::ConstructedObject, referenceTo(body));
    return BaseCall::callClass(body.classId(), initialise, body.instance);
}

void endInstance(ObjectBody& body) {
    // Cleared before the call, so a second end finds nothing to do.
    void* instance = std::exchange(body.instance, nullptr);
    if (!instance) return;
    guarded("the end of an object",
            [&] { BaseCall::callClass(body.classId(), Event(Events::ObjectDestruct), instance); });
}

}  // namespace Internal
}  // namespace Platform
