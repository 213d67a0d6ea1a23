#pragma once

#include <filesystem>
#include <vector>

#include "platform/status.h"
#include "tvlmain/document/document.h"
#include "zuvcore/handle.h"

class RasterImport;
class VumoView;
enum class DocumentOperation : int;
namespace Platform {
class FileDialog;
struct FileDialogOptions;
}  // namespace Platform

// A document as the program has it open: with its windows and its file. It lives until its last window is
// closed.
class MacVumoDocument : public VumoDocument, public Zuv::Handlable {
public:
    MacVumoDocument();                                            // without a file
    explicit MacVumoDocument(const std::filesystem::path& file);  // still to be read
    ~MacVumoDocument() override;

    // Only the windows show what the user did: it was changed, or what he has saved was overwritten by
    // somebody else.
    bool isModified() const;
    void setModified(bool modified) override;  // by him; and marks the windows

    int revert();             // to its file, or to how it was made; asks nothing, and returns the status
    bool mayRevert();         // asks when that would lose something
    bool mayTakeNewerFile();  // asks whether to drop what the windows show for what the file holds now

    bool isSameFile(const std::filesystem::path& file) const;
    int untitledNumber();                       // takes the lowest free one on first use
    bool getUntitledNumber(int& number) const;  // false when it has a file, or no number yet

    // ---- Windows

    // The first is the main window's.
    const std::vector<Zuv::Handle<VumoView>>& views() const { return openViews; }
    Zuv::Handle<VumoView> openView();  // null when it can't be made
    void removeView(const VumoView& view);
    VumoView* showWindow();  // the main one
    void closeWindows();     // asks nothing
    void dropWindows();      // the program ends

    void invalidateViews(int changes);  // those that show one of the channels; 0: all
    // Has all views but one show what was changed in the document since the last call, and these channels.
    // When nothing was, they are all drawn anew.
    void updateViews(const VumoView* except, bool discardBackingStores, bool relayout, int channels = 0);

    // ---- Closing and saving. A close, save or question that is under way for the whole program goes on, or
    // ends, with what becomes of this document: see CTessavelApp::documentClosed.

    bool canCloseWindow();     // for the close box: asks itself when changes would be lost
    Platform::Status close();  // asks first when it is unsaved
    bool isClosing() const { return closing; }
    void cancelClose() { closing = false; }
    // To its file. Where that isn't possible it asks for another one, and says so.
    Platform::Status save(bool* startedSaveAs);
    Platform::Status saveAs();
    // Asks nothing. The document goes by that file from now on. Returns the status: the user knows of a
    // failure, and the document is as before.
    int saveTo(const std::filesystem::path& file);

    void importRaster();  // a picture or another document as new layers, from a file to be chosen
    void addImported(RasterImport& loaded);

private:
    int changedChannels();
    void clearChanged(int channels);

    int write(DocumentOperation operation, const std::filesystem::path& file);  // returns the status
    void prepareDialog(Platform::FileDialogOptions& options);
    void saveChangesAnswered(Platform::FileDialog& dialog);
    void saveAsAnswered(Platform::FileDialog& dialog);
    void goOn();    // the changes are saved, or may go
    void cancel();  // the user has thought better of it, or it can't be done

    std::vector<Zuv::Handle<VumoView>> openViews;
    bool modified = false;         // since it was read or saved
    bool savedBeyondUndo = false;  // what undo doesn't take back has been saved since it was read
    bool closing = false;          // a question about it is open
    bool choosingFile = false;     // the question where to save it is open
    bool windowsClose = false;     // nothing is to be asked any more
    int number = 0;
};
