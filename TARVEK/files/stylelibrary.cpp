#include "tarvek/files/stylelibrary.h"

#include "platform/files.h"
#include "platform/propertylist.h"
#include "platform/safefile.h"
#include "toolkit/alerts.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

using Real = double;
constexpr int LibraryVersion = 4;

PropertyArrayRef vector(Real x, Real y, Real z) {
    return std::make_shared<PropertyArray>(PropertyArray{{x, y, z}});
}

// The cutout tool with the model in its hand: it stands upright where the user puts it.
PropertyDictionaryRef styleOf(const ExportedPiece& piece, int number, const std::wstring& baseName) {
    constexpr int fields = 235;  // tool, locks, colour, grain, blending and fade
    const std::pair<const wchar_t*, PropertyValue> values[] = {
        {L"CM\\Axes", L"0/0/0 1/0/0 0/0/-1 1 1"},
        {L"CM\\CastShadow", 0},
        {L"CM\\ClipHigh", vector(1, 1, 1)},
        {L"CM\\ClipLow", vector(0, 0, 0)},
        {L"CM\\IAxis", vector(0, 1, 0)},
        {L"CM\\IScale", Real(1)},
        {L"CM\\Name", piece.name},
        {L"CM\\Offset", vector(0, 0, -1)},
        {L"CM\\Path", baseName},
        {L"CM\\Start", L"0/0/0/100"},
        {L"CM\\Version", 2},
        {L"CM\\Visible", 1},
        {L"Cutout\\Angle", 0},
        {L"Cutout\\AxisAligned", 1},
        {L"Cutout\\DScale", L"1"},
        {L"Cutout\\Filename", piece.fileName},
        {L"Cutout\\Frontal", 1},
        {L"Cutout\\HScale", L"1"},
        {L"Cutout\\HookType", 0},
        {L"Cutout\\HookX", Real(0)},
        {L"Cutout\\HookY", Real(0)},
        {L"Cutout\\HookZ", Real(0)},
        {L"Cutout\\LinkScales", 1},
        {L"Cutout\\Materials", 2},
        {L"Cutout\\Measure", 4},
        {L"Cutout\\Offset", Real(0)},
        {L"Cutout\\RPCAlphaThreshold", Real(0)},
        {L"Cutout\\ReflectX", 0},
        {L"Cutout\\ReflectY", 0},
        {L"Cutout\\Shadows", 0},
        {L"Cutout\\Smooth", 1},
        {L"Cutout\\Twist", Real(0)},
        {L"Cutout\\Type", 0},
        {L"Cutout\\VScale", L"1"},
        {L"Cutout\\Vertical", 1},
        {L"Cutout\\White", 0},
        {L"FldActive", fields},
        {L"FldAvail", fields},
        {L"Name", std::to_wstring(number)},
        {L"Toolbox\\Col", 0xFFFFFF},
        {L"Toolbox\\Cutout", 100},
        {L"Toolbox\\Fad", 100},
        {L"Toolbox\\Fog", 0},
        {L"Toolbox\\Res", 100},
        {L"Toolbox\\ToolState", L"2002,0,1,0,0,0"},
        {L"Version", LibraryVersion},
    };
    const auto style = std::make_shared<PropertyDictionary>();
    for (const auto& [key, value] : values) style->set(key, value);
    return style;
}

}  // namespace

void WriteCutoutStyleLibrary(const std::vector<ExportedPiece>& pieces, const std::wstring& baseName,
                             const std::filesystem::path& file) {
    const auto styles = std::make_shared<PropertyArray>();
    for (const ExportedPiece& piece : pieces)
        styles->items.push_back(styleOf(piece, int(styles->items.size()), baseName));
    const auto category = std::make_shared<PropertyDictionary>();
    category->set(L"Name", L"Default");
    category->set(L"Styles", styles);
    category->set(L"Version", LibraryVersion);
    const auto library = std::make_shared<PropertyDictionary>();
    library->set(L"Categories", std::make_shared<PropertyArray>(PropertyArray{{category}}));
    library->set(L"Desc", L"Tessavel Cutouts File");
    library->set(L"Version", LibraryVersion);

    constexpr std::uint32_t cantWrite = 21341;
    std::string xml;
    if (writePropertyList(library, xml) || replaceFile(file, xml))
        AlertText(Zuv::FormatWideString(Zuv::MessageText(cantWrite), textFromPath(file)), {},
                  AlertKind::Stop);
}
