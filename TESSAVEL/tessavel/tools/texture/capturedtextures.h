#pragma once

#include <string>
#include <vector>

#include "tvlmain/texture/rastertexture.h"

// Pictures that were cut out of documents. They last until the program ends, and have no file until a style
// needs one: settings name them by an id in place of its path.
class CapturedTextures {
public:
    std::wstring add(const Zuv::Handle<RasterTexture>& image);  // its id

    static bool isId(const std::wstring& path);
    Zuv::Handle<RasterTexture> image(const std::wstring& id) const;  // null for one of an earlier run
    std::wstring shownPath(const std::wstring& path) const;          // says so when there is no file yet

    // What is still there in the next run: the file, once there is one.
    std::wstring lastingPath(const std::wstring& path) const;
    // What a style names for the path. An image without a file is saved where the user wants it; he is asked
    // once, and nothing is named when he doesn't want it.
    std::wstring pathForStyle(const std::wstring& path);
    // Asks for the file that a style will need, whatever he said before. False when there still is none.
    bool saveForStyle(const std::wstring& path);

private:
    struct CapturedTexture {
        Zuv::Handle<RasterTexture> image;
        std::wstring path;        // empty until it is saved
        bool isUnwanted = false;  // as a file
    };
    const CapturedTexture* find(const std::wstring& id) const;
    CapturedTexture* find(const std::wstring& id);

    std::vector<CapturedTexture> textures;
};

// Asks for a file and writes the texture there. The file's path; empty when there is none, and then the user
// knows why.
std::wstring SaveTexture(const ExportTexture& texture, const std::wstring& title = {});
