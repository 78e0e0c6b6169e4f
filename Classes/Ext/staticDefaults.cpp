#include "staticDefaults.h"
#include <string_view>
#include <unordered_set>

// The names that windows, buildings and map objects pass to the tracker.
static const std::unordered_set<std::string_view>& knownScreens() {
    static const std::unordered_set<std::string_view> names = {
        "BlockFnctnl", "Base", "Warriorcamp", "Shootercamp", "Vehiclefactory", "Pop_ClctInf", "Pop_ClctShtr", "Pop_ClctVeh", "Militaryfactory",
        "Depot", "Institute", "Embassy", "Market", "Headquaters", "Logisticsservice", "Cafeteria", "Pop_Cafe", "Walls", "Radar", "Tower",
        "Eventcenter", "Assistancecenter", "Pop_Asstnt", "Nationalflag", "HnSBoard", "CharacterQuest", "CharacterCommander", "BoardTroops",
        "Playground", "Hospital", "Shelter", "Farm", "Oilwell", "Steelmill", "Alloymine", "Pop_RsrcFood", "Pop_RsrcFuel", "Pop_RsrcSteel",
        "Pop_RsrcAlloy", "BlockRsrc", "Unlockarea", "Prison", "BoardRsrc", "Speakers", "Zombie", "BuildQ1", "BuildQ2", "Quest", "QuestGetrwrds",
        "World", "HnSQmark", "Field", "PCity", "AllyPCity", "OthPCity", "RsrcDiamondmine", "RsrcFarm", "RsrcOilwell", "RsrcSteelmill",
        "RsrcAlloymine", "Zombieherd", "Ruin", "PMarchCmdr", "OthPMarchCmdr", "PMarch", "PScoutMarch", "PGatherMarch", "OthPMarch",
        "ZombieMarch", "PTroop", "AllyPTroop", "OthPTroop", "Favorite", "Map", "Distmark", "Home", "Dialog", "PInfo", "Rsrcbar", "Power", "VIP",
        "Buydiamond", "Chat", "Alliancehelp", "Mail", "Alliance", "Allianceinvitation", "Gift", "Alert", "Fire", "Base_Citybuff",
        "Base_Cityinfo", "Base_Upgrade", "Base_AccDmd", "Base_AccItm", "Base_Detail", "WrrCamp_Train", "WrrCamp_Upgrade", "WrrCamp_AccDmd",
        "WrrCamp_AccItm", "WrrCamp_Detail", "ShtrCamp_Train", "ShtrCamp_Upgrade", "ShtrCamp_AccDmd", "ShtrCamp_UgpAccItm", "ShtrCamp_Detail",
        "VhclFct_Train", "VhclFct_Upgrade", "VhclFct_AccDmd", "VhclFct_AccItm", "VhclFct_Detail", "MilFct_Craft", "MilFct_Upgrade",
        "MilFct_AccDmd", "MilFct_AccItm", "MilFct_Detail", "Depot_Upgrade", "Depot_AccDmd", "Depot_AccItm", "Depot_Detail", "Insttt_Reserch",
        "Insttt_Upgrade", "Insttt_AccDmd", "Insttt_AccItm", "Insttt_Detail", "Embsy_Reinfrcmnt", "Embsy_Help", "Embsy_Upgrade", "Embsy_AccDmd",
        "Embsy_AccItm", "Embsy_Detail", "Mrkt_Trade", "Mrkt_Upgrade", "Mrkt_AccDmd", "Mrkt_AccItm", "Mrkt_Detail", "HQ_AllncBtl", "HQ_Upgrade",
        "HQ_AccDmd", "HQ_AccItm", "HQ_Detail", "Lgstsvc_Upgrade", "Lgstsvc_AccDmd", "Lgstsvc_AccItm", "Lgstsvc_Detail", "Caf_Serve",
        "Caf_Upgrade", "Caf_AccDmd", "Caf_AccItm", "Caf_Detail", "Walls_Defend", "Walls_Upgrade", "Walls_AccDmd", "Walls_AccItm",
        "Walls_Detail", "Radar_Militaryinfo", "Radar_Upgrade", "Radar_AccDmd", "Radar_AccItm", "Radar_Detail", "Tower_Upgrade", "Tower_AccDmd",
        "Tower_AccItm", "Tower_Detail", "Asstcntr_Wish", "Asstcntr_Upgrade", "Asstcntr_AccDmd", "Asstcntr_AccItm", "Asstcntr_Detail",
        "Hospital_Heal", "Hospital_Upgrade", "Hospital_AccDmd", "Hospital_AccItm", "Hospital_Detail", "Shelter_Upgrade", "Shelter_AccDmd",
        "Shelter_AccItm", "Shelter_Detail", "Farm_Collect", "Farm_BoostDmd", "Farm_BoostItm", "Farm_Upgrade", "Farm_AccDmd", "Farm_AccItm",
        "Farm_Detail", "Oilwell_Collect", "Oilwell_BoostDmd", "Oilwell_BoostItm", "Oilwell_Upgrade", "Oilwell_AccDmd", "Oilwell_AccItm",
        "Oilwell_Detail", "Steelmill_Collect", "Steelmill_BoostDmd", "Steelmill_BoostItm", "Steelmill_Upgrade", "Steelmill_AccDmd",
        "Steelmill_AccItm", "Steelmill_Detail", "Alloymine_Collect", "Alloymine_BoostDmd", "Alloymine_BoostItm", "Alloymine_Upgrade",
        "Alloymine_AccDmd", "Alloymine_AccItm", "Alloymine_Detail", "Prison_Check", "Prison_Upgrade", "Prison_AccDmd", "Prison_AccItm",
        "Prison_Detail", "Field_Telept", "Field_TeleptInvt", "Field_Occupy", "Field_Addbkmk", "PCity_Enter", "PCity_Citybuff",
        "PCity_Mydetails", "Pcity_Addbkmk", "AllyPCity_Reinfrcmnt", "AllyPCity_Rsrchelp", "AllyPCity_Info", "AllyPCity_Addbkmk",
        "OthPCity_Attack", "OthPCity_Scout", "OthPCity_Info", "OthPCity_Declrwar", "OthPCity_Addbkmk", "RsrcDmdmine_Occupy",
        "RsrcDmdmine_Instrctn", "RsrcDmdmine_Addbkmk", "RsrcDmdmine_Recall", "RsrcFarm_Occupy", "RsrcFarm_Instrctn", "RsrcFarm_Addbkmk",
        "RsrcFarm_Recall", "RsrcOilwell_Occupy", "RsrcOilwell_Instrctn", "RsrcOilwell_Addbkmk", "RsrcOilwell_Recall", "RsrcSteelmill_Occupy",
        "RsrcSteelmill_Instrctn", "RsrcSteelmill_Addbkmk", "RsrcSteelmill_Recall", "RsrcAlloymine_Occupy", "RsrcAlloymine_Instrctn",
        "RsrcAlloymine_Addbkmk", "RsrcAlloymine_Recall", "Ruin_Explore", "Ruin_Instrctn", "Ruin_Addbkmk", "PMarchCmdr_Speedup",
        "PMarchCmdr_Recall", "PMarch_Speedup", "PMarch_Recall", "PMarch_Troops", "PScoutMarch_Speedup", "PScoutMarch_Recall",
        "PGatherMarch_Speedup", "PGatherMarch_Recall", "Ptroop_Recall", "Ptroop_Troopdetail", "Ptroop_Instrctn", "AllyPTroop_Info",
        "OthPTroop_Info",
    };
    return names;
}

bool analytics::isKnownScreen(const std::string& name) { return knownScreens().count(name) > 0; }

bool isMolSmsPrice(const std::string& priceText) {
    std::string last = priceText.substr(priceText.find_last_of(' ') + 1);
    for (const char* amount : molSmsAmounts)
        if (last == amount) return true;
    return false;
}

const MonthCardTexts* monthCardTexts(int kind) {
    static constexpr MonthCardTexts texts[] = {
        {"100905", "100913", "100935"}, {"100906", "100914", "100936"}, {"100907", "100915", "100934"}, {"100908", "100916", "100931"},
        {"100909", "100917", "100927"}, {"100910", "100918", "100932"}, {"100911", "100920", "100938"}, {"100912", "100919", "100939"},
    };
    return kind >= 1 && kind <= 8 ? &texts[kind - 1] : nullptr;
}
