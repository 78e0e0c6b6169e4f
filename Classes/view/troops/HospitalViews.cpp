// The hospital: who is healed and for what, the healing under way, and the dismissal of wounded.
#include "Dismissal.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/queue/QueueController.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/items/notices.h"
#include "records/queue/notices.h"
#include "records/troops/notices.h"
#include "records/tutorial/notices.h"
#include "troops.h"
#include "troopsWindows.h"
#include "view/upgrade/BuildMoreInfoView.h"

namespace {
bool isHealingLesson() {
    const std::string area = guideStepProperty("area");
    return area == "BH_cure" || area == "BU_411000_heal";
}

class FireSoldierView : public PopupBaseView {
public:
    static FireSoldierView* create(const std::string& armyId) { return make<FireSoldierView>(armyId); }
    using PopupBaseView::init;
    bool init(const std::string& armyId) {
        if (!armies().getTreatInfo(armyId) || !load("FireSoldierView")) return false;
        m_armyId = armyId;
        m_fireLabel->setString(lang("102377", CCCommonUtils::getNameById(armyId)));
        showUnitHead(m_picNode, armyId, 96);
        m_dismissal.make(this, m_fireBtn);
        closeWithout([armyId] {
            const TreatInfo* wounded = armies().getTreatInfo(armyId);
            return wounded && wounded->dead > 0;
        });
        closeOutside(m_sprBG);
        m_observers.on(notice::armyChanged, [this] { onShown(); });
        return true;
    }

    void onShown() override {
        const TreatInfo* wounded = armies().getTreatInfo(m_armyId);
        m_dismissal.setMost(wounded ? wounded->dead : 0);
        m_numMaxText->setString(lang("march_at_home", written::count(wounded ? wounded->dead : 0)));
    }

private:
    BIND_ALL(m_sprBG, m_picNode, m_fireLabel, m_numMaxText, m_fireBtn, onFireBtnClick);

    void onFireBtnClick() {
        m_dismissal.ask("102376", m_armyId, "hospital.fire", [this] {
            postNotification("resetTreatNum");
            closeSelf();
        });
    }

    std::string m_armyId;
    CCSafeObject<Node> m_sprBG, m_picNode;
    CCSafeObject<CCLabelVQ> m_fireLabel, m_numMaxText;
    CCSafeObject<ControlButton> m_fireBtn;
    Dismissal m_dismissal;
    Observers m_observers{this};
};

class BuildingHospitalCell : public LayoutCell<BuildingHospitalCell> {
public:
    bool init() override {
        if (!load("BuildingHospitalCellView")) return false;
        makePicker(m_picker, this, [this](int count) { choose(count); });
        return true;
    }

    void setData(const TreatInfo& wounded, int buildingId) {
        m_armyId.clear();  // filling a row changes no choice
        m_picker.setRange(0, wounded.dead);
        m_picker.setAmount(wounded.toHeal);
        m_armyId = wounded.armyId;
        m_buildingId = buildingId;
        showUnitHead(m_armyIconContainer, m_armyId, 100);
        showTierNumeral(m_levelNode, m_armyId);
        m_airSolder->setVisible(CCCommonUtils::isAirSolder(m_armyId));
        m_nameText->setString(CCCommonUtils::getNameById(m_armyId));
        m_numMaxText->setString(lang("march_at_home", written::count(wounded.dead)));
    }

private:
    BIND_ALL(m_armyIconContainer, m_levelNode, m_airSolder, m_nameText, m_numMaxText, onInfoClick, onFireClick);

    void choose(int count) {
        TreatInfo* wounded = armies().getTreatInfo(m_armyId);
        if (!wounded || isHealingLesson()) return;
        wounded->toHeal = std::min(count, wounded->dead);
        postNotification("treatNumChange");
    }
    void onInfoClick() { openDialog(BuildMoreInfoView::create(m_buildingId)); }
    void onFireClick() { openWoundedDismissal(m_armyId); }

    std::string m_armyId;
    int m_buildingId = 0;
    CCSafeObject<Node> m_armyIconContainer, m_levelNode, m_airSolder;
    CCSafeObject<CCLabelVQ> m_nameText, m_numMaxText;
    AmountPicker m_picker;
};

class BuildingHospitalPopUpView : public PopupBaseView, public GuidedTroopsWindow {
public:
    static BuildingHospitalPopUpView* create(int buildingId) { return make<BuildingHospitalPopUpView>(buildingId); }
    using PopupBaseView::init;
    bool init(int buildingId) {
        if (!buildings().getFunbuildById(buildingId) || !load("BuildingHospital")) return false;
        m_buildingId = buildingId;
        m_needs.bind(this);
        m_list.make(m_listContainer, {620, 132}, nullptr, {.inPlace = true});
        m_observers.on({notice::armyChanged, notice::queueRemoved, notice::queueAdded}, [this] { refreshView(); });
        m_observers.on("treatNumChange", [this] {
            m_hasChosen = true;
            refreshTreatNum();
        });
        m_observers.on({notice::resourcesChanged, notice::statesChanged}, [this] { refreshTreatNum(); });
        m_observers.on("resetTreatNum", [this] { choose(Choice::nobody); });
        m_observers.on(notice::healingBegun, [this] { closeSelf(); });
        m_observers.on(notice::armyTypeChanged, [this] { onShown(); });
        // The answer to a healing may have been lost.
        closeWithout([] { return queues().getMinTimeQidByType(queueTypes::kHealing) == QUEUE_NONE; });
        (new ArmyUserCommand(costTables::kHealing))->sendAndRelease();
        return true;
    }

    void onShown() override {
        setTitleName(buildingTitle(m_buildingId));
        if (m_hasChosen) refreshView();
        else choose(Choice::affordable);
    }

    Node* getGuideNode(const std::string&) override { return m_healthBtn->isEnabled() ? m_healthBtn.get() : nullptr; }

private:
    BIND_ALL(m_troopText, m_selectBtn, m_listContainer, m_noJnjureTxt, m_instantBtn, m_goldText, m_healthBtn, m_timeText, onTipBtnClick,
             onSelectClick, onInstantClick, onHealthClick);

    enum class Choice { nobody, affordable, everybody };

    std::string hero() const { return buildings().getHeroIDByBuildId(m_buildingId); }
    int beds() const { return armies().getMaxNumByType(ArmyController::kBeds, false, hero()); }

    // When the stock pays for nobody, or for all, the affordable part is everybody.
    void choose(Choice choice) {
        for (auto& [id, wounded] : troopState().treatMap) wounded.toHeal = 0;
        if (choice == Choice::affordable) {
            const int count = armies().getTreatSolidierMaxNum(hero());
            if (count == 0 || count == armies().getTotalDead()) choice = Choice::everybody;
        }
        if (choice == Choice::everybody)
            for (const std::string& id : armies().getWoundedIds()) armies().getTreatInfo(id)->toHeal = armies().getTreatInfo(id)->dead;
        m_choice = choice;
        refreshView();
    }

    void onSelectClick() {
        m_hasChosen = true;
        choose(m_choice == Choice::nobody ? Choice::affordable : m_choice == Choice::affordable ? Choice::everybody : Choice::nobody);
    }

    static TreatInfo lessonRecord() {
        TreatInfo wounded;
        wounded.armyId = "107000";
        wounded.dead = wounded.toHeal = 10;
        return wounded;
    }

    void refreshView() {
        const std::vector<std::string> ids = isHealingLesson() ? std::vector{lessonRecord().armyId} : armies().getWoundedIds();
        m_troopText->setString(lang("102144", written::count(armies().getTotalDead()), written::count(beds())));
        m_list.show(int(ids.size()), [ids, buildingId = m_buildingId](BuildingHospitalCell* cell, int index) {
            const TreatInfo* wounded = armies().getTreatInfo(ids[index]);
            cell->setData(wounded && !isHealingLesson() ? *wounded : lessonRecord(), buildingId);
        });
        m_noJnjureTxt->setVisible(ids.empty());
        m_selectBtn->setEnabled(!ids.empty() && beds() > 0);
        refreshTreatNum();
    }

    static long long instantPrice(const UnitBill& bill) {
        return (long long)goldForMissing(bill) + CCCommonUtils::getGoldByTime(bill.seconds());
    }

    void refreshTreatNum() {
        const bool isLesson = isHealingLesson();
        UnitBill bill;
        const bool canHeal = isLesson || (armies().getTreatData(hero(), bill) > 0 && beds() > 0);
        if (isLesson) bill = UnitBill({{0, 0, 0, 29}, 2}, 1);
        m_needs.show(bill);
        m_timeText->setString(written::countdown(bill.seconds()));
        m_goldText->setString(written::count(canHeal && !isLesson ? instantPrice(bill) : 0));
        for (ControlButton* button : {m_instantBtn.get(), m_healthBtn.get()}) button->setEnabled(canHeal);
    }

    void onTipBtnClick() { openDialog(TipsView::create(lang("102316"))); }
    void onInstantClick() { treat(true); }
    void onHealthClick() { treat(false); }

    UnitBill billNow() const {
        UnitBill bill;
        armies().getTreatData(hero(), bill);
        return bill;
    }

    static WoundedCounts chosen() {
        WoundedCounts counts;
        for (auto& [id, wounded] : troopState().treatMap)
            if (wounded.toHeal > 0) counts[id] = wounded.toHeal;
        return counts;
    }

    void treat(bool atOnce) {
        if (isHealingLesson()) {
            postNotification(notice::guideTreat);
            return void(popups().goBackPopupView());
        }
        if (m_isAsking || chosen().empty()) return;
        const UnitBill bill = billNow();
        if (queues().canMakeItemByType(queueTypes::kHealing, bill.seconds()) == QUEUE_NONE) return tell("102152");
        m_hasChosen = true;
        if (!atOnce)
            askForMissing(
                this,
                [this] { return billNow(); },
                [this](bool buys) { send(new TreatStartCommand(chosen(), buys), m_healthBtn); },
                "102315",
                "102147");
        else if (hasGoldOrOffer(instantPrice(bill))) send(new TreatStartUseGoldCommand(chosen()), m_instantBtn);
    }

    void send(CommandBase* request, Node* button) {
        m_isAsking = true;
        request->busy(button)->atEnd(this, [this] { m_isAsking = false; })->sendAndRelease();
    }

    int m_buildingId = 0;
    Choice m_choice = Choice::nobody;
    bool m_hasChosen = false;  // the player has: nothing chooses for him any more
    bool m_isAsking = false;
    CCSafeObject<Node> m_listContainer;
    CCSafeObject<CCLabelVQ> m_troopText, m_noJnjureTxt, m_goldText, m_timeText;
    CCSafeObject<ControlButton> m_selectBtn, m_instantBtn, m_healthBtn;
    ListOf<BuildingHospitalCell> m_list;
    ResourceNeeds m_needs;
    Observers m_observers{this};
};

class HealthingView : public PopupBaseView {
public:
    static HealthingView* create(int buildingId) { return make<HealthingView>(buildingId); }
    using PopupBaseView::init;
    bool init(int buildingId) {
        if (!buildings().getFunbuildById(buildingId) || !load("HealthingView")) return false;
        m_buildingId = buildingId;
        m_qid = queues().getMinTimeQidByType(queueTypes::kHealing);
        m_msgLabel->setString(lang("healing_under_way", written::count(armies().getTotalTreat())));
        m_btnMsgLabel->setString(lang("finish_now"));
        m_tick.every(0.25f, [this] { showTime(); });
        return true;
    }

    void onShown() override {
        setTitleName(buildingTitle(m_buildingId));
        if (runningQueue()) showTime();
    }

private:
    BIND_ALL(m_msgLabel, m_timeBar, m_timeLabel, m_btnMsgLabel, m_inBtnGoldNum, onInstantClick);

    const QueueInfo* runningQueue() const {
        const QueueInfo* queue = queues().getQueueInfoById(m_qid);
        return queue && queue->isBusy(data().getWorldTime()) ? queue : nullptr;
    }
    static int secondsLeftOf(const QueueInfo& queue) { return int(queue.finishTime - data().getWorldTime()); }

    void showTime() {
        const QueueInfo* queue = runningQueue();
        if (!queue) return closeSelf();
        const int left = secondsLeftOf(*queue);
        m_timeBar->setScaleX(1 - std::min(1.f, float(left / std::max(1., queue->finishTime - queue->startTime))));
        m_timeLabel->setString(written::countdown(left));
        m_inBtnGoldNum->setString(written::count(CCCommonUtils::getGoldByTime(left)));
    }

    void onInstantClick() {
        const QueueInfo* queue = runningQueue();
        const int price = queue ? CCCommonUtils::getGoldByTime(secondsLeftOf(*queue)) : 0;
        if (!queue || !hasGoldOrOffer(price)) return;
        queues().finishNow(m_qid, price, queueTypes::kHealing);
        closeSelf();
    }

    int m_buildingId = 0, m_qid = QUEUE_NONE;
    CCSafeObject<Node> m_timeBar;
    CCSafeObject<CCLabelVQ> m_msgLabel, m_timeLabel, m_btnMsgLabel, m_inBtnGoldNum;
    Timer m_tick{this};
};
}

PopupBaseView* openHospital(int buildingId) {
    if (queues().getMinTimeQidByType(queueTypes::kHealing) != QUEUE_NONE) return asPanel(HealthingView::create(buildingId));
    return asPanel(BuildingHospitalPopUpView::create(buildingId));
}

PopupBaseView* openWoundedDismissal(const std::string& armyId) { return asDialog(FireSoldierView::create(armyId)); }
