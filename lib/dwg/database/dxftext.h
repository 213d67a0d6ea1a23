#pragma once

#include <string>
#include <string_view>

namespace Zuv {

// Turns the texts of a file into ours: up to 2004 they are in the code page of who wrote it, then in UTF-8.
// Some are in UTF-8 all the same, and name no code page or that of Western Europe: it holds for what can't be
// UTF-8. Other characters are written as \U+XXXX, or as \M+nXXXX in one of five Asian code pages.
class DxfText {
public:
    DxfText() = default;
    explicit DxfText(std::string_view codePage);  // as files name it: "ANSI_1252", "dos932", "big5", …
    DxfText(DxfText&& other) noexcept;
    DxfText& operator=(DxfText&& other) noexcept;
    ~DxfText();

    std::wstring operator()(std::string_view text) const;

private:
    void* converter = nullptr;  // of the system
};

}  // namespace Zuv
