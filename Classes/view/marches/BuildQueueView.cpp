// A march in the HUD's strip: what it does, how far it is, and one thing to do about it.
#include "Ext/utils/written.h"
#include "controller/marches/marchActions.h"
#include "controller/queue/QueueController.h"
#include "marches.h"
#include "records/queue/queueTypes.h"
#include "scene/world/MapMarches.h"
#include "scene/world/mapKit.h"
#include "view/alliancewar/alliancewar.h"
#include "view/store/store.h"

namespace {
bool rowGathers(int type) { return isOneOf(type, {queueTypes::kGathering, queueTypes::kTerritoryGathering}); }
bool rowStands(int type) { return isOneOf(type, {queueTypes::kCamping, queueTypes::kReinforcing, queueTypes::kTerritoryGuard}); }
bool rowBuilds(int type) {
    return isOneOf(type, {queueTypes::kTerritoryBuilding, queueTypes::kTerritoryRepair, queueTypes::kTerritoryDemolition});
}
std::string endOf(const MarchInfo& march) { return written::place(int(march.getEndPoint().x), int(march.getEndPoint().y)); }

// Start and end of what the row counts, in milliseconds. Gathering, exploring and building take
// their times from the march; other types use the queue's own, so a new kind of work timed by the
// march needs a line here.
MarchInfo::Window workOf(const QueueInfo& queue, const MarchInfo& march) {
    if (rowGathers(queue.type)) return {march.gatherStart, march.getDigEndTime()};
    if (queue.type == queueTypes::kExploring) return {march.exploreStart, march.exploreEnd};
    if (rowBuilds(queue.type)) return {march.territoryStartTime, march.territoryUpdateTime};
    return {queue.startTime, queue.finishTime};
}

// The row keeps the queue's id, type and uuid and looks the queue and the march up again when it
// needs them, since either may disappear while the row is shown.
class BuildQueueView : public Node, public LayoutView {
public:
    static BuildQueueView* create(int qid) { return make<BuildQueueView>(qid); }
    using Node::init;
    bool init(int qid) {
        const QueueInfo* queue = queues().getQueueInfoById(qid);
        if (!queue || !load("BuildQueueView")) return false;
        m_qid = qid;
        m_type = queue->type;
        m_uuid = queue->uuid;
        m_nameLabel->setString(queue->key);
        const bool flies = march() && march()->method == kMissileMarch;
        icon(m_icon, flies ? march()->missileId + ".png" : CCCommonUtils::getQueueIconByType(m_type), 24);
        if (m_type != queueTypes::kMarch) {
            // Swapping the frame may change the bar's size, so the layout's size is read before
            // and set again after.
            const Size size = m_bar->getContentSize();
            m_bar->setSpriteFrame(CCLoadSprite::loadResource("exp_progress.png"));
            m_bar->setContentSize(size);
        }
        const char* title = m_type == queueTypes::kMarch ? "104903" : m_type == queueTypes::kRallying ? "115137" : "108725";
        CCCommonUtils::setButtonTitle(m_cdBtn, lang(title));
        // The comparison leans on the numeric order of queueTypes: a type numbered above
        // kTerritoryGathering gets no button, nor does a missile or an event march.
        m_cdBtn->setVisible(m_type <= queueTypes::kTerritoryGathering &&
                            !(march() && isOneOf(march()->method, {kMissileMarch, kAllianceEventMarch, kAllianceEventReply})));
        if (!m_cdBtn->isVisible()) m_bg->setContentSize({176, m_bg->getContentSize().height});  // it takes the button's room
        TapArea::over(m_bg, [this] { showOnMap(); })->setSwallowsTouches(true);
        m_tick.every(0.5f, [this] { onEnterFrame(); });
        // Without this call the row would show the layout's own text until the first tick, half a
        // second later.
        onEnterFrame();
        return true;
    }

private:
    BIND_ALL(m_bg, m_icon, m_nameLabel, m_timeLabel, m_bar, m_cdBtn, onCDClick);
    const MarchInfo* march() const { return world().getMarchInfo(m_uuid); }

    void onEnterFrame() {
        if (!queues().getQueueInfoById(m_qid)) return;
        const MarchProgress progress = progressOfMarch(m_qid);
        // An event march at zero seconds hides its row; nothing here shows it again.
        if (march() && progress.secondsLeft == 0 && isOneOf(march()->method, {kAllianceEventMarch, kAllianceEventReply}) &&
            CCCommonUtils::checkIsOpenByKey("alliance_march_activity_switch"))
            setVisible(false);
        m_timeLabel->setString(progress.place.empty() ? written::countdown(progress.secondsLeft) : progress.place);
        m_bar->setScaleX(progress.done);
    }

    void onCDClick() {
        if (m_type == queueTypes::kMarch) openMarchSpeedUp(m_uuid);
        else if (m_type == queueTypes::kRallying) openAllianceWar();
        else confirm(lang("110098"), holding(m_uuid, [](const std::string& uuid) { afterMarchCancel(uuid); }));
    }

    void showOnMap() const {
        WorldMapView* view = WorldMapView::instance();
        if (!view || !march()) return;
        // The map draws only who leads a rally.
        const bool isLed = march()->method == kRallyMarch && march()->state == kMarchGoing;
        // For a rally under way the team's uuid finds the march that is drawn; if that one is
        // unknown, the row's own march serves.
        const std::string uuid = isLed ? march()->team : m_uuid;
        const MarchInfo* drawn = world().getMarchInfo(uuid);
        // A copy: another kingdom has other marches.
        const MarchInfo shown = drawn ? *drawn : *march();
        WorldController& map = world();
        // Once the first step of a crossing is over, the march is known by uuid2, so the map
        // awaits that one and jumps to point2 in the kingdom of the steps.
        if (shown.steps.cross && shown.isStep1Over()) {
            awaitOnMap({.march = shown.steps.uuid2});
            return view->gotoTilePoint(WorldController::getPointByIndex(shown.steps.point2), true, shown.steps.serverId);
        }
        // Troop details open at once only if the march has a point on the map and belongs to the
        // kingdom in view. Otherwise the map is moved to the end point, in some cases told first
        // what to await.
        if (m_type == queueTypes::kMarch && view->marches().getMarchPoint(shown) && shown.serverId == map.getCurrentServerId())
            return view->showTroopInfo(shown.uuid, shown.method != kMissileMarch);
        if (m_type == queueTypes::kMarch) awaitOnMap({.march = uuid});
        else if (rowGathers(m_type) || m_type == queueTypes::kTerritoryGuard || rowBuilds(m_type)) awaitOnMap({.tile = shown.targetIndex});
        view->gotoTilePoint(shown.getEndPoint(), false, map.getSelfServerId());
    }

    CCSafeObject<Node> m_bg, m_icon;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_timeLabel;
    CCSafeObject<Scale9Sprite> m_bar;
    CCSafeObject<ControlButton> m_cdBtn;
    int m_qid = 0, m_type = 0;
    std::string m_uuid;
    Timer m_tick{this};
};
}

Node* createMarchRow(int qid) { return BuildQueueView::create(qid); }

MarchProgress progressOfMarch(int qid) {
    const QueueInfo* queue = queues().getQueueInfoById(qid);
    const MarchInfo* march = queue ? world().getMarchInfo(queue->uuid) : nullptr;
    if (!march) return {};
    if (rowStands(queue->type)) return {0, 0, endOf(*march)};
    const auto [start, end] = workOf(*queue, *march);
    // A total of at least 1 prevents a division by zero and keeps the clamp's range valid. From 0
    // to 60000 with the clock at 45000, left is 15000: 15 seconds, and 1 - 0.25 = 0.75 done.
    // Before the start the bar stays at 0, after the end at 1.
    const double total = std::max(1., end - start), left = std::clamp(end - worldNow(), 0., total);
    return {int(std::llround(left / 1000)), float(1 - left / total)};
}
