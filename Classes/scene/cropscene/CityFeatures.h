#pragma once
// Where features show themselves in the city: the flag, the help desk, recruiters, tower defence, and what is asked of the server on entry.
#include "DozizedoScene.h"

class CCLabelVQ;
class SpeBuild;

class CityFeatures : public CityPart {
public:
    explicit CityFeatures(DozizedoScene& city);
    ~CityFeatures() override;
    void onBuildingsUp() override;
    void onTick(int count) override;

    // --- the player's flag
    void showFlag();
    void hideFlag() { m_flag->removeAllChildren(); }
    void raisingFlag();
    void moveToFlag();

    // --- tower defence
    void showPlantWaveTip(const std::string& text, bool animate, int style);
    void updateHealth(int damage);
    void updateTDDestroyState();

    static void callForZombie();
    static void onFoolGetFinish();     // the joke is over
    static void onFoolBattleFinish();  // likewise, but the city has really fallen
    void showAttention();              // the camera goes to what is being built

private:
    void listen();
    void takeTaps();
    void askServer();
    void initAllianceMC(const Dictionary& reply);
    void regainHealth();
    void onFBLikeResult(int result);
    void showBuildOutWall();
    void onLordClick();

    void addHelpDesk();
    void typeOffer(int letters);
    void onElvaChatClick();

    CCSafeObject<Node> m_flag, m_waveTip;
    CCSafeObject<SpeBuild> m_desk;
    CCSafeObject<CCLabelVQ> m_offer;
    std::vector<WeakObject<Node>> m_recruiters;
    bool m_destroyed = false;
    Timer m_typing{this}, m_flagStep{this}, m_waveTipTime{this}, m_rename{this};
};
