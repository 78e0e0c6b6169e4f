#pragma once
// The lord's talents, which help him in fights. His level gives their points.
#include "engine/base/ref.h"
#include <map>
#include <string>
#include <vector>

class CommandBase;
class Dictionary;

struct TalentInfo {
    int id = 0, level = 0, levelMax = 0, effect = 0;
    int siteX = 0, siteY = 0;  // its place in the tree
    struct Need {
        int id, level;
    };
    std::vector<Need> open;                     // all must be met
    std::vector<std::pair<int, int>> relation;  // the places of those that it leads to
    std::vector<int> talentValues;              // by level

    int valueAt(int level) const { return level < 1 || level > int(talentValues.size()) ? 0 : talentValues[level - 1]; }
};

class TalentController : public Ref {
public:
    static TalentController* getInstance();
    static void purgeData();

    void initController(const Dictionary& init);
    void makeEndowment();  // after each new level
    bool isOpen(const TalentInfo& talent) const;
    bool updateTalentLevel(int id);  // one more, until saved only here
    CommandBase* saveTalentData();   // null: nothing has changed
    CommandBase* reSetTalentData(const std::string& itemUuid);

    std::map<int, TalentInfo> talents;
    int freePoints = 0, totalPoints = 0;

private:
    TalentController();
    std::map<int, int> levels() const;
    std::map<int, int> m_saved;  // what the server knows
};
inline TalentController& talents() { return *TalentController::getInstance(); }
