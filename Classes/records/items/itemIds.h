/*
 * Gives names to the item numbers that code has to know, so that a number is written in one place.
 * The constants take part in no logic here; callers compare them with an item's itemId or look
 * items up by them. As constexpr at namespace scope they belong to each file that includes them,
 * so the header can be included widely without clashes at linking. The numbers must match the
 * configuration's ids.
 */
#pragma once
// Items that more than one file speaks of, in the words that players read.

namespace itemIds {
constexpr int kRandomRelocation = 200001;
constexpr int kRelocation = 200002;
constexpr int kRecallOrder = 200004;
constexpr int kRelocationVoucher = 200005;
constexpr int kRallyRecall = 200006;
constexpr int kAllianceRelocation = 200008;
constexpr int kStateRelocation = 200009;
constexpr int kMergerRelocation = 200453;
constexpr int kLaunchCentreTicket = 200455;

constexpr int kGiftBox = 200010;
constexpr int kLoudspeaker = 200011;
constexpr int kNameCard = 200021;
constexpr int kPortraitCard = 200026;
constexpr int kMovingPermit = 200032;
constexpr int kFreshStart = 200040;
constexpr int kRedPacket = 208016;
constexpr int kPresentForAlly = 208019;

// The boosts aren't one run of numbers: after 200030 come 200033 and 200049, and other items lie
// between, such as the moving permit at 200032. A test by range would take those in.
constexpr int kOilWellBoost = 200027;
constexpr int kFarmBoost = 200028;
constexpr int kSteelMillBoost = 200029;
constexpr int kAlloyMineBoost = 200030;
constexpr int kChipWorksBoost = 200033;
constexpr int kRescueStationBoost = 200049;

constexpr int kRefitParts = 200043;
constexpr int kChip = 200047;
constexpr int kBlueprint = 200048;
constexpr int kForgingOil = 200050;
constexpr int kBuildingStone = 200460;
constexpr int kSteelPlate = 220010;
constexpr int kSpring = 220020;
constexpr int kGem = 221010;

constexpr int kSecondBuilder = 200101;
constexpr int kSecondBuilderVoucher = 200102;

// Speed-ups and packs, by the size of each.
constexpr int kSpeedUp5m = 200200;
// The number doesn't tell the length. ToolInfo::getSpeedUpSeconds reads it from the item's own
// parameters.
constexpr int kSpeedUp15m = 200201;
constexpr int kSpeedUp1h = 200202;
constexpr int kSpeedUp3h = 200203;
constexpr int kSpeedUp8h = 200204;
constexpr int kSpeedUp1d = 200205;
constexpr int kResearchSpeedUp5m = 200215;
constexpr int kMarchSpeedUp5m = 200228;
constexpr int kMarchSpeedUp30m = 200229;
constexpr int kFuel1k = 200300;
constexpr int kFuel10k = 200301;
constexpr int kFuel50k = 200302;
constexpr int kFood1k = 200310;
constexpr int kFood10k = 200311;
constexpr int kFood50k = 200312;

// This one is named by a time, the next by an amount of points.
constexpr int kVip1d = 200374;
constexpr int kVipPoints100 = 200376;
constexpr int kStamina = 200381;
constexpr int kExp = 200382;

// States of the city, and of its marches.
constexpr int kShield8h = 200401;
constexpr int kShield1d = 200402;
constexpr int kGatheringBoost8h = 200411;
constexpr int kReserves20Percent = 200422;
constexpr int kReserves2000 = 200423;
constexpr int kGatheringRush4h = 200427;
constexpr int kEscortContract = 200432;

constexpr int kSmallCrate = 200501;
constexpr int kLockedCrate = 200511;
constexpr int kWelcomeCrate = 200590;
constexpr int kSealedArmyChest = 200741;

// Things to trade.
constexpr int kClockwork = 200601;
constexpr int kToolkit = 200603;
constexpr int kScrap = 200611;
constexpr int kJesterToken = 209174;
constexpr int kSock = 209175;
constexpr int kBagOfSweets = 209176;
constexpr int kMergerToken = 209701;

// For heroes.
constexpr int kFieldNotes = 210031;
constexpr int kDrillManual = 210032;
constexpr int kWarDiary = 210033;
constexpr int kShardOfLind = 210102;
constexpr int kWornBlade = 210201;

// Both ends belong to the range, which takes in kSecondBuilder and kSecondBuilderVoucher, 200101
// and 200102. Compare with >= and <=, or the first or last is lost.
constexpr int kFirstBuilder = 200100, kLastBuilder = 200105;  // each hires one
}
