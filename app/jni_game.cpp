// Functions by which the phone's app runs the game; java/com/ferrowmark/Game.java tells what they do.
#include "GameRunner.h"
#include "app/jni_natives.h"
#include "engine/scene/director.h"
#include "engine/ui/text_input.h"

#define GAME_FUNCTION(Result, name, ...) JAVA_FUNCTION(Result, com_ferrowmark_Game_##name __VA_OPT__(, ) __VA_ARGS__)

static constexpr JavaMethod kShowKeyboard{"com/ferrowmark/Game", "showKeyboard", "(ZZZ)V"};

static GameRunner& runner() {
    static auto* const only = new GameRunner(*makeApplication());
    return *only;
}

GAME_FUNCTION(void, start, jstring data, jstring home, jstring server) {
    becomeMainThread();
    runner().useFolders(fromJavaText(env, data), fromJavaText(env, home));
    if (const std::string address = fromJavaText(env, server); !address.empty()) runner().useServer(address);
    TextInput::getInstance().onChange = [](bool open, const TextInputKind& kind) {
        JavaBridge::getInstance().run(kShowKeyboard, open, kind.mode == InputMode::numeric, kind.password);
    };
}

GAME_FUNCTION(jboolean, surface, jint width, jint height, jboolean isNew) {
    // A new surface may come with a new thread.
    becomeMainThread();
    const Size size{float(width), float(height)};
    if (isNew) runner().surfaceMade(size);
    else runner().surfaceResized(size);
    return runner().launch();
}

GAME_FUNCTION(jboolean, frame) {
    for (int due = runner().framesDue(); due-- > 0;) runner().frame(due == 0);
    return !Director::getInstance()->isEnded();
}

GAME_FUNCTION(void, background, jboolean away) {
    if (away) runner().toBackground();
    else runner().toForeground();
}

// --- the player

GAME_FUNCTION(void, touch, jint phase, jint finger, jfloat x, jfloat y) {
    if (phase < int(TouchPhase::began) || phase > int(TouchPhase::cancelled)) return;
    onGameThread([=] { runner().touch(TouchPhase(phase), finger, {x, y}); });
}
GAME_FUNCTION(void, backKey, jboolean down) {
    onGameThread([down] { runner().pressBack(down); });
}
GAME_FUNCTION(void, type, jstring text) {
    onGameThread([typed = fromJavaText(env, text)] { TextInput::getInstance().insertText(typed); });
}
GAME_FUNCTION(void, erase) {
    onGameThread([] { TextInput::getInstance().deleteBackward(); });
}
GAME_FUNCTION(void, keyboardHeight, jint pixels) {
    onGameThread([pixels] {
        TextInput& input = TextInput::getInstance();
        if (pixels > 0) input.setKeyboardHeight(float(pixels) / Director::getInstance()->getScale());
        else input.close();
    });
}

#undef GAME_FUNCTION
