/*
 * Lets the user point at a document and hands the place to the panel's settings, which take a
 * texture from there. The base class starts and ends the pick, shows its prompt and refreshes the
 * panel; the derived pickers supply what is done with the place. For a drag, the outline is set up
 * on the press and the cut is made at the end, from the pressed pixel to the last one.
 */
#include "tessavel/tools/texture/capturepickers.h"

#include <array>

#include "tessavel/tools/texture/settexture.h"
#include "tvlmain/program.h"
#include "tvlmain/texture/surfacerect.h"

namespace {

// On the surface where the drag began.
class CloneOutline final : public PseudoCursor {
public:
    CloneOutline(VumoDocument& itsDocument, PixelPoint at)
        : document(&itsDocument), start(at), rects(itsDocument, at) {}

    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override {
        // Other documents' views draw nothing, nor does a mouse position for which there is no
        // rectangle.
        const auto rect = &view.document() == document ? rects.to(mouse) : std::nullopt;
        if (!rect) return;
        const std::array corners{rect->at(0, 0), rect->at(rect->width, 0),
                                 rect->at(rect->width, rect->height), rect->at(0, rect->height)};
        // The remainder closes the outline: after corner 3 comes corner 0.
        for (std::size_t i = 0; i < corners.size(); ++i)
            view.drawLine3d(context, corners[i], corners[(i + 1) % corners.size()]);
        view.drawDiamondMarker(context, start);
    }
    bool isDrag() const override { return true; }

private:
    const VumoDocument* const document;
    const PixelPoint start;
    const RectOnSurface rects;
};

}  // namespace

void CapturePicker::toggle() {
    if (isPicking()) return cancel();
    // Another pick may still be running and has to end before this one begins.
    EndPointPick(0);
    if (FrontDocumentView() && begin(cursor)) ShowStatusMessage(prompt);
    panel.updateControls();
}

void CapturePicker::moved(const PickPlace&) { ShowStatusMessage(prompt); }

void CapturePicker::ended(const PickPlace& place, Pick how) {
    if (how != Pick::Cancelled && place.hit && place.document) take(place, how);
    HideProgressWindow();  // after whatever it said last
    panel.updateControls();
}

void ReflectionPicker::take(const PickPlace& place, Pick) {
    panel.settings.capture(*place.document, place.pixel);
}

void ClonePicker::pressed(const PickPlace& place) {
    if (!place.hit || !place.document) return cancel();
    SetPseudoCursor(Zuv::MakeHandle<CloneOutline>(*place.document, place.pixel));
}

void ClonePicker::take(const PickPlace& place, Pick how) {
    // A mere click gives no rectangle, and the two pixels belong together only within one
    // document.
    if (how == Pick::Drag && place.document == pressedAt().document)
        panel.settings.cloneTexture(*place.document, pressedAt().pixel, place.pixel);
}
