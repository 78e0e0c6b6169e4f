#pragma once
// What the player gains, on its way to the HUD; and the glow under a finger.
#include "HudPart.h"

class FlyCBuildView;

class HudEffects : private HudPart {
public:
    explicit HudEffects(UIComponent& hud);
    ~HudEffects();

    bool getCollectAction() const { return m_collectAction; }  // collected goods are in the air
    void setCollectAction(bool flying) { m_collectAction = flying; }
    void showFlyCBView(int exp, int power);
    void showCreateSoldierPowerAni(int power);

    void flyReward(const std::string& questId);
    // The same in a window's layer, whose origin is the upper left corner. False: the quest pays nothing that could be shown.
    static bool flyReward(const std::string& questId, Node* window);
    void flyHelicopterReward();
    void flyPrisonReward();
    void onFlyOutPut(int resource);  // ten icons from the middle of the screen; 5 gold, 15 items

    // The icon grows in the middle of a darkened screen, then flies to its place. `then` gets the HUD that is there by that time, or null.
    static void flyToHud(const std::string& icon, Node* landing, std::function<void(UIComponent*)> then, float darkAfter = 0);
    void flyScienceAni();

    void showClickEff(const Vec2& position);
    static Node* createLightSprite(Node* parent, const Vec2& position = {});
    void onShowTDDestroyEff();
    void onHideTDDestroyEff();

    // All four stand at the window's upper left corner. Cells go into the nodes, their sprites into the layers.
    CCSafeObject<Node> m_collectNode, m_flyLayer, m_bagCollectNode, m_bagFlyLayer;

protected:
    void bind(const Layout& layout);
    void start();

private:
    CCSafeObject<Node> m_clickEffLayer, m_tdDestroyEffNode;
    CCSafeObject<FlyCBuildView> m_flyCBView;
    bool m_collectAction = false;
};
