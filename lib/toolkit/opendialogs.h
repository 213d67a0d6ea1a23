#pragma once

// Whether a dialog or alert blocks the whole program. What it waits for may be half done behind it.
bool DialogIsOpen();
