// The helicopter's missions, and above them the survivors in the camp.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/askToPay.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/exploration/ExploreQuestController.h"
#include "controller/exploration/HelicopterController.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "exploration.h"
#include "records/data.h"
#include "records/exploration/notices.h"
#include "scene/cropscene/DozizedoScene.h"
#include "survivorStrip.h"
#include "view/hud/UIComponent.h"
#include "view/kit/kit.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/tutorial/tutorial.h"

class ExploreQuestNewView;

struct MissionRow {
    ExploreQuestNewView* window;
    int mission, index;
};

class ExploreNewCell : public LayoutCell<ExploreNewCell> {
public:
    bool init() override { return load("ExploreCell"); }
    void setData(const MissionRow& row);
    void flip(float step);
    Node* button() const { return m_rwdBtn->isVisible() ? m_rwdBtn : m_questBtn; }

private:
    BIND_ALL(m_cellNode, m_bg, m_arrow, m_rewardListNode, m_colorLine, m_colorDot, m_nameLabel, m_questBtn, m_timeLabel, m_rwdBtn,
             m_costNode, m_costPrice, m_rewardNode, m_personNode, m_personPic, m_desc, m_cellRotae, onQuestBtnClick, onRewardBtnClick,
             onCostBtnClick);
    void onQuestBtnClick();
    void onRewardBtnClick();
    void onCostBtnClick();
    void expand(bool isOpen);
    void initRewards(const RescueMission& mission);
    void showTime(int seconds);
    MissionRow m_row{};
    Timer m_tick{this};
    CCSafeObject<Node> m_cellNode, m_arrow, m_rewardListNode, m_costNode, m_rewardNode, m_personNode, m_personPic, m_cellRotae;
    CCSafeObject<Scale9Sprite> m_bg, m_colorLine;
    CCSafeObject<Sprite> m_colorDot;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_timeLabel, m_costPrice, m_desc;
    CCSafeObject<ControlButton> m_questBtn, m_rwdBtn;
};

class ExploreQuestNewView : public PopupBaseView {
public:
    static ExploreQuestNewView* create() { return make<ExploreQuestNewView>(); }
    bool init() override;
    void onShown() override;
    Node* getGuideNode(const std::string& name) const;
    bool isLocked() const { return m_flip.isRunning() || m_flight.isRunning(); }
    void start(int mission);
    void collect(int mission, Node* source);
    static float heightOf(int row) { return row == openRow() ? kOpenHeight : kHeight; }
    static int& openRow() { return exploreQuests().openRow; }

private:
    static constexpr float kHeight = 195, kOpenHeight = 375;
    BIND_ALL(m_guide, m_listNode, m_refreshBtn, m_countDownLabel, m_crewPicNode, m_currTaskCount, onRefreshBtnClick);
    void onRefreshBtnClick();
    void requestRefresh();
    void refresh();
    void showRows();
    void toggle(int row);
    void flipRows();
    void flySurvivor();
    CCSafeObject<Node> m_guide, m_listNode, m_crewPicNode;
    CCSafeObject<ControlButton> m_refreshBtn;
    CCSafeObject<CCLabelVQ> m_countDownLabel, m_currTaskCount;
    ListOf<ExploreNewCell> m_list;
    ExploreSOSPersonView* m_strip = nullptr;
    Vec2 m_flightFrom;
    Observers m_observers{this};
    Timer m_flip{this}, m_flight{this};
};

// --- a mission

void ExploreNewCell::setData(const MissionRow& row) {
    m_tick.stop();
    m_row = row;
    expand(row.index == ExploreQuestNewView::openRow());
    const RescueMission* mission = exploreQuests().mission(row.mission);
    if (!mission) return;
    constexpr const char* colors[] = {"gray", "white", "green", "blue", "purple", "orange"};
    const char* color = colors[std::clamp(mission->color, 1, 6) - 1];
    m_colorDot->setSpriteFrame(CCLoadSprite::loadResource(fmt::format("{}_dot.png", color)));
    m_colorLine->setSpriteFrame(CCLoadSprite::loadResource(fmt::format("{}dot_line.png", color)));
    m_nameLabel->setString(lang(mission->name));
    m_desc->setString(lang(mission->description));
    initRewards(*mission);

    const bool isFlying = mission->state == RescueMission::kUnderWay, isDone = mission->state == RescueMission::kDone;
    m_questBtn->setVisible(mission->state == RescueMission::kReady);
    m_questBtn->setEnabled(!exploreQuests().isUnderWay());
    m_rwdBtn->setVisible(isDone);
    m_questBtn->setName(fmt::format("start{}", mission->id));
    m_rwdBtn->setName(fmt::format("claim{}", mission->id));
    m_costNode->setVisible(isFlying);
    m_timeLabel->setVisible(!isDone);
    showTime(isFlying ? helicopter().secondsLeft() : missionRules::flightSeconds(mission->duration, exploreQuests().effects()));
    if (!isFlying) return;
    m_tick.every(1, [this] {
        const int left = helicopter().secondsLeft();
        showTime(left);
        if (left > 0) return;
        m_tick.stop();
        ExploreQuestController::requestInitRescueInfor();
    });
}

void ExploreNewCell::showTime(int seconds) {
    m_timeLabel->setString(written::countdown(seconds));
    m_costPrice->setString(written::count(helicopter().priceToReturn()));
}

void ExploreNewCell::expand(bool isOpen) {
    constexpr float kMore = 180;
    m_cellNode->setPositionY(isOpen ? kMore : 0);
    m_bg->setPreferredSize({m_bg->getPreferredSize().width, isOpen ? 187 + kMore : 187});
    m_arrow->setRotation(isOpen ? 180 : 0);
    m_rewardListNode->setVisible(isOpen);
}

void ExploreNewCell::initRewards(const RescueMission& mission) {
    const ExploreQuestController& quests = exploreQuests();
    Rewards shown = mission.rewards;
    for (Reward& reward : shown) reward.count = missionRules::amountOf(reward, quests.effects(), quests.getLvlEffect());
    const bool hasPerson = mission.refugeeId > 0;
    m_personNode->setVisible(hasPerson);
    if (hasPerson) icon(m_personPic, mission.state == RescueMission::kDone ? mission.refugeePic + ".png" : "sos_unPerson.png", 76);
    constexpr float kPerson = 100;
    m_rewardNode->setPositionX(hasPerson ? 24 + kPerson : 24);
    RewardGrid::in(m_rewardNode, shown, {.size = 88, .item = {.brief = true}});
}

void ExploreNewCell::flip(float step) {
    const auto turn = [step](float scale) { return EaseSineIn::create(ScaleTo::create(step, 1, scale)); };
    m_cellRotae->stopAllActions();
    m_cellRotae->runAction(Sequence::create(DelayTime::create(step), turn(0.6f), turn(-0.6f), turn(1)));
}

void ExploreNewCell::onQuestBtnClick() {
    if (!m_row.window->isLocked()) m_row.window->start(m_row.mission);
}
void ExploreNewCell::onRewardBtnClick() {
    if (!m_row.window->isLocked()) m_row.window->collect(m_row.mission, m_personNode);
}
void ExploreNewCell::onCostBtnClick() {
    if (!m_row.window->isLocked()) askToBringBack();
}

// --- the window

bool ExploreQuestNewView::init() {
    if (!load("HelicopterQuestView", {common(32), equipIcons()})) return false;
    m_strip = ExploreSOSPersonView::create();
    m_crewPicNode->addChild(m_strip);
    m_list.make(m_listNode, {620, kHeight}, [this](int row) { toggle(row); }, {.lengthOf = heightOf, .empty = "77004105"});
    m_observers.on(notice::missionsChanged, [this] {
        refresh();
        flySurvivor();
    });
    ExploreQuestController::requestInitRescueInfor();
    return true;
}

void ExploreQuestNewView::onShown() {
    setTitleName(lang("77004020"));
    refresh();
}

Node* ExploreQuestNewView::getGuideNode(const std::string& name) const {
    if (name == "survivor") return m_guide;
    const ExploreNewCell* first = name == "helicoptertask" ? m_list.cellAt(0) : nullptr;
    return first ? first->button() : nullptr;
}

void ExploreQuestNewView::refresh() {
    const ExploreQuestController& quests = exploreQuests();
    m_countDownLabel->setString(lang(quests.refreshCount > 0 ? "104932" : "77330062"));
    m_currTaskCount->setString(lang("77004103", std::max(0, quests.taskLimit - quests.taskCount)));
    m_strip->reflushData();
    showRows();
}

void ExploreQuestNewView::showRows() {
    std::vector<MissionRow> rows;
    for (int mission : exploreQuests().missionOrder) rows.push_back({this, mission, int(rows.size())});
    m_list.show(rows);
}

// An open row is closed first; only the next tap opens another.
void ExploreQuestNewView::toggle(int row) {
    if (isLocked()) return;
    const bool isAnyOpen = openRow() >= 0 && openRow() < m_list.count();
    openRow() = isAnyOpen ? -1 : row;
    showRows();
    if (openRow() < 0 || m_list.isInSight(row)) return;
    m_list.scrollTo(row, false);
    popups().restUnderFinger();  // another mission comes up there
}

void ExploreQuestNewView::start(int mission) {
    const ExploreQuestController& quests = exploreQuests();
    if (quests.isUnderWay()) return toast("77004102");
    if (quests.taskCount >= quests.taskLimit) return toast("77004101");
    auto* request = new ExploreRescueCommand("startTask", mission);
    request->withSpinner()->then(this, [] {
        closeAllWindows();
        if (DozizedoScene* city = DozizedoScene::shown()) city->helicopterCall();
    });
    request->sendAndRelease();
}

void ExploreQuestNewView::collect(int id, Node* source) {
    const RescueMission* mission = exploreQuests().mission(id);
    if (!mission) return;
    if (!exploreQuests().hasRoomFor(mission->refugeeId)) return tell("77330066");
    m_flightFrom = middleOf(source);
    const bool isOfTutorial = mission->name == "77004021";
    auto* request = new ExploreRescueCommand("giveBonus", id);
    request->withSpinner()->then([isOfTutorial](const Dictionary&) {
        popups().waitForPause();  // the next mission's "Start" comes up there
        if (UIComponent* hud = UIComponent::getInstance()) hud->flyHelicopterReward();
        if (!isOfTutorial) return;
        UserDefault& settings = UserDefault::getInstance();
        const int seen = settings.getIntegerForKey("survivor_flag");
        if (seen == 0) setGuideStep("16010900");
        settings.setIntegerForKey("survivor_flag", seen + 1);
    });
    request->sendAndRelease();
}

// --- another list

void ExploreQuestNewView::onRefreshBtnClick() {
    if (isLocked()) return;
    const auto price = [] { return exploreQuests().refreshCount > 0 ? exploreQuests().refreshPrice : 0; };
    if (player().gold < price()) return void(YesNoDialog::gotoPayTips());
    // With a survivor a free list may go.
    const auto question = [this](int gold, const std::function<void()>& yes) {
        if (gold < 1) ask("77330061", yes);
        else YesNoDialog::showButtonAndGold(lang("77004027"), CallFunc::create(yes), lang("77004028").c_str(), gold);
    };
    askToPay(this, {price, question, [this] { requestRefresh(); }});
}

void ExploreQuestNewView::requestRefresh() {
    auto* request = new ExploreRescueCommand("refresh");
    request->withSpinner()->then(this, [this] {
        const Array* brought = exploreQuests().getRewardList();
        if (UIComponent* hud = UIComponent::getInstance(); hud && brought && brought->count()) hud->flyHelicopterReward();
        openRow() = -1;
        refresh();
        flipRows();
    });
    request->sendAndRelease();
}

void ExploreQuestNewView::flipRows() {
    int shown = 0;
    for (int row = 0; row < m_list.count(); ++row)
        if (ExploreNewCell* cell = m_list.cellAt(row)) cell->flip(0.2f + 0.1f * float(shown++));
    m_list.table()->setTouchEnabled(false);
    m_flip.once((0.2f + 0.1f * float(shown)) * 4 / 2 + 0.5f, [this] { m_list.table()->setTouchEnabled(true); });
}

// --- somebody new flies into the camp

void ExploreQuestNewView::flySurvivor() {
    const int person = std::exchange(exploreQuests().newSurvivor, 0);
    Node* target = person ? m_strip->placeOf(person) : nullptr;
    if (!target) return;
    target->setVisible(false);
    const Vec2 from = convertToNodeSpace(m_flightFrom), to = convertToNodeSpace(target->convertToWorldSpace({}));
    SelfParticle* spark = ParticleController::createParticle("xingcunzhe_2", from);
    if (!spark) return target->setVisible(true);
    addChild(spark, 100);
    spark->runAction(MoveTo::create(1, to));
    m_flight.once(1.5f, [this, to, spark = CCSafeObject<Node>(spark), shown = CCSafeObject<Node>(target)] {
        spark->removeFromParent();
        shown->setVisible(true);
        ParticleController::burst(this, "Collection_exp_", 2, to, 100);
    });
}

// --- for others

void askToBringBack() {
    if (helicopter().priceToReturn() < 1) return helicopter().bringBack();
    YesNoDialog::showTime(lang("102283"),
                          CallFunc::create([] { helicopter().bringBack(); }),
                          helicopter().secondsLeft(),
                          lang("104903").c_str(),
                          false,
                          0,
                          0,
                          AcceleratePropsView::kSpecial);
}

PopupBaseView* openMissions() { return asPanel(ExploreQuestNewView::create()); }

Node* missionGuideNode(PopupBaseView* window, const std::string& name) {
    const auto* missions = dynamic_cast<ExploreQuestNewView*>(window);
    return missions ? missions->getGuideNode(name) : nullptr;
}
