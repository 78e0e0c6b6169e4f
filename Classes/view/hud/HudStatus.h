#pragma once
// What the player has and is: stores, gold, head, level, power, VIP, health; and on the map, where the screen looks.
#include "HudPart.h"

class ProgressTimer;
class UIComponentGold;

class HudStatus : private HudPart {
public:
    explicit HudStatus(UIComponent& hud);
    ~HudStatus();

    void updateResStatus();
    void showStock();
    void showStores(bool atPopupPlaces);
    void setUserData();
    void onUpdateStamine();
    void updateHealth();
    void refreshVIPStatus();
    void onChangePic();

    // Power counts up from what is shown to the player's total.
    void playAddPowerAni();
    bool getIsPlayingPowerAni() const { return m_powerTimer.isRunning(); }
    void expectPower(int gain) { m_powerGain = gain; }

    // Where flights end, from the window's upper left corner as in `m_collectNode`; the zero point while that is hidden.
    Vec2 getIconPos(int resource) const;  // 0 wood, 1 stone, 2 iron, 3 food, 5 gold
    Vec2 getBagPos() const { return pointOf(m_bagPos); }
    Vec2 getPowerPos() const { return pointOf(m_powerParticleNode); }
    Vec2 getExpPos() const { return pointOf(m_expParticleNode); }
    // In window points, shown or not.
    Vec2 getIconWorldPoint(int resource) const;
    void playIconByType(int resource);

    void setServerText(int serverId);
    void setSerchCoordState();
    void setFavoriteIconVisible(bool visible) { m_newFavoriteIcon->setVisible(visible); }

    CCSafeObject<Node> m_pic, m_powerParticleNode, m_expParticleNode;
    CCSafeObject<CCLabelVQ> m_xCoordText, m_yCoordText, m_zCoordText;  // the map writes them

    // --- for features to come; nobody uses these yet
    bool getIsEndPower() const { return m_isEndPower; }
    void setIsEndPower(bool end) { m_isEndPower = end; }  // the next total shows at once
    Vec2 getStoneIconPos() const { return getIconPos(1); }
    Vec2 getIronIconPos() const { return getIconPos(2); }
    Vec2 getFoodIconPos() const { return getIconPos(3); }
    Vec2 getHeadPicWorldPoint() const;
    static void updateGold(int gold);  // stores it, also without a HUD
    Vec2 getWoodIconPos() const { return getIconPos(0); }

protected:
    void bind(const Layout& layout);
    void start();

private:
    struct Store {
        CCSafeObject<Node> bar, icon, background, popupPlace;
        CCSafeObject<CCLabelVQ> label;
        Vec2 home;
        int amount = 0;  // as shown
        bool toldFull = false;
    };
    Node* iconOf(int resource) const;
    Vec2 pointOf(Node* node) const;
    void onCityResoureceUpdate(Ref* quiet);
    void showLevel();
    void showPower(double power);
    void playPowerAni();
    void updateStageStrength();

    std::array<Store, 4> m_stores;  // by resource
    CCSafeObject<Node> m_flyTextNode, m_nodeGoldIcon, m_bagPos, m_pFlagL, m_expNode, m_stamineNode, m_heathProgressNode, m_healthSpr,
        m_stageStrength;
    CCSafeObject<Node> m_serverNode, m_goHomeBtn, m_findIcon, m_newFavoriteIcon;
    CCSafeObject<Sprite> m_sprVip;
    CCSafeObject<CCLabelVQ> m_level, m_power, m_vipText, m_healthTxt, m_stageStrengthVal, m_serverIdText, m_xCoordLabel, m_yCoordLabel,
        m_zCoordLabel;
    CCSafeObject<UIComponentGold> m_gold;
    CCSafeObject<ProgressTimer> m_expRing, m_staminaRing, m_healthRing;
    double m_shownPower = 0, m_powerStep = 0;
    int m_powerTicks = 0, m_powerGain = 0;
    bool m_isEndPower = false;
    Timer m_powerTimer{m_node}, m_vipTimer{m_node};
};
