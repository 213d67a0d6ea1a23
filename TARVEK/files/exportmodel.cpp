/*
 * Exports chosen materials of a model as 3DS files and describes them in a style library. The
 * selector narrows the list of materials, then Export writes either one file for all or one for
 * each, and notes every piece that succeeded. The library is written last, from those notes. Names
 * are made unused before writing, so existing 3DS files aren't replaced.
 */
#include "tarvek/files/exportmodel.h"

#include <algorithm>
#include <cwctype>
#include <initializer_list>
#include <span>

#include "tarvek/app/viewerpreferences.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/files/materialselector.h"
#include "tarvek/files/stylelibrary.h"
#include "toolkit/alerts.h"
#include "toolkit/cursors.h"
#include "zuvcore/errors.h"
#include "zuvcore/format.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

namespace fs = std::filesystem;
using Materials = std::vector<const Zuv::Material*>;

namespace {

// What of a material's name can stand in that of a file.
std::wstring fileNameCharacters(const std::wstring& name) {
    // Only letters, digits and white space are kept: "Oak-2 (dark)" becomes "Oak2 dark".
    std::wstring kept;
    for (const wchar_t sign : name)
        if (std::iswalnum(std::wint_t(sign)) || std::iswspace(std::wint_t(sign))) kept += sign;
    return kept;
}

// The first of "house", "house 1", … that no file there has with one of these endings.
std::wstring unusedName(const fs::path& folder, const std::wstring& name,
                        std::initializer_list<const wchar_t*> endings) {
    // The error code keeps exists from throwing; a name that can't be looked up counts as unused.
    const auto isUsed = [&](const std::wstring& tried) {
        std::error_code error;
        return std::ranges::any_of(endings, [&](const wchar_t* ending) {
            return fs::exists(folder / Zuv::PathFromText(tried + ending), error);
        });
    };
    std::wstring unused = name;
    for (int n = 1; isUsed(unused); ++n) unused = Zuv::FormatWideString(L"%ls %d", name, n);
    return unused;
}

// Collects the pieces while writing them, for the library that refers to them.
struct Export {
    const Zuv::SmoothModel& model;
    const fs::path folder;
    std::vector<ExportedPiece> pieces;

    void write(std::span<const Zuv::Material* const> materials, const std::wstring& name,
               const std::wstring& prefix) {
        // The disk is asked anew for each piece, so files written earlier in the same run count
        // too: a second "house Oak" becomes "house Oak 1".
        const std::wstring fileName =
            unusedName(folder, prefix.empty() ? name : prefix + L" " + name, {L".3ds"}) + L".3ds";
        // A piece for which exportFaces returns false is left out of the library.
        if (model.exportFaces(materials, folder / Zuv::PathFromText(fileName)))
            pieces.push_back({name, fileName});
    }
};

}  // namespace

void ExportModelFiles(CTarvekDoc& document, const fs::path& file) {
    std::vector<Zuv::Material*> chosen;
    for (const auto& [name, entry] : document.model->materials()) chosen.push_back(entry.material);
    if (!RunExportSelector(chosen)) return;
    const Materials materials(chosen.begin(), chosen.end());

    const WaitCursor busy;
    const fs::path folder = file.parent_path();
    fs::path library = file;
    std::wstring baseName = Zuv::TextFromPath(file.stem());
    // Who typed the name of a model gets a library called like it, and wasn't asked whether to replace one.
    if (Zuv::ToLower(Zuv::TextFromPath(file.stem().extension())) == L".3ds") {
        // "house.3ds.xml" has the stem "house.3ds" and so gives "house". If house.3ds or house.xml
        // exists there, both names become "house 1".
        baseName = unusedName(folder, Zuv::TextFromPath(file.stem().stem()), {L".3ds", L".xml"});
        library = folder / Zuv::PathFromText(baseName + L".xml");
    }
    Export target{*document.model, folder, {}};
    try {
        if (Preferences().exportOneFile)
            target.write(materials, baseName, {});
        else
            for (const Zuv::Material* const& material : materials)
                target.write({&material, 1}, fileNameCharacters(material->name), baseName);
        // When no piece was written, no library is either.
        if (!target.pieces.empty()) WriteCutoutStyleLibrary(target.pieces, baseName, library);
    } catch (const Zuv::ZuvError& error) {
        AlertText(error.wideWhat(), {}, AlertKind::Caution);
    }
}
