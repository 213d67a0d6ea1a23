#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/icon.h"
#include "tessavel/layers/renamefield.h"
#include "toolkit/nsslist.h"

class VumoDocument;
struct DocumentLayer;

// The layers of one document, the top one first, and what the user does to them. Item n is layer n - 1 of the
// document; item 0 is the row of the floating cutouts, which shows when there are some, or when they lie
// below a layer.
//
// Rows are selected, and one layer is the current one, which is painted in.
class LayerListControl : public NSSList {
public:
    LayerListControl();

    void setDocument(VumoDocument* document);  // null: none. To be told before the document goes.
    VumoDocument* document() const { return shown; }
    // After any change of the document's layers. The selection follows the layers that it was on.
    void refresh(bool clearSelection);

    Items selectedItems(bool includeCutoutRow);  // from top to bottom
    void setCurrentRow(int item);

    // What all selected layers share; nothing when they differ or there are none.
    std::optional<int> commonOpacity();  // percent
    std::optional<int> commonBlendItem();

    // ---- Operations (layeroperations.cpp). Each that changes something can be undone.

    bool isCommandEnabled(Platform::Code command);
    // Does nothing when the command isn't enabled. False when nobody here knows it.
    bool doCommand(Platform::Code command);
    // Puts the rows directly above the target's, or below all.
    void moveItems(const Items& dragged, int target, bool belowAll);
    void toggleVisibility(int item);  // of all selected ones when it is one of them
    void rename(int item, const std::wstring& name);
    void setSelectionOpacity(int percent);
    void setSelectionBlendItem(int blendItem);

    void beginRename(int item);  // in its row

private:
    static constexpr int VisiblePart = 1;

    void selectionChanged() override;
    bool dragReorders() override { return true; }
    void drawRowLead(Platform::Rect& row, Platform::Context& context, int item,
                     const Platform::Colour& background) override;
    void drawThumbnail(Platform::Context& context, const Platform::Rect& in, DocumentLayer& layer);
    std::wstring rowText(int item) override;
    void setRowTextColour(Platform::Context& context, int item) override;
    int partAtPoint(const Platform::Rect& row, Platform::Point where, int item) override;
    Platform::Status clickPart(int part, int item) override;
    Platform::Status doubleClick(int part, int item) override;
    Platform::Status keyDown(const Platform::Event& event, char32_t character, std::uint32_t) override;
    void rebuildRows(Items& items) override;

    bool isVisible(int item) const;
    int currentLayerId() const;

    void insertAtBottom();
    void insertAboveSelected();
    void duplicate(bool fromBase);
    void deleteSelected();
    void moveSelected(bool up);
    void editProperties();
    void merge(Platform::Code command);
    // Gives the stack another order, from bottom to top, and says whether the picture may look different.
    bool reorder(const Items& stack, const Items& moved);
    Items stackOrder() const;
    static int itemAfter(const Items& stack, int item);
    void insertLayer(DocumentLayer layer, int index);
    void selectOnlyItems(const Items& items);
    void finish(int label, bool pictureChanged);
    template <class Change>
    void changeSelected(int label, Change change);

    VumoDocument* shown = nullptr;
    bool cutoutRow = false;
    bool rowsStale = false;
    std::vector<int> layerIds;  // of the layers as the rows show them, from the bottom
    Items rowOrder;             // then, from the bottom
    int currentId = 0;          // of the current layer then
    const Platform::Icon eye;
    RenameField renameField;
};
