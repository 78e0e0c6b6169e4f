#include "buildingRows.h"
#include "Ext/GUI/WindowKit.h"
#include "controller/lua/LuaController.h"
#include "records/alliance/AllianceInfo.h"
#include "records/city/buildingTypes.h"
#include "records/data.h"
#include "view/alliance/alliance.h"
#include "view/allianceservices/allianceservices.h"
#include <algorithm>

using namespace buildingTypes;
using enum Plot;

// clang-format off
constexpr BuildingRow rows[] = {
    // type,            plot,   sound,             screen,             prefix,     adviser,                job icon,               ready icon,           timelines
    {kHeadquarters,     castle, "city_castle",     "Base",             "Base",     "guide_allie_icon.png"},
    {kMarket,           inner,  "city_market",     "Market",           "Mrkt"},
    {kEmbassy,          inner,  "city_embassy",    "Embassy",          "Embsy"},
    {kInstitute,        inner,  "city_college",    "Institute",        "Insttt",   "npc_kxj_icon.png",     "icon_keji.png",        "",                   {"FadeIn", "", "FadeOut"}},
    {kDepot,            inner,  "city_depot",      "Depot",            "Depot",    "guide_messenger_icon.png"},
    {kWarRoom,          inner,  "city_hall",       "Headquaters",      "HQ",       "hero0_bust_icon.png"},
    {kSoldierCamp,      field,  "city_military",   "Shelter",          "Shelter",  "guide_allie_icon.png"},
    {kHospital,         field,  "city_hospital",   "Hospital",         "Hospital", "guide_allie_icon.png", "icon_hospital.png"},
    {kAlloyMine,        field,  "city_mithril",    "Alloymine",        "Alloymine"},
    {kOilWell,          field,  "city_wood",       "Oilwell",          "Oilwell"},
    {kSteelMill,        field,  "city_iron",       "Steelmill",        "Steelmill"},
    {kFarm,             field,  "city_farm",       "Farm",             "Farm"},
    {kTrapWorks,        inner,  "city_fortress",   "Militaryfactory",  "MilFct",   "hero0_bust_icon.png",  "icon_xianjing.png",    "icon_trap.png",      {"TrainingLoop", "FadeOut", "TrainingFadeOut"}},
    {kRadar,            inner,  "city_watchtower", "Radar",            "Radar",    "guide_allie_icon.png"},
    {kWatchtower,       inner,  "city_turret",     "Tower",            "Tower"},
    {kWall,             inner,  "city_walls",      "Walls",            "Walls",    "hero0_bust_icon.png"},
    {kInfantryBarracks, inner,  "city_barrack",    "Warriorcamp",      "WrrCamp",  "hero1_bust_icon.png",  "icon_bubing.png",      "shangBing.png",      {"FadeIn", "FadeOut", "TrainingFadeOut"}},
    {kVehicleFactory,   inner,  "city_stable",     "Vehiclefactory",   "VhclFct",  "npc_qb_icon.png",      "icon_qibing.png",      "shangBing.png",      {"animation", "Default Timeline", "TrainingFadeOut"}},
    {kGunneryRange,     inner,  "city_range",      "Shootercamp",      "ShtrCamp", "npc_qb_icon.png",      "icon_gongbing.png",    "shangBing.png",      {"FadeIn", "FadeOut", "TrainingFadeOut"}},
    {kZombiePens,       inner,  "city_chariot",    "",                 "",         "npc_qb_icon.png",      "icon_sangshibing.png", "shangBing.png",      {"TrainingLoop", "FadeOut", "TrainingFadeOut"}},
    {kLogisticsService, inner,  "city_drill",      "Logisticsservice", "Lgstsvc",  "hero1_bust_icon.png"},
    {kAssistanceCentre, inner,  "city_wishing",    "Assistancecenter", "Asstcntr"},
    {kArmory,           inner,  "city_blacksmith", "",                 "",         "",                     "icon_forging02.png",   "icon_forging01.png", {"TrainingLoop", "FadeOut", "TrainingFadeOut"}},
    {kWorkshop,         inner,  "city_building",   "",                 "",         "",                     "icon_chilun.png",      "",                   {"FadeIn", "FadeOut", "TrainingFadeOut"}},
    {450000,            inner,  "city_drill"},
    {kDiner,            inner,  "city_drill",      "Cafeteria",        "Caf",      "guide_infantry_icon.png"},
    {kPrison,           inner,  "",                "Prison",           "Prison"},
    {kCloneLab,         inner,  "city_building",   "",                 "",         "",                     "icon_alive.png"},
    {kChipWorks,        field,  "city_castle"},
    {kMissileSilo,      inner,  "city_building",   "",                 "",         "",                     "icon_bubing.png",      "2_missileIcon.png"},
    {kRescueStation,    inner,  "city_building",   "",                 "",         "",                     "icon_hospital.png",    "",                   {"", "", "FadeOut"}},
    {kHireCamp,         inner,  "city_building",   "",                 "",         "",                     "icon_guyongbing.png"},
};
// clang-format on

const BuildingRow& buildingRow(int type) {
    static constexpr BuildingRow plain;
    const BuildingRow* row = std::ranges::find(rows, type, &BuildingRow::type);
    return row != std::end(rows) ? *row : plain;
}

constexpr BoostRow boosts[] = {
    {kAlloyMine, 1, 1},
    {kOilWell, 0, 15},
    {kSteelMill, 2, 2},
    {kFarm, 3, 16},
    {kChipWorks, 22, 22},
};

const BoostRow* boostRow(int type) {
    const BoostRow* row = std::ranges::find(boosts, type, &BoostRow::type);
    return row != std::end(boosts) ? row : nullptr;
}

void openAllianceRewards() {
    const AllianceInfo& alliance = *player().allianceInfo;
    if (player().isInAlliance())
        openAllianceSign(alliance.allianceActiveRewardNum > 0         ? 0
                         : alliance.allianceWageNum > 0               ? 1
                         : alliance.allianceContributionRewardNum > 0 ? 2
                                                                      : 0);
    else openAllianceLobby();
}

void openRescue() {
    auto* view = dynamic_cast<PopupBaseView*>(scripting().showRescueView());
    if (!view) return;
    view->setTitleName(lang("190027"));
    openPanel(view);
}
