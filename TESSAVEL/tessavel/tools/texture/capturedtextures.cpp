/*
 * Keeps cut-out pictures in a list and gives each an id that holds its index, so settings can
 * carry the id where a file's path would stand. The methods that take a path also accept an
 * ordinary file's path, which finds no entry here. Saving goes through SaveTexture, and the path
 * it returns is kept in the entry for later styles.
 */
#include "tessavel/tools/texture/capturedtextures.h"

#include <cwchar>
#include <optional>

#include "tessavel/exportdialog/exportdialog.h"
#include "tvlmain/rastexpo/rasterexport.h"
#include "zuvcore/messages.h"

namespace {

constexpr std::uint32_t NotSaved = 10733, StyleNeedsFile = 90105;

// "<<12>>" gives 12; an ordinary path lacks the leading "<<" and gives nothing.
std::optional<std::size_t> numberIn(const std::wstring& id) {
    unsigned long long number = 0;
    if (std::swscanf(id.c_str(), L"<<%llu", &number) != 1) return {};
    return std::size_t(number);
}

}  // namespace

std::wstring SaveTexture(const ExportTexture& texture, const std::wstring& title) {
    return ExportPicture([&](RasterExport& exporter) { return exporter.exportTexture(texture); }, title);
}

std::wstring CapturedTextures::add(const Zuv::Handle<RasterTexture>& image) {
    textures.push_back({image, {}});
    // The id is the index, so entries must not be removed or reordered: the third picture stays
    // "<<2>>".
    return L"<<" + std::to_wstring(textures.size() - 1) + L">>";
}

bool CapturedTextures::isId(const std::wstring& path) { return numberIn(path).has_value(); }

auto CapturedTextures::find(const std::wstring& id) const -> const CapturedTexture* {
    const auto number = numberIn(id);
    // An id from settings can hold a number beyond the end of the list.
    return number && *number < textures.size() ? &textures[*number] : nullptr;
}

auto CapturedTextures::find(const std::wstring& id) -> CapturedTexture* {
    return const_cast<CapturedTexture*>(std::as_const(*this).find(id));
}

Zuv::Handle<RasterTexture> CapturedTextures::image(const std::wstring& id) const {
    const CapturedTexture* texture = find(id);
    return texture ? texture->image : nullptr;
}

std::wstring CapturedTextures::shownPath(const std::wstring& path) const {
    if (!isId(path)) return path;
    const CapturedTexture* texture = find(path);
    if (!texture) return {};
    return texture->path.empty() ? Zuv::MessageText(NotSaved) : texture->path;
}

std::wstring CapturedTextures::lastingPath(const std::wstring& path) const {
    const CapturedTexture* texture = find(path);
    return texture && !texture->path.empty() ? texture->path : path;
}

std::wstring CapturedTextures::pathForStyle(const std::wstring& path) {
    if (!isId(path)) return path;
    CapturedTexture* const texture = find(path);
    if (!texture) return {};
    // A refusal is remembered here, so the next call returns the empty path without asking.
    if (!texture->isUnwanted) texture->isUnwanted = !saveForStyle(path);
    return texture->path;
}

bool CapturedTextures::saveForStyle(const std::wstring& path) {
    CapturedTexture* const texture = find(path);
    if (!texture) return true;
    if (texture->path.empty()) texture->path = SaveTexture(*texture->image, Zuv::MessageText(StyleNeedsFile));
    return !texture->path.empty();
}
