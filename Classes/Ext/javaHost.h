#pragma once
// What the threads and the folders of the app's Java part do for the game.
#include <functional>
#include <string>

// Work for Java's background thread, or for the one that draws. It travels as a number that is good once. Where Java has no such
// threads, the game's own queues run it.
void runOnBackThread(std::function<void()> work);
void runOnGLThread(std::function<void()> work);
void runJavaWork(long long number);  // Java hands it back, on the thread that it chose

// "" where Java doesn't say.
std::string getSDCardDirectoryJNI();
std::string getAndroidRoodDataDirectoryJNI();
std::string getBatteryState();
