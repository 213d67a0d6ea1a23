#pragma once

#include "tvlmain/styles/stylelib.h"

// The dialogs in which the user makes and edits what is in style libraries. Each returns when it has closed;
// whoever shows libraries has followed then. What isn't there (null) is nothing to edit.

// A style of what the tools are set to. The place is what the dialog proposes; name and description come from
// another style, if one is given. Null when the user gives up.
TsvStyle* ShowAddStyleDialog(StyleLib* library, StyleCat* category, TsvStyle* like = nullptr);
void ShowAddCategoryDialog(StyleLib* library, StyleCat* parent);

void ShowLibraryPropertiesDialog(StyleLib* library);
void ShowCategoryPropertiesDialog(StyleCat* category);
void ShowStylePropertiesDialog(TsvStyle* style);
void ShowItemPropertiesDialog(StyleItem* item);  // whichever of these it is
