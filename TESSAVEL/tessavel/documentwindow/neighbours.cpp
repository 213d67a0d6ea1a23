/*
 * Holds the one toolbox state, which callers read and change.
 */
#include "tessavel/documentwindow/neighbours.h"

ToolboxState& Toolbox() {
    static ToolboxState state;
    return state;
}
