// How this feature plugs in: its pushes, sections of the init reply, windows, and what others ask of it.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/utils/utilHooks.h"
#include "commands/lord/GeneralCommands.h"
#include "controller/Features.h"
#include "controller/core/RewardController.h"
#include "controller/exploration/PrisonController.h"
#include "controller/lord/GeneralManager.h"
#include "controller/lord/TalentController.h"
#include "controller/lord/TowerTalentController.h"
#include "controller/quests/WhipQuestController.h"
#include "engine/base/convert.h"
#include "history.h"
#include "lord.h"
#include "lordParts.h"
#include "lordWindows.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/exploration/notices.h"
#include "records/fillRecord.h"
#include "records/heroes/HeroState.h"
#include "records/items/itemIds.h"
#include "records/lord/AnniversaryState.h"
#include "records/lord/SkillCDInfo.h"
#include "view/account/account.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/hud/hudIcons.h"
#include "view/store/store.h"

// --- pushes

static void onLeaderExp(Dictionary* params) {
    storeValue(player().exp, params->objectForKey("exp"));
    generals().followPlayer();
    generals().updateGenerals(params->getArray("userGenerals"));
}

// What a hero's skill brought, or cost.
static void onHeroResource(Dictionary* params) {
    if (Array* rewards = params->getArray("reward")) {
        WhipQuestController::getInstance()->setRewardList(rewards);
        if (params->getString("increaseOrDecrease") == "decrease") {
            rewarder().retReward(rewards, true, false);
            postNotification(notice::prisonLoot);
        }
    }
    postNotification(notice::resourcesChanged);
}

static void onHeroScience(Dictionary* params) {
    // One for each star of a stage.
    heroState().stars = params->getInt("skillPointlimit", heroState().stars);
    turretTalents().readPush(*params, abilityGroups::kHeroes);
}

constexpr PushRow lordPushes[] = {
    {"heroscience.init", onHeroScience, true},
    {"plantscience.init", [](Dictionary* params) { turretTalents().readPush(*params, abilityGroups::kTurrets); }, true},
    {"push.hero.resource", onHeroResource},
    {"push.hero.skill.use", [](Dictionary* params) { keepSkillCooldown(*params); }},
    {"push.leader.exp", onLeaderExp},
    {"push.skill.cd", [](Dictionary* params) { generals().refershSkillCDAndEffect(*params); }},
    {"push.skill.use.CollectionOfEmergencySkill", UseSkillCommand::handleSkillPush},
    {"push.skill.use.PlunderSkill", UseSkillCommand::handleSkillPush},
    {"push.skill.use.RushHarvestSkill", UseSkillCommand::handleSkillPush},
    {"push.skill.use.rescue", UseSkillCommand::handleSkillPush},
};

// --- the init reply

static void readGenerals(Ref* section, Dictionary*) {
    auto* list = dynamic_cast<Array*>(section);
    if (!list) return;
    if (GeneralInfo* lord = lordGeneral()) {  // the line was down, and windows may hold his skills
        generals().followPlayer();
        eachDictionary(list, [lord](const Dictionary& entry) {
            if (entry.getString("uuid") == lord->uuid) lord->readSkills(entry);
        });
    } else {
        if (data().newLocalHeroSkillXml) LocalController::shared()->loadNewLocalHeroSkill();
        eachDictionary(list, [&](const Dictionary& entry) { generals().addGeneral(entry); });
    }
    if (const Dictionary* first = list->count() ? list->getDictionary(0) : nullptr)
        eachDictionary(first->getArray("skill"), keepSkillCooldown);
    turretTalents().UpdateTalentLevel();
    generals().resetGeneralSkillEffectValue();
}

static void readYear(Ref* section, Dictionary*) {
    const auto* list = dynamic_cast<Array*>(section);
    const bool isIt = list && list->count() == 1 && CCCommonUtils::checkIsOpenByKey("first_anniversary_switch");
    GlobalData::state<AnniversaryState>().yearDict = isIt ? list->getDictionary(0) : nullptr;
}

constexpr InitRow lordInit[] = {
    {27, "userGenerals", readGenerals},
    {38, "talent", [](Ref*, Dictionary* init) { talents().initController(*init); }},
    {20, "anniversaryData", readYear},
};

constexpr LogoutRow lordLogout[] = {
    {50, GeneralManager::purgeData},
    {50, TalentController::purgeData},
    {50, TowerTalentController::purgeData},
};

// --- windows

static PopupBaseView* sampleReportTree() {
    auto* general = autoreleased(new GeneralInfo());
    general->uuid = "report";
    general->setXMLGeneralInfo("240000");
    return openSkillTree(general, abilityGroups::kWar);
}
static PopupBaseView* topView(void (*open)()) {
    open();
    return popups().getCurrentPopupView();
}

static PopupBaseView* sampleLevelUp() {  // it may have come by itself
    if (PopupBaseView* view = makeLevelUpView()) return asDialog(view);
    return popups().getCurrentPopupView();
}

constexpr const char* kProfileSample =
    "server debuff 7601 7200; server debuff 7602 7200; server debuff 7603 7200; server debuff 7604 7200; login";
constexpr const char* kTreeSample =
    "server learn 610001 3; server learn 610002 1; server learn 610004 2; server points turret 12; server learn 3002200 2; login";
constexpr WindowRow lordWindows[] = {
    {"ChangePicPopupView", openPortraits},
    {"GeneralCustomPicView", openPhotoSources},
    {"GeneralSkillListPopUpView", [] { return openSkillTree(abilityGroups::kGrowth); }, kTreeSample},
    {"GeneralSkillListPopUpView.report", sampleReportTree},
    {"GeneralsPopupViewNew", [] { return openProfile(); }, kProfileSample},
    {"PlayerCoursePopUp", openHistory, "server anniversary; login"},
    {"PlayerInfoBtnPopUpView", [] { return topView([] { openPlayerMenu({.uid = "1", .name = "Marguerite", .allianceRank = 1}); }); }},
    {"QJRolePropertyView", [] { return asPanel(makePropertyView()); }},
    {"RoleInfoView", [] { return openRoleInfo(&player()); }},
    {"ShowPalyerAttackInfoView", [] { return asDialog(makeNumbersView(0)); }},
    {"ShowPalyerAttackInfoView.power", [] { return asDialog(makeNumbersView(1)); }},
    {"TalentPopUpView", openTalents, "server learn 5701 3; server learn 5705 1; login"},
    {"TowerTalentView", [] { return openTowerTalents(); }, kTreeSample},
    {"UserUpgradeView", sampleLevelUp, "server exp 60000"},
    {"VirtualPlayerInfoView", [] { return topView([] { openVirtualProfile("9450"); }); }},
};

// --- what others ask

bool isLordAway() {
    const HeroInfo* lord = ownHero(kLordHero);
    return lord && lord->getHeroState() > HERO_MARCH;
}

bool canLearnTowerTalent() { return lordGeneral() && generals().canLearnNewItem(*lordGeneral(), abilityGroups::kTurrets); }

void registerLord() {
    gameHooks().makeLevelUpView = makeLevelUpView;
    utilHooks().generalEffect = [](int effect) { return generals().getValueByEffect(effect); };
    // For features to come: it never shows.
    addHudIcon(hudIconType::kYearStory,
               {.make = [] { return makeCaptionIcon("history", "PlayerCourseIcon", "79010427"); },
                .tap = [] { openHistory(); },
                .isOn = [] { return false; }});
    addItemWay({.id = itemIds::kNameCard, .use = [](int) { openRenaming(); }});
    addItemWay({.id = itemIds::kPortraitCard, .use = [](int) { openPortraitChoice(); }});
    addItemWay({.type = 3, .type2 = 16, .use = [](int) { openProfile(); }});
    features::add(lordPushes);
    features::add(lordInit);
    features::add(lordLogout);
    features::add(lordWindows);
}
