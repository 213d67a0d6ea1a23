#pragma once

#include <functional>
#include <string>

// For programs that run without anybody at the screen: the function gets what each alert would say, and the
// alert counts as cancelled. None: they show again.
void SetAlertOutput(std::function<void(const std::wstring& text)> output);
