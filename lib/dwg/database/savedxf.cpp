/*
 * Writes a drawing out as DXF from the source text it was read from, not from the tables built out
 * of it. The text form is put together group by group, the binary form by a converter, and either
 * goes through a SafeFile that is committed last.
 */
#include <charconv>

#include "dwg/database/binarydxf.h"
#include "dwg/database/database.h"
#include "platform/safefile.h"
#include "zuvtarve/filereason.h"

namespace Zuv {
namespace {

std::string textOf(std::string_view source) {
    std::string out;
    out.reserve(source.size());
    DxfGroups groups(source);
    for (DxfGroup group; groups.next(group);) {
        const std::string code = std::to_string(group.code);
        // Codes are padded on the left to three characters: 0 gets two spaces, 40 one, and 1071
        // stays as it is.
        out.append(code.size() < 3 ? 3 - code.size() : 0, ' ');
        out += code + "\r\n";
        if (DxfTypeOf(group.code) == DxfType::Double) {
            char digits[40];
            // Sixteen digits drop the noise of binary fractions: 0.30000000000000004 is written as
            // 0.3. The longest such number, with sign, point and exponent, fits well into the
            // buffer.
            constexpr int significant = 16;
            out.append(digits, std::to_chars(digits, std::end(digits), group.number(),
                                             std::chars_format::general, significant)
                                   .ptr);
        } else {
            out += group.value;
        }
        out += "\r\n";
    }
    return out;
}

}  // namespace

void DrawingDatabase::saveDxf(const std::filesystem::path& file, bool binary) const {
    Platform::SafeFile saved(file);
    try {
        // A BadRecord from either conversion leaves before the commit.
        saved.write(binary ? BinaryFromTextDxf(source, header.version <= "AC1009") : textOf(source));
    } catch (const BadRecord&) {
        throw DrawingError(L"a value makes no sense");
    }
    if (const Platform::Status error = saved.commit()) throw DrawingError(FileReason(error));
}

}  // namespace Zuv
