#include "server/battle/battle.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "server/battle/grudges.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/heroes/heroes.h"
#include "server/items/states.h"
#include "server/lord/armedSkills.h"
#include "server/stock.h"
#include "server/troops/army.h"

namespace server {

constexpr int kVehicleAttack = 802;

int ForceOutcome::powerLost() const { return int(std::min(powerOf(wounded) + powerOf(dead), double(INT_MAX))); }

static Party partyOf(const Force& force) {
    Party party{.troops = force.troops, .hero = force.hero, .uid = force.owner, .name = force.name};
    if (force.owner.empty()) return party;
    Player& owner = lord(force.owner);
    for (int number : fightEffects) party.effects[number] = effect(owner, number);
    party.effects[kVehicleAttack] += force.hero.vehicleAttack;
    party.name = owner.name();
    party.picture = owner.section("user").getString("pic");
    party.level = owner.section("user").getInt("level");
    return party;
}

static Side sideOf(const std::vector<Force>& forces) {
    Side side;
    for (const Force& force : forces) side.parties.push_back(partyOf(force));
    return side;
}

static Force garrisonOf(Player& owner) {
    Force force{owner.uid, soldiersAtHome(owner)};
    force.troops.merge(trapsOf(owner));
    force.hero = fightHeroOf(owner, postedHero(owner, kWall));
    return force;
}

static std::vector<int> towersOf(Player& owner) {
    std::vector<int> levels;
    for (Dictionary* building : rows(owner.list("building")))
        if (building->getInt("itemId") == kWatchtower && building->getInt("level") > 0) levels.push_back(building->getInt("level"));
    return levels;
}

static ForceOutcome outcomeOf(const Force& force, const PartyResult& result) {
    ForceOutcome outcome{force, result.standing(), {}, result.fallen(), result};
    if (force.owner.empty()) return outcome;

    Player& owner = lord(force.owner);
    outcome.name = owner.name();
    for (auto& [state, end] : owner.section("effectState"))
        if (hasState(owner, toInt(state.view()))) outcome.states.push_back(toInt(state.view()));
    if (Dictionary* armed = owner.state->getDictionary("_armedSkills"))
        for (auto& [skill, isArmed] : *armed) outcome.skills.push_back(toInt(skill.view()));
    for (int soldierClass = 1; soldierClass <= 4; ++soldierClass) outcome.refitLevels[soldierClass - 1] = refitLevel(owner, soldierClass);
    return outcome;
}

static void spareWhoFindNoBed(ForceOutcome& force) {
    if (force.owner.empty()) return;
    Troops hurt = whoFindBeds(lord(force.owner), force.dead);
    for (RowResult& row : force.result.rows) {
        const int fallen = std::min(row.fallen, hurt[row.unit]);
        force.standing[row.unit] += row.fallen - fallen;
        row.fallen = fallen;
    }
    std::erase_if(hurt, [](auto& entry) { return entry.second <= 0; });
    force.dead = hurt;
}

static void suffer(ForceOutcome& force, Fell where, bool mayUseBeds) {
    if (force.owner.empty() || force.dead.empty()) return;
    force.wounded = takeLosses(lord(force.owner), force.dead, where, mayUseBeds).wounded;
    for (auto& [unit, count] : force.wounded) force.dead[unit] -= count;
    std::erase_if(force.dead, [](auto& entry) { return entry.second <= 0; });
}

// Each row's loss is laid to the enemy lords by what they killed of its group.
static void countLosses(const ForceOutcome& victim, const std::vector<ForceOutcome>& enemies, bool isVictory) {
    Player& owner = lord(victim.owner);
    std::vector<Harm> harms(enemies.size());
    for (const RowResult& row : victim.result.rows) {
        if (row.isTrap() || row.fallen == 0) continue;
        const int unit = toInt(row.unit), wounded = valueIn(victim.wounded, row.unit);
        happened(owner, {Deed::lostSoldiers, row.fallen - wounded, unit, tierOf(unit)});

        std::vector<double> weights;
        for (const ForceOutcome& enemy : enemies) weights.push_back(enemy.result.victims[row.group]);
        const auto fallenBy = shareOut(row.fallen, weights), woundedBy = shareOut(wounded, {fallenBy.begin(), fallenBy.end()});
        for (size_t i = 0; i < enemies.size(); ++i) {
            harms[i].killed += fallenBy[i] - woundedBy[i];
            harms[i].wounded += woundedBy[i];
            harms[i].power += std::llround(fallenBy[i] * configRecord(row.unit)->getDouble("power"));
            if (!enemies[i].owner.empty())
                happened(lord(enemies[i].owner), {Deed::killed, fallenBy[i], unit, tierOf(unit), highestLevel(owner, kHeadquarters)});
        }
    }
    for (size_t i = 0; i < enemies.size(); ++i)
        if (!enemies[i].owner.empty()) noteFight(victim.owner, enemies[i].owner, harms[i], isVictory);
}

static void countBetweenLords(const BattleOutcome& outcome) {
    const auto count = [&](auto& own, auto& enemies, Winner side, Deed::Kind won, Deed::Kind lost) {
        for (const ForceOutcome& force : own) {
            if (force.owner.empty()) continue;
            countLosses(force, enemies, outcome.winner == side);
            if (outcome.winner != Winner::draw) happened(lord(force.owner), {outcome.winner == side ? won : lost});
        }
    };
    count(outcome.attackers, outcome.defenders, Winner::attacker, Deed::wonAttack, Deed::lostAttack);
    count(outcome.defenders, outcome.attackers, Winner::defender, Deed::wonDefence, Deed::lostDefence);
}

BattleOutcome battle(const Battle& setup) {
    BattleOutcome outcome;
    std::vector<Force> defenders = setup.defenders;
    if (!setup.city.empty()) {
        defenders.insert(defenders.begin(), garrisonOf(lord(setup.city)));
        outcome.towers = towersOf(lord(setup.city));
    }
    Side defence = sideOf(defenders);
    defence.towers = outcome.towers;

    outcome.reportUid = newReplayUid();
    const unsigned seed = unsigned(std::hash<std::string>()(fmt::format("{} {}", outcome.reportUid, turnTime()))) | 1;
    FightResult result = fight(sideOf(setup.attackers), defence, {setup.breaksOff}, seed);
    outcome.winner = result.winner;
    outcome.rounds = result.rounds;
    outcome.towerKills = result.defenders.towerKills;
    outcome.document = std::move(result.document);
    for (size_t i = 0; i < setup.attackers.size(); ++i)
        outcome.attackers.push_back(outcomeOf(setup.attackers[i], result.attackers.parties[i]));
    for (size_t i = 0; i < defenders.size(); ++i) outcome.defenders.push_back(outcomeOf(defenders[i], result.defenders.parties[i]));

    std::vector<Id> lords;
    for (auto* side : {&outcome.attackers, &outcome.defenders})
        for (const ForceOutcome& force : *side)
            if (!force.owner.empty()) lords.push_back(force.owner);
    keepReplay(outcome.reportUid, outcome.document, lords);
    if (setup.isDemo) return outcome;

    if (setup.isMerciful)
        for (auto* side : {&outcome.attackers, &outcome.defenders}) std::ranges::for_each(*side, spareWhoFindNoBed);
    const auto isLedByLord = [](const std::vector<Force>& side) { return !side.empty() && !side[0].owner.empty(); };
    const bool isBetweenLords = isLedByLord(setup.attackers) && isLedByLord(defenders);
    // Who falls in an attack on a lord is not carried home, unless his own lord has the medics ready.
    for (ForceOutcome& force : outcome.attackers)
        suffer(force, Fell::away, !isBetweenLords || (!force.owner.empty() && spendArmedSkill(lord(force.owner), kMedicsSkill)));
    for (ForceOutcome& force : outcome.defenders)
        suffer(force, !setup.city.empty() && &force == &outcome.defenders[0] ? Fell::atHome : Fell::away, true);
    if (isBetweenLords) countBetweenLords(outcome);
    return outcome;
}

}  // namespace server
