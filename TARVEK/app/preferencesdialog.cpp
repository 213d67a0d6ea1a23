/*
 * Lets the user edit a copy of the settings and puts it in force only after agreement. A table
 * ties each control's number to one member, and the bound controls read and write the copy through
 * it. An agreed copy replaces the shared settings first and is then written to the file, and the
 * open documents are redrawn if one of three settings has changed.
 */
#include "tarvek/app/preferencesdialog.h"

#include "tarvek/app/tarvekapp.h"
#include "tarvek/app/viewerpreferences.h"
#include "toolkit/alerts.h"
#include "toolkit/controltable.h"
#include "toolkit/modaldialog.h"
#include "zuvcore/messages.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

namespace {

// Works on a copy, which counts when the user agrees.
class PreferencesDialog : public ModalDialog {
public:
    PreferencesDialog() : ModalDialog("tarvek", "Preferences") { controls.bind(window, rows()); }

    // The same dialog may be edited again, so copy and controls start afresh; else values that
    // were cancelled last time would show.
    void edit() {
        edited = Preferences();
        controls.refresh();
        if (!run()) return;
        // Replaces all members, also those without a control, which hold what they held when the
        // dialog opened. The new values stay in force even when saving fails.
        const ViewerPreferences before = std::exchange(Preferences(), edited);
        if (const Platform::Status error = SaveViewerPreferences())
            AlertText(Zuv::MessageText(90002), Zuv::ErrorText(MacErrorToStatus(error, WriteFailed)),
                      AlertKind::Caution);
        if (before.showThumbwheels != edited.showThumbwheels || before.renderWhite != edited.renderWhite ||
            before.frontClip != edited.frontClip)
            TheApp().refreshDocuments();
    }

private:
    using Row = ControlRow<PreferencesDialog>;

    // The member is a template argument, so the lambdas need no capture.
    template <bool ViewerPreferences::*Member>
    static Row check(int id) {
        return Row::check(
            id, [](PreferencesDialog& d) { return d.edited.*Member; },
            [](PreferencesDialog& d, bool on) { d.edited.*Member = on; });
    }
    template <int ViewerPreferences::*Member>
    static Row angle(int id) {
        return Row::integer(
            id, {0, 180, 0, 30}, [](PreferencesDialog& d) { return d.edited.*Member; },
            [](PreferencesDialog& d, int degrees) { d.edited.*Member = degrees; });
    }
    static std::span<const Row> rows() {
        using P = ViewerPreferences;
        // Static, since the returned span points into it. In list 8, item 1 stands for true and
        // item 2 for false.
        static const Row all[] = {
            check<&P::viewWholeModel>(1),
            check<&P::useAspect>(2),
            check<&P::renderWhite>(3),
            check<&P::frontClip>(4),
            check<&P::facetLoops>(5),
            angle<&P::dxfSmoothing>(6),
            angle<&P::thfSmoothing>(7),
            Row::list(
                8, [](PreferencesDialog& d) { return d.edited.ignoreMaterialGroups ? 1 : 2; },
                [](PreferencesDialog& d, int item) { d.edited.ignoreMaterialGroups = item == 1; }),
            check<&P::showThumbwheels>(9),
            angle<&P::skpSmoothing>(10),
            check<&P::exportOneFile>(11),
        };
        return all;
    }

    ViewerPreferences edited;
    BoundControls<PreferencesDialog> controls{*this};
};

}  // namespace

void ShowPreferencesDialog() { TheApp().lasting<PreferencesDialog>().edit(); }
