#pragma once
// The phone around the game: its screen, clock, folders and game server. The window and the driver both play through it.
#include "app/GameRunner.h"
#include "engine/host/view.h"
#include <string>
#include <utility>
#include <vector>

struct Options {
    std::string data, home, connect;       // connect: HOST:PORT of a game server that runs already
    std::string listen = "127.0.0.1";      // where the own game server can be reached
    std::vector<std::string> services;     // NAME=VALUE: hosts, ports and keys that differ from the usual ones
    std::string region = "market_global";  // the store channel
    bool headless = false, serverOnly = false;
    bool trust = false;       // also runs the scripts of the server that it joins
    bool chatModule = false;  // a stand-in for the phone's own chat
    bool pictures = true;     // false: frames are put together, but nothing paints them
    bool neighbours = true;   // a new home begins with sample lords
    int sampleLevel = 0;      // above 0: a new player gets a grown city of this level
    bool tutorial = true;     // leads new players; never in a grown city, and without a window only by `server guide on`
};

class Host : public GameRunner {
public:
    Host(const Options& options, Application& application);
    ~Host();  // ends the game as a player would

    bool openScreen(int width, int height);  // pixels; again: another phone
    bool hasScreen() const { return m_view != nullptr; }
    bool hasData() const;  // false, and one line in the log: its texts and pictures lie elsewhere
    bool canKeep() const;  // false, and one line in the log: nothing can be written to the home
    bool launch();         // with a server of its own, unless it connects to another; false also when its window was closed meanwhile
    bool findsNobody() const { return m_findsNobody; }  // at the server that is to be joined
    const std::string& home() const { return m_options.home; }
    const Options& options() const { return m_options; }
    View& view() { return *m_view; }

    void step(bool draw = true);                                  // one frame
    void setClock(int hour, int minute);                          // goes on to that time of day
    void bePatient() { m_patience = 3; }                          // real seconds to wait for workers, at the start of each command
    double frameTime() const { return m_frameTime; }              // real seconds of the last drawn frame
    double takeSlowest() { return std::exchange(m_slowest, 0); }  // since the last call

private:
    void openFolder();
    void letOthersWork();
    void letRequestsOut();
    bool waitForServer();
    Options m_options;
    std::string m_clockFile;
    std::unique_ptr<View> m_view;
    bool m_ownsHome = false, m_hasServer = false, m_hasBegun = false, m_findsNobody = false;
    double m_frameTime = 0, m_slowest = 0, m_patience = 3;
};
