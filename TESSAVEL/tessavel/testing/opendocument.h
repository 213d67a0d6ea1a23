#pragma once

#include <cmath>

#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/undobuffer.h"
#include "tvlmain/testing/testroom.h"

namespace Testing {

// Puts a document that is ready into its window, as after opening.
inline void openInWindow(const Zuv::Handle<MacVumoDocument>& document) {
    document->paintingState.setUndoBuffer(NewUndoBuffer(*document));
    document->paintingState.undoBuffer()->markSavedState();
    TheApp().addDocument(document);
    document->openView();
    document->setModified(false);
}

// A white corner of a room.
inline Zuv::Handle<MacVumoDocument> openRoom(const RoomCamera& camera = {}) {
    const auto document = Zuv::MakeHandle<MacVumoDocument>();
    MakeRoom(*document, camera);
    openInWindow(document);
    return document;
}

// A flat picture of these pixels, without depth.
inline Zuv::Handle<MacVumoDocument> openPicture(int width, int height, RgbaPixel (*pixelAt)(int x, int y)) {
    const auto document = Zuv::MakeHandle<MacVumoDocument>();
    document->createNew(BlankParams(width, height, NewDocumentParams::Plan));
    {
        TileBitmapAccess<RgbaPixel> colours(document->baseColour);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) colours.write(x, y, pixelAt(x, y));
    }
    document->layers.clear();
    document->prepareForEditing();
    openInWindow(document);
    return document;
}

// Where a pixel of the picture lies on the workspace, in whole points, as the mouse goes.
inline Platform::Point onWorkspace(const VumoView& view, double x, double y) {
    const Platform::Point p = Platform::View::convert(view.pixelToView({x, y}), view.contentView(), {});
    return {std::floor(p.x), std::floor(p.y)};
}

}  // namespace Testing
