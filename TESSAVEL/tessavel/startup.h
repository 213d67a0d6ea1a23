#pragma once

// The user's copies of what comes with the program: the list of paper sizes, and the first preferences. What
// is there already stays. To be called before anybody asks for a preference.
void SetUpUserFiles();

// Says so when these files couldn't be made, or the preferences can't be read. The program starts without
// them then, and keeps a damaged file beside the new one.
void ReportMissingSettings();

// What tools and windows are set to goes to the preferences, which still have to be written.
void KeepSettings();
