#pragma once

#include <functional>
#include <string>

#include "platform/object.h"
#include "platform/view.h"
#include "toolkit/eventhandler.h"

// The base of views that the programs draw and handle themselves, and of what makes the items of a toolbar.
// The layer makes such an object with each view of its class, be it from code (Platform::View::create) or
// from an interface file (viewClass), and ends it with the view.
//
//     class Histogram : public ZuvHIObject {
//     public:
//         explicit Histogram(Platform::Object made) : ZuvHIObject(made) { addEventTypes(…); }
//     …
//     ZuvHIObject::registerSubclass<Histogram>("tessavel.histogram");   // before the first is made
class ZuvHIObject : public EventHandler {
public:
    // Hears of nothing yet: the subclass adds the kinds that it handles.
    explicit ZuvHIObject(Platform::Object made);

    Platform::Object hiObject() const { return object; }
    Platform::View view() const { return Platform::View(object); }

    // The object has all that its base class gives it. An error ends it.
    virtual Platform::Status initialise(const Platform::Event&) { return Platform::NoError; }

    // Null and an error when it can't be made.
    using Construct = std::function<ZuvHIObject*(Platform::Object made, Platform::Status& error)>;
    // An empty base makes a plain object that is no view.
    static Platform::Status registerSubclass(const std::string& classId, const std::string& baseId,
                                             Construct construct);
    // As often as one likes: only the first time counts.
    template <class Subclass>
    static Platform::Status registerSubclass(const std::string& classId,
                                             const std::string& baseId = Platform::PlainViewClass) {
        static const Platform::Status status = registerSubclass(
            classId, baseId,
            [](Platform::Object made, Platform::Status&) -> ZuvHIObject* { return new Subclass(made); });
        return status;
    }

    // The one of a view or other object of that class, or null.
    template <class Subclass>
    static Subclass* of(Platform::Object object, const std::string& classId) {
        return static_cast<Subclass*>(static_cast<ZuvHIObject*>(object.instance(classId)));
    }

private:
    const Platform::Object object;
};
