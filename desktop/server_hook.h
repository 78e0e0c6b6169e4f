#pragma once
// All that this program knows of the game server: a table of functions that server/ fills in. Without one there is no server here.
#include <string>

struct ServerHook {
    // Inside this process, on the game's clock; the players are kept in `home`. Answers the port, 0 when it can't start.
    int (*start)(const std::string& home, bool usualPort) = nullptr;
    void (*step)() = nullptr;   // often, whether time has moved or not: takes in and answers what has come
    void (*stop)() = nullptr;   // writes down what it keeps
    int (*runAlone)(const std::string& home) = nullptr;  // until the process is told to end; the exit status
};
const ServerHook& serverHook();
