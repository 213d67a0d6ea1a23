/*
 * Gives a test a flat document whose colours come from a function of x and y, and returns the view
 * of its window. The pixels are written before prepareForEditing, and the undo buffer is in place
 * before the view opens.
 */
#pragma once

#include <functional>

#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/undobuffer.h"

namespace Testing {

// Opens a flat document with these pixels, all without depth, in a window of its own.
inline Zuv::Handle<VumoView> ShowPicture(int width, int height,
                                         const std::function<RgbaPixel(int x, int y)>& pixelAt) {
    NewDocumentParams params;
    params.width = width;
    params.height = height;
    params.farDepth = 100;
    const auto document = Zuv::MakeHandle<MacVumoDocument>();
    document->createNew(params);
    TileHandle tile;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) *document->baseColour->pixelForWrite(x, y, tile) = pixelAt(x, y);
    // Lets go of the last tile written before the document is prepared.
    tile = nullptr;
    document->layers.clear();
    document->prepareForEditing();
    document->paintingState.setUndoBuffer(NewUndoBuffer(*document));
    TheApp().addDocument(document);
    return document->openView();
}

}  // namespace Testing
