// The leaderboards of lords, alliances and kingdoms, counted at each request, and those of an alliance's donors.
#include "records/alliance/rankBoards.h"
#include "server/city/city.h"
#include "server/lord/commander.h"
#include "server/lord/profiles.h"
#include "server/marches/march.h"
#include "services.h"
#include <cstring>

namespace server::services {

constexpr size_t kLordsListed = 100, kAlliancesListed = 50;
constexpr Kind<> kScores{"kingdomScore"};  // {"score"}, by kingdom

template <class T> struct Ranked {
    T* who;
    long long value;
};

// The best first, ties by uid.
template <class T> static void sortRanked(std::vector<Ranked<T>>& all) {
    std::ranges::sort(all, [](auto& one, auto& other) {
        return one.value != other.value                       ? one.value > other.value
               : one.who->uid.size() != other.who->uid.size() ? one.who->uid.size() < other.who->uid.size()
                                                              : one.who->uid < other.who->uid;
    });
}

static const RankBoard& boardOf(std::string_view request) { return *std::ranges::find(rankBoards, request, &RankBoard::request); }

static int birthplaceOf(const Player& lord) { return lord.state->getInt("_birthplace", lord.kingdom()); }

static long long killsOf(const Player& lord) { return lord.section("_record").getLong("armyKill"); }

static long long valueOf(const Player& lord, std::string_view request) {
    return request == "server.rank"     ? totalPowerOf(lord)
           : request == "kill.rank"     ? killsOf(lord)
           : request == "building.rank" ? highestLevel(lord, kHeadquarters)
                                        : lord.section("user").getInt("level", 1);
}

static std::vector<const Player*> competitors(Player& lord, bool isMerged) {
    const auto origin = isMerged ? birthplaceOf : homeKingdomOf;
    std::vector<const Player*> lords = lookAtAll();
    std::erase_if(lords, [&, home = origin(lord)](const Player* each) { return origin(*each) != home; });
    return lords;
}

template <const char* request> Dictionary* rankLords(Call& call) {
    std::vector<Ranked<const Player>> all;
    for (const Player* each : competitors(call.player, call.params.getInt("ismerge"))) all.push_back({each, valueOf(*each, request)});
    sortRanked(all);
    const auto own = std::ranges::find(all, call.player.uid, [](auto& each) { return each.who->uid; });
    Array* rows = Array::create();
    for (size_t i = 0; i < std::min(all.size(), kLordsListed); ++i) {
        const Player& lord = *all[i].who;
        const Dictionary& user = lord.section("user");
        const Alliance* alliance = allianceOf(lord);
        Dictionary* row = wireOf({{"uid", lord.uid},
                                  {"name", lord.name()},
                                  {"pic", user.getString("pic")},
                                  {"picVer", user.getInt("picVer")},
                                  {"abbr", alliance ? alliance->tag : ""},
                                  {"alliancename", alliance ? alliance->name : ""}});
        row->setObject(number(double(all[i].value)), boardOf(request).value);
        rows->addObject(row);
    }
    Dictionary* reply = wireOf({{"serverRanking", rows}, {"refreshTime", inMilliseconds(call.now)}});
    if (own != all.end()) setAll(*reply, {{"selfRanking", own - all.begin() + 1}, {"selfValue", own->value}});
    return reply;
}

template <const char* request> Dictionary* rankAlliances(Call& call) {
    const bool byKills = std::strcmp(request, "kill.al.rank") == 0;
    std::vector<Ranked<const Alliance>> all;
    const Alliance* own = allianceOf(call.player);
    for (const Alliance* each : alliancesOf(call.params.getInt("ismerge") ? 0 : homeKingdomOf(call.player))) {
        const Player* leader = lookAt(each->leader());
        if (call.params.getInt("ismerge") && (!leader || birthplaceOf(*leader) != birthplaceOf(call.player))) continue;
        long long kills = 0;
        if (byKills)
            for (const Alliance::Member& member : each->members) kills += killsOf(*lookAt(member.uid));
        all.push_back({each, byKills ? kills : powerOf(*each)});
    }
    sortRanked(all);
    Array* rows = Array::create();
    for (size_t i = 0; i < std::min(all.size(), kAlliancesListed); ++i) {
        const Alliance& alliance = *all[i].who;
        const Player* leader = lookAt(alliance.leader());
        Dictionary* row = wireOf({{"uid", alliance.uid},
                                  {"alliancename", alliance.name},
                                  {"abbr", alliance.tag},
                                  {"icon", alliance.flag},
                                  {"leader", leader ? leader->name() : ""},
                                  {"nums", alliance.members.size()}});
        row->setObject(number(double(all[i].value)), boardOf(request).value);
        rows->addObject(row);
    }
    Dictionary* reply = wireOf("allianceRanking", rows);
    const auto place = std::ranges::find(all, own, &Ranked<const Alliance>::who);
    if (own && place != all.end()) setAll(*reply, {{"selfRanking", place - all.begin() + 1}, {"selfValue", place->value}});
    return reply;
}

// --- kingdoms. Each contest between them that is won adds to their scores.

static long long scoreOf(int kingdom) {
    const Dictionary* score = read(kScores, std::to_string(kingdom));
    return score ? score->getLong("score") : 0;
}

static Dictionary* rankKingdoms(Call& call) {
    std::vector<std::pair<long long, int>> all;
    for (const KingdomInfo& kingdom : kingdoms)
        if (kingdom.id != kLaunchCentre) all.push_back({-scoreOf(kingdom.id), kingdom.id});
    std::ranges::sort(all);
    Array* rows = Array::create();
    for (auto [score, id] : all)
        rows->addObject(wireOf({{"serverId", id}, {"serverName", kingdomName(id, &call.player)}, {"winScore", -score}}));
    return wireOf("arr", rows);
}

}  // namespace server::services
void server::addKingdomScore(int kingdom, int wins) {
    Dictionary& score = edit(services::kScores, std::to_string(kingdom));
    score.setObject(number(double(score.getLong("score") + wins)), "score");
}
namespace server::services {

// --- donors

template <int span> Dictionary* rankDonors(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    const auto& given = servicesOf(*alliance).given[span];
    std::vector<Ranked<const Player>> all;
    const auto givenBy = [&](const Id& uid) { return given.contains(uid) ? given.at(uid) : Given(); };
    for (const Id& uid : alliance->uids()) all.push_back({lookAt(uid), givenBy(uid).contribution});
    sortRanked(all);
    Array* rows = Array::create();
    for (auto [lord, contribution] : all) {
        const Dictionary& user = lord->section("user");
        const Tile city = worldGrid::tileOf(cityOf(*lord).index);
        rows->addObject(wireOf({{"uid", lord->uid},
                                {"name", lord->name()},
                                {"pic", user.getString("pic")},
                                {"picVer", user.getInt("picVer")},
                                {"rank", alliance->member(lord->uid)->rank},
                                {"x", city.x},
                                {"y", city.y},
                                {"donation", givenBy(lord->uid).progress},
                                {"alliance_honor", contribution}}));
    }
    const double nextMonday = startOfWeek(call.now) + 7 * 86400;
    return wireOf({{"donateRank", rows}, {"refreshTime", inMilliseconds(span == kThisWeek ? nextMonday : nextDay(call.now))}});
}

// --- samples

static void prepareScores(const std::vector<Player*>& lords, double) {
    for (size_t i = 0; i < lords.size(); ++i) {
        const long long level = highestLevel(*lords[i], kHeadquarters);
        lords[i]->state->set("_birthplace", lords[i]->kingdom());
        lords[i]->section("_record").set("armyKill", int(level * level * (40 + i * 37 % 90)));
    }
}

static constexpr char kPower[] = "server.rank", kKills[] = "kill.rank", kBuildings[] = "building.rank", kLevel[] = "level.rank",
                      kAlliances[] = "alliance.rank", kAllianceKills[] = "kill.al.rank";
constexpr HandlerRow rankingHandlers[] = {
    {"al.donate.rank.all", rankDonors<kEver>},
    {"al.donate.rank.today", rankDonors<kToday>},
    {"al.donate.rank.week", rankDonors<kThisWeek>},
    {kAlliances, rankAlliances<kAlliances>},
    {kBuildings, rankLords<kBuildings>},
    {"get.kingdom.score", rankKingdoms, kVisitorsToo},
    {kAllianceKills, rankAlliances<kAllianceKills>},
    {kKills, rankLords<kKills>},
    {kLevel, rankLords<kLevel>},
    {kPower, rankLords<kPower>},
};

void addRankingRules(Rules& rules) {
    rules.add(rankingHandlers);
    rules.add(StartRow{[](Player& player, double) { player.state->set("_birthplace", player.kingdom()); }});
    rules.add(NeighboursRow{prepareScores});
}

}  // namespace server::services
