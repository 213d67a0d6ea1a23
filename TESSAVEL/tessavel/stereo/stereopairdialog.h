#pragma once

#include "toolkit/checkcontrol.h"
#include "toolkit/eventhandler.h"
#include "toolkit/measurefields.h"
#include "toolkit/numberfields.h"
#include "tvlmain/stereo/stereopair.h"

class VumoDocument;

// Asks how a stereo pair is to be made. One for the program; it keeps the answers.
class StereoPairDialog : public EventHandler {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 6, 7, 8};  // of its interface file

    ~StereoPairDialog() override;

    bool run(const VumoDocument& document);  // false when the user has cancelled
    const StereoSettings& settings() const { return accepted; }

private:
    bool makeWindow();
    void load(const VumoDocument& document);
    void refresh();     // what depends on the way in which the angle is given, and the distance
    void readFields();  // into `edited`

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    Platform::Status processCommand(const Platform::Event& event);

    // The user clicks something in the document to look at. The dialog keeps the mouse from the document, so
    // it hands it on meanwhile.
    void pickDepth();
    class DepthPicker;

    StereoSettings accepted, edited;
    const VumoDocument* document = nullptr;  // while it runs
    bool agreed = false;

    Platform::Window window;
    RadioControl layout;
    CheckControl byAngle, bySeparation;
    DoubleControl angle;
    DistanceControl separation, distance;
    TextControl separationUnit, distanceUnit;
};
