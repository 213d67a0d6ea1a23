#pragma once

#include <memory>

class QSocketNotifier;

namespace Platform::Internal {

// The end of the user's session asks the program to quit, as its menu does: through the session manager where
// the desktop has one, else with a signal. While the program has a question to the user, the session waits.
class SessionEnd {
public:
    SessionEnd();
    ~SessionEnd();
    void watch();

private:
    std::unique_ptr<QSocketNotifier> signalled;
};

}  // namespace Platform::Internal
