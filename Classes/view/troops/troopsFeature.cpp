// How this feature plugs in: what the server tells, its windows, and the map's wish for a march.
#include "controller/Features.h"
#include "controller/marches/marchHooks.h"
#include "controller/world/WorldController.h"
#include "records/items/itemIds.h"
#include "records/troops/UnitCost.h"
#include "records/world/place.h"
#include "troops.h"
#include "troopsWindows.h"

// Declared by hand rather than through a header, so a change of its parameters shows only when
// linking.
void registerTroopData();

// The buildings are those of the sample city.
constexpr int kSampleBarracks = buildingIds::of(buildingTypes::kInfantryBarracks, 10),
              kSampleFactory = buildingIds::of(buildingTypes::kVehicleFactory, 8),
              kSampleTrapWorks = buildingIds::of(buildingTypes::kTrapWorks, 16),
              kSampleHospital = buildingIds::of(buildingTypes::kHospital, 19);
// Steps parted by semicolons: 120 of unit 107002, 50 of trap 108001 and the healing of 300 of
// 107000 are asked for, and the login comes last. Rows that show work in progress use it.
constexpr const char* kBatchesRun = "server as me army.add {\"id\": \"107002\", \"num\": 120}; "
                                    "server as me fort.build {\"id\": \"108001\", \"num\": 50}; "
                                    "server as me hospital.cure {\"107000\": 300}; login";
// Gives 700 of unit 107900, then wounds 40 of 107019 and 12 of 107900, so the hospital has more
// than one kind to list.
constexpr const char* kGreatArmy = "server units 107900 700; server wound 107019 40; server wound 107900 12";

// The target is always the tile index of the own city plus 9, whatever targetType claims to be
// there. The fields must stay in the order in which MarchSetUp declares them, as designated
// initializers demand.
static MarchSetUp sampleSetUp(int method, int targetType, int room = 0) {
    return {.target = placeAt(world().getSelfCityIndex() + 9),
            .troopLimit = room,
            .method = method,
            .targetType = targetType,
            .bountyItem = itemIds::kEscortContract};
}

// Each row pairs a name with what opens the window, and some add the steps that prepare the data.
// A suffix after a dot tells apart rows with the same window name. The two SoldierSkillTips rows
// depend on the bound in openRaisedPoint: point 6 lies above it and point 4 on it, so each reaches
// its own card.
constexpr WindowRow troopWindows[] = {
    {"BattleView", [] { return openMarchSetUp(sampleSetUp(-1, kEmptyTile)); }},
    {"BattleView.boss", [] { return openMarchSetUp(sampleSetUp(kRallyMarch, kBossTile)); }, kGreatArmy, 30},
    {"BattleView.reinforce", [] { return openMarchSetUp(sampleSetUp(kReinforceMarch, kCityTile, 1200)); }},
    {"BattleView.zone", [] { return openCityZoneMarch(10003); }},
    {"BountyTroopView", [] { return openMarchSetUp(sampleSetUp(kBountyMarch, kCityTile)); }},
    {"BuildingHospitalPopUpView", [] { return openHospital(kSampleHospital); }},
    {"BuildingHospitalPopUpView.special", [] { return openHospital(kSampleHospital); }, kGreatArmy, 30},
    {"FireSoldierView", [] { return openWoundedDismissal("107000"); }},
    {"FortInfoView", [] { return openUnit("108000", kSampleTrapWorks); }},
    {"HealthingView", [] { return openHospital(kSampleHospital); }, kBatchesRun},
    {"MakingSoldierView", [] { return openBatchProgress(kSampleBarracks); }, kBatchesRun},
    {"MakingSoldierView.traps", [] { return openBatchProgress(kSampleTrapWorks); }, kBatchesRun},
    {"MarchFormationView", [] { return openFormation(1); }},
    {"ProductionFortView", [] { return openTraining(kSampleTrapWorks); }},
    {"ProductionFortView.busy", [] { return openTraining(kSampleTrapWorks); }, kBatchesRun},
    {"ProductionFortView.high", [] { return openTraining(kSampleTrapWorks); }, kGreatArmy, 30},
    {"ProductionSoldiersView", [] { return openTraining(kSampleBarracks); }},
    {"ProductionSoldiersView.busy", [] { return openTraining(kSampleBarracks); }, kBatchesRun},
    {"ProductionSoldiersView.vehicles", [] { return openTraining(kSampleFactory); }, kGreatArmy, 30},
    {"QJSoldierSpeciesPopUp1", [] { return openSkillGroup(kInfantryClass, false); }, kGreatArmy, 30},
    {"QJSoldierSpeciesPopUp2", [] { return openSkillGroup(kInfantryClass, true); }, kGreatArmy, 30},
    {"SoldierInfoView", [] { return openUnit("107003", kSampleBarracks); }},
    {"SoldierInfoView.special", [] { return openUnit("107119", kSampleFactory); }, kGreatArmy, 30},
    {"SoldierShuXingTips", [] { return openRefitGains(kInfantryClass); }, kGreatArmy, 30},
    {"SoldierSkillInfoPopUpView", [] { return openRefitSkill(kInfantryClass, 5); }},
    {"SoldierSkillTips", [] { return openRaisedPoint(kInfantryClass, 6); }, kGreatArmy, 30},
    {"SoldierSkillTips2", [] { return openRaisedPoint(kInfantryClass, 4); }, kGreatArmy, 30},
    {"TransformSoldiersView", [] { return openRefit(kInfantryClass); }},
    {"TransformSoldiersView.far", [] { return openRefit(kVehicleClass); }, kGreatArmy, 30},
    {"TroopsView", openTroops},
    {"TroopsView.great", openTroops, kGreatArmy, 30},
};

// Hands over the data of the troops, then the table of windows, which lives as long as the
// program.
void registerTroops() {
    registerTroopData();
    features::add(troopWindows);
    // Through this hook a march can be set up without including the headers of this feature. It
    // leads straight to openMarchSetUp, so whatever must be checked has to be checked before the
    // call.
    marchHooks().openSetUp = openMarchSetUp;
}
