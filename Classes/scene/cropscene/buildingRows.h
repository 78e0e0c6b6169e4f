#pragma once
// How each type of building shows itself in the city: a row each, for the actor, its ring and its bubble.

enum class Plot { inner, field, castle };  // the size of its scaffolding, dust and celebration

struct BuildingRow {
    int type = 0;
    Plot plot = Plot::inner;
    const char* sound = "city_building";  // of a tap
    const char* screen = "";              // reported when the ring opens
    const char* prefix = "";              // of the screens that its buttons report
    const char* adviser = "";             // beside its name
    const char* jobIcon = "";             // beside the timer of its own queue
    const char* readyIcon = "";           // in the bubble of a finished job; "": that of what was made
    struct {
        const char *start = "", *done = "", *idle = "";
    } timelines{};  // of its own queue
};
const BuildingRow& buildingRow(int type);

// What a boost makes more of.
struct BoostRow {
    int type;
    int resource, ringIcon;  // as resources are numbered; the ring shows a heap of some
};
const BoostRow* boostRow(int type);  // null: it fills no store

void openAllianceRewards();  // on the first tab that has one; without an alliance, the list to join
void openRescue();
