#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylelib.h"

// The recorded styles: a category of a library that has no file.
class StrokeRecording final : public StyleRecorder {
public:
    explicit StrokeRecording(std::function<void()> whenChanged);

    StyleCat& recorded() const { return *category; }

    bool isRecording() override { return recording; }
    void setRecording(bool on) { recording = on; }
    // A style of its own for the stroke, or one more stroke of the last style when the tools are as then.
    void record(VumoDocument& document) override;
    std::vector<RecordedStroke> takeNewStrokes() override { return std::exchange(newStrokes, {}); }
    void refresh() override { changed(); }

private:
    TsvStyle* latest(int& number) const;  // the one with the highest number; null and 0 when there is none

    const std::function<void()> changed;
    const std::wstring baseName;
    const Zuv::Handle<StyleLib> library;
    const Zuv::Handle<StyleCat> category;
    std::vector<RecordedStroke> newStrokes;
    bool recording = false;
};
