#pragma once

#include <functional>
#include <string>

#include "toolkit/alerts.h"

// For work that runs without anybody at the screen: the function gets what each alert would say, and gives
// the button that counts as pressed, or 0 to have it shown all the same.
using AlertOutput = std::function<int(const std::wstring& text, AlertKind kind)>;

// None: they show again. Gives the one before.
AlertOutput SetAlertOutput(AlertOutput output);
