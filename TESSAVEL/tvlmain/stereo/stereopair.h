#pragma once

#include "zuvcore/geometry.h"

class VumoDocument;

// How the user wants stereo pairs. Kept while the program runs.
struct StereoSettings {
    enum Mode { ByAngle, BySeparation };
    enum Layout {
        TwoLayers,      // one for each eye
        RedGreenBlue,   // one to be seen through coloured glasses: red from the left eye, green and blue from
                        // the right one
        RedGreen_Blue,  // red and green from the left eye, blue from the right one
    };

    Zuv::Angle angle = Zuv::Angle::fromDegrees(0.5);  // between both eyes' ways to what they look at
    double eyeSeparation = 75;                        // millimetres
    double convergence = 0.5;                         // where that is, between the near and the far depth
    bool choosesConvergence = true;                   // for each document, until the user has chosen it
    Mode mode = ByAngle;
    Layout layout = TwoLayers;

    // The angle between each eye's way and the middle's.
    Zuv::Angle halfAngle(const VumoDocument& document) const;

    // The same place in millimetres from the eye. A document without any depth keeps what there is.
    double convergenceDistance(const VumoDocument& document) const;
    void setConvergenceDistance(const VumoDocument& document, double millimetres);
};

// Half way to the far depth. Land to the horizon reaches for miles: where half of the picture is far nearer,
// it is in the middle of that.
double UsualConvergence(const VumoDocument& document);

// Adds one or two layers that show the document as two eyes would see it. When the user cancels they hold
// what was done so far.
void CaptureStereoPair(VumoDocument& document, StereoSettings::Layout layout, Zuv::Angle halfAngle,
                       double convergenceDepth);
