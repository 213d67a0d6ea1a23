#pragma once

#include <optional>

#include "platform/event.h"
#include "platform/geometry.h"
#include "toolkit/eventhandler.h"
#include "tvlmain/program.h"
#include "zuvcore/geometry.h"

class VumoView;

// Settings windows let the user pick a point of a document: a colour, a distance, a plane. A window begins a
// pick and hears of it by events of the program's class, until the user clicks, cancels or does something
// else:
//
//     SampleDown     Hit, Pixel              the mouse went down
//     SampleUpdate   Hit, Document, Pixel    it moved; outside documents there is none
//     SampleEnd      Hit, Reason             1: with a click, 0: for any other cause
//     SampleKey      an arrow key, with its Params::KeyCharacter and KeyModifiers
//
// In the middle two it can read what was hit: see below and GetPickedPoint, GetPickedPlane (program.h).
namespace PickParams {
using namespace Platform;
inline constexpr Platform::Param<bool> Hit{"ok  "_code};  // the pixel is one of the picture's
inline constexpr Platform::Param<VumoDocument*> Document{"SDoc"_code};
inline constexpr Platform::Param<PixelPoint> Pixel{"Spnt"_code};
inline constexpr Platform::Param<int> Reason{"Reas"_code};
}  // namespace PickParams

// False when another pick is under way, which goes on. preset: the front document counts as picked until the
// mouse says more, and the tool's cursor and outline stay. EndPointPick (program.h) ends it.
bool BeginPointPick(Platform::EventTarget target, bool preset);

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

// What the mouse last pointed at in a document, and the pick that is under way. One for the program, owned by
// DocumentViews.
class PointPick {
public:
    bool begin(Platform::EventTarget target, bool preset);
    void end(int reason);
    bool isActive() const { return active; }
    bool keepsToolCursor() const { return active && preset; }
    bool hasTarget() const { return active && target.id(); }

    // Every movement of the mouse over a view.
    void note(Platform::Point where, PixelPoint pixel);
    // What a view that is pointed at or clicked means for the pick; the events above.
    void take(VumoView& view, bool isHit);
    void sendDown();
    void sendMove();
    void sendLeave(PixelPoint pixel);
    Platform::Status sendKey(const Platform::Event& key);
    // From a window that lets the user sample the whole screen.
    void pickFromScreenPoint(Platform::Point where);

    // They are going.
    void forget(const VumoView& view);
    void forget(const VumoDocument& document);

    bool hit = false;
    int displayMode = 1;
    VumoView* view = nullptr;          // of the pick; null until there was one
    VumoDocument* document = nullptr;  // likewise
    ZoomRatio zoom;
    Platform::Point viewPoint;  // of that view; without one, of the workspace
    PixelPoint pixel;

private:
    void send(ProgramEvent kind, VumoDocument* about, PixelPoint where);

    bool active = false, preset = false;
    Platform::EventTarget target;
    Platform::Handler cancelKey;
};
