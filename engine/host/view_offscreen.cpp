#include "engine/base/log.h"
#include "view.h"
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES2/gl2.h>
#include <GLES2/gl2ext.h>

namespace {
class Offscreen : public View {
public:
    EGLDisplay display = EGL_NO_DISPLAY;
    EGLContext context = EGL_NO_CONTEXT;
    GLuint frame = 0, color = 0, stencil = 0;
    Size size;
    ~Offscreen() override {
        if (context != EGL_NO_CONTEXT) {
            eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
            eglDestroyContext(display, context);
        }
        if (display != EGL_NO_DISPLAY) eglTerminate(display);
    }
    Size getFrameSize() const override { return size; }
    // A driver keeps every frame that nobody has asked for, with all its vertices and textures.
    void present() override { glFinish(); }
    void resize(int width, int height) override {
        size = {float(width), float(height)};
        glBindRenderbuffer(GL_RENDERBUFFER, color);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8_OES, width, height);
        glBindRenderbuffer(GL_RENDERBUFFER, stencil);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8_OES, width, height);
    }
    bool open() {
        auto getDisplay = reinterpret_cast<PFNEGLGETPLATFORMDISPLAYEXTPROC>(eglGetProcAddress("eglGetPlatformDisplayEXT"));
        if (getDisplay) display = getDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
        if (display == EGL_NO_DISPLAY || !eglInitialize(display, nullptr, nullptr)) return false;
        const EGLint wanted[] = {EGL_SURFACE_TYPE, 0, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES2_BIT, EGL_NONE},
                     version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
        EGLConfig config;
        EGLint count = 0;
        eglBindAPI(EGL_OPENGL_ES_API);
        if (!eglChooseConfig(display, wanted, &config, 1, &count) || count == 0) return false;
        context = eglCreateContext(display, config, EGL_NO_CONTEXT, version);
        return context != EGL_NO_CONTEXT && eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context);
    }
};
}

std::unique_ptr<View> View::openOffscreen(int width, int height) {
    auto view = std::make_unique<Offscreen>();
    if (!view->open()) {
        logError("no offscreen drawing on this machine (EGL error {:#x})", eglGetError());
        return nullptr;
    }
    glGenFramebuffers(1, &view->frame);
    glGenRenderbuffers(1, &view->color);
    glGenRenderbuffers(1, &view->stencil);
    view->resize(width, height);
    glBindFramebuffer(GL_FRAMEBUFFER, view->frame);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, view->color);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, view->stencil);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_STENCIL_ATTACHMENT, GL_RENDERBUFFER, view->stencil);
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
        logError("offscreen drawing: the frame buffer is incomplete");
        return nullptr;
    }
    return view;
}
