#pragma once
// For the functions that the app's Java part calls.
#include "engine/base/ref.h"
#include "engine/host/java_bridge.h"
#include "engine/host/threads.h"
#include <jni.h>

#define JAVA_FUNCTION(Result, name, ...) \
    extern "C" JNIEXPORT Result JNICALL Java_##name([[maybe_unused]] JNIEnv* env, jclass __VA_OPT__(, ) __VA_ARGS__)

// At once when Java calls on the game's thread, else with its next frame.
template <class Task> void onGameThread(Task task) {
    if (isMainThread()) task();
    else runOnMainThread(std::move(task));
}

// Of the chat and mail module's calls. Null counts as an empty text, and is reported with the function's name.
std::string hostText(JNIEnv* env, jstring text, const char* function);

// For a function that answers Java at once: while it lives, the game stands still.
class BetweenFrames {
public:
    ~BetweenFrames() {
        // No frame does it for Java's threads.
        if (!isMainThread()) AutoreleasePool::current().drain();
    }

private:
    std::lock_guard<FrameLock> m_lock{FrameLock::getInstance()};
};
