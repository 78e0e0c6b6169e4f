#pragma once
// The ring of buttons around a building that was tapped. A city has one. It keeps the building's id, and closes when the building goes
// or takes up other work. Buttons are named by letters: 1 upgrade, 2 details, 3, 4 and 6 what the building is for, 5 an item, h the
// hero's post, m materials.
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/OnScreen.h"
#include "engine/ui/control_button.h"
#include "records/queue/QueueInfo.h"
#include <map>

struct BuildingHooks;
class DozizedoBaseScene;
class FunBuildInfo;

class FunBuildBtnsView : public CCAniNode, public LayoutView {
public:
    enum class Phase { idle, busy, queue };  // busy: the building itself is worked on; queue: it works

    static FunBuildBtnsView* create(DozizedoBaseScene* city) { return make<FunBuildBtnsView>(city); }
    using CCAniNode::init;
    bool init(DozizedoBaseScene* city);

    void onShow(int buildId);
    void onHide();                      // fades
    void onHideShadow(bool forgetTap);  // at once, and the building's highlight with it
    void onShowSpeedParticle();
    bool isOpen() const { return isVisible() && !m_closing; }
    int getBuildId() const { return m_buildId; }
    Vec2 lacksRoom() const { return m_lacksRoom; }               // how far on the screen it stands beside its building, to be seen whole
    const std::string& getButtons() const { return m_buttons; }  // from left to right
    Node* getGuideNode(const std::string& key, int hint = 0, bool flag = false);
    int getSPDTypeByBuildingState() const;

    void onBtn1Click() { press('1'); }
    bool onTouchBegan(Touch* touch, Event*) override;

private:
    struct Orb {
        CCSafeObject<Node> holder, icon;
        CCSafeObject<ControlButton> button;
        CCSafeObject<CCLabelVQ> caption;
    };
    struct Function;  // a button that only some types have
    const Function* function(char key) const;

    void bindLayout(const Layout& layout) override;
    FunBuildInfo* info() const;
    int type() const;
    Phase phase() const;
    int boostLeft() const;  // seconds
    bool has(char key) const;
    std::string wantedButtons() const;
    void onShowInfo();
    void place();  // on the screen, near the building
    void ShowBtnPos();
    void dress(char key, const std::string& picture, const std::string& caption);
    void dressFunctions();
    void showBoost();
    void onUpdateToolBtn();
    void showHighlights();
    void npc();
    void showParticle(Node* button);
    void onEnterFrame();

    // FunBuildBtnsActions.cpp
    void onBtn2Click() { press('2'); }
    void onBtn3Click() { press('3'); }
    void onBtn4Click() { press('4'); }
    void onBtn5Click() { press('5'); }
    void onBtn6Click() { press('6'); }
    void onBtnHeroClick() { press('h'); }
    void onBtnMaterialClick() { press('m'); }
    void press(char key);
    void upgrade();
    void upFoodShop();
    void research();
    void finishForGold();
    void onCostGoldBack(int buildId, int qid);
    void useItem(int qid);
    void offerBoost();
    void collect();
    void openBuffs();
    void openCity();
    void openDefence();
    void serveFood();
    void heal();
    void train();
    void transform();
    void pray();
    void changeSkin();
    void trade();
    void showHelp();
    void showRewards();
    void showRescue();
    void showHireView();
    void showAllHired();
    void startGAScreen(const char* suffix) const;

    DozizedoBaseScene* m_city = nullptr;  // its owner
    int m_buildId = 0, m_qid = QUEUE_NONE, m_qid2 = QUEUE_NONE, m_toolItemId = 0;
    Phase m_phase = Phase::idle;
    bool m_isShown = false, m_closing = false;
    std::string m_buttons;
    Vec2 m_lacksRoom;
    char m_guideButton = 0;  // the tutorial points at it
    std::pair<int, bool> m_trainingHints;

    std::map<char, Orb> m_orbs;
    CCSafeObject<Node> m_toolNode, m_spdNode, m_nameNode, m_touchNode, m_IncreasedNode, m_IncreasedGold, m_speedParNode, m_speedParNode_1,
        npcNode, npcIconNode;
    CCSafeObject<Node> m_white, m_white_2, m_white_3;
    CCSafeObject<CCLabelVQ> m_goldLabel, m_nameLabel, m_npcNameLabel, m_name5, m_msgV5, m_IncreasedGlodTxt, m_IncreasedTime;
    Timer m_tick{this};
};

struct FunBuildBtnsView::Function {
    int type;
    char key;
    const char *icon, *caption;
    bool (*exists)();                 // null: always
    void (FunBuildBtnsView::*act)();  // or:
    void (*open)(int building);
    const char* screen = "";
    const char* guideStep = "";
};
