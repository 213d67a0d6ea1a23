#include "tessavel/stylebrowser/stylebrowser.h"

void RefreshStyleBrowser() {}
void RefreshStyleBrowserSoon() {}
StyleItem* CurrentStyleContainer() { return nullptr; }
void RevealStyleItem(StyleItem*) {}
void RenameInStyleHistory(const StyleCat&, const std::wstring&) {}
