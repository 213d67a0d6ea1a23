/*
 * Asks which materials to work on, in a dialog with a list of them. The list passed in is both the
 * offer and the result: choose runs the dialog and replaces it only after acceptance. The export
 * variant starts with everything selected and also asks whether to write a single file.
 */
#include "tarvek/files/materialselector.h"

#include "tarvek/app/viewerpreferences.h"
#include "tarvek/document/materiallist.h"
#include "toolkit/alerts.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/modaldialog.h"

using namespace Platform;

namespace {

class MaterialSelector : public ModalDialog {
public:
    MaterialSelector(const char* windowName, std::vector<Zuv::Material*> shown)
        : ModalDialog("tarvek", windowName), materials(std::move(shown)) {
        list.attach(window, 1);
        list.setMaterials(materials);
    }
    const std::vector<Zuv::Material*>& chosen() const { return selection; }

protected:
    // The selection is copied when the user accepts, and an empty one is refused with an alert.
    bool accept() override {
        constexpr std::uint32_t nothingSelected = 21381;
        selection = list.selectedMaterials();
        if (selection.empty()) AlertMessage(nothingSelected, AlertKind::Caution);
        return !selection.empty();
    }

    MaterialList list;

private:
    Status handleEvent(HandlerCall& call, const Event& event) override {
        // Events other than commands give 0 here, which matches neither code, and go on to
        // ModalDialog.
        const Code command = event.is(Events::CommandProcess) ? event.valueOr(Params::Command, {}).id : 0;
        if (command != "sAll"_code && command != "sInv"_code) return ModalDialog::handleEvent(call, event);
        if (command == "sAll"_code) {
            list.selectAll();
        } else {
            // This leaves exactly the hidden materials selected, whatever was selected before: a
            // row is toggled where its selection differs from the hidden flag. A selected visible
            // one goes off, an unselected hidden one goes on. Items count from 0 but rows from 1.
            for (int i = 0; i < int(materials.size()); ++i)
                if (list.isItemSelected(i) != materials[std::size_t(i)]->hidden) list.toggleRow(i + 1);
        }
        return NoError;
    }

    const std::vector<Zuv::Material*> materials;
    std::vector<Zuv::Material*> selection;
};

class ExportSelector final : public MaterialSelector {
public:
    explicit ExportSelector(const std::vector<Zuv::Material*>& shown)
        : MaterialSelector("ExportModel", shown) {
        list.selectAll();
        oneFile.attach(window, 2);
        oneFile.setChecked(Preferences().exportOneFile);
    }

private:
    // The preference changes only once the selection has been accepted, so a cancelled dialog
    // leaves it alone.
    bool accept() override {
        if (!MaterialSelector::accept()) return false;
        Preferences().exportOneFile = oneFile.isOn();
        return true;
    }
    CheckControl oneFile;
};

template <class Dialog>
bool choose(Dialog&& dialog, std::vector<Zuv::Material*>& materials) {
    if (!dialog.run()) return false;
    materials = dialog.chosen();
    return true;
}

}  // namespace

bool ChooseMaterials(std::vector<Zuv::Material*>& materials) {
    return choose(MaterialSelector("PartialVumo", materials), materials);
}
bool RunExportSelector(std::vector<Zuv::Material*>& materials) {
    return choose(ExportSelector(materials), materials);
}
