#include <algorithm>

#include "platform/filedialog.h"
#include "platform/runloop.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/undobuffer.h"

// How documents come into the program and leave it, one or all.

using namespace Platform;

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
    document->setModified(false);
    document->paintingState.setUndoBuffer(NewUndoBuffer(*document));
    InvalidateNavigator();
    return view.get();
}

void CTessavelApp::newDocument() {}
void CTessavelApp::showOpenDialog() {}
void CTessavelApp::addRecentFile(const std::filesystem::path&) {}

namespace {

using Documents = CTessavelApp::Documents;

// The next one with unsaved changes, after the given one or from the start.
Zuv::Handle<MacVumoDocument> nextModified(const Documents& documents,
                                          const MacVumoDocument* after = nullptr) {
    auto from = std::find(documents.begin(), documents.end(), after);
    from = from == documents.end() ? documents.begin() : from + 1;
    from = std::find_if(from, documents.end(), [](const auto& document) { return document->isModified(); });
    return from == documents.end() ? nullptr : *from;
}

}  // namespace

void CTessavelApp::quit() {
    if (quitting) return;  // a question is open
    const auto document = nextModified(openDocuments);
    if (!document) return quitApplicationLoop();
    quitting = true;
    document->close();
}

void CTessavelApp::closeAll() {
    closingAll = true;
    if (const auto document = nextModified(openDocuments)) {
        document->close();
        return;
    }
    closingAll = false;
    for (const auto& document : Documents(openDocuments)) document->close();
}

void CTessavelApp::saveAll() {
    savingAll = true;
    for (auto document = nextModified(openDocuments); document;
         document = nextModified(openDocuments, document.get())) {
        bool startedSaveAs = false;
        document->save(&startedSaveAs);
        if (startedSaveAs) return;
    }
    savingAll = false;
}

void CTessavelApp::documentClosed(const MacVumoDocument& document) {
    if (quitting) {
        if (const auto next = nextModified(openDocuments, &document))
            next->close();
        else
            quitApplicationLoop();
    } else if (closingAll) {
        closeAll();
    } else if (savingAll) {
        saveAll();
    }
}

void CTessavelApp::cancelQuit() {
    quitting = false;
    for (const auto& document : openDocuments) document->cancelClose();
}

void CTessavelApp::cancelCloseAll() {
    closingAll = false;
    for (const auto& document : openDocuments) document->cancelClose();
}

void CTessavelApp::cancelSaveAll() { savingAll = false; }
