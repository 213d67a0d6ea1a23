#pragma once

#include <filesystem>
#include <vector>

#include "platform/window.h"
#include "tvlmain/document/document.h"
#include "zuvcore/handle.h"

class VumoView;

// A document as the program has it open: with its windows and its file.
class MacVumoDocument : public VumoDocument, public Zuv::Handlable {
public:
    MacVumoDocument();                                            // without a file
    explicit MacVumoDocument(const std::filesystem::path& file);  // still to be read
    ~MacVumoDocument() override;

    bool isModified() const { return modified; }
    void setModified(bool modified) override;  // and marks the windows

    bool isSameFile(const std::filesystem::path& file) const;
    int untitledNumber();                       // takes the lowest free one on first use
    bool getUntitledNumber(int& number) const;  // false when it has a file, or no number yet

    // The first is the main window's.
    const std::vector<Zuv::Handle<VumoView>>& views() const { return openViews; }
    Zuv::Handle<VumoView> openView();  // null when it can't be made
    void removeView(const VumoView& view);
    VumoView* showWindow();  // the main one
    void closeWindows();     // asks nothing

    void invalidateViews(int changes);  // those that show one of the channels; 0: all
    void updateViews(const VumoView* except, bool discardBackingStores, bool relayout);

    // A close, save or question that is under way for the whole program goes on, or ends, with what becomes
    // of this document: see CTessavelApp::documentClosed.
    bool canCloseWindow();
    Platform::Status close();  // asks first when it is modified
    void cancelClose() { closing = false; }
    Platform::Status save(bool* startedSaveAs);
    Platform::Status saveAs();

private:
    std::filesystem::path file;
    std::vector<Zuv::Handle<VumoView>> openViews;
    bool modified = false;
    bool closing = false;  // a question about it is open
    int number = 0;
};
