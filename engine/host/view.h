#pragma once
// Where the game is drawn: a window, or a picture in memory as large as some phone's screen. Opening one makes its GLES 2 context
// current on this thread. Null, with a log line that says why, when this machine has no such thing.
#include "engine/base/geometry.h"
#include <memory>
#include <string>

class View {
public:
    virtual ~View() = default;
    virtual Size getFrameSize() const = 0;  // pixels
    virtual void resize(int width, int height) = 0;
    virtual void present() {}  // shows the finished frame

    // Smaller, but of the same shape, where the desktop has no room for it.
    static std::unique_ptr<View> openWindow(const std::string& title, int width, int height);
    static std::unique_ptr<View> openOffscreen(int width, int height);
};
