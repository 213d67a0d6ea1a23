#pragma once

#include <functional>

#include "toolkit/swatchbuttons.h"
#include "tvlmain/stages/pipelinetool.h"

// Buttons with a picture of the texture or the grain that one paints with.
class ToolSwatch : public SwatchButton {
public:
    void setShown(bool shown);  // else the button is blank

protected:
    using Painter = std::function<void(int width, int height, RgbPixel* pixels)>;
    void setPicture(const Painter& paint);  // none: nothing is chosen
    void drawSwatch(Platform::Context& context, const Platform::Rect& in) override;

private:
    Platform::Image picture;
};

class TextureButton : public ToolSwatch {
public:
    void setTexture(const Zuv::Handle<TextureTool>& newTexture);

private:
    void drawSwatch(Platform::Context& context, const Platform::Rect& in) override;
    Zuv::Handle<TextureTool> texture;
};

class GrainButton : public ToolSwatch {
public:
    void setGrain(const Zuv::Handle<GrainTool>& newGrain);

private:
    Zuv::Handle<GrainTool> grain;
};
