#pragma once
// The calendar of timed events. Its table stands in data/config/features/events.txt and repeats every 28 days, but for holidays, which
// have a date; each event runs by itself, also while nobody is there. An event may run, and is told to clients, once its feature has
// added a row here; they list the types that `isListed` knows (ActivityController.cpp). In the driver: `server calendar on|off`,
// `server event ID start`.
//
//     static void pay(const EventRun& run) { ... }                            // at its end, once
//     addTimedEvent({.id = "57003", .open = callHorde, .close = pay});        // where the feature adds its rules
//     if (const EventRun* siege = runningEvent("57003")) ...
#include "server/handlers.h"

namespace server {

struct EventRun {
    Id id;
    double start = 0, end = 0;  // UTC seconds
    void fields(auto& field) {
        field("id", id);
        field("start", start);
        field("end", end);
    }
};

struct TimedEvent {
    const char* id;
    void (*open)(const EventRun& run) = nullptr;
    void (*close)(const EventRun& run) = nullptr;
    // Adds to what a lord is told of it at his login, running or not: "name", "exchange", "popup", "preTime", "lastTime"...
    void (*listed)(const EventRun& run, Player& lord, Dictionary& entry) = nullptr;
    const char* (*nextStage)(const EventRun& run) = nullptr;  // for the driver; null: it has none
};
void addTimedEvent(const TimedEvent& row);

const EventRun* runningEvent(const Id& id);             // null: it doesn't run
EventRun nextRun(const Id& id);                         // the announced one; its times are 0 when there is none
bool isOldEnoughFor(const Player& lord, const Id& id);  // his headquarters have the level that the event asks for

void startEvent(const Id& id, double start, double end);  // one that runs already ends first, and pays
void endEvent(const Id& id);
bool isCalendarOn();
void setCalendar(bool isOn);  // off: what runs goes on to its end, and nothing follows

void addCalendarRules(Rules& rules);

}  // namespace server
