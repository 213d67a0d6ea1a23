#include "tarvek/app/batch.h"

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <optional>
#include <string_view>
#include <vector>

#include "tarvek/app/tarvekapp.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/files/renderfiles.h"
#include "toolkit/alertoutput.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

namespace fs = std::filesystem;

namespace {

// Its leading digits; 0 when there are none, or too many pixels.
int pixels(const std::string& word) {
    const bool isNumber = !word.empty() && word[0] >= '0' && word[0] <= '9';
    const unsigned long value = isNumber ? std::strtoul(word.c_str(), nullptr, 10) : 0;
    return value <= LongestSide ? int(value) : 0;
}

std::optional<BatchRequest> parse(int argc, const char* const* argv) {
    BatchRequest request;
    std::vector<std::string> words;
    for (int i = 1; i < argc; ++i) {
        std::string word = argv[i];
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
            return {};
    }
    const std::size_t count = words.size();
    if (count > 5 || count == 3 || (count > 0 && words[0].empty())) return {};
    std::error_code error;
    if (count > 0) request.model = fs::absolute(words[0], error);
    if (count > 1) request.viewName = Zuv::TextFromPath(words[1]);
    if (count > 3) {
        request.size = {pixels(words[2]), pixels(words[3])};
        if (!request.size.width || !request.size.height) return {};
    }
    if (count > 4 && !words[4].empty()) request.output = fs::absolute(words[4], error);
    return request;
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
    if (const auto request = parse(argc, argv)) return *request;
    std::cerr << usage;
    return {};
}

bool ApplyBatch(const BatchRequest& request, CTarvekDoc& document) {
    CTarvekApp& app = TheApp();
    const bool hasSize = request.size.width > 0;
    if (hasSize) app.setRenderSize(request.size);
    document.view.smooth = request.smooth;
    document.view.shadows = request.shadows;
    const auto& views = document.model->views;
    const auto named = std::ranges::find(views, request.viewName, &Zuv::NamedView::name);
    if (!request.viewName.empty() && named != views.end()) {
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
    SetAlertOutput([](const std::wstring& text, AlertKind) {
        constexpr int cancelled = 2;
        std::cerr << "tarvek: " << Zuv::WideToUtf8(text) << '\n';
        return cancelled;
    });
    const auto document = Zuv::MakeHandle<CTarvekDoc>(request.model, false);
    return document->model && ApplyBatch(request, *document) ? 0 : 1;
}
