#include "tarvek/files/exportmodel.h"

#include <cwctype>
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
    std::wstring kept;
    for (const wchar_t sign : name)
        if (std::iswalnum(std::wint_t(sign)) || std::iswspace(std::wint_t(sign))) kept += sign;
    return kept;
}

// One that isn't there yet: "house Walls.3ds", "house Walls 1.3ds", …
std::wstring freeFileName(const fs::path& folder, const std::wstring& name) {
    std::wstring fileName = name + L".3ds";
    std::error_code error;
    for (int n = 1; fs::exists(folder / Zuv::PathFromText(fileName), error); ++n)
        fileName = Zuv::FormatWideString(L"%ls %d.3ds", name, n);
    return fileName;
}

struct Export {
    const Zuv::SmoothModel& model;
    const fs::path folder;
    std::vector<ExportedPiece> pieces;

    void write(std::span<const Zuv::Material* const> materials, const std::wstring& name,
               const std::wstring& prefix) {
        const std::wstring fileName = freeFileName(folder, prefix.empty() ? name : prefix + L" " + name);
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
    // The endings of the models are added to it, also when one was typed.
    const bool isModels = Zuv::ToLower(Zuv::TextFromPath(file.stem().extension())) == L".3ds";
    const std::wstring baseName = Zuv::TextFromPath(isModels ? file.stem().stem() : file.stem());
    Export target{*document.model, file.parent_path(), {}};
    try {
        if (Preferences().exportOneFile)
            target.write(materials, baseName, {});
        else
            for (const Zuv::Material* const& material : materials)
                target.write({&material, 1}, fileNameCharacters(material->name), baseName);
        if (!target.pieces.empty()) WriteCutoutStyleLibrary(target.pieces, baseName, file);
    } catch (const Zuv::ZuvError& error) {
        AlertText(error.wideWhat(), {}, AlertKind::Caution);
    }
}
