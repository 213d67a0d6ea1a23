#include <algorithm>

#include "platform/eventkinds.h"
#include "platform/filedialog.h"
#include "platform/files.h"
#include "platform/preferences.h"
#include "platform/runloop.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/startup.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "toolkit/opendialogs.h"
#include "toolkit/progress.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/operationbodies.h"
#include "tvlmain/document/writtenfile.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

// How documents come into the program and leave it, one or all.

using namespace Platform;

// ---- Opening

VumoView* CTessavelApp::openDocumentFile(const std::filesystem::path& file) {
    for (const auto& document : openDocuments)
        if (document->isSameFile(file)) return document->showWindow();

    const auto document = Zuv::MakeHandle<MacVumoDocument>(file);
    const int status = DoDocumentOperation(document->paintingState, DocumentOperation::Read, file);
    HideProgressWindow();
    if (status != 0) return nullptr;
    const Zuv::Handle<VumoView> view = document->openView();
    if (!view) return nullptr;
    addRecentFile(file);
    addDocument(document);

    FinishReading(*document);
    return view.get();
}

VumoView* CTessavelApp::openChosenFile(const std::filesystem::path& file) {
    VumoView* const view = openDocumentFile(file);
    if (!view || !view->document().hasFileChanged() || DialogIsOpen() || HasSheet(view->window()))
        return view;
    const Zuv::Handle<MacVumoDocument> document(&view->macDocument());
    if (document->mayTakeNewerFile()) document->revert();
    return document->showWindow();
}

std::wstring CTessavelApp::whyNotToOverwrite(const std::filesystem::path& file,
                                             const MacVumoDocument* by) const {
    constexpr std::uint32_t isOpen = 90014;
    for (const auto& document : openDocuments)
        if (document.get() != by && document->isSameFile(file))
            return Zuv::FormatWideString(Zuv::MessageText(isOpen), displayName(file));
    return {};
}

VumoView* CTessavelApp::newDocument(const NewDocumentParams& params) {
    const auto document = Zuv::MakeHandle<MacVumoDocument>();
    const int status = DoDocumentOperation(document->paintingState, DocumentOperation::Create, params);
    HideProgressWindow();
    if (status != 0) return nullptr;
    if (params.source == NewDocumentParams::Picture) NoteLastingChange(*document);  // no file has it yet
    const Zuv::Handle<VumoView> view = document->openView();
    if (!view) return nullptr;
    addDocument(document);
    DocumentChanged(*document, Changed::Pixels);
    return view.get();
}

void CTessavelApp::showOpenDialog() {
    FileDialogOptions options;
    options.preferenceKey = "vmOD"_code;
    options.multiple = true;
    options.filter = IsNamedAsVumo;
    FileDialog dialog = FileDialog::chooseFiles(options);
    if (dialog.run() == NoError && dialog.action() == FileAction::Open)
        send(Event(Events::OpenDocuments).set(Params::Files, dialog.files()), EventTarget::application());
}

void CTessavelApp::printFiles(const std::vector<std::filesystem::path>& files) {
    for (const auto& file : files)
        if (const VumoView* view = openChosenFile(file))
            send(Event(Events::CommandProcess).set(Params::Command, {.id = "prnt"_code}), view->window());
}

// ---- Closing and saving all, quitting

namespace {

using Documents = CTessavelApp::Documents;

// The first that is lost when it closes and isn't given up, or null.
Zuv::Handle<MacVumoDocument> nextUnsaved(const Documents& documents, const Documents& givenUp = {}) {
    for (const auto& document : documents)
        if (std::ranges::count(givenUp, document) == 0 && document->isModified()) return document;
    return {};
}

}  // namespace

void CTessavelApp::quit() {
    if (quitting) {  // a question is open, perhaps behind another document
        for (const auto& document : Documents(openDocuments))
            if (document->isClosing()) document->showWindow();
        return;
    }
    const auto count =
        std::ranges::count_if(openDocuments, [](const auto& document) { return document->isModified(); });
    if (count > 1) {
        FileDialogOptions options;
        options.preferenceKey = "AQui"_code;
        FileDialog dialog = FileDialog::askReviewDocuments(options, static_cast<int>(count));
        quitting = true;
        const Status status = dialog.run();
        quitting = false;
        if (status == NoError && dialog.action() == FileAction::Discard) return endLoop();
        if (status != NoError || dialog.action() != FileAction::Review) return;
    }
    quitting = true;
    closingAll = savingAll = false;
    givenUp.clear();
    quitNext();
}

void CTessavelApp::quitNext() {
    const auto document = nextUnsaved(openDocuments, givenUp);
    if (!document)
        endLoop();
    else if (document->isClosing())
        document->showWindow();  // it has asked already
    else
        document->close();
}

// The last chance to stay: a library may not be writable, or the settings.
void CTessavelApp::endLoop() {
    const auto saveSettings = [] {
        constexpr std::uint32_t quitWithoutSettings = 90006;
        KeepSettings();
        const Status error = SynchronisePreferences();
        return !error ||
               AlertText(Zuv::MessageText(quitWithoutSettings),
                         Zuv::FormatWideString(L"“%ls”: %ls", Zuv::TextFromPath(preferences().file()),
                                               WriteErrorText(MacErrorToStatus(error, WriteFailed))),
                         AlertKind::CautionWithCancel);
    };
    if (lasting<StyleLibraries>().saveBeforeQuitting() && saveSettings())
        quitApplicationLoop();
    else
        cancelQuit();
}

void CTessavelApp::closeAll() {
    closingAll = true;
    if (const auto document = nextUnsaved(openDocuments)) {
        document->close();
        return;
    }
    closingAll = false;
    for (const auto& document : Documents(openDocuments)) document->close();
}

void CTessavelApp::saveAll() {
    savingAll = true;
    for (const auto& document : Documents(openDocuments)) {
        if (!document->isModified()) continue;
        bool startedSaveAs = false;  // then it goes on when that dialog is done
        document->save(&startedSaveAs);
        if (startedSaveAs || document->isModified()) return;
    }
    savingAll = false;
}

void CTessavelApp::documentClosed(const MacVumoDocument& document) {
    if (quitting) {
        // The user may go on painting in documents that were saved on the way out: those are asked about
        // again.
        for (const auto& open : openDocuments)
            if (open == &document && document.isModified()) givenUp.push_back(open);
        quitNext();
    } else if (closingAll) {
        closeAll();
    } else if (savingAll) {
        saveAll();
    }
}

void CTessavelApp::cancelQuit() {
    quitting = false;
    givenUp.clear();
    for (const auto& document : openDocuments) document->cancelClose();
}

void CTessavelApp::cancelCloseAll() {
    closingAll = false;
    for (const auto& document : openDocuments) document->cancelClose();
}

void CTessavelApp::cancelSaveAll() { savingAll = false; }
