#pragma once

#include <filesystem>
#include <memory>

#include "platform/code.h"
#include "platform/context.h"

namespace Platform {

// A small picture without a size of its own. Copies share it. Main thread only.
class Icon {
public:
    Icon() = default;  // no icon

    // icons/NUMBER.svg or icons/NUMBER.png of the program's resources; no icon when there is neither. Read
    // once.
    static Icon numbered(int number);
    // The layer's own: "docu" document, "pict" picture, "fldr" folder, "disk" volume, "nfil" missing file,
    // "ilge" place in the Internet, "baro" and "faro" arrows backward and forward, "cust" what can be
    // adjusted, "caut" caution, "note", "stop".
    static Icon stock(Code code);
    // The drawing (SVG) or picture in the file; no icon when it holds none.
    static Icon fromFile(const std::filesystem::path& file);
    // What the file is, by its name: a folder, a volume, a picture, a document, or missing.
    static Icon ofFile(const std::filesystem::path& file);

    explicit operator bool() const { return art_ != nullptr; }
    friend bool operator==(const Icon&, const Icon&) = default;

    // Centred in the rectangle, as large as fits, and crisp at any scale. Upright where y grows downwards.
    void draw(Context& context, const Rect& rect) const;
    // The same in a square image with this many pixels to a side.
    Image image(int side) const;

private:
    struct Art;
    std::shared_ptr<const Art> art_;
};

}  // namespace Platform
