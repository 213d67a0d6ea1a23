#pragma once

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
    // Before it takes a dropped one: the tool may be of a type that has no use for it.
    virtual void turnToImages() = 0;

    void chooseImage(Platform::Code folderKey);  // the dialog remembers its folder under the key
    void fetchImage(std::wstring address);       // offers this one, unless it is a path
    void loadImage(const std::wstring& pathOrUrl);

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

private:
    bool accepts(const RasterImport& loaded) const;  // tells the user why not
};
