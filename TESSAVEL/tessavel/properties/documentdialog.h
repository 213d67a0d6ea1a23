#pragma once

#include <memory>
#include <string>

#include "platform/runloop.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "toolkit/eventhandler.h"

// After a change of them: cutouts and status bars go by the document's new scale.
void KeepNewProperties(VumoDocument& document);

// A dialog about one document: a sheet on its window or, when it has several, one that blocks the program.
//
//     ShowDocumentDialog<FileProperties>(view);
class DocumentDialog : public EventHandler {
public:
    ~DocumentDialog() override;

    // Returns when the user has answered; at once for a sheet, which keeps the dialog as long as it is open.
    static void run(const std::shared_ptr<DocumentDialog>& dialog);

protected:
    // A sheet hangs on the parent; none: it blocks the program.
    DocumentDialog(const std::string& windowName, MacVumoDocument& document, Platform::Window parent);

    virtual void apply() = 0;  // the user agrees
    // What else the window hears.
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    const Zuv::Handle<MacVumoDocument> document;
    Platform::Window window;

private:
    void close();

    const Platform::Window parent;
    Platform::Timer end{[this] { Platform::Window(window).dispose(); }};  // and with it the dialog
};

template <class Dialog>
void ShowDocumentDialog(VumoView& view) {
    MacVumoDocument& document = view.macDocument();
    const bool isSheet = document.views().size() == 1;
    DocumentDialog::run(std::make_shared<Dialog>(document, isSheet ? view.window() : Platform::Window()));
}
