#pragma once

#include "platform/runloop.h"
#include "tessavel/materials/materiallist.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/textcontrol.h"
#include "zuvcore/handle.h"

class MacVumoDocument;

// The palette with the materials of the front document.
class CWndMatInfo final : public DraggableWindow {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 6};  // of its interface file

    CWndMatInfo();
    ~CWndMatInfo() override;

    void place();
    void saveState();

    // The document's materials have changed. Others than the front one don't matter. Once the present event
    // is done, the list follows: many can change in one, and a click into the list, which ends the typing of
    // a name, is to find its row where it was.
    void materialsChanged(const VumoDocument& document);
    void forget(const VumoDocument& document);  // it is going

    CMatListBox& list() { return materials; }

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    bool doCommand(Platform::Code command);  // false for those that aren't its own
    void updateControls();
    void refreshNow();

    Zuv::Handle<MacVumoDocument> shownDocument() const;  // null: none
    void rename();
    void recolour();
    void merge();
    void editLink();
    void edited(MacVumoDocument& document);

    CMatListBox materials;
    AnyControl nameLabel, colourButton, mergeButton, linkButton;
    TextControl name;
    Platform::Timer refreshSoon{[this] { refreshNow(); }};
};

void UpdateMaterialsWindow(const VumoDocument& document);  // after a change of them: see DocumentChanged
