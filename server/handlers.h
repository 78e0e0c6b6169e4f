#pragma once
// What rules are written against. Each request, and each event that falls due, is one *turn*: it is saved as a whole and then its pushes
// go out, or it is refused and changes nothing, whatever it touched before. So a rule checks, changes and tells, and never saves.
//
//     static Dictionary* sendFood(Call& call) {
//         Player* other = findLord(call.params.getString("uid"));
//         if (!other) return refusal(kOddRequest);
//         ...
//         tell(*other, "push.city.refresh", amounts(*other));
//         return wireOf("sent", amount);  // wire.h
//     }
//     constexpr HandlerRow giftHandlers[] = {{"gift.food", sendFood}};
//     void addGiftRules(Rules& rules) { rules.add(giftHandlers); }
//
// What belongs to one lord stands in his `state`; what is shared or large is a record of a kind of its own (store.h). A rule keeps nothing
// in variables of its own from turn to turn: that would be neither saved nor taken back.
#include "engine/base/values.h"
#include <span>

struct Reward;

namespace server {

struct Deed;
using Id = std::string;

struct Message {
    std::string name;
    CCSafeObject<Dictionary> params;
    bool isAhead = false;  // of the reply
};

// All that is kept of a player, a section a key, as the init message sends it: "user", "building", "queue"... Keys that begin with "_" stay
// here. Who is only looked at gives it as `const`.
class PlayerState {
public:
    PlayerState() = default;
    PlayerState(Dictionary* sections) : m_sections(sections) {}
    Dictionary* operator->() { return m_sections; }
    const Dictionary* operator->() const { return m_sections; }
    Dictionary& operator*() { return *m_sections; }
    const Dictionary& operator*() const { return *m_sections; }

private:
    CCSafeObject<Dictionary> m_sections = Dictionary::create();
};

struct Player {
    Id uid;
    std::string uuid;  // the secret with which he logged in; never stored
    PlayerState state;
    bool isVisitor = false;       // of another kingdom: only looks, nothing is kept, and nothing proves the uid
    std::vector<Message> pushes;  // what this turn tells him

    Dictionary& section(const std::string& name);  // an empty one when there is none yet
    Array& list(const std::string& name);
    const Dictionary& section(const std::string& name) const;
    const Array& list(const std::string& name) const;

    std::string name() const;
    int kingdom() const;        // where he lives; a visitor: where he looks
    int gmFlag() const;         // records/core/staff.h
    bool isNeighbour() const;   // one of the sample lords
    double lastLogout() const;  // UTC seconds; see also `isOnline`
    Id address() const;         // for `tell`: the uid, but a visitor's connection has one of its own
};

// --- lords

struct KingdomInfo {
    int id;
    const char* zone;
};
constexpr int kFirstKingdom = 1, kSecondKingdom = 2, kLaunchCentre = 3;
constexpr KingdomInfo kingdoms[] = {{kFirstKingdom, "MUV1"}, {kSecondKingdom, "MUV2"}, {kLaunchCentre, "MUV3"}};

Player* findLord(const Id& uid);  // anybody, online or not, settled up to the turn's time, to be changed; null: nobody
Player& lord(const Id& uid);      // likewise, of whom it is known that he exists
// Far cheaper, for lists and maps, and not to be changed.
const Player* lookAt(const Id& uid);
std::vector<const Player*> lookAtAll(int kingdom = 0);  // 0: of all kingdoms

Id uidOfName(std::string_view name);                   // ignoring case; "": nobody
bool rename(Player& player, const std::string& name);  // false: somebody else has it, in whatever kingdom
bool isOnline(const Id& address);
bool isHeard(const Player& player);  // what he is told now reaches him: he is online, or the turn is his own

// Counts one more, unless there were so many in the last seconds.
bool isTooMany(std::vector<double>& times, double now, size_t most, double seconds);

// --- pushes: they go out when the turn is saved, to those who are there. A request that tells others something too soon after a hundred
// others is refused.

struct Audience {
    Audience(const Player& player) : addresses{player.address()} {}
    Audience(const Id& address) : addresses{address} {}
    Audience(std::vector<Id> addresses) : addresses(std::move(addresses)) {}
    std::vector<Id> addresses;
};
Audience wholeKingdom(int kingdom);  // who is online there, without visitors; 0: everywhere

void tell(const Audience& audience, const std::string& name, Dictionary* params);  // for who asked: behind the reply
void tellAhead(const Audience& audience, const std::string& name, Dictionary* params);
// Now, and again behind the next init data if he was away: logged out, or in another app.
void leaveWord(const Id& uid, const std::string& name, Dictionary* params);
void leaveForLogin(const Id& uid, const std::string& name, Dictionary* params);  // only then: he is on his way to one
void tellLeftWords(Player& player);

// Is this turn refused, the rule runs in one of its own: for what must be known all the same, such as a wrong password.
void ifTakenBack(std::function<void()> rule);

// --- events: stored, and run by time and in the order of their making, each at its own time, whoever is online

double turnTime();     // UTC seconds
double presentTime();  // likewise; later than the turn's while events of a gap are made up for
// With a `name` of one's own choice ("throne.1") it replaces the waiting event of that name. A time that has passed runs next.
Id at(double time, const char* event, Dictionary* args = nullptr, const Id& name = {});
void cancel(const Id& event);    // one that has run or never was: nothing
double timeOf(const Id& event);  // 0: it doesn't wait

// --- rows

struct Call {
    Player& player;
    const Dictionary& params;      // as sent: a number may come as a text
    double now;                    // UTC seconds
    std::vector<Message>& pushes;  // the player's; sent behind the reply
    void push(const std::string& name, Dictionary* params) { pushes.push_back({name, params}); }
    // A refusal drops the turn's pushes too. This runs once all is as it was, to `tell` the true state.
    std::function<void(Player& player)> afterRefusal;
};
Dictionary* refusal(const std::string& textKey);  // the player reads that text; more fields may be set in it
constexpr const char* kOddRequest = "E100085";    // the text for what no client of ours asks for

// "server item 200200 5" of the driver, done for the player who plays there.
struct Order {
    Player& player;
    std::vector<std::string> words;  // behind the row's own
    double now;
    std::string answer;  // printed

    std::string word(size_t index) const { return index < words.size() ? words[index] : ""; }
    std::string wordsFrom(size_t first) const;  // as one text
    int number(size_t index, int absent = 0) const;
    Player* lordAt(size_t index) const;  // by name or uid; null: no such word, or nobody
};

enum Askers { kLordsOnly, kVisitorsToo };
struct HandlerRow {
    const char* name;
    Dictionary* (*handle)(Call& call);  // answers the reply's "params"; one with "errorCode" is a refusal
    Askers askers = kLordsOnly;
};
struct EventRow {
    const char* name;
    void (*run)(const Dictionary& args, double now);
};
struct SettleRow {  // ends what is due for a lord, before any turn gets hold of him
    void (*settle)(Player& player, double now, std::vector<Message>& pushes);
    double (*nextDue)(Player& player) = nullptr;  // UTC seconds, 0: nothing. An event settles him then, also while he is away.
};
struct FollowRow {  // ends each turn that had hold of a lord: for what follows from his bonuses and states, whichever rule changed them
    void (*follow)(Player& player, double now, std::vector<Message>& pushes);
};
struct StartRow {  // gives a new lord, a neighbour too, what everybody begins with
    void (*start)(Player& player, double now);
};
struct InitRow {  // adds to the init data what isn't kept but worked out
    void (*fill)(Player& player, double now, Dictionary& init);
};
struct PresenceRow {
    void (*loggedIn)(Player& player, double now);             // no visitor. What is told here goes out behind the init data.
    void (*loggedOut)(Player& player, double now) = nullptr;  // visitors too
};
struct LateWordRow {  // a word that was left for him, as it stands by now; null: it is out of date
    const char* push;
    Dictionary* (*renew)(Player& player);
};
struct CalendarRow {  // once for the whole server, at midnight UTC; weeks begin on Monday
    void (*newDay)(double now);
    void (*newWeek)(double now) = nullptr;
};
struct OpeningRow {  // at each start of the server, before any event and before the neighbours are made: for what must always be there
    void (*open)(double now);
};
struct MendRow {       // once for each home, and again when old or damaged data was taken over: for what earlier versions left otherwise
    const char* name;  // a new one for each change: a home remembers those that it has had
    void (*mend)(double now);
};
struct NeighboursRow {  // once, when the sample lords of a new home have their names, kingdoms and cities. Draw from a fixed seed.
    void (*prepare)(const std::vector<Player*>& lords, double now);
};
struct SampleRow {  // what `--sample LEVEL` gives a new player; there may be no neighbours
    void (*give)(Player& player, int level, double now);
};
struct WordRow {
    const char* word;
    const char* usage;                 // for the help: "ID N: sets an item's count", ": a new day for all"
    const char* (*run)(Order& order);  // null, or why not: then nothing has changed
};
struct EffectRow {  // one source of what `effect` adds up (stock.h)
    double (*of)(const Player& player, int number, double now);
};
struct GiveRow {  // a type of reward (rewards.h). It adds to `told` what clients apply.
    int type;
    void (*give)(Player& player, const Reward& reward, Array& told);
};
struct ChargeRow {  // a currency that a price names in its `others` (stock.h)
    const char* currency;
    const char* lacking;  // key of the text
    long long (*held)(Player& player);
    void (*take)(Player& player, long long amount);  // below 0: it comes back
};
struct DeedRow {  // hears all that `happened` (deeds.h)
    void (*count)(Player& player, const Deed& deed);
};

// The rows of all features, in the order of features.cpp. A name may have one row only.
struct Rules {
    std::vector<HandlerRow> handlers;
    std::vector<EventRow> events;
    std::vector<SettleRow> settles;
    std::vector<FollowRow> follows;
    std::vector<StartRow> starts;
    std::vector<InitRow> inits;
    std::vector<PresenceRow> presences;
    std::vector<LateWordRow> lateWords;
    std::vector<CalendarRow> calendars;
    std::vector<OpeningRow> openings;
    std::vector<MendRow> mends;
    std::vector<NeighboursRow> neighbours;
    std::vector<SampleRow> samples;
    std::vector<WordRow> words;
    std::vector<EffectRow> effects;
    std::vector<GiveRow> gifts;
    std::vector<ChargeRow> currencies;
    std::vector<DeedRow> deeds;

    // A table of rows, or one: `rules.add(InitRow{fillMails})`.
    void add(const HandlerRow& row);
    void add(const EventRow& row);
    void add(const WordRow& row);
    void add(const MendRow& row);
    void add(const LateWordRow& row);
    void add(const SettleRow& row) { settles.push_back(row); }
    void add(const FollowRow& row) { follows.push_back(row); }
    void add(const StartRow& row) { starts.push_back(row); }
    void add(const InitRow& row) { inits.push_back(row); }
    void add(const PresenceRow& row) { presences.push_back(row); }
    void add(const CalendarRow& row) { calendars.push_back(row); }
    void add(const OpeningRow& row) { openings.push_back(row); }
    void add(const NeighboursRow& row) { neighbours.push_back(row); }
    void add(const SampleRow& row) { samples.push_back(row); }
    void add(const EffectRow& row) { effects.push_back(row); }
    void add(const GiveRow& row) { gifts.push_back(row); }
    void add(const ChargeRow& row) { currencies.push_back(row); }
    void add(const DeedRow& row) { deeds.push_back(row); }
    template <std::ranges::range Table> void add(const Table& table) {
        for (const auto& row : table) add(row);
    }
};
Rules& rules();  // a test may add rows of its own

// --- running rules

struct Answer {
    CCSafeObject<Dictionary> reply;
    std::vector<Message> pushes;  // for who asked
};
// Runs the events that are due, then the request's turn. Within a turn it is part of that one, and its refusal takes nothing back.
Answer handle(Player& player, const std::string& name, const Dictionary& params, double now);
std::vector<std::string> takeUnknownRequests();  // without a row, since the last time
std::vector<Message> settle(Player& player, double now);
void start(Player& player, double now);
Dictionary* initData(Player& player, double now);  // all that a client needs after a login

// The data files, as tools/make-data writes them from data/config: the server's own tables, then those that clients have too.
Dictionary* configRecord(const std::string& id);   // an empty one when absent
Dictionary* configGroup(const std::string& name);  // records by id
Dictionary& switches();                            // what every client is told at login

// Numbers beyond 32 bits, as times in milliseconds are, travel in their own kind.
Ref* number(double value);

}  // namespace server
