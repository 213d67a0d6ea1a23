#include "tessavel/stylebrowser/stylebrowser.h"

void RefreshStyleBrowser() {}
void RefreshStyleBrowserSoon() {}
