#pragma once

#include "tessavel/tools/toolimage.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/grain/stylegrain.h"

class StyleItem;

// The settings of the grain, and the pictures that it is made of.
class CSetGrain final : public CToolStyle {
public:
    CSetGrain();
    ~CSetGrain() override;

    void apply();
    void reset(bool all);  // all: also what it is made of
    void load();
    void save() const;

    GrainSettings grain;
    std::function<void()> copy();

    // What the present settings name, read when it is first asked for. One that can't be read stays away
    // until settings are loaded again.
    const GrainImages& images();
    bool readImagesAgain();  // if their files were written since; whether there is another one now
    // Takes what was loaded for the present type of grain.
    void takeImage(RasterImport& loaded);
    bool takesCube() const { return grain.type == GrainSettings::Cube; }
    ImportPurpose purpose() const { return takesCube() ? ImportPurpose::CubeGrain : ImportPurpose::Grain; }

    // A library, or a category in one; null for none. Says so when there are no grains in it.
    void setStyles(const StyleItem* item);
    const StyleItem* styles() const;  // null also when it isn't open
    void readStylesAgain() { styleGrain = {}; }

private:
    Zuv::Handle<GrainTool> makeGrain();
    void reportMissingStyles();

    GrainImages loaded;
    std::wstring rasterFile, cubeFile;  // what the images were loaded from, or should have been
    bool reportsFailures = true;
    Zuv::Handle<StyleGrain> styleGrain;
    std::wstring grainLibrary, grainCategory;  // what that was made from
};

class SetGrain final : public ImagePanel {
public:
    SetGrain();
    ~SetGrain() override;

    void apply() override;
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return settings.copy(); }
    bool readFilesAgain() override { return settings.readImagesAgain(); }
    void showSettings() override;
    Zuv::Handle<RasterTexture> image() override;

    Platform::Window createWindows() override;

    static std::span<const ControlRow<SetGrain>> controlRows();

    CSetGrain settings;
    GrainSettings& record() { return settings.grain; }

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    ImportPurpose imagePurpose() const override { return settings.purpose(); }
    void takeImage(RasterImport& loaded) override;
    void turnToImages() override;

    BoundControls<SetGrain> controls{*this};
    Platform::Window window;
};

inline SetGrain* GrainPanel() { return PanelAs<SetGrain>(PanelIndex::Grain); }
