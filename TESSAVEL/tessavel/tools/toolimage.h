#pragma once

#include <optional>
#include <string>

#include "tessavel/tools/toolui.h"
#include "tvlmain/import/rasterimport.h"

// The panel of a tool that works with a picture: the user chooses its file, names its address on the web, or
// drops it on the tool's settings. Whatever can't be read leaves the tool as it is, and the user is told.
class ImagePanel : public CToolUI {
protected:
    using CToolUI::CToolUI;

    virtual ImportPurpose imagePurpose() const = 0;
    virtual void takeImage(RasterImport& loaded) = 0;
    // Before a dropped one is loaded: the tool may be of a type that has no use for it.
    virtual void turnToImages() = 0;

    void chooseImage(Platform::Code folderKey);  // the dialog remembers its folder under the key
    void fetchImage(std::wstring address);       // offers this one, unless it is a path

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

private:
    void loadImage(const std::wstring& pathOrUrl);
};

// For the events of the class ControlClass that tell of files dragged there. Accepts a single
// picture; the file once it has been dropped.
Platform::Status AcceptImageDrag(const Platform::Event& enter, ImportPurpose purpose);
std::optional<std::wstring> DroppedImage(const Platform::Event& receive, ImportPurpose purpose);
