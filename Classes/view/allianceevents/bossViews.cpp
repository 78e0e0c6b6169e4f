// The hunts for a world boss and for the jesters of fools' day: when they begin, and the way to the prey.
#include "Ext/GUI/TipsView.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "allianceevents.h"
#include "controller/world/WorldMap.h"
#include "records/data.h"
#include "records/events/ActivityEventObj.h"
#include "view/alliance/alliance.h"
#include "view/alliancewar/alliancewar.h"
#include "view/kit/kit.h"

void goToPrey(Node* button, const std::string& event) {
    CommandBase* request = Request::make("get.act.boss.point");
    if (!event.empty()) request->with("event", event);
    request->withHint()
        ->busy(button)
        ->then([](const Dictionary& params) { showOnWorldMap(placeAt(params.getInt("id")), true); })
        ->sendAndRelease();
}

namespace {
class HuntView : public PopupBaseView {
protected:
    bool prepareHunt(ActivityEventObj& event, const char* layout) {
        if (!load(layout, {common(19)})) return false;
        m_event = &event;
        closeOutside(m_clickArea);
        m_tick.every(1, [this] { showTime(); });
        showTime();
        return true;
    }
    virtual void showTime() = 0;
    int secondsUntil(int time) const { return std::max(0, time - data().getWorldTime()); }

    void rally() {
        if (data().getWorldTime() > m_event->endTime) return toast("133048", lang("137444"));
        goToPrey(m_btnBattle);
    }
    void onAddAlliance() {
        closeSelf();
        openAllianceLobby();
    }
    void onLookTroops() {
        closeSelf();
        openAllianceWar();
    }
    void onCloseClick() { closeSelf(); }

    CCSafeObject<ActivityEventObj> m_event;
    CCSafeObject<Node> m_clickArea, m_btnAddAlliance;
    CCSafeObject<ControlButton> m_btnBattle;
    CCSafeObject<CCLabelVQ> m_readyTime;
    Timer m_tick{this};
};

class AllianceActBossView : public HuntView {
public:
    static AllianceActBossView* create(ActivityEventObj& event) { return make<AllianceActBossView>(event); }
    using PopupBaseView::init;
    bool init(ActivityEventObj& event) { return prepareHunt(event, "AllianceActBossView"); }

private:
    using W = AllianceActBossView;
    BIND_ALL(m_clickArea, m_btnAddAlliance, m_btnBattle, m_readyTime, m_readyNode, m_startNode, m_btnLook, onJijie, onAddAlliance,
             onLookTroops, onCloseClick);
    void showTime() override {
        const bool hasBegun = secondsUntil(m_event->startTime) == 0, isMember = player().isInAlliance();
        m_readyNode->setVisible(!hasBegun);
        m_startNode->setVisible(hasBegun);
        m_readyTime->setString(lang("137445", lang("137444"), written::countdown(secondsUntil(m_event->startTime))));
        m_btnAddAlliance->setVisible(!isMember);
        m_btnBattle->setVisible(isMember);
        m_btnLook->setVisible(isMember);
    }
    void onJijie() { rally(); }
    CCSafeObject<Node> m_readyNode, m_startNode, m_btnLook;
};

class AllianceActivityFoolView : public HuntView {
public:
    static AllianceActivityFoolView* create(ActivityEventObj& event) { return make<AllianceActivityFoolView>(event); }
    using PopupBaseView::init;
    bool init(ActivityEventObj& event) { return prepareHunt(event, "AllianceActivityFoolView"); }

private:
    BIND_ALL(m_clickArea, m_btnAddAlliance, m_btnBattle, m_readyTime, onBattleClick, onAddAlliance, onCheckReward, onCloseClick);
    void showTime() override {
        const int ahead = secondsUntil(m_event->startTime), left = secondsUntil(m_event->endTime);
        const bool isMember = player().isInAlliance();
        m_readyTime->setString(ahead  ? lang("170302", written::countdown(ahead))
                               : left ? lang("170303", written::countdown(left))
                                      : lang("170304"));
        m_btnAddAlliance->setVisible(!ahead && !isMember);
        m_btnBattle->setVisible(!ahead && isMember);
    }
    void onBattleClick() { rally(); }
    void onCheckReward() { openDialog(TipsView::create(lang("170309"))); }
};
}

PopupBaseView* openWorldBoss(ActivityEventObj& event) { return asDialog(AllianceActBossView::create(event)); }
PopupBaseView* openJesterHunt(ActivityEventObj& event) { return asDialog(AllianceActivityFoolView::create(event)); }
