#pragma once
// Marches: they leave, arrive, may stay, and come home, each step an event. What a march does is a row of one of two tables: of its kind,
// and, for attacks, of its target's kind of tile. Other features add theirs where they add their rules.
//
// The functions here change the march, its site and its event, and tell everybody who should hear.
#include "records/core/Reward.h"
#include "records/marches/marchRules.h"
#include "server/battle/battle.h"
#include "server/stock.h"
#include "server/world/land.h"

namespace server {

struct March {
    Id uuid, owner;  // no owner: a horde's
    MarchMethodType method = kAttackMarch;
    MarchState state = kMarchGoing;
    Place home, target;
    int turnedAt = 0;  // the tile where its way home began
    WorldCityType targetType = kEmptyTile;
    std::string subject;  // of the target's site when it left: another one there is not its target

    Troops troops, fallen;  // who stands, and who fell in the last fight
    FightHero hero;
    // What it has cost, and gives back when it goes in vain.
    int stamina = 0;
    Price paid;  // without the goods that it carries
    // What its lord was shown as he sent it; his bonuses may change on the way.
    Loads loads;                     // of one soldier of each type
    int tax = 0;                     // on a trade, per cent
    int bonusLoad = 0;               // per cent
    std::map<int, long long> goods;  // by resource: a trade's, or the booty
    std::string findings;            // further booty, as `parseRewards` reads it

    // Of a rally: the march that leads it, how long that one gathers before it leaves, and where the others join its way.
    Id team;
    double gathers = 0;  // milliseconds; `start` is when it leaves
    Place from;

    double start = 0, end = 0;  // milliseconds, of the present way
    std::vector<int> pieces;    // of that way
    std::vector<int> way;       // of the way out, as first planned
    struct Stay {
        double since = 0, until = 0, changed = 0;  // milliseconds
        double speed = 0;
        long long load = 0, collected = 0;
        int choice = 0;  // of a ruin's durations
        CCSafeObject<Array> log;
        void fields(auto& field) {
            field("since", since);
            field("until", until);
            field("changed", changed);
            field("speed", speed);
            field("load", load);
            field("collected", collected);
            field("choice", choice);
            field("log", log);
        }
    } stay;
    enum Gathering { kNoGathering, kGathered, kFoundNothing, kDrivenOff } gathering = kNoGathering;
    int fieldLevel = 0;
    std::set<Id> warned;
    CCSafeObject<Dictionary> more;  // further keys for clients ("team", "missileId", "attackInfo"...); they win over the usual ones

    void fields(auto& field) {
        field("uuid", uuid);
        field("owner", owner);
        field("method", method);
        field("state", state);
        field("home", home);
        field("target", target);
        field("turnedAt", turnedAt);
        field("targetType", targetType);
        field("subject", subject);
        field("troops", troops);
        field("fallen", fallen);
        field("hero", hero);
        field("stamina", stamina);
        field("paid", paid);
        field("loads", loads);
        field("tax", tax);
        field("bonusLoad", bonusLoad);
        field("goods", goods);
        field("findings", findings);
        field("start", start);
        field("end", end);
        field("pieces", pieces);
        field("way", way);
        field("stay", stay);
        field("warned", warned);
        field("more", more);
        field("gathering", gathering);
        field("fieldLevel", fieldLevel);
        field("team", team);
        field("gathers", gathers);
        field("from", from);
    }
};

// A march that is about to leave. Checks fill in what it costs; all is taken at once afterwards.
struct Departure {
    Player& lord;
    const Dictionary& params;  // of "world.march"; empty when the client only asks
    March march;
    const Site* site;  // null: free land
    Price price;
    MarchLimit limit;
    bool endsShield = false;
    Dictionary* refusalFields = Dictionary::create();
};

struct MarchKind {
    MarchMethodType method;
    bool hasTroops;
    bool isHostile;
    const char* (*check)(Departure& departure);              // null, or the text of why not
    void (*arrive)(March& march, Site* site);                // ends in `stayAt`, `turnHome` or `endMarch`. Null: its target is gone.
    void (*comeHome)(March& march, Player& lord) = nullptr;  // before soldiers and booty do
    std::vector<int> (*time)(const March& march, Player& lord) = nullptr;  // the way's pieces; null: by its troops
    void (*leave)(March& march) = nullptr;                                 // one that has gathered
};

struct TileKind {
    WorldCityType type;
    void (*describe)(const Site& site, Dictionary& tile);  // for "world.get"
    const char* (*check)(Departure& departure);            // of an attack on it
    void (*arrive)(March& march, Site& site);
    void (*detail)(const Site& site, Player& asker, Dictionary& reply) = nullptr;
    void (*due)(March& march, Site& site) = nullptr;    // the time that `stayAt` or `planStay` named has come
    void (*leave)(March& march, Site& site) = nullptr;  // a march that stayed, for whatever reason; the site may be removed here
};

void addMarchKind(const MarchKind& kind);  // the last of a number counts
void addTileKind(const TileKind& kind);
const MarchKind* marchKindOf(int method);  // null: none
const TileKind* tileKindOf(int type);

// --- looking up

double marchNow();                       // milliseconds, as in a march's times
const March* findMarch(const Id& uuid);  // null: none
March& editMarch(const Id& uuid);
Id newMarchId();
std::vector<const March*> marchesOf(const Id& uid);
std::vector<const March*> movingMarches(int kingdom);
std::vector<const March*> marchesAt(const Site& site);  // that stay there
std::vector<const March*> guardsOf(const Site& site);   // likewise, without those who only wait there for a rally to leave
std::string hordeOf(const March& march);                // the record of one without an owner
const March* holderOf(const Site& site);                // null: nobody
std::vector<Id> lordsAt(const Site& site);              // a city's, or those whose troops hold it
bool areAllies(const Id& one, const Id& other);         // two lords of one alliance
inline bool areFriends(const Id& one, const Id& other) { return one == other || areAllies(one, other); }

// --- steps

// By the rules of "world.march", with its parameters. Answers its reply, or a refusal; `left` gets the march's uuid.
Dictionary* depart(Player& lord, const Dictionary& params, Id* left = nullptr);
std::vector<int> wayOf(const March& march, Player& lord);
double loadOf(const March& march);                       // by weight, of those who still march
March& launch(March march, Dictionary* news = nullptr);  // with its `way`; nothing is checked or taken
void hasten(March& march, double milliseconds);          // by that much; at most to now
void setWayTime(March& march, double milliseconds);      // of one that leaves just now, there and back
void stayAt(March& march, Site& site, Dictionary* news = nullptr);
void planStay(March& march, double milliseconds);  // its tile kind's `due` runs then
enum class Turn { recalled, won, lost, done };     // `done`: without a fight, as a scout's or with a full load
// From where it is. `news` goes to all who hear, `spoils` to the owner alone.
void turnHome(March& march, Turn why, Dictionary* news = nullptr, Dictionary* spoils = nullptr);
void turnRound(March& march);                   // in vain: what it has cost comes back
void missTarget(March& march);                  // likewise: it has gone, which hunters are told
void arriveAtTarget(March& march, Site* site);  // does what its kind of tile says; null: it has gone
void recallFrom(const Site& site);              // all who stay there
void endMarch(March& march);                    // at once; whoever is in it is at home

// --- rallies. What their leader does, the others do: they turn, stay and fight with him, each with his own way home.
bool isGathering(const March& march);
bool isUnderway(const March& march);                    // to its target, also while it waits for its leader
std::vector<March*> companionsOf(const March& leader);  // who gather or march with him, without himself
std::vector<Id> lordsWith(const March& leader);         // his first, then theirs
std::vector<March*> partyOf(March& leader);             // he first, then all who march with him
void goAlong(March& march, const March& leader);        // from where it has waited for him
void gatherFor(March& leader, double milliseconds);     // from now on, in place of what was planned

// A fight for a site. The troops of all marches in it are brought up to date, and beaten defenders go home.
struct Assault {
    Id city;
    std::optional<Force> garrison;  // that belongs to no lord
    bool breaksOff = false;
    bool isMerciful = false;  // see `Battle`
};
BattleOutcome fightFor(March& attacker, Site& site, const Assault& assault = {});
bool givesWay(const March& march, const March& holder);  // an ally, or one whom its lord's shield forbids to fight
// Whoever holds it is fought, unless the march gives way. Answers whether the march has the site now; else it is on its way home.
bool takeSite(March& march, Site& site, Dictionary& news);

Dictionary* toWire(const March& march, const Id& address);  // as that lord may see it
Dictionary* detailOf(const March& march);                   // as a member of "world.get.march"
void warn(March& march, const Id& uid);                     // that it comes for him
void warnAnew(const March& march);                          // more come with it, or fewer
void withdrawWarningsOfFriends(int kingdom);                // of those who have become allies on their way
void tellOfMarch(const March& march, const char* push, const Dictionary* news = nullptr, const Dictionary* spoils = nullptr);

// --- the lord

constexpr int kMostStamina = 100;
Troops partOfArmy(Player& lord, double share);  // of each kind at home; all together as many as a march takes
marchRules::Stamina staminaOf(Player& lord);
void addStamina(Player& lord, int points);  // or takes it
Dictionary* staminaNews(Player& lord);
int pveLevelOf(Player& lord);
bool mayGather(const Player& lord, int resource);    // his headquarters have opened it
std::map<int, long long> plunderable(Player& lord);  // by resource: what exceeds his Depot
long long embassyRoom(const Player& host);           // for soldiers who reinforce him
bool isPlunderBarred(const Player& lord);
void strikeWall(Player& lord, int points);  // it burns; at 0 the city falls
void tellCityMarks(Player& lord);           // to those who see it, after a change that no march tells of
bool isYoung(const Player& lord);           // a newcomer, by his Headquarters
bool isGuest(const Player& lord);           // from another State
int homeKingdomOf(const Player& lord);
void setVisits(int kingdom, bool areOpen);  // from the other State; guests go home when they end
Id kingOf(int kingdom);                     // "": none
void crown(int kingdom, const Id& uid);     // as the map has it; for the office see `makeGovernor`

}  // namespace server
