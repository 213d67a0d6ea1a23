/*
 * Reads a DXF file into layers, materials, views and blocks in one pass, and keeps the entities as
 * stretches of the file's text for others to parse. The constructor loads the text, turning binary
 * DXF into text first, and readSections then walks the records up to EOF. The header comes first
 * because its code page governs how later names are decoded. Model space and blocks are views into
 * contents_, so they last as long as the Drawing does.
 */
#include "dwg/drawing.h"

#include <iconv.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "dwg/database/binarydxf.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/filecontents.h"

namespace Zuv {
namespace {

// Changes ASCII letters alone. Other bytes stay, so names with characters beyond ASCII must match
// in those exactly.
char lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c; }

std::string textOf(const std::filesystem::path& file) {
    std::string contents = FileContents(file);
    return IsBinaryDxf(contents) ? TextFromBinaryDxf(contents) : contents;
}

std::string toUtf8(std::string_view text, const std::string& codePage) {
    const iconv_t converter = iconv_open("UTF-8", codePage.c_str());
    // A code page that iconv does not know leaves the text as it was.
    if (converter == iconv_t(-1)) return std::string(text);
    std::string in(text), out(4 * text.size(), '\0');
    char *from = in.data(), *to = out.data();
    std::size_t left = in.size(), room = out.size();
    iconv(converter, &from, &left, &to, &room);
    iconv_close(converter);
    // iconv counts room down as it writes, so the rest is what was not used: 5 bytes reserve 20,
    // and if 14 are left, 6 are kept.
    out.resize(out.size() - room);
    return out;
}

// Characters outside the code page are written as \U+ and four digits.
std::wstring withCodedCharacters(std::wstring text) {
    for (std::size_t at = 0; (at = text.find(L"\\U+", at)) != text.npos; ++at) {
        const std::string digits = WideToUtf8(text.substr(at + 3, 4));
        unsigned character = 0;
        const auto [stop, error] =
            std::from_chars(digits.data(), digits.data() + digits.size(), character, 16);
        // All four digits must be hexadecimal, or the text stays as written. The seven characters
        // of \U+00E9 become one, and the search goes on behind it. Zero is refused, as it would
        // put a terminator into the text.
        if (error == std::errc() && stop == digits.data() + 4 && character != 0)
            text.replace(at, 7, 1, wchar_t(character));
    }
    return text;
}

}  // namespace

bool DrawingNameLess::operator()(std::string_view a, std::string_view b) const {
    return std::ranges::lexicographical_compare(a, b, {}, lower, lower);
}

Drawing::Drawing(const std::filesystem::path& file, Reporter& reporter)
    : file_(file), contents_(textOf(file)) {
    // A DWG file begins with its version, where a DXF file has a group code.
    if (contents_.starts_with("AC10"))
        throw BadFile(1, L"could not read - %ls", L"it is a DWG file. Save it as DXF", file_);
    readSections(reporter);
}

void Drawing::readSections(Reporter& reporter) {
    std::string_view all = contents_;
    if (all.starts_with("\xEF\xBB\xBF")) all.remove_prefix(3);
    DxfGroups groups(all);
    DxfRecord record;
    std::string_view section;
    std::size_t entities = 0;  // where those of the section or the block begin
    std::string block;
    DrawingBlock contents;
    for (unsigned count = 0; record.read(groups); ++count) {
        // Reading takes the first 30 percent of the progress; a report for each 1024th record is
        // enough.
        if (count % 1024 == 0) reporter.report(0, 0, 0.3 * record.start / all.size());
        // Ends where the current record starts, so ENDSEC or ENDBLK itself is left out. With
        // entities at 500 and the record at 900, these are the 400 characters between.
        const auto entitiesUntilHere = [&] { return all.substr(entities, record.start - entities); };
        if (record.kind == "EOF") {
            // Layers come before the materials they refer to, so handles can be resolved only
            // here. A handle without a material gives an empty name.
            for (auto& [name, layer] : layers_)
                if (const auto handle = layerMaterials_.find(name); handle != layerMaterials_.end())
                    layer.material = materialName(handle->second);
            return;
        }
        if (record.kind == "SECTION") {
            section = record.text(2);
            entities = groups.position();
            if (section == "HEADER") readHeader(record);
        } else if (record.kind == "ENDSEC") {
            if (section == "ENTITIES") modelSpace_ = entitiesUntilHere();
            section = {};
        } else if (section == "TABLES" && record.kind == "LAYER") {
            readLayer(record);
        } else if (section == "TABLES" && (record.kind == "VIEW" || record.kind == "VPORT")) {
            try {
                readView(record);
            } catch (const BadRecord&) {
            }
        } else if (section == "OBJECTS" && record.kind == "MATERIAL") {
            materials_[std::string(record.text(5))] = text(record.text(1));
        } else if (section == "BLOCKS" && record.kind == "BLOCK") {
            block = record.text(2);
            // Without this a block whose base or path cannot be read would keep those of the block
            // before it.
            contents = {};
            try {
                contents.base = record.point(10);
                // Bit 4 marks a block whose entities are in another file, named in group 1.
                if (record.integer(70) & 4) contents.otherDrawing = text(record.text(1));
            } catch (const BadRecord&) {
            }
            entities = groups.position();
        } else if (section == "BLOCKS" && record.kind == "ENDBLK") {
            contents.entities = entitiesUntilHere();
            // The name is known from BLOCK, the entities only at ENDBLK. A later block of the same
            // name replaces the earlier one.
            blocks_.insert_or_assign(block, contents);
        }
    }
    // Reached only when the records run out without an EOF.
    groups.fail(L"it ends too early");
}

void Drawing::readHeader(const DxfRecord& section) {
    std::string_view variable, version, page;
    // A group 9 names the variable that the following values belong to. Version and page are
    // collected first, so their order in the section does not matter.
    for (const DxfGroup& group : section.groups) {
        if (group.code == 9) variable = group.value;
        if (group.code == 1 && variable == "$ACADVER") version = group.value;
        if (group.code == 3 && variable == "$DWGCODEPAGE") page = group.value;
    }
    if (version >= "AC1021") return;  // UTF-8 since then
    const std::size_t number = page.find_first_of("0123456789");
    // ANSI_1252 becomes CP1252, the form that iconv takes. A page without digits, or none, counts
    // as 1252.
    codePage_ = "CP" + (number == page.npos ? "1252" : std::string(page.substr(number)));
}

void Drawing::readLayer(const DxfRecord& record) {
    const std::string name(record.text(2));
    // The key is the name as it stands in the file, since entities refer to it in that form; the
    // decoded name is for display.
    AutoLay& layer = layers_[name];
    layer.name = text(name);
    try {
        layer.hidden = (record.integer(70) & 1) || record.integer(62, 7) < 0;  // frozen, or switched off
    } catch (const BadRecord&) {
    }
    if (record.find(347)) layerMaterials_[name] = record.text(347);
}

// A saved view, or what the drawing's window showed last.
void Drawing::readView(const DxfRecord& record) {
    const bool isWindow = record.kind == "VPORT";
    if (!isWindow && (record.integer(70) & 1)) return;  // of the paper
    NamedView view;
    view.name = isWindow ? L"*ACTIVE" : text(record.text(2));
    // Of the windows, only one called *ACTIVE is taken, and just the first that gives a usable
    // view, as several may share that name.
    if (isWindow && (!EqualIgnoringCase(text(record.text(2)), view.name) ||
                     std::ranges::count(views_, view.name, &NamedView::name)))
        return;
    const Vector<3> backwards = ToVector(record.point(isWindow ? 16 : 11, {0, 0, 1}));
    const Point<3> target = record.point(isWindow ? 17 : 12), centre = record.point(isWindow ? 12 : 10);
    const double height = record.number(40),
                 width = isWindow ? height * record.number(41, 1) : record.number(41);
    const double lens = record.number(42, 50);
    view.parallel = !(record.integer(71) & 1);
    // Put as negations, so that NaN fails too. This has to come before unit() and the division by
    // height or lens below.
    if (!(height > 0 && width > 0 && backwards.length() > 0) || (!view.parallel && !(lens > 0))) return;
    // The centre is where the eye and its target have moved to, across the direction of view.
    const Vector<3> moved = EntityAxes(backwards.unit())
                                .preMultiply(view.parallel ? Vector<3>{centre.x, centre.y, 0} : Vector<3>());
    view.eye = target + backwards + moved;
    // Holds the point looked at, not a difference: eye and target are moved alike, so the line of
    // sight keeps its direction.
    view.direction = ToVector(target + moved);
    view.aspect = width / height;
    view.lens = view.parallel ? 0 : 103;
    constexpr double filmDiagonal = 42.06476488041321;  // millimetres
    // A parallel view takes half its diagonal: 40 by 30 gives 25. In perspective it is half the
    // film's diagonal over the focal length: a lens of 50 gives about 0.42.
    view.halfSize = view.parallel ? std::hypot(width, height) / 2 : filmDiagonal / lens / 2;
    views_.push_back(view);
}

std::wstring Drawing::text(std::string_view value) const {
    // The code page comes first, since coded characters are searched for in the wide text.
    return withCodedCharacters(Utf8ToWide(codePage_.empty() ? std::string(value) : toUtf8(value, codePage_)));
}

const DrawingBlock* Drawing::findBlock(std::string_view name) const {
    const auto found = blocks_.find(name);
    return found == blocks_.end() ? nullptr : &found->second;
}

// An unlisted layer is added as visible and without a material, so that the reference stays valid
// after the call; adding to a map does not move its other entries. An empty name means layer 0.
const AutoLay& Drawing::layer(std::string_view name) {
    if (name.empty()) name = "0";
    const auto found = layers_.find(name);
    if (found != layers_.end()) return found->second;
    return layers_.emplace(name, AutoLay{text(name), {}, false}).first->second;
}

std::wstring Drawing::materialName(std::string_view handle) const {
    const auto found = materials_.find(handle);
    return found == materials_.end() ? std::wstring() : found->second;
}

}  // namespace Zuv
