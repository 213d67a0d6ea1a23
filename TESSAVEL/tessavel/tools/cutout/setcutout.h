#pragma once

#include "platform/textblock.h"
#include "tessavel/tools/panesections.h"
#include "tessavel/tools/toolimage.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/cutout/cutout.h"

// The settings of the cutout tool, and what it places: pictures and models or, with settings of their own,
// texts. Both kinds share shadow, offset and style.
class CSetCutout final : public CToolStyle {
public:
    CSetCutout() : CToolStyle(L"Cutout") { reset(true); }
    ~CSetCutout() override { save(); }

    void apply();
    void reset(bool all);  // all: also which kind it places
    void load();
    void save() const;

    bool isText = false;
    CutoutSettings imageSettings, textSettings;
    CutoutSource imageSource, textSource;

    bool showsFrame = false;  // the preview, around the picture

    // Of the kind that it places now.
    CutoutSettings& current() { return isText ? textSettings : imageSettings; }
    const CutoutSettings& current() const { return isText ? textSettings : imageSettings; }
    const CutoutSource& source() const { return isText ? textSource : imageSource; }

    // Those of a placed cutout. What is placed next is like it.
    void takeSettings(const CutoutSettings& settings, bool text, const CutoutSource& source);
    // Has the tool take over a style, and leaves it so.
    void settingsFromStyle(StyleItem& style, CutoutSettings& settings, bool& text, CutoutSource& source);

    // ---- Single settings. Each is in force after apply

    void setTextMode(bool text);
    void setText(const std::wstring& text);
    void setFont(const Platform::FontChoice& font);
    Platform::FontChoice font() const;
    void setThickness(double millimetres);  // of a text; 0 is flat

    // Another file's picture takes on the size of the one before.
    void installSource(const std::wstring& file, const CutoutSource& source, const CutoutSourceInfo& info);
    void setAlphaThreshold(float threshold);

    void setSize(double millimetres);
    void setMeasure(int measure);                                // CutoutSettings::Measure
    void setScale(double CutoutSettings::*scale, double value);  // and the linked ones
    void setReflected(bool CutoutSettings::*axis, bool on);      // the hook stays on what it shows
    void setHookType(int type);                                  // cutouthook.h
    void setHookPoint(const Zuv::Point<3>& hook);                // pixels, or units of the model
    void setName(const std::wstring& text);

    // Has both kinds take on what they share.
    template <class Value>
    void setShared(Value CutoutSettings::*member, Value value) {
        imageSettings.*member = textSettings.*member = value;
    }

private:
    void loadRecord(bool text);
    void shareFrom(const CutoutSettings& settings);
};

// What the tool places: texts, or pictures and models.
void SetCutoutKind(bool text);
bool IsTextCutout();

// The tool's panel.
class SetCutout final : public ImagePanel {
public:
    static void registerViews();

    SetCutout() : ImagePanel(L"Cutout", PanelKind::Tool) {}
    ~SetCutout() override;

    void apply() override;
    void reset(bool all) override { settings.reset(all); }
    void load() override;
    void save() override { settings.save(); }
    std::function<void()> copySettings() override {
        return CopyOf(settings.isText, settings.imageSettings, settings.textSettings, settings.imageSource,
                      settings.textSource);
    }
    bool readFilesAgain() override;
    void showSettings() override;
    Zuv::Handle<RasterTexture> image() override { return settings.source().image; }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }
    void attachAdvancedPane(Platform::View pane) override;
    void attachToolbar(Platform::View toolbar) override;

    static std::span<const ControlRow<SetCutout>> toolbarRows();  // these three in cutoutrows.cpp
    static std::span<const ControlRow<SetCutout>> advancedRows();
    static std::span<const PaneSection<SetCutout>> sectionRows();

    // While the user types the text that is placed, he looks in the picture how it will stand: puts in force
    // what is in the field so far. False when he doesn't.
    bool takeTextBeingTyped();
    void pickColour(RgbPixel CutoutSettings::*colour);
    void showBackgroundMenu(Platform::Point where);  // of the preview

    CSetCutout settings;
    CutoutSettings& record() { return settings.current(); }

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    ImportPurpose imagePurpose() const override { return ImportPurpose::Cutout; }
    void takeImage(RasterImport& loaded) override;
    void turnToImages() override { SetCutoutKind(false); }
    void chooseFont();

    BoundControls<SetCutout> controls{*this};
    PaneSections<SetCutout> sections;
    Platform::Window toolbar, advanced;
    Platform::View shownToolbar, shownPane;  // what holds their controls now
};

inline SetCutout* CutoutPanel() { return PanelAs<SetCutout>(PanelIndex::Cutout); }
