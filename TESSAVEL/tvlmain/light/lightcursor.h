#pragma once

#include "tvlmain/light/lightapplicator.h"
#include "tvlmain/pseudocursor/pseudocursor.h"

// Shows the light that a click would set there or, during a stroke, its end.
class LightCursor final : public PseudoCursor {
public:
    explicit LightCursor(const Zuv::Handle<LightApplicator>& itsTool) : tool(itsTool) {}
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    const Zuv::Handle<LightApplicator> tool;
};
