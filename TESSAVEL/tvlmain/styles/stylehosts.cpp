#include "tvlmain/styles/stylehosts.h"

#include "tvlmain/styles/tsvstyle.h"

std::vector<RecordedStroke> StyleRecorder::takeNewStrokes() { return {}; }
