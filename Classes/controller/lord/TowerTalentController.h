#pragma once
// The levels of the last line's two trees. The server tells them apart from the lord's own.
#include "engine/base/ref.h"
#include <map>
#include <string>

class Dictionary;

class TowerTalentController : public Ref {
public:
    static TowerTalentController* getInstance();
    static void purgeData();

    void readPush(const Dictionary& push, const std::string& abilityId);
    void setLevel(const std::string& skillId, int level);
    void UpdateTalentLevel();                             // into the lord's general
    void ClearTalentLevel(const std::string& abilityId);  // of that tree alone

private:
    std::map<std::string, int> m_studiedLevels;
};
inline TowerTalentController& turretTalents() { return *TowerTalentController::getInstance(); }
