// The document of a fight: its members, and its steps in the rounds of a replay.
#include "server/battle/fightRecord.h"
#include "server/stateFile.h"
#include <numeric>

namespace server::fighting {
namespace {

constexpr const char* kTowerUnit = "109000";
constexpr int kWalkRounds = 6;

int shownIn(int round) { return 2 * round + kWalkRounds; }
// Steps are counted from 0 and hits from 1: a trap or a hero strikes together with the hits of that round.
int playedIn(int round) { return shownIn(round) - 1; }

// A side as a replay has it: a member for each group, under its most numerous unit, and one for each tower.
struct Lineup {
    struct Member {
        int position = 0;  // from 1; 0: there is none
        std::string unit;
        long long count = 0;
    };
    const Course& course;
    int number;                   // 1 attacks
    std::vector<Member> members;  // by actor

    Lineup(const Course& course, int number) : course(course), number(number), members(course.blows.size()) {
        std::array<std::map<std::string, long long>, kFightGroups> units;
        for (const PartyResult& party : course.result->parties)
            for (const RowResult& row : party.rows) {
                units[row.group][row.unit] += row.count;
                members[row.group].count += row.count;
            }
        int position = 0;
        for (int group = 0; group < kFightGroups; ++group) {
            if (units[group].empty()) continue;
            members[group].position = ++position;
            members[group].unit = std::ranges::max_element(units[group], {}, [](auto& entry) { return entry.second; })->first;
        }
        for (size_t tower = kFirstTower; tower < members.size(); ++tower) members[tower] = {++position, kTowerUnit, 1};
    }

    const Party& leader() const {
        static const Party nobody;
        return course.side->parties.empty() ? nobody : course.side->parties[0];
    }
    std::string id(int actor) const {
        return actor == kHero ? fmt::format("{}_2_1", number) : fmt::format("{}_1_{}", number, members[actor].position);
    }
    int gridY(int actor) const { return number == 1 ? 55 - 5 * members[actor].position : 95 + 5 * members[actor].position; }
};

void writeWalks(std::string& steps, const Lineup& own, const Lineup& enemy) {
    for (int actor = 0; actor < kTraps; ++actor) {
        const auto& blows = own.course.blows[actor];
        const auto first = std::ranges::min_element(blows, {}, [](const Blows& on) { return on.first < 0 ? kLastRound + 1 : on.first; });
        if (first->first < 0) continue;
        const int target = int(first - blows.begin());
        steps +=
            fmt::format("{}|mv|1|{}|{}|0|{};", own.id(actor), (own.gridY(actor) + enemy.gridY(target)) / 2, enemy.id(target), kWalkRounds);
    }
}

void writeAttacks(std::string& steps, const Lineup& own, const Lineup& enemy, int actor) {
    for (int target = 0; target < kFightGroups; ++target) {
        const Blows& blows = own.course.blows[actor][target];
        if (blows.first < 0) continue;
        if (actor == kTraps) {
            for (int round = blows.first; round <= blows.last; ++round)
                if (blows.kills[round] > 0)
                    steps +=
                        fmt::format("xj|{}|{}|{}|sh|{};", playedIn(round), own.members[actor].unit, enemy.id(target), blows.kills[round]);
            continue;
        }
        const int start = shownIn(blows.first) - kWalkRounds;
        steps += fmt::format("{}|gj|{}|{}|{}|{}",
                             own.id(actor),
                             enemy.id(target),
                             start,
                             shownIn(blows.last) - start,
                             std::accumulate(blows.kills.begin(), blows.kills.end(), 0LL));
        for (int round = blows.first; round <= blows.last; ++round)
            steps += fmt::format("|{}|{}", own.course.luck[round] > 1.05 ? "bj" : "sh", blows.kills[round]);
        steps += ';';
    }
}

void writeHeroStrikes(std::string& steps, const Lineup& own, const Lineup& enemy) {
    for (int round = 0; round <= kLastRound; ++round) {
        std::string hits;
        int targets = 0;
        for (int target = 0; target < kFightGroups; ++target)
            if (const long long kills = own.course.blows[kHero][target].kills[round]) {
                hits += fmt::format("|{}|sh|{}", enemy.id(target), kills);
                ++targets;
            }
        if (targets)
            steps += fmt::format("{}|{}|{}|{}{};", own.id(kHero), targets == 1 ? "jn" : "sk", own.leader().hero.id, playedIn(round), hits);
    }
}

std::string asJson(std::string_view text) {
    std::string json;
    writeText(json, text);
    return json;
}

std::string sideJson(const Lineup& side) {
    std::string members;
    for (int actor = 0; actor < int(side.members.size()); ++actor)
        if (auto& member = side.members[actor]; member.position)
            members += fmt::format("{0}|{1}|{2}|{2}|1|{3};", member.position, member.unit, member.count, side.gridY(actor));
    const Party& leader = side.leader();
    return fmt::format(R"({{"playerid":{},"playername":{},"playerlevel":{},"pic":{},"member":{},"general":"{}"}})",
                       asJson(leader.uid),
                       asJson(leader.name),
                       leader.level,
                       asJson(leader.picture),
                       asJson(members),
                       leader.hero.id ? fmt::format("1|{}|{}", leader.hero.id, leader.hero.level) : "");
}

}  // namespace

std::string writeDocument(const FightResult& result, const Course& attackers, const Course& defenders) {
    const Lineup sides[] = {{attackers, 1}, {defenders, 2}};
    std::string steps;
    for (int i : {0, 1}) writeWalks(steps, sides[i], sides[1 - i]);
    for (int i : {0, 1}) {
        for (int actor = 0; actor < int(sides[i].members.size()); ++actor) {
            if (actor == kHero) writeHeroStrikes(steps, sides[i], sides[1 - i]);
            else writeAttacks(steps, sides[i], sides[1 - i], actor);
        }
    }
    const SideResult &attacking = result.attackers, &defending = result.defenders;
    return fmt::format(R"({{"battlereport":{{"winside":{},"battleType":0,"maxRound":{},"fround":{},"attlost":{},"deflost":{},)"
                       R"("attRemainForces":{},"defRemainForces":{},"report":{}}},"attacker":{},"defender":{}}})",
                       int(result.winner),
                       shownIn(result.rounds),
                       result.rounds,
                       attacking.fallen(),
                       defending.fallen(),
                       attacking.count() - attacking.fallen(),
                       defending.count() - defending.fallen(),
                       asJson(steps),
                       sideJson(sides[0]),
                       sideJson(sides[1]));
}

}  // namespace server::fighting
