/*
 * Draws one image across a view. CreateImageView registers the class, has the platform make a view
 * of it, then looks up the ImageView object behind that view to give it image and colour.
 */
#include "toolkit/imageview.h"

#include "platform/context.h"
#include "toolkit/zuvhiobject.h"

using namespace Platform;

namespace {

constexpr const char* classId = "toolkit.imageview";

class ImageView final : public ZuvHIObject {
public:
    explicit ImageView(Object made) : ZuvHIObject(made) { addEventTypes({{Events::ControlDraw}}); }

    // Filled in after construction; until then drawing is passed on as not handled.
    Image image;
    Colour colour;

private:
    Status handleEvent(HandlerCall&, const Event& event) override {
        Context* context = nullptr;
        if (event.get(Params::DrawContext, context) || !image) return EventNotHandled;
        context->setFillColour(colour);
        context->drawImage(view().bounds(), image);
        return NoError;
    }
};

}  // namespace

View CreateImageView(const Image& image, const Colour& colour) {
    // Has to come before the view is created by this name.
    ZuvHIObject::registerSubclass<ImageView>(classId);
    View view;
    // An error gives an empty view, which the caller can test for.
    if (View::create(classId, view)) return {};
    auto& made = *ZuvHIObject::of<ImageView>(view, classId);
    made.image = image;
    made.colour = colour;
    return view;
}
