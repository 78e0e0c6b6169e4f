#include "window.h"
#include "engine/base/clock.h"
#include "engine/scene/director.h"
#include "engine/ui/text_input.h"
#include "gesture.h"
#include <SDL.h>
#include <optional>

namespace {
constexpr int kMouse = 0;

struct Input {
    Host& host;
    std::optional<Gesture> gesture;
    std::unordered_map<SDL_FingerID, int> fingers;
    bool isClosed = false, isPressed = false;

    static void touch(TouchPhase phase, int finger, Vec2 point) {
        EventDispatcher::getInstance().dispatchTouches(phase, {{finger, point}});
    }

    // The mouse counts in points of the desktop, which may be larger than pixels.
    Vec2 fromMouse(int x, int y) const {
        int width, height;
        SDL_GetWindowSize(SDL_GL_GetCurrentWindow(), &width, &height);
        return host.pointAt({float(x) / float(width), float(y) / float(height)});
    }
    Vec2 fromScreen(const SDL_TouchFingerEvent& event) const { return host.pointAt({event.x, event.y}); }
    int fingerOf(SDL_FingerID id) { return fingers.try_emplace(id, int(fingers.size()) + 1).first->second; }

    void take(const SDL_Event& event) {
        switch (event.type) {
            case SDL_QUIT: isClosed = true; break;
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP:
                if (event.button.button != SDL_BUTTON_LEFT) break;
                isPressed = event.type == SDL_MOUSEBUTTONDOWN;
                touch(isPressed ? TouchPhase::began : TouchPhase::ended, kMouse, fromMouse(event.button.x, event.button.y));
                break;
            case SDL_MOUSEMOTION:
                if (isPressed) touch(TouchPhase::moved, kMouse, fromMouse(event.motion.x, event.motion.y));
                break;
            case SDL_MOUSEWHEEL: {  // two fingers about the pointer
                if (gesture || event.wheel.y == 0) break;
                int x, y;
                SDL_GetMouseState(&x, &y);
                gesture = Gesture::pinch(fromMouse(x, y), event.wheel.y > 0 ? 1.25f : 0.8f, 0.1);
                break;
            }
            case SDL_FINGERDOWN: touch(TouchPhase::began, fingerOf(event.tfinger.fingerId), fromScreen(event.tfinger)); break;
            case SDL_FINGERMOTION: touch(TouchPhase::moved, fingerOf(event.tfinger.fingerId), fromScreen(event.tfinger)); break;
            case SDL_FINGERUP:
                touch(TouchPhase::ended, fingerOf(event.tfinger.fingerId), fromScreen(event.tfinger));
                fingers.erase(event.tfinger.fingerId);
                break;
            case SDL_KEYDOWN:
            case SDL_KEYUP: {
                bool isDown = event.type == SDL_KEYDOWN;
                if (event.key.keysym.sym == SDLK_ESCAPE && !event.key.repeat) host.pressBack(isDown);
                if (event.key.keysym.sym == SDLK_BACKSPACE && isDown) TextInput::getInstance().deleteBackward();
                if (event.key.keysym.sym == SDLK_RETURN && isDown) TextInput::getInstance().insertText("\n");
                break;
            }
            case SDL_TEXTINPUT: TextInput::getInstance().insertText(event.text.text); break;
            case SDL_WINDOWEVENT:
                if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) host.toBackground();
                if (event.window.event == SDL_WINDOWEVENT_RESTORED) host.toForeground();
                if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) host.screenResized();
                break;
        }
    }
};
}

int playInWindow(Host& host) {
    Input input{host, {}, {}};
    SDL_StopTextInput();
    TextInput::getInstance().onChange = [](bool open, const TextInputKind&) { open ? SDL_StartTextInput() : SDL_StopTextInput(); };
    Director* director = Director::getInstance();
    director->onFrame = [&] {
        for (SDL_Event event; SDL_PollEvent(&event);) input.take(event);
        if (input.gesture && !input.gesture->advance(host.interval())) input.gesture.reset();
    };

    // Fixed steps: a few to catch up after a slow frame, the rest is dropped. Only the last one is drawn.
    constexpr int most = 4;
    for (double next = gameClock::processorTime(); !input.isClosed && !director->isEnded();) {
        double now = gameClock::processorTime();
        if (now < next) {
            std::this_thread::sleep_for(std::chrono::duration<double>(next - now));
            continue;
        }
        int due = 1 + int((now - next) / host.interval());
        if (due > most) {
            due = most;
            next = now - (most - 1) * host.interval();
        }
        next += due * host.interval();
        while (due-- > 0) host.step(due == 0);
        if (host.isInBackground())  // nothing runs that would take events in
            for (SDL_Event event; SDL_PollEvent(&event);) input.take(event);
    }
    director->onFrame = nullptr;
    TextInput::getInstance().onChange = nullptr;
    return 0;
}
