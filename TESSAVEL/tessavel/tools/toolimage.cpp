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
    const bool enters = event.is(Events::ControlDragEnter);
    if (!enters && !event.is(Events::ControlDragReceive)) return EventNotHandled;
    const auto files = event.valueOr(Params::Files, {});
    const bool accepts = CanImportDrag(files, false, imagePurpose());
    // Several pictures are refused here: else the program would open them as documents.
    if (!accepts && files.size() < 2) return EventNotHandled;
    if (enters) event.set(Params::AcceptsDrop, accepts);
    if (enters || !accepts) return NoError;
    const auto image = Zuv::MakeHandle<RasterImport>(imagePurpose());
    if (image->load(Zuv::TextFromPath(files.front()))) {
        turnToImages();
        takeImage(*image);
    }
    return NoError;  // also when it can't be read: else the program would open it as a document
}
