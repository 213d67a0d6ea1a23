#pragma once

#include <vector>

#include "toolkit/eventhandler.h"
#include "toolkit/textcontrol.h"
#include "tvlmain/styles/stylelib.h"
#include "zuvvumo/pixel.h"

// Making the pictures of styles anew, with the tools as each style sets them. The user sees which style it is
// at and can cancel; the tools are then as they were.

// Of a style, or of all in a category or library.
void UpdatePictures(const std::vector<StyleItem*>& items);

// The present tools become the style's settings, under its old name.
void SaveToolsInStyle(TsvStyle& style);

// ---- The background in the pictures of cutouts

std::vector<TsvStyle*> CutoutStyles(const std::vector<TsvStyle*>& among);
bool HasPictureBackground(TsvStyle& style);
RgbPixel PictureBackground(TsvStyle& style);
void SetPictureBackground(const std::vector<TsvStyle*>& cutouts, bool on);
void SetPictureBackground(const std::vector<TsvStyle*>& cutouts, RgbPixel colour);

// The window that tells what it is at.
class UpdateThumbnailsProgressImp final : private EventHandler {
public:
    static constexpr int controlIds[] = {1, 2, 3};  // of its interface file

    UpdateThumbnailsProgressImp();
    ~UpdateThumbnailsProgressImp() override;

    void showStyle(const TsvStyle& style);
    void hide();

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    Platform::Window window;
    TextControl library, category, style;
};
