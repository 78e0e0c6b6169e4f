#pragma once
// The player's items, and the speed-up items that were tapped but not yet sent.
#include "records/items/ToolInfo.h"

class ToolController : public Ref {
public:
    static ToolController* getInstance();
    static void purgeData();

    ToolInfo& getToolInfoById(int id);  // an unknown id: an empty record, which is in no table
    const std::map<int, ToolInfo>& getTools() const { return m_tools; }
    bool isHaveToolByID(int id) { return isItemEnough(id, 1); }
    bool isItemEnough(int id, int count) { return getToolInfoById(id).getCNT() >= count; }
    bool isProtectTool(int id) { return getToolInfoById(id).type == ToolInfo::kState && getToolInfoById(id).type2 == 1; }
    int getHaveItemByTypeId(int type);                                 // the first of that kind in the bag; 0: none
    int getTotalCountInBag();                                          // different items
    const std::vector<ToolRewardInfo>* findToolRewards(int id) const;  // what a pack holds; null: not known
    int getSPDItem(int queueKind) const;                               // a held speed-up for that kind of queue; -1: none
    int getMateCntByType(int firstId) const;                           // held of up to ten ids in a row

    void addTool(int id, int count, const std::string& uuid = "", double vanishTime = 0);  // `count` is the new total
    void pushAddTool(const Dictionary& item);
    void pushDelTool(const Dictionary& item) { pushAddTool(item); }
    int takeLocally(int id, int count);  // a request is about to use them; answers how many there were to take
    void giveBack(int id, int count);    // that request failed
    void initToolData(const Dictionary& init);
    void initToolReward(const Dictionary& init);
    void initItemUseTimeData(const Ref* coolDowns);
    void setCoolDown(const Dictionary& coolDown);

    // Of items that need no choice and start no state, as the hire card. The count changes with the answer; false: nothing was sent.
    bool useTool(int id, int count);
    void retUseTool(const Dictionary& reply);

    // Item ids as windows list them, sorted once.
    using Ids = std::vector<int>;
    Ids pageList1, pageList2, pageList3, pageList4, bagList, giftItemList, makeList, allianceList;
    Ids mallPage1List, mallPage2List, mallPage3List, mallOtherList, mallHotList;
    std::map<int, Ids> typeMap;                                     // by kind of item
    std::map<int, Ids> statusGroupMap;                              // states that exclude each other, by group
    std::map<int, int> cdTimeMap;                                   // by item id: when it may be used again, as sent
    std::map<std::string, CCSafeObject<Dictionary>> buffCoolDowns;  // by buff id, as sent

    // Items that came and that the player hasn't looked at.
    Ids newGoodsList;
    void addToNewGoodsList(int id);
    void removeFromNewGoodsList(int id);

    // Each tap on a speed-up cuts the queue at once; all of them go to the server in one request.
    struct PendingUse {
        int count = 0, bought = 0;  // in all, and those paid with gold
    };
    using PendingUses = std::map<std::string, PendingUse>;  // by item id
    PendingUses accPropMap;
    double lastTapTime = 0;                          // world seconds
    bool useSpeedUp(int qid, int itemId, bool buy);  // false: nothing happened
    std::string pendingItems() const;                // as sent: "200201;3|200202;1"
    double pendingSeconds() const { return secondsOf(accPropMap); }
    static void takeBack(const PendingUses& uses, int qid);  // they weren't sent, or were refused

    int nextDayTime = 0;        // world seconds, as the login's "lord" tells them
    bool exchangeFlag = false;  // its "exchange"

private:
    ToolController();
    void makeLists(const Ids& loaded);
    void markIfNew(const ToolInfo& tool, int countBefore);
    static double secondsOf(const PendingUses& uses);
    std::map<int, ToolInfo> m_tools;
    std::map<int, std::vector<ToolRewardInfo>> m_rewards;
    ToolInfo m_none;
};
