#pragma once
// Where features show themselves in the city: the flag, recruiters, tower defence, and what is asked of the server on entry.
#include "DozizedoScene.h"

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

    CCSafeObject<Node> m_flag, m_waveTip;
    std::vector<WeakObject<Node>> m_recruiters;
    bool m_destroyed = false;
    Timer m_flagStep{this}, m_waveTipTime{this}, m_rename{this};
};
