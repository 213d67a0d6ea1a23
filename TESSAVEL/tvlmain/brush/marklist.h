#pragma once

#include <string>
#include <vector>

#include "tvlmain/brush/multimarksettings.h"

class SettingsStore;

// The images that a tool lays in turn, as its preferences and styles hold them.

inline constexpr int MostMarks = 12;

// Whose they are. The painter has one size for each, and paints with all of them in its own colour.
enum class MarksOf { Painter, FlatStamp, SurfaceStamp };

// Those up to the first that is broken, and no more than the user could choose. Images that were there before
// are only loaded again when their files were written since. Those of the preferences stay unread: photos
// take seconds, and the program starts with the settings of all tools.
void LoadMarks(const SettingsStore& store, const std::wstring& tool, MarksOf kind,
               std::vector<MultiMarkSettings>& marks);
void ReadUnreadMarks(
    std::vector<MultiMarkSettings>& marks);  // for a tool in use; tells the user what can't be
bool ReadMarkImagesAgain(std::vector<MultiMarkSettings>& marks);  // if so; whether there is another one now
// Without those that have no file.
void SaveMarks(const SettingsStore& store, const std::wstring& tool, MarksOf kind,
               const std::vector<MultiMarkSettings>& marks);

// Takes the image as the mark's, with its middle on the stroke. False leaves the mark alone.
bool LoadMarkImage(MultiMarkSettings& mark, const std::wstring& path, bool quiet);
