#pragma once

#include <optional>

#include "platform/geometry.h"
#include "platform/window.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/hiding.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

// Where the user points while he picks something.
struct PickPlace {
    bool hit = false;                  // on the picture
    VumoDocument* document = nullptr;  // null outside documents
    PixelPoint pixel;

    Zuv::Point<3> inMillimetres() const;  // of the document's world, on the surface that shows there
};

// Lets the user pick a point of a document: a colour, a distance, a plane. A panel has an object of such a
// class for each thing that it asks for:
//
//     struct AxisPicker final : PointPicker {
//         void ended(const PickPlace& place, Pick how) override { if (how == Pick::Click && place.hit) … }
//     };
//     axisPicker.begin(519);  // until the user clicks, cancels or does something else
//
// Meanwhile GetPickedSample, and GetPickedPoint and GetPickedPlane of program.h, tell what is under the
// mouse.
class PointPicker {
public:
    PointPicker();
    PointPicker(const PointPicker&) = delete;
    PointPicker& operator=(const PointPicker&) = delete;
    virtual ~PointPicker();

    // With the cursor of that number (toolkit/cursors.h), and without the tool's outline: both are back
    // before the pick is told to have ended. False when another pick is under way, which goes on.
    bool begin(int cursor);
    void cancel();  // nothing when it isn't under way
    bool isPicking() const { return picking; }

protected:
    enum class Pick { Cancelled, Click, Drag };

    virtual void pressed(const PickPlace&) {}
    virtual void moved(const PickPlace&) {}        // outside documents, too
    virtual void ended(const PickPlace&, Pick) {}  // a pick that was cancelled has no place
    virtual bool arrowKey(char32_t /*key*/, std::uint32_t /*modifiers*/) { return false; }  // true: used

    const PickPlace& pressedAt() const { return start; }  // where a drag began
    bool isDragging() const;  // the mouse has gone so far since then that it is none of the clicks

private:
    friend class PointPick;
    void press(const PickPlace& place, Platform::Point where);
    void finish(const PickPlace& place, bool withClick);

    bool picking = false;
    int toolCursor = 0;
    std::optional<OutlineKept> outline;
    std::optional<Platform::Point> pressPoint;
    PickPlace start;
};

// For a dialog that blocks the document, once it has begun a pick: lets the mouse through to the front
// document, and returns when the pick has ended.
void LetPick(PointPicker& picker);
// Where it covers as little of that document as it can.
void MoveBesidePicture(Platform::Window dialog);

struct PickedSample {
    bool hit = false;  // else the pixel is outside the picture: black, without depth or material
    VumoDocument* document = nullptr;
    int displayMode = 1;
    ZoomRatio zoom;
    PixelPoint pixel;
    RgbPixel colour;
    std::uint32_t depth = NoDepth;
    std::uint16_t material = 0;
};
// None when nothing was picked yet. The colour is that of the document or, else, what the screen shows there.
std::optional<PickedSample> GetPickedSample(bool fromDocument);

// What is shown under the mouse, also outside documents.
RgbPixel SampleColourUnderCursor();
// The same as a text beside that point of the workspace.
void ShowColourTag(Platform::Point where);
