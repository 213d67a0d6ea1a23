/*
 * Draws with OpenGL through EGL into a pbuffer, so no window is needed. The constructor picks a
 * configuration, makes the context and a first picture of 1 by 1; resize swaps the picture, and
 * Current binds context and picture to the calling thread. The display is opened once and shared
 * by all instances.
 */
#include "platform/offscreengl.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>

#include "zuvcore/errors.h"
#include "zuvcore/format.h"

namespace Platform {

namespace {

[[noreturn]] void fail() {
    throw Zuv::ZuvError(Zuv::FormatWideString(L"OpenGL isn't available (0x%x)", unsigned(eglGetError())));
}

// Stays open until the program ends: Mesa keeps memory that would count as lost once it is closed.
EGLDisplay display() {
    // A failed start is remembered too: later calls get EGL_NO_DISPLAY again without another try.
    static const EGLDisplay opened = [] {
        const EGLDisplay found =
            eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
        return eglInitialize(found, nullptr, nullptr) ? found : EGL_NO_DISPLAY;
    }();
    return opened;
}

}  // namespace

struct OffscreenGL::Native {
    EGLConfig config = nullptr;
    EGLContext context = EGL_NO_CONTEXT;
    EGLSurface picture = EGL_NO_SURFACE;

    EGLSurface makePicture(int width, int height) const {
        const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
        const EGLSurface made = eglCreatePbufferSurface(display(), config, size);
        // fail() doesn't return; the comma only gives both branches the same type.
        return made != EGL_NO_SURFACE ? made : (fail(), made);
    }
    // Also runs when the constructor of OffscreenGL throws halfway, hence the tests for what was
    // never made.
    ~Native() {
        if (picture != EGL_NO_SURFACE) eglDestroySurface(display(), picture);
        if (context != EGL_NO_CONTEXT) eglDestroyContext(display(), context);
    }
};

OffscreenGL::OffscreenGL() : native(std::make_unique<Native>()) {
    constexpr EGLint wanted[] = {EGL_SURFACE_TYPE,
                                 EGL_PBUFFER_BIT,
                                 EGL_RENDERABLE_TYPE,
                                 EGL_OPENGL_BIT,
                                 EGL_RED_SIZE,
                                 8,
                                 EGL_GREEN_SIZE,
                                 8,
                                 EGL_BLUE_SIZE,
                                 8,
                                 EGL_ALPHA_SIZE,
                                 8,
                                 EGL_DEPTH_SIZE,
                                 24,
                                 EGL_NONE};
    EGLint found = 0;
    // EGL can report success with no configuration found, so the count is checked as well.
    if (display() == EGL_NO_DISPLAY || !eglBindAPI(EGL_OPENGL_API) ||
        !eglChooseConfig(display(), wanted, &native->config, 1, &found) || found < 1)
        fail();
    native->context = eglCreateContext(display(), native->config, EGL_NO_CONTEXT, nullptr);
    if (native->context == EGL_NO_CONTEXT) fail();
    resize(1, 1);
}

OffscreenGL::~OffscreenGL() = default;

void OffscreenGL::resize(int width, int height) {
    if (width == width_ && height == height_) return;
    // Made before the old one is destroyed, so that a throw leaves picture and size as they were.
    const EGLSurface made = native->makePicture(width, height);
    if (native->picture != EGL_NO_SURFACE) eglDestroySurface(display(), native->picture);
    native->picture = made;
    width_ = width;
    height_ = height;
}

OffscreenGL::Current::Current(const OffscreenGL& gl) {
    // EGL keeps the chosen API per thread, and this may be another thread than the constructor's.
    eglBindAPI(EGL_OPENGL_API);
    if (!eglMakeCurrent(display(), gl.native->picture, gl.native->picture, gl.native->context)) fail();
}

OffscreenGL::Current::~Current() {
    // Releases the context without bringing back an earlier one, so these objects mustn't be
    // nested.
    eglMakeCurrent(display(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

}  // namespace Platform
