/*
 * Answers what lies under the mouse: colour, depth and material, the point in the world, the plane
 * of the surface, and the colour on the screen. The functions read the one PointPick that
 * DocumentViews owns and change nothing in it, so their answers are as recent as its last update.
 * The display mode of the pick decides which planes of the document are read. GetPickedSample
 * turns to SampleColourUnderCursor when the document's own colour isn't asked for, and
 * ShowColourTag makes a text of the same colour.
 */
#include "platform/helptag.h"
#include "platform/workspace.h"
#include "tessavel/colourpicker/pickerpalette.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/colour/colourex.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/surfacequeries.h"
#include "zuvcore/messages.h"
#include "zuvvumo/channel.h"

// What the document holds where the user has pointed.

using namespace Platform;

namespace {

constexpr int CompositeChannels = CompositeColour | CompositeDepth | CompositeMaterial;
constexpr int BaseChannels = BaseColour | BaseDepth | BaseMaterial;
constexpr int CutoutPlanes = CutoutColour | CutoutDepth | CutoutMaterial;

bool isInside(const VumoDocument& document, PixelPoint p) {
    return p.x >= 0 && p.y >= 0 && p.x < document.width() && p.y < document.height();
}

// The selected cutout's own planes.
template <class Value>
Value cutoutValue(VumoDocument& document, Channel channel, PixelPoint p, Value none) {
    const auto plane = document.channelBitmap(channel);
    // A missing plane and a missing pixel both give none, so the caller chooses what stands for
    // nothing.
    if (!plane) return none;
    TileHandle holder;
    const auto* value = static_cast<const Value*>(plane->pixelForRead(p.x, p.y, holder));
    // The value is copied out while holder still exists.
    return value ? *value : none;
}

}  // namespace

std::optional<PickedSample> GetPickedSample(bool fromDocument) {
    const PointPick& pick = Views().pick;
    if (!pick.document) return {};
    VumoDocument& document = *pick.document;
    const PixelPoint p = pick.pixel;
    const int mode = pick.displayMode;
    PickedSample sample{pick.hit, &document, mode, pick.zoom, p};
    // Outside the picture the defaults stay, and the screen isn't asked either, even if
    // fromDocument is false.
    if (!isInside(document, p)) return sample;

    // The masks are tried in this order, so a mode with both composite and base bits counts as
    // composite.
    if (mode & CompositeChannels) {
        sample.colour = OverWhite(document.compositeColourAt(p.x, p.y));
        sample.depth = document.compositeDepthAt(p.x, p.y);
        sample.material = document.compositeMaterialAt(p.x, p.y);
    } else if (mode & BaseChannels) {
        sample.colour = document.channelColourAt(BaseColour, p.x, p.y);
        sample.depth = document.baseDepthAt(p.x, p.y);
        sample.material = document.baseMaterialAt(p.x, p.y);
    } else if (mode & CutoutPlanes) {
        sample.colour = document.channelColourAt(CutoutColour, p.x, p.y);
        if (fromDocument) {
            sample.depth = cutoutValue<std::uint32_t>(document, CutoutDepth, p, NoDepth);
            sample.material = cutoutValue<std::uint16_t>(document, CutoutMaterial, p, 0);
        }
    } else {
        sample.colour = document.channelColourAt(mode, p.x, p.y);
    }
    if (!fromDocument) sample.colour = SampleColourUnderCursor();
    return sample;
}

PickedPoint DocumentViews::pickedPoint() {
    if (!pick.document) return {};
    VumoDocument& document = *pick.document;
    const PixelPoint p = pick.pixel;
    std::uint32_t depth = NoDepth;
    // For a pixel outside, the projection below is given NoDepth.
    if (isInside(document, p))
        depth = pick.displayMode & BaseChannels ? document.baseDepthAt(p.x, p.y)
                                                : document.compositeDepthAt(p.x, p.y);
    const auto projection = document.projection();
    return {p, depth, projection ? projection->pixelToWorld(p.x, p.y, depth) : Zuv::Point<3>()};
}

Zuv::Plane DocumentViews::pickedPlane() {
    if (!pick.document) return {};
    const PixelPoint p = pick.pixel;
    if (pick.displayMode & BaseChannels) return pick.document->surfacePlaneAt(p.x, p.y, nullptr, true);
    // A cutout that shows at the pixel comes before the surface of the document itself.
    const auto cutout = CutoutShownAt(*pick.document, p);
    return cutout ? cutout->data().planeAt(p.x, p.y) : pick.document->surfacePlaneAt(p.x, p.y);
}

RgbPixel SampleColourUnderCursor() {
    const PointPick& pick = Views().pick;
    Point where = pick.viewPoint;
    if (pick.view) {
        const View content = pick.view->contentView();
        // Has to come before the conversion: the bounds are in the view's own coordinates, and
        // where is then overwritten with the point of the workspace.
        const bool isOnPicture = content.bounds().contains(where) && pick.view->isInPicture(pick.pixel);
        where = View::convert(where, content, {});
        // Where another window lies over the view, the test fails and the colour is read from the
        // screen, as it is outside the picture.
        if (pick.document && isOnPicture && Window::at(where) == pick.view->window())
            return pick.document->channelColourAt(pick.displayMode, pick.pixel.x, pick.pixel.y);
    }
    return ColourEx::toRgbBytes(Workspace::colourAt(where));
}

void ShowColourTag(Point where) {
    // The order must follow that of the models, for the distance from Rgb is the index: Rgb itself
    // takes 10515, the third model after it 10514.
    constexpr std::uint32_t texts[] = {10515, 10516, 10517, 10514};  // by model, with three numbers
    static_assert(std::size(texts) == PickerPalette::ModelEnd - PickerPalette::Rgb);
    const int model = TheApp().lasting<PickerPalette>().model;
    // The colour comes from the pick, while the parameter where just places the tag; so the pick
    // must be brought up to date before the call.
    const auto& numbers = NumbersOf(ColourEx(SampleColourUnderCursor()), model).values;
    const std::wstring text = Zuv::FormatWideString(Zuv::MessageText(texts[model - PickerPalette::Rgb]),
                                                    numbers[0], numbers[1], numbers[2]);
    showHelpTag({where.x + 5, where.y + 4, 1, 1}, text);
}
