#include "buildingRows.h"
#include "Ext/GUI/WindowKit.h"
#include "controller/lua/LuaController.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceInfo.h"
#include "view/allianceservices/allianceservices.h"
#include "view/alliance/alliance.h"
#include <algorithm>

using enum Plot;

constexpr BuildingRow rows[] = {
    // type, plot, sound,            screen,             prefix,      adviser,                job icon,              ready icon, timelines
    {400000, castle, "city_castle", "Base", "Base", "guide_allie_icon.png"},
    {401000, inner, "city_market", "Market", "Mrkt"},
    {402000, inner, "city_embassy", "Embassy", "Embsy"},
    {403000, inner, "city_college", "Institute", "Insttt", "npc_kxj_icon.png", "icon_keji.png", "", {"FadeIn", "", "FadeOut"}},
    {404000, inner, "city_depot", "Depot", "Depot", "guide_messenger_icon.png"},
    {407000, inner, "city_hall", "Headquaters", "HQ", "hero0_bust_icon.png"},
    {410000, field, "city_military", "Shelter", "Shelter", "guide_allie_icon.png"},
    {411000, field, "city_hospital", "Hospital", "Hospital", "guide_allie_icon.png", "icon_hospital.png"},
    {412000, field, "city_mithril", "Alloymine", "Alloymine"},
    {413000, field, "city_wood", "Oilwell", "Oilwell"},
    {414000, field, "city_iron", "Steelmill", "Steelmill"},
    {415000, field, "city_farm", "Farm", "Farm"},
    {416000,
     inner,
     "city_fortress",
     "Militaryfactory",
     "MilFct",
     "hero0_bust_icon.png",
     "icon_xianjing.png",
     "icon_trap.png",
     {"TrainingLoop", "FadeOut", "TrainingFadeOut"}},
    {417000, inner, "city_watchtower", "Radar", "Radar", "guide_allie_icon.png"},
    {418000, inner, "city_turret", "Tower", "Tower"},
    {419000, inner, "city_walls", "Walls", "Walls", "hero0_bust_icon.png"},
    {423000,
     inner,
     "city_barrack",
     "Warriorcamp",
     "WrrCamp",
     "hero1_bust_icon.png",
     "icon_bubing.png",
     "shangBing.png",
     {"FadeIn", "FadeOut", "TrainingFadeOut"}},
    {424000,
     inner,
     "city_stable",
     "Vehiclefactory",
     "VhclFct",
     "npc_qb_icon.png",
     "icon_qibing.png",
     "shangBing.png",
     {"animation", "Default Timeline", "TrainingFadeOut"}},
    {425000,
     inner,
     "city_range",
     "Shootercamp",
     "ShtrCamp",
     "npc_qb_icon.png",
     "icon_gongbing.png",
     "shangBing.png",
     {"FadeIn", "FadeOut", "TrainingFadeOut"}},
    {426000,
     inner,
     "city_chariot",
     "",
     "",
     "npc_qb_icon.png",
     "icon_sangshibing.png",
     "shangBing.png",
     {"TrainingLoop", "FadeOut", "TrainingFadeOut"}},
    {427000, inner, "city_drill", "Logisticsservice", "Lgstsvc", "hero1_bust_icon.png"},
    {428000, inner, "city_wishing", "Assistancecenter", "Asstcntr"},
    {429000,
     inner,
     "city_blacksmith",
     "",
     "",
     "",
     "icon_forging02.png",
     "icon_forging01.png",
     {"TrainingLoop", "FadeOut", "TrainingFadeOut"}},
    {430000, inner, "city_building", "", "", "", "icon_chilun.png", "", {"FadeIn", "FadeOut", "TrainingFadeOut"}},
    {450000, inner, "city_drill"},
    {460000, inner, "city_drill", "Cafeteria", "Caf", "guide_infantry_icon.png"},
    {461000, inner, "", "Prison", "Prison"},
    {462000, inner, "city_building", "", "", "", "icon_alive.png"},
    {464000, field, "city_castle"},
    {467000, inner, "city_building", "", "", "", "icon_bubing.png", "2_missileIcon.png"},
    {470000, inner, "city_building", "", "", "", "icon_hospital.png", "", {"", "", "FadeOut"}},
    {471000, inner, "city_building", "", "", "", "icon_guyongbing.png"},
};

const BuildingRow& buildingRow(int type) {
    static constexpr BuildingRow plain;
    const BuildingRow* row = std::ranges::find(rows, type, &BuildingRow::type);
    return row != std::end(rows) ? *row : plain;
}

// clang-format off
constexpr BoostRow boosts[] = {
    {412000, 1, 1, 200030, 3},   {413000, 0, 15, 200027, 3},  {414000, 2, 2, 200029, 3},
    {415000, 3, 16, 200028, 3},  {464000, 22, 22, 200033, 3}, {470000, 0, 0, 200049, 5},
};
// clang-format on

const BoostRow* boostRow(int type) {
    const BoostRow* row = std::ranges::find(boosts, type, &BoostRow::type);
    return row != std::end(boosts) ? row : nullptr;
}

void openAllianceRewards() {
    const PlayerInfo& player = *GlobalData::shared()->playerInfo;
    const AllianceInfo& alliance = *player.allianceInfo;
    if (player.isInAlliance())
        openAllianceSign(alliance.allianceActiveRewardNum > 0         ? 0
                         : alliance.allianceWageNum > 0               ? 1
                         : alliance.allianceContributionRewardNum > 0 ? 2
                                                                      : 0);
    else openAllianceLobby();
}

void openRescue() {
    auto* view = dynamic_cast<PopupBaseView*>(LuaController::getInstance()->showRescueView());
    if (!view) return;
    view->setTitleName(lang("190027"));
    openPanel(view);
}
