#include "engine/base/log.h"
#include "view.h"
#include <SDL.h>

namespace {
class Window : public View {
public:
    SDL_Window* window = nullptr;
    SDL_GLContext context = nullptr;
    ~Window() override {
        if (context) SDL_GL_DeleteContext(context);
        if (window) SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    Size getFrameSize() const override {
        int width, height;
        SDL_GL_GetDrawableSize(window, &width, &height);
        return {float(width), float(height)};
    }
    void resize(int width, int height) override { SDL_SetWindowSize(window, width, height); }
    void present() override { SDL_GL_SwapWindow(window); }
};
}

std::unique_ptr<View> View::openWindow(const std::string& title, int width, int height) {
    // SDL would draw into memory in silence.
    if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY") && !std::getenv("SDL_VIDEODRIVER")) {
        logError("there is no display to open a window on");
        return nullptr;
    }
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_IME_INTERNAL_EDITING, "1");      // fields show only what is chosen; the input method shows the letters before
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // two players at one desk change sides with one click
    setenv("SDL_VIDEO_X11_WMCLASS", title.c_str(), 0);    // as task lists call it
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
        logError("no display: {}", SDL_GetError());
        return nullptr;
    }
    auto view = std::make_unique<Window>();
    const std::string driver = SDL_GetCurrentVideoDriver();
    if (!std::getenv("SDL_VIDEODRIVER") && (driver == "offscreen" || driver == "dummy")) {
        logError("the display {} can't be reached", std::getenv("DISPLAY") ? std::getenv("DISPLAY") : std::getenv("WAYLAND_DISPLAY"));
        return nullptr;
    }
    // As high as the screen allows, a little less on a large one.
    constexpr int kTitleBar = 40;
    if (SDL_Rect room; SDL_GetDisplayUsableBounds(0, &room) == 0 && room.h > 2 * kTitleBar) {
        const int most = std::max(std::min(height, room.h - kTitleBar), room.h * 4 / 5);
        width = width * most / height;
        height = most;
    }
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 2);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 8);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    view->window = SDL_CreateWindow(
        title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height, SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE);
    if (view->window) SDL_SetWindowMinimumSize(view->window, width / 4, height / 4);
    if (view->window) view->context = SDL_GL_CreateContext(view->window);
    if (!view->context) {
        logError("no window: {}", SDL_GetError());
        return nullptr;
    }
    SDL_GL_SetSwapInterval(0);  // the loop keeps the pace
    return view;
}
