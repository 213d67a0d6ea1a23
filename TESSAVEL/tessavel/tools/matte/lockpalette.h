#pragma once

#include "tessavel/documentwindow/pointpick.h"
#include "tessavel/tools/matte/setmatte.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/comboboxcontrol.h"
#include "toolkit/controltable.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/nsslist.h"

// The names of materials that the material lock admits.
class MatteMaterialList final : public NSSList {
public:
    MatteMaterialList() : NSSList(false) {}
    void refresh();
    void removeSelected();

private:
    std::wstring rowText(int item) override;
    void rebuildRows(Items& items) override;
};

// The settings of the locks: what each of them takes for alike, and the list of materials.
class LockPalette final : public DraggableWindow, private ToolboxWatcher {
public:
    LockPalette();
    ~LockPalette() override;
    void place();  // beside the locks
    void saveState();

    void updateControls();
    bool isPicking() const { return picker.isPicking(); }  // materials, from the picture
    void materialsChanged(const VumoDocument& document);   // of the one in front, perhaps

    MatteSettings& record() { return MattePanel()->settings.matte; }
    void apply() { MattePanel()->settings.apply(); }
    static std::span<const ControlRow<LockPalette>> controlRows();
    static std::vector<int> controlIds();  // of its interface file

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void toolboxChanged() override { updateControls(); }
    void doCommand(Platform::Code command);
    void enableList();
    void fillMaterialMenu();
    void togglePick();

    // Adds the materials that the user clicks, one after the other until he ends it.
    struct MaterialPicker final : PointPicker {
        explicit MaterialPicker(LockPalette& itsPalette) : palette(itsPalette) {}
        void start();
        void pressed(const PickPlace& place) override;
        void moved(const PickPlace& place) override;
        void ended(const PickPlace& place, Pick how) override;
        LockPalette& palette;
    };

    BoundControls<LockPalette> controls{*this};
    MatteMaterialList materials;
    AnyControl add, remove, pick;
    ComboBoxControl name;
    MaterialPicker picker{*this};
    bool isMenuStale = true;
};
