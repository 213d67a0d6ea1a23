#pragma once

#include "platform/errors.h"
#include "zuvcore/extent.h"

// What the user has set in the viewer's dialogs and palettes. Main thread only, but for the delay of the
// progress window, which nothing changes while the program runs.
struct ViewerPreferences {
    bool facetLoops = true;    // of DXF drawings
    bool useInsUnits = false;  // of DXF drawings; kept, and not asked for
    bool exportOneFile = false;
    bool renderWhite = false;  // all surfaces, whatever their materials
    bool frontClip = true;
    bool viewWholeModel = true;  // a model's first view; else the first one that its file names
    bool showThumbwheels = true;
    bool useAspect = true;              // pictures take the shape of a named view
    bool ignoreMaterialGroups = false;  // of 3DS files

    // In degrees: light runs on between faces that meet at less than this.
    int thfSmoothing = 30, dxfSmoothing = 30, skpSmoothing = 30;
    int clipFactor = 300;  // how far the camera sees, in percent of the scene's radius; 100 at least

    bool expandInfo = true, expandViewParams = true, expandNamedViews = false, expandLights = true;
    bool expandStereogram = false, expandThumbnails = false;
    bool showSettings = true;  // the palette
    bool showToolbar = true;
    int progressDelay = 25;  // in tenths of a second

    friend bool operator==(const ViewerPreferences&, const ViewerPreferences&) = default;
};

ViewerPreferences& Preferences();          // reads them on first use
Platform::Status SaveViewerPreferences();  // all of them, into the file

// Where the settings palette stands. False when it has never been placed.
bool GetSettingsExtent(Zuv::IntExtent& extent);
void SetSettingsExtent(const Zuv::IntExtent& extent);
