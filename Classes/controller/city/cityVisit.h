#pragma once
// What waits for the city, or is kept for it, while another scene is shown. Forgotten at logout.
#include <functional>
#include <map>

class DozizedoScene;

struct CityVisit {
    // --- what others leave here for the next visit
    std::function<void(DozizedoScene& city)> lead;  // to what the player comes for, as soon as the city's camera is free
    int islandBuilding = 0;                         // id or site: the island's camera goes there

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
