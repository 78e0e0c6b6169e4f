#pragma once
// The server's clock and what runs by it. A part of GlobalData.
// World time is the server's UTC time plus its zone; all timed things of the game are compared with it.
#include <map>

struct TimeStamp {
    int type = 0;
    int finishTime = 0;  // world seconds
};

struct ClockState {
    int serverBaseTime = 0, deviceBaseTime = 0;  // the same moment on the server and here, UTC seconds
    int timeZone = 0;                            // hours
    std::map<int, TimeStamp> timeStampMap;       // ticked each second; entry 0 never finishes
    int dayBlock = 0, nightBlock = 0;
    double tomorrowTime = 0, nextDayTime = 0;  // seconds: start of the next server day; the second moves on by itself
};
