#pragma once

#include <string>

class MattingTool;

// A run of the multi-fill tool, as others see it. Main thread only.

inline bool MultiFillRunning = false;  // the tools change with each style: windows don't follow
// Views draw nothing while it is set: the run shows everything at its end.
inline bool MultiFillSuspendDrawing = false;
inline bool MultiFillStopRequested = false;
inline bool MultiFillAlertsCancellable = false;
// Unless it is null, the styles paint where it lets them, whatever their own locks say.
inline MattingTool* MultiFillConfinement = nullptr;

// Tells the user what went wrong. During a run the alert also offers to end it.
void AlertInMultiFill(const std::wstring& message, const std::wstring& explanation = {});
