#pragma once
// What a moderator is paid, and when next.
class ModController {
public:
    static ModController* getInstance();
    static void purgeData();
    double rewardTime = 0;  // milliseconds of the world's clock; 0: none
    int goldAmount = 0;
    int selectedServer = 0;  // -1: none
};
inline ModController& moderators() { return *ModController::getInstance(); }
