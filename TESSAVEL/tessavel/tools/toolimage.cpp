#include "tessavel/tools/toolimage.h"

#include "platform/eventkinds.h"
#include "tessavel/import/rasterimportdialog.h"
#include "tessavel/tools/urldialog.h"
#include "toolkit/alerts.h"
#include "tvlmain/texture/cubetexture.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"

using namespace Platform;

// Of any other picture a panorama would show pieces, and nothing in some directions.
bool ImagePanel::accepts(const RasterImport& loaded) const {
    constexpr std::uint32_t notACube = 10032, whatItNeeds = 90162;
    const ImportPurpose purpose = imagePurpose();
    const auto raster = loaded.raster();
    if ((purpose != ImportPurpose::CubeTexture && purpose != ImportPurpose::CubeGrain) || !raster ||
        HasSixFaces(raster->width, raster->height))
        return true;
    AlertText(Zuv::MessageText(notACube), Zuv::MessageText(whatItNeeds), AlertKind::Caution);
    return false;
}

void ImagePanel::chooseImage(Code folderKey) {
    const auto chosen = Zuv::MakeHandle<RasterImportDialog>(folderKey, imagePurpose());
    if (chosen->run() && accepts(*chosen)) takeImage(*chosen);
}

void ImagePanel::fetchImage(std::wstring address) {
    if (AskForURL(address)) loadImage(address);
}

void ImagePanel::loadImage(const std::wstring& pathOrUrl) {
    const auto image = Zuv::MakeHandle<RasterImport>(imagePurpose());
    if (image->load(pathOrUrl) && accepts(*image)) takeImage(*image);
}

Status ImagePanel::handleEvent(HandlerCall&, const Event& event) {
    const bool enters = event.is(Events::ControlDragEnter);
    if (!enters && !event.is(Events::ControlDragReceive)) return EventNotHandled;
    const auto files = event.valueOr(Params::Files, {});
    const bool canDrop = CanImportDrag(files, false, imagePurpose());
    // Several pictures are refused here: else the program would open them as documents.
    if (!canDrop && files.size() < 2) return EventNotHandled;
    if (enters) event.set(Params::AcceptsDrop, canDrop);
    if (enters || !canDrop) return NoError;
    const auto image = Zuv::MakeHandle<RasterImport>(imagePurpose());
    if (image->load(Zuv::TextFromPath(files.front())) && accepts(*image)) {
        turnToImages();
        takeImage(*image);
    }
    return NoError;  // also when it can't be read: else the program would open it as a document
}
