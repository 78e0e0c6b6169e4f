// The horde's siege. While the event runs each alliance calls it once: from then on waves of ever stronger hordes reach the cities of all
// members. Shields don't help, but nobody dies and nothing is taken. Kills count for their lord and his alliance, and pay at the end.
#include "allianceevents.h"
#include "engine/base/convert.h"
#include "server/alliance/alliance.h"
#include "server/events/calendar.h"
#include "server/exploration/exploration.h"
#include "server/mail/mail.h"
#include "server/marches/marchStore.h"
#include "server/reports/reports.h"
#include "server/rewards.h"
#include <cmath>

namespace server {
namespace {

constexpr const char *kSiegeEvent = "57003", *kWaveStep = "siege.wave", *kPayStep = "siege.pay";
constexpr int kWaves = 20, kLeastRank = 4, kMostDefeats = 2;
// In seconds. A siege takes 19 * 240 + 60 = 4620 until its last horde arrives, and 600 more until
// it pays: 5220, which fits into the 5400 that must be left of the event. Whoever changes the
// waves or their times must keep kNeedsLeft above that sum.
constexpr double kBetweenWaves = 240, kWayOfHorde = 60, kUntilRewards = 600, kNeedsLeft = 90 * 60;
constexpr int kBetweenHordes = 40;        // milliseconds: each fights in a frame of its own
constexpr const char* kFigures = "9430";  // how hordes look on their way

// What rankings compare, for an alliance as well as for a lord. ranked() puts more kills first
// and, among equals, the smaller "reached".
struct Score {
    long long kills = 0;
    double reached = 0;  // UTC seconds: of equal ones the earlier is higher
    void fields(auto& field) {
        field("kills", kills);
        field("reached", reached);
    }
    // A fight without kills leaves "reached" alone; otherwise it would push a lord behind others
    // with the same score for nothing.
    void add(long long more) {
        if (more > 0) {
            kills += more;
            reached = turnTime();
        }
    }
};
// The kills are his in whichever city of this siege his troops fought, while defeats and victories
// count the fights for his own city.
struct Defender : Score {
    int defeats = 0, victories = 0;  // of his city
    void fields(auto& field) {
        Score::fields(field);
        field("defeats", defeats);
        field("victories", victories);
    }
    // After the second defeat besieged() passes him over, so later waves spare his city. His kills
    // still count and are paid.
    bool isOut() const { return defeats >= kMostDefeats; }
};
// One alliance's siege. callSiege creates it, sendWave moves it on and plans the next step, assail
// adds the results of the fights, and paySiege closes it. It stays afterwards, because endSieges
// needs the scores for the ranks and callSiege needs it to refuse a second siege.
struct HordeSiege {
    double start = 0, end = 0;  // UTC seconds, until the last horde has arrived
    Place ruin;
    int wave = 0;                            // the last that has left
    // paySiege sets both: isPaid keeps the goals from being paid twice, ranksWait tells endSieges
    // that the prizes for ranks are still owed.
    bool isPaid = false, ranksWait = false;  // till the event ends; earlier versions paid them with the goals
    bool wasHeld = false;                    // its alliance stood till it was over
    Score all;
    std::map<Id, Defender> defenders;
    void fields(auto& field) {
        field("start", start);
        field("end", end);
        field("ruin", ruin);
        field("wave", wave);
        field("isPaid", isPaid);
        field("ranksWait", ranksWait);
        field("wasHeld", wasHeld);
        field("all", all);
        field("defenders", defenders);
    }
};
constexpr Kind<HordeSiege> kSieges{"siege"};  // by alliance, also of those dissolved since; they go with the event

// Holds finished replies, not ids, so names, tags and pictures stay as they were when the result
// was kept.
struct PastSiege {
    double time = 0;
    CCSafeObject<Array> alliances, lords;  // as clients read them, the best first
    void fields(auto& field) {
        field("time", time);
        field("alliances", alliances);
        field("lords", lords);
    }
};
struct PastSieges {
    std::vector<PastSiege> newestFirst;
    void fields(auto& field) { field("sieges", newestFirst); }
};
constexpr Kind<PastSieges> kPastSieges{"pastSieges"};
constexpr const char* kAllPast = "all";
constexpr size_t kKeptSieges = 5, kKeptRanks = 100;

// Wave 1 brings the first horde, wave 3 the third. Waves beyond the last horde level repeat the
// strongest, and wave 0 gives the first.
std::string hordeOfWave(int wave) { return std::to_string(kFirstHorde + std::clamp(wave, 1, kHordeLevels) - 1); }

// --- rankings

using Ranking = std::vector<std::pair<Id, Score>>;  // without those who have killed nothing

Ranking ranked(Ranking all) {
    std::erase_if(all, [](auto& entry) { return entry.second.kills <= 0; });
    // Negating the kills lets one ascending comparison do both: 500 kills reached at second 100
    // come before 500 at second 200, and 501 come before both.
    std::ranges::stable_sort(all, [](auto& one, auto& other) {
        return std::pair(-one.second.kills, one.second.reached) < std::pair(-other.second.kills, other.second.reached);
    });
    return all;
}
// A dissolved alliance drops out, unless it still stood when its siege was paid.
Ranking rankedAlliances() {
    Ranking all;
    for (const Id& alliance : idsOf(kSieges))
        if (findAlliance(alliance) || read(kSieges, alliance)->wasHeld) all.emplace_back(alliance, read(kSieges, alliance)->all);
    return ranked(all);
}
// A lord appears once, since sendWave and assail pass over those who stand in another siege. Of
// each Defender just the Score part is copied.
Ranking rankedDefenders() {
    Ranking all;
    for (const Id& alliance : idsOf(kSieges))
        for (auto& [uid, defender] : read(kSieges, alliance)->defenders) all.emplace_back(uid, defender);
    return ranked(all);
}
// Counts from 1, as payRank expects.
int rankIn(const Ranking& ranking, const Id& id) {  // 0: none
    const auto found = std::ranges::find(ranking, id, &Ranking::value_type::first);
    return found == ranking.end() ? 0 : int(found - ranking.begin()) + 1;
}

void keepResult(double time, const Ranking& alliances, const Ranking& lords) {
    PastSiege result{time, Array::create(), Array::create()};
    const auto keep = [](Array& list, const Score& score, Dictionary* who) {
        // The rank is the place in the list being written, so those passed over leave no gap.
        // After a dissolved alliance the next ones move up, and their rank here can be better than
        // the one they were paid for.
        if (list.count() < kKeptRanks) list.addObject(merged(who, wireOf({{"rank", list.count() + 1}, {"score", score.kills}})));
    };
    for (auto& [id, score] : alliances)
        if (const Alliance* alliance = findAlliance(id))
            keep(*result.alliances, score, wireOf({{"name", alliance->name}, {"abbr", alliance->tag}, {"icon", alliance->flag}}));
    for (auto& [id, score] : lords)
        if (const Player* lord = lookAt(id)) {
            const Dictionary& user = lord->section("user");
            keep(*result.lords,
                 score,
                 wireOf({{"uid", id},
                         {"name", lord->name()},
                         {"abbr", allianceTagOf(*lord)},
                         {"pic", user.getString("pic")},
                         {"picVer", user.getInt("picVer")}}));
        }
    auto& past = edit(kPastSieges, kAllPast).newestFirst;
    // The newest goes in front and the list is cut to kKeptSieges, so a sixth result pushes out
    // the oldest.
    past.insert(past.begin(), result);
    past.resize(std::min(past.size(), kKeptSieges));
}

// Both requests for past sieges use this; the pointer to member picks the alliances' list or the
// lords'. Without past sieges the list is empty.
Dictionary* listPast(CCSafeObject<Array> PastSiege::* ranks) {
    Array* list = Array::create();
    if (const PastSieges* past = read(kPastSieges, kAllPast))
        for (const PastSiege& siege : past->newestFirst)
            list->addObject(wireOf({{"time", inMilliseconds(siege.time)}, {"roundList", (siege.*ranks).get()}}));
    return wireOf("list", list);
}

// --- what it pays

std::vector<const Dictionary*> rewardRecords(const char* group) {  // "siege1", "siege2"...
    std::vector<const Dictionary*> records;
    const Dictionary& all = *configGroup(group);
    for (int i = 1; const Dictionary* record = all.getDictionary(fmt::format("{}{}", group, i)); ++i) records.push_back(record);
    return records;
}
constexpr const char *kGoals = "siege_goal", *kRanks = "siege_rank";

void payRank(const Id& uid, const char* text, const char* column, int rank) {
    const auto records = rewardRecords(kRanks);
    // Rank 0, which rankIn gives to those who killed nothing, and ranks beyond the last record get
    // no mail.
    if (rank < 1 || rank > int(records.size())) return;
    sendMail(uid,
             {.title = "133100",
              .contents = mailText(text, {std::to_string(rank)}),
              .reward = mailRewardText(parseRewards(records[rank - 1]->getString(column)))},
             turnTime());
}

// A goal asks for enough kills of the lord and of his alliance. If it needs 100 and 1000, a lord
// with 150 gets nothing for it while the alliance stands at 900. Goals that are met add up, and
// one mail brings their rewards together.
void payGoals(const Id& uid, const Defender& defender, long long all) {
    int reached = 0;
    Rewards rewards;
    for (const Dictionary* goal : rewardRecords(kGoals)) {
        if (defender.kills < goal->getLong("memberKill") || all < goal->getLong("allianceKill")) continue;
        ++reached;
        for (const Reward& reward : parseRewards(goal->getString("rewards"))) rewards.push_back(reward);
    }
    if (reached > 0)
        sendMail(
            uid,
            {.title = "133100", .contents = mailText("siege_goals_paid", {std::to_string(reached)}), .reward = mailRewardText(rewards)},
            turnTime());
}

// The planned step, hurrySiege and endSieges may come here for the same siege; isPaid lets just
// the first one through. It reports and pays the goals. The ranks have to wait for endSieges, as
// other alliances may still be fighting.
void paySiege(const Id& alliance) {
    if (!read(kSieges, alliance) || read(kSieges, alliance)->isPaid) return;
    HordeSiege& siege = edit(kSieges, alliance);
    siege.isPaid = siege.ranksWait = true;
    siege.wasHeld = findAlliance(alliance);
    // tellSiege gives the time of the rewards as end + 600, so a siege that pays early has its end
    // moved back to 600 seconds ago at the latest. After a full siege this changes nothing,
    // because the payment comes 600 seconds after the end anyway.
    siege.end = std::min(siege.end, turnTime() - kUntilRewards);
    for (auto& [uid, defender] : siege.defenders) {
        const Player* lord = lookAt(uid);
        if (!lord) continue;
        reportSiegeEnd(uid,
                       {.place = cityOf(*lord),
                        .horde = hordeOfWave(siege.wave),
                        .failures = defender.defeats,
                        .wavesBeaten = defender.victories,
                        .points = int(std::min<long long>(defender.kills, INT_MAX))});
        payGoals(uid, defender, siege.all.kills);
    }
}

// --- waves

std::string siegeStep(const Id& alliance) { return "siege." + alliance; }

// Whoever changes his alliance meanwhile stays with the siege that he was in first: he counts once, and is paid once.
bool standsElsewhere(const Id& uid, const Id& alliance) {
    return std::ranges::any_of(idsOf(kSieges),
                               [&](const Id& other) { return other != alliance && read(kSieges, other)->defenders.contains(uid); });
}

// Only those whose cities the ruin's horde can reach.
std::vector<const Player*> besieged(const Id& alliance, const HordeSiege& siege) {
    std::vector<const Player*> lords;
    if (const Alliance* members = findAlliance(alliance))
        for (const Id& uid : members->uids()) {
            const auto known = siege.defenders.find(uid);
            const Player& member = *lookAt(uid);
            if (cityOf(member).index && cityOf(member).kingdom == siege.ruin.kingdom && !standsElsewhere(uid, alliance) &&
                (known == siege.defenders.end() || !known->second.isOut()))
                lords.push_back(&member);
        }
    return lords;
}

// Sends the next wave and plans what follows it. Callers must have made sure that the siege exists
// and has waves left.
void sendWave(const Id& alliance) {
    HordeSiege& siege = edit(kSieges, alliance);
    ++siege.wave;
    int way = int(kWayOfHorde * 1000);
    for (const Player* member : besieged(alliance, siege)) {
        // He is in it from now on.
        siege.defenders[member->uid];
        // Each horde is given 40 milliseconds less than the one before, so no two of a wave arrive
        // together: the first takes 60000, the second 59960. The "siege" entry is how assail knows
        // whose siege the march belongs to.
        sendHorde(*member,
                  siege.ruin,
                  hordeOfWave(siege.wave),
                  way,
                  wireOf({{"ouid", kFigures}, {"uid", kFigures}, {"monsterLevel", siege.wave}, {"siege", alliance}}));
        way -= kBetweenHordes;
    }
    const bool isLast = siege.wave >= kWaves;
    // Sets the end again from the real time of the last wave, as hurrySiege may have sent waves
    // ahead of the plan. The payment is then due 60 + 600 seconds from now.
    if (isLast) siege.end = turnTime() + kWayOfHorde;
    at(turnTime() + (isLast ? kWayOfHorde + kUntilRewards : kBetweenWaves),
       isLast ? kPayStep : kWaveStep,
       wireOf("alliance", alliance),
       siegeStep(alliance));
}

// Hordes that don't belong to a siege share this march kind and are handed on to attackAsHorde.
void assail(March& march, Site* city) {
    if (!march.more->has("siege")) return attackAsHorde(march, city);
    if (!city) return endMarch(march);  // it has moved
    const Id alliance = march.more->getString("siege");
    const std::string horde = hordeOf(march);
    const BattleOutcome outcome = fightFor(march, *city, {.city = march.subject, .isMerciful = true});
    // Whatever isn't a victory of the attacker counts as held, a draw included.
    const bool hasHeld = outcome.winner != Winner::attacker;
    Siege report{.place = march.target, .horde = horde};
    // The event may have ended and its sieges been erased while the horde was on its way. The
    // fight is then still reported, but nothing is counted.
    if (read(kSieges, alliance)) {
        HordeSiege& siege = edit(kSieges, alliance);
        for (const ForceOutcome& force : outcome.defenders) {
            long long kills = 0;
            for (const long long victims : force.result.victims) kills += victims;
            // Kills of a lord who belongs to another siege count neither for him nor for this
            // alliance. A helper who stands in none is entered here, and so belongs to this siege
            // from now on.
            if (force.owner.empty() || standsElsewhere(force.owner, alliance)) continue;
            siege.all.add(kills);
            siege.defenders[force.owner].add(kills);
        }
        // Taken after the loop, so the points in the report include the kills of this very fight.
        Defender& owner = siege.defenders[march.subject];
        ++(hasHeld ? owner.victories : owner.defeats);
        report.failures = owner.defeats;
        report.wavesBeaten = owner.victories;
        report.points = int(std::min<long long>(owner.kills, INT_MAX));
    }
    reportWave(outcome, report);
    // Seen from the horde: a city that held means a lost fight for the march.
    turnHome(march, hasHeld ? Turn::lost : Turn::won, wireOf("fight", 1));
}

// --- requests

Place ruinNear(Place city) {
    constexpr int kFarthest = 320;
    for (int reach = 20; reach <= kFarthest; reach *= 2) {
        const Site* nearest = nullptr;
        const auto away = [&](const Site* site) { return worldGrid::stepsBetween(site->place.tile(), city.tile()); };
        for (const Site* site : sitesAround(city, reach))
            if (site->type == kRuinTile && (!nearest || away(site) < away(nearest))) nearest = site;
        if (nearest) return nearest->place;
    }
    return putSite(makeRuin({city.kingdom, nearestFree(city, worldGrid::sideOf(kRuinTile), 5)})).place;
}

Dictionary* callSiege(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    const EventRun* event = runningEvent(kSiegeEvent);
    if (!alliance) return refusal(kNoAlliance);
    if (allianceRankOf(call.player) < kLeastRank) return refusal("133031");
    if (!event || event->end - call.now < kNeedsLeft) return refusal("siege_too_late");
    const auto hasHadHis = [alliance](const Id& uid) { return standsElsewhere(uid, alliance->uid); };
    // The record stays until the event ends, so its mere existence means that the siege was
    // already called. If all members stand in other sieges, the waves would find nobody to attack.
    if (read(kSieges, alliance->uid) || std::ranges::all_of(alliance->uids(), hasHadHis)) return refusal("siege_once");
    // The hordes gather beside the leader, or else beside who calls them, and only where the alliance lives.
    const auto isThere = [alliance](const Player* lord) { return lord && cityOf(*lord).index && lord->kingdom() == alliance->kingdom; };
    const Player* leader = lookAt(alliance->leader());
    // If the leader has no city in the alliance's kingdom, the caller stands in for him, and then
    // has to pass the same test.
    const Player* host = isThere(leader) ? leader : &call.player;
    if (!isThere(host)) return refusal("siege_abroad");
    HordeSiege& siege = edit(kSieges, alliance->uid);
    siege.start = std::floor(call.now);
    // The first wave leaves at once, so 20 waves have 19 pauses between them.
    siege.end = siege.start + (kWaves - 1) * kBetweenWaves + kWayOfHorde;
    // Must be set before sendWave: the hordes start there, and besieged() compares the cities'
    // kingdom with the ruin's.
    siege.ruin = ruinNear(cityOf(*host));
    sendWave(alliance->uid);
    return wireOf("pointId", siege.ruin.index);
}

Dictionary* tellSiege(Call& call) {
    const EventRun* running = runningEvent(kSiegeEvent);
    const EventRun event = running ? *running : nextRun(kSiegeEvent);
    Dictionary* reply = wireOf({{"activityST", inMilliseconds(event.start)}, {"activityET", inMilliseconds(event.end)}});
    const Id alliance = allianceIdOf(call.player);
    const HordeSiege* siege = alliance.empty() ? nullptr : read(kSieges, alliance);
    if (!siege) return merged(reply, wireOf({{"siegeST", 0}, {"siegeET", 0}, {"rewardTime", 0}, {"nextRoundTime", 0}}));

    const auto own = siege->defenders.find(call.player.uid);
    const Defender defender = own == siege->defenders.end() ? Defender() : own->second;
    // After the last wave the step that is planned is the payment, which must not be shown as
    // another round.
    const double next = siege->wave < kWaves ? timeOf(siegeStep(alliance)) : 0;
    setAll(*reply,
           {{"siegeST", inMilliseconds(siege->start)},
            {"siegeET", inMilliseconds(siege->end)},
            {"rewardTime", inMilliseconds(siege->end + kUntilRewards)},
            {"nextRoundTime", inMilliseconds(next)},
            {"round", siege->wave},
            {"x", siege->ruin.tile().x},
            {"y", siege->ruin.tile().y},
            {"monsterId", hordeOfWave(siege->wave)},
            {"userKill", defender.kills},
            {"userRank", own == siege->defenders.end() ? 0 : rankIn(rankedDefenders(), call.player.uid)},
            {"allKill", siege->all.kills},
            {"allRank", rankIn(rankedAlliances(), alliance)},
            {"userState",
             own == siege->defenders.end() ? 0
             : defender.isOut()            ? 2
                                           : 1}});
    // The count is of the cities that a wave sent now would attack, so it shrinks as members drop
    // out.
    reply->setObject(Array::create({wireOf({{"monsterId", hordeOfWave(siege->wave)}, {"count", besieged(alliance, *siege).size()}})}),
                     "monsterInfo");
    return reply;
}

// Ranks are sent counting from 0 here, so the first record of siege_rank goes out as 0, while
// payRank counts from 1.
Dictionary* tellSiegeRewards(Call&) {
    Array *alliance = Array::create(), *lord = Array::create(), *goals = Array::create();
    int rank = 0;
    for (const Dictionary* record : rewardRecords(kRanks)) {
        alliance->addObject(wireOf({{"rank", rank}, {"reward", previewOf(parseRewards(record->getString("alliance")))}}));
        lord->addObject(wireOf({{"rank", rank++}, {"reward", previewOf(parseRewards(record->getString("lord")))}}));
    }
    rank = 0;
    for (const Dictionary* record : rewardRecords(kGoals))
        goals->addObject(wireOf({{"rank", rank++},
                                 {"memberKill", record->getLong("memberKill")},
                                 {"allianceKill", record->getLong("allianceKill")},
                                 {"reward", previewOf(parseRewards(record->getString("rewards")))}}));
    return wireOf("msReward", wireOf({{"allianceKill", alliance}, {"memberKill", lord}, {"gole", goals}}));
}

// --- the event

void endSieges(const EventRun& event) {
    for (const Id& alliance : idsOf(kSieges)) {
        cancel(siegeStep(alliance));
        paySiege(alliance);
    }
    // Each alliance calls its siege when it likes: who is first is known now.
    const Ranking alliances = rankedAlliances(), lords = rankedDefenders();
    for (const Id& alliance : idsOf(kSieges))
        for (auto& [uid, defender] : read(kSieges, alliance)->defenders) {
            if (!lookAt(uid) || !read(kSieges, alliance)->ranksWait) continue;
            // Each defender gets the prize for his alliance's rank, even without a kill of his own
            // and even if he has left it since. The prize for his own rank comes in a second mail.
            payRank(uid, "siege_alliance_paid", "alliance", rankIn(alliances, alliance));
            payRank(uid, "siege_lord_paid", "lord", rankIn(lords, uid));
        }
    // If nobody has killed anything there is no result, and the list of past sieges stays as it
    // was.
    if (!alliances.empty()) keepResult(event.start, alliances, lords);
    eraseAll(kSieges);
}

// Makes up results for the last three weeks, and does nothing if there is one already. It starts
// with the oldest week because keepResult puts each new result in front.
void writePastSieges(Player& lord, int, double now) {
    constexpr double kWeek = 7 * 86400;
    if (read(kPastSieges, kAllPast)) return;
    for (int week = 3; week > 0; --week) {
        Ranking alliances, lords;
        for (const Alliance* alliance : alliancesOf(lord.kingdom())) {
            Score all;
            for (const Alliance::Member& member : alliance->members) {
                // Worked out from the uid, so the same lord gets the same figures each time. The
                // operators go from left to right: uid 1 gives 7919 % 5000 = 2919, which makes
                // 4119 kills for week 1 and, with 2919 / 3 = 973, 2173 for week 3.
                const Score own{1200 + toInt(member.uid) % 1000 * 7919 % 5000 / week, 0};
                lords.emplace_back(member.uid, own);
                all.kills += own.kills;
            }
            alliances.emplace_back(alliance->uid, all);
        }
        if (!alliances.empty()) keepResult(now - week * kWeek, ranked(alliances), ranked(lords));
    }
}

// nullptr means done, a text why not. While waves are left it sends the next one now; after the
// last it drops the planned payment and pays at once instead of waiting for it.
const char* hurrySiege(Order& order) {
    const Id alliance = allianceIdOf(order.player);
    const HordeSiege* siege = alliance.empty() ? nullptr : read(kSieges, alliance);
    if (!siege || siege->isPaid) return "his alliance isn't besieged";
    if (order.word(0) != "wave") return "wave?";
    if (siege->wave < kWaves) {
        sendWave(alliance);
        return nullptr;
    }
    cancel(siegeStep(alliance));
    paySiege(alliance);
    return nullptr;
}

constexpr HandlerRow siegeRequests[] = {
    {"monster.siege.activity.info", tellSiege},
    {"monster.siege.reward.info", tellSiegeRewards},
    {"monster.siege.start", callSiege},
    {"ms.get.top.info", [](Call&) { return listPast(&PastSiege::alliances); }},
    {"ms.get.user.top.info", [](Call&) { return listPast(&PastSiege::lords); }},
};
constexpr EventRow siegeSteps[] = {
    {kPayStep, [](const Dictionary& args, double) { paySiege(args.getString("alliance")); }},
    {kWaveStep,
     [](const Dictionary& args, double) {
         // Tested here because sendWave edits the record without asking whether it exists.
         // paySiege makes that test itself, so the payment step needs none.
         if (read(kSieges, args.getString("alliance"))) sendWave(args.getString("alliance"));
     }},
};

}

void addSiegeRules(Rules& rules) {
    // The departure check refuses each request for such a march, so no lord can send one himself;
    // the hordes of a siege set out through sendHorde.
    addMarchKind({kZombieMarch, true, true, [](Departure&) { return kOddRequest; }, assail});
    addTimedEvent({.id = kSiegeEvent, .close = endSieges});
    rules.add(siegeRequests);
    rules.add(siegeSteps);
    rules.add(SampleRow{writePastSieges});
    rules.add(WordRow{"siege", "wave: the horde's next wave leaves at once; after the last one the siege pays", hurrySiege});
}

}  // namespace server
