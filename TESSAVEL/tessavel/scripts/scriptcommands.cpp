/*
 * Carries out one line of a script. DoScriptCommand() looks up the first word in a table, checks
 * the picture in front and the number of arguments, and calls the command's function. Functions
 * report trouble by throwing LineFailed or by an alert and false. Two things in ScriptState
 * protect pictures after a failure: awaitsOpen skips lines until an open works, and notSaved holds
 * documents whose saving hasn't succeeded. Both are set before a command acts and taken back only
 * on success.
 */
#include "tessavel/scripts/scriptcommands.h"

#include <algorithm>
#include <limits>
#include <span>
#include <string_view>

#include "platform/errors.h"
#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/scripts/scriptfile.h"
#include "tessavel/scripts/stylecommands.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/rastexpo/rasterexport.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rawfile.h"
#include "zuvcore/reachable.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

namespace fs = std::filesystem;

namespace {

constexpr std::uint32_t CantBeSaved = 90016, HasNoFile = 90060, FileHasChanged = 90145, CantBeRead = 90064,
                        HasUnsavedWork = 90068, NotOverOthers = 90077, NoPictureName = 90078,
                        TooFewWords = 90180, TooManyWords = 90181, NoPictureOpen = 90182,
                        NoExportName = 90183, IsSupplied = 90191;

std::wstring extensionOf(const fs::path& file) {
    return Zuv::AsciiToLower(Zuv::TextFromPath(file.extension()));
}

std::wstring titleOf(const MacVumoDocument& document) {
    return document.views().empty() ? L"" : document.views()[0]->window().title();
}

// Of any kind that the program writes, by its first bytes. No text begins with them.
bool isPicture(const fs::path& file) {
    using namespace std::literals;
    // The sv endings keep the zero bytes: as a plain C string, "MM\0*" would end after "MM".
    static constexpr std::string_view beginnings[] = {"\x89PNG"sv, "\xFF\xD8\xFF"sv, "II*\0"sv, "II+\0"sv,
                                                      "MM\0*"sv,   "MM\0+"sv,        "8BPS\0"sv};
    try {
        std::string head(10, '\0');
        // Cut to what was read, so that the zeros put in beforehand don't pass for bytes of a
        // short file.
        head.resize(Zuv::RawFileReader::open(Zuv::TextFromPath(file)).read(head));
        // "BM" alone could begin a text, so the four reserved bytes at 6 to 9 have to be zero as
        // well.
        const bool isBitmap = head.starts_with("BM") && head.ends_with("\0\0\0\0"sv);
        // The type of a movie's first atom stands behind its four bytes of size.
        const bool isMovie = head.find("mdat") == 4 || head.find("moov") == 4;
        return isBitmap || isMovie ||
               std::ranges::any_of(beginnings, [&](std::string_view b) { return head.starts_with(b); });
    } catch (const Zuv::ZuvError&) {
        // A file that can't be read counts as no picture, so it won't be written over.
        return false;
    }
}

// Scripts come from strangers, too, and a link may lead anywhere: what is written over has to be a picture,
// and none that is open in another document.
bool mayWrite(const fs::path& file, const MacVumoDocument* by) {
    const auto because = [&](std::uint32_t reason) {
        return Zuv::FormatWideString(Zuv::MessageText(reason), Platform::displayName(file));
    };
    std::error_code error;
    // The link itself is looked at: one that leads nowhere still counts as there, where a plain
    // exists() would deny it.
    const bool isThere =
        Zuv::IsReachable(file, Zuv::WhileADiskStarts) && fs::exists(fs::symlink_status(file, error));
    // The first reason that applies is told. A new file skips the look at its contents, but still
    // has to pass the last test.
    const std::wstring refusal = Platform::isSupplied(file)    ? because(IsSupplied)
                                 : isThere && !isPicture(file) ? because(NotOverOthers)
                                                               : TheApp().whyNotToOverwrite(file, by);
    if (!refusal.empty()) AlertText(refusal, {}, AlertKind::Caution);
    return refusal.empty();
}

// Whether something was written. Nothing more will be on a full disk, or once the user has cancelled.
bool isWritten(int status, ScriptState& state) {
    // Stop is only ever set here, not cleared. Other errors give false and let the script go on.
    state.stop |= status == Cancelled || status == MacErrorToStatus(Platform::DiskFull, 0);
    return status == 0;
}

[[noreturn]] void throwHasUnsavedWork(const MacVumoDocument& document) {
    throw LineFailed(Zuv::FormatWideString(Zuv::MessageText(HasUnsavedWork), titleOf(document)));
}

// ---- What they do. False: they couldn't, and an alert has said why.

using Arguments = std::span<const std::wstring>;
// The file is empty without arguments. Commands whose first argument isn't a file, such as those
// for styles, leave it unused.
struct Call {
    ScriptState& state;
    VumoView* view;  // never null for those that work on a picture
    Arguments arguments;
    fs::path file;  // that the first argument names
};

// One with unsaved changes from before isn't what the script means, and a variant of it would take their
// place.
bool openFile(const Call& call) {
    const auto isIt = [&](const auto& document) { return document->isSameFile(call.file); };
    const auto own = std::ranges::find_if(call.state.unsaved, isIt);
    if (own != call.state.unsaved.end()) throwHasUnsavedWork(**own);
    const auto left = std::ranges::find_if(call.state.notSaved, isIt);
    if (left != call.state.notSaved.end()) {  // the script begins again with what the file has
        // A copy, since CloseUnasked() erases the element that left points to.
        const Zuv::Handle<MacVumoDocument> document = *left;
        CloseUnasked(*document, call.state);
    }
    return OpenUnasked(call.file) != nullptr;
}

bool openLibrary(const Call& call) {
    // Throws before the library is opened if its unsaved changes stand against a newer file.
    CheckLibrary(call.file);
    if (StyleLib* const library = OpenStyleLibrary(call.file))
        TheApp().lasting<StyleLibraries>().prefer(*library);
    return true;
}

bool closeLibrary(const Call& call) {
    if (StyleLib* library = FindOpenStyleLibrary(call.file)) CloseStyleLibrary(library);
    return true;
}

bool saveAs(const Call& call) {
    MacVumoDocument& document = call.view->macDocument();
    if (!IsNamedAsVumo(call.file)) throw LineFailed(Zuv::MessageText(NoPictureName));
    // The question comes before any writing, and saveTo() isn't called after a refusal.
    if (!mayWrite(call.file, &document) || !isWritten(document.saveTo(call.file), call.state)) return false;
    call.state.report.addWritten(call.file);
    return true;
}

bool save(const Call& call) { return SaveUnasked(call.view->macDocument(), call.state); }

bool close(const Call& call) {
    CloseUnasked(call.view->macDocument(), call.state);
    return true;
}

bool rerender(const Call& call) {
    // Its outcome isn't looked at, so a cancel here doesn't set stop.
    DoDocumentOperation(call.view->document().paintingState, DocumentOperation::Bake);
    return true;
}

bool import(const Call& call) {
    MacVumoDocument& document = call.view->macDocument();
    const auto image = Zuv::MakeHandle<RasterImport>(
        document.isCubeMap() ? ImportPurpose::IntoPanorama : ImportPurpose::IntoPicture, false);
    // Has to be set before load(), so that the image is read for the size of the document.
    image->setRequestedSize(document.width(), document.height());
    if (image->load(Zuv::TextFromPath(call.file)))
        document.addImported(*image);
    else if (image->status() != RasterImport::Cancelled)
        throw LineFailed(FailedToRead(call.file, image->status()));
    return true;
}

bool importCutouts(const Call& call) {
    ImportCutoutFiles({call.file}, call.view->document());
    return true;
}

// 0 for an ending that no format has.
Platform::Code exportFormatFor(const fs::path& file, const VumoDocument& document) {
    const std::wstring extension = extensionOf(file);
    // Outside a cube map, .vmp isn't taken here and goes on to the search below.
    if (extension == L".vmx" || (extension == L".vmp" && document.isCubeMap()))
        return RasterFormat::DepthImage;
    if (extension == L".psd") return RasterFormat::Psd;
    const auto formats = Platform::exportFormats();  // some have several endings
    // Compares kinds, not endings, so that each ending of a format finds it.
    const auto found =
        std::ranges::find(formats, Platform::fileKind(extension), &Platform::ExportFormat::kind);
    return found == formats.end() ? 0 : found->code;
}

bool exportTo(const Call& call) {
    ExportRequest request;
    request.view = call.view;
    request.path = call.file;
    request.format = exportFormatFor(call.file, call.view->document());
    request.asksSettings = false;
    // Comes before mayWrite(), so an unknown ending is told as such, whatever lies at that path.
    if (!request.format)
        throw LineFailed(
            Zuv::FormatWideString(Zuv::MessageText(NoExportName), Platform::displayName(call.file)));
    // Unlike saveAs(), this names no document as the one that writes.
    if (!mayWrite(call.file, nullptr)) return false;
    PaintingState& state = call.view->document().paintingState;
    if (!isWritten(DoDocumentOperation(state, DocumentOperation::Export, &request), call.state)) return false;
    call.state.report.addWritten(call.file);
    return true;
}

bool replay(const Call& call) {
    ReplayLibrary(call.file);
    return true;
}

// The function is a template argument, so that each use is a plain function that fits the table's
// act pointer.
template <void (*Act)(VumoView&, Arguments)>
bool withStyles(const Call& call) {
    Act(*call.view, call.arguments);
    return true;
}

// ---- Which there are

constexpr std::size_t AnyNumber = std::numeric_limits<std::size_t>::max();
struct Command {
    enum Kind { Plain, OnPicture, Opens, Saves, Closes };

    // In small letters, since the word from the script is made small before the comparison.
    const wchar_t* name;
    std::size_t least, most;  // arguments
    bool (*act)(const Call& call);
    Kind kind = OnPicture;

    // Those that open have to run with no picture in front, and while awaitsOpen is set; skipping
    // them would leave no way out of that state.
    bool needsPicture() const { return kind != Plain && kind != Opens; }
};

constexpr Command commands[] = {
    {L"open", 1, 1, openFile, Command::Opens},
    {L"save", 0, 0, save, Command::Saves},
    {L"saveas", 1, 1, saveAs, Command::Saves},
    {L"close", 0, 0, close, Command::Closes},
    {L"rerender", 0, 0, rerender},
    {L"import", 1, 1, import},
    {L"export", 1, 1, exportTo},
    {L"cutoutimport", 1, 1, importCutouts},
    {L"replay", 1, 1, replay},
    {L"applystyle", 2, AnyNumber, withStyles<ApplyStylesToPicture>},
    {L"replaystyle", 2, AnyNumber, withStyles<ReplayStyles>},
    {L"material", 4, AnyNumber, withStyles<ApplyStyleToMaterials>},
    {L"openlibrary", 1, 1, openLibrary, Command::Plain},
    {L"closelibrary", 1, 1, closeLibrary, Command::Plain},
};

using Document = Zuv::Handle<MacVumoDocument>;

// Whether the picture in front is the one that the line is meant for.
bool isMeant(const Document& front, const Command& command, ScriptState& state) {
    // Skipped without a word, since the failure that led here has been told. This holds for close
    // too, so a picture that couldn't be saved isn't lost by the next line.
    if (state.awaitsOpen || std::ranges::count(state.notSaved, front)) return false;
    // Closing when nothing is open is no failure.
    if (front || command.kind == Command::Closes) return bool(front);
    state.awaitsOpen = true;  // or each line would say so
    throw LineFailed(Zuv::MessageText(NoPictureOpen));
}

void check(const Command& command, Arguments arguments, const Document& front, ScriptState& state) {
    // For save, which takes none, one argument is too many; for applystyle, one is too few.
    const bool isTooMany = arguments.size() > command.most;
    if (isTooMany || arguments.size() < command.least)
        throw LineFailed(
            Zuv::FormatWideString(Zuv::MessageText(isTooMany ? TooManyWords : TooFewWords), command.name));
    // In a run on the front document, other commands may work on unsaved changes, but close would
    // throw them away.
    const bool sparesUnsaved = command.kind == Command::Closes || state.leavesUnsavedAlone;
    if (command.needsPicture() && sparesUnsaved && std::ranges::count(state.unsaved, front)) {
        // Set before the throw, so that the lines after this one are skipped and don't fail one by
        // one.
        state.awaitsOpen = true;
        throwHasUnsavedWork(*front);
    }
}

}  // namespace

std::wstring FailedToRead(const fs::path& file, int status) {
    return Zuv::FormatWideString(Zuv::MessageText(CantBeRead), Platform::displayName(file),
                                 Zuv::ErrorText(status));
}

void CheckLibrary(const fs::path& file) {
    const StyleLib* const open = FindOpenStyleLibrary(file);
    // All three have to hold: an outdated library without changes, or a changed one that isn't
    // outdated, passes.
    if (open && open->isOutdated() && open->hasUnsavedChanges())
        throw LineFailed(Zuv::FormatWideString(Zuv::MessageText(HasUnsavedWork), open->name()));
}

VumoView* OpenUnasked(const fs::path& file) {
    VumoView* const view = TheApp().openDocumentFile(file);
    const Zuv::Handle<MacVumoDocument> document(view ? &view->macDocument() : nullptr);
    // Only a document without changes whose file has changed is read again. A modified one is
    // returned as it is, and the callers deal with it.
    if (!document || document->isModified() || !document->hasFileChanged()) return view;
    // The view is asked for anew after reading; null tells that reading failed.
    return document->revert() == 0 ? document->showWindow() : nullptr;
}

bool SaveUnasked(MacVumoDocument& document, ScriptState& state) {
    // Nothing to write counts as saved, so the file isn't touched.
    if (!document.isModified()) return true;
    const bool hasFile = !document.filePath.empty();
    // Saving over a file that has changed meanwhile would lose what was put into it.
    if (hasFile && !document.hasFileChanged()) {
        const fs::path file = Zuv::PathFromText(document.filePath);
        return mayWrite(file, &document) && isWritten(document.saveTo(file), state);
    }
    AlertText(Zuv::FormatWideString(Zuv::MessageText(CantBeSaved), titleOf(document)),
              Zuv::MessageText(hasFile ? FileHasChanged : HasNoFile), AlertKind::Caution);
    return false;
}

void CloseUnasked(MacVumoDocument& document, ScriptState& state) {
    {
        // The list and the windows may hold the last other handles, and the document has to
        // outlive closeWindows(). The block lets go of it before the closed windows are freed.
        const Zuv::Handle<MacVumoDocument> alive(&document);
        std::erase(state.notSaved, alive);
        document.closeWindows();
    }
    Platform::Workspace::freeClosedWindows();  // a run may open thousands
}

void DoScriptCommand(ScriptState& state, const fs::path& folder) {
    // A view of the state's words, not a copy: they must not change while the command runs.
    const Arguments words = state.words;
    if (words.empty()) return;
    const std::wstring name = Zuv::ToLower(words[0]);
    const auto command = std::ranges::find_if(commands, [&](const Command& c) { return name == c.name; });
    // An unknown first word is passed over without a failure.
    if (command == std::end(commands)) return;
    const Arguments arguments = words.subspan(1);

    VumoView* const view = TheApp().frontDocumentView();
    const Document front(view ? &view->macDocument() : nullptr);
    if (command->needsPicture() && !isMeant(front, *command, state)) return;

    // Unless all goes well, what follows isn't meant for the picture in front, or would lose it.
    const bool saves = command->kind == Command::Saves, leadsOn = saves || command->kind == Command::Opens;
    // Say saveas is refused: awaitsOpen stays true and the picture stays in notSaved, so a close
    // in the next line is skipped, until an open succeeds.
    if (leadsOn) state.awaitsOpen = true;
    // Never null here, as isMeant() lets a saving command through only with a picture in front.
    if (saves) state.notSaved.push_back(front);
    // May throw; the marks set above then stay, as they do when act returns false.
    check(*command, arguments, front, state);
    fs::path file;
    // From /jobs/scripts, ../a.png gives /jobs/a.png; an absolute path replaces the folder. Only
    // the text is worked on, so links aren't followed.
    if (!arguments.empty()) file = (folder / Zuv::PathFromText(arguments[0])).lexically_normal();
    // The result matters only for commands that open or save; for the others there is no mark to
    // take back.
    if (!command->act({state, view, arguments, file}) || !leadsOn) return;
    state.awaitsOpen = false;
    if (saves) std::erase(state.notSaved, front);
}
