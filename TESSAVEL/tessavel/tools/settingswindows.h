#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>

#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/textcontrol.h"

// The windows in which the panels of the tools show their settings. They watch the toolbox (toolbox.h) and
// show what belongs to the tool in use.

void ShowAdvancedSettings();  // of tool and effect. These bring the window to the front
void ShowGrainFade();
void ShowColourTexture();
void ShowMattePalette();

bool IsGrainFadeVisible();
bool IsColourTextureVisible();
void ToggleGrainFade();
void ToggleColourTexture();

// A palette of two halves, one above the other. Each has a title and shows one pane at a time, or nothing;
// the window is as high as what it shows.
class DualViewDialog : public DraggableWindow, protected ToolboxWatcher {
public:
    static constexpr int controlIds[] = {1, 101, 102, 201, 202};  // of its interface file

    ~DualViewDialog() override;

    void close();

protected:
    enum Half { Upper, Lower };

    explicit DualViewDialog(const char* windowName);
    // Takes over the contents of a panel's window, hidden. None when the panel has no such window.
    Platform::View addPane(Half half, Platform::Window contents);
    // Each none for a half that shows nothing; an empty title leaves it as it is.
    void arrange(Platform::View upper, Platform::View lower, const std::wstring& title = {});
    // The button beside the half's title, for styles that pass the filter (CollectItems). Before panes come,
    // whose controls may have its number.
    void bindStyles(Half half, int filter);
    void setHalfTitle(Half half, const std::wstring& title) { halves[half].title.setText(title); }

    // The corner of its content where the user has it, also while it stands higher to show whole.
    Zuv::IntPoint placeToKeep() const;

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

private:
    void growTo(int height);
    // When the user closes the window. What he shows in the picture for its panels couldn't be ended there
    // any more, and the next stroke would go on with it.
    virtual void endPicks() {}

    struct Pushed {
        Zuv::IntPoint from, to;
    };
    std::optional<Pushed> pushed;

    struct HalfView {
        TextControl title;
        AnyControl separator, styles;
        Platform::View shown;
    };
    std::array<HalfView, 2> halves;
    AnyControl emptyNote;
};

// Everything that the tool in use can do and its toolbar has no room for; above it the same of the effect.
class AdvancedSettings final : public DualViewDialog {
public:
    AdvancedSettings();
    void place();  // below the toolbar
    void saveState();

private:
    void toolboxChanged() override;

    std::map<const CToolUI*, Platform::View> panes;
    std::map<const CToolUI*, Platform::View> effectPanes;  // of tools, while they lay an effect
};

class GrainFade final : public DualViewDialog {
public:
    GrainFade();
    void place();  // below the colour toolbar
    void saveState();

private:
    void toolboxChanged() override;
    void endPicks() override;
    Platform::View grain, fade;
};

class ColourTexture final : public DualViewDialog {
public:
    ColourTexture();
    void place();  // below the colour toolbar
    void saveState();

private:
    void toolboxChanged() override;
    void endPicks() override;
    Platform::View colour, texture;
};
