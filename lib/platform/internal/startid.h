#pragma once

#include <string>

// The desktop gives each start an id. Only for its sake may a program come to the front while the user works
// with another.
namespace Platform::Internal {

std::string ownStartId();  // to be asked before Qt's application object is made, which takes it away
bool isStartId(const std::string& id);  // as it comes from another process
// Shows the workspace for another start, whose id may be missing.
void bringForward(const std::string& startId);

}  // namespace Platform::Internal
