#pragma once

#include <functional>
#include <string>

// Where a category or style stands in its library: the names from the top, with two backslashes between them.

std::wstring JoinStylePath(const std::wstring& parent, const std::wstring& name);
std::wstring StylePathLeaf(const std::wstring& path);
std::wstring StylePathParent(const std::wstring& path);  // empty at the top
bool ContainsPathSeparator(const std::wstring& text);    // no name may

// The prefix and each name on a line of its own, to say in a message what wasn't found.
std::wstring StylePathLines(const std::wstring& prefix, const std::wstring& path);

// "Wall copy 3" is a copy of "Wall".
std::wstring CopyBaseName(const std::wstring& name);

// The name itself, or "Wall copy", "Wall copy 1", … whichever is the first that isn't taken.
std::wstring FreeCopyName(const std::wstring& name, const std::function<bool(const std::wstring&)>& isTaken);
