/*
 * Shortens a text to a width by measuring it together with its ellipsis, starting from a guessed
 * length.
 */
#include "toolkit/textfit.h"

#include <algorithm>

std::wstring cutAtEnd(const std::wstring& text, Platform::SystemFont font, double width) {
    const double whole = Platform::measureText(text, font).width;
    if (whole <= width) return text;
    if (width <= 0) return {};
    // From a good guess it is never far.
    const auto fits = [&](std::size_t length) {
        return Platform::measureText(text.substr(0, length) + L'…', font).width <= width;
    };
    // If 20 characters measure 200 and the width is 100, the guess is 10. The loops then shorten
    // or lengthen it until it just fits.
    std::size_t length = std::min(text.size() - 1, std::size_t(double(text.size()) * width / whole));
    while (length > 0 && !fits(length)) length--;
    while (length + 1 < text.size() && fits(length + 1)) length++;
    return length ? text.substr(0, length) + L'…' : std::wstring();
}
