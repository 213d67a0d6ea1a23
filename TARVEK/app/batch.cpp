/*
 * Reads the command line into a request and carries that out on a document, in the viewer or
 * without a window. Reading judges only the form of the words; whether the model has the view and
 * the output's name fits is judged by ApplyBatch, once the model is loaded. RenderUnseen opens a
 * document of its own, sends alerts to the standard error output and then takes the same path
 * through ApplyBatch. That path uses TheApp(), so the application object must exist in both cases.
 */
#include "tarvek/app/batch.h"

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <string_view>
#include <vector>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/files/renderfiles.h"
#include "toolkit/alertoutput.h"
#include "toolkit/alerts.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/modelfiles.h"

namespace fs = std::filesystem;

namespace {

// Its leading digits; 0 when there are none, or too many pixels.
int pixels(const std::string& word) {
    // The first character must be a digit, since strtoul would also take blanks and a sign, and
    // turn "-5" into a huge number.
    const bool isNumber = !word.empty() && word[0] >= '0' && word[0] <= '9';
    const unsigned long value = isNumber ? std::strtoul(word.c_str(), nullptr, 10) : 0;
    // "800x" gives 800. A number too large for strtoul comes back as its largest value, fails here
    // and gives 0 as well.
    return value <= LongestSide ? int(value) : 0;
}

// False when there are words that make no sense.
bool parse(int argc, const char* const* argv, BatchRequest& request) {
    bool knowsOptions = true;
    std::vector<std::string> words;
    for (int i = 1; i < argc; ++i) {
        std::string word = argv[i];
        // An empty word keeps its place, so "" as VIEW names no view and a size can still follow.
        if (word.empty() || word[0] != '-') {
            words.push_back(word);
            continue;
        }
        std::ranges::transform(word, word.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
        if (word == "-quit")
            request.quits = true;
        else if (word == "-shadows")
            request.shadows = true;
        else if (word == "-smooth")
            request.smooth = true;
        else
            knowsOptions = false;
    }
    const std::size_t count = words.size();
    // Three words would be a width without its height.
    if (!knowsOptions || count > 5 || count == 3 || (count > 0 && words[0].empty())) return false;
    std::error_code error;
    if (count > 0) request.model = fs::absolute(words[0], error);
    if (count > 1) request.viewName = Zuv::TextFromPath(words[1]);
    if (count > 3) {
        request.size = {pixels(words[2]), pixels(words[3])};
        if (!request.size.width || !request.size.height) return false;
    }
    if (count > 4 && !words[4].empty()) request.output = fs::absolute(words[4], error);
    return true;
}

// Why the model can't be shown or saved as asked; nothing when it can.
std::wstring refusal(const BatchRequest& request, const std::vector<Zuv::NamedView>& views) {
    constexpr std::uint32_t noSuchView = 90004, noViews = 90005, otherPicture = 90006, noPanoramas = 90450;
    const auto isView = [&](const Zuv::NamedView& view) { return view.name == request.viewName; };
    if (!request.viewName.empty() && std::ranges::none_of(views, isView)) {
        std::wstring names;
        // Views Front and Top give “Front”, “Top”. The list stays empty only when the model names
        // no view, which has a message of its own.
        for (const Zuv::NamedView& view : views) names += (names.empty() ? L"“" : L", “") + view.name + L"”";
        return names.empty() ? Zuv::FormatWideString(Zuv::MessageText(noViews), request.viewName)
                             : Zuv::FormatWideString(Zuv::MessageText(noSuchView), request.viewName, names);
    }
    const std::wstring extension = Zuv::TextFromPath(request.output.extension());
    if (Zuv::AsciiToLower(extension) == L".vmp")
        return Zuv::FormatWideString(Zuv::MessageText(noPanoramas), Platform::displayName(request.output));
    const std::wstring kind = Platform::fileKind(extension);
    const auto isIts = [&](const Platform::ExportFormat& format) { return format.kind == kind; };
    if (Zuv::IsNamedAsModel(request.output) || kind == Platform::fileKind(L".psd") ||
        std::ranges::any_of(Platform::exportFormats(), isIts))
        return Zuv::FormatWideString(Zuv::MessageText(otherPicture), Platform::displayName(request.output));
    return {};
}

}  // namespace

BatchRequest BatchRequest::read(int argc, const char* const* argv) {
    constexpr const char* usage =
        "Usage: tarvek [-quit] [-shadows] [-smooth] [MODEL [VIEW [WIDTH HEIGHT [OUTPUT]]]]\n";
    const auto isHelp = [](std::string_view word) { return word == "--help" || word == "-h"; };
    if (std::any_of(argv + 1, argv + argc, isHelp)) {
        std::cout << usage;
        std::exit(0);
    }
    BatchRequest request;
    // parse goes through all options before it refuses anything, so quits is known even when it
    // fails. -quit needs both a model and an output; a refused request is dropped whole, not
    // passed on half filled.
    if (parse(argc, argv, request) && (!request.quits || request.rendersUnseen())) return request;
    std::cerr << usage;
    if (request.quits) std::exit(2);  // a script would wait for the window for ever
    return {};
}

bool ApplyBatch(const BatchRequest& request, CTarvekDoc& document) {
    // Checked before anything is changed, so a refused request leaves view and size as they were.
    if (const std::wstring reason = refusal(request, document.model->views); !reason.empty()) {
        AlertText(reason, {}, AlertKind::Stop);
        return false;
    }
    CTarvekApp& app = TheApp();
    const bool hasSize = request.size.width > 0;
    if (hasSize) app.setRenderSize(request.size);
    // A switch that wasn't given turns its setting off.
    document.view.smooth = request.smooth;
    document.view.shadows = request.shadows;
    const auto& views = document.model->views;
    const auto named = std::ranges::find(views, request.viewName, &Zuv::NamedView::name);
    if (!request.viewName.empty()) {
        // refusal() has made sure that the name is found. A size from the command line goes before
        // the shape of the view.
        document.takeNamedView(*named, !hasSize && Preferences().useAspect);
    } else if (hasSize && Preferences().viewWholeModel) {
        ViewWholeModel(document.view, request.size);  // that of another shape might cut something off
    }
    document.showNewView();
    if (request.output.empty()) return true;
    bool isSaved = false;
    app.whileWorkerRests([&] { isSaved = RenderDepthImageFile(document, request.output, false); });
    return isSaved;
}

int RenderUnseen(const BatchRequest& request) {
    // Set before the document is opened, so that errors in reading are heard too. Nobody can
    // answer here, so each alert counts as cancelled.
    SetAlertOutput([](const std::wstring& text, AlertKind) {
        constexpr int cancelled = 2;
        std::cerr << "tarvek: " << Zuv::WideToUtf8(text) << '\n';
        return cancelled;
    });
    const auto document = Zuv::MakeHandle<CTarvekDoc>(request.model, false);
    // 1 is for a model or picture that failed; wrong words have already ended the program with 2
    // in read().
    return document->model && ApplyBatch(request, *document) ? 0 : 1;
}
