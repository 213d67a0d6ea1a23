#pragma once

#include <QFont>

#include "platform/textblock.h"

namespace Platform::Internal {

QFont fontNamed(const FontChoice& choice);
FontChoice choiceOf(const QFont& font);  // the other way round

}  // namespace Platform::Internal
