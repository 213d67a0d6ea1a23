#include "tessavel/tools/toolimage.h"

#include "platform/eventkinds.h"
#include "tessavel/import/rasterimportdialog.h"
#include "tessavel/tools/urldialog.h"
#include "zuvcore/pathtext.h"

using namespace Platform;

void ImagePanel::chooseImage(Code folderKey) {
    const auto chosen = Zuv::MakeHandle<RasterImportDialog>(folderKey, imagePurpose());
    if (chosen->run()) takeImage(*chosen);
}

void ImagePanel::fetchImage(std::wstring address) {
    if (AskForURL(address)) loadImage(address);
}

void ImagePanel::loadImage(const std::wstring& pathOrUrl) {
    const auto image = Zuv::MakeHandle<RasterImport>(imagePurpose());
    if (image->load(pathOrUrl)) takeImage(*image);
}

Status ImagePanel::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::ControlDragEnter)) return AcceptImageDrag(event, imagePurpose());
    const auto dropped = event.is(Events::ControlDragReceive) ? DroppedImage(event, imagePurpose())
                                                              : std::optional<std::wstring>();
    if (!dropped) return EventNotHandled;
    turnToImages();
    loadImage(*dropped);
    return NoError;  // also when it can't be read: else the program would open it as a document
}

Status AcceptImageDrag(const Event& enter, ImportPurpose purpose) {
    const auto files = enter.valueOr(Params::Files, {});
    if (files.empty() || !CanImportDrag(files, false, purpose)) return EventNotHandled;
    enter.set(Params::AcceptsDrop, true);
    return NoError;
}

std::optional<std::wstring> DroppedImage(const Event& receive, ImportPurpose purpose) {
    const auto files = receive.valueOr(Params::Files, {});
    if (files.empty() || !CanImportDrag(files, false, purpose)) return {};
    return Zuv::TextFromPath(files.front());
}
