#pragma once

#include <memory>

namespace Platform {

// OpenGL that draws into memory, also without a display or a graphics card: a context of the compatibility
// profile, with a picture of 8 bits a channel and 24 bits of depth. One sees its work by glReadPixels. For
// one thread at a time.
class OffscreenGL {
public:
    OffscreenGL();  // throws Zuv::ZuvError where there is no OpenGL
    ~OffscreenGL();
    OffscreenGL(const OffscreenGL&) = delete;
    OffscreenGL& operator=(const OffscreenGL&) = delete;

    // Gives it a picture of another size, empty again; textures stay. Throws Zuv::ZuvError and keeps the old
    // one when there is no room.
    void resize(int width, int height);
    int width() const { return width_; }
    int height() const { return height_; }

    // OpenGL's calls go to the context for as long as one of these lives. Throws Zuv::ZuvError.
    class Current {
    public:
        explicit Current(const OffscreenGL& gl);
        ~Current();
        Current(const Current&) = delete;
        Current& operator=(const Current&) = delete;
    };

private:
    struct Native;
    const std::unique_ptr<Native> native;
    int width_ = 0, height_ = 0;
};

}  // namespace Platform
