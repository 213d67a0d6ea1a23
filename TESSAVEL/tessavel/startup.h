#pragma once

// The user's copies of what comes with the program: the list of paper sizes, and the first preferences. What
// is there already stays. To be called before anybody asks for a preference.
void SetUpUserFiles();

// Says so when the preferences can't be read. The program starts without them then, and keeps the damaged
// file beside the new one.
void ReportDamagedPreferences();
