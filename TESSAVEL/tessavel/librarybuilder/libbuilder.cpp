/*
 * Leads the user through a few pages and then builds a style library from a folder of pictures.
 * The current page is kept in step: accept moves it on, goBack moves it back, and showStep makes
 * the controls agree with it. On the last page accept calls prepareBuild, which creates the
 * library and the scan over the folder. Once the dialog has been accepted, run works through that
 * scan with a timer behind a progress window, closes the library and opens the result.
 */
#include "tessavel/librarybuilder/libbuilder.h"

#include <algorithm>
#include <array>

#include "platform/filedialog.h"
#include "platform/files.h"
#include "platform/runloop.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/librarybuilder/libbuilderprogress.h"
#include "tessavel/librarybuilder/stylemakers.h"
#include "tessavel/librarybuilder/stylescan.h"
#include "tessavel/longlist.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/alerts.h"
#include "toolkit/cancellablework.h"
#include "toolkit/filenameview.h"
#include "toolkit/progress.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/toolskept.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/units.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

// In the order of their list, with the name that a library of them has at first.
enum StyleKind : int { TextureStyles = 1, CutoutStyles, GrainStyles, BrushStyles };
// This array and purposes are both indexed by the kind minus 1, so their order must be that of
// StyleKind: GrainStyles is 3 and takes the third entry of each.
constexpr std::array<std::uint32_t, 4> standardNames{10191, 10196, 10214, 10211};
constexpr ImportPurpose purposes[] = {ImportPurpose::Texture, ImportPurpose::Cutout, ImportPurpose::Grain,
                                      ImportPurpose::Mark};

void showFailure(const std::wstring& message, const fs::path& file) {
    AlertText(message, displayName(file), AlertKind::Caution);
}

void tellDamaged(const std::vector<fs::path>& files) {
    constexpr std::uint32_t someAreDamaged = 90230;
    if (files.empty()) return;
    std::vector<std::wstring> names;
    for (const fs::path& file : files) names.push_back(Zuv::TextFromPath(file));
    AlertText(Zuv::MessageText(someAreDamaged), LongListText(names, ListedIn::Lines), AlertKind::Caution);
}

// The user's tools and the recorder are as before on every way out.
class ToolsBorrowed {
    const QuietApp quiet;
    const ToolsKept tools;
};

}  // namespace

void LibBuilder::registerViews() { RegisterFilenameView(); }

// The file name's view has to be known before the window is loaded.
LibBuilder::LibBuilder() : ModalDialog((registerViews(), "libbuilder"), "LibraryBuilder") {
    const std::pair<AnyControl*, int> controls[] = {{&back, 1},
                                                    {&next, 2},
                                                    {&build, 3},
                                                    {&kindPage, 100},
                                                    {&kind, 102},
                                                    {&sourceName, 103},
                                                    {&cutoutPage, 200},
                                                    {&orientation, 201},
                                                    {&vertical, 202},
                                                    {&pictureMeasure, 203},
                                                    {&pictureSize, 204},
                                                    {&pictureUnit, 205},
                                                    {&modelMeasure, 206},
                                                    {&modelSize, 207},
                                                    {&modelUnit, 208},
                                                    {&libraryPage, 300},
                                                    {&targetName, 302},
                                                    {&name, 303},
                                                    {&description, 304},
                                                    {&address, 305},
                                                    {&texturePage, 400},
                                                    {&mapping, 401},
                                                    {&textureMeasure, 402},
                                                    {&textureSize, 403},
                                                    {&textureUnit, 404}};
    for (const auto& [control, id] : controls) control->attach(window, id);
    pictureSize.setValue(1000);
    vertical.setChecked(true);
    modelMeasure.setValue(4);
    modelSize.setValue(1);
    mapping.setValue(4);
    textureSize.setValue(1000);
}

LibBuilder::~LibBuilder() = default;

// ---- The steps

Status LibBuilder::handleEvent(HandlerCall& call, const Event& event) {
    switch (event.valueOr(Params::Command, {}).id) {
        case "BrIm"_code:
            chooseSourceFolder();
            break;
        case "BrLb"_code:
            chooseLibraryFile();
            break;
        case "bAck"_code:
            goBack();
            break;
        default:
            return ModalDialog::handleEvent(call, event);
    }
    // The choosers and goBack change only members, so the page is brought up to date here.
    // Choosing a folder, for instance, is what enables next.
    showStep();
    return NoError;
}

void LibBuilder::goBack() {
    // Comes before the change of step, so that a field gives up the focus while its page is still
    // showing.
    window.clearFocus();
    step = step == Step::CutoutLibrary    ? Step::CutoutOptions
           : step == Step::TextureLibrary ? Step::TextureOptions
                                          : Step::Kind;
}

// False keeps the dialog open, so moving on to the next page returns false as well. Only the last
// page can return true, and only when prepareBuild has succeeded. Source and target are checked
// here too, not just by disabling the buttons.
bool LibBuilder::accept() {
    switch (step) {
        case Step::Kind:
            if (source.empty()) return false;
            // Grain and brush styles have no options, so they go straight to the library page.
            step = kind.getValue() == TextureStyles  ? Step::TextureOptions
                   : kind.getValue() == CutoutStyles ? Step::CutoutOptions
                                                     : Step::Library;
            break;
        case Step::CutoutOptions:
            step = Step::CutoutLibrary;
            break;
        case Step::TextureOptions:
            step = Step::TextureLibrary;
            break;
        default:
            return !target.empty() && prepareBuild();
    }
    showStep();
    return false;
}

void LibBuilder::showStep() {
    // Relies on the order of Step: CutoutLibrary has to be the first of the library steps, and no
    // other step may come after it.
    const bool isLast = step >= Step::CutoutLibrary;
    kindPage.setVisible(step == Step::Kind);
    cutoutPage.setVisible(step == Step::CutoutOptions);
    texturePage.setVisible(step == Step::TextureOptions);
    libraryPage.setVisible(isLast);
    next.setVisible(!isLast);
    build.setVisible(isLast);
    window.setDefaultButton((isLast ? build : next).control());
    back.setEnabled(step != Step::Kind);
    next.setEnabled(step != Step::Kind || !source.empty());

    // Asked anew whenever a step is shown, so that the labels and the size fields agree on one
    // unit.
    const int unit = FrontDisplayUnit();
    const std::wstring symbol = Zuv::MessageText(Zuv::UnitSymbolMessage(unit));
    for (TextControl* const label : {&pictureUnit, &modelUnit, &textureUnit}) label->setText(symbol);
    for (DistanceControl* const size : {&pictureSize, &modelSize, &textureSize}) size->setUnit(unit);
    sourceName.setPath(Zuv::TextFromPath(source));
    if (isLast) showLibraryPage();
}

void LibBuilder::showLibraryPage() {
    targetName.setEnabled(false);
    targetName.setText(Zuv::TextFromPath(target.filename()));
    // A name of the user's own stays.
    const std::wstring now = name.getText();
    // Any of the four standard names counts, not just that of the present kind. A user who goes
    // back and changes from textures to brushes thus gets the brush name, while a name typed by
    // hand is kept.
    const bool isStandard = now.empty() || std::ranges::any_of(standardNames, [&](std::uint32_t message) {
                                return now == Zuv::MessageText(message);
                            });
    if (isStandard) name.setText(Zuv::MessageText(standardNames.at(std::size_t(kind.getValue() - 1))));
    build.setEnabled(!target.empty());
}

void LibBuilder::chooseSourceFolder() {
    FileDialogOptions options;
    options.preferenceKey = "dlBL"_code;
    FileDialog dialog = FileDialog::chooseFolders(options);
    // A cancelled or failed dialog leaves the folder chosen earlier in place.
    if (!dialog.run() && dialog.action() == FileAction::Open && !dialog.files().empty())
        source = dialog.files().front();
}

void LibBuilder::chooseLibraryFile() {
    FileDialogOptions options;
    options.preferenceKey = "dlBL"_code;
    options.fileName = Zuv::MessageText(15002);
    options.extensions = {L".xml"};
    FileDialog dialog = FileDialog::saveFile(options);
    if (!dialog.run() && dialog.action() == FileAction::Save && !dialog.files().empty())
        target = dialog.files().front();
}

// ---- The library

bool LibBuilder::prepareBuild() {
    std::error_code error;
    // The folder may have gone since it was chosen. With the error code the check returns false
    // instead of throwing.
    if (!fs::is_directory(source, error)) return false;
    // A library that is open at this path isn't replaced. The user is told its name and stays on
    // the page.
    if (const StyleLib* const open = FindOpenStyleLibrary(target)) {
        constexpr std::uint32_t isOpenMessage = 10381;
        AlertText(Zuv::FormatWideString(Zuv::MessageText(isOpenMessage), displayName(target), open->name()),
                  {}, AlertKind::Caution);
        return false;
    }
    // What the file held before stays there until the new library is written.
    const auto library = Zuv::MakeHandle<StyleLib>(target, StyleLib::Create | StyleLib::Quiet);
    constexpr int cantWrite = -6;
    // A library that is valid but marked Broken counts as one that can't be written. Otherwise its
    // own status decides, and 0 goes on.
    if (const int status =
            library->flags() & StyleItem::Broken && library->isValid() ? cantWrite : library->status()) {
        showFailure(Zuv::ErrorText(status), target);
        return false;
    }
    library->setName(name.getText());
    library->setDesc(description.getText());
    library->setURL(address.getText());

    // The controls are read whenever this is called, so the dialog object has to outlive the scan.
    // Menus count from 1 and the makers from 0, hence each minus 1: the preset mapping 4 is passed
    // as 3.
    const auto make = [this](TsvStyle& style, const std::wstring& path) {
        switch (kind.getValue()) {
            case TextureStyles:
                return MakeTextureStyle(style, path, mapping.getValue() - 1, textureMeasure.getValue() - 1,
                                        textureSize.getValue());
            case CutoutStyles:
                return MakeCutoutStyle(style, path,
                                       {.orientation = orientation.getValue() - 1,
                                        .vertical = vertical.isOn(),
                                        .pictureMeasure = pictureMeasure.getValue() - 1,
                                        .pictureSize = pictureSize.getValue(),
                                        .modelMeasure = modelMeasure.getValue() - 1,
                                        .modelSize = modelSize.getValue()});
            case GrainStyles:
                return MakeGrainStyle(style, path);
            default:
                return MakeBrushStyle(style, path);
        }
    };
    const ImportPurpose purpose = purposes[kind.getValue() - 1];
    // The filter keeps its own copy of purpose, as that local is gone when the scan goes on in
    // run.
    scan = std::make_unique<StyleScan>(
        library, source, [purpose](const fs::path& file) { return CanImport(file, purpose); }, make);
    const CancellableWork counting;
    scan->count();
    return true;
}

bool LibBuilder::run() {
    step = Step::Kind;
    target.clear();  // the last one would be replaced without a question
    showStep();
    if (!ModalDialog::run()) return false;

    auto& progress = TheApp().lasting<LibBuilderProgress>();
    {
        const ToolsBorrowed tools;
        // If the user has cancelled before this point, the first firing ends the progress without
        // asking the scan for anything.
        bool cancelled = ::UserCancelled();
        const CancellableWork work;
        // Each firing makes one call to next and sets the timer again only while there is more to
        // do, so the progress window gets its events in between. The last firing calls end, which
        // lets progress.run return.
        Timer timer([&] {
            const bool goesOn =
                !cancelled && scan->next([&](const std::wstring& style) { progress.show(style); });
            progress.setPercent(scan->percent());
            cancelled = cancelled || ::UserCancelled();  // the key may have come while a file was read
            goesOn ? timer.fireIn(0.001) : progress.end();
        });
        timer.fireIn(0.001);
        progress.run([&] { cancelled = true; });
    }
    // Moved out of the member, so that the scan is destroyed when this function returns, also
    // after a failure.
    const auto done = std::move(scan);
    // A cancelled build comes here as well, and what was made until then is closed in the same
    // way. Closing has to come before OpenStyleLibrary reads the file below.
    if (const int status = done->target().close()) {
        showFailure(Zuv::ErrorText(status), target);
        return false;
    }
    if (done->total() > 0) RevealStyleItem(OpenStyleLibrary(target));
    tellDamaged(done->damaged());
    return true;
}

bool RunLibraryBuilder() { return TheApp().lasting<LibBuilder>().run(); }
