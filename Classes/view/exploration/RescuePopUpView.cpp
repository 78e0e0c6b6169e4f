// Single heroes who wait to be flown home: who is safe, who is next, and what his rescue takes.
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/exploration/ExploreQuestController.h"
#include "controller/exploration/HelicopterController.h"
#include "engine/base/convert.h"
#include "exploration.h"
#include "records/data.h"
#include "scene/cropscene/DozizedoScene.h"
#include "view/kit/kit.h"

namespace {
constexpr const char *kNeeds = "8000001", *kBusts = "8000002", *kFaces = "8000003";

std::string pictureOf(const char* record, int person, const char* kind) {
    return LocalController::shared()->getProperty(record, fmt::format("people_{}_{}", person, kind)) + ".png";
}

int nextNeed() {  // a building's type and its level; 0: nobody waits
    const ExploreQuestController& quests = exploreQuests();
    if (quests.heroToSave <= 0) return 0;
    return toInt(LocalController::shared()->getProperty(kNeeds, fmt::format("people_{}", quests.savedHeroes.size() + 1)));
}
}

class RescuePopUpView : public PopupBaseView {
public:
    static RescuePopUpView* create() { return make<RescuePopUpView>(); }
    bool init() override;
    void onShown() override { setTitleName(lang("77004021")); }
    static int getRequireLevel() { return nextNeed() ? nextNeed() % 100 : 9999; }
    static bool checkRequire() {
        const int need = nextNeed(), level = need % 100;
        return need && buildings().getBuildLevelById(need - level) >= level;
    }

private:
    BIND_ALL(m_rescueNode, m_timeLabel, m_cryNode, m_cryLabel, m_noRescueLabel, m_crewPicNode, m_rwdNode, m_heroShadow, m_nobodyLabel,
             onExploreBtnClick, onRescueBtnClick);
    void refresh();
    void onExploreBtnClick();
    void onRescueBtnClick();
    CCSafeObject<Node> m_rescueNode, m_cryNode, m_crewPicNode, m_rwdNode;
    CCSafeObject<Sprite> m_heroShadow;
    CCSafeObject<CCLabelVQ> m_timeLabel, m_cryLabel, m_noRescueLabel, m_nobodyLabel;
};

bool RescuePopUpView::init() {
    if (!load("AirRescueView", {common(6), common(32), common(15)})) return false;
    refresh();
    auto* request = new RescueCommand(RescueCommand::kLook);
    request->withSpinner()->askAgain()->then(this, [this] { refresh(); });
    request->sendAndRelease();
    return true;
}

void RescuePopUpView::refresh() {
    const ExploreQuestController& quests = exploreQuests();
    const bool mayFly = checkRequire(), isSomebodyLeft = nextNeed(), isTold = quests.heroToSave;
    m_rescueNode->setVisible(mayFly);
    m_noRescueLabel->setVisible(isTold && !isSomebodyLeft);
    m_cryNode->setVisible(isSomebodyLeft && getRequireLevel() < 30);
    m_cryLabel->setString(mayFly ? lang("77004029") : lang("77004025", getRequireLevel()));
    m_heroShadow->setSpriteFrame(CCLoadSprite::loadResource(mayFly ? pictureOf(kBusts, quests.heroToSave, "image") : "guide_jiaoguan.png"));
    m_heroShadow->setColor(mayFly ? Color3B{255, 255, 255} : Color3B{0, 0, 0});
    m_timeLabel->setString(written::countdown(quests.rescueNeedTime));
    Rewards rewards;
    for (const HelicopterController::Item& item : helicopter().items) rewards.push_back(Reward::item(item.id, item.count));
    RewardGrid::in(m_rwdNode, rewards, {.size = 88, .centred = true});
    m_crewPicNode->removeAllChildren();
    m_nobodyLabel->setVisible(isTold && quests.savedHeroes.empty());
    for (size_t i = 0; i < quests.savedHeroes.size(); ++i) {
        Node* place = Node::create();
        place->setPosition(80.4f * float(i) + 40, 40);
        m_crewPicNode->addChild(place);
        icon(place, pictureOf(kFaces, quests.savedHeroes[i], "icon"), 72);
    }
}

void RescuePopUpView::onExploreBtnClick() {
    auto* request = new ExploreRescueCommand("getPanelInfo");
    request->withSpinner()->then(this, [this] {
        closeSelf();
        openMissions();
    });
    request->sendAndRelease();
}

void RescuePopUpView::onRescueBtnClick() {
    auto* request = new RescueCommand(RescueCommand::kFly);
    request->withSpinner()->then(this, [this] {
        closeSelf();
        if (DozizedoScene* city = DozizedoScene::shown()) city->helicopterCall();
    });
    request->sendAndRelease();
}

PopupBaseView* openHeroRescue() { return asPanel(RescuePopUpView::create()); }
