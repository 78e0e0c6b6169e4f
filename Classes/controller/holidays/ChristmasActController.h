#pragma once
// Christmas and the winter games: the calendar, the socks' exchange, fourteen login presents, and the snowman. Only the snowman has a
// window; the rest are requests for whoever builds one.
#include "records/GlobalData.h"
#include <array>
#include <map>

class CommandBase;

struct SocksExInfo {
    int level = 0, needNum = 0;
    std::string rewardId;
    CCSafeObject<Array> reward;
};

class ChristmasActController {
public:
    static ChristmasActController* getInstance() { return &GlobalData::state<ChristmasActController>(); }

    // --- the calendar. Times are world seconds, by the server's names.
    int timeOf(const std::string& name) const { return m_times.contains(name) ? m_times.at(name) : 0; }

    // --- socks. "christmas.scoks.exchange" follows each change.
    void pushSocksMsg(const Dictionary& params);
    int sockRefreshTime = 0, sockLevel = 0;
    std::string sockHistory;  // parted by "|"
    std::map<int, SocksExInfo> sockRewards;

    // --- presents. "christmas.data.init" follows the list, "christmas.loginRd.end" a claim.
    int loginDay = 0;
    bool loginTaken = false;
    std::map<int, CCSafeObject<Array>> loginRewards;

    // --- the snowman. Each is sent by whoever chains on it; `notice::snowballThrown` follows its answer.
    CommandBase* startGetSnowActData();
    CommandBase* throwSnowball(bool forGold);
    CommandBase* buySnowLevel();
    struct Snowman {
        int maxThrowCount = 0, todayThrowCount = 0, curLevel = 1;
        int goldCostRecover = 0, goldThrowMultiply = 1, goldCostThrow = 0, resourceType = 0, resourceNum = 0;
        bool isFree = false;
        double refreshTime = 0;          // server milliseconds: when it grows by itself
        std::array<int, 5> expLevels{};  // of a ball, by level
        int throwsLeft() const { return std::max(0, maxThrowCount - todayThrowCount); }
    } snowman;
    void endGetSnowActData(const Dictionary& params);  // of all three

    // --- for features to come; nobody uses these yet
    void startGetActTime();
    int checkActState() const;  // 1 nothing yet, 2 announced, 3 presents, 4 snowballs announced, 5 snowballs, 6 the end, 7 over
    void startGetExchangeData();
    void startExchange(int level);
    void startGetLogin14Day();
    void startGetLogin14RD();

private:
    void readSocks(const Dictionary& params);
    std::map<std::string, int> m_times;
};
inline ChristmasActController& christmas() { return *ChristmasActController::getInstance(); }
