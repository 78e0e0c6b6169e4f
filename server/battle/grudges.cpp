#include "server/battle/grudges.h"
#include "server/alliance/alliance.h"
#include "server/battle/battle.h"
#include "server/store.h"
#include <random>

namespace server {

struct Grudge {
    enum Kind { kills, plunder, victories };
    Id enemy;
    Kind kind = kills;  // by their last fight
    long long killed = 0, wounded = 0, powerLost = 0;
    std::map<int, long long> taken;  // by resource
    int timesBeaten = 0;
    void fields(auto& field) {
        field("enemy", enemy);
        field("kind", kind);
        field("killed", killed);
        field("wounded", wounded);
        field("powerLost", powerLost);
        field("taken", taken);
        field("timesBeaten", timesBeaten);
    }
};
struct Grudges {
    std::vector<Grudge> latestLast;
    void fields(auto& field) { field("list", latestLast); }
};
constexpr Kind<Grudges> kGrudges{"grudges"};  // by lord

static Grudge& renewGrudge(const Id& lord, const Id& enemy) {
    constexpr size_t kMostEnemies = 100;
    auto& list = edit(kGrudges, lord).latestLast;
    if (auto old = std::ranges::find(list, enemy, &Grudge::enemy); old != list.end()) std::rotate(old, old + 1, list.end());
    else list.push_back({enemy});
    keepLast(kMostEnemies, list);
    return list.back();
}

void noteFight(const Id& lord, const Id& enemy, const Harm& harm, bool isVictory) {
    Grudge& grudge = renewGrudge(lord, enemy);
    grudge.kind = isVictory ? Grudge::victories : Grudge::kills;
    grudge.timesBeaten += isVictory;
    grudge.killed += harm.killed;
    grudge.wounded += harm.wounded;
    grudge.powerLost += harm.power;
}

void notePlunder(const Id& victim, const Id& robber, const std::map<int, long long>& loot) {
    if (std::ranges::none_of(loot, [](auto& entry) { return entry.second > 0; })) return;
    Grudge& grudge = renewGrudge(victim, robber);
    grudge.kind = Grudge::plunder;
    for (auto [resource, amount] : loot)
        if (amount > 0) grudge.taken[resource] += amount;
}

static Dictionary* grudgeRow(const Grudge& grudge, const Player& enemy) {
    Dictionary* row = Dictionary::create();
    row->set("type", int(grudge.kind));
    row->set("enemyUid", enemy.uid);
    row->set("enemyName", enemy.name());
    row->set("enemyAllianceName", allianceTagOf(enemy));
    row->set("enemyPic", enemy.section("user").getString("pic"));
    row->set("enemypicVer", enemy.section("user").getInt("picVer"));
    if (grudge.kind == Grudge::victories) {
        row->set("num", grudge.timesBeaten);
        return row;
    }
    Array* details = Array::create();
    for (auto [kind, amount] :
         grudge.kind == Grudge::plunder ? grudge.taken : std::map<int, long long>{{0, grudge.killed}, {1, grudge.wounded}}) {
        Dictionary* detail = Dictionary::create();
        detail->set("t", kind);
        detail->setObject(number(amount), "v");
        details->addObject(detail);
    }
    row->setObject(details, "detail");
    return row;
}

static Dictionary* listGrudges(Call& call) {
    const Grudges* kept = read(kGrudges, call.player.uid);
    std::vector<Grudge> list;
    if (kept) list.assign(kept->latestLast.rbegin(), kept->latestLast.rend());
    std::erase_if(list, [](const Grudge& grudge) { return !lookAt(grudge.enemy); });
    std::ranges::stable_sort(list, std::greater(), &Grudge::powerLost);

    const size_t count = std::clamp(call.params.getInt("count"), 0, 30), first = std::max(0, call.params.getInt("page")) * count;
    Array* rows = Array::create();
    for (size_t i = first; i < std::min(first + count, list.size()); ++i) rows->addObject(grudgeRow(list[i], *lookAt(list[i].enemy)));
    Dictionary* reply = Dictionary::create();
    reply->setObject(rows, "enemyList");
    return reply;
}

static void giveSampleGrudges(Player& player, int level, double) {
    constexpr int kEnemies = 12;
    std::mt19937 dice(level);
    int made = 0;
    for (const Player* enemy : lookAtAll(player.kingdom())) {
        if (!enemy->isNeighbour() || enemy->uid == player.uid) continue;
        const auto some = [&](int most) { return (long long)(level * (1 + dice() % most)); };
        const long long killed = some(90), wounded = some(160);
        for (int fights = made % 3 == 2 ? made / 2 : 1; fights > 0; --fights)
            noteFight(player.uid, enemy->uid, {killed, wounded, (killed + wounded) * 2}, made % 3 == 2);
        if (made % 3 == 1)
            notePlunder(
                player.uid, enemy->uid, {{0, some(9000)}, {1, made > 6 ? some(90) : 0}, {2, made > 3 ? some(600) : 0}, {3, some(9000)}});
        if (++made == kEnemies) break;
    }
}

void addGrudgeRules(Rules& rules) {
    rules.add(HandlerRow{"get.hate", listGrudges});
    rules.add(SampleRow{giveSampleGrudges});
}

}  // namespace server
