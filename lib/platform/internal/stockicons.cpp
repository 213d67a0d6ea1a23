/*
 * Keeps a table of small SVG drawings under four-letter codes and hands one out as a complete SVG
 * document. The table stores just the inner shapes, and stockDrawing puts the shared root element
 * around them. Shapes used by several drawings come in through two macros, which end with the
 * table.
 */
#include "platform/internal/stockicons.h"

namespace Platform::Internal {

namespace {

// The shapes alone aren't valid SVG: they count on the root that stockDrawing adds, both for the
// field's size and for its fill="none", without which shapes that name no fill would be filled
// black.
struct Drawing {
    Code code;
    const char* shapes;  // on a field of 32 × 32
};

// A macro rather than a constant, since only adjacent literals are joined by the compiler. It goes
// first in an entry because SVG paints in order and its white sheet would hide what came before.
// The sheet spans 7 to 26 across and 3.5 to 28.5 down.
#define PAGE                                                                    \
    R"(<path d="M7 3.5h12.5l6.5 6.5v18.5h-19z" fill="#fff" stroke="#7d8690"/>)" \
    R"(<path d="M19.5 3.5v6.5h6.5z" fill="#dfe5eb" stroke="#7d8690" stroke-linejoin="round"/>)"
// White, so it must follow the coloured shape it lies on. With its round ends the stroke reaches
// from 8.5 to 20.5, and the dot starts at 21.8, which leaves a narrow gap between them.
#define MARK                                                                              \
    R"(<path d="M16 10.2v8.6" stroke="#fff" stroke-width="3.4" stroke-linecap="round"/>)" \
    R"(<circle cx="16" cy="23.8" r="2" fill="#fff"/>)"

// A code should stand here once, as the search takes the first match. Line breaks inside the raw
// strings become part of the SVG, where they count as blanks, even within path data.
constexpr Drawing Drawings[] = {
    {"docu"_code, PAGE R"(<path d="M10.5 14.5h12M10.5 18.5h12M10.5 22.5h8" stroke="#b4bcc5"/>)"},
    {"pict"_code, PAGE R"(<rect x="9.5" y="13.5" width="14" height="11" fill="#cfe3f6"/>
        <circle cx="13" cy="17" r="1.6" fill="#f2b92c"/>
        <path d="M9.5 24.5l5-5 3 3 2.5-2.5 3.5 3.5v1z" fill="#5c9a52"/>
        <rect x="9.5" y="13.5" width="14" height="11" fill="none" stroke="#7d8690"/>)"},
    {"nfil"_code,
     R"(<path d="M7 3.5h12.5l6.5 6.5v18.5h-19z" fill="#f6f7f8" stroke="#9aa2ab" stroke-dasharray="2.5 2"/>
        <path d="M12.7 13.6c.2-2.2 1.7-3.3 3.5-3.3 2 0 3.5 1.2 3.5 3.1 0 2.9-3.4 2.9-3.4 5.6"
              fill="none" stroke="#8b939c" stroke-width="2.2" stroke-linecap="round"/>
        <circle cx="16.3" cy="23" r="1.5" fill="#8b939c"/>)"},
    {"fldr"_code, R"(<path d="M3.5 8a1.5 1.5 0 0 1 1.5-1.5h7.5l2.5 3h12a1.5 1.5 0 0 1 1.5 1.5v14
              a1.5 1.5 0 0 1-1.5 1.5h-22a1.5 1.5 0 0 1-1.5-1.5z" fill="#6ea3d8" stroke="#3f77b0"/>
        <path d="M3.5 13.5h25v11.5a1.5 1.5 0 0 1-1.5 1.5h-22a1.5 1.5 0 0 1-1.5-1.5z"
              fill="#a5c9ec" stroke="#3f77b0"/>)"},
    {"disk"_code, R"(<path d="M7.5 7.5h17l4 11h-25z" fill="#eceff2" stroke="#7d8690" stroke-linejoin="round"/>
        <rect x="3.5" y="18.5" width="25" height="7" rx="1.5" fill="#cfd6dd" stroke="#7d8690"/>
        <circle cx="24" cy="22" r="1.4" fill="#4caf50"/>
        <path d="M7 22h9" stroke="#7d8690"/>)"},
    {"ilge"_code, R"(<circle cx="16" cy="16" r="12" fill="#a5c9ec" stroke="#3f77b0"/>
        <ellipse cx="16" cy="16" rx="5" ry="12" fill="none" stroke="#3f77b0"/>
        <path d="M4 16h24M5.8 10h20.4M5.8 22h20.4" stroke="#3f77b0"/>)"},
    {"baro"_code, R"(<path d="M14.5 6.5l-9.5 9.5 9.5 9.5v-5.5h12v-8h-12z" fill="#6ea3d8" stroke="#3f77b0"
              stroke-linejoin="round"/>)"},
    {"faro"_code, R"(<path d="M17.5 6.5l9.5 9.5-9.5 9.5v-5.5h-12v-8h12z" fill="#6ea3d8" stroke="#3f77b0"
              stroke-linejoin="round"/>)"},
    {"cust"_code,
     R"(<path d="M4 9h24M4 16h24M4 23h24" stroke="#9aa3ad" stroke-width="2" stroke-linecap="round"/>
        <circle cx="20" cy="9" r="3" fill="#6ea3d8" stroke="#3f77b0"/>
        <circle cx="10" cy="16" r="3" fill="#6ea3d8" stroke="#3f77b0"/>
        <circle cx="23" cy="23" r="3" fill="#6ea3d8" stroke="#3f77b0"/>)"},
    {"caut"_code, R"(<path d="M16 3.5l13 24.5h-26z" fill="#f2a81d" stroke="#c47f06" stroke-width="1.5"
              stroke-linejoin="round"/>)" MARK},
    {"stop"_code,
     R"(<path d="M10.5 3h11l7.5 7.5v11l-7.5 7.5h-11l-7.5-7.5v-11z" fill="#d8453b" stroke="#a92e26"
              stroke-width="1.2" stroke-linejoin="round"/>)" MARK},
    {"note"_code, R"(<circle cx="16" cy="16" r="13" fill="#3f82c8" stroke="#2a63a0" stroke-width="1.2"/>
        <circle cx="16" cy="9.8" r="2" fill="#fff"/>
        <path d="M16 15.2v8.2" stroke="#fff" stroke-width="3.4" stroke-linecap="round"/>)"},
};

#undef PAGE
#undef MARK

}  // namespace

// An unknown code gives an empty string, which can't be mistaken for a drawing, since a found one
// has at least the root element.
std::string stockDrawing(Code code) {
    for (const Drawing& drawing : Drawings)
        if (drawing.code == code)
            return std::string(
                       R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32" fill="none">)") +
                   drawing.shapes + "</svg>";
    return {};
}

}  // namespace Platform::Internal
