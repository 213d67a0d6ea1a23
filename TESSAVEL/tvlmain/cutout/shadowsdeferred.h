#pragma once

// Cutouts that are placed or changed in the front document while this lives get their shadows at its end, so
// that each falls on all the others. They must be marked by then. Of several that nest, the outermost counts.
// After a cancel the shadows wait for the user to ask for them.
class ShadowsDeferred {
public:
    ShadowsDeferred();
    ~ShadowsDeferred();
    ShadowsDeferred(const ShadowsDeferred&) = delete;
    ShadowsDeferred& operator=(const ShadowsDeferred&) = delete;

    double shareBefore() const { return casts ? 0.75 : 1; }  // of the time that all takes together

private:
    const bool casts;
};
