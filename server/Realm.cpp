/*
 * Runs the game as a row of turns: a rule changes records, and they are committed together or
 * taken back together. Requests, orders, logins and timed events go through `Inside::turn`, whose
 * `finish` runs the follow-up rules, plans each held player's next settling, commits, and sends
 * the gathered pushes after that. `advance` comes before a turn from outside and runs the events
 * that are due, in the order of their times. The free functions that rules call find their realm
 * at the end of the `realms` list, where `InRealm` puts it for the length of a call.
 */
#include "Realm.h"
#include "Ext/utils/days.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "server/Records.h"
#include "server/account/secrets.h"
#include "server/nameKey.h"
#include "server/neighbours.h"
#include "server/wire.h"
#include <cmath>
#include <filesystem>

namespace server {
namespace {

constexpr int kFirstPlayerUid = 1001;
constexpr double kTellsOfDamage = 7 * 86400;
constexpr const char *kPlayerKind = "player", *kDueEvent = "lord.due", *kDayEvent = "calendar.day";

// The JSON is the player's state and nothing more. His uid isn't in it, so `Inside::playerOf`
// fills that in from the record's id; pushes that wait in him aren't stored either.
struct PlayerRecord : stored::Record {
    Player player;
    void write(std::string& json) override { writeObject(json, &*player.state); }
    void read(std::string_view json) override { player.state = readState(json); }
    bool listsFields() const override { return false; }
};
std::unique_ptr<stored::Record> makePlayerRecord() { return std::make_unique<PlayerRecord>(); }

// The serial ties an event to its entry in the agenda. Planning an event again under the same id
// gives it a new serial, and by that `advance` knows the older entry is out of date.
struct StoredEvent {
    double time = 0;
    long long serial = 0;
    std::string name;
    CCSafeObject<Dictionary> args;
    void fields(auto& field) {
        field("time", time);
        field("serial", serial);
        field("name", name);
        field("args", args);
    }
};
// A push that is kept until its player has surely had it: told first, then followed by a request
// that he made himself. Until then each login tells it again.
struct LeftWord {
    std::string name;
    CCSafeObject<Dictionary> params;
    bool wasTold = false;
    double loadedBy = 0;  // until then his client may still be at its loading screen, and asks for things by itself
    void fields(auto& field) {
        field("name", name);
        field("params", params);
        field("wasTold", wasTold);
        field("loadedBy", loadedBy);
    }
};
// When damage was last found, and which devices have heard of it. `tellOfDamage` reads both.
struct DamageNote {
    double time = 0;
    std::set<std::string> toldDevices;
    void fields(auto& field) {
        field("time", time);
        field("toldDevices", toldDevices);
    }
};
constexpr Kind<StoredEvent> kStoredEvents{"event"};
constexpr Kind<std::vector<LeftWord>> kLeftWords{"leftWords"};  // by uid
constexpr Kind<long long> kIdCounters{"counter"};               // by kind
constexpr Kind<Id> kLordNames{"name"};                          // uids, by `nameKey`
// Marks for things that are done once in the life of a store: "file." and a uid, "mend." and a
// row's name, "neighbours".
constexpr Kind<bool> kDoneOnce{"done"};
constexpr Kind<DamageNote> kDamageNotes{"damage"};
constexpr Kind<double> kLastTimes{"time"};

// A binary search, so the table must be sorted by this member. For a name that is missing,
// lower_bound gives the next greater row or the end; the comparison after it turns both into null.
template <class Row> const Row* rowNamed(const std::vector<Row>& rows, std::string_view name, const char* Row::* member) {
    const auto row = std::ranges::lower_bound(rows, name, {}, [&](const Row& each) { return std::string_view(each.*member); });
    return row != rows.end() && name == (*row).*member ? &*row : nullptr;
}

}

// What a realm knows beside its records. The agenda is an index of the stored events and is built
// from them at the start. Taking a turn back restores the records but none of these fields, so
// whoever changes a field inside a rule must see to that himself, as `logIn` does with `online`.
struct Realm::Inside {
    Realm& realm;
    Options options;
    Records records;
    bool isOpen = true;

    // Entries of events that were cancelled or taken back stay until their time, and are passed over then.
    std::set<std::tuple<double, long long, Id>> agenda;
    long long lastSerial = 0;
    std::set<Id> online;
    // Has an entry just for those whose pushes are to be collected here, as `listen` arranges;
    // `sendPushes` adds to entries but makes none.
    std::map<Id, std::vector<Message>> heard;
    std::map<Id, std::vector<double>> telling;  // when a lord's requests told others something, lately

    // --- of the turn
    double now = 0, present = 0;
    std::function<void()> ifTakenBack;
    bool isInTurn = false;
    bool isEvent = false;     // nobody waits for its answer: after a power cut it runs again, so it needn't wait for the disk
    bool hasFailed = false;   // the last turn: something threw
    Player* asker = nullptr;  // keeps his pushes for the answer
    bool hasToldOthers = false;
    // The players this turn may change. They point into the records, so the list is emptied before
    // the records are taken back.
    std::vector<Player*> held;
    // Players with pushes to send whom the turn need not have held: being told something doesn't
    // settle or save anybody.
    std::set<Player*> told;
    std::map<Id, std::vector<Message>> forVisitors;

    Player* playerOf(const Id& uid);  // without saving what is changed; null: nobody
    Player& hold(const Id& uid);
    // Compares the object and not just the uid: a player outside the store may carry a number that
    // is known there too.
    bool isKept(Player& player) { return !player.isVisitor && playerOf(player.uid) == &player; }
    bool turn(double time, Player* asker, const std::function<bool()>& rule);
    bool finish(const std::function<bool()>& rule);
    bool actsTooFast(const Id& uid);
    void planSettling(Player& player);
    void noteTime();
    void sendPushes(bool isGood);
    void runEvent(const Id& id);
    void mend(bool hasOldData);
    void open(bool neighbours);
    bool takeOverOldFiles();  // whether there were any
    void replaceLostLords();
    void beginLord(Player& player, const std::string& device);
    void beginGame(Player& player, const std::string& device, int sampleLevel);
    void giveSample(Player& player, int level);
};

// --- whose turn it is

static auto& realms = *new std::vector<Realm::Inside*>;  // the last one is meant. Never freed: realms may end with the program.

static Realm::Inside& realmInTurn() {
    // For rules that are tried on a player alone; it stays.
    if (realms.empty()) new Realm({}, gameClock::wall());
    // After the line above the list isn't empty, as a realm's constructor puts itself in.
    return *realms.back();
}

namespace {
// Makes a realm the one that is meant until the scope ends, also when an exception ends it. These
// must end in the reverse order of their beginning, since the last entry is the one taken off.
struct InRealm {
    explicit InRealm(Realm::Inside& inside) { realms.push_back(&inside); }
    ~InRealm() { realms.pop_back(); }
};
}

// --- records

stored::Record* stored::find(const char* kind, const Id& id, Maker maker) { return realmInTurn().records.find(kind, id, maker); }
stored::Record& stored::edit(const char* kind, const Id& id, Maker maker) { return realmInTurn().records.edit(kind, id, maker); }
void stored::erase(const char* kind, const Id& id) { realmInTurn().records.erase(kind, id); }

// "12", "room12", or nine digits at the end of a longer one. An id with a dot has a name of its own.
static long long numberOf(const Id& id) {
    constexpr size_t kDigits = 9;
    // For an id of digits alone the search gives npos, and npos + 1 is 0. "room12" begins at 4 and
    // yields 12; "123456789012" is cut to its last nine digits, 456789012, which still fit an int.
    const size_t begin = id.find_last_not_of("0123456789") + 1;
    return id.find('.') == id.npos ? toInt(id.substr(std::max(begin, id.size() - std::min(id.size(), kDigits)))) : 0;
}

Id stored::newId(const char* kind) {
    // The count is a record as well, so a turn that is taken back gives its numbers back too.
    long long& last = server::edit(kIdCounters, kind);
    // The first of its kind, or the count was lost with a damaged store.
    if (last == 0)
        for (const Id& id : ids(kind, "")) last = std::max(last, numberOf(id));
    return std::to_string(++last);
}
std::vector<Id> stored::ids(const char* kind, std::string_view prefix) { return realmInTurn().records.ids(kind, prefix); }

// --- lords

Player* Realm::Inside::playerOf(const Id& uid) {
    auto* record = static_cast<PlayerRecord*>(records.find(kPlayerKind, uid, makePlayerRecord));
    if (!record) return nullptr;
    Player& player = record->player;
    if (player.uid.empty()) player.uid = uid;
    return &player;
}

// What this tells was so before the turn's own rule, whose reply knows better.
static void bringUpToDate(Player& player, double now) {
    // Marks just what settling adds. If two pushes wait already and a third comes from a settle
    // row, only the third goes ahead.
    const size_t before = player.pushes.size();
    for (auto& row : rules().settles) row.settle(player, now, player.pushes);
    for (size_t i = before; i < player.pushes.size(); ++i) player.pushes[i].isAhead = true;
}

Player& Realm::Inside::hold(const Id& uid) {
    // Asked before `edit`, which makes the record if there is none. A player who is new in this
    // turn has nothing to settle.
    const bool isNew = !playerOf(uid);
    records.edit(kPlayerKind, uid, makePlayerRecord);
    Player& player = *playerOf(uid);
    if (std::ranges::count(held, &player)) return player;
    // He goes on the list before he is settled. A settle row that asks for the same player again
    // then finds him there and gets him back at once, instead of settling him without end.
    held.push_back(&player);
    if (isInTurn && !isNew) bringUpToDate(player, now);
    return player;
}

const Player* lookAt(const Id& uid) { return realmInTurn().playerOf(uid); }
// Looks first, because `hold` would begin an empty player under an unknown uid.
Player* findLord(const Id& uid) { return lookAt(uid) ? &realmInTurn().hold(uid) : nullptr; }
// The uid must be known. Whoever isn't sure of that calls `findLord`.
Player& lord(const Id& uid) {
    assert(lookAt(uid));
    return realmInTurn().hold(uid);
}

// Kingdom 0 stands for all of them. The players are neither settled nor saved, so what they show
// may lag behind the turn's time.
std::vector<const Player*> lookAtAll(int kingdom) {
    std::vector<const Player*> all;
    for (const Id& uid : stored::ids(kPlayerKind, ""))
        if (const Player* player = lookAt(uid); !kingdom || player->kingdom() == kingdom) all.push_back(player);
    return all;
}

Id uidOfName(std::string_view name) {
    const Id* uid = read(kLordNames, nameKey(name));
    return uid ? *uid : "";
}

bool rename(Player& player, const std::string& name) {
    if (const Id owner = uidOfName(name); !owner.empty() && owner != player.uid) return false;
    // The old name goes first: when both names have the same key, the other order would erase the
    // entry just made. The owner is checked because `claimName` comes here with a name that may
    // belong to somebody else.
    if (uidOfName(player.name()) == player.uid) erase(kLordNames, nameKey(player.name()));
    edit(kLordNames, nameKey(name)) = player.uid;
    player.section("user").set("name", name);
    return true;
}

// Takes the first free form of the name: if "Anna" and "Anna-2" belong to others, he becomes
// "Anna-3".
static void claimName(Player& player) {
    const std::string wanted = player.name();
    std::string name = wanted;
    for (int number = 2; !rename(player, name); ++number) name = fmt::format("{}-{}", wanted, number);
}

bool isOnline(const Id& address) { return realmInTurn().online.contains(address); }
// The asker gets his pushes with the answer, so he hears them without being online.
bool isHeard(const Player& player) { return realmInTurn().asker == &player || isOnline(player.address()); }

// Counts over a sliding span. A time exactly `seconds` old drops out, and a call that is one too
// many isn't noted, so it doesn't lengthen the wait.
bool isTooMany(std::vector<double>& times, double now, size_t most, double seconds) {
    std::erase_if(times, [&](double time) { return time <= now - seconds; });
    if (times.size() >= most) return true;
    times.push_back(now);
    return false;
}

// Above the pace of busy fingers.
bool Realm::Inside::actsTooFast(const Id& uid) {
    constexpr size_t kMostTold = 100;
    constexpr double kSeconds = 30;
    // The order matters: a request that told nobody anything isn't counted. `telling` is no
    // record, so a request stays counted even when its turn is taken back.
    return hasToldOthers && isTooMany(telling[uid], now, kMostTold, kSeconds);
}

// --- pushes

Audience wholeKingdom(int kingdom) {
    std::vector<Id> found;
    for (const Id& address : realmInTurn().online)
        if (const Player* player = lookAt(address); player && (!kingdom || player->kingdom() == kingdom)) found.push_back(address);
    return found;
}

// Sends nothing yet, but puts the message where `sendPushes` or the answer will fetch it. An
// address named twice gets it once, and one that is offline gets nothing; `leaveWord` is there for
// what must not be lost.
static void postTo(const Audience& audience, const Message& message) {
    Realm::Inside& realm = realmInTurn();
    for (const Id& address : std::set<Id>(audience.addresses.begin(), audience.addresses.end())) {
        if (realm.asker && realm.asker->address() == address) {
            realm.asker->pushes.push_back(message);
        } else if (isOnline(address)) {
            realm.hasToldOthers = true;
            // Visitors have no player in the store, so their messages wait under the address.
            Player* player = realm.playerOf(address);
            (player ? player->pushes : realm.forVisitors[address]).push_back(message);
            if (player) realm.told.insert(player);
        }
    }
}
void tell(const Audience& audience, const std::string& name, Dictionary* params) { postTo(audience, {name, params}); }
void tellAhead(const Audience& audience, const std::string& name, Dictionary* params) { postTo(audience, {name, params, true}); }

// By the mark a client knows what it has heard, whichever of its lords that was for.
static void keepWord(const Id& uid, const std::string& name, Dictionary* params, bool wasTold) {
    if (const Player* player = lookAt(uid); !player || player->isNeighbour()) return;
    auto& words = edit(kLeftWords, uid);
    // The mark goes into the caller's own dictionary, which therefore can't be null, and so
    // travels with the push that `leaveWord` sends next. The count at the end keeps two equal
    // words of one turn apart.
    params->set("word", fmt::format("{} {} {} {}", name, uid, turnTime(), words.size()));
    words.push_back({name, params, wasTold});
}

void leaveForLogin(const Id& uid, const std::string& name, Dictionary* params) { keepWord(uid, name, params, false); }

// There are three cases. Who is away finds the word at his next login. Who is online is told now,
// but it is kept until a request shows that he heard. Who asked gets it with his answer, and it
// isn't kept.
void leaveWord(const Id& uid, const std::string& name, Dictionary* params) {
    const bool isThere = isOnline(uid);
    if (!isThere || realmInTurn().asker != lookAt(uid)) keepWord(uid, name, params, isThere);
    if (isThere) tell(uid, name, params);
}

void tellLeftWords(Player& player) {
    const auto* words = read(kLeftWords, player.address());
    if (!words) return;
    for (auto& [name, params, wasTold, loadedBy] : *words) {
        const LateWordRow* row = rowNamed(rules().lateWords, name, &LateWordRow::push);
        // With a row for this push, the word is made anew from how things stand now, and null
        // means that there is nothing left to tell. Such a word is still marked as told below, so
        // it goes away with the others.
        Dictionary* now = row ? row->renew(player) : params.get();
        if (!now) continue;
        // A renewed word is another dictionary, yet the client must know it by the old mark.
        now->set("word", params->getString("word"));
        tell(player, name, now);
    }
    // The client opens them behind its loading screen, and may not get there.
    constexpr double kLoading = 30;
    for (LeftWord& word : edit(kLeftWords, player.uid)) {
        word.wasTold = true;
        word.loadedBy = turnTime() + kLoading;
    }
}

// Who looks at another app hears no push, though his line may hold. Who asks for something has heard it.
static void forgetToldWords(const Player& player) {
    const auto* words = read(kLeftWords, player.address());
    // After a login at 1000 a word stays until 1030, whatever is asked before. One told to a
    // player who was online has `loadedBy` 0, and his next request clears it.
    const auto isHeard = [](const LeftWord& word) { return word.wasTold && word.loadedBy <= turnTime(); };
    // Reads before it edits, so a request with nothing to forget doesn't touch the record.
    if (!words || std::ranges::none_of(*words, isHeard)) return;
    if (!std::ranges::all_of(*words, isHeard)) std::erase_if(edit(kLeftWords, player.uid), isHeard);
    else erase(kLeftWords, player.uid);
}

// Takes the waiting pushes out of everybody but the asker even when the turn was no good, or they
// would go out with the next one. Afterwards the good ones are delivered.
void Realm::Inside::sendPushes(bool isGood) {
    std::map<Id, std::vector<Message>> all = std::exchange(forVisitors, {});
    told.insert(held.begin(), held.end());
    for (Player* player : told)
        if (player != asker && !player->pushes.empty()) all[player->uid] = std::exchange(player->pushes, {});
    told.clear();
    held.clear();
    if (!isGood) return;
    for (auto& [address, pushes] : all) {
        // Settling leaves pushes in players who are away too. They end here.
        if (!online.contains(address)) continue;
        // Stable, so that both halves keep their order: a, B, c with B ahead becomes B, a, c.
        std::ranges::stable_partition(pushes, &Message::isAhead);
        for (const Message& push : pushes) {
            if (heard.contains(address)) heard[address].push_back(push);
            if (realm.deliver) realm.deliver(address, push);
        }
    }
}

// --- events

double turnTime() { return realmInTurn().now; }
// While old events are caught up on, the two times differ: for an event due at 400 that runs at
// 1000, `turnTime` is 400 and this is 1000.
double presentTime() { return std::max(realmInTurn().present, turnTime()); }
// There is room for one rule, so a later call in the same turn replaces the earlier one.
void ifTakenBack(std::function<void()> rule) { realmInTurn().ifTakenBack = std::move(rule); }

// Plans an event, or moves the one that has this name already; its older agenda entry then fails
// the serial check in `advance`. A time before the turn's own is raised to it: an event at 400
// that asks for 300 gets 400.
Id at(double time, const char* event, Dictionary* args, const Id& name) {
    Realm::Inside& realm = realmInTurn();
    const bool isOwn = std::string_view(event) == kDueEvent || std::string_view(event) == kDayEvent;
    if (!isOwn && !rowNamed(rules().events, event, &EventRow::name)) logError("server: no row runs the event {}", event);
    const Id id = name.empty() ? newId(kStoredEvents) : name;
    const StoredEvent& stored = edit(kStoredEvents, id) = {std::max(time, realm.now), ++realm.lastSerial, event, args};
    realm.agenda.emplace(stored.time, stored.serial, id);
    return id;
}

void cancel(const Id& event) { erase(kStoredEvents, event); }

double timeOf(const Id& event) {
    const StoredEvent* stored = read(kStoredEvents, event);
    return stored ? stored->time : 0;
}

// Keeps one event per player, "due." and his uid, at the earliest time any settle row names; 0
// means that a row waits for nothing. From 900, 0 and 700 comes 700. If that is what is stored,
// nothing is written.
void Realm::Inside::planSettling(Player& player) {
    double first = 0;
    for (auto& row : rules().settles)
        if (const double due = row.nextDue ? row.nextDue(player) : 0; due > 0 && (first == 0 || due < first)) first = due;
    const Id event = "due." + player.uid;
    if (first == timeOf(event)) return;
    if (first == 0) return cancel(event);
    Dictionary* args = Dictionary::create();
    args->set("uid", player.uid);
    // What is due already and still there must not make the events go round without the time moving.
    at(first > now || !isInTurn ? first : now + 1, kDueEvent, args, event);
}

// The event's name is its id as well, so no second one can stand beside it.
static void planNextDay(double now) { at(nextDay(now), kDayEvent, nullptr, kDayEvent); }

// Here `now` is the event's own time and not the clock's. After a stop of three days the days are
// therefore turned one after another, each planning the next.
static void turnDay(double now) {
    for (auto& row : rules().calendars) {
        if (row.newDay) row.newDay(now);
        if (row.newWeek && weekdayOf(now) == 0) row.newWeek(now);
    }
    planNextDay(now);
}

void Realm::Inside::runEvent(const Id& id) {
    // A copy, as `cancel` erases the record it comes from. That happens before the event runs,
    // because the event may plan itself again under the same id, as the day does, and a later
    // `cancel` would erase the new one.
    const StoredEvent event = *read(kStoredEvents, id);
    cancel(id);
    // Finding him is enough: `hold` settles him, and `finish` plans his next time.
    if (event.name == kDueEvent) findLord(event.args->getString("uid"));
    else if (event.name == kDayEvent) turnDay(now);
    else if (const EventRow* row = rowNamed(rules().events, event.name, &EventRow::name))
        row->run(event.args ? *event.args : *Dictionary::create(), now);
    else logWarn("server: nobody runs the event {}", event.name);
}

// Answers false when the processor time ran out with events still due; the next call goes on from
// there. The first event runs however little time is given, so repeated calls get ahead.
bool Realm::advance(double now, double seconds) {
    Inside& inside = *m_inside;
    if (inside.isInTurn) return true;
    const double end = gameClock::processorTime() + seconds;
    const InRealm here(inside);
    inside.present = now;
    // Changes made outside a turn, as on a player whom `find` gave out, are saved here before an
    // event could mix with them.
    if (inside.records.isTouched() || !inside.told.empty() || !inside.forVisitors.empty()) inside.finish([] { return true; });
    for (bool isFirst = true; !inside.agenda.empty() && std::get<0>(*inside.agenda.begin()) <= now; isFirst = false) {
        if (!isFirst && gameClock::processorTime() > end) return false;
        // The entry is taken out as a whole, so it can go back with another time, which an element
        // inside a set doesn't allow.
        auto next = inside.agenda.extract(inside.agenda.begin());
        auto& [time, serial, id] = next.value();
        const StoredEvent* event = read(kStoredEvents, id);
        // Cancelled, or planned again since: the entry is dropped here.
        if (!event || event->serial != serial) continue;
        const AutoreleasePool::Inner pool;
        inside.isEvent = true;
        const bool isDone = inside.turn(time, nullptr, [&inside, id = id] {
            inside.runEvent(id);
            return true;
        });
        inside.isEvent = false;
        if (isDone) continue;
        if (inside.hasFailed) {  // the others needn't wait for it
            constexpr double kNextTry = 60;
            // Just the agenda moves, from 1000 to 1060 for instance. The record was taken back
            // with its old serial, so the entry is still valid then.
            time = now + kNextTry;
            inside.agenda.insert(std::move(next));
            continue;
        }
        // It can't be saved just now, and nothing may pass it.
        inside.agenda.insert(std::move(next));
        break;
    }
    inside.now = now;
    return true;
}

// --- turns

// Each minute will do: how late it is counts only after the clock was put back.
void Realm::Inside::noteTime() {
    constexpr double kPause = 60;
    const double* last = read(kLastTimes, "last");
    // The constructor starts no earlier than this time. With 1000 noted, 1060 writes nothing yet
    // and 1061 does.
    if (const double time = std::max(now, present); !last || time > *last + kPause) edit(kLastTimes, "last") = time;
}

// However the rule ends, so does the turn: memory may run out anywhere.
bool Realm::Inside::finish(const std::function<bool()>& rule) {
    bool isSaved = false;
    hasFailed = false;
    try {
        const bool isGood = rule();
        // Goes by index and asks for the size each time, since a follow row may hold further
        // players. They are added at the end and get their turn in the same loop.
        for (size_t i = 0; isGood && i < held.size(); ++i) {
            for (auto& row : rules().follows) row.follow(*held[i], now, held[i]->pushes);
            planSettling(*held[i]);
        }
        if (isGood && !held.empty()) noteTime();
        isSaved = isGood && records.commit(!isEvent);
    } catch (const std::exception& error) {
        hasFailed = true;
        logError("server: a turn failed and is taken back: {}", error.what());
    }
    isInTurn = false;
    // Comes after the commit, so that nobody hears of what wasn't kept, and before the records are
    // taken back, as the lists it empties point into them.
    sendPushes(isSaved);
    if (!isSaved) records.takeBack();
    return isSaved;
}

bool Realm::Inside::turn(double time, Player* asking, const std::function<bool()>& rule) {
    // A turn within a turn is part of the outer one: nothing is committed or taken back here, and
    // it is for the outer rule to heed the answer.
    if (isInTurn) return rule();
    const InRealm here(*this);
    now = time;
    isInTurn = true;
    asker = asking;
    const bool isSaved = finish(rule);
    // `sendPushes` passes over the asker, so what a lost turn told him is removed here.
    if (asker && !isSaved) asker->pushes.clear();
    asker = nullptr;
    // Emptied before it runs, so the turn below doesn't find the same rule again.
    const auto after = std::exchange(ifTakenBack, nullptr);
    if (!isSaved && after) {
        // `whyNotSaved` speaks of the turn that was asked for, so the second one must not change
        // its outcome.
        const bool failedFirst = hasFailed;
        turn(time, nullptr, [&] {
            after();
            return true;
        });
        hasFailed = failedFirst;
    }
    return isSaved;
}

bool Realm::turn(double now, const std::function<bool()>& rule) {
    advance(now);
    return m_inside->turn(now, nullptr, rule);
}

// A turn of one player, who may be one that the store doesn't keep. Answers what he is told.
static std::optional<std::vector<Message>> turnOf(Realm::Inside& inside, Player& player, double now, const std::function<bool()>& rule) {
    const bool isNested = inside.isInTurn;
    inside.realm.advance(now);
    // Taking records back doesn't reach a player whom the store doesn't keep, so his state is
    // written down before the rule and read again if the turn fails.
    std::optional<std::string> before;
    const bool isSaved = inside.turn(now, &player, [&] {
        if (inside.isKept(player)) {
            inside.hold(player.uid);
        } else {
            before = writeState(*player.state);
            if (!player.isVisitor) bringUpToDate(player, now);
        }
        return rule();
    });
    // Inside another turn the pushes stay with the player, for the outermost one to collect.
    if (isSaved) return isNested ? std::vector<Message>() : std::exchange(player.pushes, {});
    if (before && *before != writeState(*player.state)) player.state = readState(*before);
    return std::nullopt;
}

// Some requests answer "1" in that place when all is well.
static bool isRefusal(const Dictionary& reply) { return reply.has("errorCode") && reply.getString("errorCode") != "1"; }

static std::vector<std::string> s_unknownRequests;
std::vector<std::string> takeUnknownRequests() { return std::exchange(s_unknownRequests, {}); }

// A client sends these by itself: as a sign of life, when its player is back, and when that closes the window of his alliance's science.
static bool isFromPlayer(std::string_view request) {
    constexpr std::string_view kByItself[] = {"time.heartbeat.check", "login.init", "al.contribution"};
    return !std::ranges::count(kByItself, request);
}

Answer Realm::request(Player& player, const std::string& name, const Dictionary& params, double now) {
    const HandlerRow* row = rowNamed(rules().handlers, name, &HandlerRow::name);
    if (!row) {
        constexpr size_t kKept = 16;  // a server that runs alone is never asked for them
        if (s_unknownRequests.size() < kKept && !std::ranges::count(s_unknownRequests, name)) {
            logWarn("server: nobody handles {:?}", name.substr(0, 64));
            s_unknownRequests.push_back(name);
        }
        return {refusal("E100048")};
    }
    if (player.isVisitor && row->askers != kVisitorsToo) return {refusal("E100048")};

    Call call{player, params, now, player.pushes};
    CCSafeObject<Dictionary> reply;
    const bool isOwnTurn = !m_inside->isInTurn;
    auto pushes = turnOf(*m_inside, player, now, [&] {
        // Comes before the handler, so a word that the handler itself leaves isn't cleared by the
        // same request.
        if (isFromPlayer(name)) forgetToldWords(player);
        // Settling came before this and may have told others something. That isn't held against
        // the asker.
        if (isOwnTurn) m_inside->hasToldOthers = false;
        reply = row->handle(call);
        if (reply && isRefusal(*reply)) return false;
        // Turns a good reply into a refusal, which the next line makes into a turn that is taken
        // back.
        if (isOwnTurn && m_inside->actsTooFast(player.uid)) reply = refusal("writes_too_fast");
        return !reply || !isRefusal(*reply);
    });
    if (pushes) return {reply, *pushes};
    // No refusal by the handler, yet the turn is lost: either something threw, perhaps before
    // there was a reply, or the commit failed.
    if (!reply || !isRefusal(*reply)) return {refusal(whyNotSaved())};
    // What a handler wants kept in spite of its refusal needs a turn of its own, as the first one
    // is taken back with all it did.
    if (call.afterRefusal)
        pushes = turnOf(*m_inside, player, now, [&] {
            call.afterRefusal(player);
            return true;
        });
    return {reply, pushes.value_or(std::vector<Message>())};
}

Answer handle(Player& player, const std::string& name, const Dictionary& params, double now) {
    return realmInTurn().realm.request(player, name, params, now);
}

// The rule does nothing, because `turnOf` has brought the player up to date before it runs.
std::vector<Message> settle(Player& player, double now) {
    return turnOf(realmInTurn(), player, now, [] { return true; }).value_or(std::vector<Message>());
}

Realm::Outcome Realm::order(Player& player, const std::vector<std::string>& words, double now) {
    const WordRow* row = words.empty() ? nullptr : rowNamed(rules().words, words[0], &WordRow::word);
    if (!row) return {false, "the server knows no such word"};
    Order order{player, {words.begin() + 1, words.end()}, now};
    const char* why = nullptr;
    const bool isDone = turn(now, [&] {
        lord(player.uid);
        // A row answers null when it is done, or else the reason why not. A turn that failed
        // without a reason is therefore one that couldn't be saved or threw.
        return !(why = row->run(order));
    });
    return {isDone, isDone ? order.answer : why ? why : "it can't be saved"};
}

// --- opening

bool Realm::Inside::takeOverOldFiles() {
    bool found = false;
    std::error_code error;
    for (const auto& file : std::filesystem::directory_iterator(options.oldPlayers, error)) {
        const Id uid = file.path().stem();
        // The mark is set before the store is asked and before the file is read, so a file counts
        // as done even if its player is known or it turns out damaged. `nextUid` and
        // `replaceLostLords` pass over its number by that mark.
        if (file.path().extension() != ".json" || std::exchange(edit(kDoneOnce, "file." + uid), true) || lookAt(uid)) continue;
        const auto bytes = FileUtils::read(file.path());
        Dictionary* state = readState(bytes ? std::string_view(reinterpret_cast<const char*>(bytes->data()), bytes->size()) : "");
        const Dictionary* user = state->getDictionary("user");
        if (!user || user->getString("uuid").empty()) {
            logError("server: {} is damaged. It stays as it is, and its player begins anew", file.path().string());
            edit(kDamageNotes, "last") = {now};
            continue;
        }
        Player& player = hold(uid);
        player.state = state;
        claimName(player);
        found = true;
    }
    return found;
}

// Others still speak of them, and letters, rooms and phones know them by their numbers: each begins anew under his own.
void Realm::Inside::replaceLostLords() {
    // Finds out how far the numbers went from three traces: the players left, the owners of names,
    // and the count that `create` notes. If they reach 1005 and 1001 and 1003 are whole, then
    // 1002, 1004 and 1005 begin anew.
    std::vector<Id> uids = stored::ids(kPlayerKind, "");
    for (const Id& name : idsOf(kLordNames)) uids.push_back(*read(kLordNames, name));
    long long& highest = edit(kIdCounters, kPlayerKind);
    for (const Id& uid : uids)
        if (toInt(uid) < kFirstNeighbourUid) highest = std::max<long long>(highest, toInt(uid));
    for (long long number = kFirstPlayerUid; number <= highest; ++number) {
        const Id uid = std::to_string(number);
        if (lookAt(uid) || read(kDoneOnce, "file." + uid)) continue;
        beginGame(hold(uid), "", options.sampleLevel);
        leaveWord(uid, "push.save.damaged", Dictionary::create());
    }
    // Neighbours are replaced if this store had them made once.
    for (int i = 0; read(kDoneOnce, "neighbours") && i < kNeighbourCount; ++i) {
        const Id uid = std::to_string(kFirstNeighbourUid + i);
        if (lookAt(uid)) continue;
        beginLord(hold(uid), "");
        makeNeighbour(*playerOf(uid), i, now);
    }
}

void Realm::Inside::beginLord(Player& player, const std::string& device) {
    player.section("user").set("serverId", beginOn(player, device));
    start(player, now);
    claimName(player);
}

// Of somebody who plays.
void Realm::Inside::beginGame(Player& player, const std::string& device, int sampleLevel) {
    beginLord(player, device);
    giveSample(player, sampleLevel);
    if (options.leadsNewPlayers && sampleLevel == 0) player.section("_tutorial").set("isLed", 1);
}

void Realm::Inside::giveSample(Player& player, int level) {
    if (level > 0)
        for (auto& row : rules().samples) row.give(player, level, now);
}

// Each row runs once per store, and again when data came in that it may not have seen: old files,
// or a store that was damaged.
void Realm::Inside::mend(bool hasOldData) {
    for (auto& row : rules().mends) {
        const Id done = std::string("mend.") + row.name;
        if (read(kDoneOnce, done) && !hasOldData) continue;
        edit(kDoneOnce, done) = true;
        row.mend(now);
    }
}

void Realm::Inside::open(bool neighbours) {
    // A day event that is stored stays as it is, even if its time has passed; `advance` then
    // catches up on the days between.
    if (!timeOf(kDayEvent)) planNextDay(now);
    for (auto& row : rules().openings) row.open(now);
    // If no neighbours are wanted the mark isn't touched, so a later start that wants them still
    // makes them.
    if (!neighbours || std::exchange(edit(kDoneOnce, "neighbours"), true)) return;
    std::vector<Player*> lords;
    for (int number = 0; number < kNeighbourCount; ++number) {
        Player& player = hold(std::to_string(kFirstNeighbourUid + number));
        beginLord(player, "");
        makeNeighbour(player, number, now);
        lords.push_back(&player);
    }
    for (auto& row : rules().neighbours) row.prepare(lords, now);
}

// Opens the store, builds the agenda from it, and does the rest in one turn: note damage, replace
// lost lords, take over old files, mend, open. If the store can't be had or that turn isn't saved,
// `isOpen` stays false. The realm is the one that is meant from here on until it ends or another
// comes after it.
Realm::Realm(const Options& options, double now) : m_inside(new Inside{*this, options}) {
    Inside& inside = *m_inside;
    realms.push_back(&inside);
    if (!options.file.empty() && !inside.records.open(options.file)) {
        inside.isOpen = false;
        return;
    }
    for (const Id& id : idsOf(kStoredEvents)) {
        const StoredEvent& event = *read(kStoredEvents, id);
        inside.agenda.emplace(event.time, event.serial, id);
        // New events must get higher serials than stored ones, or an old entry could pass for a
        // new event.
        inside.lastSerial = std::max(inside.lastSerial, event.serial);
    }
    // If the clock was put back while the server was down, the start still isn't earlier than the
    // last time noted.
    if (const double* last = read(kLastTimes, "last")) now = std::max(now, *last);
    inside.isOpen = inside.turn(now, nullptr, [&] {
        if (inside.records.damage() != Database::kNone) edit(kDamageNotes, "last") = {now};
        if (inside.records.damage() == Database::kLastTurns)
            for (const Player* player : lookAtAll()) leaveWord(player->uid, "push.save.damaged", wireOf("isOlder", true));
        if (!std::exchange(edit(kDoneOnce, "mend.lordNumbers"), true) || inside.records.damage() == Database::kSomeRows)
            inside.replaceLostLords();
        // The files come first in the condition, so they are taken over whether or not there was
        // damage.
        const bool hasOldData = inside.takeOverOldFiles() || inside.records.damage() != Database::kNone;
        inside.mend(hasOldData);
        inside.open(options.neighbours);
        return true;
    });
}

Realm::~Realm() { std::erase(realms, m_inside.get()); }

bool Realm::isOpen() const { return m_inside->isOpen; }
double Realm::time() const { return m_inside->now; }
const char* Realm::whyNotSaved() const { return m_inside->hasFailed ? "E100085" : "game_not_saved"; }

// --- players

Player* Realm::playerOf(const Id& uid) { return m_inside->playerOf(uid); }

// Outside a turn he isn't settled, but he is held: what the caller changes in him is saved by the
// next `advance`.
Player* Realm::find(const Id& uid) {
    const InRealm here(*m_inside);
    return findLord(uid);
}

Player* Realm::findDevice(const std::string& device) {
    const InRealm here(*m_inside);
    return lastPlayerOn(device);
}

// If nobody is on the device now, it is the one of its players who logged out last. Uids that have
// no player any more are passed over.
Player* Realm::lastEverOn(const std::string& device) {
    const InRealm here(*m_inside);
    if (Player* last = lastPlayerOn(device)) return last;
    const Player* latest = nullptr;
    for (const auto& [uid, kingdom] : playersOn(device))
        if (const Player* each = lookAt(uid); each && (!latest || each->lastLogout() > latest->lastLogout())) latest = each;
    return latest ? findLord(latest->uid) : nullptr;
}

Id Realm::nextUid() {
    const InRealm here(*m_inside);
    int uid = kFirstPlayerUid;
    // A damaged file of old keeps its number, in case somebody can mend it.
    while (playerOf(std::to_string(uid)) || read(kDoneOnce, "file." + std::to_string(uid))) ++uid;
    return std::to_string(uid);
}

// Who lost a city can't be known any more. So each device that begins anew within a week hears of it, once.
static void tellOfDamage(Player& player, const std::string& device, double now) {
    const DamageNote* note = read(kDamageNotes, "last");
    // Adding the device tells whether it is new to the list. The time is compared first, so the
    // note isn't touched once the week is over.
    if (note && now < note->time + kTellsOfDamage && edit(kDamageNotes, "last").toldDevices.insert(deviceKey(device)).second)
        leaveWord(player.uid, "push.save.damaged", Dictionary::create());
}

Player* Realm::create(const std::string& device, double now, std::optional<int> sampleLevel) {
    const Id uid = nextUid();
    turn(now, [&] {
        Player& player = m_inside->hold(uid);
        // `replaceLostLords` counts up to this number, so a lord leaves a trace even if his row is
        // lost.
        edit(kIdCounters, kPlayerKind) = toInt(uid);
        m_inside->beginGame(player, deviceKey(device), sampleLevel.value_or(m_inside->options.sampleLevel));
        tellOfDamage(player, device, now);
        return true;
    });
    // Null if the turn wasn't saved, since his record is gone with it.
    return find(uid);
}

void Realm::startOver(Player& kept, int level, bool neighbours, double now) {
    Inside& inside = *m_inside;
    const std::string device = kept.state->getString("_device");
    // Held on to here, because the state they are in is about to be erased.
    const CCSafeObject<Array> secrets = &kept.list("_secrets");
    // These point at players and events that the first turn erases.
    inside.held.clear();
    inside.told.clear();
    inside.agenda.clear();
    // Those who were just listened to go offline; real connections stay.
    for (auto& [uid, pushes] : std::exchange(inside.heard, {})) inside.online.erase(uid);
    // In two turns, as lords that are erased and made again in one would keep their secrets and pushes.
    inside.turn(now, nullptr, [&] {
        inside.records.eraseAll();
        inside.records.edit(kPlayerKind, kept.uid, makePlayerRecord);
        return true;
    });
    inside.turn(now, &kept, [&] {
        inside.records.erase(kPlayerKind, kept.uid);  // nobody may meet him half made
        inside.open(neighbours);
        inside.beginLord(inside.hold(kept.uid), device);
        kept.state->setObject(secrets, "_secrets");
        inside.giveSample(kept, level);
        return true;
    });
    // The asker's pushes aren't sent by the turn, and would otherwise come with his next answer.
    kept.pushes.clear();
}

// --- connections

std::vector<Message> Realm::logIn(Player& player, double now) {
    auto messages = turnOf(*m_inside, player, now, [&] {
        if (!player.isVisitor) {
            // The best that is known if the server is killed.
            player.state->setObject(number(std::floor(now)), "_logout");
            Dictionary* init = initData(player, now);
            // What settling has to tell is in there.
            player.pushes = {{"init", init}};
        }
        // Before the words and the presence rows, so that these find him online.
        m_inside->online.insert(player.address());
        tellLeftWords(player);
        // What is so now comes last. A visitor is told nothing of his own: his client would take it for the lord's.
        for (auto& row : rules().presences)
            if (row.loggedIn && !player.isVisitor) row.loggedIn(player, now);
        return true;
    });
    // `online` is no record and doesn't go back with the turn.
    if (!messages) m_inside->online.erase(player.address());
    return messages.value_or(std::vector<Message>());
}

void Realm::logOut(Player& player, double now) {
    // While he is still online, so that pushes of events due by now reach him.
    advance(now);
    // A second logout ends here, without another `loggedOut`.
    if (!m_inside->online.erase(player.address())) return;
    turnOf(*m_inside, player, now, [&] {
        player.state->setObject(number(std::floor(now)), "_logout");
        for (auto& row : rules().presences)
            if (row.loggedOut) row.loggedOut(player, now);
        return true;
    });
}

void Realm::listen(const Id& uid) {
    m_inside->online.insert(uid);
    // Makes the entry that `sendPushes` looks for; without it the pushes would be delivered but
    // not collected.
    m_inside->heard[uid];
}

// The caller gets the list itself and may empty it. Asking for it also starts the collecting.
std::vector<Message>& Realm::heard(const Id& uid) { return m_inside->heard[uid]; }

}  // namespace server
