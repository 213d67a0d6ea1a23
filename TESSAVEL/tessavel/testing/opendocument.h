#pragma once

#include <cmath>

#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/tests/testroom.h"
#include "tvlmain/document/undobuffer.h"

namespace Testing {

// A document in its window, as after opening: a white corner of a room, or nothing but white.
inline Zuv::Handle<MacVumoDocument> openRoom(const RoomCamera& camera = {}) {
    const auto document = Zuv::MakeHandle<MacVumoDocument>();
    MakeRoom(*document, camera);
    document->paintingState.setUndoBuffer(NewUndoBuffer(*document));
    document->paintingState.undoBuffer()->markSavedState();
    TheApp().addDocument(document);
    document->openView();
    document->setModified(false);
    return document;
}

// Where a pixel of the picture lies on the workspace, in whole points, as the mouse goes.
inline Platform::Point onWorkspace(const VumoView& view, double x, double y) {
    const Platform::Point p = Platform::View::convert(view.pixelToView({x, y}), view.contentView(), {});
    return {std::floor(p.x), std::floor(p.y)};
}

}  // namespace Testing
