#include "tvlmain/styles/stylehosts.h"

#include "tvlmain/styles/stylelib.h"

#include "tvlmain/styles/tsvstyle.h"

std::vector<RecordedStroke> StyleRecorder::takeNewStrokes() { return {}; }

StyleLib* FindStyleLibraryByName(const std::wstring& name) {
    for (StyleLib* const library : StyleBrowser::current().openLibraries())
        if (library->name() == name) return library;
    return nullptr;
}
