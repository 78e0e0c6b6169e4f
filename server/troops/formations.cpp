// What a lord has prepared: the formations of his marches, and who is posted on the wall.
#include "engine/base/convert.h"
#include "records/troops/QJFormationInfo.h"
#include "server/store/vip.h"
#include "units.h"

namespace server {

// --- formations. The state's "_formations" holds their texts by index.

constexpr int kFormationCount = 4;

static void fillFormations(Player& player, double, Dictionary& data) {
    Array* all = Array::create();
    for (int index = 1; index <= kFormationCount; ++index) {
        const std::string text = player.section("_formations").getString(std::to_string(index));
        if (text.empty()) continue;
        Dictionary* entry = Dictionary::create();
        entry->set("index", std::to_string(index));
        entry->set("formation", text);
        all->addObject(entry);
    }
    data.set("army_formation_max_count", kFormationCount);
    data.setObject(all, "army_formation");
}

static bool isListed(Player& player, const char* list, const char* key, const std::string& id) {
    Array* all = player.state->getArray(list);
    return all && std::ranges::any_of(rows(*all), [&](Dictionary* entry) { return entry->getString(key) == id; });
}

static Dictionary* saveFormation(Call& call) {
    Player& player = call.player;
    const int index = call.params.getInt("index");
    if (index < 1 || index > kFormationCount) return refusal(kOddRequest);
    if (!isVip(player, call.now) || vipRecord(player)->getInt("team") < 1) return refusal("111600");
    QJFormationInfo formation;
    if (!formation.updateFormatData(index, call.params.getString("formation"))) return refusal(kOddRequest);
    if (!QJFormationInfo::isValidName(formation.name)) return refusal("111609");
    if (!formation.heroId.empty() && !isListed(player, "userHero", "heroId", formation.heroId)) return refusal(kOddRequest);
    for (auto& [id, count] : formation.soldiers)
        if (!isSoldier(id) || count < 1 || count > (long long)countIn(player, kAtHome, id) + countIn(player, kAway, id))
            return refusal(kOddRequest);
    player.section("_formations").set(std::to_string(index), formation.text());
    Dictionary* reply = Dictionary::create();
    fillFormations(player, call.now, *reply);
    return reply;
}

static void giveSampleFormation(Player& player, int, double) {
    player.section("_formations").set("1", "heroid,|name,Raid|107000,300|107200,200");
}

// --- the wall. The state's "wall" is {autoType, defense: {id: 0}}, as clients are told.

Troops wallDefenders(Player& player) {
    Troops posted;
    if (const Dictionary* defence = player.section("wall").getDictionary("defense"))
        for (const std::string& id : defence->allKeys()) posted[id] = 0;
    return posted;
}

static bool canDefend(Player& player, const std::string& id) {
    return isListed(player, "general", "uuid", id) || (isSoldier(id) && countIn(player, kAtHome, id) > 0);
}

static Troops generalsAtHome(Player& player) {
    constexpr int kOnTheWall = 1;
    Troops generals;
    if (Array* all = player.state->getArray("general"))
        for (Dictionary* general : rows(*all))
            if (general->getInt("status") <= kOnTheWall) generals[general->getString("uuid")] = 0;
    return generals;
}

static Dictionary* postOnWall(Player& player, const Troops& defenders, int autoType) {
    Dictionary& wall = player.section("wall");
    wall.set("autoType", autoType);
    wall.setObject(toWire(defenders), "defense");
    return copyOf(wall);
}

static Dictionary* saveDefenders(Call& call) {
    Troops defenders;
    for (const std::string& id : call.params.allKeys())
        if (canDefend(call.player, id)) defenders[id] = 0;
    return postOnWall(call.player, defenders, call.params.getInt("autoType", call.player.section("wall").getInt("autoType")) == 1);
}

static Dictionary* switchAutomaticDefence(Call& call) {
    const bool on = call.params.getInt("autoType") == 1;
    return postOnWall(call.player, on ? generalsAtHome(call.player) : wallDefenders(call.player), on);
}

static const char* defendByWord(Order& order) {
    if (!canDefend(order.player, order.word(0))) return "he has no such general or soldiers";
    Troops defenders = wallDefenders(order.player);
    defenders[order.word(0)] = 0;
    tell(order.player, "defence.push", postOnWall(order.player, defenders, order.player.section("wall").getInt("autoType")));
    return nullptr;
}

void addFormationRules(Rules& rules) {
    rules.add(HandlerRow{"formation.save", saveFormation});
    rules.add(HandlerRow{"wall.auto.def", switchAutomaticDefence});
    rules.add(HandlerRow{"wall.defence", saveDefenders});
    rules.add(StartRow{[](Player& player, double) { postOnWall(player, {}, 0); }});
    rules.add(InitRow{fillFormations});
    rules.add(SampleRow{giveSampleFormation});
    rules.add(WordRow{"defend", "ID: posts a general or a soldier type on the wall", defendByWord});
}

}  // namespace server
