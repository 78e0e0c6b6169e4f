#pragma once
// The smaller records of an alliance. Times are world seconds unless they say otherwise.
#include "records/GlobalData.h"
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
    void reset() { rank = -1; }
    int secondsAway() const;
};

class AllianceEventInfo : public Ref {  // an entry of the log
public:
    int time = 0;  // UTC seconds
    int type = 0;
    int x = 0, y = 0;  // of a battle; set by `getContent`
    std::string text;  // of the announcement
    std::string key;   // its time in milliseconds, as sent
    std::vector<std::string> params;

    static AllianceEventInfo* create() { return autoreleased(new AllianceEventInfo()); }
    void parse(const Dictionary& dict);
    std::string getContent();
};

class AllianceScienceInfo : public Ref {
public:
    struct Donation {
        int resource = 0, amount = 0, contribution = 0, progress = 0;
    };
    int id = 0, floor = 0, donate = 0, points = 0, maxLevel = 0, hide = 0;
    std::string name, description, icon;
    int level = 0, star = 0, currentPro = 0, needPro = 0, startTime = 0, finishTime = 0;
    std::string para1, para2, nextPara2;  // effects; their value now, and at the next level
    Donation high, mid, low;
    int midAvailable = 0, highAvailable = 0;

    explicit AllianceScienceInfo(const Dictionary& record);
    void SetInfoFromServer(const Dictionary& dict, bool donationsOnly);
    void UpdatePushInfo(const Dictionary& dict);

private:
    void fillProgress(const Dictionary& dict);
};

class AllianceFightInfo : public Ref {  // an entry of the war bulletin
public:
    double time = 0;  // as sent
    int win = 0, type = 0, role = 0, attackKill = 0, defKill = 0;
    bool selfIsAtt = false;
    std::string attackName, attackAID, attackAlliance, attAsn, monsterId, defName, defAID, defAlliance, defAsn;
    std::string reward;  // "Food:200,Fuel:50"; "0": none

    void parseInfo(const std::string& json);
};

class AllianceDonateInfo : public Ref {  // a line of a donation ranking
public:
    std::string name, uid, pic;
    int donation = 0, allianceHonor = 0, x = 0, y = 0, rank = 0, picVer = 0;
    double time = 0;

    static AllianceDonateInfo* create() { return autoreleased(new AllianceDonateInfo()); }
    void update(const Dictionary& dict, double utcSeconds);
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
    std::map<int, int> shopStock;  // by item
    std::map<int, AllianceScienceInfo> sciences;
    std::map<int, float> scienceEffects;
    std::vector<CCSafeObject<AllianceDonateInfo>> donationsAll, donationsToday, donationsWeek;
    std::string checkedAllianceId;  // of the lord that "al.check" asked about last
    std::string unsentPost;         // for a message board
};
inline AllianceState& allianceState() { return GlobalData::state<AllianceState>(); }

std::string territoryName(const std::string& id);  // of a building; the usual one where the configuration has none
