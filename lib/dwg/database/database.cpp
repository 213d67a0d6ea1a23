/*
 * Loads a drawing and answers questions about it afterwards. The file becomes DXF text first,
 * which a DatabaseReader turns into tables, blocks and objects; then an index by number is made,
 * on which the find template relies. The text is kept in the database.
 */
#include "dwg/database/database.h"

#include <algorithm>
#include <cstring>

#include "dwg/database/binarydxf.h"
#include "dwg/database/databasereader.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/filecontents.h"

namespace Zuv {
namespace {

// What a DWG file begins with, and the release that the message names.
constexpr struct {
    std::string_view version;
    const wchar_t* release;
} releases[] = {
    {"AC1009", L"12"},   {"AC1012", L"13"},   {"AC1014", L"14"},   {"AC1015", L"2000"}, {"AC1018", L"2004"},
    {"AC1021", L"2007"}, {"AC1024", L"2010"}, {"AC1027", L"2013"}, {"AC1032", L"2018"},
};

std::string textOf(const std::filesystem::path& file, const std::function<void()>& checkpoint) {
    std::string contents = FileContents(file, checkpoint);
    if (IsBinaryDxf(contents)) return TextFromBinaryDxf(contents, checkpoint);
    // A DWG version that isn't listed gets past this and is refused by the reader, since its first
    // line is no group number.
    for (const auto& one : releases)
        if (contents.starts_with(one.version))
            throw DrawingError(FormatWideString(L"Unreadable DWG %ls drawing (save it as DXF)", one.release));
    // With the mark left in place the first line wouldn't parse as a number.
    if (contents.starts_with("\xEF\xBB\xBF")) contents.erase(0, 3);
    // Lines are split at line feeds only. Where there are some, carriage returns stay, and
    // DxfGroups drops them at the ends of lines.
    if (contents.find('\n') == contents.npos) std::ranges::replace(contents, '\r', '\n');  // of old Macs
    return contents;
}

}  // namespace

DrawingDatabase::DrawingDatabase() = default;
DrawingDatabase::~DrawingDatabase() = default;

// Meant for one call per database, as makeIndex adds to byId without emptying it. If the reader
// throws, the two spaces stay null and there is no index.
void DrawingDatabase::read(const std::filesystem::path& file, Damage damage, const Progress& progress) {
    try {
        // Stored in the member before the reader is made, which keeps views of it instead of
        // copies.
        source = textOf(file, [&] { progress(0); });
    } catch (const OSError& error) {
        throw DrawingError(FormatWideString(L"A file that can’t be opened (%ls)",
                                            MultibyteToWide(std::strerror(error.number()))));
    }
    DatabaseReader reader(*this, source, damage, progress);
    reader.read();
    modelSpace_ = reader.modelSpace;
    paperSpace_ = reader.paperSpace;
    objects = std::move(reader.objects);
    makeIndex();
}

void DrawingDatabase::makeIndex() {
    const auto add = [&](const auto& records) {
        for (const auto& record : records)
            if (record->id != 0) byId.push_back(record.get());
    };
    add(objects);
    add(linetypes);
    add(layers);
    add(textStyles);
    add(dimensionStyles);
    add(views);
    add(windows);
    add(blocks);
    for (const auto& block : blocks)  // of the entities only sections are looked for
        for (const auto& entity : block->entities)
            if (const auto* section = dynamic_cast<const DbSection*>(entity.get())) byId.push_back(section);
    // Being stable, the sort keeps objects of the same number in the order in which they were
    // added, so find returns the earliest one of the kind asked for.
    std::ranges::stable_sort(byId, {}, &DbObject::id);
}

// A binary search, so byId must be sorted already. The span is a view of byId.
std::span<const DbObject* const> DrawingDatabase::findObjects(ObjectId id) const {
    return std::ranges::equal_range(byId, id, {}, &DbObject::id);  // nothing has the number 0
}

std::vector<const DbLayout*> DrawingDatabase::layouts() const {
    std::vector<const DbLayout*> result;
    for (const auto& object : objects)
        if (const auto* layout = dynamic_cast<const DbLayout*>(object.get())) result.push_back(layout);
    std::ranges::sort(result, {}, &DbLayout::name);
    return result;
}

}  // namespace Zuv
