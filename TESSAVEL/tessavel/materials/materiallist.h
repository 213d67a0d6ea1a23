#pragma once

#include <cstdint>
#include <vector>

#include "toolkit/nsslist.h"

class VumoDocument;

// The materials of one document by name, each with its colour. Those with a link are bold. Items are the ids.
class CMatListBox final : public NSSList {
public:
    CMatListBox();

    void setDocument(const VumoDocument* document);  // null: none. To be told before the document goes.
    const VumoDocument* document() const { return shown; }
    // After any change of the document's materials. The selection stays on those that it was on, unless there
    // are more or fewer now.
    void refresh(bool clearSelection);

    std::vector<std::uint16_t> selectedMaterials();  // in the order of their rows

private:
    void rebuildRows(Items& items) override;
    std::wstring rowText(int item) override;
    bool rowIsEmphasised(int item) override;
    void drawRowLead(Platform::Rect& row, Platform::Context& context, int item,
                     const Platform::Colour& background) override;

    const std::wstring nameless;
    const VumoDocument* shown = nullptr;
    bool rowsStale = true;
};
