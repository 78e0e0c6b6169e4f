// The day's chests: for members who have signed in, and for what all have given.
#include "engine/base/convert.h"
#include "server/rewards.h"
#include "services.h"

namespace server::services {

enum ChestKind { kSignIns, kContributions, kChestKinds };
constexpr const char *kMoreSignIns = "77000030", *kElsewhere = "77000031", *kMoreContribution = "77000070";

struct Chest {
    int needs;
    std::string reward;
};
static const std::vector<Chest>& chestsOf(ChestKind kind) {
    static const auto all = [] {
        std::array<std::vector<Chest>, kChestKinds> chests;
        for (auto& [id, entry] : *configGroup("alliance_chest")) {
            const Dictionary& row = *static_cast<Dictionary*>(entry);
            chests[row.getInt("by")].push_back({row.getInt("needs"), row.getString("reward")});
        }
        for (auto& each : chests) std::ranges::sort(each, {}, &Chest::needs);
        return chests;
    }();
    return all[kind];
}

// What a lord did today: "openedIn" names the alliance where he has opened sign-in chests, and these count his chests.
constexpr const char* takenKeys[] = {"signTaken", "contributionTaken"};
static Dictionary& todayOf(Player& lord) { return todays(lord, "_allianceDay"); }
static const Dictionary& todayOf(const Player& lord) { return todays(lord, "_allianceDay"); }
static bool opensElsewhere(const Player& lord, const Alliance& alliance) {
    const Id openedIn = todayOf(lord).getString("openedIn");
    return !openedIn.empty() && openedIn != alliance.uid;
}

static long long reached(const Alliance& alliance, ChestKind kind) {
    const Services& services = servicesOf(alliance);
    return kind == kSignIns ? (long long)services.signedIn.size() : services.contributedToday;
}

static int waiting(const Player& lord, const Alliance& alliance, ChestKind kind) {
    if (kind == kSignIns && opensElsewhere(lord, alliance)) return 0;
    const long long now = reached(alliance, kind);
    return std::max(0,
                    int(std::ranges::count_if(chestsOf(kind), [now](auto& chest) { return chest.needs <= now; })) -
                        todayOf(lord).getInt(takenKeys[kind]));
}

// "10_12,3_12": the chests that he has opened, the last one first, and the alliance.
static std::string signLogOf(Player& lord) {
    const Id openedIn = todayOf(lord).getString("openedIn");
    std::string log;
    for (int i = todayOf(lord).getInt(takenKeys[kSignIns]); i > 0; --i)
        log += (log.empty() ? "" : ",") + std::to_string(chestsOf(kSignIns)[i - 1].needs) + "_" + openedIn;
    return log;
}
static int contributionStateOf(const Player& lord) { return todayOf(lord).getInt(takenKeys[kContributions]) - 1; }

// --- what members are told

static Dictionary* signNews(Player& lord, const Alliance& alliance) {
    return wireOf({{"allianceWageNum", waiting(lord, alliance, kSignIns)},
                   {"signNum", reached(alliance, kSignIns)},
                   {"alsignrewardlog", signLogOf(lord)}});
}
static Dictionary* contributionNews(const Player& lord, const Alliance& alliance) {
    return wireOf({{"allianceCurrentContribution", reached(alliance, kContributions)},
                   {"allianceContributionRewardNum", waiting(lord, alliance, kContributions)},
                   {"greenState", contributionStateOf(lord)}});
}
static Dictionary* contributorNews(const Alliance& alliance) {
    return wireOf("allianceContributionNum", servicesOf(alliance).given[kToday].size());
}

static void eachOnline(const Alliance& alliance, void (*take)(Player& member, const Alliance& alliance)) {
    for (const Id& uid : alliance.uids())
        if (isOnline(uid)) take(lord(uid), alliance);
}
static void tellSigns(Player& member, const Alliance& alliance) { tell(member, "push.al.sign", signNews(member, alliance)); }
static void tellContribution(Player& member, const Alliance& alliance) {
    tell(member, "push.al.contribution.cur", contributionNews(member, alliance));
    tell(member, "push.al.contribution.num", contributorNews(alliance));
}
void tellContributions(const Alliance& alliance) { eachOnline(alliance, tellContribution); }

// --- signing in: by being there

bool sign(Player& lord, const Alliance& alliance) { return changeServices(alliance).signedIn.insert(lord.uid).second; }

static void arrive(Player& lord, double) {
    const Alliance* alliance = allianceOf(lord);
    if (alliance && sign(lord, *alliance)) eachOnline(*alliance, tellSigns);
}

std::vector<const Player*> missingSamples(const Alliance& alliance) {
    std::vector<const Player*> missing = sampleMembers(alliance);
    std::erase_if(missing, [&](const Player* each) { return servicesOf(alliance).signedIn.contains(each->uid); });
    return missing;
}

void signIn(const Alliance& alliance, std::span<const Player* const> lords) {
    for (const Player* each : lords) sign(lord(each->uid), alliance);
    if (!lords.empty()) eachOnline(alliance, tellSigns);
}

static void beginDay(double) {
    for (const Alliance* alliance : alliancesOf(0)) {
        Services& services = changeServices(*alliance);
        services.signedIn.clear();
        services.given[kToday].clear();
        services.contributedToday = 0;
        eachOnline(*alliance, [](Player& member, const Alliance& his) { sign(member, his); });
        eachOnline(*alliance, tellSigns);
        tellContributions(*alliance);
    }
}
static void beginWeek(double) {
    for (const Alliance* alliance : alliancesOf(0))
        if (read(kServices, alliance->uid)) changeServices(*alliance).given[kThisWeek].clear();
}

// --- opening

static Dictionary* open(Call& call, const Alliance& alliance, ChestKind kind) {
    Dictionary& day = todayOf(call.player);
    const int taken = day.getInt(takenKeys[kind]);
    day.set(takenKeys[kind], taken + 1);
    if (kind == kSignIns) day.set("openedIn", alliance.uid);
    return wireOf("reward", totalsOf(*give(call.player, parseRewards(chestsOf(kind)[taken].reward))));
}

static const char* whyNotOpen(Player& lord, const Alliance& alliance, ChestKind kind, const char* tooEarly) {
    if (todayOf(lord).getInt(takenKeys[kind]) >= int(chestsOf(kind).size())) return kOddRequest;
    return waiting(lord, alliance, kind) < 1 ? tooEarly : nullptr;
}

static Dictionary* openSignChest(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    if (opensElsewhere(call.player, *alliance)) return refusal(kElsewhere);
    if (const char* why = whyNotOpen(call.player, *alliance, kSignIns, kMoreSignIns)) return refusal(why);
    if (call.params.getInt("condition") != chestsOf(kSignIns)[todayOf(call.player).getInt(takenKeys[kSignIns])].needs)
        return refusal(kOddRequest);
    Dictionary* reply = open(call, *alliance, kSignIns);
    reply->set("alsignrewardlog", signLogOf(call.player));
    return reply;
}

static Dictionary* openContributionChest(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    if (const char* why = whyNotOpen(call.player, *alliance, kContributions, kMoreContribution)) return refusal(why);
    if (call.params.getInt("greenState", -1) != todayOf(call.player).getInt(takenKeys[kContributions])) return refusal(kOddRequest);
    Dictionary* reply = open(call, *alliance, kContributions);
    reply->set("greenState", contributionStateOf(call.player));
    return reply;
}

static Dictionary* tellAgain(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    tellContribution(call.player, *alliance);
    return Dictionary::create();
}

// --- what belongs to the alliance's record

static std::string listed(const std::string& reward) {  // "7,200200,2|7,200300,1"
    std::string list;
    for (const Reward& each : parseRewards(reward))
        list += fmt::format("{}{},{},{}", list.empty() ? "" : "|", each.type, each.id, each.count);
    return list;
}

static void describeChests(const Alliance& alliance, const Player& member, Dictionary& wire) {
    Dictionary* tiers = wireOf("k0", std::to_string(chestsOf(kSignIns).size()));
    for (int number = 0; const Chest& chest : chestsOf(kSignIns)) {
        tiers->set("k" + std::to_string(++number), std::to_string(chest.needs));
        tiers->set("r" + std::to_string(chest.needs), listed(chest.reward));
    }
    std::string needs, rewards;
    for (const Chest& chest : chestsOf(kContributions)) {
        needs += (needs.empty() ? "" : "|") + std::to_string(chest.needs);
        rewards += (rewards.empty() ? "" : ";") + listed(chest.reward);
    }
    merged(merged(&wire, contributionNews(member, alliance)), contributorNews(alliance));
    setAll(wire,
           {{"signcount", reached(alliance, kSignIns)},
            {"allianceWageNum", waiting(member, alliance, kSignIns)},
            {"signrewards", tiers},
            {"allianceContributionList", needs},
            {"allianceContributionRewardList", rewards}});
}

static void describeMember(const Player& member, Dictionary& row) {
    constexpr int kActive = 100;
    const Alliance* alliance = allianceOf(member);
    if (!alliance) return;
    const Services& services = servicesOf(*alliance);
    const auto given = services.given[kToday].find(member.uid);
    setAll(row,
           {{"alsign", int(services.signedIn.contains(member.uid))},
            {"isOverContributionPoint", int(given != services.given[kToday].end() && given->second.contribution >= kActive)}});
}

static void fillSignLog(Player& player, double, Dictionary& init) {
    init.setObject(merged(copyOf(*init.getDictionary("user")), wireOf("alsignrewardlog", signLogOf(player))), "user");
}

constexpr HandlerRow chestHandlers[] = {
    {"al.contribution", tellAgain},
    {"al.contribution.accept", openContributionChest},
    {"al.signreward", openSignChest},
};

void addChestRules(Rules& rules) {
    rules.add(chestHandlers);
    rules.add(PresenceRow{arrive});
    rules.add(CalendarRow{beginDay, beginWeek});
    rules.add(InitRow{fillSignLog});
    addAllianceRow({.joined =
                        [](Player& lord, const Alliance& alliance) {
                            if (isOnline(lord.uid) && sign(lord, alliance)) eachOnline(alliance, tellSigns);
                        },
                    .left =
                        [](Player& lord, const Alliance& alliance) {
                            if (!read(kServices, alliance.uid)) return;
                            for (auto& given : changeServices(alliance).given) given.erase(lord.uid);
                        },
                    .dissolved = [](const Alliance& alliance) { erase(kServices, alliance.uid); },
                    .describe = describeChests,
                    .describeMember = describeMember});
}

}  // namespace server::services
