// What is only asked: alliances, members, lords without one, the log, and where the leader lives.
#include "allianceStore.h"
#include "server/lord/commander.h"
#include "server/lord/profiles.h"
#include "server/marches/march.h"
#include "server/stock.h"
#include "server/world/land.h"

namespace server::alliances {

template <class T> static std::span<const T> pageOf(const std::vector<T>& all, Call& call, size_t size) {
    const size_t first = std::min(all.size(), size_t(std::max(1, call.params.getInt("page")) - 1) * size);
    return std::span(all).subspan(first, std::min(size, all.size() - first));
}

template <class Items, class Describe> static Array* listOf(const Items& items, Describe describe) {
    Array* list = Array::create();
    for (const auto& item : items) list->addObject(describe(item));
    return list;
}

template <class T, class Power> static void sortByPower(std::vector<T>& list, Power powerOfOne) {
    std::map<T, long long> powers;
    for (T each : list) powers[each] = powerOfOne(*each);
    std::ranges::stable_sort(list, std::greater(), [&](T each) { return powers[each]; });
}

std::vector<const Alliance*> strongestFirst(std::vector<const Alliance*> list) {
    sortByPower(list, [](const Alliance& alliance) { return powerOf(alliance); });
    return list;
}

static Array* describeAll(std::span<const Alliance* const> alliances, Player& viewer) {
    return listOf(alliances, [&](const Alliance* alliance) { return describeAlliance(*alliance, viewer); });
}

static bool holds(const std::string& text, const std::string& key) { return lowered(text).find(key) != text.npos; }

static Dictionary* searchAlliances(Call& call) {
    constexpr size_t kPage = 10;
    std::vector<const Alliance*> found = alliancesOf(homeKingdomOf(call.player));
    if (found.empty() && isFreeToFound(call.player)) return wireOf({{"createFreeFlag", 1}, {"total", 0}, {"list", Array::create()}});
    const std::string key = lowered(call.params.getString("key"));
    std::erase_if(found, [&](const Alliance* each) { return !holds(each->name, key) && !holds(each->tag, key); });
    found = strongestFirst(found);
    std::ranges::stable_partition(found, [&](const Alliance* each) { return lowered(each->tag) == key; });
    std::ranges::stable_partition(found, [&](const Alliance* each) { return lowered(each->name) == key; });
    const auto page = pageOf(found, call, kPage);
    return wireOf({{"total", page.empty() ? 0 : found.size()}, {"list", describeAll(page, call.player)}});
}

static Dictionary* welcome(Call& call) {
    constexpr size_t kSuggested = 3;
    enum { kFoundOne = 1, kChooseOne = 2 };
    if (allianceOf(call.player)) return refusal("115299");  // clients take that quietly
    std::vector<const Alliance*> open = alliancesThatTake(call.player);
    open.resize(std::min(open.size(), kSuggested));
    return wireOf({{"showType", open.empty() ? kFoundOne : kChooseOne}, {"allianceList", describeAll(open, call.player)}});
}

static Dictionary* searchLords(Call& call, int kingdom, const std::string& name, bool withAlliance) {
    constexpr size_t kPage = 8;
    const std::string key = lowered(name);
    std::vector<const Player*> found = kingdom ? lookAtAll(kingdom) : std::vector<const Player*>();
    std::erase_if(found, [&](const Player* each) { return !holds(each->name(), key) || (!withAlliance && allianceOf(*each)); });
    sortByPower(found, totalPowerOf);
    std::ranges::stable_partition(found, [&](const Player* each) { return lowered(each->name()) == key; });
    return wireOf(
        {{"total", found.size()}, {"list", listOf(pageOf(found, call, kPage), [](const Player* each) { return describeLord(*each); })}});
}

// A city that has fallen, or stands in another kingdom, is at 0.
static int pointOf(const Id& uid, const Player& viewer) {
    const Place city = cityOf(*lookAt(uid));
    return city.kingdom == viewer.kingdom() ? city.index : 0;
}

static Dictionary* listMembers(Call& call) {
    const Alliance* alliance = findAlliance(call.params.getString("allianceId"));
    if (!alliance) return refusal(kNoAlliance);
    const bool isOwn = alliance->member(call.player.uid);
    Dictionary *rankNames = Dictionary::create(), *posts = Dictionary::create();
    for (auto& [rank, name] : alliance->rankNames) rankNames->set(std::to_string(rank), name);
    Array* list = listOf(alliance->members, [&](const Alliance::Member& member) {
        if (member.post) posts->set(std::to_string(member.post), member.uid);
        Dictionary* row = describeLord(*lookAt(member.uid));
        if (!isOwn) return row;  // who is asleep, and where, is no stranger's business
        setAll(*row,
               {{"online", isOnline(member.uid)},
                {"offLineTime", inMilliseconds(lastSeen(*lookAt(member.uid)))},
                {"pointId", pointOf(member.uid, call.player)}});
        for (const AllianceRow& feature : featureRows())
            if (feature.describeMember) feature.describeMember(*lookAt(member.uid), *row);
        return row;
    });
    return wireOf({{"list", list},
                   {"rankName", rankNames},
                   {"allianceOffical", posts},
                   {"officalApply", isOwn && isPostWanted(*alliance) ? "1" : ""}});
}

static Dictionary* listApplicants(Call& call) {
    if (const char* why = whyNoRight(call.player, INVITE)) return refusal(why);
    return wireOf("list", listOf(allianceOf(call.player)->applicants, [](const Id& uid) { return describeLord(*lookAt(uid)); }));
}

static Dictionary* listEvents(Call& call) {
    constexpr size_t kPage = 20;
    if (!allianceOf(call.player)) return refusal(kNoAlliance);
    const Log* log = read(kLogs, allianceOf(call.player)->uid);
    const double before = call.params.getDouble("lastEventTime");
    Array* events = Array::create();
    if (log)
        for (auto entry = log->newestLast.rbegin(); entry != log->newestLast.rend() && events->count() < kPage; ++entry)
            if (before <= 0 || entry->time < before) events->addObject(describeLogEntry(*entry));
    return wireOf({{"eventNum", log ? log->newestLast.size() : 0}, {"event", events}});
}

static Dictionary* checkLord(Call& call) {
    const Player* other = lookAt(call.params.getString("uid"));
    if (!other) return refusal(kNoSuchLord);
    return wireOf("allianceId", allianceOf(*other) ? allianceOf(*other)->uid : "");
}

// --- places

static Dictionary* tellLeaderPoint(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    const int point = pointOf(alliance->leader(), call.player);
    return wireOf("leaderWorldPoint", point ? point : -1);
}

static Dictionary* tellMemberPoints(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    std::vector<Id> others = alliance->uids();
    std::erase(others, call.player.uid);
    Dictionary* reply = wireOf({{"pointId", pointOf(alliance->leader(), call.player)}, {"territoryPointId", Array::create()}});
    reply->setObject(listOf(others, [&](const Id& uid) { return wireOf("pointId", pointOf(uid, call.player)); }), "memberPointId");
    for (const AllianceRow& feature : featureRows())
        if (feature.describePlaces && alliance->kingdom == call.player.kingdom()) feature.describePlaces(*alliance, *reply);
    return reply;
}

static Dictionary* findPoint(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    const int leader = pointOf(alliance->leader(), call.player);
    return wireOf("targetPoint", leader ? nearestFree({call.player.kingdom(), leader}, 2) : 0);
}

constexpr HandlerRow listHandlers[] = {
    {"al.applylist", listApplicants},
    {"al.check", checkLord},
    {"al.event", listEvents},
    {"al.getWelcomeInfo", welcome},
    {"al.point.find", findPoint},
    {"al.rank", listMembers},
    {"al.search", searchAlliances},
    {"al.searchuser", [](Call& call) { return searchLords(call, call.player.kingdom(), call.params.getString("key"), false); }},
    {"all.user.in.server",
     [](Call& call) { return searchLords(call, call.params.getInt("serverId"), call.params.getString("name"), true); }},
    {"get.leader.pt", tellLeaderPoint},
    {"get.remote.al.info", listMembers},
    {"world.al.leader.pt", tellMemberPoints},
};

void addListRules(Rules& rules) { rules.add(listHandlers); }

}  // namespace server::alliances
