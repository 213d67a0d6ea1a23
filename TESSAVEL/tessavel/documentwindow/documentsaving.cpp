/*
 * Decides whether a document may close, writes it to its file, and brings raster images into it.
 * close() and saveAs() open dialogs whose answers arrive later in saveChangesAnswered() and
 * saveAsAnswered(). Those lead to goOn() or cancel(), which let the application continue with
 * quitting, closing all or saving all, or call it off. The flags closing and choosingFile stand
 * for a question still open, so they are set before a dialog runs and must be cleared on each way
 * out.
 */
#include "platform/alert.h"
#include "platform/filedialog.h"
#include "platform/files.h"
#include "platform/program.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/import/rasterimportdialog.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/writtenfile.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvvumo/documentstatus.h"

// A document on its way out of the program and into its file. Whatever goes wrong counts as "Cancel": the
// document stays open and modified, and so does the program.

using namespace Platform;

namespace {

// Calls the function when the dialog is gone, with what the user decided. The document stays until then.
template <class Answered>
auto whenDone(MacVumoDocument* document, Answered answered) {
    return [document = Zuv::Handle<MacVumoDocument>(document), answered](FileDialog& dialog,
                                                                         FileDialogStep step) {
        // Other steps of the dialog pass without effect, so the answer is handled only at its end.
        if (step == FileDialogStep::Terminate) answered(*document, dialog);
    };
}

void reportFailure(int status) {
    if (status != Cancelled) AlertText(Zuv::ErrorText(status), {}, AlertKind::Caution);
}

void reportFailedSave(int status, const std::filesystem::path& file) {
    constexpr std::uint32_t cantBeSaved = 90016;
    if (status != Cancelled)
        AlertText(Zuv::FormatWideString(Zuv::MessageText(cantBeSaved), displayName(file)),
                  WriteErrorText(status), AlertKind::Caution);
}

// Whoever has written the file meanwhile would lose that.
enum class NewerFile { Replace = 1, Cancel = 2, SaveAs = 3 };
NewerFile askAboutNewerFile(const std::filesystem::path& file) {
    constexpr std::uint32_t hasChanged = 90142, replace = 90143, saveAs = 90144;
    // The cast ties the alert's result to the values of NewerFile: 1 is the default button, 2
    // Cancel and 3 the other button. They must stay in step.
    return NewerFile(
        runAlert({.kind = Alert::Kind::Caution,
                  .message = Zuv::FormatWideString(Zuv::MessageText(hasChanged), displayName(file)),
                  .defaultText = Zuv::MessageText(replace),
                  .cancel = true,
                  .otherText = Zuv::MessageText(saveAs)}));
}

}  // namespace

// Without unsaved changes, a document still counts as modified if its file no longer matches
// fileStamp and it holds saved work, either undoable or beyond undo. Closing it then could lose
// the last copy of that work.
bool MacVumoDocument::isModified() const {
    if (modified) return true;
    const bool hasSavedWork = paintingState.canUndo() || savedBeyondUndo;
    return hasSavedWork && Zuv::IsOutdated(fileStamp, Zuv::PathFromText(filePath), Zuv::WhileAMenuOpens);
}

// The flag stands for work that reverting gives up, so it is cleared only when that has succeeded.
int MacVumoDocument::revert() {
    const int status = runOperation5();
    if (status == 0) savedBeyondUndo = false;
    return status;
}

bool MacVumoDocument::mayRevert() {
    constexpr std::uint32_t fromItsFile = 10400, asNew = 90120;
    if (modified) return AlertMessage(filePath.empty() ? asNew : fromItsFile, AlertKind::CautionWithCancel);
    // Here modified is false, so isModified() can be true only because of the file on disk; that
    // needs a different question.
    return !isModified() || mayTakeNewerFile();
}

bool MacVumoDocument::mayTakeNewerFile() {
    constexpr std::uint32_t hasChanged = 90440;
    return AlertText(
        Zuv::FormatWideString(Zuv::MessageText(hasChanged), displayName(Zuv::PathFromText(filePath))), {},
        AlertKind::CautionWithCancel);
}

// True when the window may go at once: nothing to lose, another view still open, or the windows
// are closing already. Otherwise close() asks, and the window is refused for now; goOn() closes it
// after the answer.
bool MacVumoDocument::canCloseWindow() {
    if (!isModified() || openViews.size() > 1 || windowsClose) return true;
    close();
    return false;
}

void MacVumoDocument::prepareDialog(FileDialogOptions& options) {
    showWindow();
    options.folder = Zuv::PathFromText(filePath).parent_path();
    // With several views, or none, the dialog is not attached to a window.
    if (openViews.size() == 1) options.sheetParent = openViews[0]->window();
}

Status MacVumoDocument::close() {
    if (!isModified()) {
        closeWindows();
        return NoError;
    }
    constexpr std::uint32_t fileIsOthers = 90441;
    if (closing || choosingFile) {  // has asked already; once it is saved, it closes
        closing = true;
        showWindow();
        return NoError;
    }
    FileDialogOptions options;
    options.preferenceKey = "DClo"_code;
    // Nothing is unsaved here, so the dialog explains that it is the file that has changed.
    if (!modified) options.message = Zuv::MessageText(fileIsOthers);
    if (!filePath.empty())
        options.fileName = displayName(Zuv::PathFromText(filePath));
    else if (!openViews.empty())
        options.fileName = openViews[0]->window().title();
    options.callback = whenDone(
        this, [](MacVumoDocument& document, FileDialog& dialog) { document.saveChangesAnswered(dialog); });
    prepareDialog(options);
    // Set before the dialog runs, since goOn() closes the windows only if it finds this set.
    closing = true;
    const Status status =
        FileDialog::askSaveChanges(options, TheApp().isQuitting() && !filePath.empty()).run();
    // If the dialog could not run, the flag must be cleared, or the next close() would take the
    // question as still open and only show the window.
    if (status != NoError) cancel();
    return status;
}

void MacVumoDocument::saveChangesAnswered(FileDialog& dialog) {
    switch (dialog.action()) {
        case FileAction::SaveChanges: {
            // If save() turns to saveAs(), saveAsAnswered() calls goOn() or cancel() later. save()
            // sets this after a cancelled attempt too, so goOn() does not follow a cancel().
            bool startedSaveAs = false;  // then its dialog goes on
            save(&startedSaveAs);
            if (!startedSaveAs) goOn();
            break;
        }
        case FileAction::DontSaveChanges:
            goOn();
            break;
        default:
            cancel();
    }
}

// The exchange clears closing even while quitting. The application is told in either case, also
// when a plain Save As has ended.
void MacVumoDocument::goOn() {
    // While quitting the windows stay: the user may yet cancel at another document.
    if (std::exchange(closing, false) && !TheApp().isQuitting()) closeWindows();
    TheApp().documentClosed(*this);
}

void MacVumoDocument::cancel() {
    closing = false;
    // Only the outermost undertaking is called off: if a quit and a close of all documents are
    // both under way, it is the quit.
    if (TheApp().isQuitting())
        TheApp().cancelQuit();
    else if (TheApp().isClosingAll())
        TheApp().cancelCloseAll();
    else if (TheApp().isSavingAll())
        TheApp().cancelSaveAll();
}

int MacVumoDocument::write(DocumentOperation operation, const std::filesystem::path& file) {
    // Read before the operation, so that it describes the state being written, whatever the
    // operation does to the flag. Once set, savedBeyondUndo survives further saves until revert()
    // clears it.
    const bool goesBeyondUndo = changedBeyondUndo;
    const int status = DoDocumentOperation(paintingState, operation, file);
    if (status == 0) savedBeyondUndo |= goesBeyondUndo;
    return status;
}

// Writes to the document's own file if it has one, otherwise asks for another. The pointer may be
// null; if not, it tells the caller that goOn() is not its business.
Status MacVumoDocument::save(bool* startedSaveAs) {
    const std::filesystem::path file = Zuv::PathFromText(filePath);
    // A supplied file is not written over: the document is treated as if it had no file yet.
    const bool hasOwnFile = !filePath.empty() && !Platform::isSupplied(file);
    if (startedSaveAs) *startedSaveAs = !hasOwnFile;
    if (!hasOwnFile) return saveAs();
    const NewerFile answer = hasFileChanged() ? askAboutNewerFile(file) : NewerFile::Replace;
    // Stays Cancelled if no write is tried, so that the answer alone decides below. A write that
    // fails for another reason is reported and leads to saveAs(); a cancelled write, or Cancel in
    // the alert, leads to cancel().
    int status = Cancelled;
    if (answer == NewerFile::Replace) {
        status = write(DocumentOperation::Save, file);
        if (status == 0) return NoError;
        reportFailedSave(status, file);
    }
    if (startedSaveAs) *startedSaveAs = true;
    if (status != Cancelled || answer == NewerFile::SaveAs) return saveAs();
    cancel();
    return Platform::UserCancelled;
}

Status MacVumoDocument::saveAs() {
    if (choosingFile) {  // has asked already
        showWindow();
        return NoError;
    }
    const std::wstring extension = isCubeMap() ? L".vmp" : L".vmx";
    FileDialogOptions options;
    options.preferenceKey = "DSas"_code;
    options.extensions = {extension};
    if (!filePath.empty())
        options.fileName = Zuv::TextFromPath(Zuv::PathFromText(filePath).filename());
    else if (!openViews.empty())
        options.fileName = openViews[0]->window().title() + extension;
    // Holds a plain pointer to the document; the handle inside options.callback is what keeps it
    // alive for the dialog.
    options.refusal = [this](const std::filesystem::path& file) {
        return TheApp().whyNotToOverwrite(file, this);
    };
    options.callback = whenDone(
        this, [](MacVumoDocument& document, FileDialog& dialog) { document.saveAsAnswered(dialog); });
    prepareDialog(options);
    // Set before running, so that a second saveAs() or a close() meanwhile brings up the window
    // instead of another dialog.
    choosingFile = true;
    const Status status = FileDialog::saveFile(options).run();
    if (status != NoError) {
        choosingFile = false;
        cancel();
    }
    return status;
}

void MacVumoDocument::saveAsAnswered(FileDialog& dialog) {
    // Cleared first, because goOn() and cancel() may lead to new questions.
    choosingFile = false;
    const bool saves = dialog.action() == FileAction::Save && !dialog.files().empty();
    // A failed save has been reported by saveTo() and then counts like a cancelled dialog.
    if (saves && saveTo(dialog.files().front()) == 0)
        goOn();
    else if (!windowsClose)  // else it went with its window
        cancel();
}

// The recent files and the titles follow only after success, so a failed save leaves them as they
// were.
int MacVumoDocument::saveTo(const std::filesystem::path& file) {
    const int status = write(DocumentOperation::SaveAs, file);
    if (status != 0) {
        reportFailedSave(status, file);
        return status;
    }
    TheApp().addRecentFile(file);
    for (const auto& view : openViews) view->showTitle();
    return 0;
}

// ---- Import

void MacVumoDocument::importRaster() {
    constexpr std::uint32_t title = 10599;
    const auto dialog = Zuv::MakeHandle<RasterImportDialog>(
        "DImp"_code, isCubeMap() ? ImportPurpose::IntoPanorama : ImportPurpose::IntoPicture);
    // The document's own size is what the dialog is asked for.
    dialog->setRequestedSize(width(), height());
    dialog->imported = [document = Zuv::Handle<MacVumoDocument>(this)](RasterImport& loaded) {
        document->addImported(loaded);
    };
    dialog->options.title = dialog->options.action = Zuv::MessageText(title);
    prepareDialog(dialog->options);
    dialog->run();
}

void MacVumoDocument::addImported(RasterImport& loaded) {
    // A loaded file that brings a document is added as one; without it, the import itself serves
    // as an image.
    const int status =
        loaded.importDocument()
            ? DoDocumentOperation(paintingState, DocumentOperation::AddDocument, loaded.importDocument())
            : DoDocumentOperation(paintingState, DocumentOperation::AddImage, &loaded);
    if (status != 0 && status != NotPossible) reportFailure(status);  // then it has said why
}
