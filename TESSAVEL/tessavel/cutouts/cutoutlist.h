#pragma once

#include <vector>

#include "platform/icon.h"
#include "toolkit/nsslist.h"
#include "tvlmain/cutout/floatingcutoutimp.h"

// The groups and cutouts of one document as a tree. A group has a triangle that opens and closes it; a cutout
// has boxes for whether it shows and whether it casts a shadow, and its picture.
//
// What is selected is known by the document's cutouts; the list shows it.
class CutoutListControl final : public NSSList {
public:
    CutoutListControl();

    void setCutouts(CFloatingCutoutImp* cutouts);  // null: none. To be told before they go.
    const CFloatingCutoutImp* shownCutouts() const { return shown; }
    void refresh();  // after any change of the tree or the selection
    // The user has selected other rows.
    void takeSelection();

    CutoutListItem* itemAt(Platform::Point where);  // null beside all rows
    std::vector<CutoutListItem*> selectedItems();   // in the order of their rows
    bool hasOneCutoutSelected();                    // and not a group, though that may hold just one

private:
    enum Part { VisiblePart = 1, ShadowPart, OpenPart };

    void drawRowLead(Platform::Rect& row, Platform::Context& context, int item,
                     const Platform::Colour& background) override;
    std::wstring rowText(int item) override;
    void setRowTextColour(Platform::Context& context, int item) override;
    int partAtPoint(const Platform::Rect& row, Platform::Point where, int item) override;
    Platform::Status clickPart(int part, int item) override;
    Platform::Status doubleClick(int part, int item) override;
    Platform::Status keyDown(const Platform::Event& event, char32_t character,
                             std::uint32_t modifiers) override;
    bool dragSelects() override { return false; }
    void rebuildRows(Items& items) override;
    void rowSelected(int row) override;

    CFloatingCutoutImp* shown = nullptr;
    std::vector<Zuv::Handle<CutoutListItem>> rows;  // items count from 0
    const Platform::Icon eye, shadow, missing;
};
