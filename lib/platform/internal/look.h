#pragma once

#include <QFont>

#include "platform/text.h"

class QApplication;

// How everything looks, whatever the desktop says: palettes are laid out by arithmetic.
namespace Platform::Internal {

// Style, colours and fonts of all widgets. Called once, right after the application object is made.
void applyLook(QApplication& application);

QFont fontFor(SystemFont font);

}  // namespace Platform::Internal
