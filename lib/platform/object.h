#pragma once

#include <any>
#include <compare>
#include <cstdint>
#include <functional>
#include <string>
#include <type_traits>

#include "platform/event.h"

namespace Platform {

class Object;
namespace Internal {
class ObjectBody;
Object referenceTo(const ObjectBody& body);
}  // namespace Internal

// What windows, views and menus have in common: a small reference that outlives its object. Once the object
// is gone, every call does nothing and returns an error, an empty value or false; the reference still serves
// as a key. Objects that nothing else owns last until dispose.
class Object {
public:
    constexpr Object() = default;  // none

    constexpr explicit operator bool() const { return number != 0; }  // refers to something, gone or not
    bool exists() const;
    constexpr std::uint64_t id() const { return number; }
    friend constexpr auto operator<=>(const Object&, const Object&) = default;

    // Gone for callers at once; the memory goes when no handler of it or of its contents runs any more.
    Status dispose() const;

    // Values that callers keep with the object, each under the creator's code and a tag. Reading one that is
    // missing gives PropertyNotFound, one of another type WrongDataSize; value is then left alone.
    template <class T>
    Status getProperty(Code creator, Code tag, T& value) const {
        const std::any* found = findProperty(creator, tag);
        if (!found) return PropertyNotFound;
        const T* typed = std::any_cast<T>(found);
        if (!typed) return WrongDataSize;
        value = *typed;
        return NoError;
    }
    template <class T>
    Status setProperty(Code creator, Code tag, T value) const {
        return storeProperty(creator, tag, std::any(std::move(value)));
    }
    Status removeProperty(Code creator, Code tag) const;

    // The instance of a class registered with registerClass, when the object is of that class.
    void* instance(const std::string& classId) const;

protected:
    constexpr explicit Object(std::uint64_t id) : number(id) {}

private:
    friend Object Internal::referenceTo(const Internal::ObjectBody& body);
    const std::any* findProperty(Code creator, Code tag) const;
    Status storeProperty(Code creator, Code tag, std::any value) const;

    std::uint64_t number = 0;
};

// Classes of objects that the program adds: views of its own, made by name from interface files and code, and
// plain objects such as the delegate of a toolbar. The procedure gets events of the class ObjectClass
// (eventkinds.h): construct, in which it answers with its instance; initialise, which it first passes on to
// the base class; destruct. From then on it gets that instance with each event.
using ClassProcedure = std::function<Status(HandlerCall& call, const Event& event, void* instance)>;

// The base class of views drawn and handled by the program alone.
inline constexpr const char* PlainViewClass = "platform.view";

// No base makes a plain object. Registering an id again gives ClassExists.
Status registerClass(const std::string& classId, const std::string& baseId, ClassProcedure procedure);
// Makes an object of a registered class. What the procedure answers on an error comes back; object stays.
Status createObject(const std::string& classId, Object& object);

}  // namespace Platform

template <>
struct std::hash<Platform::Object> {
    std::size_t operator()(const Platform::Object& object) const noexcept { return object.id(); }
};
