#include "tessavel/stylebrowser/stylebrowser.h"

void RefreshStyleBrowser() {}
void RefreshStyleBrowserSoon() {}
void RevealStyleItem(StyleItem*) {}
void RenameInStyleHistory(const StyleCat&, const std::wstring&) {}
