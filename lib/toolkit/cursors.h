#pragma once

#include <cstdint>

// The mouse cursors of the programs go by number: up to 128 the desktop's own (Platform::showThemeCursor),
// others by a table of pictures in the program's cursors/ folder. Main thread only.

struct CursorId {
    constexpr CursorId() = default;  // the arrow
    constexpr CursorId(std::uint32_t cursorNumber) : number(cursorNumber) {}

    std::uint32_t number = 0;

    friend constexpr bool operator==(const CursorId&, const CursorId&) = default;
};

// Shows the cursor. One whose picture can't be loaded, or that isn't in the table, is a cross-hair.
void LoadCursorTable(CursorId cursor);

// Shows that the program is busy while it lives. They don't nest: the first to go ends it.
class WaitCursor {
public:
    WaitCursor();
    ~WaitCursor();
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
};

// Forgets the pictures. Called once, when the event loop has ended.
void UnregisterCursors();
