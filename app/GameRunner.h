#pragma once
// Runs the game on a screen, for whoever has one: the phone's app (jni_game.cpp) and the desktop program. The thread that makes it is
// the game's; all but `framesDue` belongs there. Sizes and places are pixels, from the upper left corner. What changes the game holds the
// frame, also in the background: Java's threads may be reading.
#include "engine/host/application.h"
#include "engine/scene/event.h"

class GameRunner {
public:
    explicit GameRunner(Application& application) : m_application(application) {}
    void useFolders(const std::string& packaged, const std::string& writable);
    void useServer(const std::string& address);  // "HOST:PORT", or only a host
    bool launch();                               // once; later calls answer as the first
    bool isLaunched() const { return m_launched; }
    Application& application() { return m_application; }

    void surfaceMade(Size surface);  // its GL context is new, and current on this thread
    void surfaceResized(Size surface);
    double interval() const;  // seconds a frame
    int framesDue();          // waits for the next one; several after a slow one, of which only the last needs drawing
    void frame(bool draw);    // in the background nothing moves, but what comes in is taken

    Vec2 pointAt(Vec2 pixel) const;  // the game's, which leaves bars on a screen that has no phone's shape
    void touch(TouchPhase phase, int finger, Vec2 pixel);
    void pressBack(bool down);
    void toBackground();
    void toForeground();
    bool isInBackground() const { return m_background; }

private:
    Application& m_application;
    bool m_launched = false, m_launchFailed = false, m_background = false;
    Size m_surface;
    Vec2 m_bars;              // beside and above the game
    bool m_keepsOld = false;  // its shape, until what runs is over
    double m_next = 0;
};
