// Cutouts come from files and go into them.
#include <algorithm>

#include "platform/filedialog.h"
#include "platform/files.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutsfile.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/operationtiming.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

// Lets the user choose cutout files to add to the front document, or a file to write its cutouts
// to. An import runs from the dialog to ImportCutoutFiles, which takes the files one by one. A
// file named as a vumo is read as a whole document of which just the cutouts are taken over;
// another goes straight to the importer of the receiving cutouts. The receiving document is marked
// and its change announced once, after the last file.
constexpr std::uint32_t Import = 10049, Export = 10057, ProposedName = 10058, Reading = 11159;
constexpr Code FolderKey = "Cuto"_code;

// The file's cutouts alone: its pictures are read and thrown away.
void addCutoutsOfDocument(const fs::path& file, VumoDocument& into) {
    const auto document = Zuv::MakeHandle<MacVumoDocument>(file);
    // A status other than 0 ends it here, before anything has been added to the receiving
    // document.
    if (DoDocumentOperation(document->paintingState, DocumentOperation::Read, file) != 0) return;
    // The scale comes from the camera of the document just read, not from that of the receiving
    // one, because the stored cutouts are measured in the former's units.
    if (const auto library = StoredCutoutsOf(*document))
        ReadCutoutsFile(into, *library, MillimetresPerWorldUnit(document->camera));
}

// The user is told when it can't be read.
void importFile(const fs::path& file, VumoDocument& into) {
    const ProgressLevel progress(Reading, displayName(file));
    if (IsNamedAsVumo(file))
        addCutoutsOfDocument(file, into);
    else
        PlacedCutouts(into)->importCutoutsFile(file);
}

}  // namespace

void CCutoutManager::importCutouts() {
    VumoView* const view = TheApp().frontDocumentView();
    if (!view) return;
    FileDialogOptions options;
    options.title = Zuv::MessageText(Import);
    options.preferenceKey = FolderKey;
    options.folder = Zuv::PathFromText(view->document().filePath).parent_path();
    options.multiple = true;
    // The extension is put in lower case first, so "A.XML" is offered as well as "a.xml".
    options.filter = [](const fs::path& file) {
        return IsNamedAsVumo(file) || Zuv::AsciiToLower(Zuv::TextFromPath(file.extension())) == L".xml";
    };
    FileDialog dialog = FileDialog::chooseFiles(options);
    if (dialog.run() == NoError && dialog.action() == FileAction::Open)
        ImportCutoutFiles(dialog.files(), view->document());
}

void ImportCutoutFiles(const std::vector<fs::path>& files, VumoDocument& into) {
    // importFile asks for these cutouts again and uses them without a test, so a document that has
    // none must be turned away here.
    CFloatingCutoutImp* const cutouts = PlacedCutouts(into);
    if (!cutouts) return;
    const int before = cutouts->cutoutCount();
    OperationTiming timing;
    {
        // The block ends the wait cursor and the cancellable work before the progress window is
        // hidden.
        const WaitCursorShown waiting;
        const CancellableWork work;
        for (const fs::path& file : files) {
            importFile(file, into);
            // Asked after each file, so cancelling leaves out the files still to come but keeps
            // the cutouts already added.
            if (::UserCancelled()) break;
        }
    }
    HideProgressWindow();
    // An import that added nothing leaves the document's modified state as it was, though the
    // change is announced either way.
    if (cutouts->cutoutCount() != before) into.setModified(true);
    DocumentChanged(into, Changed::Cutouts);
    timing.report(L"Cutout import");
}

void CCutoutManager::exportCutouts(bool selectedOnly) {
    const VumoView* const view = TheApp().frontDocumentView();
    if (!view || !FrontCutouts()) return;
    FileDialogOptions options;
    options.title = Zuv::MessageText(Export);
    options.preferenceKey = FolderKey;
    options.folder = Zuv::PathFromText(view->document().filePath).parent_path();
    options.fileName = Zuv::MessageText(ProposedName);
    options.extensions = {L".xml"};
    FileDialog dialog = FileDialog::saveFile(options);
    // The cutouts are looked up afresh once the dialog has closed, so no pointer to them is held
    // while it runs.
    if (dialog.run() == NoError && dialog.action() == FileAction::Save && FrontCutouts())
        FrontCutouts()->exportCutoutsFile(dialog.files().front(), selectedOnly);
}
