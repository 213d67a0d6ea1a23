#pragma once

#include <string>
#include <vector>

// A list for an alert: the first names, and how many more there are.
enum class ListedIn { Lines, Sentence };
std::wstring LongListText(const std::vector<std::wstring>& names, ListedIn where);
