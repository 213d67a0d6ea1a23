#pragma once

#include "tessavel/tools/texture/capturedtextures.h"
#include "tessavel/tools/texture/capturepickers.h"
#include "tessavel/tools/texture/texturepicks.h"
#include "tessavel/tools/toolimage.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/texture/textureplacement.h"
#include "tvlmain/texture/texturesettings.h"

// The settings of the texture, its pictures, and where it lies on the document that was painted last.
class CSetTexture final : public CToolStyle, public TexturePlacements {
public:
    CSetTexture();
    ~CSetTexture() override;

    void apply();
    void reset(bool all);  // all: also what it is made of
    void load();
    void save() const;

    TextureSettings texture;
    std::function<void()> copy();  // what is captured meanwhile stays
    bool previewsOutline = false;  // the preview shows where the picture ends

    // What the present settings name, read when it is first asked for. One that can't be read stays away
    // until settings are loaded again.
    const TextureImages& images();
    const TextureImages& presentImages() const { return loaded; }  // while drawing nothing may be read
    bool readImagesAgain();  // if their files were written since; whether there is another one now
    // Takes what was loaded for the present type of texture.
    void takeImage(RasterImport& loaded);
    bool takesCube() const { return texture.type == TextureSettings::CubeMap; }
    ImportPurpose purpose() const {
        return takesCube() ? ImportPurpose::CubeTexture : ImportPurpose::Texture;
    }

    // Take a texture from a document's picture (tvlmain/texture/capturetexture.h).
    void capture(VumoDocument& document, PixelPoint mirror);
    void cloneTexture(VumoDocument& document, PixelPoint first, PixelPoint second);
    const TextureCapture& captured() const { return loaded.captured; }
    void saveCapture();
    bool isCaptureSaved() const { return !capturePath.empty(); }
    void useCapture();  // the saved one as a picture or panorama

    CapturedTextures& cloned() { return clones; }
    bool saveForStyle();  // what a style can't hold without a file; false when the user doesn't want that

    void setHScale(double scale);  // these two change the other one too, if they are linked
    void setVScale(double scale);
    void setReflectX(bool on);  // these two keep the hook on what it shows
    void setReflectY(bool on);
    void setTiled(bool on);  // keeps the size of what it shows

    // The next stroke places the texture anew.
    void forgetPlacement() { placedOn = nullptr, isMoved = false; }

    const VumoDocument* document() override { return placedOn; }
    TexturePlacement placement() override { return placed; }
    PixelPoint start() override { return placedAt; }
    void setPlacement(const TexturePlacement& placement, VumoDocument& document, PixelPoint start) override;

    LaidTexture laid() const { return {texture, placed, placedOn, placedAt}; }
    void lay(const LaidTexture& as);  // and applies it

private:
    TextureImages loaded;
    std::wstring rasterFile, cubeFile;  // what the images were loaded from, or should have been
    std::wstring capturePath;           // where the last capture was saved, if it was
    CapturedTextures clones;
    bool reportsFailures = true;

    const VumoDocument* placedOn = nullptr;  // forgotten when it closes
    TexturePlacement placed;
    PixelPoint placedAt;
    bool isMoved = false;  // by its handles
};

class SetTexture final : public ImagePanel {
public:
    SetTexture();
    ~SetTexture() override;

    void apply() override;
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return settings.copy(); }
    bool readFilesAgain() override { return settings.readImagesAgain(); }
    void showSettings() override;
    bool beginPick(Platform::Code command) override;
    bool canPick(Platform::Code command) const override;
    Zuv::Handle<RasterTexture> image() override;

    Platform::Window createWindows() override;

    static std::span<const ControlRow<SetTexture>> controlRows();  // texturerows.cpp

    CSetTexture settings;
    TextureSettings& record() { return settings.texture; }
    ReflectionPicker reflectionPicker{*this};
    ClonePicker clonePicker{*this};
    TexturePicks picks{*this};
    bool isPicking() const {
        return picks.isPicking() || reflectionPicker.isPicking() || clonePicker.isPicking();
    }

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    ImportPurpose imagePurpose() const override { return settings.purpose(); }
    void takeImage(RasterImport& loaded) override;
    void turnToImages() override;

    BoundControls<SetTexture> controls{*this, [](SetTexture& panel) { return !panel.isPicking(); }};
    Platform::Window window;
    Platform::View brightnessPane;  // which stands below the others
};

inline SetTexture* TexturePanel() { return PanelAs<SetTexture>(PanelIndex::Texture); }

// Before a style takes on these fields of the tools. False when the user has thought better of it: the style
// would have no texture.
bool SaveTextureForStyle(std::uint32_t fields);
