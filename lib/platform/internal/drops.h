#pragma once

class QWidget;

namespace Platform::Internal {

// Lets files be dropped on the workspace. The view under the mouse is asked first, where its window tracks
// drags; what no view wants is opened, as if the desktop had sent it.
void acceptDrops(QWidget& workspace);

}  // namespace Platform::Internal
