// What a Governor does: he names his successor, fills the offices and hands out gifts. An office stands in its holder's "user".
#include "allianceStore.h"
#include "engine/base/convert.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "server/rewards.h"
#include "server/stock.h"

namespace server::alliances {

struct Court {
    int governor;  // his office; the others follow it
    const char *key, *pushes;
};
constexpr Court kStateCourt{216000, "officer", "push.kingdom."}, kCentreCourt{222000, "un_officer", "push.unkingdom."};
constexpr const char* kNotGovernor = "alliance_not_governor";

struct GiftsGiven {  // since the throne was last won: who is handed the office has what is left
    std::map<int, int> counts;
    std::set<Id> receivers;
    void fields(auto& field) {
        field("counts", counts);
        field("receivers", receivers);
    }
};
constexpr Kind<GiftsGiven> kGiftsGiven{"governorGifts"};

static bool isOffice(int office, const Court& court) {
    return office / 1000 == court.governor / 1000 && configGroup("office")->has(std::to_string(office));
}
static int officeOf(const Player& lord, const Court& court) { return lord.section("user").getInt(court.key); }
static bool governs(const Player& lord, const Court& court) { return officeOf(lord, court) == court.governor; }
// The State where the offices of his court count, also while he is a guest elsewhere; 0: everywhere.
static int reachOf(const Player& lord, const Court& court) { return &court == &kStateCourt ? homeKingdomOf(lord) : 0; }

static const Player* holderOfOffice(int office, const Court& court, int kingdom) {
    for (const Player* each : lookAtAll())
        if (officeOf(*each, court) == office && reachOf(*each, court) == kingdom) return each;
    return nullptr;
}

// A Governor may abdicate whenever he likes; clients want to be told until when. Others have nothing to give up.
static double endOfAbdication(const Player& lord, const Court& court) {
    constexpr double kWeek = 7 * 86400;
    return governs(lord, court) ? inMilliseconds(turnTime() + kWeek) : 0;
}

// To all who belong to his State, guests elsewhere too. Its own guests have offices of another.
static void announce(const char* what, const Player& lord, const Court& court) {
    std::vector<Id> hearers = wholeKingdom(0).addresses;
    std::erase_if(hearers, [&](const Id& uid) { return reachOf(*lookAt(uid), court) != reachOf(lord, court); });
    tell(hearers,
         court.pushes + std::string(what),
         wireOf({{"uid", lord.uid},
                 {"name", lord.name()},
                 {"posId", officeOf(lord, court)},
                 {"relinquishEndTime", endOfAbdication(lord, court)}}));
}

static void takeOffice(Player& holder, const Court& court) {
    if (!officeOf(holder, court)) return;
    announce("officer.cls", holder, court);
    holder.section("user").removeObjectForKey(court.key);
}

static void writeOfOffice(const Id& uid, int office, const char* title, const char* what, Dictionary* header = nullptr) {
    constexpr int kNames = 500000000;  // of records, among the texts
    sendMoreOf(
        uid, {.title = title, .contents = mailText("105741", {what, std::to_string(kNames + office)}), .header = header}, turnTime());
}

// Who hands his own office on isn't told so.
static void giveOffice(Player& holder, int office, const Court& court, const Id& causer = {}) {
    const int kingdom = reachOf(holder, court);
    if (const Player* former = holderOfOffice(office, court, kingdom); former && former->uid != holder.uid) {
        takeOffice(lord(former->uid), court);
        if (former->uid != causer) writeOfOffice(former->uid, office, "alliance_out_of_office", "alliance_former_office");
    }
    if (officeOf(holder, court) != office) takeOffice(holder, court);
    if (office == court.governor) crown(kingdom ? kingdom : kLaunchCentre, holder.uid);
    holder.section("user").set(court.key, std::to_string(office));
    const bool isGovernor = office == court.governor;
    announce(isGovernor ? "king" : "officer.add", holder, court);
    Dictionary* header = office == kStateCourt.governor ? wireOf("share", 1) : nullptr;
    writeOfOffice(holder.uid, office, isGovernor ? "110014" : "110100", "alliance_your_office", header);
}

static Player* subjectMeant(Call& call, const char* key, const Court& court) {
    Player* subject = findLord(call.params.getString(key));
    return subject && reachOf(*subject, court) == reachOf(call.player, court) ? subject : nullptr;
}

static Dictionary* appoint(Call& call, int office, const Court& court) {
    if (!governs(call.player, court)) return refusal(kNotGovernor);
    Player* subject = subjectMeant(call, "uid", court);
    if (!subject) return refusal(kNoSuchLord);
    if (subject->uid == call.player.uid) return refusal("alliance_governor_himself");
    if (!isOffice(office, court)) return refusal(kOddRequest);
    giveOffice(*subject, office, court, call.player.uid);
    return wireOf({{"posId", office}, {"uid", subject->uid}});
}

template <const Court& court> Dictionary* chooseSuccessor(Call& call) { return appoint(call, court.governor, court); }
template <const Court& court> Dictionary* appointOfficer(Call& call) {
    const int office = call.params.getInt("posId");
    return office == court.governor || call.params.getInt("type") != 0 ? refusal(kOddRequest) : appoint(call, office, court);
}

static Id giftsKey(const Player& lord, const Court& court) { return fmt::format("{}.{}", court.governor, reachOf(lord, court)); }

template <const Court& court> Dictionary* giveGift(Call& call) {
    if (!governs(call.player, court)) return refusal(kNotGovernor);
    Player* receiver = subjectMeant(call, "toUserId", court);
    const int id = call.params.getInt("presentId");
    const Dictionary* gift = configGroup("king_gift")->getDictionary(std::to_string(id));
    if (!receiver || !gift) return refusal(receiver ? kOddRequest : kNoSuchLord);
    GiftsGiven& given = edit(kGiftsGiven, giftsKey(call.player, court));
    if (++given.counts[id] > gift->getInt("num")) return refusal("alliance_no_gifts_left");
    if (!given.receivers.insert(receiver->uid).second) return refusal("110117");
    sendMail(receiver->uid,
             {.title = "110119",
              .contents = mailText("alliance_governor_gift", {call.player.name()}),
              .reward = mailRewardText(parseRewards(gift->getString("reward")))},
             call.now);
    return done();
}

static Dictionary* listOffices(Call& call) {
    const Court& court = call.params.getInt("type") == 1 ? kCentreCourt : kStateCourt;
    const int kingdom = reachOf(call.player, court);
    Array *offices = Array::create(), *gifts = Array::create();
    for (const std::string& id : configGroup("office")->allKeys()) {
        if (!isOffice(toInt(id), court)) continue;
        const Player* holder = holderOfOffice(toInt(id), court, kingdom);
        offices->addObject(merged(wireOf("posId", id), holder ? describeLord(*holder) : nullptr));
    }
    const GiftsGiven* given = read(kGiftsGiven, giftsKey(call.player, court));
    for (const std::string& id : configGroup("king_gift")->allKeys()) {
        const bool isBegun = given && given->counts.contains(toInt(id));
        gifts->addObject(wireOf({{"presentId", id},
                                 {"left", configRecord(id)->getInt("num") - (isBegun ? given->counts.at(toInt(id)) : 0)},
                                 {"reward", previewOf(parseRewards(configRecord(id)->getString("reward")))}}));
    }
    return wireOf({{"offices", offices}, {"gifts", gifts}});
}

static const char* orderOffice(Order& order) {
    for (const Court* court : {&kStateCourt, &kCentreCourt})
        if (isOffice(order.number(0), *court)) {
            giveOffice(order.player, order.number(0), *court);
            return nullptr;
        }
    return "no such office";
}

// Also that he has none: a client that was away for a moment may know of one that he has lost since.
static void tellOfOffices(Player& lord, double, Dictionary& init) {
    const Dictionary& user = lord.section("user");
    Dictionary* offices = wireOf({{"relinquishEndTime", endOfAbdication(lord, kStateCourt)}});
    for (const Court* court : {&kStateCourt, &kCentreCourt}) offices->set(court->key, user.getString(court->key));
    init.setObject(merged(copyOf(*init.getDictionary("user")), offices), "user");
}

constexpr HandlerRow officeHandlers[] = {
    {"Send.King.Facilities.Present", giveGift<kStateCourt>},
    {"Send.King.Present", giveGift<kStateCourt>},
    {"Send.UnKing.Present", giveGift<kCentreCourt>},
    {"kingdom.king.choose", chooseSuccessor<kStateCourt>},
    {"kingdom.king.exec", appointOfficer<kStateCourt>},
    {"kingdom.offices", listOffices},
    {"un.kingdom.king.choose", chooseSuccessor<kCentreCourt>},
    {"un.kingdom.king.exec", appointOfficer<kCentreCourt>},
};

void addOfficeRules(Rules& rules) {
    rules.add(officeHandlers);
    rules.add(InitRow{tellOfOffices});
    rules.add(WordRow{"office", "ID: the player holds that office; 216000 is the Governor's", orderOffice});
}

}  // namespace server::alliances

namespace server {

void leaveStateOffice(Player& lord) {
    if (alliances::governs(lord, alliances::kStateCourt)) crown(homeKingdomOf(lord), "");
    alliances::takeOffice(lord, alliances::kStateCourt);
}

void makeGovernor(int kingdom, const Id& uid) {
    const alliances::Court& court = kingdom == kLaunchCentre ? alliances::kCentreCourt : alliances::kStateCourt;
    alliances::giveOffice(lord(uid), court.governor, court);
    edit(alliances::kGiftsGiven, alliances::giftsKey(lord(uid), court)) = {};
}

}  // namespace server
