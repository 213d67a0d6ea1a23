#pragma once

// How wet paint behaves. Numbers are percent; the tool takes 0 to 100, and styles may hold more.
struct WaterSettings {
    float wetness = 0;            // by how much dry places take more of the pigment than wet ones
    float smear = 90;             // how much each mark drags along of the one before
    bool restore = false;         // on the picture as it was loaded instead of as it is
    float pigment = 20;           // how much of the paint colour is mixed in
    bool pigmentRestore = false;  // the colour where the stroke begins, in the picture as it was loaded
};
