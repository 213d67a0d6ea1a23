#pragma once

#include <functional>

#include "tessavel/colourpicker/pickerpalette.h"
#include "toolkit/anycontrol.h"
#include "toolkit/zuvhiobject.h"

// The colours of the palette, as a grid or as a list with their names. It lies in a scroll view.
class ColourPaletteObject final : public ZuvHIObject {
public:
    static constexpr const char* ClassId = "tessavel.colourpalette";
    explicit ColourPaletteObject(Platform::Object made);

    std::function<void(std::size_t entry)> picked;
    int entryAt(Platform::Point p) const;  // from 0; -1 beside all

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void draw(Platform::Context& context) const;
    int columns() const;
    int visibleRows() const;

    int firstRow = 0;
};

class ColourPaletteControl : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;
    void refresh();  // its colours, or how they are shown

    ColourPaletteObject* object = nullptr;
};

// Shows the picked colour, and can be dragged: onto a colour of the palette to replace it, elsewhere to add
// it.
class DragColourButton : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;
    void setColour(const ColourEx& colour);

    // Where the mouse let it go, on the workspace; a click when it wasn't dragged.
    std::function<void(Platform::Point where, bool click)> dropped;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void track(Platform::Point start);

    ColourEx colour = ColourEx::fromRgb(1, 1, 1);
};
