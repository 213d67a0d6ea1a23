#include "tessavel/documentwindow/macvumodocument.h"

#include "platform/files.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"

MacVumoDocument::MacVumoDocument() = default;
MacVumoDocument::MacVumoDocument(const std::filesystem::path& itsFile) : file(itsFile) {}
MacVumoDocument::~MacVumoDocument() = default;

void MacVumoDocument::setModified(bool isModified) {
    modified = isModified;
    for (const auto& view : openViews) view->window().setModified(modified);
}

bool MacVumoDocument::isSameFile(const std::filesystem::path& other) const {
    return !file.empty() && Platform::sameFile(file, other);
}

int MacVumoDocument::untitledNumber() {
    if (number == 0) number = TheApp().nextUntitledNumber();
    return number;
}

bool MacVumoDocument::getUntitledNumber(int& result) const {
    if (!filePath.empty() || number == 0) return false;
    result = number;
    return true;
}

Zuv::Handle<VumoView> MacVumoDocument::openView() {
    auto view = CreateDocumentView(*this);
    if (view) openViews.push_back(view);
    return view;
}

void MacVumoDocument::removeView(const VumoView& view) {
    std::erase(openViews, &view);
    if (openViews.empty()) TheApp().removeDocument(*this);
}

VumoView* MacVumoDocument::showWindow() {
    if (openViews.empty()) return nullptr;
    openViews[0]->window().show();
    openViews[0]->window().select();
    return openViews[0].get();
}

void MacVumoDocument::closeWindows() {
    const Zuv::Handle<MacVumoDocument> alive(this);
    std::vector<Platform::Window> windows;
    for (const auto& view : openViews) windows.push_back(view->window());
    for (const Platform::Window window : windows) window.close();
}

void MacVumoDocument::invalidateViews(int) {
    for (const auto& view : openViews) view->redrawContent();
}

void MacVumoDocument::updateViews(const VumoView* except, bool, bool) {
    for (const auto& view : openViews)
        if (view != except) view->redrawContent();
}

bool MacVumoDocument::canCloseWindow() {
    if (!modified || openViews.size() > 1 || closing) return true;
    close();
    return false;
}

Platform::Status MacVumoDocument::close() {
    closeWindows();
    return Platform::NoError;
}

Platform::Status MacVumoDocument::save(bool* startedSaveAs) {
    if (startedSaveAs) *startedSaveAs = false;
    return Platform::BadParameter;
}

Platform::Status MacVumoDocument::saveAs() { return Platform::BadParameter; }
