#pragma once
// What science, skills, equipment and states may raise or lower: the effects and the states that more than one file speaks of.

namespace effectIds {
constexpr int kMarchSizePercent = 8;
constexpr int kHiddenPercent = 38;  // of what the Depot hides
constexpr int kFuelOutput = 50;
constexpr int kAlloyOutput = 51;
constexpr int kSteelOutput = 52;
constexpr int kFoodOutput = 53;
constexpr int kSilverOutput = 54;
constexpr int kMarchSize = 56;
constexpr int kMarchSpeed = 60;
constexpr int kFoodSaved = 64;
constexpr int kGathering = 65;
constexpr int kTraining = 66;
constexpr int kBuildingSpeed = 68;
constexpr int kHidden = 72;  // what the Depot hides
constexpr int kLoad = 78;
constexpr int kTrapRoom = 88;
constexpr int kStaminaSpeed = 106;
constexpr int kCheaperHealing = 108;
constexpr int kDefence = 125;
constexpr int kSoldierBatch = 131;
constexpr int kStorage = 132;
constexpr int kLowerTradeTax = 139;
constexpr int kTradeLoad = 140;
constexpr int kReinforcementRoom = 141;
constexpr int kHelpSeconds = 142;
constexpr int kRallySize = 143;  // soldiers in a rally, and in a garrison
constexpr int kTrapBatch = 162;
constexpr int kReinforcementSize = 171;
constexpr int kScientistCosts = 199;
constexpr int kFreeResearchTime = 221;
constexpr int kFreeBuildingTime = 222;
constexpr int kMoreFreeResearchTime = 232;
constexpr int kGoldFactor = 243;
constexpr int kRescueRoom = 254;  // counts both as an amount and as per cent
constexpr int kAlliancePlaces = 500;
constexpr int kGatheringLoad = 651;
constexpr int kInfantryAttack = 801;
constexpr int kArmLoad = 1300;  // of all soldiers; plus "arm" it is a kind's own
}

namespace stateIds {
constexpr int kFirstShield = 500000;
constexpr int kNewcomersShield = 500004;  // the last of the shields
constexpr int kPlainCity = 500536;
constexpr int kAirDefence = 500900;  // no missile hits
constexpr int kNoPlunder = 501051;
constexpr int kDoubleGold = 503219;
}
