#include "FunBuildView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "MoveBuildView.h"
#include "buildingTexts.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "engine/scene/actions.h"
#include "records/data.h"
#include "records/queue/notices.h"
#include "view/upgrade/BuildMoreInfoView.h"

namespace {
class BuildResCell : public Node, public LayoutView {
public:
    static constexpr float kHeight = 52;
    static BuildResCell* create(const BuildingFact& fact) { return make<BuildResCell>(fact); }
    using Node::init;
    bool init(const BuildingFact& fact) {
        if (!load("ResCell02")) return false;
        m_help = fact.help;
        m_helpBtn->setVisible(fact.help);
        icon(m_picNode, fact.icon, 40);
        m_nameLabel->setString(fact.name);
        m_nameLabel->setMaxScaleXByWidth(fact.value.empty() ? 530 : 250);
        m_valueLabel->setString(fact.value);
        if (fact.tone != BuildingFact::plain) m_valueLabel->setColor(fact.tone == BuildingFact::good ? kGoodColor : kBadColor);
        m_addLabel->setString(fact.bonus);
        m_addLabel->setPositionX(m_valueLabel->boundingBox().getMaxX() + 6);
        return true;
    }

private:
    BIND_ALL(m_picNode, m_nameLabel, m_valueLabel, m_addLabel, m_helpBtn, onHelpBtnClick);
    void onHelpBtnClick() { openDialog(TipsView::create(lang(m_help))); }

    const char* m_help = nullptr;
    CCSafeObject<Node> m_picNode, m_helpBtn;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_valueLabel, m_addLabel;
};

struct CancelTexts {
    const char *button, *question, *tooLate;
};
CancelTexts cancelTexts(const QueueInfo& queue, const FunBuildInfo& building) {
    if (building.state == buildingState::demolishing) return {"cancel_demolition", "cancel_demolition_question", ""};
    if (queue.type == queueTypes::kBuilding)
        return building.level == 0 ? CancelTexts{"135002", "135007", "103679"} : CancelTexts{"135000", "135005", "103679"};
    if (queue.type == queueTypes::kResearch) return {"135003", "135008", "102289"};
    if (queue.type == queueTypes::kHealing) return {"135004", "135009", "103677"};
    if (queue.type == queueTypes::kTraps) return {"135002", "135007", "103675"};
    if (queue.type == queueTypes::kMissiles) return {"135002", "135007", ""};
    return {"135001", "135006", queueTypes::trains(queue.type) ? "103673" : ""};
}

// What the building makes. Of the institute's two studies it is the first queue's, however long it takes.
const QueueInfo* workOf(int buildingType) {
    const double now = data().getWorldTime();
    const int type = queueTypes::ofBuilding(buildingType);
    std::vector<int> working{queues().getMinTimeQidByType(type)};
    if (buildingType == buildingTypes::kInstitute) queues().getAllQidByType(type, working = {});
    for (int qid : working)
        if (const QueueInfo* queue = queues().getQueueInfoById(qid); queue && queue->isBusy(now)) return queue;
    return nullptr;
}

// The building's own job, else what it makes. At the institute research comes first.
const QueueInfo* jobOf(const FunBuildInfo& building) {
    constexpr int keepTheirJobs[] = {buildingTypes::kArmory, buildingTypes::kWorkshop, buildingTypes::kRescueStation};
    const QueueInfo* own = queues().getQueueInfoById(queues().getQueueQidByKey(std::to_string(building.buildKey)));
    if (std::ranges::count(keepTheirJobs, building.type)) return own;
    const QueueInfo* making = workOf(building.type);
    return making && (!own || building.type == buildingTypes::kInstitute) ? making : own;
}
}

void FunBuildView::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_mainNode, m_infoList, m_moreNode, m_destroyNode, m_instantBtn, m_btnMsgLabel, m_lvLabel, m_nameLabel, m_titleLabel,
                 m_nextMsgLabel, m_requestLabel, m_upBtnMsgLabel, onMoreClick, onDestroyClick);
}

const FunBuildInfo* FunBuildView::building() const { return buildings().getFunbuildById(m_buildingId); }

bool FunBuildView::init(int buildingId) {
    if (!ArcPopupBaseView::init(5, 1) || !load("ResBuildView02", {common(11)})) return false;
    m_buildingId = buildingId;
    m_upBtnMsgLabel->setString(lang("102105"));
    m_titleLabel->setString(lang("170636"));
    showAction();
    const FunBuildInfo* record = building();
    m_moreNode->setVisible(record);
    if (!record) return true;
    m_nameLabel->setString(lang(record->name));
    m_nextMsgLabel->setString(lang(record->description));
    if (record->type == buildingTypes::kDepot) m_requestLabel->setString(lang("102497"));
    showFacts();
    closeWithout([this] { return building(); });
    m_tick.every(1, [this] {
        if (isOutlived()) return closeSelf();  // torn down meanwhile
        showFacts();
        if (m_action == Action::cancel && !isRunning(m_job)) showAction();
    });
    m_observers.on(notice::queueRemoved, [this] { onNewLogin(); });
    m_mainNode->setCascadeOpacityEnabled(true);
    m_mainNode->setOpacity(0);
    m_mainNode->runAction(FadeIn::create(0.5f));
    return true;
}

void FunBuildView::onNewLogin() {
    showFacts();
    showAction();
}

// The list stays where it was scrolled to unless something in it is another.
void FunBuildView::showFacts() {
    const FunBuildInfo* record = building();
    if (!record) return;
    m_lvLabel->setString(levelText(*record));
    const std::vector<BuildingFact> before = std::exchange(m_facts, detailsOf(*record));
    if (m_infoList->getChildrenCount() > 0 && m_facts == before) return;
    const Size room = m_infoList->getContentSize();
    m_infoList->removeAllChildren();
    if (const std::string note = buildingNote(record->type); !note.empty()) {
        CCLabelVQ* label = CCLabelVQ::create(note, 24, {480, 0}, TextHAlignment::center);
        label->setAnchorPoint(kAnchorMiddle);
        label->setPosition(Vec2(room) / 2);
        return m_infoList->addChild(label);
    }
    const float height = m_facts.size() * BuildResCell::kHeight;
    ScrollView* list = ScrollView::create(room);
    list->setDirection(ScrollView::vertical);
    list->setContentSize({room.width, height});
    for (size_t i = 0; i < m_facts.size(); ++i) {
        BuildResCell* cell = BuildResCell::create(m_facts[i]);
        cell->setPositionY(height - (i + 0.5f) * BuildResCell::kHeight);
        list->addChild(cell);
    }
    list->setContentOffset({0, room.height - height});
    list->setTouchEnabled(height > room.height);
    m_infoList->addChild(list);
}

void FunBuildView::showAction() {
    const FunBuildInfo* record = building();
    const QueueInfo* job = record ? jobOf(*record) : nullptr;
    const bool isIdle = record && record->state == buildingState::idle;
    if (!record || record->type == buildingTypes::kHireCamp) m_action = Action::none;
    else if (job && job->isBusy(data().getWorldTime())) m_action = Action::cancel;
    else if (record->num > 1 && record->type != buildingTypes::kChipWorks) m_action = Action::demolish;
    else if (record->type == buildingTypes::kHeadquarters && isIdle && tools().getToolInfoById(itemIds::kMovingPermit).price > 0)
        m_action = Action::move;
    else m_action = Action::none;

    m_job = job ? Job{job->qid, job->key} : Job{QUEUE_NONE};
    m_destroyNode->setVisible(m_action != Action::none);
    m_moreNode->setPositionX(m_action == Action::none ? 0 : 150);
    m_instantBtn->setEnabled(m_action != Action::demolish || isIdle);
    if (m_action == Action::move) CCCommonUtils::setButtonSprite(m_instantBtn, "btn_blue.png");
    m_btnMsgLabel->setString(lang(m_action == Action::cancel ? cancelTexts(*job, *record).button
                                  : m_action == Action::move ? "104082"
                                                             : "102121"));
}

bool FunBuildView::isRunning(const Job& job) {
    const QueueInfo* queue = queues().getQueueInfoById(job.qid);
    return queue && queue->key == job.key && queue->isBusy(data().getWorldTime());
}

// The job may end between two taps; then the player is told, and the button becomes what fits now.
bool FunBuildView::isStillWorking(const Job& job) {
    if (isRunning(job)) return true;
    const QueueInfo* queue = queues().getQueueInfoById(job.qid);
    if (const char* hint = queue && building() ? cancelTexts(*queue, *building()).tooLate : ""; *hint)
        CCCommonUtils::flyHint("", "", lang(hint), 1);
    showAction();
    return false;
}

void FunBuildView::askToCancel() {
    const Job job = m_job;  // the button may stop another one by the time that he answers
    if (!isStillWorking(job)) return;
    const QueueInfo& queue = *queues().getQueueInfoById(job.qid);
    askText(lang(cancelTexts(queue, *building()).question, QueueController::getJobName(queue)), [this, job] {
        if (isStillWorking(job))
            ask("102195", [this, job] {
                if (!isStillWorking(job)) return;
                queues().startCancelQueue(job.qid);
                closeSelf();
            });
    });
}

void FunBuildView::onDestroyClick() {
    if (!building()) return;
    if (m_action == Action::cancel) askToCancel();
    else if (m_action == Action::move) {
        closeAllWindows();
        buildings().OpenMoveBuild();
    } else
        ask("102182", [this] {
            if (buildings().startDestroyBuild(m_buildingId)) closeAllWindows();
        });
}

void FunBuildView::onMoreClick() { openDialog(BuildMoreInfoView::create(m_buildingId)); }
