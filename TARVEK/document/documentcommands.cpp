/*
 * Carries out and updates the commands of a document's window from one table. Each row joins a
 * code to an action and, where needed, to a condition and the two icons of a switch; the same
 * condition enables the item and guards the action. Actions that change the view end by showing it
 * anew, while those that write files ask for a name in a sheet and work later, in its callback,
 * with the worker at rest. A code without a row is returned as not handled, so that the
 * application can take it.
 */
#include <algorithm>
#include <span>

#include "platform/filedialog.h"
#include "platform/icon.h"
#include "platform/input.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/document/grounddialog.h"
#include "tarvek/document/materialsdialog.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/files/exportmodel.h"
#include "tarvek/files/renderfiles.h"
#include "tarvek/palette/viewparampanel.h"
#include "tarvek/view/navigation.h"
#include "zuvcore/messages.h"

using namespace Platform;

struct CTarvekDoc::CommandRow {
    Code id;
    void (*act)(CTarvekDoc& document);
    bool (*canAct)(const CTarvekDoc& document) = nullptr;  // null: always
    // Of a switch, for the toolbar: the icon when it is on, and when it is off.
    int onIcon = 0, offIcon = 0;
    bool (*isOn)(const CTarvekDoc& document) = nullptr;
};

std::span<const CTarvekDoc::CommandRow> CTarvekDoc::commandRows() {
    using Doc = CTarvekDoc;
    constexpr auto hasGround = [](const Doc& d) { return d.hasGroundPlane(); };
    // Static, so that the rows' lambdas can use it without a capture and stay convertible to
    // function pointers.
    static constexpr auto step = [](Doc& d, bool forward) {
        // Either Option key makes the step a large one.
        const bool isLarge = currentModifiers() & (OptionKey | RightOptionKey);
        StepAlong(d.view, forward, isLarge);
        d.showNewView();
    };
    static constexpr auto goTo = [](Doc& d, const ShownView& shown) {
        // The view goes in first, because setRenderSize may already draw the windows.
        d.view = shown.view;
        if (shown.size) TheApp().setRenderSize(*shown.size);
        d.showNewView(false);
    };
    // Static, since the returned span and findCommand's pointers point into it. VUMO and pVMX
    // differ only in the last argument of the save, and so do VUMP and pVMP; these four share one
    // preference key.
    static const CommandRow rows[] = {
        {"VUMO"_code,
         [](Doc& d) {
             d.askForFile(7009, L".vmx", "VUMO"_code,
                          [](Doc& doc, const auto& path) { RenderDepthImageFile(doc, path, false); });
         }},
        {"pVMX"_code,
         [](Doc& d) {
             d.askForFile(7009, L".vmx", "VUMO"_code,
                          [](Doc& doc, const auto& path) { RenderDepthImageFile(doc, path, true); });
         }},
        {"VUMP"_code,
         [](Doc& d) {
             d.askForFile(7010, L".vmp", "VUMO"_code,
                          [](Doc& doc, const auto& path) { RenderPanoramaFile(doc, path, false); });
         }},
        {"pVMP"_code,
         [](Doc& d) {
             d.askForFile(7010, L".vmp", "VUMO"_code,
                          [](Doc& doc, const auto& path) { RenderPanoramaFile(doc, path, true); });
         }},
        {"XPRT"_code, [](Doc& d) { d.askForFile(7011, L".xml", "XPRT"_code, ExportModelFiles); }},
        {"Advm"_code,
         [](Doc& d) {
             AdvanceToModel(d.view, TheApp().renderSize());
             d.showNewView();
         }},
        {"Nfwd"_code, [](Doc& d) { step(d, true); }},
        {"Nbck"_code, [](Doc& d) { step(d, false); }},
        {"Shad"_code,
         [](Doc& d) {
             // isOn reads the same flag, so the toolbar icon follows on the next update.
             d.view.shadows = !d.view.shadows;
             d.showNewView();
         },
         nullptr, 805, 825, [](const Doc& d) { return d.view.shadows; }},
        {"Smth"_code,
         [](Doc& d) {
             d.view.smooth = !d.view.smooth;
             d.showNewView();
         },
         nullptr, 806, 826, [](const Doc& d) { return d.view.smooth; }},
        {"wMod"_code, [](Doc& d) { PanelViewWholeModel(d); }},
        {"lCen"_code,
         [](Doc& d) {
             // Only the target is reset; the rest of the view stays.
             d.view.target = {};
             d.showNewView();
         }},
        {"aGnd"_code, [](Doc& d) { EditGroundPlane(d); }, [](const Doc& d) { return !d.hasGroundPlane(); }},
        {"rGnd"_code, [](Doc& d) { d.removeGroundPlane(); }, hasGround},
        {"tGnd"_code, [](Doc& d) { d.hasGroundPlane() ? d.removeGroundPlane() : EditGroundPlane(d); },
         nullptr, 820, 800, hasGround},
        {"eMat"_code, [](Doc& d) { EditMaterials(d); }},
        {"tbar"_code, [](Doc& d) { d.toggleToolbar(); }},
        {"pVue"_code, [](Doc& d) { goTo(d, d.history.previous(d.view, TheApp().renderSize())); },
         [](const Doc& d) { return d.history.hasPrevious(d.view); }},
        {"nVue"_code, [](Doc& d) { goTo(d, d.history.next(TheApp().renderSize())); },
         [](const Doc& d) { return d.history.hasNext(); }},
    };
    return rows;
}

const CTarvekDoc::CommandRow* CTarvekDoc::findCommand(Code id) {
    const auto rows = commandRows();
    const auto found = std::ranges::find(rows, id, &CommandRow::id);
    return found == rows.end() ? nullptr : &*found;
}

// Tells only that there is a row, not that it can act now. The application asks this to disable
// such commands when no document's window has answered.
bool CTarvekDoc::carriesOut(Code command) { return findCommand(command); }

Status CTarvekDoc::processCommand(const Event& event) {
    const CommandRow* row = findCommand(event.valueOr(Params::Command, {}).id);
    if (!row) return EventNotHandled;
    // Keeps the document until the action is over, even if that gives up the list's handle.
    const Zuv::Handle<CTarvekDoc> alive(this);
    // A command that can't act now still counts as handled, so it doesn't go on to the
    // application.
    if (!row->canAct || row->canAct(*this)) row->act(*this);
    return NoError;
}

Status CTarvekDoc::updateCommand(const Event& event) {
    const CommandStatus status(event);
    if (status.isDisabled) return NoError;
    const CommandRow* row = findCommand(status.id());
    if (!row) return EventNotHandled;
    if (row->isOn && status.toolbarItem)
        status.toolbarItem.setIcon(Icon::numbered(row->isOn(*this) ? row->onIcon : row->offIcon));
    if (status.id() == "tbar"_code)
        MenuItem(status.command.menu, status.command.item)
            .setText(Zuv::MessageText(showsToolbar() ? 7008 : 7007));
    return status.enable(!row->canAct || row->canAct(*this));
}

void CTarvekDoc::askForFile(std::uint32_t title, const wchar_t* extension, Code preferenceKey, SaveJob job) {
    FileDialogOptions options;
    options.title = Zuv::MessageText(title);
    options.preferenceKey = preferenceKey;
    options.folder = file.parent_path();
    options.sheetParent = window;
    options.fileName = baseName + extension;
    options.extensions = {extension};
    // The handle keeps the document alive while the sheet is open, and job is copied, as run() can
    // return before the user has chosen.
    options.callback = [document = Zuv::Handle<CTarvekDoc>(this), job](FileDialog& dialog,
                                                                       FileDialogStep step) {
        // The callback is called at other steps too; only the last one, with Save chosen and a
        // file named, starts the job.
        if (step != FileDialogStep::Terminate || dialog.action() != FileAction::Save ||
            dialog.files().empty())
            return;
        TheApp().whileWorkerRests([&] { job(*document, dialog.files().front()); });
    };
    FileDialog::saveFile(options).run();
}
