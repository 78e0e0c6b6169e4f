#pragma once
// What waits for the city, or is kept for it, while another scene is shown. Forgotten at logout.
#include <functional>
#include <map>
#include <string>

struct CityVisit {
    // --- what others leave here for the next visit
    int buildingToOpen = 0;              // id: the camera goes there, and its ring opens
    int typeToShow = 0;                  // of buildings: the camera goes to the highest, or to ground for one
    std::function<void()> windowToOpen;  // once the city stands
    std::string pendingTraps;            // "trap id|count" of a skill
    std::string pendingHarvest;          // seconds of a skill, to be shown and booked in the city

    // --- what the city keeps of the last one
    static constexpr int kNoCamera = 99999;
    int cameraX = kNoCamera;  // kNoCamera: it hasn't been shown since the login
    int cameraY = kNoCamera;
    bool cameraPlaced = false;
    std::map<int, int> troopCounts;  // soldiers who were trained last, by the type of their building
    std::map<int, int> shownTroops;  // the last place that is taken on the parade ground, by kind
};

inline CityVisit& cityVisit() {
    static CityVisit visit;
    return visit;
}
