#include "window.h"
#include "engine/base/convert.h"
#include "engine/gfx/texture.h"
#include "engine/host/audio.h"
#include "engine/host/files.h"
#include "engine/scene/director.h"
#include "engine/ui/text_input.h"
#include "gesture.h"
#include <SDL.h>
#include <optional>

namespace {
constexpr int kMouse = 0;

void showIcon() {
    const auto picture = decodeFile(FileUtils::getInstance().fullPathForFilename("window_icon.png"));
    if (!picture || picture->kind != Pixels::rgba) return;
    constexpr int kBits = 32;
    SDL_Surface* icon = SDL_CreateRGBSurfaceWithFormatFrom(
        picture->bytes.data(), picture->width, picture->height, kBits, picture->width * 4, SDL_PIXELFORMAT_RGBA32);
    SDL_SetWindowIcon(SDL_GL_GetCurrentWindow(), icon);
    SDL_FreeSurface(icon);
}

void paste(const TextInputKind& field) {
    const std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
    if (!text) return;
    const std::string spaced = replaceAll(text.get(), "\t", " ");
    TextInput::getInstance().insertText(field.multiLine ? spaced : replaceAll(spaced, "\n", " "));
}

void edit(SDL_Keycode key) {
    constexpr std::pair<SDL_Keycode, CaretMove> moves[] = {
        {SDLK_LEFT, CaretMove::left}, {SDLK_RIGHT, CaretMove::right}, {SDLK_HOME, CaretMove::toStart}, {SDLK_END, CaretMove::toEnd}};
    TextInput& input = TextInput::getInstance();
    for (auto [moving, move] : moves)
        if (key == moving) input.moveCaret(move);
    if (key == SDLK_BACKSPACE) input.deleteBackward();
    if (key == SDLK_DELETE) input.deleteForward();
    if (key == SDLK_RETURN || key == SDLK_KP_ENTER) input.insertText("\n");
}

struct Input {
    Host& host;
    std::optional<Gesture> gesture;
    bool isClosed = false, isPressed = false;
    int turned = 0;       // the wheel, since the last gesture
    TextInputKind field;  // the open one

    Vec2 pixelAt(float shareOfWidth, float shareOfHeight) const {
        const Size surface = host.view().getFrameSize();
        return {shareOfWidth * surface.width, shareOfHeight * surface.height};
    }
    // The mouse counts in points of the desktop, which may be larger than pixels.
    Vec2 fromMouse(int x, int y) const {
        int width, height;
        SDL_GetWindowSize(SDL_GL_GetCurrentWindow(), &width, &height);
        return pixelAt(float(x) / float(width), float(y) / float(height));
    }
    void touch(TouchPhase phase, const SDL_TouchFingerEvent& event) {
        host.touch(phase, kMouse + 1 + int(event.fingerId), pixelAt(event.x, event.y));
    }

    void followWheel() {
        if (gesture || turned == 0) return;
        int x, y;
        SDL_GetMouseState(&x, &y);
        gesture = Gesture::wheel(host.pointAt(fromMouse(x, y)), std::exchange(turned, 0));
    }

    void take(const SDL_Event& event) {
        switch (event.type) {
            case SDL_QUIT: isClosed = true; break;
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP:
                if (event.button.button != SDL_BUTTON_LEFT) break;
                isPressed = event.type == SDL_MOUSEBUTTONDOWN;
                host.touch(isPressed ? TouchPhase::began : TouchPhase::ended, kMouse, fromMouse(event.button.x, event.button.y));
                break;
            case SDL_MOUSEMOTION:
                if (isPressed) host.touch(TouchPhase::moved, kMouse, fromMouse(event.motion.x, event.motion.y));
                break;
            case SDL_MOUSEWHEEL: turned += event.wheel.y; break;
            case SDL_FINGERDOWN: touch(TouchPhase::began, event.tfinger); break;
            case SDL_FINGERMOTION: touch(TouchPhase::moved, event.tfinger); break;
            case SDL_FINGERUP: touch(TouchPhase::ended, event.tfinger); break;
            case SDL_KEYDOWN:
            case SDL_KEYUP: {
                bool isDown = event.type == SDL_KEYDOWN;
                if (event.key.keysym.sym == SDLK_ESCAPE && !event.key.repeat) host.pressBack(isDown);
                if (isDown) edit(event.key.keysym.sym);
                if (event.key.keysym.sym == SDLK_v && (event.key.keysym.mod & KMOD_CTRL) && isDown) paste(field);
                break;
            }
            case SDL_TEXTINPUT: TextInput::getInstance().insertText(event.text.text); break;
            case SDL_AUDIODEVICEREMOVED:
                if (event.adevice.which && !event.adevice.iscapture) AudioEngine::getInstance().reopen();  // 0: one that isn't in use
                break;
            case SDL_WINDOWEVENT:
                if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) host.toBackground();
                if (event.window.event == SDL_WINDOWEVENT_RESTORED) host.toForeground();
                if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) host.surfaceResized(host.view().getFrameSize());
                break;
        }
    }
};
}

int playInWindow(Host& host) {
    Input input{host, {}};
    showIcon();
    SDL_StopTextInput();
    TextInput::getInstance().onChange = [&input](bool open, const TextInputKind& kind) {
        input.field = kind;
        if (!open) return SDL_StopTextInput();
        // The list of Chinese characters belongs beside the field, which the player has just clicked.
        SDL_Rect place{0, 0, 1, 1};
        SDL_GetMouseState(&place.x, &place.y);
        SDL_StartTextInput();
        SDL_SetTextInputRect(&place);
    };
    Director* director = Director::getInstance();
    director->onFrame = [&] {
        for (SDL_Event event; SDL_PollEvent(&event);) input.take(event);
        input.followWheel();
        if (input.gesture && !input.gesture->advance(host.interval())) input.gesture.reset();
    };

    while (!input.isClosed && !director->isEnded()) {
        for (int due = host.framesDue(); due-- > 0;) host.step(due == 0);
        if (host.isInBackground())  // nothing runs that would take events in
            for (SDL_Event event; SDL_PollEvent(&event);) input.take(event);
    }
    director->onFrame = nullptr;
    TextInput::getInstance().onChange = nullptr;
    return 0;
}
