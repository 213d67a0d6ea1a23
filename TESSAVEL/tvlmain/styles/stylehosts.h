#pragma once

#include <filesystem>
#include <vector>

#include "tvlmain/programpart.h"
#include "tvlmain/styles/styleitem.h"
#include "zuvcore/handle.h"

// What styles need of the program's windows.

class StyleLib;
class TsvStyle;
class VumoDocument;

struct RecordedStroke {
    Zuv::Handle<TsvStyle> style;
    int position = 0;  // among its strokes
};

// Records the tool settings of each stroke as a style.
class StyleRecorder : public ProgramPart<StyleRecorder> {
public:
    virtual bool isRecording() { return false; }
    virtual void record(VumoDocument&) {}
    virtual std::vector<RecordedStroke> takeNewStrokes();  // since the last call: undo takes them back
    virtual void refresh() {}
};

// The window that shows the open style libraries.
class StyleBrowser : public ProgramPart<StyleBrowser> {
public:
    virtual std::vector<StyleLib*> openLibraries() { return {}; }
    virtual void forget(const StyleItem&) {}  // a library that closes, or a category that goes
    // Something else has written a new file where a library's file was: an open one reads it.
    virtual void fileReplaced(const std::filesystem::path&) {}
};

// The first open one of that very name, or null.
StyleLib* FindStyleLibraryByName(const std::wstring& name);

// While it lives the program paints by itself: no style is recorded.
class StyleRecordingPaused {
public:
    StyleRecordingPaused() { ++count; }
    ~StyleRecordingPaused() { --count; }
    StyleRecordingPaused(const StyleRecordingPaused&) = delete;
    StyleRecordingPaused& operator=(const StyleRecordingPaused&) = delete;
    static bool isPaused() { return count > 0; }

private:
    static inline int count = 0;
};
inline void RecordStyle(VumoDocument& document) {
    if (!StyleRecordingPaused::isPaused()) StyleRecorder::current().record(document);
}
inline bool IsStyleRecording() {
    return !StyleRecordingPaused::isPaused() && StyleRecorder::current().isRecording();
}
inline void RefreshStyleRecorder() { StyleRecorder::current().refresh(); }
