/*
 * Two controls that draw a picture, an icon or a colour over what the control draws by itself.
 * Their setters store what to show and ask for a redraw; handleEvent later picks from these fields
 * what to draw. Both need attach first, since it installs the handler for drawing and the setters
 * use the control.
 */
#include "toolkit/imagecontrols.h"

#include <algorithm>
#include <cmath>

#include "platform/context.h"
#include "platform/helptag.h"
#include "platform/imagefile.h"
#include "platform/program.h"

using namespace Platform;

namespace {

// In the middle, made smaller if need be.
void drawFitted(Context& context, const Image& image, const Rect& in) {
    // The 1.0 keeps small images at their size. One of 200 by 100 in a square of 100 gets the
    // scale 0.5, so it is drawn 100 by 50, 25 from the upper and lower edges.
    const double scale = std::min({1.0, in.width / image.width(), in.height / image.height()});
    const double width = std::round(image.width() * scale), height = std::round(image.height() * scale);
    context.drawImage({in.x + std::floor((in.width - width) / 2), in.y + std::floor((in.height - height) / 2),
                       width, height},
                      image);
}

}  // namespace

Status ImageControl::attach(Window window, int controlId) {
    // The handler goes onto the control that this call finds, so it has to succeed first.
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    installHandler(control(), {Events::ControlDraw});
    return NoError;
}

void ImageControl::setImageResource(const std::string& name, bool fitted) {
    ImageFile file;
    readImageFile(resource("icons") / (name + ".png"), file);
    image = file.image;
    fit = fitted;
    control().invalidate();
}

void ImageControl::setImageBytes(std::span<const std::uint8_t> bytes, int width, int height,
                                 bool topRowFirst) {
    if (bytes.empty()) {
        image = {};
    } else {
        // The count is worked out as size_t, so that a large width and height don't overflow an
        // int; the tests before it keep negative numbers out. An image of 2 by 2 needs 12 bytes.
        if (width < 1 || height < 1 || bytes.size() != std::size_t(3) * width * height) return;
        // The image gets its own copy of the bytes; the caller's may go after the call.
        image = Image::owning(
            {bytes.begin(), bytes.end()},
            {.width = width, .height = height, .form = PixelForm::Rgb, .bottomRowFirst = !topRowFirst});
    }
    control().invalidate();
}

void ImageControl::setBackgroundColour(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
    background = Colour::fromBGR(blue, green, red);
    control().invalidate();
}

Status ImageControl::handleEvent(HandlerCall& call, const Event& event) {
    // The control's own drawing comes first, or it would cover the picture.
    const Status status = call.callNext(event);
    Context* const context = event.valueOr(Params::DrawContext, nullptr);
    if (!context) return status;
    const Rect bounds = control().bounds();
    // Only a fitted image stays clear of the frame of this thickness; the background and a
    // stretched image fill the whole bounds.
    const double edge = themeMetric(Metric::ImageWellThickness);
    if (!image) {
        context->setFillColour(background);
        context->fillRect(bounds);
    } else if (fit) {
        drawFitted(*context, image, bounds.inset(edge, edge));
    } else {
        context->drawImage(bounds, image);
    }
    return status;
}

Status ImageAndTagControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    installHandler(control(), {Events::ControlDraw});
    return NoError;
}

// Of icon, image and colour one counts at a time. Each setter empties what it doesn't set, because
// handleEvent looks for an image first, then for an icon, and takes the colour only when both are
// empty.
void ImageAndTagControl::setIcon(const Icon& newIcon, const std::wstring& tag) {
    icon = newIcon;
    image = {};
    changed(tag);
}

void ImageAndTagControl::setImage(const Image& newImage, const std::wstring& tag) {
    image = newImage;
    icon = {};
    changed(tag);
}

void ImageAndTagControl::setColour(std::uint8_t red, std::uint8_t green, std::uint8_t blue,
                                   const std::wstring& tag) {
    colour = Colour::fromBGR(blue, green, red);
    icon = {};
    image = {};
    changed(tag);
}

// The end of each setter: the tag and the picture change together, so the help never speaks of the
// one before.
void ImageAndTagControl::changed(const std::wstring& tag) {
    setHelp(control(), {tag, {}});
    control().invalidate();
}

Status ImageAndTagControl::handleEvent(HandlerCall& call, const Event& event) {
    const Status status = call.callNext(event);
    Context* const context = event.valueOr(Params::DrawContext, nullptr);
    if (!context) return status;
    const Rect bounds = control().bounds();
    if (image) {
        drawFitted(*context, image, bounds);
    } else if (icon) {
        icon.draw(*context, bounds);
    } else {
        // Also what shows before anything has been set.
        context->setFillColour(colour);
        context->fillRect(bounds);
    }
    return status;
}
