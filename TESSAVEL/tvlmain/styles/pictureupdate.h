#pragma once

// Pictures of styles that are being made anew, as those see it who load the styles' files. Main thread only.

inline bool RenderingStyleThumbnail = false;
inline bool ThumbnailUpdateStopped = false;

inline bool IsRenderingStyleThumbnail() { return RenderingStyleThumbnail; }
inline void StopThumbnailUpdate() { ThumbnailUpdateStopped = true; }
