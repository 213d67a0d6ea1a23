#pragma once

#include <cstdint>
#include <string>

// How far long work on the main thread has come, in percent of the whole, and whether the user wants it to
// end.
//
//     ProgressLevel level(11159);
//     for (int i = 0; i < count; ++i) {
//         if (!SetProgress(double(i) / count)) return cancelled;
//         …
//     }
//
// Work that calls other work gives it a part of its own range with ProgressRange.

// Levels nest: the text of the outermost is shown, with the percentage in it.
void BeginProgress(std::uint32_t message);
void BeginProgressWithText(std::uint32_t message, const std::wstring& text);
void EndProgress();
bool IsProgressActive();

// Reports a fraction of the active range. False when the user has cancelled.
bool SetProgress(double fraction);

class ProgressLevel {
public:
    explicit ProgressLevel(std::uint32_t message) { BeginProgress(message); }
    ProgressLevel(std::uint32_t message, const std::wstring& text) { BeginProgressWithText(message, text); }
    ~ProgressLevel() { EndProgress(); }
    ProgressLevel(const ProgressLevel&) = delete;
    ProgressLevel& operator=(const ProgressLevel&) = delete;
};

// Makes the first part of the active range the active one, and with each step the part from there to the
// next. The outer range is active again when it ends.
class ProgressRange {
public:
    explicit ProgressRange(double fraction = 0);
    ~ProgressRange();
    ProgressRange(const ProgressRange&) = delete;
    ProgressRange& operator=(const ProgressRange&) = delete;

    void step(double fraction);

private:
    const float outerFrom, outerTo;
    float currentEnd;
};

// Whether the user has pressed the cancel key. Looks at most five times a second; in between it lets one
// redraw through and answers false.
bool PollUserCancel();
// Polls, then tells whether a cancel was found since the outermost work began; see cancellablework.h.
bool UserCancelled();
void ClearUserCancel();  // the user was asked, and wants to go on

// Where progress is shown; the program installs it. Until then nothing shows, and the cancel key still works.
class ProgressDisplay {
public:
    virtual ~ProgressDisplay() = default;
    // The text has one %d for the percentage.
    virtual void begin(const std::wstring& format) = 0;
    virtual void show(int percent) = 0;
    virtual void end() = 0;
};
void SetProgressDisplay(ProgressDisplay* display);  // null for none
