#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/window.h"

namespace Platform {

class FileDialog;

// What the user decided.
enum class FileAction { None, Cancel, Open, Save, SaveChanges, DontSaveChanges, Review, Discard };

// When the dialog calls. An asking dialog calls only for the last two.
enum class FileDialogStep {
    Customize,       // tell by setCustomArea how much room the program's own controls need
    Start,           // the dialog is there: move the controls into its area
    AdjustArea,      // the area has its place
    FormatSelected,  // in the pop-up menu
    UserAction,      // the user has decided: action()
    Terminate,       // the dialog is gone, whatever happened; always the last call
};

struct FileDialogOptions {
    std::wstring title;   // none: "Open" or "Save As"
    std::wstring action;  // on the button that agrees; none: "Open" or "Save"
    std::wstring message;
    Code preferenceKey = 0;        // under which the dialog remembers its folder; 0: not at all
    std::filesystem::path folder;  // shown as long as it remembers none
    Window sheetParent;            // the dialog hangs on it; none: it blocks the whole program
    std::function<void(FileDialog& dialog, FileDialogStep step)> callback;

    // Opening files
    bool multiple = false;
    // True shows the file; folders always show.
    std::function<bool(const std::filesystem::path& file)> filter;

    // Saving a file
    std::wstring fileName;              // proposed
    std::vector<std::wstring> formats;  // the pop-up menu's items, no menu when there are none
    int format = 0;                     // the chosen one
    // Added to a name without one, with its dot: one for all formats or each.
    std::vector<std::wstring> extensions;
    // Why the file may not be written, for the user; nothing when it may. The dialog stays for another name.
    std::function<std::wstring(const std::filesystem::path& file)> refusal;
};

// A dialog about files. The object can be forgotten while the dialog shows.
class FileDialog {
public:
    static FileDialog chooseFiles(const FileDialogOptions& options);
    // The one that it shows counts when none in it is selected.
    static FileDialog chooseFolders(const FileDialogOptions& options);
    static FileDialog saveFile(const FileDialogOptions& options);
    // "Save changes to the document “name” before closing?" - SaveChanges, DontSaveChanges or Cancel.
    static FileDialog askSaveChanges(const FileDialogOptions& options, bool quitting);
    // "You have 3 documents with unsaved changes." - Review, Discard or Cancel.
    static FileDialog askReviewDocuments(const FileDialogOptions& options, int count);

    // A sheet's run returns at once; otherwise it returns after Terminate.
    Status run();
    void close();  // as Cancel does

    FileAction action() const;
    // The chosen ones; when saving, the one to write.
    const std::vector<std::filesystem::path>& files() const;

    std::wstring fileName() const;
    void setFileName(const std::wstring& name);
    int format() const;

    // The program's own controls, between the list of files and the buttons.
    void setCustomArea(Size size);
    View customView() const;  // from Start on, to add views to

    struct Parts;

private:
    explicit FileDialog(std::shared_ptr<Parts> shared) : parts(std::move(shared)) {}
    std::shared_ptr<Parts> parts;
};

}  // namespace Platform
