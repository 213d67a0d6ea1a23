/*
 * Turns a depth code into a length with its unit for people to read. The code is first scaled to
 * the document's own unit, then through millimetres to the display unit, and the localised number
 * goes into that unit's message.
 */
#include "platform/locale.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"
#include "zuvcore/widestring.h"

std::wstring VumoDocument::depthText(PixelPoint pixel, std::uint32_t depth) const {
    constexpr std::uint32_t noDepthMessage = 10096;
    if (!cameraProjection || !baseDepth || depth == NoDepth) return Zuv::MessageText(noDepthMessage);

    const double near = camera.lengthScale * camera.nearDepth, far = camera.lengthScale * camera.farDepth;
    // The code's share of the range runs linearly from near to far: with near 2 and far 10, a half
    // gives 2 + 0.5 * 8 = 6.
    const double inDocumentUnits =
        near + cameraProjection->seamlessDepth(pixel.x, pixel.y, depth) / 4294967294.0 * (far - near);
    const int unit = GetDisplayUnitType(this);
    const double shown =
        inDocumentUnits * Zuv::MillimetresPerUnit(camera.lengthUnit) / Zuv::MillimetresPerUnit(unit);
    const std::wstring number =
        Zuv::LocaliseNumberText(Zuv::FormatWideString(L"%.3f", shown), L",", Platform::decimalSeparator());
    return Zuv::FormatWideString(Zuv::MessageText(Zuv::UnitNameMessage(unit)), number);
}
