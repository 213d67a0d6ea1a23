/*
 * Finds out once whether cutouts can be drawn with OpenGL here, and how large their textures get.
 * The first question builds Found, which makes the context, reads its limits and tries a drawing;
 * later ones read the kept result. The context may be missing, so HasSuitableOpenGL has to be
 * asked before CutoutOpenGL.
 */
#include "tvlmain/cutoutscene/openglcapabilities.h"

#include <GL/gl.h>

#include <algorithm>
#include <bit>
#include <memory>
#include <string>

#include "platform/offscreengl.h"
#include "tvlmain/cutoutscene/cutoutscene.h"
#include "zuvcore/errors.h"
#include "zuvcore/rounding.h"

namespace {

// Made on first use and never destroyed: the driver's own threads may outlast whoever would do that.
struct Found {
    std::unique_ptr<Platform::OffscreenGL> gl;
    OpenGLCapabilities capabilities;
    bool suitable = false;

    Found() {
        try {
            gl = std::make_unique<Platform::OffscreenGL>();
            readCapabilities();
            if (!capabilities.suitable()) return;
            TryCutoutDrawing(*gl);
            // Set last, so that an error in the trial drawing leaves it false.
            suitable = true;
        } catch (const Zuv::ZuvError&) {
            // Outlines do without.
        }
    }

    void readCapabilities() {
        // The questions below are answered for the context that is current on this thread, so it
        // must stay so until the end.
        const Platform::OffscreenGL::Current current(*gl);
        const auto textOf = [](GLenum what) {
            const GLubyte* text = glGetString(what);
            return std::string(text ? reinterpret_cast<const char*>(text) : "");
        };
        capabilities.glVersion = PackOpenGLVersion(textOf(GL_VERSION));
        capabilities.hasNonPowerOfTwo =
            textOf(GL_EXTENSIONS).find("GL_ARB_texture_non_power_of_two") != std::string::npos;
        glGetIntegerv(GL_MAX_TEXTURE_SIZE, &capabilities.maxTextureSize);
        glGetIntegerv(GL_MAX_TEXTURE_UNITS, &capabilities.textureUnits);
    }
};

// If two threads come here first together, one constructs and the other waits for it.
Found& found() {
    static auto& once = *new Found;
    return once;
}

}  // namespace

int PackOpenGLVersion(std::string_view text) {
    int packed = 0, shift = 8;
    for (const char c : text) {
        if (c == '.') continue;
        // Three digits fit: of 2.1.12 the 2, 1 and 1 give 0x200, 0x10 and 1, and the next digit
        // ends the loop.
        if (c < '0' || c > '9' || shift < 0) break;
        packed |= (c - '0') << shift;
        shift -= 4;
    }
    return packed;
}

bool HasSuitableOpenGL() { return found().suitable; }
void GiveUpOpenGL() { found().suitable = false; }
Platform::OffscreenGL& CutoutOpenGL() { return *found().gl; }
const OpenGLCapabilities& CurrentOpenGL() { return found().capabilities; }

CutoutTextureSize ChooseCutoutTextureSize(const OpenGLCapabilities& capabilities, int width, int height) {
    constexpr int widest = 256;  // it is drawn anew with every move of the mouse
    const double limit = std::clamp(capabilities.maxTextureSize, 1, widest);
    // One factor for both sides keeps the shape: 1000 by 600 is divided by 3.90625 and becomes 256
    // by 154.
    const double shrink = std::max({1.0, width / limit, height / limit});
    const auto fitted = [&](int side) { return std::max(1, Zuv::RoundToPixel(side / shrink)); };
    CutoutTextureSize size;
    size.width = size.imageWidth = fitted(width);
    size.height = size.imageHeight = fitted(height);
    // Only the texture grows to powers of two; the image keeps its size and fills a part of it.
    if (!capabilities.hasNonPowerOfTwo) {
        size.width = int(std::bit_ceil(unsigned(size.width)));
        size.height = int(std::bit_ceil(unsigned(size.height)));
    }
    return size;
}
