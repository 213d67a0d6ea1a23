#pragma once

#include <QMenuBar>

namespace Platform::Internal {

// The workspace appears with the first window that shows, or when the loop starts.
void showWorkspace();
void setFirstSize(QSize size);  // instead of one that suits the screen
void rememberWorkspace();       // its size, for the next start
void closeWorkspace();          // for good: the program ends
QMenuBar& menuBar();
void placeMenuBar();      // after a change of its menus
void constrainWindows();  // after a change of the usable area

}  // namespace Platform::Internal
