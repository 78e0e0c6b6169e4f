#pragma once
// Who lives in the city: the lord and the giver of quests, people who walk and talk, the stray dog, and the boards that count stores and
// soldiers.
#include "DozizedoScene.h"
#include "Ext/GUI/WindowKit.h"

// Walks a path of relative moves for ever, among the buildings.
class Person : public Node {
public:
    static Person* create(Vec2 start, std::vector<Vec2> path, bool civilian);
    void setPersonScale(float scale) { setScale(scale); }
    void onSetType(int talkType);
    void update(float) override;
    void onExit() override;

private:
    void runEffectAnimation();
    void openTalk();
    std::vector<Vec2> m_path;
    size_t m_leg = 0;
    bool m_civilian = false, m_canTalk = true;
    int m_talkType = -1;
    CCSafeObject<Sprite> m_sprite;
    Observers m_observers{this};
    Timer m_talk{this};
};

// Advice when nothing has happened for a while. Any touch closes it.
class NpcTalkView : public PopupBaseView {
public:
    static NpcTalkView* create(const std::string& text) { return make<NpcTalkView>(text); }
    using PopupBaseView::init;
    bool init(const std::string& text);
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch*, Event*) override { closeSelf(); }

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<CCLabelVQ> m_contentText;
    CCSafeObject<Node> m_iconNode, m_txtNode;
};

class CityFolk : public CityPart {
public:
    explicit CityFolk(DozizedoScene& city);
    void onBuildingsUp() override;
    void onTick(int) override;
    Person* addPerson(Vec2 start, std::vector<Vec2> path, bool civilian);
    void showBadMan(bool shown);
    void reSetTalkTime() { m_quietTicks = 0; }

    // --- for features to come; nobody uses these yet
    void addPatrols();
    static void callForZombie();

private:
    void onLordClick();
    void onShowTalkView();
    void addAnimal();
    CCSafeObject<Node> m_badMen;
    int m_quietTicks = 0;
};
