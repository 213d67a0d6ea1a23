#pragma once

#include <optional>
#include <string>
#include <vector>

#include "tessavel/stylebrowser/itempicture.h"
#include "tessavel/stylebrowser/stylelistowner.h"

// The cells of an icon table: what each shows and where. Small ones have no names below their pictures.
class IconCells {
public:
    explicit IconCells(bool areSmall) : small(areSmall) {}

    struct Cell {
        Zuv::Handle<StyleItem> item;
        bool isSelected = false;
    };
    std::vector<Cell> cells;
    void fill(const StyleItems& items);  // none selected

    // ---- Places, in a table of that width that isn't scrolled

    int side() const { return small ? 50 : 100; }
    int columns(double width) const;
    double height(double width) const;
    Platform::Rect frame(int index, double width) const;
    // Both decode the picture when it hasn't been seen yet.
    Platform::Rect pictureFrame(int index, double width);
    Platform::Rect nameFrame(int index, double width);  // empty for small cells

    // The cell whose picture, name or the gap between them lies there; -1 for none.
    int cellAt(Platform::Point where, double width);

    void draw(Platform::Context& context, int index, double width);
    // All of the name when it doesn't fit.
    std::wstring cutName(int index) const;

private:
    struct Look {
        ItemPicture picture;
        Platform::Size size;
        std::wstring name;
        int nameWidth = 0;
    };
    const Look& look(int index);

    const bool small;
    std::vector<std::optional<Look>> looks;  // of the cells, once they came into view
};
