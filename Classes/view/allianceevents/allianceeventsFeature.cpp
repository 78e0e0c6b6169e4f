// How this feature plugs in: its part of the init data, its windows.
#include "allianceevents.h"
#include "controller/Features.h"
#include "controller/events/ActivityController.h"
#include "records/allianceevents/AllianceExchangeInfo.h"
#include "records/allianceevents/LaunchCentre.h"

static void readLaunchCentre(Ref* config, Dictionary*) {
    const auto* section = dynamic_cast<Dictionary*>(config);
    if (const Dictionary* conditions = section ? section->getDictionary("unKingdomObj") : nullptr) launchCentre().parse(*conditions);
}
constexpr InitRow allianceEventInit[] = {{20, "dataConfig", readLaunchCentre}};

// Anna's soldiers have held its throne for two minutes.
constexpr const char* kHeldCentre =
    "server lord Anna 16; server for Anna alliance join BAS; server place 606 606 Anna 3; "
    "server event 57026 start; server event 57026 stage; server event 57026 stage; server for Anna units 107000 500; "
    R"(server as Anna world.march {"point": 721201, "soldiers": {"107000": 500}}; wait 150; login)";

constexpr WindowRow allianceEventWindows[] = {
    {"AllianceActBossView", [] { return openWorldBoss(events().anyOfType(4)); }, "server event 57004 start; login"},
    {"AllianceActivityFoolView", [] { return openJesterHunt(events().anyOfType(10)); }, "server event 57010 start; login"},
    {"AllianceActivityRewardView", openSiegeRewards, "server event 57003 start; login"},
    {"AllianceActivityView", openSiege, "server event 57003 start; login"},
    {"AllianceActivityView.running", openSiege, "server event 57003 start; login; server as me monster.siege.start", 12, true},
    {"AllianceExchangePopupView", openGroupPurchase, "server event 57020 start; login", 12, true},
    {"GreatLaunchCenterDetailView", openLaunchCentre, kHeldCentre, 12, true},
};

void registerAllianceEvents() {
    features::add(allianceEventInit);
    features::add(allianceEventWindows);
}
