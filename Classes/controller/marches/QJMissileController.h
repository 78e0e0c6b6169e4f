#pragma once
// The silo: what it makes and holds. The counts stand in `missileState()`; `world().onMissileAttack` launches.
#include <string>
#include <vector>

class CommandBase;
class QueueInfo;

struct QJMissileController {
    static std::vector<std::string> kinds();
    static std::string getProp(const std::string& id, const char* key);
    static std::string getName(const std::string& id);
    static int getNum(const std::string& id);
    static void updateNum(const std::string& id, int count);
    static int getTotalVolume();
    static int siloLevel();             // also how many it holds; 0: there is none
    static int getattackLv();           // targets are above it
    static const QueueInfo* working();  // null: nothing is being made or waits to be collected

    static CommandBase* makeMissile(const std::string& id);  // sent already
    static void collectMissile(int qid);
};
