#include "server/battle/fight.h"
#include "records/city/buildingTypes.h"
#include "server/battle/fightRecord.h"
#include "server/handlers.h"
#include <numeric>
#include <random>

namespace server {

std::vector<long long> shareOut(long long total, const std::vector<double>& weights) {
    std::vector<long long> shares(weights.size());
    const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
    if (sum <= 0 || total <= 0) return shares;
    std::vector<std::pair<double, size_t>> remainders;
    long long left = total;
    for (size_t i = 0; i < weights.size(); ++i) {
        if (weights[i] <= 0) continue;
        const double exact = total * (weights[i] / sum);
        left -= shares[i] = (long long)exact;
        remainders.push_back({shares[i] - exact, i});
    }
    std::ranges::sort(remainders);
    for (size_t i = 0; left > 0; ++i, --left) ++shares[remainders[i % remainders.size()].second];
    return shares;
}

namespace fighting {
namespace {

constexpr int kAttack = 800, kDefence = 810, kHealth = 820;  // effects
constexpr int kNoPrey = -1;

using ByGroup = std::array<double, kFightGroups>;

// All rows of a group lose the same share, so a few sums say all about it.
struct Body {
    long long count = 0;
    double health = 0;    // of all, with their bonuses
    double armour = 0;    // the same, each times its defence
    double standing = 0;  // the share of `count`
};

// A row, or a tower.
struct Striker {
    int actor = 0;
    int party = -1, row = -1;
    int prey = kNoPrey;
    double attack = 0, strength = 0;  // of one; and of all, with their bonus
    double heroBonus = 0;
    ByGroup dealt{}, dealtByHero{};  // shares of the enemy's groups

    bool isTower() const { return actor >= kFirstTower; }
    // The share of a whole group that it kills in a round, at full strength.
    double blowOn(const Body& body, int group) const {
        if (isTower()) return strength / 4 / body.health;
        return (group == prey ? 2 : 1) * strength * attack * attack / (attack * body.health + body.armour) / 12;
    }
};

struct Army {
    const Side& side;
    SideResult& result;
    std::array<Body, kFightGroups> bodies{};
    std::vector<Striker> strikers;
    std::vector<std::array<std::vector<double>, kFightGroups>> dealt;  // by actor, the enemy's group and round
    Course course;

    double standing() const {
        double sum = 0;
        for (const Body& body : bodies) sum += body.count * body.standing;
        return sum;
    }
};

double factor(const std::map<int, double>& effects, int first, int group) {
    const auto of = [&](int number) { return effects.contains(number) ? effects.at(number) : 0; };
    return 1 + std::max(-90.0, of(first + 1 + group) + (group == kTraps ? 0 : of(first))) / 100;
}

void enlistRow(Army& army, int party, const std::string& unit, int count) {
    const Dictionary& record = *configRecord(unit);
    const int kind = record.getInt("arm_1") - 1;
    if (count <= 0 || kind < kInfantry || kind > kZombies || record.getDouble("health") <= 0) return;
    const int group = record.getInt("buildId") == buildingTypes::kTrapWorks ? kTraps : kind;
    PartyResult& own = army.result.parties[party];

    Body& body = army.bodies[group];
    const double health = count * record.getDouble("health") * factor(own.effects, kDefence, group) * factor(own.effects, kHealth, group);
    body.count += count;
    body.health += health;
    body.armour += health * record.getDouble("defen");
    body.standing = 1;

    const FightHero& hero = army.side.parties[party].hero;
    if (record.getDouble("attack") > 0)
        army.strikers.push_back({.actor = group,
                                 .party = party,
                                 .row = int(own.rows.size()),
                                 .prey = group == kTraps ? kind : (kind + 1) % kTraps,
                                 .attack = record.getDouble("attack"),
                                 .strength = count * factor(own.effects, kAttack, group),
                                 .heroBonus = hero.id ? std::max(0, hero.level) / 100.0 : 0});
    own.rows.push_back({unit, group, count});
}

void enlist(Army& army) {
    double towerBonus = 0;
    for (int level : army.side.towers) {
        const Dictionary& record = *configRecord(std::to_string(buildingTypes::kWatchtower + level));
        army.strikers.push_back({.actor = kFirstTower + int(army.strikers.size()), .strength = record.getDouble("para1")});
        towerBonus += record.getDouble("para2");
    }
    for (const Party& party : army.side.parties) {
        auto& effects = army.result.parties.emplace_back().effects = party.effects;
        effects[kAttack] += towerBonus;
        effects[kAttack + 1 + kTraps] += towerBonus;
        std::erase_if(effects, [](auto& entry) { return entry.second == 0; });
        for (auto& [unit, count] : party.troops) enlistRow(army, int(army.result.parties.size()) - 1, unit, count);
    }
    army.result.towerKills.resize(army.side.towers.size());
    army.dealt.resize(kFirstTower + army.side.towers.size());
    army.course = {&army.side, &army.result};
    army.course.blows.resize(army.dealt.size());
}

int targetOf(const Striker& striker, const ByGroup& standing) {
    for (int group : {int(kTraps), striker.prey, int(kInfantry), int(kZombies), int(kVehicles), int(kGunners)})
        if (group != kNoPrey && standing[group] > 0) return group;
    return -1;
}

void book(Army& army, Striker& striker, int round, int group, double share, double heroBonus) {
    const auto add = [&](int actor, double part) {
        army.dealt[actor][group].resize(kLastRound + 1);
        army.dealt[actor][group][round] += part;
    };
    const double byHero = share * heroBonus / (1 + heroBonus);
    striker.dealt[group] += share - byHero;
    add(striker.actor, share - byHero);
    if (byHero <= 0) return;
    // A replay shows the leader's hero alone; the others' blows go with their soldiers'.
    add(striker.party == 0 ? kHero : striker.actor, byHero);
    if (striker.party != 0) striker.dealtByHero[group] += byHero;
}

// One side's blows of a round. Answers what stands of the enemy's groups afterwards.
ByGroup strike(Army& army, const Army& enemy, int round) {
    ByGroup standing;
    for (int group = 0; group < kFightGroups; ++group) standing[group] = enemy.bodies[group].standing;

    struct Blow {
        Striker* striker;
        double force, heroBonus;  // `force`: what is left of it
        int target = -1;
        double share = 0;
    };
    std::vector<Blow> blows;
    for (Striker& striker : army.strikers) {
        if (round == 0 && striker.actor < kTraps) continue;
        const double heroBonus = round % 5 == 1 ? striker.heroBonus : 0;
        const double force = (striker.isTower() ? 1 : army.bodies[striker.actor].standing) * army.course.luck[round] * (1 + heroBonus);
        if (force > 0 && striker.strength > 0) blows.push_back({&striker, force, heroBonus});
    }
    // All strike at once. Where that is more than a group can take, each keeps the same part of its blow for the next.
    while (!blows.empty() && targetOf({}, standing) >= 0) {
        ByGroup wanted{}, spent{};
        for (Blow& blow : blows) {
            blow.target = targetOf(*blow.striker, standing);
            wanted[blow.target] += blow.share = blow.force * blow.striker->blowOn(enemy.bodies[blow.target], blow.target);
        }
        for (int group = 0; group < kFightGroups; ++group) {
            spent[group] = wanted[group] > standing[group] ? standing[group] / wanted[group] : 1;
            standing[group] = std::max(0.0, standing[group] - wanted[group]);
        }
        for (Blow& blow : blows) {
            book(army, *blow.striker, round, blow.target, blow.share * spent[blow.target], blow.heroBonus);
            blow.force *= 1 - spent[blow.target];
        }
        std::erase_if(blows, [](const Blow& blow) { return blow.force <= 0; });
    }
    return standing;
}

long long countFallen(Army& army, int group) {
    std::vector<RowResult*> rows;
    std::vector<double> counts;
    for (PartyResult& party : army.result.parties)
        for (RowResult& row : party.rows)
            if (row.group == group) rows.push_back(&row), counts.push_back(row.count);
    const Body& body = army.bodies[group];
    long long fallen = (long long)(body.count * (1 - body.standing));
    if (body.standing > 0) fallen = std::min(fallen, body.count - 1);
    const auto shares = shareOut(fallen, counts);
    for (size_t i = 0; i < rows.size(); ++i) rows[i]->fallen = int(shares[i]);
    return fallen;
}

void creditRows(Army& army, int actor, int group, long long kills) {
    std::vector<double> weights;
    for (const Striker& striker : army.strikers)
        for (double dealt : {striker.dealt[group], striker.dealtByHero[group]}) weights.push_back(striker.actor == actor ? dealt : 0);
    const auto shares = shareOut(kills, weights);
    for (size_t i = 0; i < army.strikers.size(); ++i) {
        const Striker& striker = army.strikers[i];
        if (striker.actor != actor) continue;
        PartyResult& party = army.result.parties[striker.party];
        party.rows[striker.row].kills += int(shares[2 * i]);
        party.heroKills += int(shares[2 * i + 1]);
        party.victims[group] += shares[2 * i] + shares[2 * i + 1];
    }
}

// Rounded down as they add up, so that no group is gone from a replay before its last round.
void spreadOverRounds(Blows& blows, long long kills, const std::vector<double>& dealt, double total) {
    double soFar = 0;
    long long given = 0;
    for (int round = 0; round <= kLastRound; ++round) {
        if (dealt[round] <= 0) continue;
        if (blows.first < 0) blows.first = round;
        blows.last = round;
        soFar += dealt[round];
        given += blows.kills[round] = (long long)(kills * (soFar / total)) - given;
    }
}

// The fallen of an enemy group go to the actors, and each actor's to its rounds and its rows: so result and document agree.
void credit(Army& army, int group, long long fallen) {
    std::vector<double> totals;
    for (auto& byGroup : army.dealt) totals.push_back(std::accumulate(byGroup[group].begin(), byGroup[group].end(), 0.0));
    const auto kills = shareOut(fallen, totals);
    for (int actor = 0; actor < int(kills.size()); ++actor) {
        if (totals[actor] <= 0) continue;
        const std::vector<double>& rounds = army.dealt[actor][group];
        spreadOverRounds(army.course.blows[actor][group], kills[actor], rounds, totals[actor]);

        if (actor >= kFirstTower) {
            army.result.towerKills[actor - kFirstTower] += int(kills[actor]);
            if (!army.result.parties.empty()) army.result.parties[0].victims[group] += kills[actor];
        } else if (actor == kHero) {
            army.result.parties[0].heroKills += int(kills[actor]);
            army.result.parties[0].victims[group] += kills[actor];
        } else {
            creditRows(army, actor, group, kills[actor]);
        }
    }
}

std::optional<Winner> decision(const Army& attackers, const Army& defenders, const FightOptions& options) {
    const double attacking = attackers.standing(), defending = defenders.standing();
    if (defending <= 0) return attacking > 0 ? Winner::attacker : Winner::draw;
    if (attacking <= (options.breaksOff ? 0.8 * attackers.result.count() : 0)) return Winner::defender;
    return {};
}

}  // namespace
}  // namespace fighting

FightResult fight(const Side& attackingSide, const Side& defendingSide, const FightOptions& options, unsigned seed) {
    using namespace fighting;
    FightResult result;
    Army attackers{attackingSide, result.attackers}, defenders{defendingSide, result.defenders};
    enlist(attackers);
    enlist(defenders);

    std::mt19937 dice(seed);
    std::optional<Winner> winner = decision(attackers, defenders, options);
    for (int round = 0; !winner && round <= kLastRound; ++round) {
        for (Army* army : {&attackers, &defenders}) army->course.luck[round] = seed ? 0.9 + 0.2 * dice() / dice.max() : 1;
        const ByGroup defending = strike(attackers, defenders, round), attacking = strike(defenders, attackers, round);
        for (int group = 0; group < kFightGroups; ++group) {
            attackers.bodies[group].standing = attacking[group];
            defenders.bodies[group].standing = defending[group];
        }
        result.rounds = round;
        winner = decision(attackers, defenders, options);
    }
    result.winner = winner.value_or(Winner::draw);

    for (int group = 0; group < kFightGroups; ++group) {
        credit(attackers, group, countFallen(defenders, group));
        credit(defenders, group, countFallen(attackers, group));
    }
    result.document = writeDocument(result, attackers.course, defenders.course);
    return result;
}

Troops PartyResult::fallen() const {
    Troops troops;
    for (const RowResult& row : rows)
        if (row.fallen > 0) troops[row.unit] = row.fallen;
    return troops;
}

Troops PartyResult::standing() const {
    Troops troops;
    for (const RowResult& row : rows)
        if (row.count > row.fallen) troops[row.unit] = row.count - row.fallen;
    return troops;
}

static long long sumOfRows(const SideResult& side, int RowResult::* field) {
    long long sum = 0;
    for (const PartyResult& party : side.parties)
        for (const RowResult& row : party.rows) sum += row.*field;
    return sum;
}

long long SideResult::count() const { return sumOfRows(*this, &RowResult::count); }
long long SideResult::fallen() const { return sumOfRows(*this, &RowResult::fallen); }

long long SideResult::kills() const {
    long long sum = std::accumulate(towerKills.begin(), towerKills.end(), sumOfRows(*this, &RowResult::kills));
    for (const PartyResult& party : parties) sum += party.heroKills;
    return sum;
}

}  // namespace server
