// How this feature plugs in: its windows, and the buttons in the city and on the map that lead to them.
#include "controller/Features.h"
#include "controller/Shows.h"
#include "records/data.h"
#include "territoryKit.h"

static PopupBaseView* openSampleRally() {
    auto* team = autoreleased(new AllianceTeamInfo());
    const double now = data().getWorldTime();
    team->attackUid = player().uid;
    team->attackName = player().name;
    team->attackAAbbr = "IRW";
    team->attackPic = player().pic;
    team->targetName = "Gravedigger";
    team->targetAAbbr = "OWL";
    team->targetUid = "900008";
    team->targetPic = "g033";
    team->targetType = kCityTile;
    team->attackId = world().getSelfCityIndex();
    team->targetId = team->attackId + 12;
    team->mySide = 1;
    team->teamId = "march0";
    team->battleType = AllianceTeamInfo::kOwnRally;
    team->createTime = now - 100;
    team->waitTime = now + 500;
    team->marchTime = now + 900;
    team->currSoldiers = 12400;
    team->maxSoldiers = 25000;
    for (const char* name : {"", "Marguerite"}) {
        auto* troops = autoreleased(new YuanJunInfo());
        troops->uid = *name ? "9" : player().uid;
        troops->uuid = fmt::format("march{}", name);
        troops->name = *name ? name : player().name;
        troops->num = 6200;
        troops->isLeader = !*name;
        troops->startTime = now - 60;
        troops->arrivalTime = *name ? now + 120 : 0;
        team->member.emplace_back(troops);
    }
    return openRallyDetail(team);
}

// The first building of a kind that the map shows, for a window about it.
template <PopupBaseView* (*open)(const WorldCityInfo&)> PopupBaseView* openAtBuilding() {
    for (auto& [index, tile] : world().tiles)
        if (isOneOf(tile.type, {kTerritoryTile, kTerritoryMineTile}) && tile.mainIndex == index &&
            tile.serverId == world().getSelfServerId() && isOwnAlliance(tile.territory.allianceId))
            return open(tile);
    return nullptr;
}

static PopupBaseView* openTerritoryAtHome() { return openTerritory(world().getSelfCityIndex()); }

constexpr const char *kOwnMain = "server territory 6001 2 2; close; wait .5; tap m_homeBG; until WorldMapView 8; wait 2.5",
                     *kEnemyRally = "server rally enemy 300; wait 1";
constexpr WindowRow allianceWarWindows[] = {
    {"AllianceMassTeamView", [] { return openRallySetUp(placeAt(world().getSelfCityIndex() + 12)); }, "", 12, true},
    {"AllianceWarDetailView", openSampleRally, "", 12, true},
    {"AllianceWarResultView", openWarBulletin, "", 12, true},
    {"AllianceWarView", [] { return openAllianceWar(); }, kEnemyRally, 12, true},
    {"AllianceWarView.none", [] { return openAllianceWar(); }, "", 5, true},
    {"QJAddResLayer", openTerritoryStock, "", 12, true},
    {"QJAllianceTerritoryView", openTerritoryAtHome, "", 12, true},
    {"QJAllianceTerritoryView.built", openTerritoryAtHome, "server territory 6001 2 2; wait 1", 12, true},
    {"QJAllianceTerritoryView.station", [] { return openTerritory(world().getSelfCityIndex(), false, 1); }, "", 12, true},
    {"QJDonateResourceView", [] { return openItemGift(200460, 5000); }, "", 12, true},
    {"QJTerritoryFunctionView", [] { return openTerritoryEffects("6001"); }, "", 12, true},
    {"QJTerritoryInformationView", openAtBuilding<openTerritoryInformation>, kOwnMain, 12, true},
    {"QJTerritoryUnlockTipsView", [] { return openTerritoryNeeds("6002"); }, "", 12, true},
    {"YuanJunDetailView", openReinforcements, "", 12, true},
    {"YuanJunTipView", [] { return openReinforceTip(placeAt(world().getSelfCityIndex())); }},
    {"YuanJunView", openReinforcePicker, "", 12, true},
};

// The bulletin's rows, by the name that they have where nothing opens them.
constexpr ShowRow allianceWarShows[] = {{"ActivityRewardCell", [] { return openWarBulletin() != nullptr; }}};

void registerTerritories();

void registerAllianceWar() {
    features::add(allianceWarWindows);
    features::add(allianceWarShows);
    registerTerritories();
    addTerritoryPopups();
}
