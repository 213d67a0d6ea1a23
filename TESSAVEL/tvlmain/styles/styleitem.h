#pragma once

#include "zuvcore/handle.h"

// A style or a category of styles.
class StyleItem : public Zuv::Handlable {
public:
    // Of a category: its styles, and whether undo has taken back what was recorded as one.
    virtual int childCount() const = 0;
    virtual void setChildUndone(int position, bool undone) = 0;
};
