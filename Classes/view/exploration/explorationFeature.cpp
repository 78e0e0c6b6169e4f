// How this feature plugs in: its sections of the init reply and its windows.
#include "Ext/GUI/uiHooks.h"
#include "controller/Features.h"
#include "controller/Shows.h"
#include "controller/city/FunBuildController.h"
#include "controller/exploration/CloneController.h"
#include "controller/exploration/ExploreQuestController.h"
#include "controller/exploration/HelicopterController.h"
#include "controller/exploration/PrisonController.h"
#include "controller/mail/MailController.h"
#include "controller/mail/mailWindowRows.h"
#include "exploration.h"
#include "records/fillRecord.h"
#include "view/city/BuildingTimer.h"
#include "view/mail/sampleMail.h"
#include "view/stages/defence.h"

static void readPrison(Ref* effects, Dictionary*) {
    eachDictionary(effects, [](const Dictionary& effect) { prison().initData(effect); });
}
static void readMissions(Ref* section, Dictionary*) {
    if (auto* panel = dynamic_cast<Dictionary*>(section)) exploreQuests().readPanel(*panel);
}
constexpr InitRow explorationInit[] = {{25, "effectArr", readPrison}, {47, "helicopter_info", readMissions}};

constexpr MailWindowRow explorationMails[] = {{mailType::expedition, makeExpeditionReport}};

static PopupBaseView* openCloneLab() { return openClone(buildings().getMaxLvBuildByType(buildingTypes::kCloneLab)); }
constexpr auto openReport = openSampleMail<mailType::expedition, makeExpeditionReport>;

constexpr WindowRow explorationWindows[] = {
    {"CloneView", openCloneLab, "server execute 240031; server capture 240033; wait 1", 16, true},
    {"ExplorePopUpView", openReport, "server lord Anna 12; server report explore 1 Anna; wait 1"},
    {"ExploreQuestNewView", openMissions},
    {"PrisonView", [] { return openPrison(buildings().getMaxLvBuildByType(buildingTypes::kPrison)); }, "", 16, true},
    {"QJDiscoverLayer", [] { return openSampleDiscovery(true); }, "server station camp; wait 1"},
    {"QJDiscoverSmallLayer", [] { return openSampleDiscovery(false); }, "server station camp; wait 1"},
    {"RescuePopUpView", openHeroRescue},
    {"ZombieAttackWin", openHordeResult, "server zombies 9432 1; wait 3"},
};
constexpr ShowRow explorationShows[] = {{"QJMusicZombieIcon", showMusicZombie}};

Node* makeHeroTimer(int buildingType) {
    constexpr BuildingTimerLook ofPrison{"PrisonState", [] { return prison().getCountDownTime(); }},
        ofLab{"CloneState", clones::getCountDownTime, clones::partDone};
    return buildingType == buildingTypes::kPrison     ? BuildingTimer::create(ofPrison)
           : buildingType == buildingTypes::kCloneLab ? BuildingTimer::create(ofLab)
                                                      : nullptr;
}

void registerExploration() {
    features::add(explorationInit);
    features::add(explorationWindows);
    features::add(explorationShows);
    addMailWindows(explorationMails);
    addDiscoveryPopups();
    uiHooks().goldForExploration = HelicopterController::priceOf;
}
