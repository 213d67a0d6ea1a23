#include "tessavel/stylebrowser/icontable.h"

using namespace Platform;

StyleCatTableControl::StyleCatTableControl(StyleListMode itsMode, StyleListOwner& itsOwner)
    : mode(itsMode), window(itsOwner) {}

Status StyleCatTableControl::attach(Window in, int controlId) { return AnyControl::attach(in, controlId); }

void StyleCatTableControl::show(StyleItem* item) {
    container = item;
    refresh();
}

void StyleCatTableControl::refresh() { control().invalidate(); }

void StyleCatTableControl::setFilter(int tool) {
    filter = tool;
    refresh();
}
