// A lord in the eyes of others: his public record, his name and portrait, what he has done, and the story of his first year.
#include "profiles.h"
#include "commander.h"
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "records/account/photoVersions.h"
#include "records/core/textLimits.h"
#include "server/alliance/alliance.h"
#include "server/city/city.h"
#include "server/city/defence.h"
#include "server/deeds.h"
#include "server/heroes/heroes.h"
#include "server/items/states.h"
#include "server/marches/march.h"
#include "server/nameKey.h"
#include "server/quests/achievements.h"
#include "server/stock.h"
#include "server/texts.h"
#include "server/wire.h"

namespace server {

// --- deeds. The state's "_record" counts them, by the names that clients know.

struct Count {
    Deed::Kind kind;
    std::vector<const char*> keys;
};
static const Count counts[] = {
    {Deed::wonAttack, {"battleWin", "attackWin"}},
    {Deed::lostAttack, {"battleLose", "attackLose"}},
    {Deed::wonDefence, {"battleWin", "defenseWin"}},
    {Deed::lostDefence, {"battleLose"}},
    {Deed::killed, {"armyKill"}},
    {Deed::lostSoldiers, {"armyDead"}},
    {Deed::healed, {"armyCure"}},
    {Deed::scouted, {"detectNum"}},
    {Deed::destroyedCity, {"cityDes"}},
    {Deed::beatHorde, {"zombieBattleWin"}},
    {Deed::movedCity, {"moveCityTotal"}},
};

static void add(Dictionary& record, const char* key, long long amount) {
    record.set(key, int(std::min<long long>(record.getInt(key) + amount, INT_MAX)));
}

static void countDeed(Player& lord, const Deed& deed) {
    for (const Count& row : counts) {
        if (row.kind != deed.kind) continue;
        for (const char* key : row.keys) add(lord.section("_record"), key, deed.amount);
        tellRecord(lord, lord.pushes);
    }
    Dictionary& story = lord.section("_story");
    if (deed.kind == Deed::trained) add(story, "addSoldierNum", deed.amount);
    if ((deed.kind == Deed::lostAttack || deed.kind == Deed::lostDefence) && !story.has("firstFailTime"))
        story.setObject(number(std::floor(turnTime())), "firstFailTime");
}

Dictionary* deedRecord(const Player& lord) {
    Dictionary* record = Dictionary::create();
    for (const Count& row : counts)
        for (const char* key : row.keys) record->set(key, lord.section("_record").getInt(key));
    return record;
}

// Sample lords never log in, yet they are not to look like deserters after a week: each looks in every 20 hours.
double lastSeen(const Player& lord) {
    if (isOnline(lord.uid)) return turnTime();
    if (lord.isNeighbour() && !lord.state->has("_isAway")) return turnTime() - 300 - std::fmod(turnTime() + toInt(lord.uid) * 7919., 72000);
    return lord.lastLogout() > 0 ? lord.lastLogout() : lord.section("user").getDouble("regTime") / 1000;
}

static int daysAlive(const Player& lord) {
    const double since = lord.section("user").getDouble("regTime") / 1000;
    return since > 0 ? std::max(1, int((turnTime() - since) / 86400) + 1) : 1;
}

// --- the public record

static std::vector<ProfileField>& moreFields() {
    static std::vector<ProfileField> fields;
    return fields;
}
void addProfileField(const ProfileField& field) { moreFields().push_back(field); }

std::string kingdomName(int kingdom, const Player* reader) {
    return textIn(reader ? languageCodeOf(*reader) : "en", configRecord(fmt::format("kingdom{}", kingdom))->getString("title"));
}

Dictionary* publicRecord(const Player& lord, const Player& reader) {
    const Dictionary& user = lord.section("user");
    Dictionary* record = merged(wireOf({{"uid", lord.uid}, {"name", lord.name()}}), levelOf(lord));
    for (const char* key : {"pic", "picVer", "officer", "un_officer", "countryflag", "gmFlag", "lang"})
        if (Ref* value = user.objectForKey(key)) record->setObject(value, key);
    if (isGuest(lord)) record->set("crossFightSrcServerId", homeKingdomOf(lord));
    const int kingdom = lord.kingdom();
    const Alliance* alliance = allianceOf(lord);
    setAll(*record,
           {{"serverId", kingdom},
            {"serverName", kingdomName(kingdom, &reader)},
            {"power", totalPowerOf(lord)},
            {"alivedays", daysAlive(lord)},
            {"mainCityLv", highestLevel(lord, kHeadquarters)},
            {"mainBuildingLevel", highestLevel(lord, kHeadquarters)},
            {"abbr", alliance ? alliance->tag : ""}});
    merged(record, deedRecord(lord));
    if (const Dictionary* vip = lord.state->getDictionary("vip")) {
        record->setObject(vip->objectForKey("score"), "score");
        record->setObject(vip->objectForKey("vipEndTime"), "vipEndTime");
    }
    for (const ProfileField& field : moreFields())
        if (Ref* value = field.of(lord)) record->setObject(value, field.key);
    return record;
}

// A state tells how much it takes: "-50|-50".
Dictionary* troubleOf(int state) {
    for (auto& [id, record] : *configGroup("debuff"))
        if (state > 0 && static_cast<Dictionary*>(record)->getInt("state") == state) {
            const std::string values = configRecord(std::to_string(state))->getString("value");
            return wireOf({{"buffID", toInt(id.view())}, {"attr", std::to_string(std::abs(toInt(splitText(values, "|").front())))}});
        }
    return nullptr;
}

Array* troublesOf(const Player& lord) {
    constexpr int kFire = 7606;
    Array* list = Array::create();
    const auto tellUntil = [&](Dictionary* trouble, double end) {
        list->addObject(merged(trouble, wireOf("endTime", std::floor(end / 1000))));
    };
    for (const std::string& id : lord.section("effectState").allKeys())
        if (Dictionary* trouble = troubleOf(toInt(id)); trouble && hasState(lord, toInt(id))) tellUntil(trouble, stateEnd(lord, toInt(id)));
    if (const double end = lord.section("world").getDouble("ft"); end > turnTime() * 1000)
        tellUntil(wireOf({{"buffID", kFire}, {"attr", std::to_string(std::lround(lossByFire(lord)))}}), end);
    return list;
}

static Dictionary* tellProfile(Call& call) {
    const Player* lord = lookAt(call.params.getString("uid"));
    if (!lord) return refusal("lord_unknown");
    Dictionary* reply = publicRecord(*lord, call.player);
    reply->setObject(medalsOf(*lord), "medalList");
    reply->set("medal", medalWornBy(*lord));
    reply->setObject(troublesOf(*lord), "buffList");
    if (const Alliance* alliance = allianceOf(*lord)) {
        Dictionary* told = describeAlliance(*alliance, call.player);
        told->set("rank", allianceRankOf(*lord));
        reply->setObject(wireOf("alliance", told), "alliance");
    }
    return reply;
}

static Dictionary* tellProfiles(Call& call) {
    constexpr size_t kMost = 100;
    const Array* uids = call.params.getArray("uids");
    Array* list = Array::create();
    for (size_t i = 0; uids && i < std::min(uids->count(), kMost); ++i)
        if (const Player* lord = lookAt(uids->getString(i))) list->addObject(publicRecord(*lord, call.player));
    return wireOf("userinfo", list);
}

// They live in the land's records alone: one for each zone.
static Dictionary* tellVirtualPlayer(Call& call) {
    const Dictionary& record = *configRecord(call.params.getString("uid"));
    if (!record.has("nick")) return refusal("lord_unknown");
    const int level = record.getInt("level");
    return wireOf({{"pic", record.getString("pic")},
                   {"name", record.getString("name")},
                   {"abbr", ""},
                   {"allianceName", ""},
                   {"serverId", call.player.kingdom()},
                   {"serverName", ""},
                   {"power", level * level * 1500},
                   {"killZombieAmount", level * 40},
                   {"killEnemyAmount", level * 25}});
}

// --- bonuses

// {"building": {"baseInfo": {effect: value}}, ...}: the pages of the attribute list, from the sum that all rules use.
static void addBonuses(Player& player, Dictionary& reply) {
    constexpr const char* pages[] = {"", "building", "defend", "march", "collect"};
    for (size_t page = 1; page < std::size(pages); ++page)
        reply.setObject(wireOf({{"baseInfo", Dictionary::create()}, {"heroInfo", Dictionary::create()}}), pages[page]);
    for (auto& [id, entry] : *configGroup("lordDetails")) {
        const Dictionary& record = *static_cast<Dictionary*>(entry);
        const int page = record.getInt("profile");
        if (page < 1 || page >= int(std::size(pages))) continue;
        const std::string key(id.view());
        if (const double value = effect(player, toInt(key)); value != 0)
            reply.getDictionary(pages[page])->getDictionary("baseInfo")->set(key, fmt::format("{}", value));
    }
}

// What each hero gives to the march that he leads, by "march:" and his id.
static void addLeaders(Player& player, Dictionary& march) {
    constexpr const char *kRoom = "56", *kLoad = "78";
    constexpr int kLedLoad = 20;  // per cent
    for (Dictionary* hero : rows(player.list("userHero"))) {
        const int id = hero->getInt("heroId");
        if (const int room = heroMarchRoom(player, id); room > 0)
            march.setObject(wireOf({{kRoom, std::to_string(room)}, {kLoad, std::to_string(kLedLoad)}}), fmt::format("march:{}", id));
    }
}

static Dictionary* tellPowerInfo(Call& call) {
    Dictionary* reply = merged(powerInfo(call.player), deedRecord(call.player));
    reply->set("alivedays", daysAlive(call.player));
    addBonuses(call.player, *reply);
    addLeaders(call.player, *reply->getDictionary("march")->getDictionary("heroInfo"));
    return reply;
}

// --- name and portrait

bool isOfTheGame(const std::string& name) {
    constexpr std::string_view senders[] = {"system", "command staff", "field command", "系统", "指挥部", "前线指挥"};
    const std::string key = nameKey(name);
    return std::ranges::count(senders, key) || key.starts_with("[mod]");
}

// So begin an alliance's tag and a moderator's mark, which others see before a name.
static bool beginsWithMark(const std::string& key) { return key.starts_with('(') || key.starts_with('['); }

const char* whyNotName(const std::string& name, const Player& asker) {
    const std::string seen = nameKey(name);
    const bool isOdd = name.empty() || name.front() == ' ' || name.back() == ' ' || beginsWithMark(seen) ||
                       std::ranges::any_of(name, [](unsigned char letter) { return letter < 32 || letter == 127; }) || !isWholeUtf8(name);
    if (seen.size() < textLimits::kFewestNameBytes || countUtf8(name) > textLimits::kName || isOdd) return "name_bad";
    if (isOfTheGame(name) || name == asker.name()) return "name_taken";
    const Id holder = uidOfName(name);
    return holder.empty() || holder == asker.uid ? nullptr : "name_taken";
}

void giveName(Player& lord, const std::string& name) {
    rename(lord, name);
    if (const Alliance* alliance = allianceOf(lord)) tellAllianceChanged(*alliance);
    tellCityMarks(lord);
}

// While it is typed: how long it counts, and whether somebody has it. A short one isn't finished yet.
static Dictionary* checkName(Call& call) {
    const std::string name = call.params.getString("nickName");
    const char* fault = whyNotName(name, call.player);
    const std::string why = fault ? fault : "";
    const int length = int(countUtf8(name));
    if (why == "name_bad" && name.size() >= textLimits::kFewestNameBytes && length <= textLimits::kName) return refusal(why);
    return wireOf({{"length", length}, {"exist", why == "name_taken" ? -1 : 0}});
}

// The card that is held, or its price.
static const char* payCard(Player& player, int card) {
    Price price;
    price.items[card] = 1;
    return charge(player, price, true);
}

static Dictionary* changeName(Call& call) {
    Player& player = call.player;
    const std::string name = call.params.getString("nickName");
    if (const char* why = whyNotName(name, player)) return refusal(why);
    if (const char* why = payCard(player, itemIds::kNameCard)) return refusal(why);
    giveName(player, name);
    add(player.section("user"), "chNameCount", 1);
    happened(player, {Deed::renamed});
    return wireOf({{"gold", goldOf(player)}, {"nickName", name}});
}

static Dictionary* changePortrait(Call& call) {
    constexpr std::string_view portraits[] = {"g044", "g026", "g061", "g062", "g063"};
    Dictionary& user = call.player.section("user");
    const std::string portrait = call.params.getString("pic"), before = user.getString("pic", "g044");
    const int version = user.getInt("picVer");
    const bool usesPhoto = photoVersions::isShown(version);
    if (!std::ranges::count(portraits, portrait)) return refusal("E100008");
    if (portrait == before && !usesPhoto) return refusal("E100008");
    if (portrait != before)
        if (const char* why = payCard(call.player, itemIds::kPortraitCard)) return refusal(why);
    user.set("pic", portrait);
    if (usesPhoto) user.set("picVer", version + photoVersions::kOutOfUse);
    return wireOf({{"pic", portrait}, {"picVer", user.getInt("picVer")}, {"gold", goldOf(call.player)}});
}

// --- a year

static void noteAlliance(Player& lord, const Alliance& alliance) {
    Dictionary& story = lord.section("_story");
    if (!story.has("allianceJionTime")) {
        story.setObject(number(std::floor(turnTime())), "allianceJionTime");
        story.set("allianceName", alliance.name);
    }
    if (alliance.leader() == lord.uid && !story.has("allianceKingTime"))
        story.setObject(number(std::floor(turnTime())), "allianceKingTime");
}

static void fillStory(Player& player, double now, Dictionary& init) {
    constexpr int kYear = 365, kShownDays = 7;
    if (const Alliance* alliance = allianceOf(player)) noteAlliance(player, *alliance);  // he may have been made its leader
    const int days = daysAlive(player);
    if (days < kYear || days >= kYear + kShownDays) return;
    Dictionary* told = copyOf(player.section("_story"));
    setAll(
        *told,
        {{"regTime", std::floor(player.section("user").getDouble("regTime") / 1000)}, {"currentTime", std::floor(now)}, {"regDays", days}});
    init.setObject(Array::create({told}), "anniversaryData");
}

static void fillProfile(Player& player, double now, Dictionary& init) {
    init.setObject(wireOf("debuffList", troublesOf(player)), "debuffObj");
    Dictionary* info = copyOf(*init.getDictionary("playerInfo"));
    init.setObject(merged(info, deedRecord(player)), "playerInfo");
    info->set("alivedays", daysAlive(player));
    Array* shares = Array::create();
    for (auto& [id, share] : *configGroup("share")) shares->addObject(share);
    init.setObject(shares, "fbShare");
    fillStory(player, now, init);
}

// --- the driver

static const char* startTrouble(Order& order) {
    const Dictionary* trouble = configGroup("debuff")->getDictionary(order.word(0));
    if (!trouble || !trouble->getInt("state")) return "no state is behind it";
    tell(order.player, "status.push", startState(order.player, trouble->getInt("state"), order.number(1, 3600), true));
    return nullptr;
}

static const char* lastYear(Order& order) {
    Player& player = order.player;
    const double start = std::floor(order.now) - 365. * 86400;
    player.section("user").setObject(number(start * 1000), "regTime");
    merged(&player.section("_story"), wireOf({{"firstFailTime", start + 9 * 86400.}, {"addSoldierNum", 1500}}));
    return nullptr;
}

// Earlier versions knew names by all their letters, also those that aren't seen. Who isn't found by his name any more is entered anew.
static void enterOldNames(double) {
    for (const Player* each : lookAtAll())
        if (!nameKey(each->name()).empty() && uidOfName(each->name()).empty()) rename(lord(each->uid), each->name());
}

void addProfileRules(Rules& rules) {
    static constexpr HandlerRow handlers[] = {
        {"get.power.info", tellPowerInfo},
        {"get.user.info", tellProfile, kVisitorsToo},
        {"get.user.info.multi", tellProfiles, kVisitorsToo},
        {"get.virtual.user.info", tellVirtualPlayer, kVisitorsToo},
        {"pic.change", changePortrait},
        {"user.check.nickName", checkName},
        {"user.modify.nickName", changeName},
    };
    static constexpr WordRow words[] = {
        {"anniversary", ": the lord has been here for a year; a login shows it", lastYear},
        {"debuff", "ID [SECONDS]: a trouble that his profile lists", startTrouble},
    };
    rules.add(handlers);
    rules.add(words);
    rules.add(DeedRow{countDeed});
    rules.add(InitRow{fillProfile});
    rules.add(MendRow{"spaced names", enterOldNames});
    addAllianceRow({.joined = noteAlliance});
}

}  // namespace server
