#pragma once
// All that this program knows of the game server: a table of functions that server/ fills in. Without one there is no server here.
#include <string>

struct Options;
namespace server {
class GameServer;
}

struct ServerHook {
    // Inside this process, on the game's clock; the players are kept in the home folder. Answers the port, 0 when it can't start.
    int (*start)(const Options& options) = nullptr;
    // Before the first step: what has happened since the last time is made up for, for so many seconds. False: it isn't done yet.
    bool (*catchUp)(double seconds) = nullptr;
    void (*step)() = nullptr;                           // often, whether time has moved or not: takes in and answers what has come
    void (*stop)() = nullptr;                           // writes down what it keeps
    int (*runAlone)(const Options& options) = nullptr;  // until the process is told to end; the exit status
};
const ServerHook& serverHook();
server::GameServer* runningServer();  // the one inside this process; null: none
