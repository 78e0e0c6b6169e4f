// What the ring's buttons do.
#include "DozizedoBaseScene.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/tell.h"
#include "FunBuildBtnsView.h"
#include "buildingParts.h"
#include "commands/CommandBase.h"
#include "controller/city/FoodShopController.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/items/ToolController.h"
#include "controller/lua/LuaController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/troops/UnitCost.h"
#include "view/alliance/alliance.h"
#include "view/allianceservices/allianceservices.h"
#include "view/alliancewar/alliancewar.h"
#include "view/city/FunBuildView.h"
#include "view/city/MainCityView.h"
#include "view/cityviews/cityviews.h"
#include "view/equipment/equipment.h"
#include "view/exploration/exploration.h"
#include "view/heroes/heroes.h"
#include "view/marches/marches.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/research/research.h"
#include "view/store/store.h"
#include "view/troops/troops.h"
#include "view/upgrade/BuildUpgradeView.h"
#include "view/upgrade/BuildUpgradeView2.h"
#include "view/upgrade/CityDefenseView.h"

using namespace buildingTypes;

static void report(const std::string& screen) { tracking().changeScreen(screen); }

static bool hasSkins() { return data().skinChangeSwitch; }

const FunBuildBtnsView::Function* FunBuildBtnsView::function(char key) const {
    using W = FunBuildBtnsView;
    static constexpr Function rows[] = {
        // an empty icon: that of the building's resource
        {kHeadquarters, '3', "affairs_icon.png", "102281", nullptr, &W::openCity, nullptr, "Base_Cityinfo"},
        {kHeadquarters, '4', "tile_pop_icon20.png", "102282", nullptr, &W::openBuffs, nullptr, "Base_Citybuff"},
        {kHeadquarters, '6', "icon_decorate.png", "101482", hasSkins, &W::changeSkin, nullptr},
        {kMarket, '3', "alliances_trade.png", "102280", nullptr, &W::trade, nullptr, "Mrkt_Trade"},
        {kEmbassy, '3', "alliances_help.png", "108541", nullptr, &W::showHelp, nullptr, "Embsy_Help"},
        {kEmbassy, '4', "allianceYuanYun.png", "115151", nullptr, nullptr, [](int) { openReinforcements(); }, "Embsy_Reinfrcmnt"},
        {kEmbassy, '6', "allianceGongzi.png", "5000105", nullptr, &W::showRewards, nullptr},
        {kInstitute, '3', "science_icon.png", "102275", nullptr, &W::research, nullptr, "Insttt_Reserch", "science"},
        {kWarRoom, '3', "allianceWar.png", "115190", nullptr, nullptr, [](int) { openAllianceWar(); }, "HQ_AllncBtl"},
        {kHospital, '3', "icon_treatment.png", "102147", nullptr, &W::heal, nullptr, "Hospital_Heal"},
        {kFarm, '3', "icon_jiasu.png", "102293", nullptr, &W::offerBoost, nullptr},
        {kFarm, '4', "", "102292", nullptr, &W::collect, nullptr},
        {kTrapWorks, '3', "icon_trap.png", "102277", nullptr, &W::train, nullptr, "", "soldier"},
        {kRadar, '3', "icon_junshixiangqing.png", "102278", nullptr, nullptr, [](int) { openWatchtower(); }, "Radar_Militaryinfo"},
        {kWall, '3', "cityDef_icon.png", "102140", nullptr, &W::openDefence, nullptr, "Walls_Defend"},
        {kInfantryBarracks, '3', "shangBing.png", "102276", nullptr, &W::train, nullptr, "", "soldier"},
        {kInfantryBarracks, '4', "soldierTransform.png", "109100", nullptr, &W::transform, nullptr},
        {kAssistanceCentre, '3', "icon_sacrifice.png", "102328", nullptr, &W::pray, nullptr, "Asstcntr_Wish"},
        {kArmory, '3', "icon_forging01.png", "77100014", nullptr, nullptr, openForgeOf, "", "forge"},
        {kArmory, '4', "glft003.png", "77100045", nullptr, nullptr, openMaterialsOf},
        {kDiner, '3', "icon_shitang.png", "78000002", nullptr, &W::serveFood, nullptr, "Caf_Serve"},
        {kPrison, '3', "icon_prison.png", "78000102", nullptr, nullptr, [](int prison) { openPrison(prison); }, "Prison_Check"},
        {kCloneLab, '3', "icon_cloneNormal.png", "78000219", nullptr, nullptr, [](int lab) { openClone(lab); }},
        {kMissileSilo, '3', "2_missileIcon.png", "109500", nullptr, nullptr, [](int) { openMissileList(); }},
        {kRescueStation, '3', "icon_jiasu.png", "102293", nullptr, &W::offerBoost, nullptr},
        {kRescueStation, '4', "rescue_icon.png", "102147", nullptr, &W::showRescue, nullptr},
        {kHireCamp, '3', "hireArmy_AllSoldier.png", "171046", nullptr, &W::showHireView, nullptr},
        {kHireCamp, '4', "hireArmy_Hire.png", "171047", nullptr, &W::showAllHired, nullptr},
    };
    const int family = producer(type()) ? kFarm : type() >= kInfantryBarracks && type() <= kZombiePens ? kInfantryBarracks : type();
    for (const Function& row : rows)
        if (row.type == family && row.key == key) return !row.exists || row.exists() ? &row : nullptr;
    return nullptr;
}

void FunBuildBtnsView::startGAScreen(const char* suffix) const {
    const std::string prefix = buildingRow(type()).prefix;
    if (!prefix.empty())
        report(type() == kGunneryRange && suffix == std::string_view("AccItm") ? "ShtrCamp_UgpAccItm" : prefix + "_" + suffix);
}

void FunBuildBtnsView::press(char key) {
    if (!isOpen()) return;
    if (const char guided = std::exchange(m_guideButton, 0); guided && guided != 'h' && key >= '1' && key <= '5') key = guided;
    onHideShadow(true);
    if (!info() || phase() != m_phase) return;  // the ring was a moment behind

    if (key == '1') {
        m_phase == Phase::idle ? upgrade() : finishForGold();
    } else if (key == '2') {
        startGAScreen("Detail");
        m_city->lookAt(m_buildId, kMoveAboveMenu);
        openPanel(FunBuildView::create(m_buildId));
        postGuideStep("BU", type(), "detail");
    } else if (key == '5' || (key == '4' && m_qid2 != QUEUE_NONE)) {
        useItem(key == '5' ? m_qid : m_qid2);
    } else if (key == 'h') {
        m_city->lookAt(m_buildId, kMoveAboveMenu);
        openStationed(m_buildId);
        postGuideStep("BU", type(), "stationed");
    } else if (key == 'm') {
        m_city->lookAt(m_buildId, kMoveCentre);
        openWorkshopOf(m_buildId);
    } else if (const Function* row = function(key)) {
        if (*row->screen) report(row->screen);
        row->act ? (this->*row->act)() : row->open(m_buildId);
        if (*row->guideStep) postGuideStep("BU", type(), row->guideStep);
    }
}

// --- upgrades and speed-ups

void FunBuildBtnsView::upgrade() {
    startGAScreen("Upgrade");
    if (info()->level >= maxBuildLevel(type())) return void(YesNoDialog::showYesDialog(lang("102103")));
    if (!BuildUpgradeView2::isFor(type())) return upFoodShop();
    m_city->lookAt(m_buildId, kMoveAboveMenu);
    openPanel(BuildUpgradeView2::create(m_buildId));
    postGuideStep("BU", type(), "up");
}

void FunBuildBtnsView::research() { openResearch(m_buildId); }

// The plain upgrade window: the diner's, and that of most other buildings.
void FunBuildBtnsView::upFoodShop() {
    m_city->lookAt(m_buildId, kMoveAbovePlate);
    openPanel(BuildUpgradeView::create(m_buildId));
    postGuideStep("BU", type(), "up");
}

static int secondsLeft(const QueueInfo& job) { return int(job.finishTime - data().getWorldTime()); }
static int priceOf(const QueueInfo& job) {
    return job.type == queueTypes::kBuilding && secondsLeft(job) <= QJCommonUtils::getBuildingFreeTime()
               ? 0
               : CCCommonUtils::getGoldByTime(secondsLeft(job));
}

void FunBuildBtnsView::finishForGold() {
    const QueueInfo* job = queues().getQueueInfoById(m_qid);
    if (!job) return;
    const bool busy = m_phase == Phase::busy;
    if (busy) startGAScreen("AccDmd");
    if (priceOf(*job) < 1) return onCostGoldBack(m_buildId, m_qid);
    YesNoDialog::showTime(lang("102283"),
                          CallFunc::create(live([this, id = m_buildId, qid = m_qid] { onCostGoldBack(id, qid); })),
                          secondsLeft(*job),
                          lang("104903").c_str(),
                          busy);
}

void FunBuildBtnsView::onCostGoldBack(int buildId, int qid) {
    const QueueInfo* job = queues().getQueueInfoById(qid);
    if (!job || !job->isBusy(data().getWorldTime())) return;
    const int gold = priceOf(*job);
    if (job->type == queueTypes::kBuilding) buildings().costCD(buildId, "", 1, gold);
    else if (CCCommonUtils::isLackOfGold(gold)) YesNoDialog::gotoPayTips();
    else queues().finishNow(qid, gold);
}

int FunBuildBtnsView::getSPDTypeByBuildingState() const {
    using enum AcceleratePropsView::Kind;
    constexpr std::pair<int, int> kinds[] = {
        {kInstitute, kResearch},
        {kHospital, kHealing},
        {kTrapWorks, kTraps},
        {kInfantryBarracks, kTraining},
        {kVehicleFactory, kTraining},
        {kGunneryRange, kTraining},
        {kZombiePens, kTraining},
        {kHireCamp, kTraining},
        {kArmory, kForging},
        {kMissileSilo, kMissiles},
    };
    if (info()->hasTimer()) return kBuilding;
    const auto* row = std::ranges::find(kinds, type(), &std::pair<int, int>::first);
    return info()->state == buildingState::idle && row != std::end(kinds) ? row->second : 0;
}

// --- boosts

void FunBuildBtnsView::useItem(int qid) {
    if (m_phase != Phase::idle) {
        if (queues().getQueueInfoById(qid)) openPanel(AcceleratePropsView::create(getSPDTypeByBuildingState(), m_buildId, qid));
        return startGAScreen("AccItm");
    }
    const ToolInfo item = tools().getToolInfoById(m_toolItemId);
    if (boostLeft() > 0 || tools().takeLocally(m_toolItemId, 1) == 0) return;
    buildings().boost(*info(), item.uuid)->sendAndRelease();
    CCCommonUtils::flyHintWithDefault(CCCommonUtils::getIcon(std::to_string(m_toolItemId)), "", lang("104909", item.getName()));
    startGAScreen("BoostItm");
}

void FunBuildBtnsView::offerBoost() {
    startGAScreen("BoostDmd");
    if (boostLeft() > 0) return;
    const auto listed = info()->paraTexts.find(booster(type())->pricePara);
    const int price = listed != info()->paraTexts.end() ? toInt(listed->second) : 0;
    auto yes = CallFunc::create([id = m_buildId, price] {
        if (CCCommonUtils::isLackOfGold(price)) YesNoDialog::gotoPayTips();
        else if (FunBuildInfo* building = buildings().getFunbuildById(id)) buildings().boost(*building, "")->sendAndRelease();
    });
    YesNoDialog::showButtonAndGold(
        type() == kRescueStation ? lang("190043") : lang("102294", CCCommonUtils::getResourceNameByType(boostRow(type())->resource)),
        yes,
        lang("confirm").c_str(),
        price);
}

// --- what the buildings are for

void FunBuildBtnsView::collect() {
    buildings().startGetFunBuildProduct(m_buildId);
    startGAScreen("Collect");
}

void FunBuildBtnsView::openBuffs() { openItemStatusList(); }
void FunBuildBtnsView::openCity() { openPanel(MainCityView::create(m_buildId)); }
void FunBuildBtnsView::openDefence() { openPanel(CityDefenseView::create(buildingIds::kWall)); }
void FunBuildBtnsView::changeSkin() { openSkins(); }
void FunBuildBtnsView::trade() { openAllianceMarket(); }
void FunBuildBtnsView::showHelp() { openAllianceHelp(); }
void FunBuildBtnsView::showRewards() { openAllianceRewards(); }
void FunBuildBtnsView::showRescue() { openRescue(); }

void FunBuildBtnsView::serveFood() {
    if (foodShops().isInState()) return tell("78000024");
    foodShops().useFood(info()->uuid);
    postGuideStep("BU", type(), "soldier");
}

void FunBuildBtnsView::heal() { openHospital(m_buildId); }

void FunBuildBtnsView::train() {
    const auto [hint, flag] = std::exchange(m_trainingHints, {});
    openTraining(m_buildId, hint, flag);
}

void FunBuildBtnsView::transform() {
    const int needed = player().baseBuildingLevel;
    if (buildings().getMainCityLv() < needed) toast("109101", std::to_string(needed));
    else openRefit(trainerOfBuilding(type())->soldierClass);
}

void FunBuildBtnsView::pray() {
    m_city->lookAt(m_buildId, kMoveCentre);
    openWishingWell();
}

static void openScripted(Node* view) {
    if (auto* panel = dynamic_cast<PopupBaseView*>(view)) openPanel(panel);
}

void FunBuildBtnsView::showHireView() {
    if (!data().mercenaryBuildingSwitch) tell("171086");
    openScripted(scripting().showHireArmyView());
}

void FunBuildBtnsView::showAllHired() {
    if (data().mercenaryBuildingSwitch) openScripted(scripting().showAllHireSoldiers());
    else tell("171086");
}
