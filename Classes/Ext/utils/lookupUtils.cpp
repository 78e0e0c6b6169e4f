/*
 * Turns numbers and record ids into names, pictures, colours, figures and amounts, and answers
 * questions on what the player holds or may use. Two constant tables describe resources and
 * qualities; small private helpers search them, the month cards and the heroes, and many public
 * functions wrap one such search with their own fallback. No player state is kept here: account,
 * city, science and store records are read afresh at each call. Amounts are not stored here
 * either. Their changes are only reported through utilHooks, which works while the old amount is
 * still in place.
 */
#include "lookupUtils.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/WebImages.h"
#include "Ext/LocalController.h"
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "configUtils.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/host/files.h"
#include "records/account/AccountState.h"
#include "records/city/CityState.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/payment/StoreState.h"
#include "records/queue/queueTypes.h"
#include "records/research/ScienceInfo.h"
#include "records/stages/StageState.h"
#include "records/troops/TroopState.h"
#include "textUtils.h"
#include "utilHooks.h"
#include <optional>

using namespace CCCommonUtils;

namespace {

// One row per resource. An empty text means that the resource has no such name, picture or
// product; the picture is kept without its ".png".
struct ResourceType {
    int type;
    const char *name, *icon, *product;  // text key, picture, text key
};
// clang-format off
constexpr ResourceType resourceTypes[] = {
    {0, "102209", "ui_wood", "108576"},   {1, "102208", "ui_stone", "108577"},   {2, "102210", "ui_iron", "108578"}, {3, "102211", "ui_food", "108579"},
    {4, "102212", "ui_steel", "108580"},  {5, "107518", "ui_gold", "108581"},    {6, "111101", "item409", ""},       {7, "111102", "", ""},
    {10, "170243", "Contribution_icon", ""}, {11, "", "Contribution_icon1", ""}, {14, "", "ui_chip", ""},            {15, "", "ui_wood_max", ""},
    {16, "", "ui_food_max", ""},          {18, "", "icon_exp", ""},              {22, "190009", "ui_chip", ""},
};
// clang-format on
const ResourceType& resourceOf(int type) {
    // The types have gaps (8, 9, 12...), so the table is searched rather than indexed. Both the
    // rows and this fallback are static, which keeps the returned reference valid.
    static constexpr ResourceType none{-1, "", "", ""};
    auto found = std::find_if(std::begin(resourceTypes), std::end(resourceTypes), [&](auto& row) { return row.type == type; });
    return found == std::end(resourceTypes) ? none : *found;
}

// Gives no value for a resource whose stock isn't known here, so that each caller can choose its
// own answer: isEnoughResourceByType says no, getNeedCountByTypeAndCurrNum says that nothing is
// missing.
std::optional<int> amountOf(int type) {
    const ResourceInfo& stock = data().resourceInfo;
    switch (type) {
        case 0: return stock.wood;
        case 1: return stock.stone;
        case 2: return stock.iron;
        case 3: return stock.food;
        case 4: return stock.silver;
        case 5: return data().playerInfo->gold;
        case 10: return data().playerInfo->vipActivePoint;
    }
    return {};
}

// Compares with the amount still stored, so it must run before the new one is written; afterwards
// both are equal and nothing is reported. Spending counts as positive: 500 held and 420 new
// reports 80, while a gain from 500 to 600 reports -100. The type must be one that amountOf knows,
// as its result is used unchecked.
void reportChange(int type, const char* category, int newAmount) {
    if (int now = *amountOf(type); now != newAmount) utilHooks().countChange(category, "Change", now - newAmount);
}

// The quality number is the row's index, so rows may not be reordered and a new quality goes at
// the end.
struct Quality {
    Color3B color, title;
    const char* background;
};
// clang-format off
constexpr Quality qualities[] = {
    {{227, 227, 227}, {255, 255, 255}, "tool_1.png"}, {{36, 255, 0}, {145, 204, 86}, "tool_2.png"}, {{0, 132, 255}, {72, 236, 255}, "tool_3.png"},
    {{246, 0, 255}, {239, 82, 239}, "tool_4.png"},    {{255, 138, 0}, {225, 149, 51}, "tool_5.png"}, {{255, 210, 0}, {255, 255, 0}, "tool_6.png"},
    {{255, 0, 0}, {255, 0, 0}, "tool_7.png"},
};
// clang-format on
const Quality& qualityOf(int number) {
    // Numbers outside 0 to 6 get white texts and the background of quality 3.
    static constexpr Quality unknown{{255, 255, 255}, {255, 255, 255}, "tool_4.png"};
    return number >= 0 && number < int(std::size(qualities)) ? qualities[number] : unknown;
}

// Returns the first fitting card in the map's order, not a copy, so changes made through the
// pointer reach the store. Each entry is dereferenced before the test, so the map may hold no
// null.
template <class Fits> MonthCardInfo* findCard(Fits fits) {
    for (auto& [id, card] : storeState().monthCardMap)
        if (fits(*card)) return card;
    return nullptr;
}
bool isShownAs(const MonthCardInfo& card, int showType) { return card.showMap.contains(showType); }

// The player's own heroes; the lord's own is none of them.
template <class Fits> HeroInfo* findHero(Fits fits) {
    // The owner and id checks come before the caller's own test, which therefore sees only the
    // player's heroes. The pointer leads into heroMap and lasts no longer than that entry.
    for (auto& [key, hero] : heroState().heroMap)
        if (hero.heroUid == data().playerInfo->uid && !hero.heroId.empty() && hero.heroId != "240030" && fits(hero)) return &hero;
    return nullptr;
}

// Loops the named animation on track 0. With null no track is started and the caller has to set
// one, as getFigureSpine does.
VQSkeletonAnimation* figure(const std::string& skeleton, const std::string& atlas, const char* animation) {
    auto* node = VQSkeletonAnimation::createWithFile(skeleton, atlas);
    if (animation) node->setAnimation(0, animation, true);
    return node;
}
}

std::string CCCommonUtils::getResourceNameByType(int type) { return lang(resourceOf(type).name); }
std::string CCCommonUtils::getResourceProductByType(int type) { return lang(resourceOf(type).product); }
// An empty name stays empty instead of becoming ".png", so callers can test for a missing picture.
std::string CCCommonUtils::getResourceIconByType(int type) {
    std::string icon = resourceOf(type).icon;
    return icon.empty() ? icon : icon + ".png";
}
// Only types 0 to 5 have a weight in the table; the range check guards the index, and every other
// type weighs 1.
int CCCommonUtils::getResourceLoadByType(int type) { return type >= 0 && type <= 5 ? data().resourcesWeight[type] : 1; }
// Covers the stock of types 0 to 4 only. Gold and type 10 give 0 here although amountOf knows
// them.
int CCCommonUtils::getCurResourceByType(int type) { return type <= 4 ? amountOf(type).value_or(0) : 0; }
// A type without a known amount is never enough, not even for an amount of 0.
bool CCCommonUtils::isEnoughResourceByType(int type, int amount) {
    std::optional<int> held = amountOf(type);
    return held && *held >= amount;
}
// With 320 held, 500 needed gives 180; with 600 held the difference is -100 and becomes 0. For an
// unknown type the amount is subtracted from itself, which gives 0.
int CCCommonUtils::getNeedCountByTypeAndCurrNum(int type, int amount) { return std::max(0, amount - amountOf(type).value_or(amount)); }
bool CCCommonUtils::isLackOfGold(int amount) { return data().playerInfo->gold < amount; }

// The category names are what the reports are filed under, and they differ from the resource
// names: wood is "FuelChange", iron "SteelChange", stone "AlloyChange". Renaming one splits its
// count.
void CCCommonUtils::goldChange(int newAmount) { reportChange(5, "GoldChange", newAmount); }
void CCCommonUtils::woodChange(int newAmount) { reportChange(0, "FuelChange", newAmount); }
void CCCommonUtils::foodChange(int newAmount) { reportChange(3, "FoodChange", newAmount); }
void CCCommonUtils::ironChange(int newAmount) { reportChange(2, "SteelChange", newAmount); }
void CCCommonUtils::stoneChange(int newAmount) { reportChange(1, "AlloyChange", newAmount); }
// Reports only the resources that the dictionary names, so an absent key doesn't count as a drop
// to 0. Null is accepted and reports nothing; gold and silver entries are passed over.
void CCCommonUtils::resourceChange(const Dictionary* amounts) {
    static constexpr std::pair<const char*, void (*)(int)> changes[] = {
        {"wood", woodChange}, {"iron", ironChange}, {"stone", stoneChange}, {"food", foodChange}};
    for (auto& [key, change] : changes)
        if (amounts && amounts->has(key)) change(amounts->getInt(key));
}

int CCCommonUtils::getQueueTypeByBuildType(int buildingType) { return queueTypes::ofBuilding(buildingType); }
int CCCommonUtils::getQueueSortByType(int queueType) { return queueTypes::of(queueType).rank; }
std::string CCCommonUtils::getQueueIconByType(int queueType) { return queueTypes::of(queueType).icon; }

Color3B CCCommonUtils::getItemColor(int quality) { return qualityOf(quality).color; }
Color3B CCCommonUtils::getToolTitleByColor(int quality) { return qualityOf(quality).title; }
std::string CCCommonUtils::getToolBgByColor(int quality) { return qualityOf(quality).background; }

std::string CCCommonUtils::getGeneralPicById(const std::string& id) { return getIcon(id); }
std::string CCCommonUtils::getGeneralBustPicById(const std::string& id) { return getPropById(id, "icon") + "_bust.png"; }
std::string CCCommonUtils::getHeadIconByXml(const std::string& id) { return getPropById(id, "icon") + "_small.png"; }
// The shop's own variant is chosen on the bare picture name, so the check has to precede the
// ending: "hero7" becomes "hero7_cafebazaar_bust.png" there and "hero7_bust.png" elsewhere.
std::string CCCommonUtils::getHeroBustPicById(const std::string& id) {
    std::string picture = getPropById(id, "pic");
    if (data().isCafebazaar() && (picture == "hero7" || picture == "hero10")) picture += "_cafebazaar";
    return picture + "_bust.png";
}
int CCCommonUtils::getGoldBuyItem(const std::string& id) { return toInt(getPropById(id, "price")); }
// The upper bound is excluded: 1999999 is equipment, 2000000 is not.
bool CCCommonUtils::isEquip(int id) { return id >= 1000000 && id < 2000000; }
bool CCCommonUtils::isAirSolder(const std::string& soldierId) { return getPropById(soldierId, "isExtra") == "1"; }

Array* CCCommonUtils::getTypeArray(int type2) {
    auto city = cityState().buildingMap.find(buildingIds::kHeadquarters);
    // Without a headquarters the player counts as level 1, so that items for beginners are still
    // listed.
    int cityLevel = city == cityState().buildingMap.end() ? 1 : city->second.level;
    std::vector<Dictionary*> items;
    // Keeps goods of type 4 and the wanted type2 whose level the headquarters has reached. Every
    // record of the group must be a dictionary, as the cast's result is used at once.
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("goods"))
        if (Dictionary* item = castDict(record);
            item->getInt("type2") == type2 && item->getInt("type") == 4 && item->getInt("lv") <= cityLevel)
            items.push_back(item);
    // Highest order_num first. The sort is stable, so equal numbers keep the order of the group:
    // 5, 9, 5 becomes 9 and then the two fives as they stood.
    std::stable_sort(items.begin(), items.end(), [](auto* a, auto* b) { return a->getInt("order_num") > b->getInt("order_num"); });
    Array* list = Array::create();
    for (Dictionary* item : items) list->addObject(item);
    return list;
}

std::string CCCommonUtils::soldierLevel(int level) {
    constexpr const char* numerals[] = {"I", "II", "III", "IV", "V", "VI", "VII", "VIII", "IX", "X"};
    // Level 4 reads index 3, "IV". Levels below 1 or above 10 fall back to "I".
    return level >= 1 && level <= 10 ? numerals[level - 1] : "I";
}
Sprite* CCCommonUtils::getRomanSprite(int number) { return CCLoadSprite::createSprite("Roman_" + std::to_string(number) + ".png"); }

VQSkeletonAnimation* CCCommonUtils::getSoldierSpine(const std::string& id) {
    return figure("Spine/Soldier/ico" + id + ".json", "Soldier/ico" + id + ".atlas", "animation");
}
VQSkeletonAnimation* CCCommonUtils::getIcoSoldierSpine(const std::string& id) {
    return figure("Spine/Soldier/" + id + ".json", "Soldier/" + id + ".atlas", "animation");
}
VQSkeletonAnimation* CCCommonUtils::getMonsterSpine(const std::string& id) {
    return figure("Spine/World/" + id + ".json", "World/World_" + id + ".atlas", "standby");
}
VQSkeletonAnimation* CCCommonUtils::getFigureSpine(const std::string& id) {
    auto* node = figure("Spine/General/" + id + ".json", "General/" + id + ".atlas", nullptr);
    // Setting starts the track anew and adding queues behind it, so this call must come first.
    // None of the three loops. Track 1 is used, while figure would play on track 0.
    node->setAnimation(1, "talk", false);
    node->addAnimation(1, "talk", false);
    node->addAnimation(1, "standby", false);
    return node;
}
VQSkeletonAnimation* CCCommonUtils::getPlayerSpine(const std::string& id) {
    auto* node = figure("Spine/General/" + id + ".json", "General/" + id + ".atlas", "animation");
    // The shift is relative to where the new node stands, so a caller that sets its own Y
    // afterwards loses it.
    node->setPositionY(node->getPositionY() - (id == "g063" ? 10 : 260));  // that one is drawn lower
    node->setScale(0.9f);
    return node;
}

bool CCCommonUtils::mayUploadPictures() { return data().canUploadPictures && !data().isCafebazaar(); }
// Versions outside 1 to 999999 mean that the standard picture is used, as does a client that may
// not upload.
bool CCCommonUtils::isUseCustomPic(int pictureVersion) { return pictureVersion >= 1 && pictureVersion <= 999999 && mayUploadPictures(); }

// The folder is the end of the player's id, and the file name is the hash of id and version. For
// "12345678" and version 3 the folder is "345678" and "12345678_3" is hashed. A new version thus
// has a new address, and an old file can't be mistaken for it.
std::string CCCommonUtils::getCustomPicUrl(const std::string& uid, int pictureVersion) {
    std::string server = service::address("pictureHost", "picturePort");
    if (uid.empty() || server.empty()) return "";
    std::string name = uid + "_" + std::to_string(pictureVersion);
    // Taking the smaller of length and 6 keeps the start from wrapping below zero; an id of four
    // characters is used whole.
    std::string url =
        server + (data().isCafebazaar() ? "/qj/img/" : "/qh/img/") + uid.substr(uid.size() - std::min<size_t>(uid.size(), 6)) + "/";
    return url + md5Hex(name) + ".jpg";
}

// Three outcomes: false with an empty path means no custom picture, false with a path means that
// the file has yet to be fetched, and true means that it can be shown from there.
std::pair<bool, std::string> CCCommonUtils::getCustomHeadPic(const std::string& uid, int pictureVersion) {
    std::string url = isUseCustomPic(pictureVersion) ? getCustomPicUrl(uid, pictureVersion) : "";
    if (url.empty()) return {};
    std::string path = HFUrlImageCache::getCachePath(url);
    return {FileUtils::exists(path), path};
}

// Three icons give 0; any other name, the empty one included, gives 1.
int CCCommonUtils::getGenderByIcon(const std::string& icon) { return icon == "g026" || icon == "g063" || icon == "hero3" ? 0 : 1; }
bool CCCommonUtils::isNewIcon(const std::string& icon) { return accountState().newHeadPictures.find(icon) != std::string::npos; }

MonthCardInfo* CCCommonUtils::getMonthCardInfo(int showType) {
    return findCard([&](auto& card) { return isShownAs(card, showType); });
}
MonthCardInfo* CCCommonUtils::getMonthCardInfo(const std::string& id) { return objectIn(storeState().monthCardMap, id); }
// May give another card than getMonthCardInfo for the same showType: if two cards are shown as 2
// and only the second has a reward, that function returns the first and this one the second.
MonthCardInfo* CCCommonUtils::getBuyMonthCard(int showType) {
    return findCard([&](auto& card) { return card.canReward() && isShownAs(card, showType); });
}
bool CCCommonUtils::isBuyMonthCard(int showType) { return getBuyMonthCard(showType); }
// Compares the card's itemId, whereas getMonthCardInfo looks up the key of the map.
bool CCCommonUtils::isBuyMonthCard(const std::string& id) {
    return findCard([&](auto& card) { return card.canReward() && (id.empty() || card.itemId == id); });
}
bool CCCommonUtils::canRewardMonthCard(const std::string& id) {
    MonthCardInfo* card = getMonthCardInfo(id);
    return card && card->canReward() && card->hasTakenToday();
}
// With the switch off there is no card, so nothing opens and the answer is false. A card with a
// reward returns true without opening the window. Otherwise the window is shown if asked for, and
// the result equals open.
bool CCCommonUtils::checkMonthCardStates(int showType, bool open) {
    MonthCardInfo* card = data().monthlyCardSwitch ? getMonthCardInfo(showType) : nullptr;
    if (!card) return false;
    if (card->canReward()) return true;
    if (open) utilHooks().showMonthCards(showType);
    return open;
}
// Pays only for an id that the store offers; an unknown or empty one is dropped silently.
void CCCommonUtils::buyMonthCard(const std::string& id) {
    if (!id.empty() && storeState().goldExchangeMap.contains(id)) utilHooks().pay(id, "ActivityMonthCard");
}
void CCCommonUtils::rewardMonthCard(const std::string& itemId) {
    if (!itemId.empty()) utilHooks().takeMonthCardReward(itemId);
}

// Returns the index of the last unlocked soldier, or -1 for none. At level 10, "1;a|7;b|12;c"
// unlocks a and b, so the count rises from -1 to 1. Of several such buildings the highest level
// counts, and buildings of level 0 are ignored.
int CCCommonUtils::getMaxOpenArmyLevelByBuild(int buildingType) {
    const FunBuildInfo* best = nullptr;
    for (auto& [id, building] : cityState().buildingMap)
        if (buildingType > 0 && building.type == buildingType && building.level > 0 && (!best || building.level > best->level))
            best = &building;
    int open = -1;
    for (auto& soldier : splitString(best ? best->openArms : "", "|")) {  // "unlock level;soldier id"
        std::vector<std::string> parts = splitString(soldier, ";");
        // Soldiers missing from armyMap don't count, so they leave no gap in the index. Without a
        // building the text is empty and has no pair, so the size check also keeps best from being
        // used when null.
        if (parts.size() >= 2 && troopState().armyMap.contains(parts[1]) && toInt(parts[0]) <= best->level) ++open;
    }
    return open;
}

// True only when the science paired with the soldier has at least level 1. The first pair that
// names the soldier decides; a soldier in no pair gives false.
bool CCCommonUtils::getSolderIsLock(const std::string& soldierId) {
    for (auto& pair : splitString(data().specialArmsK2, "|")) {  // "soldier id,science id"
        std::vector<std::string> parts = splitString(pair, ",");
        if (parts.size() < 2 || parts[0] != soldierId) continue;
        auto science = scienceInfo().scienceMap.find(toInt(parts[1]));
        return science != scienceInfo().scienceMap.end() && science->second.level > 0;
    }
    return false;
}

bool CCCommonUtils::isAdjutantSkill(const std::string& skillId) {
    return LocalController::shared()->getGroupByKey("hero_sk")->has(skillId);
}
std::string CCCommonUtils::getAdjutantIdFormHeroes() {
    HeroInfo* hero = findHero([](auto& hero) { return hero.isPlayed; });
    return hero ? hero->heroId : "";
}
bool CCCommonUtils::isRecruitAdjutant(const std::string& heroId) {
    return findHero([&](auto& hero) { return hero.heroId == heroId; });
}

// For a hero that the player doesn't own, the cap of quality 0 is returned.
int CCCommonUtils::getQualityLVMax(const std::string& heroId) {
    const HeroInfo* hero = ownHero(heroId);
    return heroConfig(heroId).levelCap(hero ? hero->quality : 0);
}

// Chapters are numbered difficulty * 1000 + n, so difficulty 2 covers 2001 to 2099. If the player
// has reached 2003, the answer is 2004 once 2003 holds as many stages as its stage_num and 2004 is
// configured; otherwise it stays 2003. With no chapter yet it is 2001.
int CCCommonUtils::getLatestChapter(int difficulty) {
    auto& chapters = stageState().stageSelectMap;
    constexpr int kMostChapters = 99;  // beyond them are the city's districts
    int first = difficulty * 1000 + 1, latest = first;
    for (auto& [chapter, stages] : chapters)
        if (chapter >= first && chapter < first + kMostChapters) latest = std::max(latest, chapter);
    auto stages = chapters.find(latest);
    CCSafeObject<Dictionary> config = utilHooks().towerChapter(latest);
    // A chapter without a configuration or without any recorded stages doesn't count as passed.
    // The number of recorded stages is compared, not their contents.
    bool passed = config && stages != chapters.end() && int(stages->second.size()) >= config->getInt("stage_num");
    return passed && utilHooks().towerChapter(latest + 1) ? latest + 1 : latest;
}

// Notifications are on by default: only an entry of this type with status 0 turns them off, so an
// empty list allows all.
bool CCCommonUtils::isPushNotify(int type) {
    auto& settings = accountState().pushSettingList;
    return std::none_of(settings.begin(), settings.end(), [&](auto& setting) { return setting->type == type && setting->status == 0; });
}
bool CCCommonUtils::isKuaFuWangZhan() {
    const PlayerInfo& player = *data().playerInfo;
    return data().serverType <= 1 && player.crossFightSrcServerId > 0 && player.crossFightSrcServerId != player.serverId;
}
bool CCCommonUtils::checkWangzhan() { return !checkIsOpenByKey("crossfight_alliance") && isKuaFuWangZhan(); }

// Special troops, and all whose record names a research, wait for it.
bool CCCommonUtils::isUnitLocked(const std::string& armyId, int armyType) {
    constexpr int kSpecialTroops = 31;
    // getSolderIsLock returns true for a soldier that can be used, hence the negation.
    if (armyType == kSpecialTroops && !getSolderIsLock(armyId)) return true;
    const std::string needed = getPropById(armyId, "science");
    const auto& known = scienceInfo().scienceMap;
    const auto science = known.find(toInt(needed));
    // A record that names no science isn't locked by this step; the lookup above is then simply
    // unused. A science the player doesn't have counts like one at level 0.
    return !needed.empty() && (science == known.end() || science->second.level < 1);
}

// Names outside the table, such as "silver", are ignored without a report.
void CCCommonUtils::amountChange(const std::string& resource, int newAmount) {
    static const std::map<std::string, void (*)(int)> changes = {
        {"food", foodChange}, {"gold", goldChange}, {"iron", ironChange}, {"stone", stoneChange}, {"wood", woodChange}};
    if (auto found = changes.find(resource); found != changes.end()) found->second(newAmount);
}
