// The barracks and the trap works: a type is chosen and a number, and the batch is made with time or at once.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/game/Carousel.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "commands/net/LogoutCommand.h"
#include "commands/troops/ArmyCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingJobs.h"
#include "controller/platform/SoundController.h"
#include "controller/quests/QuestController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/scene/actions.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/items/notices.h"
#include "records/lord/SkillCDInfo.h"
#include "records/troops/notices.h"
#include "records/tutorial/notices.h"
#include "troops.h"
#include "unitParts.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/research/research.h"
#include "view/tutorial/tutorial.h"

namespace {
constexpr int kSpotOnUnit = 5, kTrainingStatistics = 2, kTrainingSpeedUps = 3;

bool isGuideStep(std::initializer_list<std::string_view> steps) { return std::ranges::count(steps, guideStep()) > 0; }
bool staysAfterTraining() { return CCCommonUtils::checkIsOpenByKey("trainsoldiers_improve_switch"); }

class ProductionView : public ArcPopupBaseView, public GuidedTroopsWindow {
public:
    Node* getGuideNode(const std::string& name) override {
        ControlButton* button = name == "immediate" ? m_immediateBtn : m_trainBtn;
        return button->isEnabled() ? button : nullptr;
    }

    void onShown() override {
        showType();
        tick();
        if (m_guideHighlight || isWantedByQuest()) fireBorder(m_trainBtn);
    }
    void onNewLogin() override {
        m_triedToCollect = false;  // the collection may have gone with the line
        onShown();
    }

protected:
    bool open(const char* layout, int buildingId, int guideValue, bool guideHighlight) {
        m_trainer = trainerOfBuilding(buildingIds::typeOf(buildingId));
        if (!m_trainer) m_trainer = &trainers[0];
        m_buildingId = buildingId;
        m_guideValue = guideValue;
        m_guideHighlight = guideHighlight;
        if (!ArcPopupBaseView::init(kSpotOnUnit, 1) || !load(layout, {common(17), common(106), itemIcons()})) return false;
        hudRecord().resources = hudRecord().gold = true;
        hudRecord().popupPlaces = true;
        m_needs.bind(this);
        makePicker(m_picker, this, [this](int) { showNumber(); });
        readBuilding();
        chooseFirstType();
        makeCarousel();
        m_observers.on({notice::armyTypeChanged, notice::resourcesChanged, notice::armyChanged, notice::statesChanged},
                       [this] { showControls(); });
        m_tick.every(0.2f, [this] { tick(); });
        if (!isInGuideTrain()) (new ArmyUserCommand(m_trainer->costTable))->sendAndRelease();
        return true;
    }

    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_arcNode, m_soldierIconNode, m_particleNode, m_unitName, m_numValueTxt, m_resNode, m_bottomNode, m_lockTxt,
                     m_trainBtn, m_btnTitle1, m_timeTxt, m_immediateBtn, m_btnUseGoldTxt, m_cdBarNode, m_nameText, m_progrossBar,
                     m_timeText, m_clearCDNode, m_clearCDBtn, m_cdBtnTxt, m_cdGoldTxt, onTrainBtnClick, onImmediateBtnClick,
                     onInfoBtnClick, onClearCDClick);
    }

    // --- what soldiers and traps differ in
    virtual int preferredIndex() const { return bestOpenIndex(); }
    virtual int firstNumber(const ArmyInfo& type) const = 0;  // of a type that was just chosen
    virtual void showOwnParts(const ArmyInfo& type) = 0;
    virtual void showOwnCounts(const ArmyInfo& type) = 0;
    virtual bool showLock(const ArmyInfo& type) {  // false: it can be made
        m_lockTxt->setString(m_level < type.unlockLevel ? lang("102119", lang(m_nameKey), type.unlockLevel) : "");
        return m_level < type.unlockLevel;
    }
    virtual bool isInGuideTrain() const { return false; }
    virtual int timeOf(const UnitBill& bill) const = 0;
    virtual bool leavesToTutorial(bool /*atOnce*/) { return false; }
    virtual bool isWantedByQuest() const { return false; }
    virtual CommandBase* makeRequest(const ArmyInfo& type, int count, bool atOnce, bool buys) = 0;
    virtual std::pair<const char*, const char*> shortageTexts() const { return {"", ""}; }
    virtual bool staysOpen() const = 0;  // after a batch has begun or ended; one that does collects by itself

    ArmyInfo* getCurArmy() const { return m_index < int(m_ids.size()) ? armies().getUnit(m_ids[m_index]) : nullptr; }
    std::string hero() const { return buildings().getHeroIDByBuildId(m_buildingId); }
    int getTrainMax(const ArmyInfo& type) const { return armies().getTrainMax(type, hero()); }

    // The highest that can be made; the lowest when none can.
    int bestOpenIndex() const {
        const auto best = std::ranges::find_if(m_ids, [this](const std::string& id) {
            const int order = armies().getUnit(id)->unlockLevel;
            return order <= m_level && !CCCommonUtils::isUnitLocked(id, order);
        });
        return best == m_ids.end() ? std::max(0, int(m_ids.size()) - 1) : int(best - m_ids.begin());
    }

    const QueueInfo* runningQueue() const { return queues().getQueueInfoById(queues().getMinTimeQidByType(m_trainer->queue)); }

    const Trainer* m_trainer = nullptr;
    int m_buildingId = 0, m_guideValue = 0, m_level = 0;
    std::vector<std::string> m_ids;  // the highest first
    CCSafeObject<Node> m_soldierIconNode, m_particleNode, m_clearCDNode;
    CCSafeObject<CCLabelVQ> m_lockTxt, m_btnTitle1, m_cdBtnTxt;

private:
    void readBuilding() {
        const FunBuildInfo* building = buildings().getFunbuildById(buildings().getMaxLvBuildByType(m_trainer->building));
        constexpr int kLevelOfNone = 5;
        const std::string type = std::to_string(m_trainer->building);
        m_level = building ? building->level : m_buildingId == -1 ? kLevelOfNone : 0;
        m_nameKey = CCCommonUtils::getPropById(type, "name");
        if (m_level > 0) m_ids = armies().getCreateSoldierIds(CCCommonUtils::getPropById(type, "open_arms"), m_trainer->soldierClass == 0);
    }

    void chooseFirstType() {
        const QueueInfo* running = runningQueue();
        const int inWork = running ? indexIn(m_ids, std::to_string(QueueController::getItemId(running->key))) : -1;
        m_index = inWork >= 0 ? inWork : preferredIndex();
    }

    void makeCarousel() {
        if (m_ids.empty()) return;
        Array* items = Array::create();
        for (const std::string& id : m_ids) {
            const ArmyInfo& type = *armies().getUnit(id);
            Army* item = autoreleased(new Army);
            item->index = int(items->count());
            item->title = type.getName();
            item->iconName = type.getHeadIcon();
            item->isGray = m_level < type.unlockLevel && !type.isSpecial();
            item->armyId = id;
            item->armyType = type.unlockLevel;
            items->addObject(item);
        }
        m_carousel = ArmyScrollView::create(items, 2, m_index, m_buildingId);
        m_carousel->setCallback(this, &ProductionView::arcButtonClick);
        m_carousel->onFinger = [this](bool down) { pressFigure(down); };
        m_arcNode->addChild(m_carousel);
    }

    void pressFigure(bool down) {
        constexpr float kSeconds = 0.1f;
        m_soldierIconNode->stopAllActions();
        m_soldierIconNode->runAction(Spawn::create(ScaleTo::create(kSeconds, down ? 0.9f : 1), FadeTo::create(kSeconds, down ? 90 : 255)));
    }

    void arcButtonClick() {
        const int index = m_carousel->getSelectedIndex();
        pressFigure(false);
        if (index < 0 || index >= int(m_ids.size()) || m_index == index) return;
        m_index = index;
        sounds().playEffects(m_trainer->soldierClass ? "btnClick" : "ui_confirm");
        showType();
    }

    // --- showing. A change of the stock or of the costs leaves figure and number alone.

    void showType() {
        const ArmyInfo* type = getCurArmy();
        if (!type) return showControls();
        m_unitName->setString(type->getName());
        showOwnParts(*type);
        const bool isOther = std::exchange(m_shownId, type->armyId) != type->armyId;
        showControls();
        if (isOther) m_picker.setAmount(firstNumber(*type));
    }

    void showControls() {
        const ArmyInfo* type = getCurArmy();
        const bool isOpen = type && !showLock(*type), isBusy = runningQueue();
        // They come up where "Finish now" stood: a second tap on that one trains nobody.
        if (m_cdBarNode->isVisible() && !isBusy) popups().waitForPause();
        m_cdBarNode->setVisible(isBusy);
        m_lockTxt->setVisible(!isBusy);
        for (Node* controls : {m_bottomNode.get(), m_resNode.get()}) controls->setVisible(isOpen && !isBusy);
        if (!type) return;
        m_numValueTxt->setString(lang("104907", written::count((long long)type->free + type->march)));
        showOwnCounts(*type);
        const int most = getTrainMax(*type);
        m_picker.setRange(1, std::max(1, most));
        for (ControlButton* button : {m_trainBtn.get(), m_immediateBtn.get()}) button->setEnabled(isOpen && most > 0);
        showNumber();
    }

    UnitBill bill(const ArmyInfo& type) const { return {armies().getTrainCost(type, hero()), m_picker.amount()}; }
    long long instantPrice(const UnitBill& bill) const {
        return (long long)goldForMissing(bill) + CCCommonUtils::getGoldByTime(timeOf(bill));
    }

    void showNumber() {
        constexpr const char* kQuickBatch = "615300";
        const ArmyInfo* type = getCurArmy();
        if (!type) return;
        const UnitBill needs = bill(*type);
        m_needs.show(needs);
        m_timeTxt->setString(written::countdown(lordSkillState(kQuickBatch) == 1 ? 1 : timeOf(needs)));
        m_btnUseGoldTxt->setString(written::count(type->isArmy && isInNewGuide() ? 0 : instantPrice(needs)));
    }

    // --- the batch that runs

    static int secondsLeftOf(const QueueInfo& queue) { return std::max(0, int(queue.finishTime - data().getWorldTime())); }

    void tick() {
        if (isClosingNow()) return;
        if (staysOpen() && !m_triedToCollect) m_triedToCollect = collectTraining(m_buildingId, false);
        const QueueInfo* queue = runningQueue();
        // A finished batch is collected by a tap in the city. A refusal is read first.
        if (queue && !staysOpen() && secondsLeftOf(*queue) == 0 && popups().getCurrentPopupView() == this) return closeAllWindows();
        if (queue) {
            const int left = secondsLeftOf(*queue);
            const std::string id = std::to_string(QueueController::getItemId(queue->key));
            const ArmyInfo* type = armies().getUnit(id);
            m_nameText->setString(CCCommonUtils::getNameById(id) + (type && type->train > 0 ? " " + written::times(type->train) : ""));
            m_timeText->setString(written::countdown(left));
            m_cdGoldTxt->setString(written::count(CCCommonUtils::getGoldByTime(left)));
            m_progrossBar->setScaleX(1 - std::min(1.f, float(left / std::max(1., queue->finishTime - queue->startTime))));
            // A refused collection puts its job back: one try for each batch.
            if (left > 1) m_triedToCollect = false;
        }
        if (m_wasRunning == (queue != nullptr)) return;
        m_wasRunning = queue != nullptr;
        if (!queue && !staysOpen()) return closeAllWindows();
        showControls();
    }

    void onClearCDClick() {
        const QueueInfo* queue = runningQueue();
        if (!queue || m_busy.isShown()) return;
        const int price = CCCommonUtils::getGoldByTime(secondsLeftOf(*queue));
        if (!hasGoldOrOffer(price)) return;
        const auto ended = live([this] { m_busy.hide(); });
        queues().finishNow(queue->qid, price, kTrainingStatistics, CallFunc::create(ended), ended);
        if (staysOpen()) m_busy.show(m_clearCDBtn);
        else closeAllWindows();
    }

    // --- a new batch

    void onInfoBtnClick() {
        if (const ArmyInfo* type = getCurArmy()) openUnit(type->armyId, buildings().getMaxLvBuildByType(m_trainer->building));
    }

    void onTrainBtnClick() {
        if (!getCurArmy() || leavesToTutorial(false)) return;
        const auto [tip, button] = shortageTexts();
        const auto billNow = [this] {
            const ArmyInfo* type = getCurArmy();
            return type ? bill(*type) : UnitBill();
        };
        askForMissing(this, billNow, [this](bool buys) { train(false, buys); }, tip, button);
    }

    void onImmediateBtnClick() {
        const ArmyInfo* type = getCurArmy();
        if (type && !leavesToTutorial(true) && hasGoldOrOffer(instantPrice(bill(*type)))) train(true, true);
    }

    void train(bool atOnce, bool buys) {
        constexpr float kPatience = 30;
        const ArmyInfo* type = getCurArmy();
        if (!type || m_isAsking) return;
        if (runningQueue()) return void(YesNoDialog::show(lang("102106"), [] {}, 0, lang("101507").c_str()));
        // For the server a finished batch still takes the queue.
        collectTraining(m_buildingId, false);
        m_isAsking = true;
        makeRequest(*type, m_picker.amount(), atOnce, buys)
            ->busy(atOnce ? m_immediateBtn : m_trainBtn)
            ->atEnd(this,
                    [this] {
                        m_isAsking = false;
                        m_watchdog.stop();
                    })
            ->then(this, [this, atOnce] { batchBegan(atOnce); })
            ->sendAndRelease();
        if (!atOnce) m_watchdog.once(kPatience, [] { offerReload(); });
        sounds().playEffects("city_train");
    }

    static void offerReload() {
        YesNoDialog::showVariableTitle(lang("E100048"), CallFunc::create([] { LogoutCommand::leaveNow(); }), lang("105248").c_str());
    }

    void batchBegan(bool atOnce) {
        constexpr int kStaysFromLevel = 6;
        m_triedToCollect = atOnce;
        if (atOnce) tellGuide("SO_train");
        postNotification(notice::troopsReady, String::create(fmt::format("{};{:d}", m_buildingId, atOnce)));
        // Unless the city's bubble has done it.
        if (atOnce) collectTraining(m_buildingId, false);
        else if (staysOpen() && buildings().getMainCityLv() >= kStaysFromLevel) tick();
        else popups().goBackPopupView();
    }

    int m_index = 0;
    std::string m_nameKey, m_shownId;
    bool m_guideHighlight = false, m_wasRunning = false, m_triedToCollect = false, m_isAsking = false;
    CCSafeObject<Node> m_arcNode, m_resNode, m_bottomNode, m_cdBarNode, m_progrossBar;
    CCSafeObject<CCLabelVQ> m_unitName, m_numValueTxt, m_timeTxt, m_btnUseGoldTxt, m_nameText, m_timeText, m_cdGoldTxt;
    CCSafeObject<ControlButton> m_trainBtn, m_immediateBtn, m_clearCDBtn;
    CCSafeObject<ArmyScrollView> m_carousel;
    AmountPicker m_picker;
    ResourceNeeds m_needs;
    Busy m_busy;
    Timer m_tick{this}, m_watchdog{this};
    Observers m_observers{this};
};

class ProductionSoldiersView : public ProductionView {
public:
    static ProductionSoldiersView* create(int buildingId, int guideValue, bool guideHighlight) {
        return make<ProductionSoldiersView>(buildingId, guideValue, guideHighlight);
    }
    using ArcPopupBaseView::init;
    bool init(int buildingId, int guideValue, bool guideHighlight) {
        if (!open("productionSoldierView", buildingId, guideValue, guideHighlight)) return false;
        m_btnTitle1->setString(lang("102131"));
        m_cdBtnTxt->setString(lang("finish_now"));
        m_speedNodeNew->setVisible(staysOpen());
        if (!staysOpen()) m_clearCDNode->setPositionX(getContentSize().width / 2);
        scienceDesLabel->setString(lang("102272", 1));
        TapArea::over(m_specialSolder, live([] { openDialog(TipsView::create(lang("special_soldiers_about"))); }));
        return true;
    }

private:
    void bindLayout(const Layout& layout) override {
        ProductionView::bindLayout(layout);
        BIND_MEMBERS(m_special, m_specialSolder, m_specialTxt, m_speedNodeNew, scienceNode, scienceNameLabel, scienceDesLabel, onGoScience,
                     onSpeedBtnClick, onFortHelpClick);
    }

    void onFortHelpClick() { openDialog(TipsView::create(lang("102466"))); }

    static constexpr const char *kGunnersQuest = "2203101", *kInfantryQuest = "2202101";

    std::string rememberedKey() const { return settings().getStringForKey("game_uid") + std::to_string(m_buildingId); }
    bool followsQuest(int building, const char* quest) const { return m_trainer->building == building && recommendedQuestId() == quest; }

    int preferredIndex() const override {
        if (followsQuest(buildingTypes::kGunneryRange, kGunnersQuest)) return std::clamp(int(m_ids.size()) - 1, 0, 10);
        const int remembered = indexIn(m_ids, settings().getStringForKey(rememberedKey()));
        // A lesson goes on with a type that can be made: barracks that stood here before may have been higher.
        const bool fits = remembered >= 0 && (!isInTutorial() || canBeMade(*armies().getUnit(m_ids[remembered])));
        return fits ? remembered : bestOpenIndex();
    }
    bool canBeMade(const ArmyInfo& type) const {
        return (type.isSpecial() || type.unlockLevel <= m_level) && !CCCommonUtils::isUnitLocked(type.armyId, type.unlockLevel);
    }

    int firstNumber(const ArmyInfo& type) const override {
        return followsQuest(buildingTypes::kInfantryBarracks, kInfantryQuest) ? 15
               : followsQuest(buildingTypes::kGunneryRange, kGunnersQuest)    ? 10
                                                                              : getTrainMax(type);
    }

    bool isWantedByQuest() const override {
        const std::string quest = quests().guidedQuest();
        return (m_trainer->building == buildingTypes::kInfantryBarracks && quest == "2403001") ||
               (m_trainer->building == buildingTypes::kGunneryRange && quest == kGunnersQuest);
    }

    void showOwnParts(const ArmyInfo& type) override {
        showUnitFigure(m_soldierIconNode, type, std::min(0.9f, 0.5f + getExtendHeight() / 1200));
        showUnitStats(this, type);
        showUnitSkills(this, type, m_trainer->soldierClass);
        const bool isElite = type.unlockLevel == ArmyInfo::kEliteOrder;
        m_special->setString(type.isSpecial() || isElite ? "(" + lang(isElite ? "103450" : "103451") + ")" : "");
        m_special->setColor(isElite ? palette::red : palette::green);
    }

    void showOwnCounts(const ArmyInfo& type) override {
        m_specialSolder->setVisible(type.isSpecial());
        m_specialTxt->setString(lang("103459", written::count(data().superArmyTotal) + "/" + written::count(data().superArmyTotalLimit)));
    }

    bool showLock(const ArmyInfo& type) override {
        constexpr const char* specialLocks[] = {"103460", "103461", "103462", "103463"};  // by arm
        const bool needsScience = CCCommonUtils::isUnitLocked(type.armyId, type.unlockLevel);
        scienceNode->setVisible(needsScience && !runningQueue());
        if (needsScience) scienceNameLabel->setString(CCCommonUtils::getNameById(scienceOf(type)));
        if (!type.isSpecial()) return ProductionView::showLock(type) || needsScience;
        m_lockTxt->setString(needsScience ? lang(specialLocks[m_trainer->arm - 1]) : "");
        return needsScience;
    }

    static std::string scienceOf(const ArmyInfo& type) { return CCCommonUtils::getPropById(type.armyId, "science"); }

    void onGoScience() {
        const ArmyInfo* type = getCurArmy();
        if (!type) return;
        if (!buildings().getBuildingInforByItemID(buildingTypes::kInstitute)) return tell("108866");
        goToScience(toInt(scienceOf(*type)));
    }

    void onSpeedBtnClick() {
        if (const QueueInfo* queue = runningQueue()) openPanel(AcceleratePropsView::create(kTrainingSpeedUps, m_buildingId, queue->qid));
    }

    bool isInGuideTrain() const override {
        return isGuideStep({"4073400", "4073500", "264072400", "264073400", "264073401", "264073402", "4081610", "4081620"});
    }
    int timeOf(const UnitBill& bill) const override { return isInGuideTrain() ? guideTrainSeconds() : bill.seconds(); }
    bool staysOpen() const override { return staysAfterTraining(); }

    // The tutorial only pretends to train.
    bool leavesToTutorial(bool atOnce) override {
        if (atOnce && isInNewGuide()) {
            postNotification(notice::guideTrained, String::create(getCurArmy()->armyId));
            closeSelf();
            return true;
        }
        if (!isInGuideTrain() || !CCCommonUtils::checkIsOpenByKey("fake_new_player_guide")) return false;
        postNotification(notice::guideTrain, Integer::create(std::max(1, toInt(guideStepProperty("trainStep")))));
        popups().goBackPopupView();
        return true;
    }

    CommandBase* makeRequest(const ArmyInfo& type, int count, bool atOnce, bool buys) override {
        CCCommonUtils::saveDataToLocal(rememberedKey().c_str(), type.armyId);
        if (atOnce) return new TrainSoldierWithCommand(type.armyId, count);
        return new TrainSoldierCommand(type.armyId, count, buys, isInGuideTrain());
    }

    CCSafeObject<Node> m_specialSolder, m_speedNodeNew, scienceNode;
    CCSafeObject<CCLabelVQ> m_special, m_specialTxt, scienceNameLabel, scienceDesLabel;
};

class ProductionFortView : public ProductionView {
public:
    static ProductionFortView* create(int buildingId, int guideValue, bool guideHighlight) {
        return make<ProductionFortView>(buildingId, guideValue, guideHighlight);
    }
    using ArcPopupBaseView::init;
    bool init(int buildingId, int guideValue, bool guideHighlight) {
        if (!open("productionFortView", buildingId, guideValue, guideHighlight)) return false;
        m_btnTitle1->setString(lang("102126"));
        m_cdBtnTxt->setString(lang("finish_now"));
        m_clearCDNode->setPositionX(getContentSize().width / 2);
        TapArea::over(m_detailNode, live([this] { m_detailNode->setVisible(false); }));
        return true;
    }

private:
    void bindLayout(const Layout& layout) override {
        ProductionView::bindLayout(layout);
        BIND_MEMBERS(m_fortLimitTxt, m_dataNode, m_detailNode, m_detailName, m_detailLabel);
    }

    // As many as the stock pays for; in the tutorial, as its food does.
    int firstNumber(const ArmyInfo& type) const override {
        constexpr int kFood = 3;
        const UnitCost cost = armies().getTrainCost(type, hero());
        double most = getTrainMax(type);
        for (int i = m_guideValue > 0 ? kFood : 0; i <= kFood; ++i) {
            const int stock = CCCommonUtils::getCurResourceByType(i);
            if (cost.resources[i] > 0)
                most = std::min(most, (m_guideValue > 0 ? std::min(stock, m_guideValue) : stock) / cost.resources[i]);
        }
        return int(most);
    }

    void showOwnParts(const ArmyInfo& type) override {
        const bool isLocked = m_level < type.unlockLevel;
        Node* picture = showUnitFigure(m_soldierIconNode, type, std::min(1.f, 0.66f + getExtendHeight() / 1200));
        if (isLocked) CCCommonUtils::setAllColor(picture, {160, 160, 160});
        m_particleNode->removeAllChildren();
        if (!isLocked) ParticleController::burst(m_particleNode, "construct_", 2, {}, 0, false);
        for (SoldiersDataSpirte* line : m_dataLines) line->refreshPer(type);
        if (m_dataLines.empty())
            for (DataType value : {kAttackValue, kRangeValue, kPowerValue})
                m_dataLines.push_back(SoldiersDataSpirte::create(value, type, m_dataNode, {-166, -20 - 48.f * float(m_dataLines.size())}));
        m_detailNode->setVisible(false);
        showTrapFeatures(this, type, [this](int index) { toggleFeature(index); });
    }

    void toggleFeature(int index) {
        constexpr float kShownSeconds = 3;
        const ArmyInfo* type = getCurArmy();
        const bool wasShown = std::exchange(m_shownFeature, index) == index && m_detailNode->isVisible();
        m_detailNode->setVisible(type && !wasShown);
        if (!m_detailNode->isVisible()) return;
        const auto [name, description] = type->getAttrDesc(index);
        m_detailName->setString(lang(name));
        m_detailLabel->setString(lang(description));
        if (const Node* row = findByName(fmt::format("m_infoNode_{}", index))) m_detailNode->setPositionY(row->getPositionY() - 20);
        m_detailTimer.once(kShownSeconds, [this] { m_detailNode->setVisible(false); });
    }

    void showOwnCounts(const ArmyInfo&) override {
        const int room = armies().getMaxNumByType(ArmyController::kTrapRoom, false, hero());
        m_fortLimitTxt->setString(lang("102143", written::count(armies().getTotalFortNum()), written::count(room)));
        m_fortLimitTxt->setColor(armies().getTotalFortNum() >= room ? palette::red : palette::bone);
    }

    int timeOf(const UnitBill& bill) const override { return isGuideStep({"4073400", "4073500"}) ? 3 : bill.seconds(); }
    std::pair<const char*, const char*> shortageTexts() const override { return {"102180", "102126"}; }
    bool staysOpen() const override { return false; }

    CommandBase* makeRequest(const ArmyInfo& type, int count, bool atOnce, bool buys) override {
        if (atOnce) return new FortStartUseGoldCommand(type.armyId, count);
        return new FortStartCommand(type.armyId, count, buys);
    }

    int m_shownFeature = -1;
    std::vector<CCSafeObject<SoldiersDataSpirte>> m_dataLines;
    CCSafeObject<Node> m_dataNode, m_detailNode;
    CCSafeObject<CCLabelVQ> m_fortLimitTxt, m_detailName, m_detailLabel;
    Timer m_detailTimer{this};
};

// The batch alone, with its time and the price to finish it.
class MakingSoldierView : public ArcPopupBaseView {
public:
    static MakingSoldierView* create(const std::string& armyId, int qid, int buildingId) {
        return make<MakingSoldierView>(armyId, qid, buildingId);
    }
    using ArcPopupBaseView::init;
    bool init(const std::string& armyId, int qid, int buildingId) {
        m_qid = qid;
        m_buildingId = buildingId;
        const ArmyInfo* type = armies().getUnit(armyId);
        if (!type || type->finishTime == 0 || secondsLeft() <= 0) return false;
        if (!ArcPopupBaseView::init(kSpotOnUnit, 1) || !load("MakingSoldierView", {common(17), itemIcons()})) return false;
        m_desLabel->setString(type->getDesc());
        icon(m_soldierNode, type->getIcon(), 320);
        for (int i = 2; i <= 6 && !type->isArmy; ++i)
            m_soldierNode->addChild(ParticleController::createParticle(fmt::format("WeaponsFire_Wood_{}", i), {0, -60}));
        updateTime();
        m_tick.every(1, [this] { updateTime(); });
        return true;
    }

    bool onBackKey() override {
        tellGuide("SO_back");
        closeAllWindows();
        return true;
    }

private:
    BIND_ALL(m_killCDBtn, m_inBtnGoldNum, m_timeTxt, m_timeProgress, m_desLabel, m_soldierNode, killCDClick);

    // The usual curve, but with whole coefficients.
    static int getGoldByTime(int seconds) {
        const auto& curve = data().cdGoldMap;
        const auto whole = [&](const char* key) { return curve.contains(key) ? int(curve.at(key)) : 0; };
        if (seconds <= 0) return 0;
        const float divisor = float(std::max(1, whole("k1"))) * std::pow(float(seconds / 3600.), float(whole("k2") / 100.));
        return std::max(1, int(seconds / double(divisor)));
    }

    int secondsLeft() const {
        const QueueInfo* queue = queues().getQueueInfoById(m_qid);
        return queue && queue->hasJob() ? int(queue->finishTime - data().getWorldTime()) : 0;
    }

    void updateTime() {
        const int left = secondsLeft();
        if (left <= 0) return closeHandle();
        const QueueInfo& queue = *queues().getQueueInfoById(m_qid);
        m_timeProgress->setScaleX(1 - std::min(1.f, float(left / std::max(1., queue.finishTime - queue.startTime))));
        m_inBtnGoldNum->setString(written::count(getGoldByTime(left)));
        m_timeTxt->setString(written::countdown(left));
    }

    void killCDClick() {
        const int price = getGoldByTime(secondsLeft());
        if (!hasGoldOrOffer(price)) return;
        queues().finishNow(m_qid, price, kTrainingStatistics);
        closeHandle();
    }

    void closeHandle() {
        const int buildingId = m_buildingId;
        const bool hasWayBack = popups().getGoBackViewCount() > 0;
        m_tick.stop();
        m_killCDBtn->setEnabled(false);
        popups().goBackPopupView(this);
        if (!hasWayBack) openTraining(buildingId);
    }

    int m_qid = 0, m_buildingId = 0;
    CCSafeObject<ControlButton> m_killCDBtn;
    CCSafeObject<CCLabelVQ> m_inBtnGoldNum, m_timeTxt, m_desLabel;
    CCSafeObject<Node> m_timeProgress, m_soldierNode;
    Timer m_tick{this};
};
}

PopupBaseView* openTraining(int buildingId, int guideValue, bool guideHighlight) {
    if (buildingIds::typeOf(buildingId) == buildingTypes::kTrapWorks)
        return asPanel(ProductionFortView::create(buildingId, guideValue, guideHighlight));
    return asPanel(ProductionSoldiersView::create(buildingId, guideValue, guideHighlight));
}

PopupBaseView* openBatchProgress(int buildingId) {
    const QueueInfo* queue = queues().getQueueInfoById(runningJob(buildingIds::typeOf(buildingId)));
    return queue ? asPanel(MakingSoldierView::create(std::to_string(QueueController::getItemId(queue->key)), queue->qid, buildingId))
                 : nullptr;
}
