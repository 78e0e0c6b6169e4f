#pragma once
// The smaller records of an alliance. Times are world seconds unless they say otherwise.
#include "records/GlobalData.h"
#include "records/world/place.h"
#include <array>
#include <map>

class AllianceInfoMember : public Ref {  // of a list of members, applicants, or lords to pick from
public:
    int rank = 0;  // 0: an applicant; -1: no longer in the list
    std::string name, uid, allianceId, lang, abbr;
    std::string pic;  // as sent
    int picVer = 0, kills = 0, pointId = 0, mainCityLv = 0;
    long long power = 0;
    long long offLineTime = 0;  // UTC milliseconds of his last logout
    bool online = false;
    bool isTodayLogin = false, isOverXmlPoint = false, isOverContributionPoint = false;
    int officalType = 0;  // his post

    static AllianceInfoMember* create(const Dictionary& dict, const std::string& allianceId = {});
    void fill(const Dictionary& dict);
    void reset() { rank = -1; }
    int secondsAway() const;
};

class AllianceEventInfo : public Ref {  // an entry of the log
public:
    int time = 0;  // UTC seconds
    int type = 0;
    worldGrid::Place place;  // of a battle; set by `getContent`
    std::string text;        // of the announcement
    std::string key;         // its time in milliseconds, as sent
    std::vector<std::string> params;

    static AllianceEventInfo* create() { return autoreleased(new AllianceEventInfo()); }
    void parse(const Dictionary& dict);
    std::string getContent();
};

class AllianceScienceInfo : public Ref {
public:
    struct Donation {
        int resource = -1, amount = 0, contribution = 0, progress = 0;
        bool isOffered = false;
    };
    int id = 0, floor = 0, donate = 0, points = 0, maxLevel = 0, hide = 0;  // stars of a level; levels of all that open its tier
    std::string name, description, icon, destip;                            // keys of texts; the last one writes a value
    int level = 0, star = 0, currentPro = 0, needPro = 0, startTime = 0, finishTime = 0;  // the star that is being paid, from 1
    std::string para1, para2, nextPara2;  // effects, parted by ";"; their value now, and at the next level
    std::array<Donation, 3> donations;    // low, middle, high

    explicit AllianceScienceInfo(const Dictionary& record);
    void SetInfoFromServer(const Dictionary& dict, bool donationsOnly);
    void UpdatePushInfo(const Dictionary& dict);
    void forgetAlliance();

    bool isAtTop() const { return level >= maxLevel; }
    bool isPaid() const { return star >= donate && needPro > 0 && currentPro >= needPro; }
    bool isResearched() const;  // at this moment
};

class AllianceFightInfo : public Ref {  // an entry of the war bulletin
public:
    double time = 0;  // as sent
    int win = 0, type = 0, role = 0, defKill = 0;
    bool selfIsAtt = false;
    std::string attackName, attackAID, attackAlliance, attAsn, monsterId, defName, defAID, defAlliance, defAsn;
    std::string reward;  // "Food:200,Fuel:50"; "0": none

    void parseInfo(const std::string& json);
};

class AllianceActivityInfo : public Ref {  // the horde's siege
public:
    double activityST = 0, activityET = 0, siegeST = 0, siegeET = 0, nextRoundTime = 0, rewardTime = 0;
    int round = 0, x = 0, y = 0, monsterId = 0, count = 0, userKill = 0, userRank = 0, allKill = 0, allRank = 0, state = 0, userState = 0;
    CCSafeObject<Array> monsterInfo;

    void parse(const Dictionary& dict);
};

class QJAllianceItemInfo : public Ref {  // of the alliance's warehouse
public:
    int count = 0, itemId = 0, maxCount = 0, schedule = 0, contribution = 0;
    std::string configId;

    static QJAllianceItemInfo* create(const Dictionary* record);  // null: it is no such record
};

struct AllianceShieldInfo {  // a block of the message board
    enum { kLord = 1, kAlliance = 2 };
    std::string uuid, allianceId, icon, abbr, name, uid;
    int type = 0, picVer = 0;

    static AllianceShieldInfo from(const Dictionary& dict);
};

struct AllianceState {
    std::map<int, int> shopStock;                 // by item
    std::map<int, AllianceScienceInfo> sciences;  // all that the configuration has
    std::map<int, float> scienceEffects;          // their sums
    std::string checkedAllianceId;                // of the lord that "al.check" asked about last

    AllianceState();
    void updateSciences(const Array* list);  // "allianceScience"; null: nothing
    void sumScienceEffects();
    int scienceLevels() const;
    int researchedScience() const;  // 0: none is
    void forgetAlliance();
};
inline AllianceState& allianceState() { return GlobalData::state<AllianceState>(); }

std::string allianceMineName(int resource);        // "" where it has none
std::string territoryName(const std::string& id);  // of a building; the usual one where the configuration has none
