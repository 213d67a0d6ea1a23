#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/context.h"
#include "platform/event.h"
#include "platform/view.h"

struct ListColumn {
    Platform::Code id = 0;
    std::wstring title;
    int width = 100, minimumWidth = 0;
};

// The columns of a list and the titles above them, whose right edges the user drags.
class ColumnHeader {
public:
    static constexpr int Height = 16;

    ColumnHeader();  // of no width as yet
    ColumnHeader(const ColumnHeader&) = delete;
    ~ColumnHeader();
    Platform::View view() const { return bar; }

    void setColumns(std::vector<ListColumn> shown);
    const std::vector<ListColumn>& columns() const { return all; }
    bool setWidth(Platform::Code id, int width);  // false when that is less than the column's minimum
    double totalWidth() const;
    // How far the list is scrolled to the right: columns begin so much farther to the left.
    double origin() const { return left; }
    void scrollTo(double origin);

    // The part of a row that belongs to the column.
    Platform::Rect cell(std::size_t column, const Platform::Rect& row) const;

    // A small triangle beside the title says by what the rows are sorted.
    void showSorted(Platform::Code column, bool descending);

    std::function<void()> widthsChanged;
    std::function<void(Platform::Code column)> titleClicked;

private:
    Platform::Status handleEvent(const Platform::Event& event);
    Platform::Status track(Platform::Point from);
    void drag(int edge, int wanted);  // to that width, within limits
    void draw(Platform::Context& context) const;
    Platform::Code titleAt(Platform::Point where) const;  // 0 beside all
    int edgeAt(double x) const;                           // the column whose right edge it is, or -1
    void changed();                                       // places where the cursor tells of an edge

    Platform::View bar;
    Platform::Handler handler;
    std::vector<ListColumn> all;
    std::vector<std::uint64_t> edges;
    double left = 0;
    Platform::Code sorted = 0;
    bool isDescending = false;
};
