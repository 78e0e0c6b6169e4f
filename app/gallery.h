#pragma once
// Shows what the engine can do, with the game's own pictures.
#include "engine/host/application.h"

class Gallery : public Application {
public:
    bool applicationDidFinishLaunching() override;
    void applicationDidEnterBackground() override;
    void applicationWillEnterForeground() override;
    void setLanguage(const std::string& code) override;
    void screenChanged() override;
    bool openView(const std::string& name) override;  // a layout with its empty members; the back key closes it
};
