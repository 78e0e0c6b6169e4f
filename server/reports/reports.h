#pragma once
// What lords read of marches, fights and strikes: a writer for each kind of report. It puts one copy into the mailbox of everybody
// concerned, online or not. A report is a snapshot: later changes of a name or alliance don't reach it. It tells and never pays.
//
//     const BattleOutcome outcome = fightFor(march, city, {.city = victim.uid});
//     reportBattle(outcome, {.place = place, .tile = kCityTile, .loot = {{march.owner, booty}, {victim.uid, losses}}});
#include "records/core/Reward.h"
#include "server/battle/battle.h"
#include "server/mail/mail.h"
#include "server/world/land.h"

namespace server {

using Loot = std::map<int, long long>;  // by resource

struct FoughtFor {
    Place place;
    WorldCityType tile = kCityTile;   // what was fought for
    std::string subject = {};         // the record of a side without a lord
    std::map<Id, Loot> loot = {};     // each lord's own; negative for what was taken from him
    bool isResourceShielded = false;  // nothing could be taken
    bool isDemo = false;              // nobody has lost anything, and only the attacker hears of it
};
void reportBattle(const BattleOutcome& outcome, const FoughtFor& about);

// A horde that came for a city. Each wave joins the others; the end tells of them all.
struct Siege {
    Place place;
    std::string horde;                  // its record
    int failures = 0, wavesBeaten = 0;  // so far
    int points = 0;
};
void reportWave(const BattleOutcome& outcome, const Siege& siege);  // the city's lord is the first defender
void reportSiegeEnd(const Id& lord, const Siege& siege);

void reportScouting(Player& scout, const Site& site);  // what his Radar makes of it, and a notice to those who are there

struct Harvest {
    Place place;
    int level = 0;                   // of the field; -1: an alliance's mine
    Loot load = {};                  // empty: there was nothing left
    Rewards found = {}, extra = {};  // items, which he has already
    bool wasDrivenOff = false;
};
void reportHarvest(Player& lord, const Harvest& harvest);
struct Expedition {
    Place place;
    int seconds = 0;  // that it stayed
    Rewards found = {};
    Troops lost = {};
};
void reportExpedition(Player& lord, const Expedition& expedition);
void reportGoods(Player& sender, Player& receiver, const Loot& goods);
void reportCamp(Player& lord, const Site& site, const Troops& troops);

struct Hunt {
    Place place;
    std::string horde;
    long long left = 0, most = 0;  // of its strength
    Rewards rewards = {};          // which he has already
    bool isFirstKill = false;
    int skillPoints = 0;
    bool cameToCity = false;  // the horde attacked
};
void reportHunt(const BattleOutcome& outcome, const Hunt& hunt);
void reportMissed(Player& lord, Place place, const std::string& horde);  // it was gone

struct BossFight {
    Place place;
    std::string boss;
    long long left = 0, most = 0;
    std::map<Id, long long> damage = {};  // by lord
    Rewards rewards = {};                 // of each, to be collected from the report
    std::map<Id, Rewards> loot = {};      // once it is dead: what each lord finds, in a mail of its own
};
void reportBoss(const BattleOutcome& outcome, const BossFight& fight);

struct Strike {
    Id attacker, victim;
    std::string missile;
    bool wasShotDown = false;
    Loot destroyed = {};
    int chips = 0, wall = 0;
    const Dictionary* way = nullptr;  // from another kingdom: "attackInfo"
};
void reportStrike(const Strike& strike);

// For the chat, before a line carries a report: `line` gets the names of both sides. Null, or the text of why not. The owner's alliance
// hears of a report once in ten minutes; his kingdom's ear costs "reportShareGold", which is taken here.
const char* shareReport(Player& owner, const Id& mailUid, SharedWith readers, Dictionary& line);

void addReportSamples(Rules& rules);

}  // namespace server
