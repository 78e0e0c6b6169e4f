// The friends' gold mine. A lord's "_mine" keeps "level", "exp", "workers" (uids between "|"; "0" is himself), and until when he, the
// mine's rest and his call last.
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "network.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"
#include "social.h"

namespace server {

constexpr int kHighestLevel = 10, kExpOfDig = 50, kOwnRest = 8 * 3600, kRest = 24 * 3600, kCall = 24 * 3600;
constexpr const char *kNotLinked = "107072", *kMineIsEmpty = "mine_not_full", *kMineRests = "mine_rests", *kNeedsNoHelp = "mine_no_help";
constexpr Kind<Id> kLinkRewards{"mineReward"};  // outside ids that have been paid for

static Dictionary& mineOf(Player& lord) { return lord.section("_mine"); }
static const Dictionary& mineOf(const Player& lord) { return lord.section("_mine"); }
static int levelOfMine(const Player& lord) { return std::max(1, mineOf(lord).getInt("level", 1)); }
static int placesIn(const Player& lord) { return 3 + levelOfMine(lord) / 3; }
static int yieldOf(Player& lord) { return 10 + 10 * levelOfMine(lord); }
static int expFor(Player& lord) { return 100 * levelOfMine(lord); }
static std::vector<std::string> workersOf(const Player& lord) {
    std::vector<std::string> workers;
    const std::string text = mineOf(lord).getString("workers");
    for (std::string_view worker : splitText(text, "|"))
        if (!worker.empty()) workers.emplace_back(worker);
    return workers;
}
static bool isMineFull(const Player& lord) { return int(workersOf(lord).size()) >= placesIn(lord); }
static bool rests(const Player& lord) { return mineOf(lord).getDouble("restUntil") > turnTime(); }
static bool hasLink(const Player& lord) { return !outsideIdOf(lord).empty(); }

static void addWorker(Player& lord, const std::string& worker) {
    const std::string before = mineOf(lord).getString("workers");
    mineOf(lord).set("workers", before.empty() ? worker : before + "|" + worker);
}

Dictionary* describeMine(Player& lord) {
    const auto end = [&](const char* key) {
        return mineOf(lord).getDouble(key) > turnTime() ? inMilliseconds(mineOf(lord).getDouble(key)) : 0;
    };
    return wireOf({{"id", 1},
                   {"exp", mineOf(lord).getInt("exp")},
                   {"miner", workersOf(lord).size()},
                   {"helpTime", end("ownRestUntil")},
                   {"mineTime", end("restUntil")},
                   {"goldReward", mineOf(lord).getInt("linkReward")},
                   {"level", levelOfMine(lord)},
                   {"xml_exp", expFor(lord)},
                   {"xml_gold", yieldOf(lord)},
                   {"xml_miner", placesIn(lord)},
                   {"xml_weektime", 0}});
}

// --- helping

static bool canHelp(Player& helper, const Player& friendLord) {
    return mineOf(friendLord).getDouble("callUntil") > turnTime() && !rests(friendLord) && !isMineFull(friendLord) &&
           !std::ranges::count(workersOf(friendLord), helper.uid);
}

static void help(Player& helper, Player& friendLord) {
    constexpr size_t kMostRecords = 50;
    addWorker(friendLord, helper.uid);
    Array& records = mineOf(friendLord).getArray("records") ? *mineOf(friendLord).getArray("records") : *Array::create();
    Array* kept = Array::create({wireOf({{"name", outsideNameOf(helper)}, {"time", inMilliseconds(turnTime())}})});
    for (Dictionary* record : rows(records))
        if (kept->count() < kMostRecords) kept->addObject(record);
    mineOf(friendLord).setObject(kept, "records");
    tell(friendLord, "mine.help.push", wireOf({{"name", outsideNameOf(helper)}, {"time", inMilliseconds(turnTime())}}));
}

static Dictionary* listFriends(Call& call) {
    constexpr size_t kMost = 500;
    if (!hasLink(call.player)) return refusal(kNotLinked);
    Array* list = Array::create();
    const std::string ids = call.params.getString("ids");
    for (std::string_view each : splitText(ids, ",")) {
        const std::string id(each);
        const Id uid = playerOfOutsider(id);
        if (uid.empty() || uid == call.player.uid || list->count() >= kMost) continue;
        const Player& other = *lookAt(uid);
        list->addObject(wireOf({{"fId", id}, {"gUid", uid}, {"server", other.kingdom()}, {"help", int(canHelp(call.player, other))}}));
    }
    return wireOf("friendList", list);
}

static std::set<Id> friendsIn(const std::string& uids, const Player& caller) {
    std::set<Id> friends;
    for (std::string_view each : splitText(uids, "|"))
        if (const Player* other = lookAt(std::string(each)); other && other->uid != caller.uid && hasLink(*other))
            friends.insert(other->uid);
    return friends;
}

static Dictionary* callFriends(Call& call) {
    Player& player = call.player;
    if (!hasLink(player)) return refusal(kNotLinked);
    if (rests(player) || isMineFull(player)) return refusal(kNeedsNoHelp);
    mineOf(player).setObject(number(call.now + kCall), "callUntil");
    const std::string uids = call.params.getString("uids");
    const std::set<Id> friends = friendsIn(uids, player);
    tell(std::vector(friends.begin(), friends.end()),
         "mine.call.push",
         wireOf({{"fId", outsideIdOf(player)}, {"fbName", outsideNameOf(player)}}));
    at(call.now + 60, "mine.sampleHelp", wireOf({{"uid", player.uid}, {"called", uids}}), "mine.sampleHelp." + player.uid);
    return Dictionary::create();
}

// The sample lords come one by one, a minute apart, and leave a place for each player who was called and hasn't helped yet.
static void sendSampleHelper(const Dictionary& args, double now) {
    Player* player = findLord(args.getString("uid"));
    if (!player) return;
    const std::vector<std::string> workers = workersOf(*player);
    int places = placesIn(*player) - int(workers.size());
    for (const Id& uid : friendsIn(args.getString("called"), *player))
        if (!lookAt(uid)->isNeighbour() && !std::ranges::count(workers, uid)) --places;
    if (places <= 0) return;
    for (const OutsidePerson& person : playingOutsiders())
        if (Player* lord = findLord(playerOfOutsider(person.id)); lord && lord->isNeighbour() && canHelp(*lord, *player)) {
            help(*lord, *player);
            at(now + 60, "mine.sampleHelp", copyOf(args), "mine.sampleHelp." + player->uid);
            return;
        }
}

static Dictionary* helpFriend(Call& call) {
    Player* other = findLord(call.params.getString("gUid"));
    if (!hasLink(call.player)) return refusal(kNotLinked);
    if (!other || other->uid == call.player.uid || !hasLink(*other) || !canHelp(call.player, *other)) return refusal(kNeedsNoHelp);
    help(call.player, *other);
    return Dictionary::create();
}

static Dictionary* tellHelpers(Call& call) {
    if (!hasLink(call.player)) return refusal(kNotLinked);
    Array* records = mineOf(call.player).getArray("records");
    return wireOf("result", records ? records : Array::create());
}

// Too early, or with all places taken, it only tells how things stand.
static Dictionary* digOneself(Call& call) {
    Player& player = call.player;
    if (!hasLink(player)) return refusal(kNotLinked);
    if (mineOf(player).getDouble("ownRestUntil") <= call.now && !isMineFull(player) && !rests(player)) {
        addWorker(player, "0");
        mineOf(player).setObject(number(call.now + kOwnRest), "ownRestUntil");
    }
    Dictionary* reply = describeMine(player);
    reply->set("helpInfo", mineOf(player).getString("workers"));
    return reply;
}

// --- the gold

static int rollMultiple() {
    constexpr std::pair<int, int> chances[] = {{10, 1}, {5, 4}, {2, 15}};  // per cent
    int roll = randomInt(0, 99);
    for (auto [multiple, chance] : chances)
        if ((roll -= chance) < 0) return multiple;
    return 1;
}

static Dictionary* dig(Call& call) {
    Player& player = call.player;
    if (!hasLink(player)) return refusal(kNotLinked);
    if (rests(player)) return refusal(kMineRests);
    if (!isMineFull(player)) return refusal(kMineIsEmpty);
    const int multiple = rollMultiple(), gold = yieldOf(player) * multiple;
    give(player, {{Reward::kGold, 0, gold}, Reward::item(itemIds::kSpeedUp5m)});
    Dictionary& mine = mineOf(player);
    const int exp = mine.getInt("exp") + kExpOfDig;
    const bool rises = exp >= expFor(player) && levelOfMine(player) < kHighestLevel;
    mine.set("exp", rises ? exp - expFor(player) : std::min(exp, expFor(player)));
    if (rises) mine.set("level", levelOfMine(player) + 1);
    mine.set("workers", "");
    mine.setObject(number(call.now + kRest), "restUntil");
    mine.removeObjectForKey("callUntil");
    Dictionary* item = addItem(player, itemIds::kSpeedUp5m, 0);
    item->set("add", 1);
    return wireOf({{"gold", wireOf({{"add", std::to_string(gold)}, {"multiple", multiple}, {"gold", goldOf(player)}})},
                   {"goods", item},
                   {"userMine", describeMine(player)}});
}

// Once for a player, and once for an outside account.
static Dictionary* payForLink(Call& call) {
    Player& player = call.player;
    if (!hasLink(player)) return refusal(kNotLinked);
    const int reward = switchOf("goldmine_fb", "k2");
    if (mineOf(player).getInt("linkReward") == 0) {
        if (!read(kLinkRewards, outsideIdOf(player))) give(player, {{Reward::kGold, 0, reward}});
        edit(kLinkRewards, outsideIdOf(player)) = player.uid;
        mineOf(player).set("linkReward", reward);
    }
    return wireOf({{"gold", goldOf(player)}, {"goldReward", mineOf(player).getInt("linkReward")}});
}

// --- the driver

static const char* mineWord(Order& order) {
    Player& player = order.player;
    if (order.word(0) == "fill") {
        while (!isMineFull(player)) addWorker(player, "0");
        mineOf(player).removeObjectForKey("restUntil");
    } else if (order.word(0) == "help") {
        mineOf(player).setObject(number(order.now + kCall), "callUntil");
        sendSampleHelper(*wireOf("uid", player.uid), order.now);
    } else if (order.word(0) == "rest") {
        mineOf(player).setObject(number(order.now + kRest), "restUntil");
    } else if (order.word(0) == "call") {
        Player* other = order.lordAt(1);
        if (!other || !hasLink(*other)) return "a lord with a linked account?";
        Dictionary* uids = wireOf("uids", player.uid);
        const Answer answer = handle(*other, "mine.callHelp", *uids, order.now);
        order.answer = answer.reply->getString("errorCode");
        return nullptr;
    } else return "fill, help, rest or call LORD?";
    return nullptr;  // a login shows it
}

void addMineRules(Rules& rules) {
    static constexpr HandlerRow handlers[] = {
        {"mine.bind", payForLink},
        {"mine.callHelp", callFriends},
        {"mine.dig", dig},
        {"mine.friend", listFriends},
        {"mine.help", helpFriend},
        {"mine.help.info", tellHelpers},
        {"mine.self", digOneself},
    };
    rules.add(handlers);
    rules.add(EventRow{"mine.sampleHelp", sendSampleHelper});
    rules.add(InitRow{[](Player& player, double, Dictionary& init) { init.setObject(describeMine(player), "mine"); }});
    rules.add(
        WordRow{"mine",
                "fill|help|rest|call LORD: fills the friends' mine, sends a helper, lets it rest, or LORD calls for help; a login shows it",
                mineWord});
}

}  // namespace server
