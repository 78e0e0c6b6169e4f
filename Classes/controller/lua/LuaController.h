#pragma once
// Screens whose looks and logic come from the servers as scripts: offers, events, mercenaries, the rescue station, chat notices.
// Native code owns the frame, asks whether the scripts may be used, and lets them fill it. Without a package every call answers null,
// false or 0, and the caller shows its own view. The sources are in lua/; what scripts may call stands in view/lua/bindings.cpp.
#include "engine/base/geometry.h"
#include "engine/base/values.h"
#include "engine/base/weak.h"
#include <deque>
#include <memory>

class ActivityEventObj;
class GoldExchangeItem;
class LuaPackage;

struct ExchangeGiftStruct {  // a package that the player gave to a friend
    std::string exchangeId, receiverId, uid;
    double sendTime = 0;  // UTC seconds
};

class LuaController : public Ref {
public:
    static LuaController* getInstance();

    // --- the host and its package
    bool initLua();
    bool isLuaOpen() const;  // the server names a version
    bool canTranslate();
    void readLogin(const Dictionary& reply);
    LuaPackage& package() const { return *m_package; }
    std::string getLuaPath() const;
    std::string getLuaFile() const { return getLuaPath() + "/main.lua"; }
    void addLuaPath();
    // True: show the script's view. Otherwise what is missing is fetched, and `notice::packagesChanged` tells when to ask again.
    bool checkLuaValid(const std::string& type, const std::string& md5, const std::string& kind);
    bool checkResValid(const std::string& type, const std::string& md5, const std::string& kind);  // for lists: it waits its turn
    bool checkActLuaValid(ActivityEventObj* event);
    void pushResItemToVec(const std::string& name, const std::string& md5, const std::string& kind);
    void changeUI(float = 0);

    // --- messages
    int recvLuaNetMessage(const std::string& json);
    int tellScripts(const std::string& cmd);                           // the same with {"cmd": cmd}
    int tellScripts(const std::string& cmd, const std::string& data);  // and with "data"
    void sendCMD(const std::string& name, Dictionary* params);
    void backCMD(const std::string& name, Dictionary* reply);
    Dictionary* getCMDParams(const std::string& name) const { return m_replies->getDictionary(name); }
    void sendMsg(const std::string& name, const std::string& json);

    // --- offers. `offer` is its text, as in scriptTexts.h; `downloaded` false: the scripts that came with the app.
    void showExchangeSale(Node* node, const std::string& offer, const std::string& a, const std::string& b, const std::string& c);
    Rect createExchangeAdvCell(Node* node, const std::string& offer, bool);  // where its buy button is
    void updateExchangeAdvCell(Node* node, const std::string& offer);
    void createExchangeIcon(Node* node, const std::string& offer);
    void showGoldRandView(Node* node, const std::string& offer, bool downloaded);
    void refreshRandView(const std::string& offer, bool downloaded);
    void createExchangeRandIcon(Node* node, const std::string& offer, bool downloaded);
    Node* getSaleViewContainer() const;
    Node* getAdvCellContainer() const;
    Node* getAdvCell() const;
    Node* getIconContainer() const;

    int getGoldExchangeDataByType(int a, int b) const;
    Node* addGoldExchangeViewByType(int a, int b);
    void showDetailPopUpView(const std::string& id);
    void showDetailPopup(const std::string& id);
    void backToExchange(int type);
    void onBtnFree(const std::string& id);
    void callPayment(const std::string& id, const std::string&, const std::string&);
    void callPaymentToFriend(const std::string& id, const std::string& receiverUid, const std::string& receiverName);
    bool canSendExchange(const std::string& id, const std::string& receiverUid, const std::string& receiverName, int type = 0,
                         bool showDialog = false);
    void toSelectUser(const std::string& itemId, bool closeAll, int backTo);
    void initExchangeGiftInfo(Array* gifts);
    void updateExchangeGiftInfo(const std::string& receiverUid, const std::string& id, double sendTime);
    bool getIsPaying() const { return m_paying; }
    void setIsPaying(bool paying) { m_paying = paying; }

    void updateRandItem(GoldExchangeItem* item);
    GoldExchangeItem* getRandItem() const;
    GoldExchangeItem* getMarkedItem() const;  // the last top-up offer of the store's list
    void setMarkedItem(GoldExchangeItem* item);
    void getRandPackage();
    void callPayRandRackage();

    // --- events
    Node* createActivityView(ActivityEventObj* event);
    Node* createActivityRwdView(ActivityEventObj* event);
    Node* createActivityAdCell(ActivityEventObj* event);
    Node* createActivityListCellSprite(ActivityEventObj* event);
    void showActRwdViewByActId(const std::string& id);
    void getActExcData();

    // --- mercenaries and rescue. The views are panels that the caller opens; null while the scripts are missing, and the player is told.
    Node* showHireArmyView();
    Node* showAllHireSoldiers();
    Node* showRescueView();
    Node* addSoldierInfoView();
    void showButtonAndGold(const std::string& text, const std::string& buttonText, int gold, const std::string& extraText,
                           const std::string& kind, const std::string& json, bool direct);
    int getDiamondImm(const std::string& armyId, int count) const;
    void showAccView();
    void showAcceleratePropsView(int kind, int buildingId, int qid);
    void RescueCommand(int operation);
    void addArmyToRescue(const std::string& armyId, int operation);

    // --- notices, over every scene
    void addChatNotice(Dictionary* notice);
    void addSystemUpdate(double countDown, bool isLogin, const std::string& tip, int type, const std::string& icon);
    void changeChatNotice(Ref* = nullptr);
    void closeChatNotice(Ref* = nullptr);
    void clearChatNotice();
    void showSceneNotice(bool inScene);
    Node* getChatNoticeContainer();
    void ChatNoticeInView(Ref* = nullptr) { showSceneNotice(false); }
    void ChatNoticeInSceen(Ref* = nullptr);

    void forgetPlayer();

private:
    LuaController();
    ~LuaController() override;
    bool isNoticeShowing() const;
    bool createChatNotice(Dictionary& notice);  // false: it was dropped
    double showBanner(Dictionary& notice);      // these two answer how long it stays; below 0: dropped
    double showScriptNotice(Dictionary& notice);
    double drawChatNotice(Dictionary& notice);

    std::unique_ptr<LuaPackage> m_package;
    WeakObject<Node> m_saleView, m_advCellContainer, m_advCell, m_iconContainer;  // the last that a script was to fill
    std::string m_startClientVersion;
    bool m_initialised = false, m_searchPathAdded = false, m_paying = false;
    CCSafeObject<Dictionary> m_replies;
    CCSafeObject<GoldExchangeItem> m_randItem, m_markedItem;
    CCSafeObject<Node> m_noticeContainer;
    std::deque<CCSafeObject<Dictionary>> m_notices;
    std::vector<ExchangeGiftStruct> m_gifts;
};
inline LuaController& scripting() { return *LuaController::getInstance(); }
