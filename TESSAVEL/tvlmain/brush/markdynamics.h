#pragma once

#include "zuvcore/random.h"

// A random variant of a colour: what changes.
enum class JitterMode { Rgb = 0, Hls = 1, Hue = 2, Lightness = 3, Saturation = 4, Count };

// What makes the marks of a stroke differ, whichever tool lays them.
struct MarkDynamics {
    bool useDynamics = false;  // without it nothing of the rest counts

    int spreadPercent = 0;     // marks stray by up to so much of their size,
    int twist = 0;             // turn by up to so many degrees, 0 to 180, to either side,
    int colourSpread = 0;      // vary in colour by up to so much,
    int colourSpreadType = 0;  // a JitterMode,
    int sizeSpread = 0;        // and in size by up to so many percent: not those of the painter

    enum FadeType : int { NoFade, FadeAtRandom, FadeByLength, FadeTypeCount };
    int fadeType = NoFade;
    int dynamicOpacity = 50;  // what marks lose of their opacity at random, in percent
    int fade = 1000;          // the pixels over which a stroke fades out or, negative, in

    // What the pen's pressure changes. The painter's marks neither shrink nor soften.
    bool opacity = true;
    bool shrink = false;
    bool soften = false;

    void dropUnused();  // as they hold for the work
    // Of a mark that lies so many pixels after the stroke's beginning.
    float opacityAt(double travelled, float pressure, Zuv::QuickRandom& chance) const;
};
