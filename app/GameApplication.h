#pragma once
// The first piece of the game that runs: starts it, and takes it to the background and back.
#include "engine/host/application.h"

class GameApplication : public Application {
public:
    ~GameApplication() override;
    bool applicationDidFinishLaunching() override;
    void applicationDidEnterBackground() override;
    void applicationWillEnterForeground() override;

    void setServer(const std::string& host, int port) override;
    void setLanguage(const std::string& code) override;
    void screenChanged() override;
    bool mayLayOutAnew() override;
    bool openView(const std::string& name) override;
    Node* findPlace(const std::string& name) override;

private:
    bool m_launched = false;
    std::string m_language;  // chosen before the launch
};
