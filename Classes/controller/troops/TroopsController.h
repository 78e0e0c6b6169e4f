#pragma once
// Who goes on the march that is being set up, the saved formations, and who is posted on the wall. It is gone at logout.
// A hero is named by his plain id; "" is none.
#include "records/GlobalData.h"
#include "records/troops/QJFormationInfo.h"
#include <optional>

class HeroInfo;

using SoldierCounts = std::map<std::string, int>;  // by army id

// --- the automatic fill

struct FillRow {
    std::string id;
    int most = 0;     // that may go
    double load = 1;  // of one
};
// Takes the rows in their order, until the march is full or carries `wantedLoad`.
SoldierCounts fillMarch(const std::vector<FillRow>& rows, int maximum, std::optional<double> wantedLoad = {});

class TroopsController {
public:
    static TroopsController* getInstance() { return &GlobalData::state<TroopsController>(); }

    // --- the selection
    // Both answer the types to choose from, the highest first. The first begins with nobody chosen; the second follows the records, and
    // cuts a choice that is above them.
    std::vector<std::string> generateData(bool includeMarching);
    std::vector<std::string> refreshData();
    void setLoadRules(const std::string& heroId, bool resourceTarget);
    int updateTmpBattleData(const std::string& armyId, int count);  // answers how many are chosen then
    bool setSelection(const SoldierCounts& counts);                 // in place of all; false: some weren't there
    const SoldierCounts& selection() const { return m_selection; }  // only counts above 0
    int chosen(const std::string& armyId) const;
    int homeCount(const std::string& armyId) const;  // that the list was made from
    int chosenTotal() const;
    double totalLoad() const { return m_totalLoad; }
    float slowestSpeed() const { return m_slowestSpeed; }  // 0: nobody is chosen
    double loadOfOne(const std::string& armyId) const;

    int getMaxSoilder(int marchType = -1, const std::string& heroId = "") const;
    int getSelectArmyMaxItem() const { return m_selectArmyMaxItem; }
    void setSelectArmyMaxItem(int itemId) { m_selectArmyMaxItem = itemId; }  // for the next march; 0: none
    void clearArmyAmountList();                                              // forgets the room that chosen soldiers make

    // The soldiers of a march that is sent. When its push comes they are counted as away, unless it never started.
    Dictionary* saveBattle();
    void retSaveBattle();
    void cancelSavedBattle() { m_leftAtHome.clear(); }
    bool isHaveDefHeroInBattle() const;
    bool asksAboutDefenders = true;

    // --- formations
    void initFormatData(const Dictionary& data);
    void updateFormatData(int index, const std::string& text);
    int getFormatDataSize() const { return int(m_formations.size()); }
    int highestFormatIndex() const { return m_formations.empty() ? 0 : m_formations.rbegin()->first; }
    const QJFormationInfo* getFormatDataByIndex(int index) const;  // null: nothing is saved on that tab
    int getMarchFormationCount() const { return m_formationCount; }
    int getMarchFormationVipLv() const;
    bool isOpenTeam() const;  // else a hint says why not
    static SoldierCounts scaledTo(const QJFormationInfo& formation, int maximum);

    // --- the wall
    void initDefenceData(const Dictionary* defence);
    void pushDefenceData(const Dictionary& params);
    void reSetAutoDefHero();
    const SoldierCounts& defence() const { return m_defence; }
    int autoDefenceType = 0;

    // --- for features to come; nobody uses these yet
    void setMaxSoilder(int count) { m_maxOverride = count; }  // -1: by the rule again
    void saveAutoDefence(int autoType);
    void updateTmpDefenceHeroData(const std::string& id, int selected) { m_pendingDefence[id] = selected; }
    int updateTmpDefenceData(const std::string& armyId, int count);
    void saveDefence(int autoType, bool showResult);

private:
    void selectionChanged();
    void postGenerals();

    SoldierCounts m_selection, m_homeCounts, m_leftAtHome;
    bool m_includesMarching = false, m_resourceTarget = false;
    std::string m_heroId;
    double m_totalLoad = 0;
    float m_slowestSpeed = 0;
    int m_maxOverride = -1, m_selectArmyMaxItem = 0;

    std::map<int, QJFormationInfo> m_formations;
    int m_formationCount = 2;

    SoldierCounts m_defence, m_autoDefence, m_pendingDefence;
};

inline TroopsController& marchTroops() { return *TroopsController::getInstance(); }
