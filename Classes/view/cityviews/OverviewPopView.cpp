// What the city is doing, in one list that slides in from the left. Each row says how far it is, or has a button that leads to its place.
#include "Ext/GUI/screenOwner.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "cityviews.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/exploration/ExploreQuestController.h"
#include "controller/exploration/HelicopterController.h"
#include "controller/queue/QueueController.h"
#include "controller/research/ScienceController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/base/weak.h"
#include "engine/scene/actions.h"
#include "records/alliance/AllianceInfo.h"
#include "records/data.h"
#include "records/items/SacrificeInfo.h"
#include "records/queue/QueueState.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/cropscene/DozizedoScene.h"
#include "view/allianceservices/allianceservices.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/kit/kit.h"
#include "view/marches/marches.h"
#include "view/quests/quests.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/queue/HireWorkerView.h"

namespace {
struct Row {  // as it is now
    std::string time = {}, note = {};
    float done = -1;  // below 0: no bar
    enum Button { none, go, speedUp, open } button = none;
    const char* caption = nullptr;  // in place of the button's usual one
    bool isWarning = false;
    std::function<void()> act = {};
};
struct Entry {
    int value;
    const char *icon, *name;
};
struct Group {
    const char *icon, *name;
    std::vector<Entry> entries;
    Row (*rowOf)(int value);
};

void visit(int type) {
    if (DozizedoBaseScene* city = DozizedoBaseScene::shown()) city->onMoveToBuildAndPlay(buildings().getMaxLvBuildByType(type), false);
}

// Of the headquarters, for a building: its first condition is theirs.
int openingLevel(int type) {
    for (auto& need : CCCommonUtils::splitString(CCCommonUtils::getPropById(std::to_string(type), "building"), "|"))
        if (const auto parts = CCCommonUtils::splitString(need, ";"); parts.size() == 2 && toInt(parts[0]) == buildingTypes::kHeadquarters)
            return toInt(parts[1]);
    return 0;
}

// Of a building that doesn't stand: the level that it waits for, or the way to build it.
Row missing(int type) {
    const int opensAt = openingLevel(type);
    if (buildings().getMainCityLv() < opensAt) return {.note = lang("102299", opensAt), .isWarning = true};
    return {.button = Row::open, .caption = "102277", .act = [type] { goToFreeSite(type); }};
}

Row running(const QueueInfo& queue, Row row = {}) {
    const double now = data().getWorldTime(), whole = std::max(1., queue.finishTime - queue.startTime);
    row.time = written::countdown(int(std::max(0., queue.finishTime - now)));
    row.done = float(std::clamp(1 - (queue.finishTime - now) / whole, 0., 1.));
    return row;
}

Row builderRow(int qid) {
    const QueueInfo* queue = queues().getQueueInfoById(qid);
    if (!queue) return {};
    const double now = data().getWorldTime();
    if (queue->isBusy(now))
        return running(*queue, {.button = Row::speedUp, .act = [key = toInt(queue->key), qid] {
                                    openPanel(AcceleratePropsView::create(AcceleratePropsView::kBuilding, key, qid));
                                }});
    if (queue->endTime > 0 && queue->endTime <= now) return {.button = Row::open, .caption = "115052", .act = [qid] { offerHire(qid); }};
    return {.button = Row::go, .act = [] {
                if (!goToNextBuilding()) toast("102295");
            }};
}

Row troopRow(int type) {
    const int id = buildings().getMaxLvBuildByType(type);
    const FunBuildInfo* record = buildings().getFunbuildById(id);
    if (!record) return missing(type);
    const auto busy = [](int qid) -> const QueueInfo* {
        const QueueInfo* queue = queues().getQueueInfoById(qid);
        return queue && queue->isBusy(data().getWorldTime()) ? queue : nullptr;
    };
    if (record->state != buildingState::idle) {
        const QueueInfo* builder = busy(queues().getQueueQidByKey(std::to_string(id)));
        return builder ? running(*builder, {.note = lang("115431")}) : Row{.note = lang("115431")};
    }
    if (const QueueInfo* queue = busy(queues().getMinTimeQidByType(queueTypes::ofBuilding(type))))
        return running(*queue, {.note = lang("83000239")});
    return {.button = Row::go, .act = [type] { visit(type); }};
}

Row researchRow(int qid) {
    constexpr int kSecond = 3702, kResearchItems = 6;
    const int institute = buildings().getMaxLvBuildByType(buildingTypes::kInstitute);
    if (institute <= 0) return missing(buildingTypes::kInstitute);
    if (qid == kSecond && !queues().get2ScienceIsEnable())
        return {.button = Row::open, .caption = "115052", .act = [] { CCCommonUtils::checkMonthCardStates(2, true); }};
    const QueueInfo* queue = queues().getQueueInfoById(qid);
    if (!queue || !queue->isBusy(data().getWorldTime()))
        return {.button = Row::go, .act = [institute] {
                    DozizedoBaseScene* city = DozizedoBaseScene::shown();
                    if (city) city->onMoveToBuildAndOpen(institute, kMoveAndOpen, 0.25f, true);
                }};
    return running(*queue, {.button = Row::speedUp, .act = [institute, qid] {
                                openPanel(AcceleratePropsView::create(kResearchItems, institute, qid));
                            }});
}

// A rally that gathers first and then has its own time to march: each stage counts down to its end.
MarchProgress progressOfStage(const QueueInfo& rally) {
    const double march = std::max(0, data().teamMarchStartTime) * 1000.;
    double whole = rally.finishTime - rally.startTime, left = rally.finishTime - worldNow();
    if (QJCommonUtils::checkAdvancedMassInUnionStage(left)) {
        left -= march;
        whole -= march;
    } else whole = march;
    whole = std::max(1., whole);
    left = std::clamp(left, 0., whole);
    return {int(left / 1000), float(1 - left / whole)};
}

Row marchRow(int slot) {
    int number = 0;
    for (auto& [qid, queue] : queueState().queueMap) {
        if (!queue.isShowProgress() || queue.finishTime < queue.getTime() || ++number != slot) continue;
        const MarchInfo* march = world().getMarchInfo(queue.uuid);
        const bool hasStages = queue.type == queueTypes::kRallying && march && march->teamMarchType == 1;
        const MarchProgress progress = hasStages ? progressOfStage(queue) : progressOfMarch(qid);
        return {.time = progress.place.empty() ? written::countdown(progress.secondsLeft) : progress.place,
                .note = queue.key,
                .done = progress.done};
    }
    return {.button = Row::go, .act = [] { goToWorld(); }};
}

Row allianceRow(int duty) {
    enum { kDonate = 1, kRewards = 2 };
    if (!player().isInAlliance()) return {.time = lang("108105")};
    const AllianceInfo& alliance = *player().allianceInfo;
    if (duty == kRewards) {
        if (alliance.allianceActiveRewardNum <= 0 && alliance.allianceWageNum <= 0 && alliance.allianceContributionRewardNum <= 0)
            return {.time = lang("170057")};
        return {.button = Row::go, .act = [] { openAllianceSign(0); }};
    }
    const int left = int(alliance.donateCDTime - data().getWorldTime());
    return {.time = left > 0 ? written::countdown(left) : "", .button = Row::go, .act = [] { openAllianceScience(); }};
}

Row rescueRow(int) {
    constexpr int kOpensAt = 4;
    if (buildings().getMainCityLv() < kOpensAt) return {.note = lang("102299", kOpensAt), .isWarning = true};
    if (data().receiveStat <= 1) return {.time = lang("200536"), .button = Row::go, .act = [] { openSecondDay(); }};
    if (const int left = helicopter().secondsLeft(); left > 0)
        return {.time = written::countdown(left),
                .note = lang("77775034"),
                .done = std::min(1.f, float(left / std::max(1., helicopter().getCDTime())))};  // it empties, unlike the others
    return {.time = lang("77004103", exploreQuests().taskLimit - exploreQuests().taskCount), .button = Row::go, .act = [] {
                if (DozizedoScene* city = DozizedoScene::shown()) city->onMoveToSpeBuildAndPlay(specialIds::kHelicopter, true);
            }};
}

Row rewardRow(int which) {
    enum { kSignIn = 1, kSupplies = 2 };
    constexpr int kLeast = 4;
    if (which == kSignIn)
        return portActs().hasSignedToday() ? Row{.note = lang("170057")} : Row{.button = Row::go, .act = [] { openSignIn(); }};
    if (buildings().getMainCityLv() < kLeast) return {.note = lang("102299", kLeast), .isWarning = true};
    if (portActs().isCanRwd()) return {.button = Row::go, .act = [] { openSupplies(); }};
    return {.time = written::countdown(portActs().cargoRewardTime - data().getTimeStamp())};
}

Row wellRow(int type) {
    if (buildings().getMaxLvBuildByType(type) <= 0) return missing(type);
    const SacrificeInfo& well = sacrificeInfo();
    const int free = std::max(0, well.getLeftFreeCount()), most = well.getPrayCountMax();
    return {.time = free > 0 ? written::titled(lang("102324"), std::to_string(free)) : lang("77770040", most - well.getPrayCount(), most),
            .button = Row::go,
            .act = [type] { visit(type); }};
}

std::vector<Group> groupsNow() {
    std::vector<Entry> marches;
    for (int slot = 1; slot <= shownCount(world().getMaxMarchCount()); ++slot) marches.push_back({slot, "over_3_1", nullptr});
    const std::vector<Entry> works = {
        {buildingTypes::kInfantryBarracks, "over_1_1", "102020"},
        {buildingTypes::kGunneryRange, "over_1_3", "102022"},
        {buildingTypes::kVehicleFactory, "over_1_2", "102021"},
        {buildingTypes::kZombiePens, "over_1_4", "102600"},
        {buildingTypes::kTrapWorks, "over_1_5", "102014"},
    };
    return {
        {"_over_0", "133124", {{1101, "over_0_1", "83000226"}, {1102, "over_0_2", "83000227"}}, builderRow},
        {"_over_1", "83000209", works, troopRow},
        {"_over_2", "656007", {{3701, "over_2_1", "83000226"}, {3702, "over_2_2", "83000227"}}, researchRow},
        {"_over_3", "77770061", marches, marchRow},
        {"_over_4", "80000763", {{1, "over_8_1", "170682"}, {2, "over_4_1", "134002"}}, rewardRow},
        {"_over_5", "101010", {{1, "over_5_1", "133130"}, {2, "over_5_1", "5000105"}}, allianceRow},
        {"_over_6", "77004098", {{-1, "over_6_1", "108731"}}, rescueRow},
        {"_over_7", "87002003", {{buildingTypes::kAssistanceCentre, "over_7_1", "102319"}}, wellRow},
    };
}
}

class OverviewPopCell : public LayoutCell<OverviewPopCell> {
public:
    bool init() override { return load("OverviewCell2"); }
    void setData(const Entry& entry, Row (*rowOf)(int)) {
        m_entry = entry;
        m_rowOf = rowOf;
        m_trainIcon->setSpriteFrame(CCLoadSprite::loadResource(std::string(entry.icon) + ".png"));
        m_name->setString(entry.name ? lang(entry.name) : lang(entry.value <= 10 ? std::to_string(83000225 + entry.value) : "105600"));
        tick();
        m_timer.every(1, [this] { tick(); });
    }

private:
    BIND_ALL(m_trainIcon, m_name, m_barNode, m_bar, m_tipsLabel, m_timeLabel, m_moreBtn, m_openBtn, onBtnGoto, onBtnOpen);
    void tick();
    void onBtnGoto() { act(); }
    void onBtnOpen() { act(); }
    void act() {
        const auto action = m_rowOf(m_entry.value).act;
        postNotification("close.over.pop.view");
        if (action) action();
    }
    Entry m_entry{};
    Row (*m_rowOf)(int) = nullptr;
    CCSafeObject<Sprite> m_trainIcon;
    CCSafeObject<Node> m_barNode, m_bar;
    CCSafeObject<CCLabelVQ> m_name, m_tipsLabel, m_timeLabel;
    CCSafeObject<ControlButton> m_moreBtn, m_openBtn;
    Timer m_timer{this};
};

void OverviewPopCell::tick() {
    const Row row = m_rowOf(m_entry.value);
    m_timeLabel->setString(row.time);
    m_tipsLabel->setDimensions(row.done < 0 && row.time.empty() ? 370 : 144, 46);
    m_tipsLabel->setString(row.note);
    m_tipsLabel->setColor(row.isWarning ? palette::red : palette::bone);
    m_barNode->setVisible(row.done >= 0);
    m_bar->setScaleX(std::max(0.f, row.done));
    m_moreBtn->setVisible(row.button == Row::go || row.button == Row::speedUp);
    m_openBtn->setVisible(row.button == Row::open);
    CCCommonUtils::setButtonTitle(m_moreBtn, lang(row.button == Row::speedUp ? "171002" : "101270"));
    if (row.caption) CCCommonUtils::setButtonTitle(m_openBtn, lang(row.caption));
}

class OverviewHeading : public LayoutCell<OverviewHeading> {
public:
    bool init() override { return load("OverviewCell1"); }
    void setData(const char* picture, const char* name) {
        m_buildingIcon->setSpriteFrame(CCLoadSprite::loadResource(std::string(picture) + ".png"));
        m_buildingName->setString(lang(name));
    }

private:
    BIND_ALL(m_buildingIcon, m_buildingName);
    CCSafeObject<Sprite> m_buildingIcon;
    CCSafeObject<CCLabelVQ> m_buildingName;
};

class OverviewPopView : public PopupBaseView {
public:
    static OverviewPopView* create() { return make<OverviewPopView>(); }
    bool init() override {
        if (!load("OverviewPopUp")) return false;
        removeModelLayer();
        m_overviewTitle->setString(lang("199007"));
        m_list.make(m_viewList, {610, 52});
        m_observers.on("close.over.pop.view", [this] { onOpenClick(); });
        m_touchNode->setVisible(false);
        setTouchEnabled(true);
        return true;
    }
    bool onTouchBegan(Touch*, Event*) override { return m_isOpen; }
    void onTouchEnded(Touch* touch, Event*) override {
        const bool isOnPanel = isPointInsideNode(m_touchNode, touch->getStartLocation()) || isTouchInside(m_touchNode, touch);
        if (m_isOpen && !isOnPanel) onOpenClick();
    }
    bool isOpen() const { return m_isOpen; }
    bool onBackKey() override {
        const bool wasOpen = m_isOpen;
        if (wasOpen) onOpenClick();
        return wasOpen;
    }

private:
    BIND_ALL(m_overviewTitle, m_openBtn, m_touchNode, m_viewList, onOpenClick);
    void onOpenClick();
    bool m_isOpen = false, m_isMoving = false;
    float m_scrolled = 0;  // from the list's top, when it closed
    CCSafeObject<CCLabelVQ> m_overviewTitle;
    CCSafeObject<ControlButton> m_openBtn;
    CCSafeObject<Node> m_touchNode, m_viewList;
    MixedList m_list;  // empty while the panel is closed: nothing ticks
    Observers m_observers{this};
};

void OverviewPopView::onOpenClick() {
    if (!m_isOpen && isInTutorial()) return;  // it would slide over what a lesson points at
    if (std::exchange(m_isMoving, true)) return;
    if (DozizedoScene* city = DozizedoScene::shown()) city->part<CityGuide>().hideArrowOnQuest();
    m_isOpen = !m_isOpen;
    if (m_isOpen)
        for (const Group& group : groupsNow()) {
            m_list.add<OverviewHeading>(52, group.icon, group.name);
            for (const Entry& entry : group.entries) m_list.add<OverviewPopCell>(52, entry, group.rowOf);
        }
    TableView& table = *m_list.table();
    if (m_isOpen) {
        m_list.show();
        table.setContentOffset({0, std::min(0.f, table.minContainerOffset().y + m_scrolled)});
        m_touchNode->setVisible(true);
    } else m_scrolled = table.getContentOffset().y - table.minContainerOffset().y;
    runAction(Sequence::create(MoveTo::create(0.5f, {m_isOpen ? 0 : -getContentSize().width, 0}), CallAction::create([this] {
                                   m_openBtn->setRotation(m_isOpen ? 90 : -90);
                                   m_isMoving = false;
                                   if (m_isOpen) return;
                                   m_list.show();
                                   m_touchNode->setVisible(false);
                               })));
}

static WeakObject<OverviewPopView> shownOverview;
Node* makeOverview() { return (shownOverview = OverviewPopView::create()).get(); }
bool isOverviewOpen() { return shownOverview && shownOverview->isOpen(); }
bool closeOverview() { return shownOverview && shownOverview->onBackKey(); }
