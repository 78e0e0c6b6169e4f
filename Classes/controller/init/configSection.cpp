// "dataConfig": the server's rules and switches. A new one is a member in SwitchState.h and a row here.
#include "Ext/CCDevice.h"
#include "Ext/CrashController.h"
#include "Ext/LocalController.h"
#include "Ext/utils/timeUtils.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/chat/ChatShieldInfo.h"
#include "records/equipment/MaterialMakeInfo.h"
#include "records/heroes/HeroState.h"
#include "sections.h"

using G = GlobalData;

// The choice matters because the config is read into records that may hold values already: keeps
// lets an earlier value survive, while resets overwrites it.
enum class Absent { keeps, resets };  // what a missing value does to the member

// One row of a table that ties a top-level key to a member. Without a fourth entry the member
// keeps its value when the key is missing, the reverse of the default in PartRule.
template <class T> struct Rule {
    const char* key;
    Member<T> member;
    Convert convert = nullptr;
    Absent absent = Absent::keeps;
};
// The reset applies only inside a section that is there. If the whole section is missing,
// applyRules skips the row and the member keeps its value, whatever absent says.
template <class T> struct PartRule {  // a value inside a key's dictionary: once that is there, missing parts are 0
    const char* key;
    const char* part;
    Member<T> member;
    Convert convert = nullptr;
    Absent absent = Absent::resets;
};

// Tries the given value first. Only if storeField reports that nothing was stored, and the row
// asks for a reset, does a second store run with an empty text. It goes through the same
// converter, so a member's converter also decides what its reset value is.
template <class T> static void applyRule(T& target, Member<T> member, Convert convert, Absent absent, Ref* value) {
    // Built once for each record type and shared by later calls, so a reset does not allocate a
    // new object.
    static const auto nothing = CCSafeObject<String>::adopt(new String());
    if (!storeField(target, Field<T>{"", member, convert}, value) && absent == Absent::resets)
        storeField(target, Field<T>{"", member, convert}, nothing);
}
// Rows run in table order, each with its own lookup, so one key may stand in several rows and feed
// several members.
template <class T, size_t N> static void applyRules(T& target, const Rule<T> (&rules)[N], const Dictionary& config) {
    for (auto& rule : rules) applyRule(target, rule.member, rule.convert, rule.absent, config.objectForKey(rule.key));
}
// The section is looked up again for each row, so rows of the same key need not stand together. A
// missing section leaves the defaults that readConfig set beforehand.
template <class T, size_t N> static void applyRules(T& target, const PartRule<T> (&rules)[N], const Dictionary& config) {
    for (auto& rule : rules)
        if (Dictionary* section = config.getDictionary(rule.key))
            applyRule(target, rule.member, rule.convert, rule.absent, section->objectForKey(rule.part));
}

// A value that reads as 0 becomes 6, while any other number passes unchanged: 4 stays 4.
static double sixForNone(const ValueObject& value) { return value.intValue() ? value.intValue() : 6; }
// The member receives the outcome of the version check as 1 or 0, not the version text itself.
static double versionPassed(const ValueObject& version) { return CCCommonUtils::checkVersion(version.getText()); }

// "mercenary_building_switch" stands here twice on purpose of its two members: when the key is
// missing, openMercenary keeps its value and mercenaryBuildingSwitch is reset. The helicopter row
// has its own test because only 1 and above count as on, so a negative number means off.
constexpr Rule<G> switches[] = {
    {"beginner_move", &G::beginnerMoveLevel},
    {"building_button_enlarge", &G::buildingButtonEnlarge, notZero},
    {"chatShieldMax", &G::chatShieldMax},
    {"cityDefInterval", &G::cityDefInterval, nullptr, Absent::resets},
    {"clone_switch", &G::cloneSwitch, notZero},
    {"cross_move_allow_hour", &G::teleportLimitTime},
    {"exchange_switch", &G::exchangeSwitch, notZero, Absent::resets},
    {"execute_switch", &G::executeSwitch, notZero},
    {"four_kind_speedup_switch", &G::fourKindSpeedupSwitch},
    {"freeSpdT", &G::freeSpeedUpTime, nullptr, Absent::resets},
    {"googlenode_switch", &G::googleNodeVisible, notZero, Absent::resets},
    {"helicopter_switch", &G::helicopterSwitch, [](const ValueObject& value) { return double(value.intValue() >= 1); }},
    {"heroEntry", &G::heroEntry},
    {"hero_botton_switch", &G::heroButtonSwitch},
    {"heroactivitybuildinglevel", &G::heroActivityBuildingLevel},
    {"mercenary", &G::mercenary},
    {"mercenary_building_switch", &G::openMercenary, notZero},
    {"mercenary_building_switch", &G::mercenaryBuildingSwitch, notZero, Absent::resets},
    {"monthly_card_switch", &G::monthlyCardSwitch, notZero},
    {"national_flag_symbol", &G::nationalFlagSymbol},
    {"newSkillSwitch", &G::newSkillSwitch, nullptr, Absent::resets},
    {"new_hero_switch", &G::newHeroSwitch, notZero},
    {"new_player_guide_switch", &G::newPlayerGuideSwitch, notZero, Absent::resets},
    {"new_profile_switch", &G::newProfileSwitch},
    {"new_science_switch", &G::newScienceSwitch, notZero, Absent::resets},
    {"newbie_mail_optimize", &G::newbieMailOptimize, notZero, Absent::resets},
    {"open_cdcode", &G::openCdcode, notZero},
    {"paypal_switch", &G::paypalSwitch, isOne},
    {"quickEndBattle", &G::quickEndBattle, nullptr, Absent::resets},
    {"red_packet_switch", &G::redPacketSwitch, isOne, Absent::resets},
    {"reportShareGold", &G::reportShareGold},
    {"shield_base_2", &G::shieldBase2},
    {"shorten_enforce_guide_switch", &G::shortenEnforceGuide, notZero, Absent::resets},
    {"skin_change_switch", &G::skinChangeSwitch, notZero, Absent::resets},
    {"task_phone", &G::taskPhone, notZero, Absent::resets},
    {"td_switch", &G::tdSwitch, notZero},
    {"teamMarchStartTime", &G::teamMarchStartTime},
    {"transfer_limit", &G::transResForbiddenSwith, isOne},
    {"vplayerProtect", &G::vplayerProtect, notZero},
};

// Rows that name Absent::keeps, such as "event_pop" k1 and k2, hold their old value even when the
// section came without that part. The "cd_cost" section is read a second time by readTimePrices,
// which pairs its parts with those of "cd_time".
constexpr PartRule<G> switchParts[] = {
    {"account", "k1", &G::accountK1},
    {"cd_cost", "k1", &G::cdCostK1},
    {"cd_cost", "k2", &G::cdCostK2},
    {"cd_cost", "k3", &G::cdCostK3},
    {"cd_cost", "k4", &G::cdCostK4},
    {"essence", "k1", &G::essenceK1},
    {"essence", "k2", &G::essenceK2},
    {"essence", "k3", &G::essenceK3},
    {"event_pop", "k1", &G::eventPopK1, nullptr, Absent::keeps},
    {"event_pop", "k2", &G::eventPopK2, nullptr, Absent::keeps},
    {"event_pop", "k3", &G::eventPopK3, sixForNone},
    {"facebook_gift", "k7", &G::facebookGiftK7},
    {"function_on", "k5", &G::functionOnK5},
    {"function_on", "k11", &G::functionOnK11},
    {"function_on2", "k10", &G::canUploadPictures, isOne},
    {"function_on3", "k4", &G::chatTrumpetOn},
    {"function_on3", "k7", &G::functionOn3K7, isOne},
    {"function_on3", "k8", &G::functionOn3K8, isOne},
    {"function_on8", "k9", &G::functionOn8K9, versionPassed},
    {"function_on8", "k10", &G::functionOn8K10, versionPassed},
    {"function_on8", "k11", &G::functionOn8K11, versionPassed},
    {"init_appsflyer_opt", "k1", &G::appsflyerOpt},
    {"invite_cost", "k1", &G::inviteCost},
    {"mail", "k1", &G::mailMaxK1},
    {"mail", "k2", &G::mailK2},
    {"mail", "k3", &G::mailMaxK3},
    {"on_other", "k1", &G::onOtherK1},
    {"physical", "k1", &G::physicalK1},
    {"physical", "k2", &G::physicalK2},
    {"physical", "k3", &G::physicalK3},
    {"physical", "k4", &G::physicalK4},
    {"player_max", "k1", &G::playerMaxK1},
    {"player_max", "k2", &G::playerMaxK2},
    {"player_max", "k3", &G::playerMaxK3},
    {"player_max", "k6", &G::playerMaxK6},
    {"ranking", "k3", &G::rankingK3},
    {"serverConfig", "feed_maxCount", &G::feedMaxCount},
    {"set_join_alliance_limit", "k1", &G::joinAllianceLimitK1},
    {"set_join_alliance_limit", "k2", &G::joinAllianceLimitK2},
    {"special_arms", "k2", &G::specialArmsK2, nullptr, Absent::keeps},
    {"trooptranConfig", "k3", &G::trooptranK3, nullptr, Absent::keeps},
};

// A table of its own, since each row points into GeneralConfig rather than GlobalData.
// "hero_number" has only k1 to k3 here: its k4 is a list in text form, which readHeroTables
// splits.
constexpr PartRule<GeneralConfig> generalParts[] = {
    {"ability_cost", "k1", &GeneralConfig::abilityCostK1},
    {"ability_cost", "k2", &GeneralConfig::abilityCostK2},
    {"ability_cost", "k3", &GeneralConfig::abilityCostK3},
    {"flush_hero", "k1", &GeneralConfig::flushHeroK1},
    {"flush_hero", "k2", &GeneralConfig::flushHeroK2},
    {"flush_hero", "k3", &GeneralConfig::flushHeroK3},
    {"hero", "k1", &GeneralConfig::heroK1},
    {"hero", "k2", &GeneralConfig::heroK2},
    {"hero", "k3", &GeneralConfig::heroK3},
    {"hero", "k4", &GeneralConfig::heroK4},
    {"hero", "k5", &GeneralConfig::heroK5},
    {"hero_max", "k1", &GeneralConfig::heroMax},
    {"hero_number", "k1", &GeneralConfig::heroNumberK1},
    {"hero_number", "k2", &GeneralConfig::heroNumberK2},
    {"hero_number", "k3", &GeneralConfig::heroNumberK3},
    {"hero_soulstone", "k1", &GeneralConfig::heroSoulstoneK1},
    {"hero_soulstone", "k2", &GeneralConfig::heroSoulstoneK2},
    {"hero_soulstone", "k3", &GeneralConfig::heroSoulstoneK3},
    {"hero_soulstone", "k4", &GeneralConfig::heroSoulstoneK4},
    {"hero_up", "k1", &GeneralConfig::heroUpK1},
    {"hero_up", "k2", &GeneralConfig::heroUpK2},
    {"hero_up", "k3", &GeneralConfig::heroUpK3},
    {"hero_up", "k4", &GeneralConfig::heroUpK4},
};

// Plain top-level keys that use the keeps default, so a config without one of them leaves the
// world's earlier value in force.
constexpr Rule<WorldConfig> worldRules[] = {
    {"boss_decr", &WorldConfig::bossEnergyCost},
    {"monster_decr", &WorldConfig::monsterEnergyCost},
    {"resKey", &WorldConfig::resKeyLevel},
};

// Describes a section whose parts fill the consecutive slots of one int list. The order of the
// names decides the slot, not the number inside the name.
struct ListRule {
    const char* key;
    // Names are separated by single spaces. There must be at least as many as the list has slots,
    // because readConfig runs over the slots and takes the name at the same index.
    const char* parts;
    // Returns a view into the record, so writing through it changes the record itself. A function
    // is needed because some lists sit directly in GlobalData and others inside its worldConfig.
    std::span<int> (*list)(G& data);
};
// "alliance_cost" shows that slots follow position: it has no k4, so k5 lands in slot 3, k6 in
// slot 4 and k7 in slot 5.
constexpr ListRule lists[] = {
    {"alliance_cost", "k1 k2 k3 k5 k6 k7", [](G& data) { return std::span<int>(data.allianceCost); }},
    {"alliance_science", "k1 k2 k3 k4 k5 k6 k7 k8 k9 k10 k11 k12", [](G& data) { return std::span<int>(data.allianceScience); }},
    {"goldmine_fb", "k1 k2 k3 k4", [](G& data) { return std::span<int>(data.goldmineFb); }},
    {"resources_weight", "k1 k2 k3 k4 k5 k6 k7", [](G& data) { return std::span<int>(data.resourcesWeight); }},
    {"world_alliancewar", "k1 k2", [](G& data) { return std::span<int>(data.worldAllianceWar); }},
    {"world_fire1", "k1 k2 k3 k4", [](G& data) { return std::span<int>(data.worldConfig.cityFire1Values); }},
    {"world_fire2", "k1 k2 k3", [](G& data) { return std::span<int>(data.worldConfig.cityFire2Values); }},
    {"world_rally", "k1 k2 k3 k4", [](G& data) { return std::span<int>(data.worldRally); }},
    {"worldmap_map", "k1 k2 k3 k4", [](G& data) { return std::span<int>(data.worldConfig.worldMapMapList); }},
    {"worldmap_pve", "k1 k2", [](G& data) { return std::span<int>(data.worldConfig.worldPveValues); }},
    {"worldmap_time", "k1 k2 k3 k4", [](G& data) { return std::span<int>(data.worldConfig.worldMapTimeList); }},
};

// Every member of a key's dictionary, by its name.
template <class Value> static void readTable(const Dictionary& config, const char* key, std::map<std::string, Value>& table) {
    // The table is not cleared first, so names from an earlier config stay until a new value
    // overwrites them.
    if (Dictionary* section = config.getDictionary(key))
        for (auto& [name, value] : *section) storeValue(table[std::string(name.view())], value);
}
// The members k1, k2, ... up to the first that is missing.
template <class F> static void eachNumbered(const Dictionary* section, F&& visit) {
    // A null section ends the loop at once. With k1, k2 and k4 present, only 1 and 2 are visited,
    // because the missing k3 stops the count.
    for (int n = 1; section && section->has("k" + std::to_string(n)); ++n) visit(n, "k" + std::to_string(n));
}

// Handles the hero values that need splitting, counting or inverting and so do not fit a table
// row. Each section is optional, and a missing one leaves its own table as it was.
static void readHeroTables(GeneralConfig& heroes, const Dictionary& config) {
    if (Dictionary* numbers = config.getDictionary("fight_number"))
        for (auto& [name, value] : *numbers) {
            // The variable keeps the text alive while its split pieces are being used.
            std::string text = numbers->getString(name.view());
            // "3|40" stores 40 under 3. A text with fewer than two pieces is skipped, and pieces
            // after the second are ignored.
            if (auto parts = splitText(text, "|"); parts.size() >= 2) heroes.fightNumberMap[toInt(parts[0])] = toInt(parts[1]);
        }
    // "5|8|12" puts 5, 8 and 12 at positions 0, 1 and 2. An empty text changes nothing, and a
    // shorter text than last time leaves the later positions as they were.
    if (Dictionary* numbers = config.getDictionary("hero_number")) {
        std::string text = numbers->getString("k4");
        int index = 0;
        if (!text.empty())
            for (std::string_view part : splitText(text, "|")) heroes.heroNumberList[index++] = toInt(part);
    }
    // Parts count from 1 but the maps count from 0, so k1 is found under 0 and k6 under 5.
    for (int i = 0; i < 6; ++i) {
        std::string part = "k" + std::to_string(i + 1);
        if (Dictionary* section = config.getDictionary("hero_ability")) heroes.heroAbilityMap[i] = section->getInt(part);
        if (Dictionary* section = config.getDictionary("hero_skillpoint")) heroes.heroSkillPointMap[i] = section->getInt(part);
    }
    // This table is inverted: the configured value becomes the key and its position the level.
    // With k1 = 10 and k2 = 20 the map holds 10 to 1 and 20 to 2; if a value occurs twice, the
    // later level wins. Clearing first drops values of an earlier config, but only when a new
    // table has come.
    Dictionary* levels = config.getDictionary("ability_lv");
    if (levels) heroes.abilityLevelMap.clear();
    eachNumbered(levels, [&](int n, const std::string& part) { heroes.abilityLevelMap[levels->getInt(part)] = n; });
}

static void readWorldTables(WorldConfig& world, const Dictionary& config) {
    // The size of the factor list decides how many parts are read, with k1 going to slot 0.
    if (Dictionary* factors = config.getDictionary("world_marchtime"))
        for (size_t i = 0; i < world.marchTimeFactors.size(); ++i)
            world.marchTimeFactors[i] = factors->getDouble("k" + std::to_string(i + 1));
    // The text gives points first and seconds second: "1;300" means 1 point per 300 seconds. With
    // fewer than two pieces the old interval stays.
    std::string interval = config.getString("monster_interval");
    if (auto parts = splitText(interval, ";"); parts.size() >= 2)
        world.statmineInterval = {.seconds = toInt(parts[1]), .points = toInt(parts[0])};
    // k2 holds a number and a text joined by "|". If it does not split in two, the count from k1
    // is still taken while the number and text keep their old values.
    if (Dictionary* reward = config.getDictionary("world_detect_get_reward")) {
        world.detectRewardCount = reward->getInt("k1");
        std::string text = reward->getString("k2");
        if (auto parts = splitText(text, "|"); parts.size() >= 2) {
            world.detectRewardNumber = toInt(parts[0]);
            world.detectRewardText = parts[1];
        }
    }
    // The number after the "k" becomes the map key, so "k12" is stored under 12. Names that start
    // otherwise are passed over.
    if (Dictionary* numbers = config.getDictionary("worldmap_pvenum"))
        for (auto& [name, value] : *numbers)
            if (name.view().starts_with("k")) storeValue(world.worldPveNumMap[toInt(name.view().substr(1))], value);
}

// Builds two lists of equal length, in which the same index means a time and its price. Both are
// cleared before anything is checked, so a config without either section leaves them empty.
static void readTimePrices(G& data, const Dictionary& config) {
    Dictionary *times = config.getDictionary("cd_time"), *costs = config.getDictionary("cd_cost");
    data.cdTimeList.clear();
    data.cdCostList.clear();
    eachNumbered(times, [&](int n, const std::string& part) {
        // The size test ends the lists at the first gap in the costs. If cost k2 is missing, one
        // pair is stored after k1; at k3 the size is still 1 and not 2, so k3 and all later parts
        // are refused too.
        if (!costs || !costs->has(part) || int(data.cdTimeList.size()) != n - 1) return;
        data.cdTimeList.push_back(times->getInt(part));
        data.cdCostList.push_back(costs->getInt(part));
    });
    // Each list is sorted by itself, so a time and its price stay matched only while a longer time
    // never costs less than a shorter one.
    std::sort(data.cdTimeList.begin(), data.cdTimeList.end());
    std::sort(data.cdCostList.begin(), data.cdCostList.end());
}

// The server's switch must be exactly 1 before the local record is asked. That record can then
// only veto: without the field the answer is yes, and with it only 1 means yes.
static bool usesNewHeroSkills(const G& data) {
    if (data.newSkillSwitch != 1) return false;
    CCSafeObject<Dictionary> record = LocalController::shared()->getObjectByKey("654321");
    return !record->has("useNewLocalHeroSkillXML") || record->getInt("useNewLocalHeroSkillXML") == 1;
}

// Works in three stages that must keep their order: defaults, then the tables and lists that
// overwrite them, then the steps that use the finished values. Run again on a later config, it
// replaces some members and merges into others.
static void readConfig(G& data, const Dictionary& config) {
    // Keeps the top-level plain values as raw text under their own keys. Nested dictionaries fail
    // the cast and are left out.
    for (auto& [key, value] : config)
        if (auto* text = dynamic_cast<ValueObject*>(value)) data.serverSwitchMap[std::string(key.view())] = text->getText();

    // These limits last only if "player_max" is missing altogether. Once the section is there, a
    // part it lacks is reset by its row instead of staying at 99999.
    data.playerMaxK1 = data.playerMaxK2 = data.playerMaxK3 = 99999;
    // Cleared by hand because the part rows are skipped when their section is missing; an earlier
    // true would otherwise survive a config that no longer mentions it.
    data.functionOn8K9 = data.functionOn8K10 = data.functionOn8K11 = false;
    data.chatTrumpetOn = false;
    // Comes from the device's settings, not from the server's config.
    data.agent = UserDefault::getInstance().getBoolForKey("agent");
    data.functionOn5K4 = data.functionOn5K11 = data.onOtherK1 = 0;
    // Has to come after the defaults above, which would wipe the values read here, and before the
    // uses of chatShieldMax and newSkillSwitch further down.
    applyRules(data, switches, config);
    applyRules(data, switchParts, config);
    applyRules(data.generalConfig, generalParts, config);
    applyRules(data.worldConfig, worldRules, config);
    // Once the section is found, each slot of the list is written, including those whose part is
    // missing.
    for (auto& rule : lists)
        if (Dictionary* section = config.getDictionary(rule.key)) {
            auto parts = splitText(rule.parts, " ");
            std::span<int> list = rule.list(data);
            for (size_t i = 0; i < list.size(); ++i) list[i] = section->getInt(parts[i]);
        }
    readHeroTables(data.generalConfig, config);
    readWorldTables(data.worldConfig, config);
    readTimePrices(data, config);
    readTable(config, "cd_gold", data.cdGoldMap);
    readTable(config, "physical_bug", data.physicalBugMap);
    readTable(config, "resource_cost", data.resourceCostMap);
    readTable(config, "resource_num1", data.resourceNum1Map);
    readTable(config, "resource_num2", data.resourceNum2Map);
    readTable(config, "resource_num3", data.resourceNum3Map);

    // k11 acts as the gate: without it k4 is ignored as well, both stay at the 0 set above, and
    // hdLayout is not touched.
    if (Dictionary* functions = config.getDictionary("function_on5"); functions && functions->has("k11")) {
        data.functionOn5K4 = functions->getInt("k4");
        data.functionOn5K11 = functions->getInt("k11");
        data.hdLayout = 0;
    }
    if (Dictionary* tavern = config.getDictionary("tavern_base")) {
        data.tavernConfig.k2 = tavern->getInt("k2");
        data.tavernConfig.k3 = tavern->getString("k3");
        data.tavernConfig.k4 = tavern->getString("k4");
        data.tavernConfig.k5 = tavern->getString("k5");
    }
    // Applied only during loading, so a config that arrives in play does not change the screen.
    // The record keeps the clamped number, while the device gets at least 25 percent: 10 is stored
    // as 10 but shown as 0.25, and 60 gives 0.6. With 0 the device's own brightness is left alone.
    if (g_isInLoadingScene && config.has("game_brightness")) {
        data.gameBrightness = std::clamp(config.getInt("game_brightness"), 0, 100);
        constexpr int kReadable = 25;  // on a darker screen nobody finds the way out
        if (data.gameBrightness > 0) CCDevice::setBrightness(std::max(data.gameBrightness, kReadable) / 100.f);
    }
    // The choice takes effect at once and is also saved on the device. If the key is missing, both
    // the running state and the saved one stay.
    if (config.has("fabric_log")) {
        bool reports = config.getInt("fabric_log") == 1;
        CrashController::setFabricFlag(reports);
        UserDefault::getInstance().setBoolForKey("fabric_log", reports);
    }
    // Passes on the limit that the switch table has just filled, or the earlier one if the key was
    // missing.
    chatShieldInfo().max = data.chatShieldMax;
    // Depends on newSkillSwitch, so it must stay behind the switch table.
    data.newLocalHeroSkillXml = usesNewHeroSkills(data);
    data.gameUiVisible = true;
    // For these three channels the flag is forced off; for others it keeps the value it already
    // had.
    if (data.isMol() || data.isCafebazaar() || data.isMycard()) data.sevenDayOpen = false;
    materialMakeInfo().setData(config);
}

// Reads the loose values at the top of the reply first and hands "dataConfig" to readConfig last,
// so the loose ones are updated even when no config came.
void sections::initConfigData(const InitReply& reply) {
    G& data = *G::shared();
    const Dictionary& init = reply.data;
    storeValue(data.cargoScience, init.objectForKey("cargo_science"));
    Dictionary* flush = reply.dict("flushAttr");
    // Without "flushAttr" the three values go to 0 instead of keeping what an earlier reply gave.
    data.flushFreeTimes = flush ? flush->getInt("freeTimes") : 0;
    data.flushGoldTimes = flush ? flush->getInt("goldTimes") : 0;
    data.flushTime = flush ? flush->getInt("time") : 0;
    data.territoryPositiveEffect = init.getInt("territory_positive_effect");
    data.territoryNegativeEffect = init.getInt("territory_negative_effect");
    // The server counts stages from 0 and the player record from 1: 0, 1 and 2 become 1, 2 and 3.
    // A missing stage or one outside that range, such as 5, becomes -1.
    int stage = init.getInt("sanBuQuStage", -1);
    data.playerInfo->sanBuQuStage = stage >= 0 && stage <= 2 ? stage + 1 : -1;
    // Entries lacking either field are skipped. The map is not cleared, so known heroes stay, and
    // a repeated id takes the later level.
    eachDictionary(reply.array("heroTemplates"), [&](Dictionary& hero) {
        if (hero.has("level_min") && hero.has("id")) heroState().heroTemplateMap[hero.getString("id")] = hero.getString("level_min");
    });
    // With a config the count is written in any case; without one it is left to storeValue, which
    // gets whatever the lookup found.
    if (Dictionary* config = reply.dict("dataConfig")) {
        readConfig(data, *config);
        data.recruitedGeneralCount = init.getInt("recruitedGeneralCount");
    } else storeValue(data.recruitedGeneralCount, init.objectForKey("recruitedGeneralCount"));
}

// Takes nothing from the reply: the hints come from the local data. If the inner dictionary is
// missing, the four values stay; otherwise all of them are replaced together.
void sections::initPlayerGuide(const InitReply&) {
    CCSafeObject<Dictionary> group = LocalController::shared()->getGroupByKey("new_player_guide_settings");
    Dictionary* hints = group->getDictionary("new_player_guide_setting");
    if (!hints) return;
    G& data = *G::shared();
    data.guideHintK1 = hints->getInt("k1");
    data.guideHintK2 = hints->getInt("k2");
    data.guideHintK3 = hints->getInt("k3");
    data.guideHintK4 = hints->getInt("k4");
}
