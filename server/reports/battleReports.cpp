// Fights between two sides: what each lord on them reads.
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "parties.h"
#include "server/lord/profiles.h"
#include "server/stock.h"

namespace server {
using namespace reports;

namespace {

struct Subject {  // what was fought for, as clients count it
    int tile, battleType, battleMailType;
};
constexpr Subject subjects[] = {
    {kCityTile, 3, 1},
    {kVirtualPlayerTile, 3, 1},
    {kResourceTile, 2, 2},
    {kTerritoryTile, 7, 4},
    {kAllianceResourceTile, 7, 4},
    {kThroneTile, 3, 5},
    {kTrebuchetTile, 3, 5},
};
constexpr Subject kOpenLand{kCampTile, 4, 3}, kWave{kCityTile, 6, 6};

const Subject& subjectOf(int tile) {
    const auto found = std::ranges::find(subjects, tile, &Subject::tile);
    return found == std::end(subjects) ? kOpenLand : *found;
}

int standingOf(const RowResult& row) { return row.count - row.fallen; }

Array* soldierRows(const ForceOutcome& force) {
    Array* rows = Array::create();
    for (const RowResult& row : force.result.rows)
        if (!row.isTrap())
            rows->addObject(wireOf({{"armId", row.unit},
                                    {"num", standingOf(row)},
                                    {"hurt", valueIn(force.wounded, row.unit)},
                                    {"dead", valueIn(force.dead, row.unit)},
                                    {"kill", row.kills}}));
    return rows;
}

Array* trapRows(const ForceOutcome& force) {
    Array* rows = Array::create();
    for (const RowResult& row : force.result.rows)
        if (row.isTrap())
            rows->addObject(wireOf({{"armId", row.unit}, {"num", standingOf(row)}, {"dead", row.fallen}, {"kill", row.kills}}));
    return rows;
}

// Clients add the kills of heroes, towers and traps themselves.
Dictionary* totalsOfSide(const std::vector<ForceOutcome>& side) {
    long long kills = 0, dead = 0, hurt = 0, standing = 0;
    for (const ForceOutcome& force : side)
        for (const RowResult& row : force.result.rows) {
            if (row.isTrap()) continue;
            kills += row.kills;
            standing += standingOf(row);
            dead += valueIn(force.dead, row.unit);
            hurt += valueIn(force.wounded, row.unit);
        }
    return wireOf({{"kill", kills}, {"dead", dead}, {"hurt", hurt}, {"num", standing}});
}

long long powerLostBy(const std::vector<ForceOutcome>& side) {
    long long power = 0;
    for (const ForceOutcome& force : side) power += force.powerLost();
    return power;
}

Array* heroKills(const std::vector<ForceOutcome>& side) {
    Array* kills = Array::create();
    for (const ForceOutcome& force : side)
        if (force.hero.id) kills->addObject(String::create(std::to_string(force.result.heroKills)));
    return kills;
}

Array* helpersOf(const std::vector<ForceOutcome>& side) {
    Array* uids = Array::create();
    for (size_t i = 1; i < side.size(); ++i)
        if (!side[i].owner.empty()) uids->addObject(String::create(side[i].owner));
    return uids;
}

Array* helpReports(const std::vector<ForceOutcome>& side) {
    Array* list = Array::create();
    for (size_t i = 1; i < side.size(); ++i) {
        Dictionary* entry = wireOf({{"uid", side[i].owner}, {"name", side[i].name}, {"armyInfo", soldierRows(side[i])}});
        if (side[i].hero.id) setAll(*entry, {{"heroId", std::to_string(side[i].hero.id)}, {"heroLv", side[i].hero.level}});
        list->addObject(entry);
    }
    return list;
}

Array* effectsOf(const ForceOutcome& leader) {
    Array* list = Array::create();
    for (auto [number, value] : leader.result.effects)
        if (value != 0) list->addObject(wireOf(std::to_string(number).c_str(), fmt::format("{:g}", value)));
    return list;
}

// Of those that the tables know, with what their description says of them.
Array* buffsOf(const ForceOutcome& leader) {
    Array* list = Array::create();
    for (int state : leader.states) {
        if (Dictionary* trouble = troubleOf(state)) {
            list->addObject(trouble);
            continue;
        }
        const Dictionary& record = *configRecord(std::to_string(state));
        list->addObject(wireOf({{"buffID", state}, {"attr", replaceAll(record.getString("value"), "|", ";")}}));
    }
    return list;
}

Array* skillsOf(const ForceOutcome& leader) {
    Array* list = Array::create();
    for (int skill : leader.skills) {
        const std::string id = std::to_string(skill);
        list->addObject(wireOf(id.c_str(), replaceAll(configRecord(id)->getString("base"), "|", ";")));
    }
    return list;
}

Array* refitsOf(const ForceOutcome& leader) {
    Array* list = Array::create();
    for (size_t i = 0; i < leader.refitLevels.size(); ++i)
        if (leader.refitLevels[i] > 0) list->addObject(wireOf({{"type", int(i) + 1}, {"level", leader.refitLevels[i]}}));
    return list;
}

Id uidOfLeader(const ForceOutcome& leader, const std::string& subject) { return leader.owner.empty() ? subject : leader.owner; }

// What both sides read alike. `keys`: how those of one side are named.
struct SideKeys {
    const char *user, *report, *help, *helpers, *total, *heroKills, *power, *effects, *buffs, *skills, *refits, *alliance, *heroId,
        *heroLevel;
};
constexpr SideKeys attackerKeys{"atkUser",
                                "atkReport",
                                "atkHelpReport",
                                "atkHelper",
                                "atkArmyTotal",
                                "atkGenKill",
                                "atkPowerLost",
                                "atkWarEffect",
                                "attBuffList",
                                "attskills",
                                "attTroopTranList",
                                "atkAlliance",
                                "attHeroId",
                                "attHeroLevel"};
constexpr SideKeys defenderKeys{"defUser",
                                "defReport",
                                "defHelpReport",
                                "defHelper",
                                "defArmyTotal",
                                "defGenKill",
                                "defPowerLost",
                                "dfWarEffect",
                                "defBuffList",
                                "defskills",
                                "defTroopTranList",
                                "defAlliance",
                                "defHeroId",
                                "defHeroLevel"};

void addSide(Dictionary& report, const std::vector<ForceOutcome>& side, const SideKeys& keys, const FoughtFor& about, bool isMarching) {
    if (side.empty()) return setAll(report, keys.user, Dictionary::create());
    const ForceOutcome& leader = side[0];
    Dictionary* user = leader.owner.empty() ? strangerOf(about.subject, isMarching, about.place) : portraitOf(*lookAt(leader.owner));
    if (!leader.owner.empty()) setAll(*user, "pointId", isMarching ? cityOf(*lookAt(leader.owner)).index : about.place.index);
    setAll(*user, {{keys.heroId, std::to_string(leader.hero.id)}, {keys.heroLevel, leader.hero.level}});
    setAll(report,
           {{keys.user, user},
            {keys.report, soldierRows(leader)},
            {keys.help, helpReports(side)},
            {keys.helpers, helpersOf(side)},
            {keys.total, totalsOfSide(side)},
            {keys.heroKills, heroKills(side)},
            {keys.power, powerLostBy(side)},
            {keys.effects, effectsOf(leader)},
            {keys.buffs, buffsOf(leader)},
            {keys.skills, skillsOf(leader)},
            {keys.refits, refitsOf(leader)}});
    if (side.size() > 1 && !user->getString("alliance").empty()) setAll(report, keys.alliance, wireOf("abbr", user->getString("alliance")));
}

Dictionary* describe(const BattleOutcome& outcome, const FoughtFor& about, const Subject& subject) {
    const auto& winners = outcome.winner == Winner::attacker ? outcome.attackers : outcome.defenders;
    const Id winner = outcome.winner == Winner::draw || winners.empty() ? "" : uidOfLeader(winners[0], about.subject);
    Dictionary* report = wireOf({{"reportUid", outcome.reportUid},
                                 {"roundNum", outcome.rounds},
                                 {"winner", winner},
                                 {"warPoint", about.place.index},
                                 {"pointId", about.place.index},
                                 {"warServerId", about.place.kingdom},
                                 {"pointType", int(about.tile)},
                                 {"battleType", subject.battleType},
                                 {"battleMailType", subject.battleMailType},
                                 {"isResourceShieldState", about.isResourceShielded},
                                 {"heroState", int(outcome.captured.id > 0)},
                                 {"captureHeroId", outcome.captured.id},
                                 {"captureHeroLevel", outcome.captured.level},
                                 {"isFreeAll", int(outcome.setFree)},
                                 {"isDemoFight", int(about.isDemo)}});
    addSide(*report, outcome.attackers, attackerKeys, about, true);
    addSide(*report, outcome.defenders, defenderKeys, about, false);
    if (!outcome.defenders.empty()) setAll(*report, "defFortLost", trapRows(outcome.defenders[0]));
    Array* towers = Array::create();
    for (size_t i = 0; i < outcome.towers.size() && i < outcome.towerKills.size(); ++i)
        towers->addObject(wireOf({{"level", outcome.towers[i]}, {"kill", outcome.towerKills[i]}}));
    setAll(*report, {{"defTowerKill", towers}, {"atkGen", Array::create()}, {"defGen", Array::create()}});
    return report;
}

long long countOf(const std::vector<ForceOutcome>& side, bool standing) {
    long long count = 0;
    for (const ForceOutcome& force : side)
        for (const RowResult& row : force.result.rows) count += standing ? standingOf(row) : row.count;
    return count;
}

// Against ten times as many, of whom none comes back, nobody can tell how it was.
bool wasHopeless(const BattleOutcome& outcome) {
    return countOf(outcome.attackers, true) == 0 && countOf(outcome.defenders, false) >= 10 * countOf(outcome.attackers, false);
}

enum ReportedResult { kWon, kLost, kDrawn };  // as clients count them

ReportedResult resultFor(const BattleOutcome& outcome, Winner side) {
    return outcome.winner == Winner::draw ? kDrawn : outcome.winner == side ? kWon : kLost;
}

void send(const BattleOutcome& outcome, const FoughtFor& about, const Subject& subject, const Dictionary& report, Winner side) {
    const auto& own = side == Winner::attacker ? outcome.attackers : outcome.defenders;
    const std::string attacker = report.getDictionary("atkUser")->getString("name");
    const Dictionary& defender = *report.getDictionary("defUser");
    std::set<Id> told;
    for (const ForceOutcome& force : own) {
        if (force.owner.empty() || !told.insert(force.owner).second) continue;
        Dictionary* copy = copyOf(report);
        if (const auto loot = about.loot.find(force.owner); loot != about.loot.end()) setAll(*copy, "reward", lootOf(loot->second));
        if (side == Winner::attacker && wasHopeless(outcome)) {
            copy->removeObjectForKey("atkGen");
            copy->removeObjectForKey("defGen");
        }
        Dictionary* summary = wireOf({{"atkName", attacker},
                                      {"defName", defender.getString("name")},
                                      {"npcId", defender.getString("npcId")},
                                      {"win", int(resultFor(outcome, side))}});
        Dictionary* header = wireOf({{"contents", summary},
                                     {"battleType", subject.battleType},
                                     {"battleMailType", subject.battleMailType},
                                     {"pointType", int(about.tile)}});
        sendMail(force.owner, {.type = mailType::battle, .header = header, .detail = copy}, turnTime());
    }
}

}

void reportBattle(const BattleOutcome& outcome, const FoughtFor& about) {
    const Subject& subject = subjectOf(about.tile);
    const Dictionary& report = *describe(outcome, about, subject);
    send(outcome, about, subject, report, Winner::attacker);
    if (!about.isDemo) send(outcome, about, subject, report, Winner::defender);
}

static Dictionary* pointsOf(const Siege& siege) {
    return wireOf({{"failTimes", siege.failures},
                   {"killRound", siege.wavesBeaten},
                   {"userScore", siege.points},
                   {"monsterLevel", configRecord(siege.horde)->getInt("level")}});
}

void reportWave(const BattleOutcome& outcome, const Siege& siege) {
    Dictionary* report = merged(describe(outcome, {.place = siege.place, .subject = siege.horde}, kWave), pointsOf(siege));
    const ForceOutcome& horde = outcome.attackers[0];
    report->set("winPercent", int(100 * sizeOf(horde.standing) / std::max(1LL, sizeOf(horde.troops))));
    for (const ForceOutcome& force : outcome.defenders)
        if (!force.owner.empty()) sendMail(force.owner, {.type = mailType::battle, .detail = copyOf(*report), .isWave = true}, turnTime());
}

void reportSiegeEnd(const Id& lord, const Siege& siege) {
    Dictionary* report = merged(wireOf({{"battleType", 0},
                                        {"msReport", 1},
                                        {"warPoint", siege.place.index},
                                        {"warServerId", siege.place.kingdom},
                                        {"pointType", int(kCityTile)},
                                        {"atkUser", strangerOf(siege.horde, true, siege.place)},
                                        {"defUser", portraitOf(*lookAt(lord))},
                                        {"atkGen", Array::create()},
                                        {"defGen", Array::create()}}),
                                pointsOf(siege));
    Dictionary* header = merged(wireOf({{"battleType", 0}, {"msReport", 1}, {"channelId", "event"}}), pointsOf(siege));
    sendMail(lord, {.type = mailType::battle, .header = header, .detail = report}, turnTime());
}

}  // namespace server
