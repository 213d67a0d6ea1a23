#include "toolkit/zuvhiobject.h"

using namespace Platform;

ZuvHIObject::ZuvHIObject(Object made) : object(made) { installHandler(object, {}); }

Status ZuvHIObject::registerSubclass(const std::string& classId, const std::string& baseId,
                                     Construct construct) {
    return registerClass(classId, baseId,
                         [construct](HandlerCall& call, const Event& event, void* instance) -> Status {
                             auto* const object = static_cast<ZuvHIObject*>(instance);
                             if (event.is(Events::ObjectConstruct)) {
                                 Object made;
                                 if (const Status status = event.get(Params::ConstructedObject, made))
                                     return status;
                                 Status error = NoError;
                                 ZuvHIObject* const constructed = construct(made, error);
                                 if (!error) event.set(Params::Instance, constructed);
                                 return error;
                             }
                             if (event.is(Events::ObjectInitialize)) {
                                 const Status status = call.callNext(event);
                                 return status || !object ? status : object->initialise(event);
                             }
                             if (event.is(Events::ObjectDestruct)) delete object;
                             return EventNotHandled;
                         });
}
