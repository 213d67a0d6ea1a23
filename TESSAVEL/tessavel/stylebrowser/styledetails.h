#pragma once

#include <vector>

#include "tessavel/stylebrowser/stylelistowner.h"
#include "toolkit/imagecontrols.h"
#include "toolkit/textcontrol.h"

class TsvStyle;

// The part of the style browser that tells what is selected: name, description and web address, which can be
// changed there, and of a style all that it sets. It scrolls when it is lower than that.
class DetailsPaneControl : public AnyControl {
public:
    static std::vector<int> controlIds();

    Platform::Status attach(Platform::Window window, int controlId) override;

    double neededWidth() const;  // with its scroll bar

    // What several items have in common; nothing for none.
    void show(const StyleItems& items);

    TextControl name, description, url;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void placePane();
    void showStyle(TsvStyle& style);
    void showTool(TsvStyle& style);
    void showLocks(TsvStyle& style);
    void showColourAndTexture(TsvStyle& style);
    void showGrainFogAndBlend(TsvStyle& style);

    Platform::View scroller, frame;
    double width = 0, height = 0;  // as the interface file has them
    double scrolled = 0;

    UserPaneControlSet commandPart, stylePart;
    TextControl command, summary, colourAmount, textureAmount, blend, fade;
    ImageAndTagControl tool, locks[4], colour, texture, grain, fog;
    AnyControl apply, update;
};
