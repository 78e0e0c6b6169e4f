#pragma once
// The player's items: using, buying and fusing them, the states that they start, the merchant, red packets and the city's skin.
// A use or a purchase that is refused or never answered shows its text and posts `notice::toolRefused`.
#include "itemSpeedUps.h"
#include "records/items/ItemRecords.h"
#include "records/items/ToolInfo.h"
#include <functional>

class CommandBase;

class ToolController : public Ref {
public:
    static ToolController* getInstance();
    static void purgeData();

    // --- the bag (ToolController.cpp)
    ToolInfo& getToolInfoById(int id);  // an unknown id: an empty record, which is in no table
    const std::map<int, ToolInfo>& getTools() const { return m_tools; }
    bool isHaveToolByID(int id) { return isItemEnough(id, 1); }
    bool isItemEnough(int id, int count) { return getToolInfoById(id).getCNT() >= count; }
    bool isProtectTool(int id) { return getToolInfoById(id).type == ToolInfo::kState && getToolInfoById(id).type2 == 1; }
    int getHaveItemByTypeId(int type);        // the first of that kind in the bag; 0: none
    int getTotalCountInBag();                 // different items
    int getSPDItem(int queueKind) const;      // a held speed-up for that kind of queue; -1: none
    int getMateCntByType(int firstId) const;  // held of up to ten ids in a row

    void addTool(int id, int count, const std::string& uuid = "", double vanishTime = 0);  // `count` is the server's new total
    void pushAddTool(const Dictionary& item);
    void correctCount(const Dictionary& item);  // the same, heard only where it differs
    int takeLocally(int id, int count);         // a request is about to use them; answers how many there were to take
    void giveBack(int id, int count);           // that request failed
    void initToolData(const Dictionary& init);
    void initToolReward(const Dictionary& init);
    void initItemUseTimeData(const Ref* coolDowns);
    void setCoolDown(const Dictionary& coolDown);

    using Callback = std::function<void()>;

    // What sends a request answers it, already on its way, for the caller to chain `busy`, `then` and `orElse`. Null: nothing was sent.

    // --- using (itemUse.cpp). The count changes with the answer. A check may stop it with a hint, or ask about a running state first.
    // Without `send` the server has applied the use already, and only the count follows.
    CommandBase* useTool(int id, int count = 1, bool send = true, bool skipStateCheck = false, const std::string& heroId = "",
                         const std::string& prtUid = "");
    bool mayBuyAndUse(int id) { return mayUse(getToolInfoById(id), false); }  // false: a hint says why
    CommandBase* buyAndUseTool(int id, int count = 1);
    bool checkUseStateTool(int id, Callback onConfirm);  // true: it collides with a running state, and a dialog says so
    void onOkUse();
    CommandBase* useItemChnageName(int id, const std::string& name);
    CommandBase* useItemChnagePic(int id, const std::string& pic);
    const PropGuideInfo* getGuidePropInfoById(int id);  // null: none
    static bool isNewVersionGoods(const std::string& version);
    void retUseTool(const Dictionary& reply, bool showHint = true);
    int useItemId = 0;  // waits for the answer to a question about states
    int bagSelectedItemId = 0;

    // --- states (itemStates.cpp)
    std::map<int, ItemState> stateMap;  // by kind: "type2" of the item or the state
    // Of "oldStatus", "effectState" and "status", wherever they come. `used`: the item that started them.
    void applyStates(const Dictionary& effects, const ToolInfo* used = nullptr);
    void retStatusItems(const Dictionary& reply);
    static void tellOfStates();                     // `notice::statesChanged`: any may have begun or ended, or another bonus
    const ItemState* runningState(int kind) const;  // null: none, or it has ended
    std::string getStateSpName(int kind) const;
    std::string getColorSpName(int kind) const;

    // --- the city's skin (citySkin.cpp); `notice::skinReady` tells that it looks different
    void checkMaincityCustom();
    void resetMaincityCustom(float = 0);
    void cancelCustomSkin();
    bool downloadCustomSkin();  // true: every skin's art is here
    bool canChangeSkin() const { return !m_maincitySkin.empty() && m_skinReady; }
    void useSkin(const std::string& id);
    const std::string& getMaincitySkin() const { return m_maincitySkin; }
    std::string getReadySkin() const { return canChangeSkin() ? m_maincitySkin : ""; }  // "": the plain castle
    std::string skinOfGoods(int itemId);          // the name of its art; "": it has none, or that is still on its way
    std::map<int, ToolCustomSkin> customSkinMap;  // by state id
    std::map<std::string, std::string> mainCityConfig;
    std::map<std::string, std::map<std::string, std::string>> castleEffectConfigMap;  // by skin
    int customSkinState = 0, selectedSkinState = 0;

    // --- buying (itemTrade.cpp). `price`: of all together; 0: by the item's own. Who is short of gold is offered the store.
    // `bought` runs after the count and the gold have changed.
    CommandBase* buyTool(int id, int count, Callback bought = nullptr, float price = 0, bool silent = false, bool batch = false,
                         const std::string& source = "");
    CommandBase* buyInStore(int id, int count) { return buyTool(id, count, nullptr, 0, false, true, "StoreMall"); }
    CommandBase* buyHotTool(int id, int count, Callback bought = nullptr, float price = 0, const std::string& source = "");
    void retBuyTool(const Dictionary& reply, bool silent, int count, const Callback& bought);
    void retHotItems(const Dictionary& reply);
    void initMergeShop();
    void retMergeTool(const Dictionary& reply, int price);
    std::vector<MergeShopInfo> mergeShopList;
    std::map<int, MergeShopInfo> mergeShopMap;

    // --- the travelling merchant (merchant.cpp)
    enum MerchantState { kMerchantUnseen, kMerchantHere, kMerchantAway };
    void initMerchanteInfo(const Dictionary& merchant);
    void retMerchantItems(const Dictionary& reply);
    void saveMerchanteIndex() const;
    // Of the row that `merchantBuyIndex` names.
    CommandBase* buyMerchantTool(const std::string& itemId, int itemNum, int price, int priceType, Callback bought, int num = 1);
    void retBuyMerchantTool(const Dictionary& reply, int row, const Callback& bought);
    int getMerchante_state() const { return m_merchantState; }
    void setMerchante_state(int state) { m_merchantState = state; }
    std::vector<MerchantToolInfo> merchantItems;
    MerchantToolInfo merchantBestItem;
    int merchantGoldCost = 0;        // of the next refresh
    double merchantRefreshTime = 0;  // server milliseconds of the next free one
    int merchantBuyIndex = 0;        // from 1

    // --- making and fusing (itemMaking.cpp)
    void retMakeTool(const Dictionary& reply);
    void endCancelMakeTool(const Dictionary& reply);
    void retGetMakeTool(const Dictionary& reply);  // and collects the next one that waits
    CommandBase* useToolForFuse(int id, int pernum, int allneed, const std::string& targetId, int recipe);
    void retFuse(const Dictionary& reply, int id, int pernum, int recipe);

    // --- red packets (redPackets.cpp)
    void stratSendRedPacket(int range, int total, int num, const std::string& uuid, const std::string& message, bool useGold);
    void stratGetRedPacket(const std::string& uuid, const std::string& serverId, bool infoOnly);
    void endSendRedPacket(const Dictionary& reply);
    void endGetRedPacket(const Dictionary& reply, const std::string& key);

    // --- item ids as windows list them, sorted once
    using Ids = std::vector<int>;
    Ids pageList1, pageList2, pageList3, pageList4, bagList, giftItemList, makeList, allianceList;
    Ids mallPage1List, mallPage2List, mallPage3List, mallOtherList, mallHotList;
    std::map<int, Ids> typeMap;                                     // by kind of item
    std::map<int, Ids> statusGroupMap;                              // states that exclude each other, by group
    std::map<int, int> cdTimeMap;                                   // by item id: when it may be used again, as sent
    std::map<std::string, CCSafeObject<Dictionary>> buffCoolDowns;  // by buff id, as sent

    // --- items that came and that the player hasn't looked at
    Ids newGoodsList;
    void addToNewGoodsList(int id);
    void removeFromNewGoodsList(int id);

    // --- speed-ups that wait to be sent (itemSpeedUps.h)
    PendingUses accPropMap;
    double lastTapTime = 0;  // world seconds

    int nextDayTime = 0;        // world seconds, as the login's "lord" tells them
    bool exchangeFlag = false;  // its "exchange"

    // --- for features to come; nobody uses these yet
    void pushDelTool(const Dictionary& item) { pushAddTool(item); }
    static bool haveSkin();
    bool initCustomCastleEffectData(const std::string& skin);
    bool getMerchante_animation() const { return m_merchantAnimation; }
    void setMerchante_animation(bool runs) { m_merchantAnimation = runs; }
    void startMakeTool(int id);
    const std::vector<ToolRewardInfo>* findToolRewards(int id) const;  // what a pack holds; null: not known

private:
    ToolController();
    void makeLists(const Ids& loaded);
    void markIfNew(const ToolInfo& tool, int countBefore);
    bool mayUse(const ToolInfo& tool, bool isHeld);
    void readSkins();
    void setMaincityCustom(Ref* pack);
    void wearSkin();
    void watchEnds(float);

    std::map<int, PropGuideInfo> m_guideProps;  // by item
    std::string m_maincitySkin;
    bool m_skinReady = false, m_merchantAnimation = false;
    int m_merchantState = kMerchantUnseen;
    std::map<int, ToolInfo> m_tools;
    std::map<int, std::vector<ToolRewardInfo>> m_rewards;
    ToolInfo m_none;
    double m_watchedUntil = 0;  // world seconds
};
inline ToolController& tools() { return *ToolController::getInstance(); }
