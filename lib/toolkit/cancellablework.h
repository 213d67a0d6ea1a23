#pragma once

// Work that the user cancels as a whole, whatever parts it has: within other work a cancel ends both, and
// only the outermost forgets one that came before it. Each ProgressLevel is one, too; see progress.h.
class CancellableWork {
public:
    CancellableWork();
    ~CancellableWork();
    CancellableWork(const CancellableWork&) = delete;
    CancellableWork& operator=(const CancellableWork&) = delete;
};
