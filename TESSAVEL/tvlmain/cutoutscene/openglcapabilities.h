#pragma once

#include <string_view>

// What OpenGL can do here.
struct OpenGLCapabilities {
    int glVersion = 0;  // a digit in each 4 bits: 0x210 is 2.1
    int maxTextureSize = 0;
    int textureUnits = 1;
    bool hasNonPowerOfTwo = false;  // textures may have any size

    bool suitable() const { return glVersion >= 0x130 && maxTextureSize >= 256 && textureUnits >= 2; }
};

int PackOpenGLVersion(std::string_view text);  // "2.1.12 Mesa" gives 0x211

// Whether cutouts can be shown while they are being placed. Finds it out once.
bool HasSuitableOpenGL();
void GiveUpOpenGL();  // it has failed: from now on it can't

// The size of the texture for a cutout's image, and how much of that the image takes when it must be made
// smaller to fit.
struct CutoutTextureSize {
    int width = 1, height = 1;
    int imageWidth = 1, imageHeight = 1;
};
CutoutTextureSize ChooseCutoutTextureSize(const OpenGLCapabilities& capabilities, int width, int height);

namespace Platform {
class OffscreenGL;
}
// The one that all cutouts are drawn with. Only while HasSuitableOpenGL.
Platform::OffscreenGL& CutoutOpenGL();
const OpenGLCapabilities& CurrentOpenGL();
