#pragma once

#include <string>

#include "toolkit/anycontrol.h"

// Controls over views of the program's own, which they talk to by data tags. The interface file names the
// view's class.

// The name and icon of a file, or a web address.
class FilenameControl : public AnyControl {
public:
    static constexpr Platform::Code Path = Platform::operator""_code("fVpa", 4);  // std::wstring

    FilenameControl();
    void setPath(const std::wstring& pathOrAddress);
    bool isUrl() const { return url; }

private:
    bool url = false;
};

// Two views with a bar between them that the user can drag. In the interface file both lie in the splitter.
class SplitterControl : public AnyControl {
public:
    static constexpr Platform::Code Type = Platform::operator""_code("svTy", 4);        // int
    static constexpr Platform::Code Ratio = Platform::operator""_code("svsr", 4);       // float
    static constexpr Platform::Code FirstPane = Platform::operator""_code("sv_a", 4);   // View
    static constexpr Platform::Code SecondPane = Platform::operator""_code("sv_b", 4);  // View

    // Which pane keeps its size when the splitter changes its own.
    enum class Keeps { Neither = 0, First = 1, Second = 2 };
    explicit SplitterControl(Keeps itsKept);

    Platform::Status attach(Platform::Window window, int controlId) override;

    float getRatio() const;  // the first pane's part of the length
    void setRatio(float ratio);
    void setSecondPane(Platform::View view);

private:
    const Keeps kept;
};
