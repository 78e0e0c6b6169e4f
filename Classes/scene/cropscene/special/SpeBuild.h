#pragma once
// What stands in a city without being built: the door to a feature, land that is still to be opened, a signboard. Its id says what it
// looks like and what a tap does (speBuildKinds.cpp). As with `FunBuild`, the actor is an unseen node of the building's size; what is
// seen hangs in the city's layers, and goes with `onBuildDelete`.
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/OnScreen.h"
#include "records/city/buildingTypes.h"

class DozizedoBaseScene;

class SpeBuild : public CCAniNode, public LayoutView {
public:
    static SpeBuild* create(DozizedoBaseScene& city, int itemId);
    static SpeBuild* standOn(DozizedoBaseScene& city, int itemId, Node* anchor);  // made, added and placed; null without an anchor
    void setNamePos(Vec2 corner, int z);
    virtual void onBuildDelete();

    int getItemId() const { return m_itemId; }
    Vec2 corner() const { return m_corner; }
    bool isUnlockable() const { return m_unlockable; }                         // land that the main building allows
    Node* member(std::string_view name) const { return m_layout.find(name); }  // of its layout; null: it has none
    virtual Node* getMovePosition() const { return member("m_pos"); }
    Node* getGuideNode() const;
    Node* getRewardBtn() const;  // of its bubble; null: there is none

    void setAllBuildVisible(bool visible);
    bool isBuildVisible() const { return m_buildVisible; }
    void showSpeBuildNameLayer(bool shown);
    void setGary();
    void setWhite();

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch*, Event*) override;
    bool takeTap(Touch* touch);   // both in one; true: it was for this building
    bool showBoxBuildBtnsView();  // true: the ring opened

    void onPlayUnlock(std::function<void()> gone);  // land fades away
    void showElvaChat();                            // the help desk: support has answered
    void onElvaChatBtnClick();

    // The cargo: what the player has seen of its battle outlives the session.
    void showParticalVisible(bool shown);
    bool getIsClickPlay() const;
    void setIsClickPlay(bool clicked);
    void onAnimationPlayFinished();
    void onGetRewardFinished() { setIsClickPlay(false); }

    // --- for features to come; nobody uses these yet
    void playShadow();
    void stopShadow();
    void digMineSuccess() { checkMine(); }
    bool getIsHaveClickPlay() const;
    bool getIsPlayAnimationFinish() const { return m_playAnimationFinish; }
    void setIsPlayAnimationFinish(bool finished) { m_playAnimationFinish = finished; }
    bool getSpeBuildNameLayer() const;

protected:
    SpeBuild(DozizedoBaseScene& city, int itemId) : m_city(city), m_itemId(itemId) {}
    void initSpeBuild(const std::string& layout);
    void bindLayout(const Layout& layout) override;
    void show(std::string_view name, bool visible) const;
    bool isInside(std::string_view name, Touch* touch) const;
    virtual void onClickThis();
    virtual void tint(Color3B color);

    DozizedoBaseScene& m_city;
    const int m_itemId;
    Observers m_observers{this};

private:
    struct Kind;
    void onMonthBtnClick();
    const Kind& kind() const;
    std::string layoutName() const;
    void setUpKind();

    Node* put(Node* node, Node* layer, Vec2 place, int z);  // `place` counts from the corner
    void addParticles(const std::string& prefix, std::initializer_list<int> numbers, Vec2 place);
    Sprite* addEffectPop(const std::string& icon, std::function<void()> tapped);  // in place of the bubble that is there
    void removeSpeBuildState();
    void setLock(bool locked, bool bounces = false);
    void cycleTip(int hiddenSeconds, std::function<bool()> fill);

    void setUpLand(), setUpFlag(), setUpTalents(), setUpMine(), setUpHelpDesk(), setUpTavern(), setUpMerchant(), setUpShip(),
        setUpLottery(), setUpCargo(), setUpHeroHall(), setUpLastLine(), setUpSignToFriends();
    void tapLand(), tapFlag(), tapTalents(), tapMine(), tapTavern(), tapClosedSite(), tapMerchant(), tapShip(), tapLottery(), tapCargo(),
        tapHeroHall(), tapLastLine(), tapSignToIsland(), tapSignToCity(), tapSignToFriends();
    void checkMine(), dailyQuestCallBack(), showMerchant(), showShipBubble(), showBuffTime(), updateLockAni(), addPracticeIconTip(),
        showLotteryAct(), checkCargo(), reloadHreoIcon();

    Layout m_layout;
    Vec2 m_corner;
    bool m_unlockable = false, m_buildVisible = true, m_canClick = true, m_playAnimationFinish = true;
    int m_tipSeconds = 0;
    std::string m_popIcon;  // of the bubble that is shown

    std::vector<CCSafeObject<Node>> m_pieces;  // all that was put into the city's layers; they are shown and hidden together
    CCSafeObject<Node> m_bubbleNode, m_tipNode, m_effectNode, m_glowNode, m_lockSpr;
    Timer m_tap{this}, m_check{this};
};
