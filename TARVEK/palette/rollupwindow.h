#pragma once

#include <array>
#include <memory>
#include <string>

#include "platform/context.h"
#include "platform/control.h"
#include "platform/window.h"
#include "tarvek/palette/settingssection.h"

// The sections, from top to bottom.
enum class PaletteSection { Info, ViewParams, Thumbnails, Stereogram, Lights };

// The palette's window: strips with the sections' titles, under each what it holds while it is unfolded. It
// is as high as that, or as the workspace allows, with a scroll bar then.
class RollupWindowImp : public EventHandler {
public:
    RollupWindowImp();
    ~RollupWindowImp() override;

    Platform::Window window;

    void placeAtScreenEdge();
    bool isExpanded(PaletteSection section) const { return of(section).expanded; }
    void expand(PaletteSection section, bool expanded);
    void refresh(PaletteSection section);
    void restoreState();  // unfolds what was unfolded last time
    void saveState() const;

private:
    struct Section {
        std::unique_ptr<SettingsSection> contents;
        std::wstring text;
        Platform::View title, pane;
        bool expanded = false;
    };
    const Section& of(PaletteSection section) const { return sections[std::size_t(section)]; }

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void drawTitle(const Section& section, Platform::Context& context) const;

    void relayout();       // after sections have changed their height, or the workspace its own
    void placeSections();  // one under the other, from the scroll position
    void scroll(int part);
    void scrollTo(int position);
    int contentHeight() const;

    std::array<Section, 5> sections;
    Platform::Control scrollBar;
    int scrollPosition = 0;
};
