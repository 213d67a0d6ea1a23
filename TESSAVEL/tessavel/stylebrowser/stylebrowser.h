#pragma once

#include <filesystem>
#include <string>

// The open style libraries and their window, for the rest of the program. Which libraries are open tells
// StyleBrowser::openLibraries (tvlmain/styles/stylehosts.h).

class StyleCat;
class StyleItem;
class StyleLib;
class TsvStyle;

// ---- Libraries

// Opens the file, or takes the library that is open for it. Null when it can't be read: the user knows why.
StyleLib* OpenStyleLibrary(const std::filesystem::path& file, bool locked = false);
// Writes its changes. False when that fails: it stays open, and the user knows.
bool CloseStyleLibrary(StyleLib* library);
// Of the library at that path, in any case. The name stays as it is when none is open there.
bool FindStyleLibraryNameByLocation(std::wstring& name, const std::wstring& path);

// ---- The window

void ShowStyleBrowser();
void HideStyleBrowser();
bool IsStyleBrowserVisible();
// One of its file dialogs is open: its commands wait, and documents leave the keys to it.
bool IsStyleBrowserSheetOpen();
// Has the user choose library files, and opens them. The last one, or null.
StyleLib* RunOpenStyleLibraryDialog();

StyleItem* CurrentStyleContainer();  // the library or category that it shows, or null
// Selects it in its category, if the window has been used. Nothing for null.
void RevealStyleItem(StyleItem* item);
void RenameInStyleHistory(const StyleCat& category, const std::wstring& newName);  // before it takes the name
// Asks first, and then whoever shows styles should look again.
void DeleteStyleFromSelector(TsvStyle& style);

// After any change of a library that the window may show: of names, marks and pictures, of items that came or
// went. What was selected is found again by its name.
void RefreshStyleBrowser();
void RefreshStyleBrowserSoon();  // once the present event is done

// ---- Pictures of styles that are being made anew (stylepictures.h)

bool IsUpdatingStyleThumbnails();  // tools are loaded for them: panels needn't follow
