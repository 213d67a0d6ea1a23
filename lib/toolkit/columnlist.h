#pragma once

#include "platform/helptag.h"
#include "toolkit/columnheader.h"
#include "toolkit/nsslist.h"

// A list with several columns under a header, or whose rows open to show those that belong to them. The
// derived class has a text for each cell in place of one for the row:
//
//     class Books : public ColumnList {
//         std::wstring cellText(int item, Platform::Code column) override { … }
//         Branch branch(int item) override { return {.level = chapters[item].depth, .opens = true}; }
//         void openBranch(int item, bool open) override { … setRowCount(…); }
//     };
class ColumnList : public NSSList {
public:
    enum class Titles { Shown, Hidden };  // without titles the first column is as wide as the list
    explicit ColumnList(Titles itsTitles);
    ~ColumnList() override;

    Platform::Status create() override;
    Platform::View outerView() const override { return outer; }

    void setColumns(std::vector<ListColumn> columns);
    int columnWidth(Platform::Code column) const;  // 0 when it isn't there
    bool setColumnWidth(Platform::Code column, int width);

protected:
    virtual std::wstring cellText(int item, Platform::Code column) = 0;
    // The room for a picture before the text, as wide as it is high.
    virtual bool hasCellPicture(int /*item*/, Platform::Code /*column*/) { return false; }
    virtual void drawCellPicture(Platform::Context&, const Platform::Rect&, int /*item*/,
                                 Platform::Code /*column*/) {}
    // What the help tag tells besides the text that doesn't fit.
    virtual std::wstring cellNote(int /*item*/, Platform::Code /*column*/) { return {}; }

    struct Branch {
        int level = 0;
        bool opens = false, isOpen = false;
    };
    virtual Branch branch(int /*item*/) { return {}; }
    virtual void openBranch(int /*item*/, bool /*open*/) {}

    Platform::Status keyDown(const Platform::Event&, char32_t character, std::uint32_t modifiers) override;
    Platform::Status clickPart(int part, int item) override;
    int partAtPoint(const Platform::Rect& row, Platform::Point where, int item) override;

    ColumnHeader header;

private:
    static constexpr int TrianglePart = 1;

    std::wstring rowText(int item) final { return cellText(item, header.columns().front().id); }
    void drawRowContent(Platform::Context& context, Platform::Rect row, int item,
                        const Platform::Colour& background) final;
    void drawTriangle(Platform::Context& context, const Platform::Rect& row, const Branch& drawn) const;
    // What of the cell is left for picture and text.
    Platform::Rect cellContent(std::size_t column, const Platform::Rect& row, const Branch& of) const;
    Platform::HelpContent helpAt(Platform::Point where, Platform::Rect& about);
    void layOut();

    const Titles titles;
    Platform::View outer;
    Platform::Control sideways;  // the scroll bar, while the columns are wider than the list
    Platform::Handler handlers[2];
};
