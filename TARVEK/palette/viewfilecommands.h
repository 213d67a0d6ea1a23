#pragma once

// Of the active document's view, with a file that the user chooses.
void LoadViewParametersCommand();
void SaveViewParametersCommand();
