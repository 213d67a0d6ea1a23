#pragma once

// Lines along the edges in the picture, as the edge tool draws them.
struct EdgeSettings {
    enum Type : int { Depth, Material, Colour, TypeCount };

    int type = Depth;
    int lineWidth = 1;  // pixels, 1 to 25

    // Depth: where surfaces bend (order 1), where they end (order 0), or something of both. More k draws
    // more; more kg and kl leave out weaker edges of either sort. All above 0.
    float order = 0.5f, k = 1, kg = 1, kl = 1;

    int colourStep = 25;      // a difference that counts, in levels; above 0
    bool useRestore = false;  // colours of the picture as it was loaded instead of as it is
    bool contours = false;    // sharp lines on the darker side
};
