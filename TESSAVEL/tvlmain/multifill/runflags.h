#pragma once

// A run of the multi-fill tool, as others see it. Main thread only.

// Views draw nothing while it is set: the run shows everything at its end.
inline bool MultiFillSuspendDrawing = false;
