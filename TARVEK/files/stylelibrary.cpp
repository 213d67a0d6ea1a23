/*
 * Builds a tree of property dictionaries and arrays in memory and writes it out as one property
 * list: a library with a single category, which holds one style per exported piece. The styles
 * share a fixed set of tool settings and differ in the piece's name, its file name and a running
 * number. Turning the tree into text and replacing the file are two steps, and a failure in either
 * ends in the same alert, so the caller gets no result to test.
 */
#include "tarvek/files/stylelibrary.h"

#include "platform/propertylist.h"
#include "platform/safefile.h"
#include "toolkit/alerts.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"

using namespace Platform;

namespace {

using Real = double;
constexpr int LibraryVersion = 4;

// The parameters are Real so that whole numbers, as in vector(0, 0, -1), enter the array as
// doubles and not as ints.
PropertyArrayRef vector(Real x, Real y, Real z) {
    return std::make_shared<PropertyArray>(PropertyArray{{x, y, z}});
}

// The cutout tool with the model in its hand: it stands upright where the user puts it.
PropertyDictionaryRef styleOf(const ExportedPiece& piece, int number, const std::wstring& baseName) {
    constexpr int fields = 235;  // tool, locks, colour, grain, blending and fade
    const auto style = std::make_shared<PropertyDictionary>();
    style->set(L"CM\\Axes", L"0/0/0 1/0/0 0/0/-1 1 1");
    style->set(L"CM\\CastShadow", 0);
    style->set(L"CM\\ClipHigh", vector(1, 1, 1));
    style->set(L"CM\\ClipLow", vector(0, 0, 0));
    style->set(L"CM\\IAxis", vector(0, 1, 0));
    // The C++ type of a value goes along with it: Real(1) is a double, the plain 0 and 1 are ints,
    // and L"1" is text. Keep the type when changing a number.
    style->set(L"CM\\IScale", Real(1));
    style->set(L"CM\\Name", piece.name);
    style->set(L"CM\\Offset", vector(0, 0, -1));
    style->set(L"CM\\Path", baseName);
    style->set(L"CM\\Start", L"0/0/0/100");
    style->set(L"CM\\Version", 2);
    style->set(L"CM\\Visible", 1);
    style->set(L"Cutout\\Angle", 0);
    style->set(L"Cutout\\AxisAligned", 1);
    style->set(L"Cutout\\DScale", L"1");
    style->set(L"Cutout\\Filename", piece.fileName);
    style->set(L"Cutout\\Frontal", 1);
    style->set(L"Cutout\\HScale", L"1");
    style->set(L"Cutout\\HookType", 0);
    style->set(L"Cutout\\HookX", Real(0));
    style->set(L"Cutout\\HookY", Real(0));
    style->set(L"Cutout\\HookZ", Real(0));
    style->set(L"Cutout\\LinkScales", 1);
    style->set(L"Cutout\\Materials", 2);
    style->set(L"Cutout\\Measure", 4);
    style->set(L"Cutout\\Offset", Real(0));
    style->set(L"Cutout\\RPCAlphaThreshold", Real(0));
    style->set(L"Cutout\\ReflectX", 0);
    style->set(L"Cutout\\ReflectY", 0);
    style->set(L"Cutout\\Shadows", 0);
    style->set(L"Cutout\\Smooth", 1);
    style->set(L"Cutout\\Twist", Real(0));
    style->set(L"Cutout\\Type", 0);
    style->set(L"Cutout\\VScale", L"1");
    style->set(L"Cutout\\Vertical", 1);
    style->set(L"Cutout\\White", 0);
    // Both entries take the one constant and so stay equal.
    style->set(L"FldActive", fields);
    style->set(L"FldAvail", fields);
    // This is the running number as text; the piece's own name is under CM\\Name.
    style->set(L"Name", std::to_wstring(number));
    style->set(L"Toolbox\\Col", 0xFFFFFF);
    style->set(L"Toolbox\\Cutout", 100);
    style->set(L"Toolbox\\Fad", 100);
    style->set(L"Toolbox\\Fog", 0);
    style->set(L"Toolbox\\Res", 100);
    style->set(L"Toolbox\\ToolState", L"2002,0,1,0,0,0");
    style->set(L"Version", LibraryVersion);
    return style;
}

}  // namespace

void WriteCutoutStyleLibrary(const std::vector<ExportedPiece>& pieces, const std::wstring& baseName,
                             const std::filesystem::path& file) {
    const auto styles = std::make_shared<PropertyArray>();
    // The size is read before the new style is added, so it serves as the number: the first piece
    // gets 0, the second 1.
    for (const ExportedPiece& piece : pieces)
        styles->items.emplace_back(styleOf(piece, int(styles->items.size()), baseName));
    const auto category = std::make_shared<PropertyDictionary>();
    category->set(L"Name", L"Default");
    category->set(L"Styles", styles);
    category->set(L"Version", LibraryVersion);
    const auto library = std::make_shared<PropertyDictionary>();
    library->set(L"Categories", std::make_shared<PropertyArray>(PropertyArray{{category}}));
    library->set(L"Desc", L"Tessavel Cutouts File");
    library->set(L"Name", baseName);
    library->set(L"Version", LibraryVersion);

    constexpr std::uint32_t cantWrite = 21341;
    std::string xml;
    // Both calls return something that counts as true on failure. If the text can't be made, the
    // second call is skipped and the file on disk is left as it was.
    if (writePropertyList(library, xml) || replaceFile(file, xml))
        AlertText(Zuv::FormatWideString(Zuv::MessageText(cantWrite), Zuv::TextFromPath(file)), {},
                  AlertKind::Stop);
}
