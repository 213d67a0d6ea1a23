/*
 * Runs a dialog in which the user types an address and a description, or browses for a file to
 * link to. What is shown is also kept in edited, and accept compares the address field with it to
 * tell a browsed file from a typed address. The caller's link is written only when the dialog is
 * agreed to.
 */
#include "tessavel/materials/hotspotlink.h"

#include "tessavel/import/rasterimportdialog.h"
#include "tvlmain/document/document.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

using namespace Platform;

namespace {

// Within the document's folder a path goes from there, so that both can move together.
std::wstring pathFor(const VumoDocument& document, const std::wstring& file) {
    // Without a path of its own the document has no folder to start from, so the file's path stays
    // whole.
    if (document.filePath.empty()) return file;
    std::wstring folder = Zuv::TextFromPath(Zuv::PathFromText(document.filePath).parent_path());
    // The slash at the end keeps /a/room2/x.html from counting as a file within /a/room.
    if (!folder.ends_with(L'/')) folder += L'/';
    return file.starts_with(folder) ? file.substr(folder.size()) : file;
}

}  // namespace

CDlgMatHotLink::CDlgMatHotLink(const MaterialLink& link, const VumoDocument& of)
    : ModalDialog("materials", "MatHotspotLink"), document(of) {
    target.attach(window, 1);
    label.attach(window, 2);
    show(link);
}

void CDlgMatHotLink::show(const MaterialLink& link) {
    edited = link;
    target.setText(link.address);
    label.setText(link.description);
}

bool CDlgMatHotLink::accept() {
    const std::wstring address = Zuv::TrimWhiteSpace(target.getText());
    // Must come before edited is replaced, as it needs the address that was last shown. One
    // changed letter makes the link an ordinary address.
    const bool isFile = edited.isFile && address == edited.address;
    edited = {address, Zuv::TrimWhiteSpace(label.getText()), isFile};
    return true;
}

void CDlgMatHotLink::browse() {
    const auto dialog = Zuv::MakeHandle<RasterImportDialog>("BrHt"_code, ImportPurpose::Link);
    // The description is taken from its field, so what was typed there outlasts the browsing,
    // though it isn't in edited yet.
    if (dialog->run()) show({pathFor(document, dialog->path()), label.getText(), true});
    window.setFocus(target.control());
}

Status CDlgMatHotLink::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::CommandProcess)) {
        const Code command = event.valueOr(Params::Command, {}).id;
        if (command == "hBro"_code) return browse(), NoError;
        if (command == "hClr"_code) return show({}), NoError;
    }
    return ModalDialog::handleEvent(call, event);
}

bool RunMaterialHotspotLink(MaterialLink& link, const VumoDocument& document) {
    CDlgMatHotLink dialog(link, document);
    if (!dialog.run()) return false;
    link = dialog.link();
    return true;
}
