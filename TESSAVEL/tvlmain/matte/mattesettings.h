#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Where painting may go, as the user sets it up. Which of the restrictions hold is the toolbox's affair.
struct MatteSettings {
    enum ColourMode { OneTolerance = 0, EachChannel = 1, HueLightnessSaturation = 2 };

    int planeTolerance = 1;   // percent, 1 to 100
    int angle = 30;           // of surfaces, in degrees, 1 to 90
    bool useRestore = false;  // compare with the base picture, not with the present one
    bool invert = false;      // every restriction refuses what it would admit

    bool useMaterialList = false;  // by names instead of the material under the first pixel
    std::vector<std::wstring> materialPatterns;
    bool includeBackground = false;  // the list admits pixels without material too

    int colourMode = OneTolerance;
    std::uint8_t colourTolerance = 32;
    struct Channel {
        std::uint8_t tolerance = 32;
        bool enabled = true;
    } red, green, blue;
    int hueTolerance = 45;        // degrees
    int lightnessTolerance = 10;  // this and the next in percent
    int saturationTolerance = 10;
    bool hueEnabled = true, lightnessEnabled = true, saturationEnabled = true;
};
