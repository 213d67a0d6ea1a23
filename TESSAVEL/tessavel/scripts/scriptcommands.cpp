#include "tessavel/scripts/scriptcommands.h"

#include <algorithm>
#include <limits>
#include <span>
#include <string_view>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/scripts/scriptfile.h"
#include "tessavel/scripts/stylecommands.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/rastexpo/rasterexport.h"
#include "tvlmain/styles/stylelib.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rawfile.h"
#include "zuvcore/widestring.h"

namespace fs = std::filesystem;
using enum ScriptStep;

namespace {

constexpr std::uint32_t CantBeSaved = 90016, HasNoFile = 90060, FileHasChanged = 90145, CantBeRead = 90064,
                        HasUnsavedWork = 90068, NotOverOthers = 90077, NoPictureName = 90078;

std::wstring extensionOf(const fs::path& file) {
    return Zuv::AsciiToLower(Zuv::TextFromPath(file.extension()));
}

std::wstring titleOf(const MacVumoDocument& document) {
    return document.views().empty() ? L"" : document.views()[0]->window().title();
}

// Of any kind that the program writes, by its first bytes. No text begins with them.
bool isPicture(const fs::path& file) {
    using namespace std::literals;
    static constexpr std::string_view beginnings[] = {"\x89PNG"sv, "\xFF\xD8\xFF"sv, "II*\0"sv, "II+\0"sv,
                                                      "MM\0*"sv,   "MM\0+"sv,        "8BPS\0"sv};
    try {
        std::string head(10, '\0');
        head.resize(Zuv::RawFileReader::open(Zuv::TextFromPath(file)).read(head));
        const bool isBitmap = head.starts_with("BM") && head.ends_with("\0\0\0\0"sv);
        const bool isMovie = head.find("mdat") == 4 || head.find("moov") == 4;
        return isBitmap || isMovie ||
               std::ranges::any_of(beginnings, [&](std::string_view b) { return head.starts_with(b); });
    } catch (const Zuv::ZuvError&) {
        return false;
    }
}

// Scripts come from strangers, too, and a link may lead anywhere: what is written over has to be a picture,
// and none that is open in another document.
bool mayWrite(const fs::path& file, const MacVumoDocument* by) {
    std::error_code error;
    const bool isThere = fs::exists(fs::symlink_status(file, error));
    const std::wstring refusal =
        isThere && !isPicture(file)
            ? Zuv::FormatWideString(Zuv::MessageText(NotOverOthers), Platform::displayName(file))
            : TheApp().whyNotToOverwrite(file, by);
    if (!refusal.empty()) AlertText(refusal, {}, AlertKind::Caution);
    return refusal.empty();
}

// ---- Commands that a file belongs to

ScriptStep openFile(const fs::path& file) { return TheApp().openDocumentFile(file) ? Done : EndsScript; }

ScriptStep openLibrary(const fs::path& file) {
    OpenStyleLibrary(file);
    return Done;
}

ScriptStep closeLibrary(const fs::path& file) {
    if (StyleLib* library = FindOpenStyleLibrary(file)) CloseStyleLibrary(library);
    return Done;
}

// ---- Commands for the front document

ScriptStep saveAs(VumoView& view, const fs::path& file) {
    MacVumoDocument& document = view.macDocument();
    const std::wstring extension = extensionOf(file);
    if (extension != L".vmx" && extension != L".vmp") {
        AlertText(Zuv::MessageText(NoPictureName), {}, AlertKind::Caution);
        return StopsAll;
    }
    return mayWrite(file, &document) && document.saveTo(file) == 0 ? Done : StopsAll;
}

ScriptStep save(VumoView& view) { return SaveUnasked(view.macDocument()) ? Done : StopsAll; }

ScriptStep close(VumoView& view) {
    const Zuv::Handle<MacVumoDocument> document(&view.macDocument());
    document->setModified(false);
    document->close();
    return Done;
}

ScriptStep rerender(VumoView& view) {
    const Zuv::Handle<MacVumoDocument> document(&view.macDocument());
    DoDocumentOperation(document->paintingState, DocumentOperation::Bake);
    document->updateViews(nullptr, false, false);
    return Done;
}

ScriptStep import(VumoView& view, const fs::path& file) {
    MacVumoDocument& document = view.macDocument();
    const auto image = Zuv::MakeHandle<RasterImport>(
        document.isCubeMap() ? ImportPurpose::IntoPanorama : ImportPurpose::IntoPicture, false);
    image->setRequestedSize(document.width(), document.height());
    if (image->load(Zuv::TextFromPath(file)))
        document.addImported(*image);
    else if (image->status() != RasterImport::Cancelled)
        throw LineFailed(FailedToRead(file, image->status()));
    return Done;
}

ScriptStep importCutouts(VumoView& view, const fs::path& file) {
    ImportCutoutFiles({file}, view.document());
    return Done;
}

// 0 for an extension that no format has.
Platform::Code exportFormatFor(const fs::path& file, const VumoDocument& document) {
    const std::wstring extension = extensionOf(file);
    if (extension == L".vmx" || (extension == L".vmp" && document.isCubeMap()))
        return RasterFormat::DepthImage;
    if (extension == L".psd") return RasterFormat::Psd;
    const auto formats = Platform::exportFormats();
    const auto found = std::ranges::find(formats, extension, &Platform::ExportFormat::extension);
    return found == formats.end() ? 0 : found->code;
}

ScriptStep exportTo(VumoView& view, const fs::path& file) {
    ExportRequest request;
    request.view = &view;
    request.path = file;
    request.format = exportFormatFor(file, view.document());
    request.asksSettings = false;
    if (!request.format) return Done;
    if (!mayWrite(file, nullptr)) return StopsAll;
    const int status =
        DoDocumentOperation(view.document().paintingState, DocumentOperation::Export, &request);
    return status == 0 ? Done : StopsAll;
}

// ---- Which there are

using Arguments = std::span<const std::wstring>;

constexpr std::size_t AnyNumber = std::numeric_limits<std::size_t>::max();
struct DocumentCommand {
    const wchar_t* name;
    std::size_t least, most;  // arguments
    ScriptStep (*act)(VumoView& view, Arguments arguments, const fs::path& file);
    bool losesChanges = false;
};

template <ScriptStep (*Act)(VumoView&)>
ScriptStep plain(VumoView& view, Arguments, const fs::path&) {
    return Act(view);
}
template <ScriptStep (*Act)(VumoView&, const fs::path&)>
ScriptStep withFile(VumoView& view, Arguments, const fs::path& file) {
    return Act(view, file);
}
template <void (*Act)(VumoView&, Arguments)>
ScriptStep withStyles(VumoView& view, Arguments arguments, const fs::path&) {
    return Act(view, arguments), Done;
}
ScriptStep replay(VumoView&, Arguments, const fs::path& file) { return ReplayLibrary(file), Done; }

constexpr DocumentCommand documentCommands[] = {
    {L"save", 0, 0, plain<save>},
    {L"close", 0, 0, plain<close>, true},
    {L"rerender", 0, 0, plain<rerender>},
    {L"saveas", 1, 1, withFile<saveAs>},
    {L"import", 1, 1, withFile<import>},
    {L"export", 1, 1, withFile<exportTo>},
    {L"cutoutimport", 1, 1, withFile<importCutouts>},
    {L"replay", 1, 1, replay},
    {L"applystyle", 2, AnyNumber, withStyles<ApplyStylesToPicture>},
    {L"replaystyle", 2, AnyNumber, withStyles<ReplayStyles>},
    {L"material", 4, AnyNumber, withStyles<ApplyStyleToMaterials>},
};

constexpr struct {
    const wchar_t* name;
    ScriptStep (*act)(const fs::path& file);
} fileCommands[] = {{L"open", openFile}, {L"openlibrary", openLibrary}, {L"closelibrary", closeLibrary}};

}  // namespace

std::wstring FailedToRead(const fs::path& file, int status) {
    return Zuv::FormatWideString(Zuv::MessageText(CantBeRead), Platform::displayName(file),
                                 Zuv::ErrorText(status));
}

bool SaveUnasked(MacVumoDocument& document) {
    if (!document.isModified()) return true;
    const bool hasFile = !document.filePath.empty();
    if (hasFile && !document.hasFileChanged())
        return document.saveTo(Zuv::PathFromText(document.filePath)) == 0;
    AlertText(Zuv::FormatWideString(Zuv::MessageText(CantBeSaved), titleOf(document)),
              Zuv::MessageText(hasFile ? FileHasChanged : HasNoFile), AlertKind::Caution);
    return false;
}

ScriptStep DoScriptCommand(const ScriptState& state, const fs::path& folder) {
    const Arguments words = state.words;
    if (words.empty()) return Done;
    const std::wstring name = Zuv::ToLower(words[0]);
    const Arguments arguments = words.subspan(1);
    fs::path file;
    if (!arguments.empty()) file = (folder / Zuv::PathFromText(arguments[0])).lexically_normal();

    for (const auto& command : fileCommands)
        if (name == command.name) return arguments.size() == 1 ? command.act(file) : Done;
    VumoView* const view = TheApp().frontDocumentView();
    const auto command = std::ranges::find_if(documentCommands, [&](const DocumentCommand& c) {
        return name == c.name && arguments.size() >= c.least && arguments.size() <= c.most;
    });
    if (!view || command == std::end(documentCommands)) return Done;
    if ((command->losesChanges || state.leavesUnsavedAlone) &&
        std::ranges::count(state.unsaved, &view->macDocument()))
        throw Zuv::ZuvError(
            Zuv::FormatWideString(Zuv::MessageText(HasUnsavedWork), titleOf(view->macDocument())));
    return command->act(*view, arguments, file);
}
