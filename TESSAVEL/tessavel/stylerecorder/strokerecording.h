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
    // After each click of a polygon its one stroke becomes longer.
    void record(VumoDocument& document) override;
    std::vector<RecordedStroke> takeNewStrokes() override { return std::exchange(newStrokes, {}); }
    void refresh() override { changed(); }

private:
    void addStroke(const VumoDocument& document);
    TsvStyle* latest(int& number) const;  // the one with the highest number; null and 0 when there is none

    const std::function<void()> changed;
    const std::wstring baseName;
    const Zuv::Handle<StyleLib> library;
    const Zuv::Handle<StyleCat> category;
    std::vector<RecordedStroke> newStrokes;
    struct {
        int document = 0, run = 0;  // in which it was made: their numbers
        RecordedStroke stroke;
    } last;
    bool recording = false;
};
