#pragma once
// The game as its host sees it: the phone's Java part, the desktop program, tests.
#include "engine/fwd.h"
#include <string>

class Application {
public:
    virtual ~Application() = default;
    virtual bool applicationDidFinishLaunching() = 0;  // false: the game can't start
    virtual void applicationDidEnterBackground() = 0;
    virtual void applicationWillEnterForeground() = 0;

    // Before or after the launch.
    virtual void setServer(const std::string& host, int port) {
        (void)host;
        (void)port;
    }
    virtual void setLanguage(const std::string& code) { (void)code; }  // "en", "zh_CN"
    virtual void screenChanged() {}                                    // another shape, while the game runs
    virtual bool mayLayOutAnew() { return true; }                      // false: something runs that this would end

    // For whoever plays by commands.
    virtual bool openView(const std::string& name) {
        (void)name;
        return false;
    }  // a window with sample data; false: no such one
    virtual Node* findPlace(const std::string& name) {
        (void)name;
        return nullptr;
    }  // a building by its id, a site as "site33"
};

Application* makeApplication();  // defined by the game; lives until the process ends
